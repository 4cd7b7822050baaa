#pragma once

#include "Common/Model/Melody/ZTDisplayedItem.h"

class SXMelody;
class SXWaveSegment;
class ZTToneScale;

/// How a pitch finds its note in a tone scale.
enum SXPitchMode : int32_t {
    SXPitchModeWithCorrection = -1, ///< the nearest note, the correction counted in
    SXPitchModeFree = 0,
    SXPitchModeNotes = 1,         ///< snaps to the nearest note
    SXPitchModeScale = 2,         ///< snaps to the nearest note of the key
    SXPitchModeRelativeNotes = 3, ///< moves by whole notes and keeps its distance from them
    SXPitchModeRelativeScale = 4,
};

/// What every kind of note answers. Times are seconds, in the analysed recording ("source wave") or as played; pitches
/// are cents above MIDI note 0.
class SXNote : public ZTDisplayedItem {
    ZK_OBJECT(SXNote, ZTDisplayedItem)
public:
    int32_t getItemType() override { return NoteItem; }

    virtual SXMelody* getMelody() { return nullptr; }
    virtual SXWaveSegment* getWaveSegment() { return nullptr; }

    // -- In the source wave

    virtual void resetStartInSourceWave(double time, int32_t flag) {}
    virtual void setStartInSourceWave(double time) {}
    virtual double getStartInSourceWave() { return 0; }
    virtual double getEndInSourceWave() { return 0; }
    virtual double getDurationInSourceWave() { return 0; }
    virtual double getTimeSegmentSourceSpan() { return 0; }
    virtual double getTimeAnchorInSourceWave() { return 0; }

    // -- As played

    virtual void setTimeAnchorPlayTime(double time) {}
    virtual double getTimeAnchorPlayTime() { return 0; }
    virtual double getTimeSegmentEndPlayTime() { return 0; }
    virtual double getTimeSegmentPlaySpan() { return 0; }
    virtual double getStartTime() { return 0; }
    virtual double getEndTime() { return 0; }
    virtual double getDuration() { return 0; }

    // -- Pitch

    virtual float getPitch() { return 0; }
    virtual float getDisplayPitch() { return 0; }
    virtual float getPitchCorrection() { return 0; }
    /// The pitch of the scale note that the note stands for; the note's own scale when none is given.
    virtual float getAssignedPitch(int32_t pitchMode, ZTToneScale* toneScale) { return 0; }
    virtual int32_t getAssignedNoteNumber(int32_t pitchMode, ZTToneScale* toneScale) { return 0; }

    // -- Neighbours, or null

    virtual SXNote* getNextNoteInSegment() { return nullptr; }
    virtual SXNote* getPreviousNoteInSegment() { return nullptr; }
    virtual SXNote* getNextNote() { return nullptr; }
    virtual SXNote* getPreviousNote() { return nullptr; }

    virtual bool isMuted() { return false; }
    virtual bool isSilence() { return false; }
    /// Silence and noise have no pitch.
    virtual bool isNonTonal() { return false; }
    virtual float getScaledMaximumEnergy() { return 1; }

    /// Only some kinds of notes can be copied; the others fail.
    virtual SXNote* copy();

    void invalidateTimeHandleRepresentations();
    void invalidateScoreRepresentations();
};
