#include "imagehost/run.h"
#include "imagehost/guarded.h"
#include "imagehost/services.h"

#include <algorithm>
#include <cmath>
#include <cstring>

volatile std::sig_atomic_t interrupted = 0;

namespace
{

constexpr int16_t badArgument = -30100, noMemory = -108, cancelled = -128;
constexpr int rowPadding = 8; // so that a plug-in that doesn't ask for the length of a row is found out

bool isEmpty(const Rect32& r)
{
    return r.left >= r.right || r.top >= r.bottom;
}
Rect32 wide(const Rect16& r)
{
    return {r.top, r.left, r.bottom, r.right};
}
Rect16 narrow(const Rect32& r)
{
    return {int16_t(r.top), int16_t(r.left), int16_t(r.bottom), int16_t(r.right)};
}

// A part of one plane, as the plug-in sees it.
class Tile
{
public:
    // Copies the area; an empty one gives no data. Answers an error code.
    int16_t serve(const Image& image, const Rect32& area, int plane)
    {
        *this = Tile();
        if (isEmpty(area))
            return 0;
        if (area.left < 0 || area.top < 0 || area.right > image.width || area.bottom > image.height || plane < 0 ||
            plane >= image.planes)
            return badArgument;
        m_area = area;
        m_plane = plane;
        m_used = size_t(area.right - area.left) * image.sampleBytes();
        m_memory = std::make_unique<Guarded>((m_used + rowPadding) * (area.bottom - area.top));
        if (!m_memory->made()) {
            *this = Tile();
            return noMemory;
        }
        for (int y = area.top; y < area.bottom; y++) {
            memcpy(row(y), image.row(plane, y) + area.left * image.sampleBytes(), m_used);
            std::fill_n(row(y) + m_used, rowPadding, Guarded::mark);
        }
        return 0;
    }

    void writeBack(Image& image)
    {
        for (int y = m_area.top; y < m_area.bottom; y++)
            memcpy(image.row(m_plane, y) + m_area.left * image.sampleBytes(), row(y), m_used);
    }

    // Looks for writes outside, and takes the memory away.
    void end()
    {
        bool intact = !m_memory || m_memory->intact();
        for (int y = m_area.top; y < m_area.bottom; y++)
            intact &= Guarded::unmarked(row(y) + m_used, rowPadding);
        if (!intact)
            reportBreach("tile");
        *this = Tile();
    }

    void* data() const { return m_memory ? m_memory->data() : nullptr; }
    int32_t rowBytes() const { return m_memory ? int32_t(m_used + rowPadding) : 0; }

private:
    uint8_t* row(int y) const { return m_memory->data() + (m_used + rowPadding) * (y - m_area.top); }

    Rect32 m_area{};
    int m_plane = 0;
    size_t m_used = 0; // bytes of a row without its padding
    std::unique_ptr<Guarded> m_memory;
};

// The state of the run, for the routines that the plug-in calls.
struct Run {
    Run(const Plugin&, const RunSettings&, Image& picture, const std::optional<std::string>& scene, const SceneKeeper&);
    int call(int selector);
    int16_t advance();
    bool isStopped() const;
    struct Wanted {
        Rect32 in, out, mask;
    };
    Wanted wanted() const; // the rectangles that the plug-in asks for
    void endTiles();
    void keepScene(bool cancelled); // if the plug-in has stored one since the last time

    const Plugin& plugin;
    const RunSettings& settings;
    Image& picture;
    const SceneKeeper& keeper;
    HostHandle known; // the record when the host looked last
    Tile in, out, mask;
    int advances = 0, reports = 0;
    std::optional<double> share; // of the picture that is being made

    FilterRecord record{};
    DescriptorParameters parameters{};
    Selection selected;
    ChannelInfo selection{};
    DocumentInfo document{};
    BigDocumentData big{};
    intptr_t data = 0;
};

Run* current = nullptr;

Run::Run(const Plugin& plugin, const RunSettings& settings, Image& picture, const std::optional<std::string>& scene,
         const SceneKeeper& keeper)
    : plugin(plugin), settings(settings), picture(picture), keeper(keeper), known(scene ? makeRecord(*scene) : nullptr)
{
    record.sSPBasic = &basicSuite;
    record.handleProcs = &handleProcs;
    record.filterRect = narrow(settings.area);
    record.planes = int16_t(picture.planes);
    record.imageMode = int16_t(settings.mode);
    record.outTileWidth = plannedFailure("tile") ? 0 : int16_t(settings.tileWidth);
    record.outTileHeight = int16_t(settings.tileHeight);
    record.depth = picture.depth;
    record.maxSpace = settings.maxSpace;
    record.inputRate = record.maskRate = 0x10000;
    record.haveMask = settings.mask.has_value();
    record.advanceState = [] { return current->advance(); };
    record.progressProc = [](int32_t done, int32_t total) {
        current->reports++;
        logLine("progress %d/%d", done, total);
        current->keepScene(false);
        if (!done || current->share)
            current->share = std::max(current->share.value_or(0), double(done) / std::max(total, 1));
    };
    record.abortProc = [] {
        bool abort = current->isStopped();
        if (abort) // a plug-in that waits for its user asks again and again
            logLine("abort");
        return abort;
    };
    record.descriptorParameters = &parameters;
    parameters.descriptor = known;
    parameters.playInfo = int16_t(settings.playInfo);
    record.documentInfo = &document;
    if (settings.selection) {
        selected = {picture.width, picture.height, settings.selection->bytes.data()};
        selection = {&selected, 8};
        document.selection = &selection;
    }
    if (!settings.smallOnly)
        record.bigDocumentData = &big;
    big.filterRect = settings.area;
}

bool Run::isStopped() const
{
    return interrupted || (settings.abortAfter >= 0 && reports >= settings.abortAfter) ||
           (share && !settings.progress(*share));
}

Run::Wanted Run::wanted() const
{
    if (big.PluginUsing32BitCoordinates)
        return {big.inRect, big.outRect, big.maskRect};
    return {wide(record.inRect), wide(record.outRect), wide(record.maskRect)};
}

int16_t Run::advance()
{
    const auto [inRect, outRect, maskRect] = wanted();
    advances++;
    logLine("advance in %d,%d,%d,%d out %d,%d,%d,%d planes %d-%d", inRect.left, inRect.top, inRect.right, inRect.bottom,
            outRect.left, outRect.top, outRect.right, outRect.bottom, record.outLoPlane, record.outHiPlane);
    if (int32_t error = plannedFailure("advanceState"))
        return int16_t(error);

    // What is out goes back to where it came from, whatever the record says by now.
    endTiles();
    if (record.inLoPlane != record.inHiPlane || record.outLoPlane != record.outHiPlane)
        return badArgument; // one plane at a time
    int16_t error = in.serve(picture, inRect, record.inLoPlane);
    if (!error)
        error = out.serve(picture, outRect, record.outLoPlane);
    if (!error && record.haveMask)
        error = mask.serve(*settings.mask, maskRect, 0);
    record.inData = in.data();
    record.inRowBytes = in.rowBytes();
    record.outData = out.data();
    record.outRowBytes = out.rowBytes();
    record.maskData = mask.data();
    record.maskRowBytes = mask.rowBytes();
    return error;
}

void Run::endTiles()
{
    out.writeBack(picture);
    for (Tile* tile : {&in, &out, &mask})
        tile->end();
    record.inData = record.outData = record.maskData = nullptr;
    record.inRowBytes = record.outRowBytes = record.maskRowBytes = 0;
}

// The plug-in stores its scene by putting a new record in the place of the old one.
void Run::keepScene(bool cancelled)
{
    std::string scene;
    if (parameters.descriptor == known || !readRecord(parameters.descriptor, scene))
        return;
    logLine("record %zu", scene.size());
    keeper(scene, cancelled);
    known = parameters.descriptor; // not before: without memory for it now, there may be some at the end
}

int Run::call(int selector)
{
    if (selector >= 2 && settings.mask) { // from the preparation on the plug-in sees that there is one
        mask.serve(*settings.mask, settings.area, 0);
        record.maskData = mask.data();
        record.maskRowBytes = mask.rowBytes();
    }
    AboutRecord about = {&basicSuite};
    int16_t result = 0;
    plugin.main(int16_t(selector), selector ? static_cast<void*>(&record) : &about, &data, &result);
    endTiles();
    logLine("selector %d result %d", selector, result);
    return result;
}

}

// Lays the edited picture over the one before, by each pixel's share of the selection.
static void keepUnselected(const Image& before, const Image& selection, Image& edited)
{
    for (size_t i = 0; i < edited.samples(); i++) {
        const uint8_t share = selection.bytes[i % selection.samples()];
        edited.setSample(i, share ? std::lerp(before.sample(i), edited.sample(i), share / 255.0) : before.sample(i));
    }
}

RunResult runFilter(const Plugin& plugin, const RunSettings& settings, Image& picture,
                    const std::optional<std::string>& scene, const SceneKeeper& keeper)
{
    // The whole picture is made ready before the first tile, and taken back after the last: a tile holds one plane
    // only, and to take out the white needs the new transparency.
    Image lent = withSamples(picture, picture.depth, picture.depth == 16 ? 32768 : picture.depth == 8 ? 255 : 1);
    const bool isGreyOrRgb = settings.mode == 1 || settings.mode == 3; // else full values aren't white
    const bool isOverWhite = isGreyOrRgb && plugin.overWhite[settings.mask || settings.selection];
    if (isOverWhite)
        layOverWhite(lent);
    Image edited = lent;

    Run run(plugin, settings, edited, scene, keeper);
    current = &run;

    int result = settings.about ? run.call(0) : 0;
    for (int selector = 1; selector <= 3 && !result; selector++)
        result = run.call(selector);
    auto wantsMore = [&] {
        const auto [in, out, mask] = run.wanted();
        return !isEmpty(in) || !isEmpty(out) || !isEmpty(mask);
    };
    for (int i = 0; i < 1000 && !result && wantsMore(); i++)
        result = run.call(4);
    if (!result)
        result = run.call(5);

    run.keepScene(result == cancelled);
    if (run.parameters.descriptor)
        disposeBlock(run.parameters.descriptor);
    if (run.data)
        reportBreach("data");
    int breaches = takeBreaches(), leaks = countLent();
    logLine("end result %d advances %d reports %d leaks %d", result, run.advances, run.reports, leaks);
    current = nullptr;
    if (!result && settings.selection)
        keepUnselected(lent, *settings.selection, edited);
    if (!result)
        takeChanges(lent, edited, isOverWhite, picture);
    return {result, !breaches && !leaks};
}
