// What a script sees: finding windows, the texts in them, the tree and pictures.
#include "platform/encoding.h"
#include "platform/own.h"
#include "platform/script.h"

#include <algorithm>
#include <cstdlib>
#include <png.h>

namespace plat
{

static std::string (*namer)(HWND);

static std::string className(const Window& w)
{
    std::string name = namer ? namer(w.handle) : "";
    return name.empty() ? w.cls->name : name;
}

static std::string windowText(const Window& w)
{
    char text[1024];
    GetWindowText(w.handle, text, sizeof text);
    return textOutside(text);
}

POINT Target::toScreen(POINT client) const
{
    POINT origin = window ? window->clientOnScreen() : POINT{};
    return {origin.x + client.x, origin.y + client.y};
}

RECT Target::area() const
{
    return window ? RECT{0, 0, window->width(), window->height()}
                  : RECT{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
}

// ---- Texts drawn

static void collectTexts(const Window& w, bool withChildren, std::vector<DrawnText>& out)
{
    const DrawTarget target = windowTarget(w.handle, withChildren);
    if (!target.surface)
        return;
    for (const DrawnText& text : target.surface->texts())
        if (target.visible.contains((text.area.left + text.area.right) / 2, (text.area.top + text.area.bottom) / 2))
            out.push_back(text);
}

std::string textsIn(const Target& target)
{
    std::vector<DrawnText> texts;
    if (target.window)
        collectTexts(*target.window, true, texts);
    else
        for (const Window* w : topLevelWindows())
            collectTexts(*w, true, texts);
    std::stable_sort(texts.begin(), texts.end(), [](const DrawnText& a, const DrawnText& b) {
        return std::pair(a.area.top, a.area.left) < std::pair(b.area.top, b.area.left);
    });
    std::string joined;
    for (const DrawnText& text : texts)
        joined += (joined.empty() ? "" : " | ") + text.text;
    return joined;
}

// ---- Targets

static std::vector<std::string> split(const std::string& text, char at)
{
    std::vector<std::string> parts(1);
    for (char c : text)
        if (c == at)
            parts.emplace_back();
        else
            parts.back() += c;
    return parts;
}

static bool matches(const Window& w, const std::string& kind, const std::string& value)
{
    if (kind == "id")
        return std::to_string(intptr_t(w.menuOrId)) == value && w.parent;
    if (kind == "class")
        return className(w) == value;
    if (kind == "top")
        return !w.parent && sameLabel(windowText(w), value);
    std::vector<DrawnText> texts;
    collectTexts(w, false, texts);
    return sameLabel(windowText(w), value) ||
           std::any_of(texts.begin(), texts.end(), [&](const DrawnText& t) { return sameLabel(t.text, value); });
}

// The window itself, then what lies in it, topmost first.
static Window* search(Window& w, bool itself, const std::string& kind, const std::string& value, int& count)
{
    if (!(w.style & WS_VISIBLE) || w.width() <= 0 || w.height() <= 0)
        return nullptr;
    if (itself && matches(w, kind, value) && --count == 0)
        return &w;
    for (Window* child : w.children)
        if (Window* found = search(*child, true, kind, value, count))
            return found;
    return nullptr;
}

static Window* activeWindow()
{
    if (Window* active = windowOf(GetForegroundWindow()))
        return active;
    for (Window* w : topLevelWindows())
        if (w->visible() && w->cls->kind == WindowLook::Normal)
            return w;
    return nullptr;
}

Target findTarget(const std::string& words)
{
    if (words == "screen")
        return {};
    Window* found = activeWindow();
    if (words == "active" && found)
        return {found};
    bool first = true;
    for (const std::string& step : split(words, '>')) {
        const std::vector<std::string> parts = split(step, '#');
        const size_t colon = parts[0].find(':');
        const std::string kind = parts[0].substr(0, colon);
        if (colon == std::string::npos || (kind != "id" && kind != "class" && kind != "text" && kind != "top"))
            throw ScriptError("\"" + plainWord(step) + "\" is no target");
        const std::string value = plainWord(parts[0].substr(colon + 1));
        int count = parts.size() > 1 ? atoi(parts[1].c_str()) : 1;
        Window* inside = found;
        found = nullptr;
        if (kind == "top") {
            for (Window* w : topLevelWindows())
                if (!found && w->visible() && matches(*w, kind, value) && --count == 0)
                    found = w;
        } else if (inside)
            found = search(*inside, first, kind, value, count);
        if (!found)
            throw ScriptError("no window \"" + plainWord(step) + "\"");
        first = false;
    }
    return {found};
}

// ---- Tree and pictures

static void addToTree(const Window& w, const std::string& indent, std::string& out)
{
    const RECT& r = w.frame;
    out += indent + "#" + std::to_string(uintptr_t(w.handle) & 0xFFFFFF) + " " + className(w);
    if (w.parent)
        out += " id=" + std::to_string(intptr_t(w.menuOrId));
    out += " \"" + windowText(w) + "\" (" + std::to_string(r.left) + ", " + std::to_string(r.top) + ", " +
           std::to_string(r.right - r.left) + ", " + std::to_string(r.bottom - r.top) + ")";
    out += w.style & WS_DISABLED ? " disabled" : "";
    out += w.style & WS_VISIBLE ? "\n" : " hidden\n";
    for (const Window* child : w.children)
        addToTree(*child, indent + "  ", out);
}

std::string windowTree(const Target& target)
{
    std::string tree;
    if (target.window)
        addToTree(*target.window, "", tree);
    else
        for (const Window* w : topLevelWindows())
            addToTree(*w, "", tree);
    return tree;
}

void savePicture(const Target& target, const std::string& path)
{
    const RECT area = target.area();
    const int width = area.right, height = area.bottom;
    std::vector<uint32_t> pixels(size_t(width) * height);
    if (target.window) {
        const Surface& image = *target.window->topLevel().image;
        const POINT at = target.toScreen({}), origin = target.window->topLevel().clientOnScreen();
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
                if (contains(image.area(), at.x - origin.x + x, at.y - origin.y + y))
                    pixels[size_t(y) * width + x] = image.pixel(at.x - origin.x + x, at.y - origin.y + y);
    } else if (!outlet().readScreen({0, 0, width, height}, pixels.data())) {
        const auto image = screenImage(area);
        for (int y = 0; y < height; y++)
            for (int x = 0; x < width; x++)
                pixels[size_t(y) * width + x] = image->pixel(x, y);
    }
    std::vector<uint8_t> bytes;
    for (uint32_t pixel : pixels)
        bytes.insert(bytes.end(), {uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel)});
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = width;
    png.height = height;
    png.format = PNG_FORMAT_RGB;
    if (!png_image_write_to_file(&png, path.c_str(), 0, bytes.data(), 0, nullptr))
        throw ScriptError("cannot write " + path + ": " + png.message);
}

void setWindowNamer(std::string (*name)(HWND))
{
    namer = name;
}

}
