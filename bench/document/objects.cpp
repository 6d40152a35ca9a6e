// What flags and texts cost as their number grows.
#include "ratio.h"

#include "../tests/application.h"
#include "../tools/typed_text.h"
#include "anim/flag_cluster.h"
#include "timeline/track_manager.h"

#include <memory>

// ---- Flags

static BenchWork flagAtFrame100(bool isMoved)
{
    auto application = std::make_shared<TestApplication>();
    application->app->objectManager->createFlag(nullptr, true);
    application->app->trackManager->setCurrentTime(100);
    auto* flag = static_cast<FlagCluster*>(application->app->objectManager->currentObject());
    return {[=] {
        if (isMoved)
            flag->transform().setTranslation(flag->transform().translation() + Vec3(1, 0, 0));
        else
            flag->setChange(FlagCluster::RestartCloth);
        application->finishMove();
        keep(flag->worldBounds());
    }};
}

static RatioBenchmark flags(
    "a flag moved at frame 100 / its cloth simulated anew", 0.1, [] { return flagAtFrame100(true); },
    [] { return flagAtFrame100(false); });

// ---- Texts

static std::string letters(int count)
{
    std::string text;
    for (int i = 0; i < count; i++)
        text += char('A' + i * 7 % 26);
    return text;
}

static BenchWork typingInto(int count)
{
    auto application = std::make_shared<TestApplication>();
    const TextAttr attr = textAttr("Liberation Sans", 90);
    TextBlock* text = typeText(letters(count), attr, true);
    return {[=] {
        keep(application);
        editText(*text, [&](TextBlock& edited) { insertText(edited, count / 2, "x", attr); });
    }};
}

static RatioBenchmark typing(
    "one letter typed into a text of 600 letters / of 150", 7, [] { return typingInto(600); },
    [] { return typingInto(150); });

static BenchWork duplicating(int count)
{
    auto application = std::make_shared<TestApplication>();
    typeText(letters(count), textAttr("Liberation Sans", 90), true);
    VolmoObjectManager* objects = application->app->objectManager;
    SceneX* scene = &application->scene();
    return {[=] { objects->duplicateSelection(nullptr); },
            [=] { // one text is there, and selected
                keep(application);
                if (scene->objectCount() > count)
                    objects->deleteSelection(false);
                scene->clearSelection();
                scene->addToSelection(scene->objectAt(0), true);
            }};
}

static RatioBenchmark duplicates(
    "a text of 300 letters duplicated / one of 75", 8, [] { return duplicating(300); }, [] { return duplicating(75); });
