// Memory lent to the plug-in. Guard bytes on both sides show whether it wrote past the end.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <new>

class Guarded
{
public:
    explicit Guarded(size_t size) : m_size(size), m_bytes(new (std::nothrow) uint8_t[size + 2 * guard])
    {
        if (!m_bytes)
            return;
        std::fill_n(m_bytes.get(), guard, mark);
        std::fill_n(data() + size, guard, mark);
    }
    bool made() const { return m_bytes != nullptr; }
    uint8_t* data() const { return m_bytes.get() + guard; }
    size_t size() const { return m_size; }
    bool intact() const { return unmarked(m_bytes.get(), guard) && unmarked(data() + m_size, guard); }

    static constexpr uint8_t mark = 0xA7;
    static bool unmarked(const uint8_t* bytes, size_t count)
    {
        return std::all_of(bytes, bytes + count, [](uint8_t b) { return b == mark; });
    }

private:
    static constexpr size_t guard = 64;
    size_t m_size;
    std::unique_ptr<uint8_t[]> m_bytes;
};
