#include "host/host_calls.h"

void checkHost(int32_t code)
{
    if (code)
        throw HostError{int16_t(code) == code ? int16_t(code) : BadParameters};
}

// ---- Rectangles: of 32 bits where the host has them

Rect32 filterRect(const FilterRecord& record)
{
    const Rect16& r = record.filterRect;
    return record.bigDocumentData ? record.bigDocumentData->filterRect : Rect32{r.top, r.left, r.bottom, r.right};
}

static void request(FilterRecord& record, const Rect32& rect)
{
    if (BigDocumentData* big = record.bigDocumentData) {
        big->inRect = big->outRect = rect;
        big->maskRect = record.haveMask ? rect : Rect32();
    } else {
        record.inRect =
            record.outRect = {int16_t(rect.top), int16_t(rect.left), int16_t(rect.bottom), int16_t(rect.right)};
        record.maskRect = record.haveMask ? record.inRect : Rect16();
    }
}

void advanceTo(FilterRecord& record, const Rect32& rect, int plane)
{
    record.inputRate = record.maskRate = 0x10000; // one sample for each pixel
    record.inLoPlane = record.inHiPlane = record.outLoPlane = record.outHiPlane = int16_t(plane);
    request(record, rect);
    checkHost(record.advanceState());
}

void requestNothing(FilterRecord& record)
{
    request(record, Rect32());
}

void reportProgress(const FilterRecord& record, int done, int total)
{
    record.progressProc(done, total);
    checkHost(record.abortProc() ? UserCancelled : 0);
}
