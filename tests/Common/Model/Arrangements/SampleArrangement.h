#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

/// A whole phrase at 120 quarter notes a minute, whose edits can be undone. Its first track plays a recording from
/// second 0 on: quarter notes, each a semitone above the one before, and every fourth of them a silence.
struct SampleArrangement {
    explicit SampleArrangement(int32_t noteCount) {
        phrase->createUndoManager();
        phrase->addNewTrack();
        melody = phrase->getTrackAtIndex(0)->getMelody();
        const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
        waveSegment->initFromDetectedSourceWave(SampleSourceWave::make(noteCount));
        waveSegment->insertIntoMelodyAtTime(melody, nullptr, 0);
        melody->_setNotesHaveTonalMeaning(true);
        melody->findScorePositions(nullptr, 0);
        phrase->getUndoManager()->closeCurrentFrame();
    }
    ~SampleArrangement() {
        releaseNotes(melody);
        if (phrase->getUndoManager()) // else somebody has released the phrase
            phrase->getUndoManager()->removeAllActions(); // they hold their targets
        phrase->releaseResources();
    }
    SXMelodyNote* getNote(int32_t index) const {
        return melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }

    ZKPoolScope pool;
    ZKRef<SXArrangement> phrase = ZKNew<SXArrangement>();
    SXMelody* melody;
};
