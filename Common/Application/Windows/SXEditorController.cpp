/*
 * Runs the window in which melodies are edited and keeps it in step with the document's
 * arrangement. Changes of the arrangement arrive as notifications at phraseDidChange, which
 * compares the melodies the view shows with those the arrangement holds. What has gone is taken
 * out of the view but remembered in _removedMelodies, so that it can be shown again when it
 * returns. Choices in the pop-ups come back through performAction and are passed on to the view,
 * and updateInspectors brings pop-ups and title up to date. closeAndDetach cuts the links to
 * controls, ruler and notification center before the base class detaches.
 */
#include "Common/Application/Windows/SXEditorController.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Overviews/SXHorizScrollerOverview.h"
#include "Common/Application/Overviews/SXVertiScrollerOverview.h"
#include "Common/Application/Score/SXScoreNoteView.h"
#include "Common/Application/Score/SXScoreVertiRulerView.h"
#include "Common/Application/Windows/SXZoroViewControllerLogic.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/UserInterface/Rulers/SXEditorHorizRulerView.h"
#include "Common/UserInterface/Rulers/SXEditorVertiRulerView.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKToolBoxView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <vector>

ZK_DESCRIBE(SXEditorController);

namespace {

constexpr const char* table = "EditorWindow";
constexpr float bandHeight = 45; ///< for the tool bar and the pop-ups
constexpr float popUpWidth = 110;
constexpr float popUpHeight = 20;
constexpr float widestPopUp = 200;
constexpr float margin = 12;
constexpr float popUpDistance = 6;

ZKString* scoreNotesKey() { return "SXZoroViewShowsScoreNotes"_zk; }
ZKNotificationCenter* getCenter() { return ZKNotificationCenter::getDefaultCenter(); }

// The x of 0 is provisional, as layoutPopUps places the pop-ups from the right edge of the window.
ZKRef<ZKPopUpButton> createPopUp(const char* toolTip, ZKString* actionName, ZKResponder* responder) {
    ZKRef<ZKPopUpButton> popUp = ZKNew<ZKPopUpButton>();
    popUp->setFrame({0, margin, popUpWidth, popUpHeight});
    popUp->setAutoresizingMask(ZKViewMinXMargin | ZKViewMaxYMargin);
    popUp->setToolTip(ZKLocalizedString(toolTip, table));
    popUp->setActionName(actionName);
    popUp->setResponder(responder);
    return popUp;
}

/// For the longest title, within reason.
void widenToFit(ZKPopUpButton* popUp) {
    // Grows but never shrinks: a fitting width of 150 widens 110 to 150, one of 260 stops at 200,
    // and one of 80 leaves 110. The left edge stays, so layoutPopUps has to run afterwards to
    // restore the right margin.
    const ZKRect frame = popUp->getFrame();
    const float width = std::min(widestPopUp, popUp->getFittingSize().width);
    if (width > frame.width)
        popUp->setFrame({frame.x, frame.y, width, frame.height});
}

} // namespace

// Compares sounds by identity, not by content. The first editor that is correcting a definition
// and whose current melody uses this very sound is returned.
SXEditorController* SXEditorController::findDefiningSourceWave(SXSourceWave* sourceWave) {
    for (SXEditorController* controller :
         ZKEach<SXEditorController>(SXSonopticApplication::getApplication()->getAllArrangementWindowControllers())) {
        SXEditorView* view = controller->getEditorView();
        SXMelody* melody = view && view->isCorrectingDefinition() ? view->getCurrentMelody() : nullptr;
        if (melody && melody->getSourceWaves()->containsObjectIdenticalTo(sourceWave))
            return controller;
    }
    return nullptr;
}

SXEditorView* SXEditorController::getEditorView() const { return static_cast<SXEditorView*>(_zoroView.get()); }

// -- The window

void SXEditorController::openWindow() {
    openDocumentWindow({900, 900 / 1.7F}, {10, 10}, {900, 350});
    getWindow()->setTitle(ZKLocalizedString("Edit Melody", table));
    _horizRuler = ZKNew<SXEditorHorizRulerView>();
    const ZKRef<ZKScrollView> scrollView = createScrollView(bandHeight, _horizRuler, ZKNew<SXEditorVertiRulerView>());
    addOverviews(scrollView);
    const ZKRef<SXEditorView> view = ZKNew<SXEditorView>();
    view->setFrame(scrollView->getFrame());
    showZoroView(view, scrollView);
    _logic->createScaleSnapPullDown(scrollView, view);
    createQuantizePullDown(scrollView, table, true);
    createToolBarViews();
    setShowsToolBar(true);
    _scoreNotesButton = createScoreNotesButton(scrollView, table);
    createPopUps();
    restoreShownViewControllers(ZKList::createWithObjects("SXInspectorMidiSend"_zk, "SXInspectorPlayAlgo"_zk));
    _horizRuler->setArrangement(getArrangement());
    Inherited::openWindow();
    // Comes after createPopUps, because the handlers fill the melody pop-up; trackNameDidChange
    // does so without checking that it exists.
    getNotifications().observe(this);
    view->observeToneScale();
    view->observeAddedNotes();
    // The check for a strip matters: showScoreNotes would overwrite the reference to an existing
    // one without detaching it from the view.
    if (ZKPreferences::getDefaultPreferences()->getBoolForKey(scoreNotesKey()) && !_scoreNoteView)
        showScoreNotes();
    // The titles must be in place before widenToFit measures them.
    updateMelodyPopUp();
    widenToFit(_melodyPopUp);
    widenToFit(_playedTracksPopUp);
    finishOpening();
}

void SXEditorController::addOverviews(ZKScrollView* scrollView) {
    const auto add = [](ZKScroller* scroller, const ZKRef<SXScrollerOverview>& overview) {
        scroller->addSubview(overview);
        overview->fitToScroller();
    };
    add(scrollView->getHorizontalScroller(), ZKNew<SXHorizScrollerOverview>());
    add(scrollView->getVerticalScroller(), ZKNew<SXVertiScrollerOverview>());
}

void SXEditorController::createPopUps() {
    _melodyPopUp = createPopUp("Select Current Melody", "SXSelectEditedMelodyAction"_zk, this);
    _playedTracksPopUp = createPopUp("Played Tracks Mode", "SXSelectPlayedTracksAction"_zk, this);
    // The position of an item is the mode handed to the view: 0 for selected, 1 for visible, 2 for
    // the arrangement. The names in getAudibleTracksModeForAction follow the same order, so both
    // lists must change together.
    for (const char* title : {"Play selected", "Play visible", "Play arrangement"})
        _playedTracksPopUp->addItemWithTitle(ZKLocalizedString(title, table));
    _playedTracksPopUp->selectItemAtIndex(0);
    getWindow()->addSubview(_melodyPopUp);
    getWindow()->addSubview(_playedTracksPopUp);
}

void SXEditorController::closeAndDetach() {
    // Detaching may drop the last other reference to this controller; this one keeps it alive
    // until the method ends.
    const ZKRef<ZKViewController> self = this;
    if (_scoreNoteView)
        hideScoreNotes();
    // Cleared while the members still hold the controls. One that is kept alive elsewhere would
    // otherwise go on pointing to a closed controller. Windows of a subclass may have none of
    // them, hence the null check.
    for (ZKControl* control : {static_cast<ZKControl*>(_melodyPopUp), static_cast<ZKControl*>(_playedTracksPopUp),
                               static_cast<ZKControl*>(_scoreNotesButton)})
        if (control)
            control->setResponder(nullptr);
    _melodyPopUp = nullptr;
    _playedTracksPopUp = nullptr;
    _scoreNotesButton = nullptr;
    if (const ZKRef<SXEditorHorizRulerView> ruler = std::exchange(_horizRuler, nullptr))
        ruler->setArrangement(nullptr);
    getCenter()->removeObserver(this);
    Inherited::closeAndDetach();
}

// A file name takes precedence over the title of a result, which counts only while there is no
// path. With a path ending in "Song" and an edited track "Bass" the title is "Song - Bass"; with
// nothing edited it is "Song".
void SXEditorController::setTitleWithDocumentName(ZKFilePath* path) {
    if (!path && _titleOfResult)
        return getWindow()->setTitle(_titleOfResult);
    ZKString* documentName = path ? path->getLastPathComponent() : ZKLocalizedString("Untitled Arrangement", table);
    const SXTrack* track = getEditedTrack();
    getWindow()->setTitle(track ? ZKString::createWithFormat("%@ - %@", documentName, track->getName()) : documentName);
}

void SXEditorController::setTitleOfResult(ZKString* title) {
    _titleOfResult = title;
    setTitleWithDocumentName(getDocument()->getFilePath());
}

// Each entry pairs a name with the getter of the object to listen to and the method that answers.
// The table is built once and shared by all editors, so it holds member pointers and no
// arrangement of a particular window.
const ZKNotificationTable<SXEditorController>& SXEditorController::getNotifications() {
    using Self = SXEditorController;
    static const ZKNotificationTable<Self> notifications = {
        {"ArrangementDidChangeNotification"_zk, &Self::getArrangement, &Self::phraseDidChange},
        {"ArrangementDidResortTracksNotification"_zk, &Self::getArrangement, &Self::phraseDidChange},
        {"MelodyNameDidChangeNotification"_zk, &Self::getArrangement, &Self::trackNameDidChange},
    };
    return notifications;
}

void SXEditorController::handleNotification(ZKNotification* notification) {
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

// The user goes on with the same tracks.
void SXEditorController::showPhraseOfDocument() {
    // Tracks are remembered by index because the shown melodies belong to the former song. If
    // tracks 0 and 2 were shown, tracks 0 and 2 of the new arrangement are asked for. The indices
    // must be collected before the representations are removed, as the view is their source.
    SXEditorView* view = getEditorView();
    std::vector<int32_t> shownTracks;
    for (SXMelody* melody : ZKEach<SXMelody>(view->getShownMelodies()))
        if (const auto* track = ZKCast<SXTrack>(melody->getSuperobject()))
            shownTracks.push_back(track->getIndex());
    _removedMelodies.clear(); // they are gone, with their song
    view->removeRepresentationsOfMelodies(view->getShownMelodies());
    view->toneScaleDidChange();
    for (const int32_t index : shownTracks)
        view->showMelodyOfTrack(index);
    if (_horizRuler)
        _horizRuler->setArrangement(getArrangement());
    // The table listens to the arrangement that getArrangement returned at the time, so the
    // registration is renewed for the new one.
    getNotifications().ignore(this);
    getNotifications().observe(this);
    // Called directly, since no notification has told of the exchange; it also refreshes frame,
    // pop-ups and title.
    phraseDidChange();
}

// What was taken out of the phrase can't be edited any more, until the user takes that back.
void SXEditorController::phraseDidChange() {
    // Works in two passes: melodies that came back are shown first, then those no longer in the
    // arrangement are taken out. With A and B shown and B and C in the arrangement, A is removed,
    // while C appears only if it is among the remembered ones. The edited melody is read before
    // both passes, as either may change the current one.
    const ZKRef<ZKList> melodies = getArrangement()->getMelodies();
    const ZKRef<SXMelody> edited = _zoroView->getCurrentMelody(); // none where the user has removed its track
    showReturnedMelodies(melodies);
    // Starts as all shown melodies; the loop strikes out those still in the arrangement, which
    // leaves the ones to remove.
    const ZKRef<ZKList> removed = getEditorView()->getShownMelodies();
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        removed->removeObjectIfPresent(melody);
    if (removed->getCount() > 0)
        removeMelodies(removed, edited);
    _zoroView->updateFrameToContent(); // the phrase may end elsewhere
    _zoroView->invalidateAllRepresentations();
    updateInspectors(true);
}

// It is shown as one that comes back, once the phrase tells of its change.
void SXEditorController::goOnWithMelody(SXMelody* melody) { _removedMelodies.push_back({melody, true}); }

void SXEditorController::removeMelodies(ZKList* melodies, const SXMelody* edited) {
    // Without an edited melody, all the removed ones count as edited, because the current one may
    // already have lost its track. showReturnedMelodies reads this mark to decide whether a
    // returning melody may become current.
    for (SXMelody* melody : ZKEach<SXMelody>(melodies))
        _removedMelodies.push_back({melody, !edited || melody == edited});
    SXEditorView* view = getEditorView();
    // Removing representations can change which one is current. The former one is chosen again if
    // it survived; if it was itself removed, no representation is found and the view's own choice
    // stands.
    const ZKRef<SXMelody> current = view->getCurrentMelody();
    view->removeRepresentationsOfMelodies(melodies);
    if (ZTDisplayRep* representation = current ? view->getRepresentationForItem(current) : nullptr)
        view->setCurrentRepresentation(representation);
}

void SXEditorController::showReturnedMelodies(ZKList* melodies) {
    SXEditorView* view = getEditorView();
    for (SXMelody* melody : ZKEach<SXMelody>(melodies)) {
        // Matched by identity. A melody that is not remembered here is skipped, so a track new to
        // the phrase does not open in the editor by itself.
        const auto removed = std::ranges::find_if(
            _removedMelodies, [melody](const RemovedMelody& each) { return each.melody == melody; });
        if (removed == _removedMelodies.end())
            continue;
        // Null means that the returning melody may stay current. For one that was merely shown
        // beside another, the present representation is kept and selected again below. This must
        // be read before the erase, which invalidates the iterator.
        const ZKRef<ZTDisplayRep> edited = removed->wasEdited ? nullptr : view->getCurrentRepresentation();
        _removedMelodies.erase(removed);
        // While a definition is corrected, the view takes the melody over by its own route, and
        // the steps below that add it and choose the current one are left out.
        if (view->isCorrectingDefinition() && view->getCurrentMelody()) {
            view->showAfterDefinitionCorrection(melody);
            continue;
        }
        // Avoids a second set of representations for a melody that is already shown.
        if (!view->isShowingMelody(melody))
            view->createRepresentationsForMelodies(ZKList::createWithObjects(melody));
        if (edited)
            view->setCurrentRepresentation(edited);
    }
}

// -- Controls follow the phrase

void SXEditorController::updateInspectors(bool full) {
    if (!getArrangement() || !_zoroView)
        return;
    Inherited::updateInspectors(full);
    // Pop-ups and title are renewed on a full update alone; phraseDidChange asks for one.
    if (!full)
        return;
    if (_melodyPopUp)
        updateMelodyPopUp();
    setTitleWithDocumentName(getDocument()->getFilePath());
    if (_playedTracksPopUp)
        _playedTracksPopUp->selectItemAtIndex(getEditorView()->getAudibleTracksMode());
}

// Null at any link of the chain gives null: no view, no current melody, no track, or a track
// object that is not an SXTrack.
SXTrack* SXEditorController::getEditedTrack() const {
    const SXMelody* melody = _zoroView ? _zoroView->getCurrentMelody() : nullptr;
    SXMelodyTrack* track = melody ? melody->getTrack() : nullptr;
    return track ? ZKCast<SXTrack>(track->getTrackObject()) : nullptr;
}

void SXEditorController::trackNameDidChange() {
    updateMelodyPopUp();
    setTitleWithDocumentName(getDocument()->getFilePath());
}

void SXEditorController::updateMelodyPopUp() {
    // One item for each track in order, then one more for removing. The numbers shown count from 1
    // but the item positions from 0, so that a position equals the track's index. With three
    // tracks the items are 0 to 3, and 3 is the extra one.
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    int32_t number = 0;
    for (const SXTrack* track : ZKEach<SXTrack>(getArrangement()->getTracks())) {
        ++number;
        SXMelody* melody = track->getMelody();
        // True as well for a track without a melody or without notes, so that its name is shown.
        // The "not detected" title is left for tracks with notes of which at least one sound is
        // undetected.
        const bool isDetected =
            !melody || melody->getMelodyNotes()->getCount() == 0 || melody->areAllSourceWavesDetected();
        titles->addObject(
            isDetected ? ZKString::createWithFormat("%d. %@", number, track->getName())
                       : ZKString::createWithFormatString(ZKLocalizedString("%d. (not detected)", table), number));
    }
    const SXMelody* edited = _zoroView->getCurrentMelody();
    titles->addObject(ZKLocalizedString(edited ? "Remove from Editor" : "Nothing in Editor", table));
    _melodyPopUp->setItemTitles(titles);
    const SXTrack* editedTrack = getEditedTrack();
    // With nothing edited the extra item at the end is selected: three tracks make four titles, so
    // position 3.
    _melodyPopUp->selectItemAtIndex(editedTrack ? editedTrack->getIndex() : titles->getCount() - 1);
}

// -- Layout

void SXEditorController::setShowsScoreViews(bool shows) {
    // The members keep the pop-ups alive while they are out of the window, so they can be added
    // again later. The layout follows because getToolBarReservedWidth depends on whether they are
    // in the window.
    if (!_melodyPopUp || !_playedTracksPopUp)
        return;
    for (ZKView* popUp : {static_cast<ZKView*>(_melodyPopUp), static_cast<ZKView*>(_playedTracksPopUp)})
        if (shows && !popUp->getSuperview())
            getWindow()->addSubview(popUp);
        else if (!shows && popUp->getSuperview())
            popUp->removeFromSuperview();
    layoutViews();
}

// The tool bar ends where the pop-ups begin.
void SXEditorController::layoutViews() {
    if (!getWindow())
        return;
    // Done twice because each side depends on the other: the base class needs the position of the
    // pop-ups for the width of the tool bar, and the pop-ups take their top from the tool box,
    // which the base class may move.
    layoutPopUps();
    Inherited::layoutViews();
    layoutPopUps();
}

void SXEditorController::layoutPopUps() {
    if (!_melodyPopUp || !_playedTracksPopUp)
        return;
    const float top = _toolBoxView ? _toolBoxView->getFrame().y : margin;
    // Placed from right to left. In a window 900 wide with both pop-ups 110 wide, the melody
    // pop-up starts at 778 (900 - 12 - 110) and the other one at 662 (778 - 6 - 110).
    float right = getWindow()->getContentSize().width - margin;
    for (ZKPopUpButton* popUp : {_melodyPopUp.get(), _playedTracksPopUp.get()}) {
        const ZKRect frame = popUp->getFrame();
        popUp->setFrame({right - frame.width, top, frame.width, frame.height});
        popUp->setNeedsDisplay();
        right -= frame.width + popUpDistance;
    }
}

float SXEditorController::getToolBarReservedWidth() {
    // Nothing is reserved while the pop-ups are absent or taken out of the window.
    if (!getWindow() || !_playedTracksPopUp || !_playedTracksPopUp->getSuperview())
        return 0;
    return getWindow()->getContentSize().width - _playedTracksPopUp->getFrame().x - popUpDistance;
}

// -- The strip of score notes

void SXEditorController::showScoreNotes() {
    // The strip alters the area left for the notes, so the visible part is saved before and its
    // bottom restored after.
    _zoroView->saveVisibleRect();
    _scoreNoteView = createScoreStrip();
    _zoroView->restoreSavedVisibleBottom();
}

// Needs the note view to sit in its scroll view already. The strip gets a clip view of its own,
// which is made the horizontal client of the scroll view. The caller has to keep the returned
// reference and later call setEditorView with null, as no member is set here.
ZKRef<SXScoreNoteView> SXEditorController::createScoreStrip() {
    constexpr float stripHeight = 65;
    ZKScrollView* scrollView = _zoroView->getEnclosingScrollView();
    const ZKRect notes = scrollView->getClipView()->getFrame();
    const ZKRect frame{notes.x, notes.y, notes.width, stripHeight};
    ZKRef<SXScoreNoteView> strip = ZKNew<SXScoreNoteView>();
    strip->setFrame(frame);
    const ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    clipView->setFrame(frame);
    clipView->setAutoresizingMask(ZKViewWidthSizable);
    clipView->setDocumentView(strip);
    clipView->setVerticalRulerView(ZKNew<SXScoreVertiRulerView>());
    strip->setEditorView(getEditorView());
    _zoroView->setSecondaryView(strip);
    strip->showMelody(_zoroView->getCurrentMelody());
    scrollView->setHorizontalClient(clipView);
    return strip;
}

// Expects a strip to be there; both callers check. The links between strip, view and scroll view
// are cut before the reference is dropped, so that none of them goes on using the strip.
void SXEditorController::hideScoreNotes() {
    _zoroView->saveVisibleRect();
    _zoroView->getEnclosingScrollView()->setHorizontalClient(nullptr);
    _scoreNoteView->showMelody(nullptr);
    _scoreNoteView->setEditorView(nullptr);
    _zoroView->setSecondaryView(nullptr);
    _scoreNoteView = nullptr;
    _zoroView->restoreSavedVisibleBottom();
}

// -- As a responder

bool SXEditorController::validateAction(ZKString* actionName) {
    // The three modes can be chosen at any time; other actions are left to the base class.
    return getAudibleTracksModeForAction(actionName) >= 0 || Inherited::validateAction(actionName);
}

/// -1 for another action.
int32_t SXEditorController::getAudibleTracksModeForAction(ZKString* name) {
    static constexpr const char* actions[] = {"SXSetPlayedTracksToSelectedTrackAction",
                                              "SXSetPlayedTracksToVisibleTracksAction",
                                              "SXSetPlayedTracksToArrangementAction"};
    // The position in the list is the mode. A null name matches nothing and gives -1, which
    // performAction takes as a sign to ask the base class.
    for (int32_t mode = 0; mode < 3; ++mode)
        if (name && name->isEqualToCString(actions[mode]))
            return mode;
    return -1;
}

void SXEditorController::performAction(ZKAction* action) {
    // An action without a name becomes an empty text, matches none of the names below and reaches
    // the base class. The pop-up actions also need their pop-up, whose value they read. Half is
    // added to that value, so mode 2 travels as 2.5 and still yields 2 when the fraction is cut
    // off.
    const std::string_view name = action->getName() ? action->getName()->getCString() : "";
    if (name == "SXToggleShowScoreNotesAction")
        toggleScoreNotes();
    else if (name == "SXSelectEditedMelodyAction" && _melodyPopUp)
        chooseMelody(action);
    else if (name == "SXSelectPlayedTracksAction" && _playedTracksPopUp)
        getEditorView()->performActionWithValue(action, static_cast<float>(_playedTracksPopUp->getIntValue()) + 0.5F,
                                                nullptr);
    else if (const int32_t mode = getAudibleTracksModeForAction(action->getName()); mode >= 0)
        setAudibleTracksMode(mode);
    else
        Inherited::performAction(action);
}

void SXEditorController::toggleScoreNotes() {
    if (_scoreNoteView)
        hideScoreNotes();
    else
        showScoreNotes();
    // Written after the switch, so the preference holds what is shown now; openWindow reads it for
    // the next window.
    ZKPreferences::getDefaultPreferences()->setObjectForKey(ZKNumber::createWithBool(isShowingScoreNotes()),
                                                            scoreNotesKey());
}

// The last item takes what is edited out of the editor.
void SXEditorController::chooseMelody(ZKAction* action) {
    // With three tracks, item 1 is sent as 1.5 and so stands for track 1, while item 3, the last,
    // is sent as -1. The count is taken from the pop-up, so this relies on updateMelodyPopUp
    // adding the extra item at the end.
    const int32_t index = _melodyPopUp->getIntValue();
    const bool isLast = index == _melodyPopUp->getNumberOfItems() - 1;
    getEditorView()->performActionWithValue(action, isLast ? -1.F : static_cast<float>(index) + 0.5F, nullptr);
}

void SXEditorController::setAudibleTracksMode(int32_t mode) {
    // Selected here because the mode may come from an action other than the pop-up's own, which
    // would leave the pop-up showing the old choice.
    if (_playedTracksPopUp)
        _playedTracksPopUp->selectItemAtIndex(mode);
    getEditorView()->setAudibleTracksMode(mode);
}
