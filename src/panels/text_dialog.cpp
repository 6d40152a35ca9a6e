#include "panels/text_dialog.h"

#include "document/app.h"
#include "document/object_manager.h"
#include "document/scene_manager.h"
#include "document/text_fonts.h"
#include "document/text_manager.h"
#include "document/ui_strings.h"
#include "scene/scene.h"
#include "ui/alerts.h"
#include "ui/menu.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

static constexpr int barWidth = 16, textTop = 100;
static constexpr int okText = 5, cancelText = 7, centerText = 24, unusableFontText = 33; // of the interface
static constexpr int acrossStep = 10, downStep = 20; // pixels for one position of a scroll bar

// ---- The attributes that are typed, each with its menu of usual values

static constexpr int automatic = -1000; // of the leading
static constexpr int zero = -25000;     // no item of a menu has the id 0
static constexpr int separator = 0;

static constexpr int sizes[] = {60, 72, 100, 120, 150, 200};
static constexpr int leadings[] = {automatic, separator, 60, 72, 100, 120, 150, 200};
static constexpr int spacings[] = {-100, -75, -50, -20, -10, zero, 50, 100, 200, 500, 1000};
static constexpr int kernings[] = {-100, -75, -50, -20, -10, zero, 10, 20, 50, 75, 100};
static constexpr int scales[] = {25, 50, 75, 90, 100, 110, 125, 150, 175, 200};
static constexpr int shifts[] = {-50, -36, -20, -10, zero, 10, 20, 36, 50};

struct VolmoTextDialog::NumberRow {
    int id; // the menu has the next one
    int caption, x, y, captionWidth;
    double step, bigStep;
    std::span<const int> values;
    double (VolmoTextEdit::*get)(bool*) const;
    void (VolmoTextEdit::*set)(double);
};

const VolmoTextDialog::NumberRow VolmoTextDialog::numberRows[] = {
    {12, 26, 272, 5, 45, 1, 4, sizes, &VolmoTextEdit::sizeOfSelection, &VolmoTextEdit::setSize},
    {LeadingField, 27, 272, 25, 45, 1, 4, leadings, &VolmoTextEdit::leadingOfSelection, &VolmoTextEdit::setLeading},
    {16, 28, 272, 45, 45, 1, 10, spacings, &VolmoTextEdit::spacingOfSelection, &VolmoTextEdit::setSpacing},
    {24, 32, 272, 65, 45, 1, 10, kernings, &VolmoTextEdit::kerningOfSelection, &VolmoTextEdit::setKerning},
    {18, 29, 425, 5, 72, 1, 5, scales, &VolmoTextEdit::widthScaleOfSelection, &VolmoTextEdit::setWidthScale},
    {20, 30, 425, 25, 72, 1, 5, scales, &VolmoTextEdit::heightScaleOfSelection, &VolmoTextEdit::setHeightScale},
    {22, 31, 425, 45, 72, 1, 2, shifts, &VolmoTextEdit::baseShiftOfSelection, &VolmoTextEdit::setBaseShift},
};

void VolmoTextDialog::addNumber(const NumberRow& row)
{
    const int fieldWidth = 38, arrowsWidth = 14;
    const ControlRow rows[] = {
        kit::number(row.id, row.x, row.y, row.captionWidth, uiString(row.caption), 0, row.step, row.bigStep)
            .sized(fieldWidth),
        kit::menu(row.id + 1, row.x + fieldWidth + arrowsWidth, row.y).sized(18, 17)};
    controls.add(*this, rows);
    controls.find<qvCapEd>(row.id)->field().setSpacePassesToParent(false);

    auto& menu = *controls.find<qvMenu>(row.id + 1);
    menu.setNormalPicture(1090);
    menu.setPressedPicture(1091);
    menu.hideCheckMarks();
    for (int value : row.values)
        if (value == separator)
            menu.addSeparator();
        else
            menu.addItem(value == automatic ? "Auto" : (" " + std::to_string(value == zero ? 0 : value)).c_str(),
                         value);
}

// ---- Opening

static TextAttr attrOfNewText(const char* fontName)
{
    TextAttr attr;
    bool isInstalled;
    VolmoTextManager::findFont(fontName, &isInstalled);
    if (isInstalled)
        std::snprintf(attr.name, sizeof attr.name, "%s", fontName);
    attr.index = VolmoTextManager::findFont(attr.name);
    attr.alignment = AlignCenter;
    attr.emWidthValue = attr.emWidth();
    return attr;
}

VolmoTextDialog::VolmoTextDialog(TextBlock* block, const char* fontName, bool centre, int width, int height)
    : TableDialog(width, height, "3D Text", {}), m_block(block)
{
    using namespace kit;
    const ControlRow rows[] = {menu(FontMenu, 5, 5).sized(200, 17),
                               pictureButton(firstAlignment + AlignLeft, 47, 30, 346, 345),
                               pictureButton(firstAlignment + AlignCenter, 72, 30, 344, 343),
                               pictureButton(firstAlignment + AlignRight, 97, 30, 342, 341),
                               pictureButton(firstAlignment + AlignJustify, 122, 30, 1085, 1086),
                               pictureButton(firstAlignment + AlignJustifyAll, 147, 30, 1202, 1203),
                               check(CenterOption, 10, 50, uiString(centerText), centre).sized(200, 17),
                               button(Ok, 0, 5, uiString(okText)).sized(60, 20),
                               button(Cancel, 0, 30, uiString(cancelText)).sized(60, 20)};
    controls.add(*this, rows);
    auto& fonts = *controls.find<qvMenu>(FontMenu);
    VolmoTextManager::buildFontMenu(fonts);
    fonts.setFocusAfterChoice(true);
    for (const NumberRow& row : numberRows)
        addNumber(row);

    const int wrapWidth = block ? block->maxWidth : TextBlock::usualWidth;
    m_marker = std::make_unique<qvWidthMarker>(qvRect(), this, WidthMarker, 50, 10000, wrapWidth);
    m_edit = std::make_unique<VolmoTextEdit>(qvRect(), this, Text, wrapWidth, block, attrOfNewText(fontName));
    m_across = std::make_unique<qvScrollbar>(qvRect(), this, AcrossBar, false);
    m_down = std::make_unique<qvScrollbar>(qvRect(), this, DownBar, true);
    m_across->setPageStep(25);
    m_down->setPageStep(25);
    if (block) {
        replaceMissingFonts();
        m_edit->loadTextBlock(m_edit->textBlock());
    }
    makeResizable();
    resize(width, height);
    layOut();
}

void VolmoTextDialog::replaceMissingFonts()
{
    std::string names;
    for (const auto& attr : m_edit->textBlock().attrs) {
        bool isInstalled;
        VolmoTextManager::findFont(attr->name, &isInstalled);
        if (!isInstalled && (", " + names + ", ").find(std::string(", ") + attr->name + ", ") == names.npos)
            names += (names.empty() ? "" : ", ") + std::string(attr->name);
    }
    if (names.empty())
        return;
    const std::string message =
        "This text uses fonts that are not available on this computer. If you edit the text the "
        "default font will be used.\r\rMissing fonts: " +
        names;
    attentionBox(message.substr(0, 511).c_str());
    reportMissingFonts(m_edit->textBlock(), nullptr, false, true);
}

// ---- What the controls tell

void VolmoTextDialog::onControl(const qvEvent& event)
{
    const int id = event.controlId;
    for (const NumberRow& row : numberRows) {
        if (id == row.id)
            return enterNumber(row, event);
        if (id == row.id + 1) {
            setNumber(row, event.value == zero ? 0 : double(event.value));
            return m_edit->focus();
        }
    }
    if (id == FontMenu)
        return chooseFont(int(event.value) - 1);
    if (id >= firstAlignment && id <= firstAlignment + AlignJustifyAll && event.value == qvControl::Clicked) {
        m_edit->setAlignment(id - firstAlignment);
        m_edit->focus();
    } else if (id == WidthMarker) {
        m_edit->setWrapWidth(int(m_marker->value()), event.value == 1); // at the press
        m_edit->focus();
    } else if (id == Text && (event.value == TextAccepted || event.value == TextCancelled)) {
        return end(event.value == TextAccepted);
    } else if (id == Text) {
        if (m_marker->value() != m_edit->wrapWidth()) // undone
            m_marker->setValue(m_edit->wrapWidth());
    } else if (!(id == AcrossBar && m_across->follow(event)) && !(id == DownBar && m_down->follow(event))) {
        return;
    }
    showAttributes();
    scroll(id == Text && event.value == VolmoTextEdit::KeyHandled);
}

void VolmoTextDialog::chooseFont(int place)
{
    const auto& fonts = VolmoTextManager::fonts();
    if (place < 0 || place >= int(fonts.size()))
        return;
    const FontRecord& font = fonts[size_t(place)];
    if (font.kind == 0 ? isType1FontPath(font.path) : font.kind == 1 && isTrueTypeFontPath(font.path)) {
        m_edit->setFontName(font.faceName);
    } else {
        char message[512];
        std::snprintf(message, sizeof message, uiString(unusableFontText), font.menuName);
        attentionBox(message, this);
        controls.find<qvMenu>(FontMenu)->setItemEnabledById(place + 1, false);
    }
    showAttributes();
    scroll(false);
}

// A leading that is computed stands in parentheses. Entered, it stays as it is. After Enter and an arrow the text is
// typed on; after a click elsewhere or Tab the keyboard stays where the user has put it.
void VolmoTextDialog::enterNumber(const NumberRow& row, const qvEvent& event)
{
    if (event.value != qvControl::Clicked && !controls.isEntered(event))
        return;
    const std::string text = controls.text(row.id);
    const char* start = text.c_str() + text.starts_with('(');
    char* end;
    const double value = std::strtod(start, &end);
    if (end != start && std::isfinite(value))
        setNumber(row, value);
    if (event.value == qvControl::Clicked || controls.find<qvCapEd>(row.id)->field().commitKey() == VK_RETURN)
        m_edit->focus();
}

static double hundredths(double value)
{
    return std::round(value * 100);
}

void VolmoTextDialog::setNumber(const NumberRow& row, double value)
{
    bool same;
    const double present = (m_edit.get()->*row.get)(&same);
    const bool staysAutomatic = row.id == LeadingField && present < 0 && value == automatic;
    if (!same || (hundredths(present) != hundredths(value) && !staysAutomatic))
        (m_edit.get()->*row.set)(value);
    showAttributes();
    scroll(false);
}

bool VolmoTextDialog::onKeyDown(qvEvent& event)
{
    m_edit->focus();
    return m_edit->onKeyDown(event);
}

bool VolmoTextDialog::onMouseUp(qvEvent&)
{
    m_edit->focus();
    return false;
}

// ---- What the controls show

void VolmoTextDialog::showAttributes()
{
    bool same;
    const int font = m_edit->fontIndexOfSelection(&same);
    auto& menu = *controls.find<qvMenu>(FontMenu);
    const auto& fonts = VolmoTextManager::fonts();
    const bool known = same && font < int(fonts.size());
    if (known)
        menu.selectItemById(font + 1);
    menu.setFixedCaption(known ? fonts[size_t(font)].menuName : " ", known);

    const int alignment = m_edit->alignmentOfSelection(&same);
    for (int i = AlignLeft; i <= AlignJustifyAll; i++)
        controls.show(firstAlignment + i, same && i == alignment);

    for (const NumberRow& row : numberRows) {
        const double value = (m_edit.get()->*row.get)(&same);
        const bool isComputed = row.id == LeadingField && value < 0;
        const std::string number =
            isComputed ? "(" + std::to_string(std::lround(-value)) + ")" : numberText(hundredths(value) / 100);
        controls.showText(row.id, same ? number.c_str() : "");
    }
}

void VolmoTextDialog::onSize()
{
    if (!m_down)
        return;
    layOut();
    redrawWithChildren(true, true);
}

void VolmoTextDialog::layOut()
{
    const qvRect area = clientRect();
    const int right = std::max(area.width() - barWidth, 0), bottom = std::max(area.height() - barWidth, textTop);
    const int buttonLeft = std::max(area.width() - 65, 505); // beside the numbers
    for (int id : {Ok, Cancel}) {
        qvRect place = controls.find(id)->frameRect();
        place.moveLeftTo(buttonLeft);
        controls.find(id)->setFrame(place);
    }
    m_marker->setFrame({3, textTop - 10, std::max(right, 3), textTop});
    m_edit->setFrame({0, textTop, right, bottom});
    m_down->setFrame({right, textTop, right + barWidth, bottom});
    m_across->setFrame({0, bottom, right + barWidth, bottom + barWidth});
    m_edit->layOut();
    showAttributes();
    scroll(false);
}

// The position, of steps of that many pixels, at which a range from 0 on can be seen
static int positionShowing(int from, int to, int position, int step, int room)
{
    if (from < position * step)
        return from / step - 2;
    if (to > position * step + room)
        return (to - room) / step + 2;
    return position;
}

void VolmoTextDialog::scroll(bool toCaret)
{
    const qvRect room = m_edit->clientRect();
    const auto positions = [](int hidden, int step) { return hidden > 0 ? (hidden + step - 1) / step : 0; };
    m_edit->layOut();
    m_across->setRange(-positions(-m_edit->textLeft(), acrossStep),
                       positions(std::max(m_edit->wrapWidth(), m_edit->textWidth()) - room.width() + 6, acrossStep));
    m_down->setRange(0, positions(m_edit->textHeight() - room.height() + 10, downStep));
    if (toCaret) {
        int x, y, height;
        m_edit->caretPosition(x, y, height);
        m_across->setPosition(positionShowing(x - 10, x + 10, m_across->position(), acrossStep, room.width()));
        m_down->setPosition(positionShowing(y - height, y + height / 2, m_down->position(), downStep, room.height()));
    }
    m_edit->scrollTo(m_across->position() * acrossStep, m_down->position() * downStep);
    m_marker->setOffset(m_across->position() * acrossStep);
    for (qvControl* control : {static_cast<qvControl*>(m_edit.get()), static_cast<qvControl*>(m_marker.get()),
                               static_cast<qvControl*>(m_across.get()), static_cast<qvControl*>(m_down.get())})
        control->refresh();
}

// ---- OK

bool VolmoTextDialog::isChanged(const TextBlock* before) const
{
    return !before || before->centerTextBlock != isCenterChecked() || !before->looksLike(m_edit->textBlock());
}

bool VolmoTextDialog::accept()
{
    if (!isChanged(m_block)) {
        getApp()->objectManager->selectTextBlockObjects(m_block->name(), false); // as after an edit
        return true;
    }
    if (m_block && !getApp()->objectManager->lettersShareTheirPlace(*m_block) &&
        alertBox(this, "Warning: Editing text may reset the orientation of some characters.", "Keep Edits",
                 "Cancel Edits") == 2)
        return false;
    takeText();
    return true;
}

bool VolmoTextDialog::onQuit()
{
    SceneX scratch;
    TextBlock* const before = m_block ? new TextBlock(&scratch, *m_block, CopyShared) : nullptr;
    if (before) // the user hasn't chosen the fonts that stand in for missing ones
        reportMissingFonts(*before, nullptr, false, true);
    if (isChanged(before) && !m_edit->textBlock().isBlank(false)) // an emptied one may be about to get other words
        takeText();
    return true;
}

void VolmoTextDialog::takeText()
{
    // An existing text keeps objects for its blanks if it has all of them.
    SceneX scratch;
    TextBlock* before = nullptr;
    bool createWhitespaces = false;
    if (m_block && m_block->charCount()) {
        before = new TextBlock(&scratch, *m_block, CopyShared);
        Array<SceneMember*> letters;
        m_block->collectCharObjects(letters);
        createWhitespaces = m_block->createWhitespaces && letters.count() == m_block->charCount();
    }
    if (!m_block)
        m_block = new TextBlock(currentScene(), "TextBlock");
    m_edit->layOut();
    if (getApp()->objectManager->commitText(*m_block, m_edit->textBlock(), before, isCenterChecked(),
                                            createWhitespaces))
        m_block = nullptr;
}
