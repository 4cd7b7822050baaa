#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

/// A whole phrase at 120 quarter notes a minute, whose edits can be undone. Its first track plays a recording from
/// second 0 on, once or several times: quarter notes, each a semitone above the one before, and every fourth of them a
/// silence.
struct SampleArrangement {
    explicit SampleArrangement(int32_t noteCount, int32_t playCount = 1) {
        phrase->createUndoManager();
        phrase->addNewTrack();
        melody = phrase->getTrackAtIndex(0)->getMelody();
        const ZKRef<SXSourceWave> recording = SampleSourceWave::make(noteCount);
        for (int32_t index = 0; index < playCount; ++index) {
            const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
            waveSegment->initFromDetectedSourceWave(recording);
            waveSegment->insertIntoMelodyAtTime(melody, melody->getMelodyNotes()->getLastObject<SXMelodyNote>(),
                                                index * noteCount * SampleSourceWave::noteLength);
        }
        melody->_setNotesHaveTonalMeaning(true);
        melody->findScorePositions(nullptr, 0);
        phrase->getUndoManager()->closeCurrentFrame();
    }
    ~SampleArrangement() {
        releaseNotes(melody);
        if (phrase->getUndoManager())                     // else somebody has released the phrase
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
