// Lets memory run out: this takes the place of new and delete in the program of one test.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <malloc.h>
#include <new>

static constexpr int64_t plenty = int64_t(1) << 50;
static int64_t bytesLeft = plenty; // of what the program may take; it gets back what it frees

static void* take(size_t size)
{
    void* memory = int64_t(size) > bytesLeft ? nullptr : std::malloc(size ? size : 1);
    bytesLeft -= memory ? int64_t(malloc_usable_size(memory)) : 0;
    return memory;
}

static void* takeOrThrow(size_t size)
{
    void* memory = take(size);
    return memory ? memory : throw std::bad_alloc();
}

static void giveBack(void* memory)
{
    bytesLeft += memory ? int64_t(malloc_usable_size(memory)) : 0;
    std::free(memory);
}

// All forms, for the address checks have their own. (Inlined, they would look mismatched to the compiler.)
// clang-format off
#define REPLACED [[gnu::noinline]] void
REPLACED* operator new(size_t size) { return takeOrThrow(size); }
REPLACED* operator new[](size_t size) { return takeOrThrow(size); }
REPLACED* operator new(size_t size, const std::nothrow_t&) noexcept { return take(size); }
REPLACED operator delete(void* memory) noexcept { giveBack(memory); }
REPLACED operator delete[](void* memory) noexcept { giveBack(memory); }
REPLACED operator delete(void* memory, size_t) noexcept { giveBack(memory); }
REPLACED operator delete[](void* memory, size_t) noexcept { giveBack(memory); }
// clang-format on

// Tries it with more and more memory until it succeeds.
template <class Work, class Check>
void tryHard(Work succeeds, Check afterFailure)
{
    bool done = false;
    for (int bytes = 0; !done; bytes += 40 + bytes / 50) {
        bytesLeft = bytes;
        try {
            done = succeeds();
        } catch (const std::bad_alloc&) {
        }
        bytesLeft = plenty;
        if (!done)
            afterFailure(bytes);
    }
}
