#include "core/global_buffer.h"

uint8_t* GlobalBuffer::allocate(size_t size, UINT flags)
{
    free();
    m_block = GlobalAlloc(flags, size);
    m_data = static_cast<uint8_t*>(GlobalLock(m_block));
    return m_data;
}

uint8_t* GlobalBuffer::allocateZeroed(int64_t width, int64_t height)
{
    return allocate(size_t(width) * size_t(height), GMEM_MOVEABLE | GMEM_ZEROINIT);
}

void GlobalBuffer::free()
{
    GlobalUnlock(m_block);
    GlobalFree(m_block);
    m_block = nullptr;
    m_data = nullptr;
}
