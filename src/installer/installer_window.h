// The installer's page: read the release notes, accept the licence, choose a place, press Install.
//
// The payload, the folder "install files" beside the program, says what is installed: "product.txt" names the product,
// and the folder that it holds says for which program it is.
#pragma once

#include "ui/button.h"
#include "ui/caption.h"
#include "ui/check_box.h"

#include <string>
#include <vector>

struct InstallKind {
    const char *folder, *prompt; // in the payload; of the folder chooser
    std::string (*proposal)();   // where to install
    bool makesProductFolder;
};

class OstrinUI : public qvWindow
{
public:
    OstrinUI(const qvRect& frame, std::string productName, std::string productFolder);

    bool onCommand(qvEvent& event) override;
    bool onOtherMessage(qvEvent& event) override;

protected:
    const char* windowClassName() const override;

private:
    enum { Install = 1, Cancel, ReleaseNotes, License = 5, ChangeLocation };

    void loadBackground();
    void addCaption(const qvRect& frame, const char* text);
    void showLocation();
    void showPage(bool on);
    void showText(const char* fileName, const std::string& title);
    void changeLocation();
    bool canInstall(); // asks for what is missing
    bool copyFiles();
    void install();
    void startAgain();

    const std::string m_productName, m_productFolder;
    std::string m_postUrl;
    const InstallKind* m_kind;
    std::string m_targetFolder;
    bool m_installRan = false;

    std::vector<std::unique_ptr<qvControl>> m_page; // what an installation hides
    qvCheckbox* m_accept = nullptr;
    qvCaption *m_location = nullptr, *m_administrator = nullptr;
    std::unique_ptr<qvButton> m_install, m_cancel;
    std::unique_ptr<qvCaption> m_status;
};

const char* installerWindowClass(); // with the installer's icon and a close box

int WinMain(); // the program's exit code
