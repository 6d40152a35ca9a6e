// Finds what doesn't fit in a window: controls that overlap or lie outside, and texts that are cut off.
//
// The window has been painted: the texts are those that were drawn.
#pragma once

#include "platform/core.h"
#include "platform/encoding.h"
#include "platform/surface.h"
#include "ui/color_swatch.h"
#include "ui/pane.h"

#include <algorithm>
#include <string>
#include <vector>

class LayoutCheck
{
public:
    explicit LayoutCheck(qvWindow& window) { visit(window); }

    std::vector<std::string> faults;

private:
    static bool isSeen(const qvWindow& window)
    {
        const plat::Window* native = window.isWindowless() ? nullptr : plat::windowOf(window.handle());
        return native && native->visible() && window.frameRect().width() > 0 && window.frameRect().height() > 0;
    }

    // A child as the user would call it: by its text, else by class and id
    static std::string nameOf(const qvWindow& window)
    {
        std::string text = window.title();
        std::replace(text.begin(), text.end(), '\r', ' ');
        const qvRect& r = window.frameRect();
        char place[64];
        snprintf(place, sizeof place, " (%d, %d, %d x %d)", r.left(), r.top(), r.width(), r.height());
        return (text.empty() ? window.className() + " " + std::to_string(window.childId()) : "\"" + text + "\"") +
               place;
    }

    // Grounds may lie behind others, and frames around them. A heading may interrupt the top of its frame.
    static bool isAround(const qvWindow& fill, const qvWindow& other)
    {
        if (!dynamic_cast<const qvFill*>(&fill))
            return false;
        const qvRect &outer = fill.frameRect(), &inner = other.frameRect();
        return outer.left() < inner.left() && inner.right() < outer.right() && inner.bottom() < outer.bottom();
    }

    static bool overlap(const qvWindow& a, const qvWindow& b)
    {
        qvRect common = a.frameRect();
        common.intersect(b.frameRect());
        // Lines may lie on the edge of a view.
        const bool areControls = dynamic_cast<const qvControl*>(&a) && dynamic_cast<const qvControl*>(&b);
        const int least = areControls ? 0 : 1;
        return common.width() > least && common.height() > least && !isAround(a, b) && !isAround(b, a);
    }

    static bool isChoice(const qvWindow& window, const std::string& text)
    {
        const auto* menu = dynamic_cast<const qvMenu*>(&window);
        char choice[256];
        return menu && menu->itemTextById(menu->selectedId(), choice) && text == choice;
    }

    void checkTexts(qvWindow& window)
    {
        const plat::DrawTarget target = plat::windowTarget(window.handle(), false);
        if (!target.surface || !dynamic_cast<qvControl*>(&window))
            return;
        std::string title = window.title(), flat = title;
        std::replace(flat.begin(), flat.end(), '\r', ' ');
        flat = plat::toUtf8(flat);
        for (const plat::DrawnText& text : target.surface->texts()) {
            const RECT& r = text.area;
            if (!target.visible.contains((r.left + r.right) / 2, (r.top + r.bottom) / 2))
                continue;
            // Long names are cut in menus. Signs like the degree are drawn in another encoding than they are measured.
            if (isChoice(window, text.text) ||
                std::any_of(text.text.begin(), text.text.end(), [](char c) { return c < 0; }))
                continue;
            const int needed = window.measureText(text.text == flat ? title.c_str() : text.text.c_str(), true);
            if (needed > r.right - r.left + 1)
                faults.push_back("cut off: \"" + text.text + "\" needs " + std::to_string(needed) + " pixels and has " +
                                 std::to_string(r.right - r.left) + " in " + nameOf(window));
        }
    }

    void visit(qvWindow& window)
    {
        checkTexts(window);
        std::vector<qvWindow*> seen;
        for (qvWindow* child : window.children())
            if (isSeen(*child))
                seen.push_back(child);
        qvRect area = window.clientRect();
        area.inset(-3, -3); // the edges of most controls are empty
        if (const auto* pane = dynamic_cast<const qvTwirlyPane*>(&window); pane && !pane->isOpen())
            return;
        for (size_t i = 0; i < seen.size(); i++) {
            const qvRect& frame = seen[i]->frameRect();
            if (frame.left() < area.left() || frame.top() < area.top() || frame.right() > area.right() ||
                frame.bottom() > area.bottom())
                faults.push_back("outside: " + nameOf(*seen[i]));
            for (size_t j = 0; j < i; j++)
                if (overlap(*seen[i], *seen[j]))
                    faults.push_back("overlap: " + nameOf(*seen[j]) + " and " + nameOf(*seen[i]));
        }
        for (qvWindow* child : seen)
            visit(*child);
    }
};
