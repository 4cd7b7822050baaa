// What is done to all tracks at once, and filters that a developer tries out.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXTransformationFilter.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

/// A definition has one track, with the recording, and keeps it.
bool hasTracksToEdit(SXSonopticApplication* application) {
    const SXZoroView* view = application->getCurrentZoroView();
    // Without a view there is no definition being edited, so the arrangement alone decides.
    return application->getCurrentArrangement() && !(view && view->isDefinitionView());
}

SXWaveSegment* getFirstWaveSegment(SXMelody* melody) { return melody ? melody->getWaveSegmentOfFirstNote() : nullptr; }

} // namespace

// The panel answers with the number of the button, and 1 is the second one, Cancel. Any other
// answer counts as consent, so the order of the two buttons must not be changed without the
// comparison.
bool SXSonopticApplication::confirm(const char* title, const char* question) {
    return runAlertPanel(textOf(title), textOf(question), textOf("Yes"), textOf("Cancel")) != 1;
}

// -- Notes

void SXSonopticApplication::emptyAllTracks() {
    // Held by a reference, because the question below may stay open for a long time. The test for
    // tracks stands first in the condition, since it also rules out a missing arrangement before
    // its melodies are counted.
    const ZKRef<SXArrangement> arrangement = getCurrentArrangement();
    if (!hasTracksToEdit(this) || arrangement->getMelodies()->getCount() == 0 ||
        !confirm("Empty Tracks", "Do you really want to empty all Tracks?"))
        return;
    const ZKRef<ZKList> melodies = arrangement->getMelodies();
    // Counting down keeps the indices still to come valid, even if a melody should leave the list
    // when it is emptied.
    for (int32_t index = melodies->getCount() - 1; index >= 0; --index)
        melodies->getObjectAtIndex<SXMelody>(index)->removeAllNotes();
    // Named once after the loop, as the user gave one command, however many melodies it touched.
    nameUndoStep("Cutting Notes");
    if (SXZoroView* view = getCurrentZoroView())
        view->selectionDidChange(false);
}

void SXSonopticApplication::duplicateAllMelodies(int32_t octaveStart) {
    // There are 100 cents to a semitone, so this is a twentieth of one, while the octave below is
    // twelve whole ones. The time offset amounts to 10 milliseconds.
    constexpr float detune = 5; // cents
    constexpr float formantShift = 300;
    constexpr float speedAmount = 0.2F;
    constexpr float octave = 1200;
    constexpr double timeOffset = -0.01; // seconds
    const ZKRef<SXArrangement> arrangement = getCurrentArrangement();
    // Nothing is changed until the user has agreed, and a definition is refused before he is even
    // asked.
    if (!hasTracksToEdit(this) || !confirm("Duplicate Tracks", "Do you really want to duplicate all Tracks?"))
        return;
    arrangement->doubleTracks(detune, formantShift, speedAmount, octaveStart, octave, timeOffset);
    if (SXZoroView* view = getCurrentZoroView())
        view->selectionDidChange(false);
}

void SXSonopticApplication::takeDetectionParametersFromSourceWaves() {
    SXArrangement* arrangement = getCurrentArrangement();
    for (SXMelody* melody : ZKEach<SXMelody>(arrangement ? arrangement->getMelodies() : nullptr))
        melody->copyDetectSoundfileParametersFromSourceWave();
}

// -- Filters: the current melody takes the timbre of the first track

void SXSonopticApplication::learnFilter(void (SXWaveSegment::*learn)(SXWaveSegment* reference)) {
    // The commands below differ only in the calculation they pass in, and the choice of the two
    // segments is made here for all of them. Each melody is represented by the segment of its
    // first note. If the current melody is that of the first track, both are the same segment. If
    // either is missing, nothing happens.
    SXArrangement* arrangement = getCurrentArrangement();
    const SXTrack* track = arrangement ? arrangement->getTrackAtIndex(0) : nullptr;
    SXWaveSegment* reference = getFirstWaveSegment(track ? track->getMelody() : nullptr);
    SXWaveSegment* waveSegment = getFirstWaveSegment(getCurrentMelody());
    if (reference && waveSegment)
        (waveSegment->*learn)(reference);
}

void SXSonopticApplication::generateTransformationFilter() { learnFilter(&SXWaveSegment::calcTransformationFilter); }

void SXSonopticApplication::generateTransformationFilterFromNote() {
    learnFilter(&SXWaveSegment::calcTransformationFilterWithPhases);
}

void SXSonopticApplication::generateTransformationFilterUsingPhases() {
    learnFilter(&SXWaveSegment::calcTransformationFilterWithPhases);
}

void SXSonopticApplication::openTransformationFilter() { ZKNotImplemented(); }

void SXSonopticApplication::openTransformationFilterForAll() {
    SXArrangement* arrangement = getCurrentArrangement();
    if (arrangement && arrangement->getMelodiesWithNotes()->getCount() > 0)
        ZKNotImplemented();
}

void SXSonopticApplication::saveTransformationFilter() {
    SXWaveSegment* waveSegment = getFirstWaveSegment(getCurrentMelody());
    // Held while the save panel is open, since the melody may get another filter in the meantime.
    const ZKRef<SXTransformationFilter> filter = waveSegment ? waveSegment->getTransformationFilter() : nullptr;
    // A missing segment, a missing filter and a cancelled panel all end in a null path, and the
    // command then ends silently. Only a write that fails is reported.
    ZKFilePath* path = filter ? runSavePanel(nullptr, ZKList::createWithObjects("mtf"_zk)) : nullptr;
    if (path && !ZKNew<ZKArchiver>()->writeRootObjectToFile(filter, path))
        runAlertPanel(textOf("Save Filter"), textOf("Transformation Filter could not be saved!"));
}
