// Collapsible groups of controls in a panel, and makers of the controls in their usual sizes.
#pragma once

#include "ui/button.h"
#include "ui/caption.h"
#include "ui/caption_edit.h"
#include "ui/check_box.h"
#include "ui/color_swatch.h"
#include "ui/menu.h"
#include "ui/slider.h"
#include "ui/tabbed_window.h"

#include <memory>
#include <vector>

// A row with a title, and below it the controls. A click on the small button of the row opens or closes the pane; the
// parent then hears the pane's id and moves the panes below it. Commands of the controls go to the parent, too.
class qvTwirlyPane : public qvWindow
{
public:
    qvTwirlyPane(const qvRect& openFrame, qvWindow* parent, int id, const char* title, bool isOpen); // hidden

    void open() { setOpen(true); } // these two tell the parent
    void close() { setOpen(false); }
    bool isOpen() const { return m_button->isLatched(); }
    void moveToY(int y);
    qvControl* findControl(int id) const;              // null without one
    qvTabbedWindow& contents() { return *m_contents; } // below the title row

    // ---- Controls at a place below the title row. The pane owns them; fields are tab stops.
    qvCaption* addCaption(int x, int y, const char* text);
    qvEditField* addEditField(int x, int y, int id, const char* text); // for a number
    qvCapEd* addCapEd(int x, int y, int labelWidth, int id, const char* label, double value, double step,
                      double bigStep, bool wide = false);
    qvMenu* addMenu(int x, int y, int id);
    qvSlider* addSlider(int x, int y, int id, const char* label, double minimum, double maximum, double value,
                        int decimals);
    qvCheckbox* addCheckbox(int x, int y, int id, const char* label, bool on, bool twoLines = false);
    qvButton* addButton(int x, int y, int id, const char* title, bool wide = false);
    qvFill* addSeparator(int x, int y, int height);
    qvFill* addOutline(int x, int y, int width, int height); // made after what lies in it

    bool onCommand(qvEvent& event) override;
    void onPaint() override;

private:
    // Holds the controls. Its commands go up.
    struct Contents : qvTabbedWindow {
        using qvTabbedWindow::qvTabbedWindow;
        bool onCommand(qvEvent& event) override;
    };
    template <class Control>
    Control* add(std::unique_ptr<Control> control);
    void setOpen(bool on);

    int m_openHeight;
    std::unique_ptr<Contents> m_contents;
    std::unique_ptr<qvPictureButton> m_button; // latched while the pane is open
    std::unique_ptr<qvCaption> m_title;
    std::vector<std::unique_ptr<qvControl>> m_controls;
};

// ---- In any window, in the height that fits each kind
std::unique_ptr<qvCaption> makeCaption(qvWindow* parent, int x, int y, int width, const char* text);
std::unique_ptr<qvMenu> makeMenu(qvWindow* parent, int x, int y, int width, int id);
std::unique_ptr<qvSlider> makeSlider(qvWindow* parent, int x, int y, int width, int id, const char* label,
                                     double minimum, double maximum, double value, int decimals);
std::unique_ptr<qvFill> makeOutline(qvWindow* parent, int x, int y, int width, int height);
