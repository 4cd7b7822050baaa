#pragma once

#include "Common/Model/Curves/ZTPlaceInList.h"
#include "Common/Model/Melody/Notes/SXMelodyNoteValues.h"
#include "Common/Model/Melody/Notes/SXNote.h"

#include <memory>

class SXBezierTimeHandle;
class SXNoteFrames;
class SXRhythmNote;
class SXSourceWave;
class SXTimeTrack;
class ZTBezierSegment;

/// One detected note of a recording: where it lies there, what the detection found out about it, what was edited, and
/// where it stands in musical time.
///
/// It lives in two times. Its start and end are seconds in the source wave. Its time handle lays it out in play time;
/// the point where the two times meet is the note's time anchor, mostly its strongest onset.
///
/// A note of a phrase belongs to a melody and to one of its wave segments. A detected note belongs to a source wave
/// alone.
class SXMelodyNote : public SXNote, private SXMelodyNoteValues {
    ZK_OBJECT(SXMelodyNote, SXNote)
public:
    using SXMelodyNoteValues::NoteType;
    using enum SXMelodyNoteValues::NoteType;

    static ZKModelObjectChangeKind* getDummyChangeKind();
    static ZKModelObjectChangeKind* getPitchDidChangeKind();
    static ZKModelObjectChangeKind* getOriginalPitchDidChangeKind();
    static ZKModelObjectChangeKind* getAmpDidChangeKind();
    static ZKModelObjectChangeKind* getMuteStateDidChangeKind();
    static ZKModelObjectChangeKind* getFormantDidChangeKind();
    static ZKModelObjectChangeKind* getPitchTransitionDidChangeKind();
    static ZKModelObjectChangeKind* getNoteCurveAlignDidChangeKind();
    static ZKModelObjectChangeKind* getWantsTransitionDidChangeKind();
    static ZKModelObjectChangeKind* getNoteTimeDidChangeKind();

    /// Sets up a note that the detection has just found.
    SXMelodyNote* initWithTimesAndPitch(double start, double anchor, double end, float pitchCenter);
    /// The same values, with a time handle of its own; in no melody, segment or wave.
    SXMelodyNote* copy() override;
    void copyValuesFrom(SXMelodyNote* other);

    // -- Where it belongs. The lists that hold notes call the setters; they are not undoable, but the lists' own
    // -- operations are.

    SXMelody* getMelody() override { return _melody; }
    void setMelody(SXMelody* melody) { _melody = melody; } ///< not retained
    SXWaveSegment* getWaveSegment() override { return _waveSegment; }
    void setWaveSegment(SXWaveSegment* waveSegment) { _waveSegment = waveSegment; }
    /// The wave of a detected note, or that of the wave segment.
    SXSourceWave* getSourceWave();
    void setSourceWave(SXSourceWave* sourceWave) { _sourceWave = sourceWave; } ///< not retained
    SXRhythmNote* getRhythmNote() const { return _rhythmNote; }
    void setRhythmNote(SXRhythmNote* rhythmNote) { _rhythmNote = rhythmNote; } ///< not retained
    /// The melody's time track, or that of a detected note's wave.
    SXTimeTrack* getTimeTrack();

    /// Enters the segment behind a note that is in it, or as its first one.
    void insertIntoWaveSegment(SXWaveSegment* waveSegment, SXMelodyNote* previous);
    void removeFromWaveSegment();
    void removeFromMelody();

    SXMelodyNote* getNextNoteInSegment() override;
    SXMelodyNote* getPreviousNoteInSegment() override;
    SXMelodyNote* getNextNote() override;
    SXMelodyNote* getPreviousNote() override;
    SXMelodyNote* getNextTonalNoteInSegment();
    SXMelodyNote* getPreviousTonalNoteInSegment();
    SXMelodyNote* getNextTonalNote();
    SXMelodyNote* getPreviousTonalNote();

    // -- Values of its own

    int32_t getItemType() override { return MelodyNoteItem; }
    int32_t getNoteType() const { return _noteType; }
    bool isSilence() override { return _noteType == Silence; }
    bool isNonTonal() override { return _noteType == Silence || _noteType == Noise; }
    bool isMuted() override { return _isMuted; }
    float getScaledMaximumEnergy() override { return _amplitude * _maximumEnergy; }

    SXBezierTimeHandle* getTimeHandle() const { return _timeHandle; }
    float getForwardHandleLimit() const { return _forwardHandleLimit; }
    float getBackwardHandleLimit() const { return _backwardHandleLimit; }
    float getForwardHandleRatio() const { return _forwardHandleRatio; }
    float getBackwardHandleRatio() const { return _backwardHandleRatio; }
    /// How long the arms of the time handle may be: a part of the note's span, and an upper limit in seconds.
    void setHandleRatiosAndLimits(float forwardRatio, float backwardRatio, float forwardLimit, float backwardLimit);

    float getMaximumEnergy() const { return _maximumEnergy; }
    double getMaximumEnergyTime() const { return _maximumEnergyTime; }
    float getAverageEnergy() const { return _averageEnergy; }
    float getPitchQuality() const { return _pitchQuality; }

    /// The pitch as detected, in cents.
    float getOrigPitchCenter() const { return _origPitchCenter; }
    bool wasOrigPitchCenterEditedManually() const { return _origPitchCenterWasEditedManually; }
    float getOrigDisplayPitchCenter() const { return _origDisplayPitchCenter; }
    /// From the detected pitch to the one that stands for the note's scale note.
    float getAssignCorrection() const { return _assignCorrection; }
    bool isNoteAssignedManually() const { return _noteAssignedManually; }
    float getPitchDetectCorrection() const { return _pitchDetectCorrection; }
    float getPitchOffset() const { return _pitchOffset; }
    float getPitchCorrection() override { return _pitchCorrection; }
    float getCurrentPitchDiffToAssignedPitch() const { return _currentPitchDiffToAssignedPitch; }

    float getAmplitude() const { return _amplitude; }
    float getFormant() const { return _formant; }
    float getPitchTransition() const { return _pitchTransition; }
    float getAmpTransition() const { return _ampTransition; }
    float getFormantTransition() const { return _formantTransition; }
    float getNoteCurveAlignRate() const { return _noteCurveAlignRate; }
    float getNoteCurveWideAlignRate() const { return _noteCurveWideAlignRate; }
    bool wantsPitchTransition() const { return _wantsPitchTransition; }
    /// What the table builders of the wave segment keep here.
    double getBestPitchPosition() const { return _bestPitchPosition; }
    float getTransitionIntegralScale() const { return _transitionIntegralScale; }

    /// The place in the score as detected: quanta from the wave's first bar, and the source time of that place.
    int32_t getOrigScorePositionQuanta() const { return _origScorePositionQuanta; }
    double getOrigScoreQuantaSourceWaveAnchor() const { return _origScoreQuantaSourceWaveAnchor; }
    int32_t getOrigQuantaPositionInBar() const { return _origQuantaPositionInBar; }
    int32_t getOrigSignatureNum() const { return _origSignatureNum; }
    int32_t getOrigSignatureDenom() const { return _origSignatureDenom; }
    double getOrigTempo() const { return _origTempo; }
    /// The same for its place in the phrase as edited.
    int32_t getCurrentScorePositionQuanta() const { return _currentScorePositionQuanta; }
    double getCurrentScoreQuantaSourceWaveAnchor() const { return _currentScoreQuantaSourceWaveAnchor; }
    int32_t getCurrentQuantaPositionInBar() const { return _currentQuantaPositionInBar; }
    int32_t getCurrentSignatureNum() const { return _currentSignatureNum; }
    int32_t getCurrentSignatureDenom() const { return _currentSignatureDenom; }
    double getCurrentTempo() const { return _currentTempo; }
    int32_t getRhythmSeparationState() const { return _rhythmSeparationState; }
    double getQuantizeRatio() const { return _quantizeRatio; }
    double getUnquantizedDistToQuantizedPosInQuarters() const { return _unquantizedDistToQuantizedPosInQuarters; }
    double getWantedTempoCompensation() const { return _wantedTempoCompensation; }

    bool isGroupedWithNextNote() const { return _isGroupedWithNextNote; }
    bool isNoteGroupMainNote() const { return _isNoteGroupMainNote; }

    // -- Undoable setters. Each call is one undo step and tells of the change, also when the value stays the same.

    void _setNoteType(int32_t noteType);
    void _setStartInSourceWave(double start);
    void _setEndInSourceWave(double end);
    void _setNoteAssignedManually(bool assignedManually);
    void _setMaximumEnergy(float energy);
    void _setMaximumEnergyTime(double time);
    void _setAverageEnergy(float energy);
    void _setAverageQuality(float quality);
    void _setAverageTonality(float tonality);
    void _setPitchHoldQuality(float quality);
    void _setPitchQuality(float quality);
    void _setAssignCorrection(float cents);
    void _setPitchDetectCorrection(float cents);
    void _setOrigPitchCenterWasEditedManually(bool editedManually);
    void _setBeatAssignmentWasEditedManually(bool editedManually);
    /// Also gives up the display pitch centre.
    void _setOrigPitchCenter(float cents);
    void _setOrigDisplayPitchCenter(float cents);
    void _setPitchOffset(float cents);
    void _setPitchCorrection(float cents);
    void _setAmplitude(float amplitude);
    void _setFormant(float formant);
    void _setPitchTransition(float transition);
    void _setAmpTransition(float seconds);
    void _setFormantTransition(float seconds);
    void _setNoteCurveAlignRate(float rate);
    void _setNoteCurveWideAlignRate(float rate);
    void _setWantsPitchTransition(bool wantsTransition);
    void _setRhythmSeparationState(int32_t state);
    void _setIsMuted(bool muted);
    void _setOrigScorePositionQuanta(int32_t quanta);
    void _setOrigScoreQuantaSourceWaveAnchor(double time);
    void _setOrigQuantaPositionInBar(int32_t quanta);
    void _setOrigSignatureNum(int32_t numerator);
    void _setOrigSignatureDenom(int32_t denominator);
    void _setOrigTempo(double tempo);
    void _setCurrentScorePositionQuanta(int32_t quanta);
    void _setCurrentScoreQuantaSourceWaveAnchor(double time);
    void _setCurrentQuantaPositionInBar(int32_t quanta);
    void _setCurrentSignatureNum(int32_t numerator);
    void _setCurrentSignatureDenom(int32_t denominator);
    void _setCurrentTempo(double tempo);
    void _setQuantizeRatio(double ratio);
    void _setOffsetSetByQuantizeMaster(double quarterNotes);
    void _setUnquantizedDistToQuantizedPosInQuarters(double quarterNotes);
    void _setWantedTempoCompensation(double compensation);
    void _setIsGroupedWithNextNote(bool grouped);
    void _setIsNoteGroupMainNote(bool mainNote);
    void _setCurrentPitchDiffToAssignedPitch(float cents);

    // What the table builders work out; neither undoable nor told of.
    void _setBestPitchPosition(double time) { _bestPitchPosition = time; }
    void _setTransitionIntegralScale(float scale) { _transitionIntegralScale = scale; }

    // -- Time in the source wave

    void resetStartInSourceWave(double time, int32_t flag = 0) override;
    void setStartInSourceWave(double time) override;
    double getStartInSourceWave() override { return _startInSourceWave; }
    /// The start of the next note in the segment; only the last note ends where its own end stands.
    double getEndInSourceWave() override;
    double getOwnEndInSourceWave() const { return _endInSourceWave; }
    double getDurationInSourceWave() override { return getEndInSourceWave() - _startInSourceWave; }
    double getTimeAnchorInSourceWave() override;
    double getTimeSegmentSourceSpan() override;
    double getTimeSegmentEndSourceTime();
    /// To the anchor of the next note that has a pitch, or to the note's end.
    double getSourceDistanceToNextTonalNote();

    void setEndInSourceWaveMovingTimeSegment(bool moveTimeSegment, double end);
    /// False when the time handle could not follow. The note's own time has changed nevertheless.
    bool moveStartInSourceWave(double delta);
    bool moveEndInSourceWave(double delta);
    void moveStartByPlayTime(double delta);
    /// Slides the anchor within the first part of the note; elsewhere nothing happens.
    void shiftTimeAnchor(double delta);
    /// Brings the anchor of a note from an old archive behind the note's start.
    void updateTimeAnchor();
    /// Shortens the arms of the time handle to their bounds, also those of the previous note in the segment.
    void limitHandleArms(bool alsoPrevious);
    /// Takes over the time segments of notes that are joined into this one.
    void mergeTimeSegments(ZKList* notes);

    // -- Play time

    void setTimeAnchorPlayTime(double time) override;
    double getTimeAnchorPlayTime() override;
    double getTimeSegmentEndPlayTime() override;
    double getTimeSegmentPlaySpan() override;
    // These three need a wave segment.
    double getStartTime() override;
    double getEndTime() override;
    double getDuration() override { return getEndTime() - getStartTime(); }
    double getPlayDistanceToNextTonalNote();

    /// Remembers the note's times and score position, so that a move can be taken back without undo.
    void saveMoveSnapshot();
    void restoreMoveSnapshot();
    bool hasPlayDurationChanged();

    /// Makes the time segment rise again after a move; false when it cannot.
    bool checkMove(bool log);
    // False when the move was refused; then nothing has moved.
    bool moveTimeAnchorToPlayTime(double time);
    bool shiftTimeAnchorPlayTime(double delta);
    /// Answers how far it went.
    double shiftTimeAnchorPlayTimeAsFarAsPossible(double delta);
    bool moveTimeSegmentEndToPlayTime(double time);
    bool shiftTimeSegmentEndPlayTime(double delta);
    /// Gives the note the timing of the recording.
    bool resetTimeToSource();
    /// Lets the time handle make up for the tempo that a changed pitch brings.
    void updateTempoCompensation();

    // -- Pitch. Without a tone scale the note's own is meant.

    float getPitch() override { return _origPitchCenter + _pitchOffset + _pitchCorrection; }
    float getDisplayPitch() override;
    float getAssignedPitch(int32_t pitchMode, ZTToneScale* toneScale) override;
    int32_t getAssignedNoteNumber(int32_t pitchMode, ZTToneScale* toneScale) override;
    ZTToneScale* getToneScale();
    bool hasTonalMeaning();
    bool isAssignedNoteInScale();
    void updateCurrentPitchDiff(ZTToneScale* toneScale);
    /// Brings the note back to how it was detected. Not undoable.
    void resetEdits();
    /// Finds the scale note that the detected pitch stands for. A note that is assigned already, or is to keep its
    /// assignment, takes it over from the previous scale.
    void assignToToneScale(ZTToneScale* toneScale, ZTToneScale* previousToneScale, bool keep, float threshold);
    void setAssignedNoteNumber(ZTToneScale* toneScale, int32_t noteNumber, bool manually);
    /// True when the pitch has moved. With `checkScale` a note outside the key snaps to all notes.
    bool changePitchBy(float delta, int32_t pitchMode, bool checkScale, ZTToneScale* toneScale);
    void transposeBySteps(int32_t steps, int32_t pitchMode, bool checkScale, ZTToneScale* toneScale);
    void setPitch(float cents, bool updateDifference, ZTToneScale* toneScale);

    // -- Transitions and formants

    bool hasFormantStepToNextNote();
    bool hasAmplitudeStepToNextNote();
    bool supportsFormantChanges();
    void shiftFormantByCents(float cents);
    void scalePitchTransition(float steps);
    void changeAmpTransition(float seconds);
    void changeFormantTransition(float seconds);

    // -- Groups: notes in a row that are tied together, one of them the main note

    bool isInNoteGroup();
    /// In the order of the melody; the note alone when it is in no group.
    ZKList* getNoteGroup();
    SXMelodyNote* getNoteGroupMainNote();

    // -- Score positions, in quanta

    void setOrigScorePosition(SXTimeTrack* timeTrack, int32_t quanta, bool alsoCurrent);
    void setCurrentScorePosition(int32_t quanta, bool resetQuantize);
    /// False, and nothing changed, when the note would reach a neighbour that has a pitch.
    bool moveOrigScorePositionBy(int32_t quantaDelta, SXTimeTrack* timeTrack);
    bool moveCurrentScorePositionBy(int32_t quantaDelta);
    int32_t getQuantaToNextNote(bool tonalOnly);
    int32_t getGroupScorePosition(bool useGroups);
    int32_t getQuantaToNextNoteForGroup(bool useGroups);
    /// The coarsest grid that the detected position lies on.
    int32_t getScorePositionGrid();

    double getScorePositionPlayTime();
    double getScorePositionPlayTimeWithMaster(SXMelody* master);
    /// Moves the anchor to where the quantize ratio puts it between its unquantized and its quantized place.
    bool moveToScorePosition(int32_t quanta, double strength);
    bool moveToScorePositionWithOriginalTiming(int32_t quanta);

    // The same questions for the source wave (`inSource`) or for the phrase.
    SXMelodyNote* getPreviousNoteInContext(bool inSource);
    SXMelodyNote* getNextTonalNoteInContext(bool inSource);
    SXMelodyNote* getPreviousTonalNoteInContext(bool inSource);
    double getTimeAnchorInContext(bool inSource);
    double getTimeSegmentSpanInContext(bool inSource);
    double getDistanceToNextTonalNoteInContext(bool inSource);
    int32_t getScorePositionQuanta(bool inSource) const;
    void setScorePositionQuanta(bool inSource, int32_t quanta, SXTimeTrack* timeTrack, bool alsoCurrent);
    /// -1 when the note is in no list.
    int32_t getIndexInContext(bool inSource);

    // -- Analysis: what the curves of the source wave say of the note

    /// After every change of the note's extent.
    void updateAnalysis();
    /// After a change of the recording's pitch. A note that still fits stays as it is.
    void followAnalysedPitch();
    void findNoteAverages();
    void findFinalPitchPosition();
    void findTimeAnchor();
    void findMaximumEnergyTime();
    void updateWantsPitchTransition(bool checkMelody);
    /// Tells silence from notes; true when the answer is another one than before.
    bool updateNoteType();
    /// The source time where the note is best cut near a play time; -1 when that is too close to an end. A negative
    /// width means the middle of the note.
    double findSplitTime(double playTime, double halfWidth);
    /// 0 to 1.
    float getScaleFitQuality(ZTToneScale* toneScale);
    bool isSeparatedAtStart();
    bool isSeparatedAtEnd();
    double getEnergyCentreTime();

    // -- Object

    bool hasSuperobject() override { return true; }
    ZKModelObject* getSuperobject() override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;
    void initObject() override;
    void initForDecoding(ZKCoder* coder) override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

private:
    /// The note before a move. The play times only tell whether it lasts as long as before.
    struct MoveSnapshot {
        SXMelodyNoteValues values;
        double startTime;
        double endTime;
    };

    /// Undo, the new value, and the news of it.
    template <auto Setter, class Value>
    void change(Value& member, Value value, ZKModelObjectChangeKind* kind);
    /// Takes a change of the pitch centre back after the display pitch centre has been brought back.
    void _setOrigPitchCenterAlone(float cents);

    ZKList* getNotesInSource() const;
    SXMelodyNote* getNeighbourInSegment(int32_t distance);
    SXMelodyNote* getNeighbour(int32_t distance);

    ZTBezierSegment* getTimeSegment() const;
    double snapToZeroCrossing(double time);
    double limitStart(double start);
    void moveTimeAnchorToSourceTime(double time);

    ZTToneScale* orOwn(ZTToneScale* toneScale);
    float getPitchOfNearestTonalNote();
    float getPitchForAssignment(bool withCorrection) const;
    int32_t getPitchModeForNote(int32_t pitchMode, bool checkScale);
    void followPitchOffsetInSteps(int32_t pitchMode, ZTToneScale* toneScale);
    float limitTransition(float seconds);

    SXMelodyNote* getFirstNoteOfGroup();
    SXMelodyNote* getNextNoteOfGroup();

    /// From the detected score position to the time anchor, in quarter notes.
    double getOrigDistanceToScorePosition();
    void setCurrentPlaceInBar(SXTimeTrack* timeTrack);
    double getScorePositionPlayTimeWithOffset(double quarterNotes);
    int32_t getQuantaOfPlaySpan();

    float calcAverageTonality(const SXNoteFrames& frames, int32_t firstFrame, int32_t endFrame);
    float calcPitchCenter(const SXNoteFrames& frames, int32_t firstFrame, int32_t endFrame);
    float getPitchCenterFromSurroundings();
    double findOnset(const SXNoteFrames& frames);
    bool canGlideToNextNote(const SXNoteFrames& frames, bool checkMelody);
    bool isSeparatedAt(double time, SXMelodyNote* neighbour, SXMelodyNote* neighbourInSegment);
    bool isQuiet(const SXNoteFrames& frames);

    static constexpr double curveTolerance = 2e-05; ///< seconds, for points on the time curve

    SXMelody* _melody = nullptr;
    ZKRef<SXWaveSegment> _waveSegment;
    SXSourceWave* _sourceWave = nullptr;
    SXRhythmNote* _rhythmNote = nullptr;
    ZTPlaceInList _placeInMelody;
    ZTPlaceInList _placeInSegment;
    ZKRef<SXBezierTimeHandle> _timeHandle;
    std::unique_ptr<MoveSnapshot> _moveSnapshot;

    bool _timeAnchorNeedsUpdate = false; ///< it comes from an archive that kept other anchors
};
