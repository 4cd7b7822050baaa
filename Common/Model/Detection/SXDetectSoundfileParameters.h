#pragma once

#include "ZKFoundation/Model/ZKModelObject.h"

class SXTimeTrack;

/// The values of a set. At first they leave to the detection what it can find out.
class SXDetectSoundfileValues {
public:
    /// How a sound is cut into notes.
    enum NoteSeparationMode : int32_t {
        Automatic = -1, ///< for the detection to decide
        Melodic,
        Percussive,
        Polyphonic,
        SingleNote
    };
    enum TempoDefinitionMode : int32_t { TempoFromSound, TempoFromUser, TempoFromName, TempoFromLength };
    /// Where the sound begins in the arrangement.
    enum Start : int32_t {
        AtFirstBar,
        AtTimeZeroUnlessLoop,
        AtTimeZero,
    };

protected:
    ZKRef<ZKString> _title;
    float _lowPitchLimit = -1;
    float _highPitchLimit = -1;
    int8_t _notesHaveTonalMeaning = 2;
    int8_t _wantsEventBasedPlayAlgorithm = 2;
    int8_t _shouldAdaptPitchTransition = 2;
    float _separationPeakLimit = -1;
    float _silenceNoteLimit = -1;
    float _pitchDetectionSensitivity = -1;
    double _userDefinedTempo = 120;
    float _maxSlopeForPitchTransition = 1;
    int32_t _noteSeparationMode = Automatic;
    int32_t _tempoDefinitionMode = TempoFromSound;
    int32_t _tempoFromNameDigitOffset = 1;
    int8_t _shouldSetMargins = 2;
    bool _shouldSetTempoZeroToSoundZero = false;
    bool _needsChecking = true;
    float _forwardHandleRatio = 0.3f;
    float _backwardHandleRatio = 0.2f;
    float _forwardHandleLimit = 0.2f;
    float _backwardHandleLimit = 0.1f;

    /// What an import takes from the arrangement. Not archived.
    struct Song {
        bool usesTimeOffset = false;
        double timeOffset = 0;
        ZKRef<SXTimeTrack> timeTrack;
        bool letsSoundsKeepTheirTempo = false;
        ZKRef<SXTimeTrack> recordingTimeTrack;
        Start start = AtFirstBar;
    };
    Song _song;
};

/// How a sound file is to be analysed. Some values may be left to the detection: it puts in what it has found.
class SXDetectSoundfileParameters : public ZKModelObject, public SXDetectSoundfileValues {
    ZK_OBJECT(SXDetectSoundfileParameters, ZKModelObject)
public:
    /// The set that the user has chosen, else the automatic one. The name of the file may tell the tempo.
    static SXDetectSoundfileParameters* createForSoundFile(ZKFilePath* path);
    /// The set of the user's preferences that has the selected title, or null.
    static SXDetectSoundfileParameters* findSelectedSet();

    void setMelodicPreset();
    void setPercussivePreset();
    void setPolyphonicPreset();
    /// Leaves to the detection what it can find out.
    void setAutomaticPreset();
    void takeValuesFromParameters(SXDetectSoundfileParameters* other);

    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title);

    // -- Pitch. Limits are in Hz, or notes of the default tone scale; -1 leaves them to the detection.

    float getLowPitchLimit() const { return _lowPitchLimit; }
    void setLowPitchLimit(float hertz) { _lowPitchLimit = hertz; }
    float getHighPitchLimit() const { return _highPitchLimit; }
    void setHighPitchLimit(float hertz) { _highPitchLimit = hertz; }
    int32_t getLowPitchLimitNoteNumber() const;
    /// The other limit gives way, here and below.
    void setLowPitchLimitNoteNumber(int32_t note);
    int32_t getHighPitchLimitNoteNumber() const;
    void setHighPitchLimitNoteNumber(int32_t note);
    float getPitchDetectionSensitivity() const { return _pitchDetectionSensitivity; }
    void setPitchDetectionSensitivity(float sensitivity) { _pitchDetectionSensitivity = sensitivity; }
    float getMaxSlopeForPitchTransition() const { return _maxSlopeForPitchTransition; }
    void setMaxSlopeForPitchTransition(float slope) { _maxSlopeForPitchTransition = slope; }

    // -- What kind of sound it is: 0 no, 1 yes, 2 for the detection to decide

    int8_t notesHaveTonalMeaning() const { return _notesHaveTonalMeaning; }
    void setNotesHaveTonalMeaning(int8_t value) { _notesHaveTonalMeaning = value; }
    int8_t wantsEventBasedPlayAlgorithm() const { return _wantsEventBasedPlayAlgorithm; }
    void setWantsEventBasedPlayAlgorithm(int8_t value) { _wantsEventBasedPlayAlgorithm = value; }
    int8_t shouldAdaptPitchTransition() const { return _shouldAdaptPitchTransition; }
    void setShouldAdaptPitchTransition(int8_t value) { _shouldAdaptPitchTransition = value; }

    // -- Notes

    int32_t getNoteSeparationMode() const { return _noteSeparationMode; }
    void setNoteSeparationMode(int32_t mode) { _noteSeparationMode = mode; }
    /// 0 to 2: the higher, the more notes.
    float getSeparationPeakLimit() const { return _separationPeakLimit; }
    void setSeparationPeakLimit(float limit) { _separationPeakLimit = limit; }
    float getSilenceNoteLimit() const { return _silenceNoteLimit; }
    void setSilenceNoteLimit(float limit) { _silenceNoteLimit = limit; }
    int8_t shouldSetMargins() const { return _shouldSetMargins; }
    void setShouldSetMargins(int8_t value) { _shouldSetMargins = value; }

    // Arms of the notes' time handles: a part of the note, and a limit in seconds.
    float getForwardHandleRatio() const { return _forwardHandleRatio; }
    void setForwardHandleRatio(float ratio) { _forwardHandleRatio = ratio; }
    float getBackwardHandleRatio() const { return _backwardHandleRatio; }
    void setBackwardHandleRatio(float ratio) { _backwardHandleRatio = ratio; }
    float getForwardHandleLimit() const { return _forwardHandleLimit; }
    void setForwardHandleLimit(float seconds) { _forwardHandleLimit = seconds; }
    float getBackwardHandleLimit() const { return _backwardHandleLimit; }
    void setBackwardHandleLimit(float seconds) { _backwardHandleLimit = seconds; }

    // -- Tempo

    int32_t getTempoDefinitionMode() const { return _tempoDefinitionMode; }
    void setTempoDefinitionMode(int32_t mode) { _tempoDefinitionMode = mode; }
    double getUserDefinedTempo() const { return _userDefinedTempo; }
    void setUserDefinedTempo(double tempo) { _userDefinedTempo = tempo; }
    /// From which character of the file's name on the tempo is looked for, counted from 1.
    int32_t getTempoFromNameDigitOffset() const { return _tempoFromNameDigitOffset; }
    void setTempoFromNameDigitOffset(int32_t offset) { _tempoFromNameDigitOffset = offset; }
    bool shouldSetTempoZeroToSoundZero() const { return _shouldSetTempoZeroToSoundZero; }
    void setShouldSetTempoZeroToSoundZero(bool value) { _shouldSetTempoZeroToSoundZero = value; }

    // -- What an import takes from the arrangement

    void takeSongFromParameters(SXDetectSoundfileParameters* other) { _song = other->_song; }
    bool usesReferenceTimeOffset() const { return _song.usesTimeOffset; }
    void setUsesReferenceTimeOffset(bool value) { _song.usesTimeOffset = value; }
    double getReferenceTimeOffset() const { return _song.timeOffset; }
    void setReferenceTimeOffset(double seconds) { _song.timeOffset = seconds; }
    SXTimeTrack* getReferenceTimeTrack() const { return _song.timeTrack; }
    void setReferenceTimeTrack(SXTimeTrack* timeTrack) { _song.timeTrack = timeTrack; }
    /// Whether a sound in another tempo is analysed as if there were no reference time track.
    bool letsSoundsKeepTheirTempo() const { return _song.letsSoundsKeepTheirTempo; }
    void setLetsSoundsKeepTheirTempo(bool value) { _song.letsSoundsKeepTheirTempo = value; }
    /// The bars of a recording that is in the arrangement, for another voice of it. They go before the reference time
    /// track, which may have another tempo by now.
    SXTimeTrack* getRecordingTimeTrack() const { return _song.recordingTimeTrack; }
    void setRecordingTimeTrack(SXTimeTrack* timeTrack) { _song.recordingTimeTrack = timeTrack; }
    Start getStart() const { return _song.start; }
    void setStart(Start start) { _song.start = start; }

    /// Whether somebody has still to look at the result.
    bool needsChecking() const { return _needsChecking; }
    void setNeedsChecking(bool needsChecking) { _needsChecking = needsChecking; }

    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    void takeTempoFromName(ZKString* name);
};
