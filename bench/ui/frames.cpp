// What the user waits for in a window with all controls: nothing but what has changed may be painted.
#include "../../tools/gallery.h"
#include "ratio.h"

using gallery::Gallery;

static std::shared_ptr<Gallery> shownGallery()
{
    auto gallery = std::make_shared<Gallery>();
    gallery->window->show();
    pumpPendingMessages();
    return gallery;
}

static BenchWork fullRepaint()
{
    return {[gallery = shownGallery()] { gallery->window->redrawWithChildren(true, true); }};
}

// The rail between two small frames, to and fro
static BenchWork moveRail()
{
    const auto gallery = shownGallery();
    const qvRect frame = gallery->panels[5]->parent()->frameRect();
    const qvPoint rail(frame.right(), frame.centerY());
    gallery->window->tree().grabRails(rail, false);
    return {[gallery, rail, moved = 0]() mutable {
        moved = 1 - moved;
        gallery->window->tree().dragRails({rail.x() + moved, rail.y()});
        pumpPendingMessages();
    }};
}

static BenchWork walkIdle()
{
    return {[gallery = shownGallery()] { idleAll(*gallery->window); }};
}

// Half on a slider, half on a number field; of the panes in front or of those behind another tab
static BenchWork setValues(bool isHidden)
{
    const auto gallery = shownGallery();
    if (isHidden)
        gallery->window->removePanel(gallery->panels[4].get());
    auto& panes = static_cast<gallery::Panes&>(*gallery->panels[4]->child());
    qvTwirlyPane& pane = *panes.panes()[0];
    auto& slider = static_cast<qvSlider&>(*pane.findControl(20));
    auto& field = static_cast<qvCapEd&>(*pane.findControl(17)).field();
    return {[gallery, &slider, &field, value = 0]() mutable {
        for (int i = 0; i < 150; i++) {
            value = (value + 1) % 100;
            slider.setValue(value);
            field.setDouble(value);
        }
        pumpPendingMessages();
    }};
}

static RatioBenchmark rail("rail between two small frames moved by 1 pixel / full repaint", 0.4, moveRail, fullRepaint);
static RatioBenchmark values(
    "300 values set on a hidden panel / on a shown one", 0.1, [] { return setValues(true); },
    [] { return setValues(false); });
static RatioBenchmark idleWalk("idle walk over all windows / full repaint", 0.02, walkIdle, fullRepaint);
