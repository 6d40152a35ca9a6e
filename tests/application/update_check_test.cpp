// The weekly look for a newer release, with a server on this machine.
#include "application.h"
#include "document/prefs.h"
#include "local_server.h"
#include "platform/core.h"
#include "play.h"

#include <gtest/gtest.h>

#include <cstdlib>

TEST(UpdateCheck, IsDueAfterAWeek)
{
    const struct {
        int last[3]; // day, month, year
        const char* today;
        bool isDue;
    } cases[] = {
        {{10, 5, 2024}, "2024-05-16", false}, {{10, 5, 2024}, "2024-05-17", true}, {{31, 5, 2024}, "2024-06-01", true},
        {{31, 12, 2023}, "2024-01-01", true}, {{1, 6, 2024}, "2024-05-17", false}, {{0, 0, 0}, "2024-01-01", true},
    };
    for (const auto& c : cases) {
        TestApplication application;
        VolmoSceneManager& manager = *application.app->sceneManager;
        std::copy_n(c.last, 3, manager.lastVersionCheck);
        play(std::string("date ") + c.today);
        manager.checkForUpdates();
        EXPECT_EQ(!std::equal(c.last, c.last + 3, manager.lastVersionCheck), c.isDue) << c.today;
    }
}

TEST(UpdateCheck, OffersNewerReleases)
{
    int own[3];
    plat::moduleVersion(own);
    const auto version = [&](int major, int third) {
        return std::to_string(own[0] + major) + "." + std::to_string(own[1]) + "." + std::to_string(own[2] + third);
    };
    const std::string key = "Win - 3D Volumora", other = "Win - Another One (v99.0.0)\n";
    const struct {
        std::string list;
        const char *question, *answer; // null: nothing is asked
        std::string page;
    } cases[] = {
        {other + key + " (v" + version(0, 1) + ") now", "An update is available*", "Yes",
         "/cgi-bin/download.cgi?platform=Win&product=3D%20Volumora"},
        {key + " (v" + version(1, 0) + ")", "An new version is available*", "Yes", "/3D%20Volumora"},
        {key + " (v" + version(1, 0) + ")", "An new version is available*", "Remind Later", ""},
        {key + " (v" + version(1, 0) + ")", "An new version is available*", "Do Not Ask", ""},
        {key + " (v" + version(0, 0) + ")", nullptr, nullptr, ""},
        {key + " v" + version(1, 0), nullptr, nullptr, ""},
        {other, nullptr, nullptr, ""},
        {"", nullptr, nullptr, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.list + (c.answer ? c.answer : ""));
        TestApplication application;
        LocalServer server("HTTP/1.1 200 OK\r\n\r\n" + c.list);
        setenv("QV_UPDATE_SERVER", server.name.c_str(), 1);
        plat::lastShown("page") = plat::lastShown("box") = "";
        const auto check = [&] { application.app->sceneManager->checkForUpdates(); };
        play(check,
             c.question ? std::string("expect \"") + c.question + "\" text active\nanswer \"" + c.answer + "\"" : "");
        EXPECT_EQ(plat::lastShown("box").empty(), !c.question);
        server.wait();
        EXPECT_TRUE(server.request.starts_with("GET /downloads/ProductDownloads.txt "));
        EXPECT_EQ(plat::lastShown("page"), c.page.empty() ? "" : "http://" + server.name + c.page);
        const bool mayAsk = !c.answer || std::string(c.answer) != "Do Not Ask";
        EXPECT_EQ(application.app->prefs->doIMentionWebUpdates, mayAsk);
        check(); // nothing more in this run: the server is gone
    }
    unsetenv("QV_UPDATE_SERVER");
}
