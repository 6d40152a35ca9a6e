// A window that shows a text file: release notes, or the licence. It can be saved, as it is shown.
#pragma once

#include "installer/text_list.h"
#include "ui/button.h"
#include "ui/picture.h"
#include "ui/tabbed_window.h"

class VolmoTextFileViewer : public qvTabbedWindow
{
public:
    VolmoTextFileViewer(const qvRect& frame, const char* title, const std::string& path);

    bool onCommand(qvEvent& event) override;
    bool onOtherMessage(qvEvent& event) override;
    bool onKeyDown(qvEvent&) override { return true; }
    void onPaint() override;
    void onSize() override;

protected:
    const char* windowClassName() const override;

private:
    enum { CloseButton = 2, SaveButton = 3 };

    void save();

    std::vector<std::string> m_lines;
    std::unique_ptr<qvTextList> m_list;
    std::unique_ptr<qvButton> m_close, m_save;
    const qvPicture m_bar{22020};
};

// The lines of a file, broken at blanks after at most 70 characters. Empty when it can't be read.
std::vector<std::string> readWrappedLines(const std::string& path);
