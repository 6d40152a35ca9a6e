// The Objects panel: selects objects, and shows the settings of the first selected one.
#pragma once

#include "panels/object_list.h"
#include "panels/object_panes.h"

#include <optional>

class Object;

class VolmoObjectPanel : public TablePanel
{
public:
    VolmoObjectPanel(const qvRect& frame, qvWindow* parent);

    using TablePanel::refresh;
    void refresh(int kind) override;
    void update(int kind) override;
    void onSize() override;

    void onTimeChanged();     // objects may have moved
    void reloadCustomEdges(); // the user's own bevels

private:
    void onControl(const qvEvent& event) override;
    void showObject(Object* object); // null: none
    void showGroup(std::optional<ObjectKind> kind);
    void stackPanes();
    void fillBevelMenus();
    PaneGroup& group(ObjectKind kind) { return *m_groups[size_t(kind)]; }

    void create(int what);
    void place(bool reset); // else to the middle
    void renameObject();
    void reloadObjects();
    void replaceObject();
    void afterCommand();
    void afterEdit(Edit edit);

    ObjectList m_list;
    std::unique_ptr<PaneGroup> m_groups[std::size(everyObjectKind)];
    std::optional<ObjectKind> m_shown;
    std::string m_unknown; // the object that the user was told about last
};
