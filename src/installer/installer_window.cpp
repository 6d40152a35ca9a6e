#include "installer/installer_window.h"

#include "core/feedback.h"
#include "core/file.h"
#include "core/folders.h"
#include "images/image.h"
#include "images/image_files.h"
#include "installer/install_engine.h"
#include "installer/text_viewer.h"
#include "platform/own.h"
#include "ui/alerts.h"
#include "ui/device.h"
#include "ui/file_spec.h"
#include "ui/loops.h"
#include "ui/picture.h"

static const InstallKind kinds[] = {
    {"Temp Files", "Please select a folder", [] { return std::string(); }, true},
    {"App Files", "Select the Program Files folder", [] { return std::string("C:\\Program Files"); }, true},
    {"AE Files", "Select the After Effects Plug-ins folder", afterEffectsPluginFolder, true},
    {"FX Files", "Select the FxPlugs folder", [] { return std::string("C:\\Program Files"); }, false},
    {"PS Files", "Select the Photoshop Plug-ins folder", photoshopPluginFolder, true},
};

// Empty when the file isn't there.
static std::string firstLine(const char* fileName)
{
    AFile file(installFilesPath(fileName).c_str());
    char line[1024] = "";
    if (!file.openRead())
        file.readLine(line, sizeof line - 1);
    std::string text = line;
    text.erase(text.find_last_not_of("\r\n") + 1);
    return text;
}

// Halfway to white, in a grey frame
static void drawLightPanel(RasterImage& image, const qvRect& panel)
{
    if (image.kind != RGB8 && image.kind != RGBA8)
        return;
    for (int y = std::max(panel.top(), 0); y <= panel.bottom() && y < image.height(); y++)
        for (int x = std::max(panel.left(), 0); x <= panel.right() && x < image.width(); x++) {
            const bool isEdge = x == panel.left() || x == panel.right() || y == panel.top() || y == panel.bottom();
            ColorF color;
            image.getColor(x, y, color);
            const auto washed = [&](float c) { return isEdge ? 128 / 255.f : float(int(c * 127.5 + 128)) / 255; };
            image.putColor(x, y, {washed(color.r), washed(color.g), washed(color.b), 1});
        }
}

// ---- The page

OstrinUI::OstrinUI(const qvRect& frame, std::string productName, std::string productFolder)
    : qvWindow(frame, nullptr, ("Install " + productName).c_str(), Popup | Hidden),
      m_productName(std::move(productName)), m_productFolder(std::move(productFolder)),
      m_postUrl(firstLine("post_url.txt")), m_kind(kinds)
{
    create();
    for (const InstallKind& kind : kinds)
        if (&kind != kinds && plat::isFolder(installFilesPath(kind.folder))) {
            m_kind = &kind;
            m_targetFolder = kind.proposal();
        }
    setBackgroundColor({0x7FFF, 0x7FFF, 0x7FFF});
    loadBackground();

    const auto addButton = [&](int x, int y, int width, const char* text, int id) {
        m_page.push_back(std::make_unique<qvButton>(qvRect(x, y, x + width, y + 20), this, text, id));
    };
    m_install = std::make_unique<qvButton>(qvRect(10, 380, 95, 400), this, "Install", Install, true);
    m_cancel = std::make_unique<qvButton>(qvRect(110, 380, 195, 400), this, "Cancel", Cancel, true);
    addCaption({45, 75, 645, 95}, "WELCOME!");
    addCaption({45, 95, 645, 113}, ("Follow these 4 steps to install " + m_productName + ".").c_str());
    addCaption({45, 113, 645, 133}, "You must be logged in as an Administrator to install this software.");
    m_administrator = static_cast<qvCaption*>(m_page.back().get());
    addCaption({45, 150, 270, 170}, "STEP 1 - Read the Release Notes.");
    addButton(270, 148, 125, "Show Release Notes...", ReleaseNotes);
    addCaption({45, 185, 645, 205}, "STEP 2 - Accept the terms of the Quorvane Software License Agreement.");
    m_page.push_back(
        std::make_unique<qvCheckbox>(qvRect(100, 206, 250, 226), this, "  I accept.", 4, true, false, nullptr, true));
    m_accept = static_cast<qvCheckbox*>(m_page.back().get());
    addButton(270, 208, 125, "Read the License...", License);
    addCaption({45, 250, 645, 270}, "STEP 3 - Use the default location or choose a different location.");
    addCaption({103, 270, 258, 290}, "The install location is:");
    addCaption({258, 270, 658, 290}, "");
    m_location = static_cast<qvCaption*>(m_page.back().get());
    addButton(270, 293, 125, "Change Location...", ChangeLocation);
    addCaption({45, 320, 645, 340}, "STEP 4 - Click the Install button.");
    m_status = std::make_unique<qvCaption>(qvRect(10, 180, 580, 400), this, "Installing. Please wait...", true,
                                           qvCaption::CenterX);
    m_status->hide();
    showLocation();
}

void OstrinUI::addCaption(const qvRect& frame, const char* text)
{
    m_page.push_back(std::make_unique<qvCaption>(frame, this, text, true, qvCaption::Left));
}

void OstrinUI::loadBackground()
{
    RasterImage image;
    loadImageFile(image, installFilesPath("bkgd.jpg").c_str());
    image.flipVertical();
    drawLightPanel(image, {25, 60, 595, 360});
    setBackgroundPicture(image.toPicture());
}

void OstrinUI::showLocation()
{
    m_location->setText(m_targetFolder.empty() ? "<not set>" : displayPath(m_targetFolder).c_str());
    if (m_targetFolder.empty() || canWriteFolder(m_targetFolder.c_str()))
        m_administrator->hide();
    else
        m_administrator->show();
}

void OstrinUI::showPage(bool on)
{
    for (const auto& control : m_page)
        on ? control->show() : control->hide();
    if (on)
        showLocation();
}

// ---- Commands

bool OstrinUI::onCommand(qvEvent& event)
{
    if (event.value == qvControl::DoubleClicked) // the button has changed its meaning meanwhile
        return false;
    switch (event.controlId) {
    case Install:
        if (m_installRan) {
            if (!m_postUrl.empty())
                plat::openWebPage(m_postUrl.c_str());
            endModal();
        } else if (canInstall()) {
            install();
        }
        break;
    case Cancel:
        if (m_installRan)
            startAgain();
        else
            endModal();
        break;
    case ReleaseNotes:
        showText("readme.txt", "About " + m_productName);
        break;
    case License:
        showText("eula.txt", "Software License Agreement");
        break;
    case ChangeLocation:
        changeLocation();
    }
    return false;
}

bool OstrinUI::onOtherMessage(qvEvent& event)
{
    return endModalOnClose(event);
}

void OstrinUI::showText(const char* fileName, const std::string& title)
{
    const qvRect& page = frameRect();
    VolmoTextFileViewer viewer({0, 0, page.width() - 40, page.height() + 40}, title.c_str(),
                               installFilesPath(fileName));
    viewer.show();
    runModal(viewer);
}

void OstrinUI::changeLocation()
{
    qvFileSpec folder(m_targetFolder.c_str());
    if (!folder.chooseFolder(m_kind->prompt, true))
        return;
    m_targetFolder = folder.path();
    showLocation();
}

bool OstrinUI::canInstall()
{
    if (!m_accept->isChecked()) {
        attentionBox("You must accept the terms of the Quorvane Software License Agreement before installing.", this);
        return false;
    }
    if (m_targetFolder.empty()) {
        changeLocation();
        redrawWithChildren(true, true);
    }
    return !m_targetFolder.empty();
}

bool OstrinUI::copyFiles()
{
    BusyCursor cursor;
    const std::string source = installFilesPath(m_kind->folder);
    std::string target = m_targetFolder;
    if (m_kind->makesProductFolder) {
        target += (target.ends_with('\\') ? "" : "\\") + m_productFolder;
        if (!CreateDirectory(target.c_str(), nullptr) && !plat::isFolder(target))
            return false;
    }
    const bool isEmptyPayload = m_kind == kinds && !plat::isFolder(source);
    if (!isEmptyPayload && !copyInstallTree(cursor, target, source))
        return false;
    plat::addToDesktop(target.c_str());
    return true;
}

void OstrinUI::install()
{
    m_install->setButtonText("Quit");
    m_install->disable();
    m_cancel->disable();
    showPage(false);
    m_status->setText("Installing. Please wait...");
    m_status->show();
    redrawWithChildren(true, true);

    const bool isInstalled = copyFiles();
    dropWaitingClicks(); // they were meant for the page before
    restoreArrowCursor();
    if (isInstalled) {
        m_status->setText("Installation Complete.");
    } else {
        attentionBox("An error occurred while copying files. Make sure you have Administrator permissions when "
                     "installing this software.",
                     this);
        m_status->setText("ERROR: Installation Failed.");
        redrawWithChildren(true, true);
    }
    m_installRan = true;
    m_install->enable();
    if (isInstalled) {
        m_cancel->enable();
        m_cancel->setButtonText("Do Another");
    }
}

void OstrinUI::startAgain()
{
    m_installRan = false;
    m_install->setButtonText("Install");
    m_cancel->setButtonText("Cancel");
    m_status->hide();
    showPage(true);
    redrawWithChildren(true, true);
}

// ---- The program

const char* installerWindowClass()
{
    static constexpr const char* name = "qvAppframe";
    static const bool isRegistered = [] {
        WNDCLASSEX c{};
        c.style = CS_DBLCLKS;
        c.lpfnWndProc = windowProcedure;
        c.hInstance = plat::thisModule();
        c.hIcon = LoadIcon(c.hInstance, 107);
        c.hCursor = LoadCursor(nullptr, IDC_ARROW);
        c.hbrBackground = CreateSolidBrush(RGB(0xEE, 0xEE, 0xEE));
        c.lpszClassName = name;
        return RegisterClassEx(&c) != 0;
    }();
    return isRegistered ? name : "";
}

const char* OstrinUI::windowClassName() const
{
    return installerWindowClass();
}

int WinMain()
{
    if (!plat::interactive()) {
        std::fprintf(stderr, "The installer needs a display.\n");
        return 1;
    }
    const std::string product = firstLine("product.txt");
    char folder[256];
    std::snprintf(folder, sizeof folder, "%s", product.c_str());
    if (!plainFileName(folder)) {
        attentionBox("Unknown product. We cannot install.");
        return 255;
    }
    OstrinUI window({0, 0, 620, 420}, product, folder);
    window.show();
    runMainLoop();
    return 0;
}
