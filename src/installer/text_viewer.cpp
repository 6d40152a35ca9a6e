#include "installer/text_viewer.h"

#include "core/replacing_file.h"
#include "installer/installer_window.h"
#include "ui/alerts.h"
#include "ui/device.h"
#include "ui/file_spec.h"
#include "ui/loops.h"

static constexpr size_t longestLine = 70;

std::vector<std::string> readWrappedLines(const std::string& path)
{
    std::vector<std::string> lines;
    AFile file(path.c_str());
    if (file.openRead())
        return lines;
    std::vector<char> buffer(10241);
    while (file.readLineKeepEmpty(buffer.data(), int(buffer.size()) - 1)) {
        std::string line = buffer.data();
        while (line.size() > longestLine) {
            const size_t blank = line.rfind(' ', longestLine);
            if (blank == 0 || blank == std::string::npos) { // one long word
                lines.push_back(line.substr(0, longestLine));
                line.erase(0, longestLine);
            } else {
                lines.push_back(line.substr(0, blank + 1));
                line.erase(0, blank);
            }
        }
        lines.push_back(line);
    }
    return lines;
}

VolmoTextFileViewer::VolmoTextFileViewer(const qvRect& frame, const char* title, const std::string& path)
    : qvTabbedWindow(frame, nullptr, title, Popup | Hidden), m_lines(readWrappedLines(path))
{
    create();
    setBackgroundColor({0x8C8C, 0x8C8C, 0x8C8C});
    m_close = std::make_unique<qvButton>(qvRect(), this, "Close", CloseButton);
    m_save = std::make_unique<qvButton>(qvRect(), this, "Save...", SaveButton);
    m_list = std::make_unique<qvTextList>(qvRect(0, 0, 100, 100), this, m_lines);
    makeResizable();
    onSize();
}

const char* VolmoTextFileViewer::windowClassName() const
{
    return installerWindowClass();
}

void VolmoTextFileViewer::onSize()
{
    if (!m_list)
        return;
    const int right = clientRect().right(), bottom = clientRect().bottom();
    m_close->setFrame({right - 86, bottom - 46, right - 26, bottom - 26});
    m_save->setFrame({right - 166, bottom - 46, right - 106, bottom - 26});
    m_list->setFrame({10, 10, right - 10, bottom - 56});
    redraw();
}

void VolmoTextFileViewer::onPaint()
{
    qvPaintDevice screen(this);
    paintBackground(screen);
    m_bar.draw(screen, 0, clientRect().height() - m_bar.height(), clientRect().width());
}

bool VolmoTextFileViewer::onCommand(qvEvent& event)
{
    if (event.controlId == CloseButton)
        endModal();
    else if (event.controlId == SaveButton)
        save();
    return false;
}

bool VolmoTextFileViewer::onOtherMessage(qvEvent& event)
{
    return endModalOnClose(event);
}

void VolmoTextFileViewer::save()
{
    constexpr int types[] = {qvFileSpec::TextFiles};
    qvFileSpec target;
    if (!target.chooseSave(1, types, "Save"))
        return;
    ReplacingFile file(target.path());
    const bool isOpen = !file.openWrite();
    for (const std::string& line : m_lines)
        if (isOpen)
            file.write((line + "\n").c_str(), int(line.size()) + 1);
    if (!isOpen || file.commit())
        attentionBox((std::string("Unable to save:\r") + target.path()).c_str(), this);
}
