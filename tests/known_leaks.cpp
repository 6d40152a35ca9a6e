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
