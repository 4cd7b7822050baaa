/*
 * Sets up a melody that tests can edit without a real arrangement or window around it.
 * SampleMelody connects a track with its own undo manager, a view that counts what it is told, and
 * wave segments that share one recording. Its constructor then finds the score positions and
 * empties the undo history, so a test starts with nothing to undo. Its destructor breaks up the
 * melody again, because reference counting alone would not free it. The free functions turn notes,
 * archives and times into values that expectations can compare.
 */
#pragma once

#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyTrack.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "tests/Common/Model/SampleSourceWave.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

/// A phrase with one track, at 120 quarter notes a minute, whose edits can be undone.
class SampleTrack : public ZKModelObject, public SXMelodyTrack {
public:
    void initObject() override {
        ZKModelObject::initObject();
        undoManager = ZKNew<ZKUndoManager>();
        timeTrack = ZKNew<SXTimeTrack>();
        timeTrack->_setArrangement(this);
        // Works on a copy, so that neither the superobject set below nor a later edit reaches the
        // default scale that others use.
        toneScale = ZTToneScale::getDefaultToneScale()->copy();
        toneScale->_setSuperobject(this);
    }
    ZKUndoManager* getUndoManager() override { return undoManager; }

    // One object plays both the track and the arrangement, so changes addressed to either end up
    // here.
    ZKModelObject* getTrackObject() override { return this; }
    ZKModelObject* getArrangementObject() override { return this; }
    SXTimeTrack* getTimeTrack() override { return timeTrack; }
    ZTToneScale* getToneScale() override { return toneScale; }
    double getPlayTempo() override { return playTempo; }
    float getGlobalPitchRatio() override { return globalPitchRatio; }
    SXMelody* getQuantizeMaster() override { return nullptr; }
    // Counted, so that a test can expect the check to have been asked for.
    void checkSoundRange() override { ++soundRangeChecks; }
    void adoptSourceWaveTimeScale(SXMelody* melody, bool aligns) override {
        // Reads the recording by way of the first note, so the melody must have one. The aligns
        // argument makes no difference here.
        timeTrack->takeBarPositionsFrom(melody->getWaveSegmentOfFirstNote()->getSourceWave()->getTimeTrack());
    }
    // Does nothing: the phrase keeps its scale whatever has been detected.
    void adoptToneScale(ZTToneScale* detectedToneScale) override {}
    void postArrangementDidChange() override {}
    ZKAudioMixerTrack* getMixerTrack() override { return mixerTrack; }
    void _addWaveSegmentToPlayChain(SXWaveSegment* waveSegment) override {}
    void _removeWaveSegmentFromPlayChain(SXWaveSegment* waveSegment) override {}
    void createMidiSender() override {}
    void removeMidiSender() override {}
    void midiSendEventsDidChange() override {}

    ZKRef<ZKUndoManager> undoManager;
    ZKRef<SXTimeTrack> timeTrack;
    ZKRef<ZTToneScale> toneScale;
    // Not set up by initObject; a test that needs a mixer track assigns one.
    ZKRef<ZKAudioMixerTrack> mixerTrack;
    // A test may assign this directly, but the melody gets no notice and sees the new value when
    // it next asks.
    double playTempo = 1;
    float globalPitchRatio = 1;
    int32_t soundRangeChecks = 0;
};

/// Shows a melody, and knows what the user has selected in it.
class SampleRepresentation : public ZTItemRepresentation {
public:
    void invalidate(int32_t flags, int32_t mode) override { ++invalidations; }
    void updateAllRepresentations() override { ++updates; }
    void removeRepresentation() override {}
    int32_t getTypeId() override { return 0; }
    bool showsParts() override { return true; }
    ZKList* getSelectedItems() override { return selectedItems; }
    ZKObject* getView() override { return nullptr; }
    void setViewShowsLiveEdits(bool showsLiveEdits) override {}
    void setViewHasPendingEditRedraw(bool hasPendingEditRedraw) override {}
    void redisplayView() override {}

    // Starts as an empty list, so a melody that asks before anything is selected still gets a
    // list.
    ZKRef<ZKList> selectedItems = ZKNew<ZKList>();
    int32_t invalidations = 0;
    int32_t updates = 0;
};

/// Notes and wave segments hold one another: without this they stay for ever.
inline void releaseNotes(SXMelody* melody) {
    // Iterates over a copy, so that removing a wave segment cannot alter the list being walked.
    for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(ZKList::createWithList(melody->getAllWaveSegments())))
        waveSegment->removeFromMelody();
}

/// A melody in such a phrase that plays the recording several times, with half a second between.
struct SampleMelody {
    SampleMelody(int32_t waveSegmentCount, int32_t notesInEach) {
        // Track and view are attached before the first wave segment goes in, so that the
        // insertions already find them.
        melody->setTrack(track);
        melody->setCurrentRepresentation(view);
        sourceWave = SampleSourceWave::make(notesInEach);
        // Measured from start to start: the notes of one wave segment plus the half second of
        // rest. The first starts at 1 second, the third at 1 + 2 * distance.
        const double distance = notesInEach * SampleSourceWave::noteLength + 0.5;
        for (int32_t index = 0; index < waveSegmentCount; ++index)
            addWaveSegment(1 + index * distance);
        melody->findScorePositions(nullptr, 0);
        // Comes last, so that an undo in a test cannot take back the setup.
        track->undoManager->removeAllActions();
    }
    ~SampleMelody() {
        // Goes before the undo history is cleared, so that actions recorded by the removal itself
        // are dropped too.
        releaseNotes(melody);
        track->undoManager->removeAllActions(); // they hold their targets
        melody->setCurrentRepresentation(nullptr);
    }

    SXWaveSegment* addWaveSegment(double playTime) {
        ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
        waveSegment->initFromDetectedSourceWave(sourceWave);
        // Goes behind the last note so far, which keeps the notes in the order of the calls; play
        // times should therefore rise from call to call.
        waveSegment->insertIntoMelodyAtTime(melody, melody->getMelodyNotes()->getLastObject<SXMelodyNote>(), playTime);
        return waveSegment;
    }
    SXMelodyNote* getNote(int32_t index) const {
        return melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }
    // Keeps the order and any repetition of the indices. The list is autoreleased, so whoever
    // keeps it needs a reference of their own, as select takes by assigning to a ZKRef.
    ZKList* getNotes(const std::vector<int32_t>& indices) const {
        ZKRef<ZKList> notes = ZKNew<ZKList>();
        for (int32_t index : indices)
            notes->addObject(getNote(index));
        return notes.autorelease();
    }
    void select(const std::vector<int32_t>& indices) { view->selectedItems = getNotes(indices); }

    // Declared first and so destroyed last: autoreleased objects outlive the other members.
    ZKPoolScope pool;
    ZKRef<SampleTrack> track = ZKNew<SampleTrack>();
    ZKRef<SampleRepresentation> view = ZKNew<SampleRepresentation>();
    ZKRef<SXSourceWave> sourceWave;
    ZKRef<SXMelody> melody = ZKNew<SXMelody>();
};

inline std::vector<int32_t> getIndices(ZKList* notes) {
    std::vector<int32_t> indices;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(notes))
        indices.push_back(note->getIndexInContext(false));
    return indices;
}

// Allows two states of a melody to be compared as strings, for instance before an edit and after
// its undo. What is not archived does not take part.
inline std::string getArchive(SXMelody* melody) {
    return bytesOf(ZKNew<ZKArchiver>().autorelease()->getDataForRootObject(melody));
}

/// Matches times in seconds.
inline auto areAbout(const std::vector<double>& times, double tolerance = 0.003) {
    // Pointwise also demands equal length and order. With the default tolerance 1.002 matches 1,
    // while 1.004 does not.
    return testing::Pointwise(testing::DoubleNear(tolerance), times);
}
