// A window with every control of the toolkit in each of its states, on panels in dockable frames.
#pragma once

#include "ui/color_dropper.h"
#include "ui/device.h"
#include "ui/direction.h"
#include "ui/direction_knob.h"
#include "ui/frame_host.h"
#include "ui/frame_window.h"
#include "ui/gl_window.h"
#include "ui/loops.h"
#include "ui/pane.h"
#include "ui/picture_chooser.h"
#include "ui/rotation.h"
#include "ui/scale.h"
#include "ui/timeline.h"
#include "ui/width_marker.h"

#include <type_traits>

namespace gallery
{

// A panel that owns its controls. Each gets the next id.
class Sheet : public qvPanelChild
{
public:
    Sheet(qvWindow* parent, int width, int height) : qvPanelChild({0, 0, width, height}, parent)
    {
        create();
        setContentWidth(width);
        setContentHeight(height);
    }
    void refresh(int) override {}
    void update(int) override {}

    template <class Control, class... Arguments>
    Control& add(const qvRect& frame, Arguments... arguments)
    {
        std::unique_ptr<Control> control;
        if constexpr (std::is_base_of_v<qvValueControl, Control> || std::is_same_v<Control, qvTimeline>)
            control = std::make_unique<Control>("Title", frame, this, nextId++, arguments...);
        else
            control = std::make_unique<Control>(frame, this, arguments...);
        Control& added = *control;
        m_windows.push_back(std::move(control));
        return added;
    }
    void label(int x, int y, const char* text) { add<qvCaption>({x, y, x + measureText(text, true), y + 15}, text); }

    int nextId = 1;

protected:
    std::vector<std::unique_ptr<qvWindow>> m_windows;
};

inline qvRect at(int x, int y, int width, int height)
{
    return {x, y, x + width, y + height};
}

// As it looks while the mouse holds it there
inline void hold(qvControl& control, int x = 4, int y = 4)
{
    qvEvent press;
    press.point.set(x, y);
    control.onMouseDown(press);
    control.releaseMouse();
}

inline void fill(qvMenu& menu)
{
    menu.addItem("Play Once", 1);
    menu.addItem("Loop", 2);
    menu.addSeparator();
    menu.addItem("Ping Pong", 3);
    menu.addItem("Randomize", 4);
    qvMenuItems& bevels = menu.addSubmenu("Bevels");
    bevels.addItem("Half Pipe", 11);
    bevels.addItem("Wave", 12);
    menu.setItemStyleById(2, true, false);
    menu.setItemEnabledById(3, false);
}

struct Plain : Sheet {
    explicit Plain(qvWindow* parent) : Sheet(parent, 380, 470)
    {
        const qvColor blue(0x6000, 0x9000, 0xD000);
        int id = 100;
        add<qvButton>(at(10, 10, 60, 16), "Rest", id++);
        hold(add<qvButton>(at(75, 10, 60, 16), "Pressed", id++));
        add<qvButton>(at(140, 10, 60, 16), "Disabled", id++).disable();
        add<qvButton>(at(205, 10, 60, 16), "Coloured", id++, false, &blue);
        hold(add<qvButton>(at(270, 10, 60, 16), "Pressed", id++, false, &blue));
        add<qvButton>(at(10, 31, 90, 22), "Large", id++, true);
        add<qvButton>(at(105, 31, 95, 16), "A title that is too long", id++);

        add<qvCaption>(at(10, 62, 90, 15), "Caption");
        add<qvCaption>(at(105, 62, 90, 15), "In the middle", false, int(qvCaption::CenterX));
        add<qvCaption>(at(200, 62, 90, 18), "Large", true);
        add<qvCaption>(at(290, 62, 80, 15), "Filled", false, int(qvCaption::CenterX), &blue, true);
        add<qvCaption>(at(200, 31, 160, 28), "A caption that is longer than its line breaks", false,
                       int(qvCaption::CenterX));

        for (int i = 0; i < 8; i++) {
            const char* const names[] = {"Off", "On", "Off, disabled", "On, disabled"};
            qvCheckbox& box =
                add<qvCheckbox>(at(10 + i / 4 * 110, 90 + i % 4 * 18, 105, 16), names[i % 4], id++, true, i >= 4);
            if (i % 2)
                box.check();
            if (i % 4 >= 2)
                box.disable();
        }
        add<qvCheckbox>(at(230, 90, 105, 16), "Box on the right", id++, false).check();
        add<qvCheckbox>(at(230, 108, 130, 32), "Use Same Profile\rfor Hole Bevels", id++).check();
        hold(add<qvCheckbox>(at(230, 144, 105, 16), "Pressed", id++));

        add<qvEditField>(at(10, 172, 110, 17), id++).setText("Gold, polished");
        qvEditField& off = add<qvEditField>(at(125, 172, 80, 17), id++);
        off.setText("Disabled");
        off.disable();
        add<qvEditField>(at(210, 172, 150, 34), id++, unsigned(qvEditField::MultiLine))
            .setText("A note with\r\nmore than one line");
        const auto number = [&](const char* text, bool above, int x, int y, int width, int fieldWidth) -> qvCapEd& {
            m_windows.push_back(
                std::make_unique<qvCapEd>(this, id++, text, above, x, y, width, 12.5, 1, 10, fieldWidth));
            return static_cast<qvCapEd&>(*m_windows.back());
        };
        number("Weight", false, 50, 214, 40, 45);
        number("Position X", false, 180, 214, 55, 90);
        number("Off", false, 316, 214, 20, 45).disable();
        number("Above", true, 10, 254, 59, 45);

        fill(add<qvMenu>(at(80, 254, 135, 16), id++));
        qvMenu& pressed = add<qvMenu>(at(225, 254, 135, 16), id++);
        fill(pressed);
        pressed.selectItemById(12);
        qvMenu& disabled = add<qvMenu>(at(80, 275, 135, 16), id++);
        fill(disabled);
        disabled.disable();
        qvMenu& fixed = add<qvMenu>(at(225, 275, 135, 16), id++);
        fixed.setFixedCaption("Quick Size");
        fill(fixed);
        qvMenu& small = add<qvMenu>(at(10, 275, 18, 17), id++);
        small.setNormalPicture(1090);
        small.setPressedPicture(1091);
        fill(small);

        const auto bar = [&](const qvRect& frame, int maximum, int position) -> qvScrollbar& {
            return add<qvScrollbar>(frame, id++, frame.height() > frame.width(), 0, maximum, position);
        };
        bar(at(10, 302, 16, 150), 9, 3);
        bar(at(32, 302, 16, 150), 300, 120);
        bar(at(54, 302, 16, 150), 0, 0); // nothing to scroll
        bar(at(76, 302, 16, 28), 5, 3);  // too short for a track
        bar(at(76, 340, 16, 112), 50, 50).disable();
        bar(at(100, 302, 260, 15), 100, 40);
        bar(at(100, 322, 260, 15), 3, 0);

        add<qvFill>(at(100, 350, 260, 1), qvColor(7));
        add<qvFill>(at(100, 358, 60, 30), blue);
        add<qvFill>(at(170, 358, 60, 30), qvColor(6), true);
        add<qvWidthMarker>(at(100, 400, 260, 10), id++, 10.0, 250.0, 120.0);
        label(100, 414, "Width marker");
    }
};

struct Pictures : Sheet {
    explicit Pictures(qvWindow* parent) : Sheet(parent, 330, 240)
    {
        int id = 200;
        const char* const states[] = {"Rest", "Pressed", "On", "Disabled"};
        for (int i = 0; i < 4; i++) {
            const int x = 10 + i * 60;
            label(x, 5, states[i]);
            qvPictureButton& tool = add<qvPictureButton>(at(x, 22, 24, 22), id++);
            tool.setNormalPicture(114);
            tool.setPressedPicture(1021);
            tool.setLatchedPicture(1021);
            qvPictureButton& wide = add<qvPictureButton>(at(x, 48, 36, 22), id++);
            wide.setNormalPicture(1029);
            wide.setPressedPicture(1030);
            wide.setLatchedPicture(1030);
            qvDropper& dropper = add<qvDropper>(at(x, 74, 20, 20), id++, nullptr);
            qvColorControl& well =
                add<qvColorControl>(at(x + 24, 74, 26, 20), "", id++, qvColor(0xC000, 0x9000, 0x3000));
            for (qvPictureButton* button : {&tool, &wide, static_cast<qvPictureButton*>(&dropper)}) {
                if (i == 1)
                    hold(*button);
                if (i == 2)
                    button->latchOn();
                if (i == 3)
                    button->disable();
            }
            if (i == 3)
                well.disable();
        }
        label(255, 5, "Three states");
        for (int i = 0; i < 4; i++) {
            qvTriPictureButton& button = add<qvTriPictureButton>(at(260, 22 + i * 24, 20, 20), id++);
            button.setNormalPicture(1177);
            button.setFirstStatePicture(1178);
            button.setSecondStatePicture(1179);
            button.setState(i % 3);
            if (i == 3)
                button.disable();
        }
        label(10, 105, "Empty, full, of the host, disabled, chosen");
        for (int i = 0; i < 5; i++) {
            qvPictureChooser& well = add<qvPictureChooser>(at(10 + i * 44, 122, 37, 32), id++, false, "Picture: ");
            qvPicture picture(37, 32, 24);
            for (int y = 0; y < 32; y++)
                for (int x = 0; x < 37; x++)
                    *picture.pixelAddress(x, y) = uint8_t(x * 6);
            if (i == 1 || i == 4)
                well.setImage("blue.png", &picture);
            if (i == 2)
                well.setImage("|host", nullptr);
            if (i == 3)
                well.disable();
            well.setHighlighted(i == 4);
        }
    }
};

// The toolkit leaves the ball to the application.
class Ball : public qvDirection
{
public:
    using qvDirection::qvDirection;

protected:
    void draw(qvDevice& device) override
    {
        const qvRect area = clientRect();
        double x, y, z;
        direction(x, y, z);
        const int radius = area.width() / 2 - 3;
        const auto circle = [&](const qvPoint& center, int r, const qvColor& color) {
            qvBrush brush(color);
            brush.select(device);
            Ellipse(device.dc(), center.x() - r, center.y() - r, center.x() + r, center.y() + r);
        };
        circle({area.centerX(), area.centerY()}, radius, qvColor(0));
        circle({area.centerX() - int(x * radius), area.centerY() - int(y * radius)}, 3, qvColor(25));
    }
};

struct Values : Sheet {
    explicit Values(qvWindow* parent) : Sheet(parent, 330, 470)
    {
        const auto slider = [&](int x, int y, int mode, bool fields, bool two = false, bool grip = false) -> qvSlider& {
            return add<qvSlider>(at(x, y, 150, mode == qvSlider::LabelAbove ? 28 : 16), 0.0, 100.0, 30.0, 0, mode,
                                 fields, false, two, false, 70, grip);
        };
        slider(5, 5, qvSlider::LabelAbove, true);
        slider(165, 5, qvSlider::LabelAbove, true).disable();
        slider(5, 40, qvSlider::LabelAbove, false);
        slider(165, 40, qvSlider::LabelAbove, true, true, true);
        slider(5, 75, qvSlider::LabelBefore, false);
        slider(165, 75, qvSlider::LabelBefore, false).setValue(200); // beyond the range

        add<qvDirectionKnob>(at(5, 100, 145, 60), 45.0, 0.0, false, true);
        add<qvDirectionKnob>(at(165, 100, 145, 60), 30.0, 120.0, true, true);
        add<qvDirectionKnob>(at(5, 165, 145, 60), 45.0, 0.0, false, true).disable();
        add<Ball>(at(165, 165, 60, 60), 30.0, 40.0, true);

        add<qvRotation>(at(5, 235, 100, 130), 30.0, 0.0, 45.0, 30, true);
        hold(add<qvRotation>(at(110, 235, 100, 130), 30.0, 0.0, 45.0, 30, true), 57, 31);
        add<qvRotation>(at(215, 235, 100, 130), 30.0, 0.0, 45.0, 30, true).disable();
        add<qvScale>(at(5, 368, 120, 100), 100.0, 100.0, 50.0, true);
        add<qvScale>(at(130, 368, 70, 92), 100.0, 100.0, 50.0, false);
        add<qvScale>(at(205, 368, 120, 100), 100.0, 100.0, 50.0, true).disable();
    }
};

struct Time : Sheet {
    explicit Time(qvWindow* parent) : Sheet(parent, 1260, 110)
    {
        for (int i = 0; i < 3; i++) {
            qvTimeline& ruler =
                add<qvTimeline>(at(5, 5 + i * 34, 1250, 30), 40, 0, 300, 20, 250, 0, i ? 300 : 120, i != 1, 30.0, true);
            if (i == 2)
                ruler.disable();
        }
    }
};

// All that a pane can hold, in one that is open, one that is closed and one that is disabled
struct Panes : Sheet {
    explicit Panes(qvWindow* parent) : Sheet(parent, 336, 490)
    {
        const bool open[] = {true, false, true};
        const char* const titles[] = {"Open", "Closed", "Disabled"};
        for (int i = 0; i < 3; i++) {
            auto made = std::make_unique<qvTwirlyPane>(at(4, 0, 328, 220), this, 1, titles[i], open[i]);
            qvTwirlyPane& pane = *made;
            qvControl* const controls[] = {
                pane.addCaption(10, 5, "Hard Shading Angle"),
                pane.addEditField(112, 5, 16, "40"),
                pane.addCapEd(30, 27, 20, 17, "X", 12.5, 1, 10),
                pane.addCapEd(30, 48, 20, 18, "Y", -1000, 1, 10, true),
                pane.addMenu(12, 70, 19),
                pane.addSlider(5, 92, 20, "Bevel Scale", -100, 200, 100, 0),
                pane.addSlider(5, 128, 21, "Spike Limit", 0, 110, 0, 0),
                pane.addCheckbox(175, 5, 22, "Front Faces", true),
                pane.addCheckbox(175, 25, 23, "Use Same Profile\rfor Hole Bevels", false, true),
                pane.addButton(175, 65, 24, "Reset"),
                pane.addButton(175, 86, 25, "A wide button", true),
                pane.addMenu(175, 120, 26),
            };
            pane.addSeparator(163, 5, 185);
            pane.addOutline(170, 114, 145, 28);
            for (const int menu : {19, 26})
                fill(static_cast<qvMenu&>(*pane.findControl(menu)));
            if (i == 2)
                for (qvControl* control : controls)
                    control->disable();
            pane.show();
            m_panes.push_back(&pane);
            m_windows.push_back(std::move(made));
        }
        stack();
    }
    bool onCommand(qvEvent& event) override
    {
        if (event.controlId == 1)
            stack();
        return false;
    }

    const std::vector<qvTwirlyPane*>& panes() const { return m_panes; }

private:
    void stack()
    {
        int y = 5;
        for (qvTwirlyPane* pane : m_panes) {
            pane->moveToY(y);
            y = pane->frameRect().bottom() + 5;
        }
        setContentHeight(y, true);
    }
    std::vector<qvTwirlyPane*> m_panes;
};

class View : public qvGLWindow
{
public:
    using qvGLWindow::qvGLWindow;
    void onPaint() override
    {
        qvPaintDevice screen(this);
        if (const GLContextGuard guard(context()); guard) {
            glViewport(0, 0, clientRect().width(), clientRect().height());
            glClearColor(0.2f, 0.25f, 0.35f, 1);
            glClear(GL_COLOR_BUFFER_BIT);
            SwapBuffers(context().device);
        }
    }
};

struct Scene : Sheet {
    explicit Scene(qvWindow* parent) : Sheet(parent, 0, 0)
    {
        m_windows.push_back(std::make_unique<View>(qvRect(), this));
    }
    void onSize() override
    {
        if (!m_windows.empty())
            m_windows[0]->setFrame(clientRect());
    }
};

// The window, and the part that the application plays for it
class Gallery : public FrameHost
{
public:
    explicit Gallery(const qvRect& frame = {20, 40, 1300, 1040})
    {
        setFrameHost(this);
        for (int i = 0; i < 12; i++) {
            m_pictures[i] = std::make_unique<qvPicture>(22000 + i);
            framePictures[i] = m_pictures[i].get();
        }
        window = std::make_unique<qvFrameWindow>(frame, nullptr, "Gallery", true, true);
        add<Plain>("Plain Controls");
        add<Pictures>("Pictures");
        add<Values>("Values");
        add<Time>("Time");
        add<Panes>("Panes");
        add<Scene>("OpenGL");
        add<Panes>("Scrolled Panes"); // in a frame that is too small for tabs and panes
        add<Pictures>("More Pictures");
        add<Pictures>("And More");
        window->buildTopBar([](qvFrameWindow& window, int x, int y, const qvPicture& bar, auto& buttons, auto& menus) {
            const int height = bar.height() - 2 * y;
            buttons.push_back(std::make_unique<qvButton>(at(x, y, 60, height), &window, "OK", 0));
            buttons.push_back(std::make_unique<qvButton>(at(x + 65, y, 60, height), &window, "Cancel", 1));
            const uint8_t* pixel = bar.pixelAddress(bar.width() / 2, bar.height() / 2);
            const qvColor color(pixel[2] * 257, pixel[1] * 257, pixel[0] * 257);
            menus.push_back(std::make_unique<qvMenu>(at(x + 140, y, 45, height), &window, 1000, false, &color));
            menus[0]->setPlainFace();
            menus[0]->setFixedCaption("File");
            fill(*menus[0]);
        });
        window->buildWorkspaceMenu();

        // Three columns above the ruler. The sizes are those that the panels need.
        qvFrameTree tree;
        tree.initDetached(0, window->rootRect());
        const auto cut = [&](qvFrameTreeNode& node, DockSide side, int size, std::vector<int> panels) {
            const bool isAcross = side == DockSide::Left || side == DockSide::Right;
            const double all = isAcross ? node.area.width() : node.area.height();
            tree.insert(node, side, (size + 0.5) / all).panelIds = std::move(panels);
        };
        qvFrameTreeNode& root = *tree.root;
        cut(root, DockSide::Bottom, 136, {3});
        qvFrameTreeNode& top = *root.first;
        cut(top, DockSide::Right, 344, {4});
        qvFrameTreeNode& left = *top.first;
        cut(left, DockSide::Left, 388, {0});
        cut(*left.first, DockSide::Bottom, 316, {1});
        cut(*left.second, DockSide::Bottom, 316, {6, 7, 8});
        cut(*left.second->second, DockSide::Left, 290, {5});
        left.second->first->panelIds = {2};
        window->applyWorkspace(tree);
    }
    ~Gallery() override
    {
        window->tree().clear();
        panels.clear();
        window.reset();
        setFrameHost(nullptr);
        std::fill(std::begin(framePictures), std::end(framePictures), nullptr);
    }

    qvPanel* panelFrame(int id) override { return id < int(panels.size()) ? panels[size_t(id)].get() : nullptr; }
    void endSetup(bool) override { endModal(); }

    std::unique_ptr<qvFrameWindow> window;
    std::vector<std::unique_ptr<qvPanel>> panels;

private:
    template <class Content>
    void add(const char* title)
    {
        panels.push_back(std::make_unique<qvPanel>(qvRect(), &window->holder(), title, int(panels.size())));
        panels.back()->setChild(std::make_unique<Content>(&window->holder()));
    }
    std::unique_ptr<qvPicture> m_pictures[12];
};

}
