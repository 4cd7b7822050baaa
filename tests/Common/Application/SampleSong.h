/*
 * Turns a list of tones into a song for the tests of melodies and scores. The tones are rendered
 * to samples, analysed as a recording, and the detected wave is inserted into the melody of a new
 * arrangement, whose scale and score positions are then set from it. The undo history is emptied
 * last, so an undo in a test takes back only what the test did.
 */
#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "tests/Common/Model/Detection/SampleAnalysedFile.h"
#include "tests/Common/Model/Melody/SampleMelody.h"

/// Somebody's song: recorded, analysed and laid into a phrase, at 120 quarter notes a minute.
struct SampleSong {
    struct Tone {
        double quarterNotes;
        int32_t key; ///< 0 is a rest
    };
    /// Two bars in G major, the second with a note that lasts into the third.
    static constexpr Tone tune[] = {{1, 67},   {0.5, 69}, {0.5, 71}, {1.5, 74}, {0.5, 72}, {1, 71},
                                    {0.5, 66}, {0.5, 0},  {1, 62},   {2, 67},   {1, 0}};

    explicit SampleSong(std::span<const Tone> tones = tune) : recording(render(tones)) {
        phrase->createUndoManager();
        phrase->addNewTrack();
        melody = phrase->getTrackAtIndex(0)->getMelody();
        const ZKRef<SXWaveSegment> waveSegment = ZKNew<SXWaveSegment>();
        waveSegment->initFromDetectedSourceWave(recording.sourceWave);
        waveSegment->insertIntoMelodyAtTime(melody, nullptr, waveSegment->getFirstNote()->getTimeAnchorInSourceWave());
        melody->_setNotesHaveTonalMeaning(recording.sourceWave->hasTonalNotes());
        phrase->getToneScale()->takeValuesFromToneScale(recording.sourceWave->getToneScale());
        melody->findScorePositions(nullptr, 0);
        phrase->getUndoManager()->removeAllActions();
    }
    ~SampleSong() {
        releaseNotes(melody);
        phrase->getUndoManager()->removeAllActions(); // they hold their targets
        phrase->releaseResources();
    }
    SXMelodyNote* getNote(int32_t index) const {
        return melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(index);
    }

    static std::vector<float> render(std::span<const Tone> tones) {
        constexpr double secondsPerQuarterNote = 0.5;
        std::vector<SampleTone> sounds;
        double time = 0;
        for (const Tone& tone : tones) {
            // At half a second per quarter note the first tone of the tune takes 0 to 0.5 s. It
            // sounds until 0.48 s, so that a short silence separates it from the next one. A rest
            // adds no sound and just moves the time on.
            const double end = time + tone.quarterNotes * secondsPerQuarterNote;
            if (tone.key)
                sounds.push_back({time, end - 0.02, double(tone.key)});
            time = end;
        }
        return renderTones(sounds, time, 44100);
    }

    // Declared first, so it is opened before the other members are made and closed after they are
    // gone.
    ZKPoolScope pool;
    SampleAnalysedFile recording;
    ZKRef<SXArrangement> phrase = ZKNew<SXArrangement>();
    SXMelody* melody;
};
