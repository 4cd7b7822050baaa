#pragma once

#include "Common/Model/Curves/ZTPlaceInList.h"
#include "Common/Model/Melody/Notes/SXNote.h"
#include "ZKFoundation/Collections/ZKListOf.h"

class SXMelodyNote;

/// Notes of a melody that follow each other and make one rhythmic event. Its pitch is that of its main note, the one
/// that is held longest at a clear pitch.
class SXRhythmNote : public SXNote {
    ZK_OBJECT(SXRhythmNote, SXNote)
public:
    /// The notes, in the order of time.
    ZKList* getMelodyNotes() const { return _melodyNotes; }
    // Undoable.
    void _addMelodyNote(SXMelodyNote* note);
    void _insertMelodyNoteAtIndex(SXMelodyNote* note, int32_t index);
    void _removeMelodyNote(SXMelodyNote* note);
    /// Leaves its melody, and lets its notes go.
    void detach();
    /// For the melody that lists it; not retained.
    void setMelody(SXMelody* melody) { _melody = melody; }

    int32_t getItemType() override { return RhythmNoteItem; }
    ZKUndoManager* getUndoManager() override;
    SXMelody* getMelody() override { return _melody; }
    SXWaveSegment* getWaveSegment() override;
    double getStartInSourceWave() override;
    double getEndInSourceWave() override;
    double getDurationInSourceWave() override;
    double getTimeAnchorInSourceWave() override;
    double getStartTime() override;
    double getEndTime() override;
    float getPitch() override;
    float getAssignedPitch(int32_t pitchMode, ZTToneScale* toneScale) override;
    int32_t getAssignedNoteNumber(int32_t pitchMode, ZTToneScale* toneScale) override;
    SXRhythmNote* getNextNoteInSegment() override;
    SXRhythmNote* getPreviousNoteInSegment() override;
    SXRhythmNote* getNextNote() override;
    SXRhythmNote* getPreviousNote() override;
    bool isSilence() override;
    float getScaledMaximumEnergy() override;

    void initObject() override;
    void releaseObjects() override;

private:
    SXMelodyNote* getMainNote();
    SXRhythmNote* getNeighbour(int32_t distance);
    SXRhythmNote* inSameWaveSegment(SXRhythmNote* note);

    ZKListOf<SXMelodyNote> _melodyNotes;
    SXMelody* _melody = nullptr;
    SXMelodyNote* _mainNote = nullptr; ///< chosen when it is asked for
    ZTPlaceInList _placeInMelody;
};
