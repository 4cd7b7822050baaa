/*
 * Gives the editor a tone scale of its own and keeps what it shows in step with the model. Two
 * tables pair the names of notifications with methods; the table that registers the view also
 * finds the method later, so both sides agree on the names. handleNotification() tries the scale's
 * table, then that of the melodies, and leaves the rest to the base class.
 */
#include "Common/UserInterface/Views/Editor/SXEditorView.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(SXEditorView);

namespace {

constexpr int32_t notesPerOctave = 12;

} // namespace

void SXEditorView::initObject() {
    Inherited::initObject();
    _toneScale = ZKNew<ZTToneScale>();
    _toneScale->setNotesPerOctave(notesPerOctave);
    alignPitchScale();
}

// Representations go first: they look at the scale until then.
void SXEditorView::releaseObjects() {
    Inherited::releaseObjects();
    _toneScale = nullptr;
    // The member is emptied before the call, so nothing that setEditorView() sets off can find the
    // old view through it, while the local reference keeps that view alive until the call is over.
    if (const ZKRef<SXSecondaryView> secondaryView = std::exchange(_secondaryView, nullptr))
        secondaryView->setEditorView(nullptr);
}

// -- What it shows

bool SXEditorView::isBlackKeyLane(int32_t lane) {
    // Lanes count semitones from 0 within one octave. A lane of 12 or more is never black here, so
    // callers must reduce it first: 13 would have to come as 1.
    constexpr std::array blackKeys{1, 3, 6, 8, 10};
    return std::ranges::find(blackKeys, lane) != blackKeys.end();
}

bool SXEditorView::showsPitchCurves() {
    return SXSettings::alwaysShowsPitchCurve.get() || isCorrectingDefinition() ||
           SXNoteTools::has(_tool, SXNoteTools::ShowsPitchCurves);
}

bool SXEditorView::showsPitchCenters() { return _tool == SXCorrectPitchCenterTool || isCorrectingDefinition(); }

// -- News from the model

const ZKNotificationTable<SXEditorView>& SXEditorView::getToneScaleNotifications() {
    // Built at the first call and shared by all editors, so it holds methods but no view.
    static const ZKNotificationTable<SXEditorView> notifications = {
        {"ToneScaleTuningDidChangeNotification"_zk, &SXEditorView::toneScaleTuningDidChange},
        {"ToneScaleKeyStepsDidChangeNotification"_zk, &SXEditorView::toneScaleKeyStepsDidChange},
    };
    return notifications;
}

const ZKNotificationTable<SXEditorView>& SXEditorView::getMelodyNotifications() {
    static const ZKNotificationTable<SXEditorView> notifications = {
        {"SXNotesWereAddedToMelodyNotification"_zk, &SXEditorView::revealAddedNotes},
    };
    return notifications;
}

void SXEditorView::observeToneScale() { getToneScaleNotifications().observe(this); }
void SXEditorView::observeAddedNotes() { getMelodyNotifications().observe(this); }

void SXEditorView::handleNotification(ZKNotification* notification) {
    // The view may get another tone scale while it is shown.
    const bool isAnswered =
        (notification->getSender() == _toneScale && getToneScaleNotifications().answer(this, notification)) ||
        getMelodyNotifications().answer(this, notification);
    // News from a scale that the view no longer uses ends up here too, as only the present scale's
    // is answered above.
    if (!isAnswered)
        Inherited::handleNotification(notification);
}

void SXEditorView::revealAddedNotes(ZKNotification* notification) {
    ZTDisplayRep* representation = getRepresentationForItem(ZKCast<SXMelody>(notification->getSender()));
    auto* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
    const ZKList* notes = userInfo ? userInfo->getObjectForKey<ZKList>("notes"_zk) : nullptr;
    if (!representation || !notes || notes->getCount() == 0)
        return;
    // Comes before the measuring, so that the bounds and the visible part are those of the frame
    // with the new notes.
    updateFrameToContent();
    ZKRect bounds;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        if (ZTDisplayRep* part = representation->findSubRepresentation(note, SXEditorNoteRepType))
            bounds = ZKUnionRect(bounds, part->getBounds());
    const ZKRect visibleRect = getVisibleRect();
    // The width stays 0 when no note has a representation, and then nothing scrolls. One overlap
    // with the visible part is enough to stay. Otherwise the notes' left edge goes to the left and
    // their middle to the middle: at y 900, 100 high, in a visible height of 400, the target
    // begins at 900 - 150 = 750.
    if (bounds.width > 0 && !ZKRectsIntersect(bounds, visibleRect))
        scrollRectToVisible(
            {bounds.x, bounds.y + (bounds.height - visibleRect.height) / 2, visibleRect.width, visibleRect.height});
}

void SXEditorView::timeScaleDidChange(bool isFinal) {
    redrawHorizontalRuler();
    redrawSecondaryView();
    discardDrawing();
    if (isFinal)
        selectionDidChange(true); // the tempo that is shown beside it
}
