/*
 * Opens the window for correcting a definition, with a strip of score notes that is there from the
 * start. It reuses the building blocks of SXEditorController but not its openWindow, so the
 * pop-ups, the score notes button and the notification table of that class are not set up here.
 * Closing stops playback, lets the base class detach, and then releases the strip.
 */
#include "Common/Application/Windows/SXDefEditorController.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Application/Score/SXScoreNoteView.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Rulers/SXEditorHorizRulerView.h"
#include "Common/UserInterface/Rulers/SXEditorVertiRulerView.h"
#include "Common/UserInterface/Rulers/SXRulerCornerView.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXDefEditorController);

namespace {

constexpr const char* table = "DefinitionWindow";

} // namespace

SXDefEditorView* SXDefEditorController::getDefinitionView() const {
    return static_cast<SXDefEditorView*>(_zoroView.get());
}

void SXDefEditorController::openWindow() {
    constexpr float bandHeight = 45; // for the tool bar
    openDocumentWindow({900, 450}, {100, 100}, {900, 350});
    getWindow()->setTitle(ZKLocalizedString("Define Original Melody", table));
    const ZKRef<ZKScrollView> scrollView =
        createScrollView(bandHeight, ZKNew<SXEditorHorizRulerView>(), ZKNew<SXEditorVertiRulerView>());
    addOverviews(scrollView);
    const ZKRef<SXDefEditorView> view = ZKNew<SXDefEditorView>();
    view->setFrame(scrollView->getClipView()->getBounds());
    showZoroView(view, scrollView);
    createQuantizePullDown(scrollView, table, false);
    scrollView->setRulerAuxiliaryView(ZKNew<SXRulerCornerView>());
    // Needs the view to sit in its scroll view already, hence after showZoroView. The strip goes
    // into a member of its own, so hideScoreNotes of the base class does not handle it on closing.
    _definitionScoreView = createScoreStrip();
    createToolBarViews();
    setShowsToolBar(true);
    setShowsViewController("SXInspectorPlayAlgo"_zk, true);
    // Skips SXEditorController::openWindow on purpose of structure: that one would create a second
    // window content with an SXEditorView.
    SXZoroViewController::openWindow();
    view->observeToneScale();
    finishOpening();
}

// The view asks first whether to save.
void SXDefEditorController::closeAndDetach() {
    // Keeps this controller alive until the end, since detaching may drop the last other reference
    // while members are still used below.
    const ZKRef<ZKViewController> self = this;
    if (ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager(); transport->isPlaying())
        transport->stop();
    Inherited::closeAndDetach();
    if (const ZKRef<SXScoreNoteView> strip = std::exchange(_definitionScoreView, nullptr))
        strip->setEditorView(nullptr);
}

// The path is ignored: a melody named "Lead" gives "Lead.sxd", and no view, melody or name gives
// the general title.
void SXDefEditorController::setTitleWithDocumentName(ZKFilePath* path) {
    const SXMelody* melody = _zoroView ? _zoroView->getCurrentMelody() : nullptr;
    ZKString* name = melody ? melody->getMelodyName() : nullptr;
    getWindow()->setTitle(name ? ZKString::createWithFormat("%@.sxd", name)
                               : ZKLocalizedString("Edit Definition", table));
}

bool SXDefEditorController::validateAction(ZKString* actionName) {
    return !actionName->isEqualToCString("SXToggleShowMidiIOAction") && Inherited::validateAction(actionName);
}
