#include "panels/main_menus.h"

#include "document/app.h"
#include "document/frame_manager.h"
#include "document/menu_commands.h"
#include "panels/panel_table.h"
#include "panels/render_window.h"

#include <span>
#include <string>

namespace
{

struct Item {
    const char* text; // null: a separator
    int id = 0;
    char key = 0;
    int blankPairs = 2; // before the key
    bool inAppModeOnly = false;
};

constexpr Item line{nullptr};

constexpr Item fileItems[] = {
    {"New Scene...", NewSceneCommand, 'N'},
    {"Open Scene...", OpenSceneCommand, 'O'},
    {"Merge Scene...", MergeSceneCommand},
    line,
    {"Save Scene", SaveSceneCommand, 'S', 3, true},
    {"Save Scene As...", SaveSceneAsCommand},
    {"Save Picture...", SavePictureCommand, 0, 0, true},
    {nullptr, 0, 0, 0, true},
    {"Render Frame", RenderFrameCommand, 'R', 2, true},
};

constexpr Item editItems[] = {
    {"Undo", UndoCommand, 'Z', 3},
    {"Redo", RedoCommand, 'Y', 3},
    line,
    {"Delete", DeleteCommand},
    {"Clear Objects", ClearObjectsCommand},
    {"Clear Scene", ClearSceneCommand},
    line,
    {"Duplicate", DuplicateCommand, 'D'},
    {"Select All", SelectAllCommand, 'A'},
    {"Deselect All", DeselectAllCommand},
};

constexpr Item objectItems[] = {
    {"Reset Object Transform", ResetTransformCommand},
    line,
    {"Create 3D Text...", CreateTextCommand, 'T', 5},
    {"Open Illustrator File...", OpenIllustratorCommand, 'F', 4},
    {"Create 3D Primitive", CreatePrimitiveCommand, 'P', 5},
    line,
    {"Create Layer Cycling Object...", CreateLayerCycleCommand},
    {"Import 3D Object...", ImportModelCommand},
    {"Export 3D Object...", ExportObjectsCommand},
    {"Create Flag", CreateFlagCommand},
};

constexpr Item helpItems[] = {{"Volumora Help...", HelpCommand},
                              line,
                              {"About Volumora...", AboutCommand},
                              line,
                              {"Preferences...", PreferencesCommand}};

}

static std::string itemText(const Item& item)
{
    std::string text = item.text;
    if (item.key)
        text += std::string(size_t(2 * item.blankPairs), ' ') + "Ctrl+" + item.key;
    return text;
}

static void addItems(qvMenu& menu, std::span<const Item> items)
{
    for (const Item& item : items)
        if (item.inAppModeOnly && !getApp()->modeFlag)
            continue;
        else if (item.text)
            menu.addItem(itemText(item).c_str(), item.id);
        else
            menu.addSeparator();
}

static void addPanels(qvMenu& menu)
{
    for (const int panel : getApp()->frameManager->openPanels())
        menu.addItem(panelTable[panel].menuItem, FirstPanelCommand + panel);
    menu.setMultiCheck(true);
}

void buildMainMenus(qvFrameWindow& window, int x, int y, const qvPicture& barPicture, qvFrameWindow::Controls& buttons,
                    qvFrameWindow::Menus& menus)
{
    buttons.clear();
    menus.clear();
    const int bottom = barPicture.height() - y;
    const auto place = [&](int left, int width) { return qvRect(x + left, y, x + left + width, bottom); };
    buttons.push_back(std::make_unique<qvButton>(place(0, 60), &window, "OK", 0));
    buttons.push_back(std::make_unique<qvButton>(place(65, 60), &window, "Cancel", 1));

    const qvColor color = barPicture.centerColor();
    const struct {
        const char* caption;
        int id, left, width;
        std::span<const Item> items;
    } rows[] = {
        {"File", FileMenu, 140, 45, fileItems},       {"Edit", EditMenu, 185, 45, editItems},
        {"Object", ObjectMenu, 230, 60, objectItems}, {"Panels", PanelsMenu, 290, 65, {}},
        {"Window", WindowMenu, 355, 75, {}},          {"Help", HelpMenu, 430, 50, helpItems},
    };
    for (const auto& row : rows) {
        auto menu = std::make_unique<qvMenu>(place(row.left, row.width), &window, row.id, false, &color);
        menu->setPlainFace();
        addItems(*menu, row.items);
        if (row.id == PanelsMenu)
            addPanels(*menu);
        menu->setFixedCaption(row.caption, row.id == WindowMenu);
        menus.push_back(std::move(menu));
    }
}

void fillWindowMenu(const qvFrameWindow& window)
{
    const Array<VolmoRenderWindow*>& pictures = getApp()->renderWindows();
    qvMenu& menu = *window.topBarMenus()[4];
    menu.clearItems();
    menu.addItem(window.title(), MainWindowCommand);
    menu.addSeparator();
    int chosen = MainWindowCommand;
    for (int i = 0; i < pictures.count(); i++) {
        menu.addItem(pictures[i]->title(), FirstRenderWindowCommand + i);
        if (qvWindow::focusedTopLevel() == pictures[i])
            chosen = FirstRenderWindowCommand + i;
    }
    menu.selectItemById(chosen);
    menu.setFixedCaption("Window");
}
