// Looks for a newer release, once a week. The maker's server has a list of its products, a line each:
// "Win - 3D Volumora (v4.2.0)".
#include "document/app.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "platform/own.h"
#include "ui/alerts.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

using Version = std::array<int, 3>;

static constexpr char platformName[] = "Win";

// Host name, with a port if need be. Empty: nobody is asked.
static std::string updateServer()
{
    const char* server = std::getenv("QV_UPDATE_SERVER");
    return server ? server : "";
}

static bool isDue(const int (&last)[3], const SYSTEMTIME& today)
{
    const auto [day, month, year] = last;
    if (year != today.wYear || month != today.wMonth)
        return std::pair(year, month) < std::pair(int(today.wYear), int(today.wMonth));
    return day < today.wDay - 6;
}

static bool findListedVersion(const std::string& list, Version& out)
{
    const std::string key = std::string(platformName) + " - " + productName;
    const size_t found = list.find(key);
    if (found == std::string::npos || list.compare(found + key.size(), 3, " (v"))
        return false;
    std::sscanf(list.c_str() + found + key.size() + 3, "%d.%d.%d", &out[0], &out[1], &out[2]);
    return true;
}

static std::string percentEncoded(const char* text)
{
    std::string out;
    for (; *text; text++) {
        char code[8];
        std::snprintf(code, sizeof code, std::isalnum(static_cast<unsigned char>(*text)) ? "%c" : "%%%02X",
                      static_cast<unsigned char>(*text));
        out += code;
    }
    return out;
}

static void offer(const std::string& server, const Version& listed, const Version& own)
{
    const bool isNewRelease = listed[0] > own[0]; // else an update of this one
    char message[300];
    std::snprintf(message, sizeof message, "%s\r\rCurrent version: %d.%d.%d\rYour version: %d.%d.%d",
                  isNewRelease ? "An new version is available online. Would you like to view more information?"
                               : "An update is available online. Would you like to download it?",
                  listed[0], listed[1], listed[2], own[0], own[1], own[2]);
    const int answer = alertBox(nullptr, message, "Yes", "Remind Later", "Do Not Ask", 4, "");
    const std::string product = percentEncoded(productName);
    if (answer == 3)
        getApp()->prefs->doIMentionWebUpdates = false;
    else if (answer == 1)
        plat::openWebPage(
            ("http://" + server +
             (isNewRelease ? "/" + product
                           : "/cgi-bin/download.cgi?platform=" + std::string(platformName) + "&product=" + product))
                .c_str());
}

static void lookForUpdate()
{
    constexpr int longestWait = 3000; // milliseconds
    const std::string server = updateServer();
    char list[16384];
    int length = 0;
    if (server.empty())
        return;
    // After a failure the list may still be long enough.
    plat::httpGet(server.c_str(), "/downloads/ProductDownloads.txt", "Quorvane", longestWait, list, sizeof list,
                  &length);
    Version own{}, listed{};
    plat::moduleVersion(own.data());
    if (findListedVersion(std::string(list, size_t(length)), listed) && listed > own)
        offer(server, listed, own);
}

void VolmoSceneManager::checkForUpdates()
{
    SYSTEMTIME today;
    GetSystemTime(&today);
    const bool isFirst = !std::exchange(m_updatesChecked, true);
    if (!isDue(lastVersionCheck, today))
        return;
    const int date[] = {today.wDay, today.wMonth, today.wYear};
    std::copy(std::begin(date), std::end(date), lastVersionCheck);
    if (isFirst && getApp()->prefs->doIMentionWebUpdates)
        lookForUpdate();
    savePrefs();
}
