// Linked into every program of the build with checks.
//
// Fontconfig links its records by distances in place of addresses, so the leak check takes some for lost. The OpenGL
// driver of Debian 13 drops what it hasn't written to its cache by the end.
#pragma GCC visibility push(default)
extern "C" const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libgallium";
}
extern "C" const char* __lsan_default_options()
{
    return "print_suppressions=0";
}
// Where the driver's own thread-local data begins 16 bytes into a page, the check takes the bytes before it for a
// header and crashes. So it doesn't note such data, and finds them as it does all others. Weak, as a test may have
// options of its own.
extern "C" __attribute__((weak)) const char* __asan_default_options()
{
    return "intercept_tls_get_addr=0";
}
