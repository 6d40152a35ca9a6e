#include "document/ui_strings.h"

#include "document/app.h"
#include "document/ui_texts.h"
#include "ui/string_table.h"

// What the program of its own says in place of the texts for the filter.
static const UiText programTexts[] = {{4, "Render Frame"}, {52, "Preview:"}, {53, "Final:"}};

void fillUiStringTable(qvStringTable& table)
{
    const QuorvaneApp* app = getApp();
    if (app && app->modeFlag)
        for (const UiText& entry : programTexts)
            table.add(entry.id, entry.text); // the first text of an id stays
    for (const UiText* entry = uiTexts; entry < uiTexts + uiTextCount; entry++)
        table.add(entry->id, entry->text);
}

const char* uiString(int id)
{
    const QuorvaneApp* app = getApp();
    return app && app->stringTable ? app->stringTable->lookup(id) : nullptr;
}
