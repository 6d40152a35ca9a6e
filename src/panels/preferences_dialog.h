// The preferences. Each control sets its preference at once; two buttons bring back what the program came with.
#pragma once

#include "panels/panel_kit.h"

class VolmoPrefsDialog : public TableDialog
{
public:
    VolmoPrefsDialog();

protected:
    void onControl(const qvEvent& event) override;
    bool accept() override;

private:
    void showPrefs();
    void restoreFactoryPrefs();
    void restoreFactoryFiles();
};
