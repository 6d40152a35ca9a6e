#include "ui/pane.h"

#include "ui/device.h"

static constexpr int titleHeight = 15, buttonId = 1;
static const qvColor ground(32767, 32767, 32767), lineGrey(0x6666, 0x6666, 0x6666);

// ---- Makers

std::unique_ptr<qvCaption> makeCaption(qvWindow* parent, int x, int y, int width, const char* text)
{
    return std::make_unique<qvCaption>(qvRect(x, y, x + width, y + 15), parent, text, false,
                                       qvCaption::Left | qvCaption::CenterY);
}

std::unique_ptr<qvMenu> makeMenu(qvWindow* parent, int x, int y, int width, int id)
{
    return std::make_unique<qvMenu>(qvRect(x, y, x + width, y + 16), parent, id);
}

std::unique_ptr<qvSlider> makeSlider(qvWindow* parent, int x, int y, int width, int id, const char* label,
                                     double minimum, double maximum, double value, int decimals)
{
    return std::make_unique<qvSlider>(label, qvRect(x, y, x + width, y + 28), parent, id, minimum, maximum, value,
                                      decimals, qvSlider::LabelAbove, true);
}

std::unique_ptr<qvFill> makeOutline(qvWindow* parent, int x, int y, int width, int height)
{
    return std::make_unique<qvFill>(qvRect(x, y, x + width, y + height), parent, lineGrey, true);
}

// ---- The pane

qvTwirlyPane::qvTwirlyPane(const qvRect& openFrame, qvWindow* parent, int id, const char* title, bool isOpen)
    : qvWindow(openFrame, parent, title, Hidden), m_openHeight(openFrame.height())
{
    setChildId(id);
    create();
    const int width = openFrame.width();
    m_contents = std::make_unique<Contents>(qvRect(5, titleHeight, width - 5, m_openHeight - 1), this);
    m_contents->setBackgroundColor(ground);
    m_contents->create();
    m_button = std::make_unique<qvPictureButton>(qvRect(0, 0, 10, 10), this, buttonId);
    m_button->setNormalPicture(1073);
    m_button->setLatchedPicture(1075);
    m_title = std::make_unique<qvCaption>(qvRect(15, 0, width, titleHeight - 1), this, title);
    if (isOpen)
        m_button->latchOn();
    moveToY(openFrame.top());
}

void qvTwirlyPane::moveToY(int y)
{
    qvRect frame = frameRect();
    frame.moveTopTo(y);
    frame.setHeight(isOpen() ? m_openHeight : titleHeight);
    setFrame(frame);
}

void qvTwirlyPane::setOpen(bool on)
{
    if (on)
        m_button->latchOn();
    else
        m_button->latchOff();
    moveToY(frameRect().top());
    parent()->sendCommand(childId());
}

bool qvTwirlyPane::onCommand(qvEvent& event)
{
    if (event.controlId == buttonId)
        setOpen(!isOpen());
    return true;
}

bool qvTwirlyPane::Contents::onCommand(qvEvent& event)
{
    return qvTabbedWindow::onCommand(event) || parent()->parent()->onCommand(event);
}

void qvTwirlyPane::onPaint()
{
    qvPaintDevice screen(this);
    paintBackground(screen);
    const int left = 4, top = titleHeight - 1, right = clientRect().right() - 4, bottom = clientRect().bottom() - 1;
    if (!isOpen())
        return;
    screen.drawLines({{right, top}, {left, top}, {left, bottom}}, {26214, 26214, 26214});
    screen.drawLines({{left, bottom}, {right, bottom}, {right, top + 1}}, {39321, 39321, 39321});
}

qvControl* qvTwirlyPane::findControl(int id) const
{
    for (const auto& control : m_controls)
        if (control->childId() == id)
            return control.get();
    return nullptr;
}

// ---- Its controls

template <class Control>
Control* qvTwirlyPane::add(std::unique_ptr<Control> control)
{
    Control* const added = control.get();
    added->setBackgroundColor(ground);
    m_controls.push_back(std::move(control));
    return added;
}

qvCaption* qvTwirlyPane::addCaption(int x, int y, const char* text)
{
    return add(makeCaption(m_contents.get(), x, y, measureText(text, true), text));
}

qvEditField* qvTwirlyPane::addEditField(int x, int y, int id, const char* text)
{
    auto* field =
        add(std::make_unique<qvEditField>(qvRect(x, y, x + 45, y + 16), m_contents.get(), id, qvEditField::DigitsOnly));
    field->setText(text);
    m_contents->addTabStop(field);
    return field;
}

qvCapEd* qvTwirlyPane::addCapEd(int x, int y, int labelWidth, int id, const char* label, double value, double step,
                                double bigStep, bool wide)
{
    return add(std::make_unique<qvCapEd>(m_contents.get(), id, label, false, x, y, labelWidth, value, step, bigStep,
                                         wide ? 90 : 45));
}

qvMenu* qvTwirlyPane::addMenu(int x, int y, int id)
{
    return add(makeMenu(m_contents.get(), x, y, 135, id));
}

qvSlider* qvTwirlyPane::addSlider(int x, int y, int id, const char* label, double minimum, double maximum, double value,
                                  int decimals)
{
    auto* slider = add(makeSlider(m_contents.get(), x, y, 142, id, label, minimum, maximum, value, decimals));
    m_contents->addTabStop(slider);
    return slider;
}

qvCheckbox* qvTwirlyPane::addCheckbox(int x, int y, int id, const char* label, bool on, bool twoLines)
{
    const qvRect frame(x, y, x + measureText(label, true) + 20, y + (twoLines ? 32 : 16));
    auto* box = add(std::make_unique<qvCheckbox>(frame, m_contents.get(), label, id));
    if (on)
        box->check();
    return box;
}

qvButton* qvTwirlyPane::addButton(int x, int y, int id, const char* title, bool wide)
{
    return add(std::make_unique<qvButton>(qvRect(x, y, x + (wide ? 135 : 60), y + 16), m_contents.get(), title, id));
}

qvFill* qvTwirlyPane::addSeparator(int x, int y, int height)
{
    return add(std::make_unique<qvFill>(qvRect(x, y, x + 1, y + height), m_contents.get(), lineGrey));
}

qvFill* qvTwirlyPane::addOutline(int x, int y, int width, int height)
{
    return add(makeOutline(m_contents.get(), x, y, width, height));
}
