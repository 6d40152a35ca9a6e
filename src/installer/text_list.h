// A list of text lines that scrolls in both directions.
#pragma once

#include "ui/scroll_bar.h"

#include <memory>
#include <string>
#include <vector>

class qvTextList : public qvControl
{
public:
    qvTextList(const qvRect& frame, qvWindow* parent, std::vector<std::string> lines);

    int visibleLineCount() const; // whole ones

    void setFrame(const qvRect& frame) override;
    bool onCommand(qvEvent& event) override;
    void onPaint() override;
    bool onKeyDown(qvEvent&) override { return true; }

private:
    enum { Vertical = 1, Horizontal = 2 };

    std::vector<std::string> m_lines;
    int m_widest = 0; // line, in pixels
    std::unique_ptr<qvScrollbar> m_verticalBar, m_horizontalBar;
};
