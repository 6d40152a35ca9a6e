// The command that makes or edits 3D text: what happens around the text dialog.
#include "core/temporarily.h"
#include "document/app.h"
#include "document/object_manager.h"
#include "document/panel_calls.h"
#include "document/scene_manager.h"
#include "document/text_manager.h"
#include "panels/text_dialog.h"
#include "scene/scene.h"
#include "timeline/track_manager.h"

#include <algorithm>

// How new text begins, until the program ends: as the last one was centred. A text that keeps its top baseline is
// always centred, and so are those after it.
static bool centreNext, lastKeepsBaseline;

static void resumePlayback(PlaybackMode mode)
{
    if (mode != NotPlaying)
        sendPanelCommand(TimelinePanel, mode == PlayingWorkRange ? TimelinePlayWorkRange : TimelinePlayAll);
}

void VolmoObjectManager::editText(TextBlock* block)
{
    QuorvaneApp& app = *getApp();
    VolmoTextManager& last = *app.textManager;
    if (textDialog || !currentScene() || (block && !app.trackManager->ensureNewTrackFormat(-1)))
        return;
    const bool isFirstObject = !currentScene()->objectCount();
    const PlaybackMode playback = playbackMode();
    stopPlayback();
    if (block) {
        lastKeepsBaseline = block->lockTopBaseline;
        centreNext = block->centerTextBlock;
    }
    centreNext |= lastKeepsBaseline;

    const int smallestWidth = 570, smallestHeight = 200; // whatever the preferences say
    VolmoTextDialog dialog(block, last.lastFontUsed.c_str(), centreNext,
                           std::clamp(last.dialogWidth, smallestWidth, std::max(screenWidth(), smallestWidth)),
                           std::clamp(last.dialogHeight, smallestHeight, std::max(screenHeight(), smallestHeight)));
    const Temporarily open(textDialog, &dialog);
    const qvRect outer = dialog.screenRect();
    dialog.moveOnScreen(std::clamp(last.dialogX, 0, std::max(screenWidth() - outer.width(), 0)),
                        std::max(last.dialogY, 0));
    const bool accepted = dialog.run();
    last.dialogX = dialog.screenRect().left();
    last.dialogY = dialog.screenRect().top();
    last.dialogWidth = dialog.clientRect().width();
    last.dialogHeight = dialog.clientRect().height();

    if (accepted) {
        centreNext = dialog.isCenterChecked();
        if (const TextBlock* text = dialog.block())
            last.lastFontUsed = text->attrAt(text->charCount() - 1)->name;
        finishCreation(isFirstObject && dialog.block());
    }
    resumePlayback(playback);
    updatePanel(ObjectPanel);
    updatePanel(PreviewPanel);
}
