#include "panels/swatch_panel.h"

#include "document/app.h"
#include "document/member_names.h"
#include "document/ui_strings.h"
#include "panels/material_panel.h"
#include "swatches/style.h"

#include <algorithm>
#include <cstring>

static constexpr int headHeight = 25, barWidth = 16;
static constexpr int longestNotes = 254;

// Each kind of control has 200 ids, and 200 more a step behind them, so that no two kinds ever meet.
static constexpr int idsInRange = 200, rangeStep = 100000;

static int rowId(int firstId, int i)
{
    return firstId + i % idsInRange + rangeStep * (i / idsInRange);
}

SwatchPanel::SwatchPanel(const qvRect& frame, qvWindow* parent, const SwatchBin& bin)
    : qvPanelChild(frame, parent), bin(bin), m_showsTexts(bin.texts == SwatchBin::AlwaysTexts)
{
    create();
    m_menu = std::make_unique<qvMenu>(qvRect(), this, BinMenu);
    m_menu->setFixedCaption(uiString(bin.menuText), false);
    m_menu->setFiller([this](qvMenu& menu) { fillMenu(menu); });
    m_line = std::make_unique<qvFill>(qvRect(), this, qvColor(4));
    m_bar = std::make_unique<qvScrollbar>(qvRect(), this, BinScrollBar, true);
    m_pane = std::make_unique<VolmoPane>(qvRect(), this);
}

void SwatchPanel::fillMenu(qvMenu& menu)
{
    for (const SwatchCommand& command : bin.commands) {
        if (!command.id)
            menu.addSeparator();
        else if (command.text)
            menu.addItem(uiString(command.textWhenNamed && m_showsTexts ? command.textWhenNamed : command.text),
                         command.id);
        if (command.isPossible)
            menu.setItemEnabledById(command.id, command.isPossible(*this));
    }
}

void SwatchPanel::update(int kind)
{
    if (kind == 1)
        m_rows.clear();
    layOut();
}

void SwatchPanel::redrawSwatches()
{
    for (const Row& row : m_rows)
        row.swatch->invalidate();
}

void SwatchPanel::scrollTo(const VolmoStyle& preset)
{
    layOut();
    const auto shown = std::ranges::find(m_rows, &preset, [](const Row& row) { return row.swatch->style(); });
    if (shown == m_rows.end())
        return;
    const int row = int(shown - m_rows.begin()) / presets().columns();
    const int wholeRows = std::max(m_pane->clientRect().height() / bin.cellHeight, 1);
    m_bar->setPosition(std::clamp(m_bar->position(), row - wholeRows + 1, row));
    layOut();
}

void SwatchPanel::showTexts(bool on)
{
    m_showsTexts = on;
    update(1);
}

// ---- Layout

void SwatchPanel::makeRows(size_t count)
{
    m_rows.clear();
    const bool isBeside = !m_showsTexts || bin.texts == SwatchBin::AlwaysTexts; // where a dragged one would be put in
    for (int i = 0; i < int(count); i++) {
        Row row;
        row.swatch = std::make_unique<VolmoSwatchControl>(qvRect(), m_pane.get(), rowId(bin.swatchId, i), bin.drag,
                                                          true, false, true, isBeside);
        if (m_showsTexts) {
            row.name = std::make_unique<qvEditField>(qvRect(), m_pane.get(), rowId(bin.nameId, i));
            row.notes = std::make_unique<qvEditField>(qvRect(), m_pane.get(), rowId(bin.notesId, i),
                                                      qvEditField::AllowEmpty | qvEditField::MultiLine);
            addTabStop(row.name.get());
            addTabStop(row.notes.get());
        }
        m_rows.push_back(std::move(row));
    }
}

void SwatchPanel::onPaint()
{
    if (m_isOutdated)
        layOut();
    qvPanelChild::onPaint();
}

std::vector<VolmoStyle*> SwatchPanel::shownPresets() const
{
    std::vector<VolmoStyle*> shown;
    for (int i = 0; i < presets().count(); i++)
        if (VolmoStyle* preset = presets().at(i); preset->binRow() >= 0 || !bin.onlyPlaced)
            shown.push_back(preset);
    return shown;
}

int SwatchPanel::columnsFor(int width) const
{
    return m_showsTexts ? 1 : std::max((width - barWidth) / bin.cellWidth, 1);
}

static int rowsOf(size_t count, int columns)
{
    return std::max((int(count) + columns - 1) / columns, 1);
}

int SwatchPanel::heightFor(int width) const
{
    return headHeight + rowsOf(shownPresets().size(), columnsFor(width)) * bin.cellHeight;
}

void SwatchPanel::layOut()
{
    m_isOutdated = isHidden();
    if (m_isOutdated)
        return;
    const int width = clientRect().width(), height = std::max(clientRect().height(), headHeight);
    const int paneWidth = std::max(width - barWidth, 0), paneHeight = height - headHeight;
    m_menu->setFrame({width - bin.menuWidth - 5, 5, width - 5, 22});
    m_line->setFrame({0, headHeight - 1, width, headHeight});
    m_pane->setFrame({0, headHeight, paneWidth, height});
    m_bar->setFrame({paneWidth, headHeight, width, height});

    const int columns = columnsFor(width);
    presets().setColumns(columns); // which may sort them
    const std::vector<VolmoStyle*> shown = shownPresets();
    if (shown.size() != m_rows.size())
        makeRows(shown.size());

    const int rows = rowsOf(shown.size(), columns);
    const int excess = std::max(rows * bin.cellHeight - paneHeight, 0);
    const int lastPosition = (excess + bin.cellHeight - 1) / bin.cellHeight;
    m_bar->setRange(0, lastPosition);
    m_bar->setPageStep(std::max(rows - lastPosition, 1));
    m_bar->invalidate();

    for (int i = 0; i < int(shown.size()); i++) {
        const int row = i / columns - m_bar->position(), column = i % columns;
        m_rows[size_t(i)].swatch->setCell(row, column);
        qvRect cell(0, 0, bin.cellWidth, bin.cellHeight);
        cell.moveTo(column * bin.cellWidth, row * bin.cellHeight);
        layOutRow(i, *shown[size_t(i)], cell);
    }
    m_pane->invalidate();
}

static void place(qvWindow& window, const qvRect& frame, bool isSeen)
{
    window.setFrame(frame);
    if (isSeen == window.isHidden())
        isSeen ? window.show() : window.hide();
}

static void showText(qvEditField& field, const char* text)
{
    if (std::strcmp(field.savedText(), text) != 0) // else it may be typed in
        field.setText(text);
}

void SwatchPanel::layOutRow(int i, VolmoStyle& preset, const qvRect& cell)
{
    const Row& row = m_rows[size_t(i)];
    const qvRect pane = m_pane->clientRect();
    const bool isSeen = cell.bottom() > 0 && cell.top() < pane.height();
    row.swatch->setStyle(&preset, false);
    row.swatch->invalidate();
    place(*row.swatch, cell, isSeen || row.swatch->isMouseDown()); // hidden, it could not be dragged on
    if (!row.name)
        return;
    const int left = cell.right() + 2, right = std::max(pane.width(), left + 50), top = cell.top();
    place(*row.name, {left, top, right, top + 18}, isSeen);
    place(*row.notes, {left, top + 17, right, top + 81}, isSeen);
    showText(*row.name, preset.name());
    showText(*row.notes, preset.description());
}

// ---- Commands

SwatchPanel::Row* SwatchPanel::rowOfId(int firstId, int id)
{
    const int offset = id - firstId, i = offset / rangeStep * idsInRange + offset % rangeStep;
    return offset >= 0 && offset % rangeStep < idsInRange && i < int(m_rows.size()) ? &m_rows[size_t(i)] : nullptr;
}

bool SwatchPanel::onCommand(qvEvent& event)
{
    if (qvPanelChild::onCommand(event))
        return false;
    if (event.controlId == BinScrollBar) {
        m_bar->follow(event);
        layOut();
    } else if (event.controlId == BinMenu) {
        endTyping(); // before its preset goes, for instance
        const auto command = std::ranges::find(bin.commands, int(event.value), &SwatchCommand::id);
        if (command != bin.commands.end())
            command->run(*this, event);
    } else if (event.value == qvControl::Clicked) {
        if (const Row* row = rowOfId(bin.swatchId, event.controlId))
            select(row->swatch->style(), event.shift);
    } else if (event.value == qvControl::DoubleClicked) {
        storeText(event);
    }
    return false;
}

void SwatchPanel::select(VolmoStyle* preset, bool extend)
{
    if (bin.kind == MaterialSwatch)
        return selectMaterial(preset, extend); // which others show, too
    presets().select(preset, extend);
    redrawSwatches();
}

void SwatchPanel::storeText(const qvEvent& event)
{
    const Row* const named = rowOfId(bin.nameId, event.controlId);
    const Row* const row = named ? named : rowOfId(bin.notesId, event.controlId);
    const qvEditField* const field = !row ? nullptr : named ? row->name.get() : row->notes.get();
    VolmoStyle* const preset = row ? row->swatch->style() : nullptr;
    if (!field || !preset || field->commitKey() == VK_ESCAPE)
        return;
    char text[256];
    field->getText(text, named ? sizeof text : longestNotes + 1);
    if (named) {
        renamePreset(*preset, bin.kind, text); // may ask for another name; meanwhile anything can have changed
        layOut();
    } else if (std::strcmp(text, preset->description()) != 0) {
        preset->setDescription(text);
        getApp()->sceneManager->saveSwatchBin(bin.kind, preset, false);
    }
}
