#pragma once

#include "Common/Model/Melody/Notes/SXNoteChange.h"
#include "Common/Model/Melody/ZTDisplayedItem.h"
#include "ZKFoundation/Collections/ZKListOf.h"

#include <memory>
#include <unordered_map>
#include <vector>

class SXDetectSoundfileParameters;
class SXMelodyMidiOutput;
class SXMelodyNote;
class SXMelodyTrack;
class SXPlayAlgorithmParams;
class SXRhythmNote;
class SXSourceWave;
class SXTakeTimes;
class SXTimeTrack;
class SXTransformationFilter;
class SXWaveSegment;
class ZKAudioTimeStamp;
class ZTToneScale;
struct SXMelodyPlayValues;
template <class Object>
class ZKNotificationTable;

/// From the start of the first note to the end of the last one, in seconds of play time.
struct SXTimeRange {
    double start = 0;
    double end = 0;
};

/// What the melody is to bring up to date after a change of notes.
enum SXNoteUpdate : int32_t {
    SXUpdateTables = 1,  ///< of the wave segments, from which the notes are played
    SXUpdateDisplay = 2, ///< the notes' representations
    SXUpdateAll = 3,
};

/// The notes of one track, and what a musician does with them.
///
/// A melody owns its notes in play order, the wave segments that play them, and settings that hold for all of them.
/// Every edit is made of undoable steps of the melody, its notes and its wave segments: the caller opens the undo frame
/// and gives it its name. After an edit the melody lets the wave segments compute their tables anew, but only around
/// the notes that changed, and tells the representations and the track.
///
/// Times are seconds, `playTime` as played and `sourceTime` in the analysed recording; pitches are cents above MIDI
/// note 0; score positions are quanta. A grid is a number of quanta too: 0 for none, and a quarter note when it is
/// negative. A list of notes must be of this melody's notes, in their order. Operations that speak of selected notes
/// mean those that are selected in the melody's current representation.
///
/// The sources are named for what they do: SXMelodyQuantize.cpp and so on.
class SXMelody : public ZTDisplayedItem {
    ZK_OBJECT(SXMelody, ZTDisplayedItem)
public:
    SXMelody();
    ~SXMelody() override;

    // -- What changes in a melody

    static ZKModelObjectChangeKind* getNoteListDidChangeKind();
    static ZKModelObjectChangeKind* getWaveSegmentListDidChangeKind();
    static ZKModelObjectChangeKind* getMidiOutDidChangeKind();
    /// Any other setting.
    static ZKModelObjectChangeKind* getSettingDidChangeKind();

    // -- Notes and where they lie

    ZKList* getMelodyNotes() const { return _melodyNotes; }
    ZKList* getRhythmNotes() const { return _rhythmNotes; }
    /// Every wave segment that plays notes of the melody, once.
    ZKList* getAllWaveSegments() const { return _allWaveSegments; }
    /// Null while the melody lies in no track.
    SXMelodyTrack* getTrack() const { return _track; }
    /// For the track that takes the melody or lets it go.
    void setTrack(SXMelodyTrack* track) { _track = track; }

    // Undoable.
    void _addMelodyNote(SXMelodyNote* note);
    void _insertMelodyNoteAtIndex(SXMelodyNote* note, int32_t index);
    void _removeMelodyNote(SXMelodyNote* note);
    void _setMelodyNotes(ZKList* notes);
    void _addRhythmNote(SXRhythmNote* rhythmNote);
    void _insertRhythmNoteAtIndex(SXRhythmNote* rhythmNote, int32_t index);
    void _removeRhythmNote(SXRhythmNote* rhythmNote);
    void _setRhythmNotes(ZKList* rhythmNotes);
    void _insertWaveSegmentToAllWaveSegmentsAtIndex(SXWaveSegment* waveSegment, int32_t index);
    void _removeWaveSegmentFromAllWaveSegments(SXWaveSegment* waveSegment);
    void _setAllWaveSegments(ZKList* waveSegments);

    // -- Settings; the setters are undoable

    ZKString* getMelodyName() const { return _melodyName; }
    void _setMelodyName(ZKString* name);
    /// Whether it is still the name that the melody was made with.
    bool isMelodyNameInitial() const { return _melodyNameIsInital; }
    void _setMelodyNameIsInital(bool isInitial);
    /// Names a new melody.
    void setInitialName(ZKString* name);
    /// Names the mixer track, too.
    void setNameFromUser(ZKString* name);

    /// The power of the arrangement's play tempo that the melody follows: 0 for not at all, 1 for all the way.
    double getPlayTempoAdaption() const { return _playTempoAdaption; }
    void _setPlayTempoAdaption(double adaption);
    bool tookDetectedNotes() const { return _tookDetectedNotes; }
    void _setTookDetectedNotes(bool tookDetectedNotes);
    bool notesHaveTonalMeaning() const { return _notesHaveTonalMeaning; }
    void _setNotesHaveTonalMeaning(bool hasTonalMeaning);
    float getPitchRatio() const;
    void _setPitchRatio(float ratio);
    float getFormantRatio() const;
    void _setFormantRatio(float ratio);
    /// Whether the arrangement's pitch, formant and tempo hold for the melody.
    bool takesGlobalOffsets() const;
    void _setTakesGlobalOffsets(bool takesGlobalOffsets);

    /// In Hz.
    float getReferencePitch() const { return _referencePitch; }
    void _setReferencePitch(float hertz);
    /// The melody's own copy of what its sound was detected with.
    SXDetectSoundfileParameters* getDetectSoundfileParameters() const { return _detectSoundfileParameters; }
    void copyDetectSoundfileParametersFromSourceWave();
    /// The frequency at which a scale note is being tried out, in Hz; -1 for none. Playback ends it.
    float getStepFrequency() const;
    void setStepFrequencyForScaleNote(int32_t scaleNoteNumber);

    /// The melody that the definition editor shows.
    bool isDefinitionMelody() const { return _isDefinitionMelody; }
    void setIsDefinitionMelody(bool isDefinitionMelody) { _isDefinitionMelody = isDefinitionMelody; }
    /// While the arrangement changes all its melodies.
    void setSuppressesDisplayUpdates(bool suppresses) { _suppressesDisplayUpdates = suppresses; }
    /// The arrangement is to refresh the melody's timing when playback ends.
    bool needsTempoAdaption() const { return _needsTempoAdaption; }
    void setNeedsTempoAdaption(bool needsTempoAdaption) { _needsTempoAdaption = needsTempoAdaption; }

    /// What it sends as MIDI, and the settings for that.
    SXMelodyMidiOutput* getMidiOutput() const { return _midiOutput.get(); }
    /// Undo steps know the setters of the MIDI output as the melody's own.
    template <auto Setter, class Value>
    void changeMidiOutput(Value value);

    // -- What governs the melody, and what plays it

    /// Null while the melody lies in no arrangement.
    virtual SXTimeTrack* getTimeTrack();
    /// That of the arrangement, or the default one.
    ZTToneScale* getToneScale();
    /// Each wave segment once, in the order of the notes. The list does not retain them.
    ZKList* getWaveSegmentsOfNotes(ZKList* notes);
    /// Likewise.
    ZKList* getSourceWavesOfNotes(ZKList* notes);
    ZKList* getSourceWaves();
    SXWaveSegment* getWaveSegmentOfFirstNote();
    /// False without wave segments.
    bool areAllSourceWavesDetected();
    void setTransformationFilterOfWaveSegments(SXTransformationFilter* filter);

    // What its wave segments take from it.

    /// What moves while the melody sounds. Whoever plays it shares the values, and so they outlive the melody.
    std::shared_ptr<const SXMelodyPlayValues> getPlayValues() const { return _playValues; }
    /// From an old archive, as the next one; null in others.
    SXPlayAlgorithmParams* getPlayAlgorithmParams() const { return _playAlgorithmParams; }
    /// By how much the wave segments are to move, in seconds.
    double getLegacyStartTime() const { return _legacyStartTime; }
    /// While an undo or redo of the melody's own document brings everything back that an edit has changed.
    bool isBeingBroughtBack();
    /// Gives wave segments from an archive their notes, before any of them makes use of these.
    void checkDecodedNotes();

    // -- The selected notes
    //
    // `_getSelectedMelodyNotes`, `getSelectedNotes` and `getSelectedNotesToDelete` answer one list, which the next of
    // them fills anew; `_getMelodyNotesInSelectionRange` answers another such list.

    ZKList* _getSelectedMelodyNotes();
    /// Without non-tonal notes in front, unless they open their wave segment, and with those that follow if asked for.
    ZKList* getSelectedNotes(bool includesFollowingNonTonalNotes = false);
    ZKList* getSelectedNotesToDelete();
    /// All notes from the first selected one to the last.
    ZKList* _getMelodyNotesInSelectionRange(bool keepsNonTonalEnds);
    /// From 0 to 0 when nothing is selected.
    SXTimeRange getSelectionTimeRange();
    /// The melody's first note when none is selected.
    SXMelodyNote* getFirstSelectedNote();
    ZKList* getUnselectedNotes();
    /// These answer null when the selection does not say what is wanted.
    ZKList* getNotesWithSameNoteAsSelection();
    ZKList* getNotesWithSamePitchClassAsSelection();
    ZKList* getNotesOnSameBeatAsSelection();

    // -- Notes by place. Lists are new ones.

    /// All notes from the first of the given ones to the last.
    ZKList* getAllNotesEnclosedByNotes(ZKList* notes);
    /// Of the selected notes when none are given.
    ZKList* getAllNotesOfWaveSegments(ZKList* notes);
    ZKList* getNotesInTimeRange(double start, double end);
    /// Leaves out notes of which more than the fraction lies outside, at either end.
    ZKList* getNotesMostlyInTimeRange(double start, double end, double fraction);
    ZKList* getTonalNotesOverlappingQuanta(int32_t startQuanta, int32_t endQuanta);
    ZKList* getTonalNotesStartingInQuanta(int32_t startQuanta, int32_t endQuanta);
    ZKList* getNotesAffectedByBarDefinitions(ZKList* barDefinitions);
    SXMelodyNote* getTonalNoteAtQuanta(int32_t quanta);
    SXMelodyNote* getTonalNoteAtTimeFrom(SXMelodyNote* firstNote, double time);
    SXMelodyNote* getNoteAtTime(double time);
    SXMelodyNote* getNoteWithNearestEnd(double time);
    SXMelodyNote* getFirstNoteEndingAfter(double time);
    SXMelodyNote* getLastNoteStartingBefore(double time);
    double snapTimeToNoteBoundary(double time);
    SXMelodyNote* getFirstNote();

    // Where a tonal note stands in the way: it counts from its start on, for a fraction of its duration.
    static constexpr double occupiedPart = 0.3; ///< as edits see it
    SXMelodyNote* getTonalNoteCoveringTime(double time, double fraction, ZKList* notesToSkip = nullptr);
    bool hasTonalNoteInRange(double start, double end, double fraction, ZKList* notesToSkip = nullptr);
    /// The latest first.
    ZKList* getNonTonalNotesInRange(double start, double end);
    SXMelodyNote* getFirstTonalNoteFrom(double time);
    SXMelodyNote* getLastTonalNoteBefore(double time, double fraction);
    ZKList* getNotesToReplaceInRange(double start, double end, double fraction);

    // -- The melody as a whole

    SXTimeRange getNotesTimeRange();
    double getFirstNoteStartTime();
    double getLastNoteEndTime();
    bool hasTimeRangeChanged(SXTimeRange oldRange);
    /// In cents; longer notes count for more.
    float getAverageNotePitch();
    /// How much later than in the recording the notes are played.
    float getMedianTimeOffset();
    bool isUnchangedFromDetection();
    bool hasPitchRatio() const;
    bool hasFormantRatio() const;

    /// Finds the highest and the lowest tonal note again if notes have changed. True when the pitch of one is another.
    bool updatePitchSummary();
    SXMelodyNote* getHighestNote() const { return _highestNote; }
    SXMelodyNote* getLowestNote() const { return _lowestNote; }
    int32_t getHighestPitch() const { return _highestPitch; }
    int32_t getLowestPitch() const { return _lowestPitch; }
    int32_t getCenterOctave() const { return _centerOctave; }
    float getAmplitudeScale() const { return _amplitudeScale; }

    // -- What inspectors show of the selected notes, and whether there is something to reset

    /// Of all notes when none are given.
    float getMedianQuantizeRatio(ZKList* notes);
    enum FlagState : int32_t { NoFlagState = -1, FlagOff = 0, FlagOn = 1, FlagMixed = 2 };
    int32_t getWantsPitchTransitionState();
    /// Whether any two tonal notes of the melody are to glide into each other.
    bool hasNotesWantingPitchTransition();
    bool selectionHasPitchChanges();
    bool selectionHasModulationChanges();
    bool selectionHasDriftChanges();
    bool selectionHasPitchTransitionChanges();
    bool selectionHasFormantChanges();
    bool selectionHasFormantTransitionChanges();
    bool selectionHasAmplitudeChanges();
    bool selectionHasAmpTransitionChanges();
    bool selectionHasMutedNotes();
    bool selectionHasUnmutedNotes();
    bool selectionHasSpeedAngleChanges();

    // -- After changes. Every edit below does this itself.

    /// Brings wave segments, MIDI output and representations up to date. When the first note has one before it in its
    /// wave segment, changes of pitch, amplitude and formant put that one at the front of the list.
    void notesDidChange(ZKList* notes, int32_t change, int32_t updates = SXUpdateAll);
    /// Brings up to date what edits and archives have put off, in all melodies. To be called when the application is
    /// idle, and before anything is played, written or sent.
    static void flushPendingUpdates();
    /// Tells the arrangement and posts "SXMelodyTimeRangeDidChangeNotification".
    void postTimeRangeDidChange();
    /// Both append the note that follows the last one in its wave segment to the list.
    void refreshNotePitchCurves(ZKList* notes);
    void refreshNoteRepresentations(ZKList* notes);
    void markNoteRepresentationsOfTypes24And25(ZKList* notes);

    // Undo and redo replay the single steps of an edit; the melody collects them and follows once, at the end.
    void beginCollectingChanges(ZKObject* undoManager);
    void endCollectingChanges();
    void processCollectedChanges(ZKList* notes, ZKList* changeKinds);

    // -- Score positions

    /// Of all notes when none are given, as below.
    void findScorePositions(ZKList* notes, int32_t gridQuanta);
    /// The detected positions, too.
    void reassignScorePositions(ZKList* notes, int32_t gridQuanta);
    void assignScorePositionsFromSource(ZKList* notes, int32_t gridQuanta);
    /// For notes that nobody has asked to stand on the editor's grid: on a coarser one than of eighth notes, those
    /// beside the beats would lose their places.
    static int32_t limitScoreGrid(int32_t gridQuanta);
    /// Finds positions again where they do not rise.
    void repairScorePositionOrder(int32_t gridQuanta);
    /// Moves the notes to where their score positions are now. False when some cannot follow: then none has moved.
    bool updateNoteTimesFromTimeTrack(ZKList* barDefinitions);
    void resetNoteTimesToSourceTimes();

    // -- Taking over the notes of a sound

    /// Detects the sound file where it has no analysis yet. The identifier is that of a file archive in which it lies,
    /// or null; the time stamps are those of a region, where there is one. Answers the melody, or null without notes.
    SXMelody* takeNotesFromSoundFile(ZKString* fileArchiveIdentifier, ZKFilePath* path,
                                     SXDetectSoundfileParameters* parameters, ZKAudioTimeStamp* userTime = nullptr,
                                     ZKAudioTimeStamp* startTime = nullptr, ZKAudioTimeStamp* stopTime = nullptr);
    /// For a melody that comes into no song: it and its sounds hold each other, and would keep the files open.
    void removeAllWaveSegments();
    void takeDetectedNotesOfWaveSegment(SXWaveSegment* waveSegment);
    void insertNotesOfWaveSegment(SXWaveSegment* waveSegment);
    void finishTakingDetectedNotes();
    /// Lets the detected notes take the place of the present ones.
    void redetectNotes(SXSourceWave* sourceWave);
    /// After a track has taken the melody.
    void attachToTrack();
    bool analysedPositionsFitTimeTrack(ZKList* notes);

    // ... and giving them back as the sound's analysis

    bool hasOnlyShiftedNoteTimes();
    bool canResetBaseSourceWaveToCurrentMelodyState();
    void resetBaseSourceWaveToCurrentMelodyState();
    bool timeTrackMatchesSourceWave();

    // -- Combining and splitting notes. A half width says how far from the time a better place may be; a negative one
    // -- stands for the middle of the note.

    /// The notes must follow each other. Answers the one that stays.
    virtual SXMelodyNote* combineNotes(ZKList* notes, int32_t gridQuanta);
    /// Answers the two notes, or null when the note is too short. Without updates the caller tells of the change.
    virtual ZKList* splitNote(SXMelodyNote* note, double playTime, double halfWidth, int32_t gridQuanta, bool updates);
    virtual ZKList* splitNoteAndUpdate(SXMelodyNote* note, double playTime, double halfWidth, int32_t gridQuanta);
    SXMelodyNote* combineWithPreviousNote(int32_t gridQuanta);
    SXMelodyNote* combineSelectedNotes(int32_t gridQuanta);
    ZKList* splitSelectedNote(int32_t gridQuanta, double playTime, double halfWidth);

    /// These answer the pieces, or null. The first note of the list is separated.
    ZKList* separateTrill(ZKList* notes, int32_t gridQuanta);
    ZKList* separateSlide(ZKList* notes, int32_t gridQuanta);
    bool separateNotesToBeats(ZKList* notes, float widthFactor, int32_t gridQuanta);
    /// Beats are time stamps with song time and beat.
    bool separateNotesToBeatsWithTimeMap(ZKList* notes, ZKList* beats, float widthFactor);
    bool splitNoteAtBeats(ZKList* notes, ZKList* beats, float widthFactor);

    // -- Borders of notes and wave segments

    virtual bool canMoveNoteSeparation(SXMelodyNote* note, double playTimeDelta);
    /// Answers the two notes on either side, or null.
    virtual ZKList* moveNoteSeparation(SXMelodyNote* note, double playTimeDelta, int32_t gridQuanta);
    virtual bool moveSegmentStart(SXMelodyNote* firstNote, double sourceTimeDelta, int32_t gridQuanta);
    virtual bool moveSegmentEnd(SXMelodyNote* lastNote, double sourceTimeDelta);
    bool moveSelectedSegmentStart(int32_t gridQuanta, double sourceTimeDelta);
    bool moveSelectedSegmentEnd(double sourceTimeDelta);
    bool splitSegmentAtSelectedNote();
    enum CombineResult : int32_t { NothingToCombine, AllCombined, SomeCombined, NothingFits };
    int32_t combineSelectedSegments();
    /// Ends each wave segment where the next one begins, and answers the notes that became shorter.
    ZKList* resolveWaveSegmentOverlaps();

    // -- Groups, which editors select and move together, and rhythm notes

    /// Takes silences off the list's end, as does the next one.
    bool makeNoteGroup(ZKList* notes);
    bool containsGroupedNotes(ZKList* notes);
    /// Empties the list, as does the next one.
    bool ungroupNotes(ZKList* notes);
    ZKList* getNotesWithTheirGroups(ZKList* notes);
    bool setNoteGroupMainNote(SXMelodyNote* note);
    virtual bool setRhythmSeparationState(ZKList* notes, int32_t state);
    void separateRhythmNotesInRange(int32_t firstIndex, int32_t endIndex);

    // -- Pitch. Pitch modes are those of SXNote.h. Where there is a formant factor, formants follow the pitch by it.

    virtual bool moveNotesPitch(ZKList* notes, float cents, int32_t pitchMode, bool checksScale, ZTToneScale* toneScale,
                                float formantFactor);
    virtual bool moveSelectedNotesPitch(float cents, int32_t pitchMode, bool checksScale, ZTToneScale* toneScale,
                                        float formantFactor);
    virtual void transposeSelectedNotes(int32_t steps, int32_t pitchMode, bool checksScale, ZTToneScale* toneScale,
                                        float formantFactor);
    /// With the arrangement's global ratio, if the melody takes it.
    float getEffectivePitchRatio();
    void setPitchRatioAndUpdateNotes(float ratio);
    void applyGlobalPitchRatio();
    /// Sets the melody's ratios back to 1, and leaves the notes sounding as they did. Of all notes when the range is
    /// shorter than a tenth of a second.
    void writeRatiosIntoNotes(float pitchFactor, float formantFactor, double start, double end);
    /// For notes that were played to the phrase as it is transposed now: so they sound as they were played.
    void takeGlobalPitchOffNotes(ZKList* notes);

    /// Moves the notes into another key, where they keep their course. Only notes that are reset first are transposed.
    /// False when they have no tonal meaning.
    bool applyToneScaleToNotes(ZTToneScale* toneScale, ZKList* notes, int32_t pitchMode, bool resetsFirst,
                               int32_t transpositionSteps, bool keepsChromaticNotes, ZTToneScale* previousToneScale,
                               float formantFactor);
    bool moveNotesToScaleNotes(ZTToneScale* toneScale, ZKList* notes, int32_t pitchMode, float formantFactor);
    void setNotesToKeyNote(ZKList* notes, int32_t scaleNoteNumber);
    void setAllNotesToAveragePosition();

    void expandNotesPitchRange(ZKList* notes, float cents, int32_t pitchMode);
    void zeroNotesPitchRange(ZKList* notes, int32_t pitchMode);
    void randomizeNotesPitch(ZKList* notes, float cents, int32_t pitchMode);
    /// Moves notes up and down in turn. A sign of 0 stands for the other one than last time.
    void redistributeNotes(ZTToneScale* toneScale, ZKList* notes, float cents, int32_t sign);

    void foldPitchCorrectionIntoOffset();
    void resetAllNotesPitch(bool snapsToScale);
    void moveSelectedPitchCenters(float cents);
    void reassignSelectedNotePitches(int32_t steps);
    void updateDetectedPitchTables();
    /// Lets the first wave segment be heard at the pitches that its notes are assigned to.
    void setDetectedPitchPlayback(bool isOn);
    /// An amount of 1 moves pitches onto the scale.
    void correctPitch(ZKList* notes, float amount, float pitchDrift);

    // -- Other properties of notes

    void addToPitchDetectCorrection(float cents);
    void setPitchDetectCorrection(float cents);
    void setNotesDisplayPitch(ZKList* notes, float cents);
    void toggleSelectedNotesMute();
    void muteSelectedNotes();
    void scaleSelectedNotesAmplitude(float factor);
    void shiftNotesFormant(ZKList* notes, float cents);
    void shiftSelectedNotesFormant(float cents);
    void scaleSelectedNotesPitchTransition(float power);
    void shiftSelectedNotesAmpTransition(float seconds);
    void shiftSelectedNotesFormantTransition(float seconds);
    void setSelectedNotesModulation(float rate);
    void shiftSelectedNotesModulation(float delta);
    void setSelectedNotesDrift(float rate);
    void shiftSelectedNotesDrift(float delta);
    void setSelectedNotesWantPitchTransition(bool wantsPitchTransition);
    void resetManualNoteAssignments();

    // -- Resetting

    /// Where the formants have followed the pitch by the factor, they are reset with it.
    void resetNotesPitchRelatedChanges(ZKList* notes, float formantFactor);
    void resetNotesPitch(ZKList* notes, float formantFactor);
    /// These reset the selected notes.
    void resetNotesPitchAlign();
    void resetNotesPitchWideAlign();
    void resetNotesPitchTransition();
    void resetNotesFormant();
    void resetNotesFormantTransition();
    void resetNotesAmp();
    void resetNotesAmpTransition();
    void resetNotesMute();

    // -- How the notes' wave segments play. No notes stand for all notes.

    float getMedianFormantCorrection(ZKList* notes);
    int32_t getMedianPeriodMultiple(ZKList* notes);
    float getMedianTransientsIntensity(ZKList* notes);
    float getMedianFormantTuning(ZKList* notes);
    // Each wave segment's own value changes by the delta.
    void takeFormantCorrection(ZKList* notes, float delta);
    void takePeriodMultiple(ZKList* notes, int32_t delta);
    void takeStretchPositionRatio(ZKList* notes, float delta);
    void takeStretchScalePow(ZKList* notes, float delta);
    void takeOverallDecayFactor(ZKList* notes, float delta);
    void takeReleaseRampTime(ZKList* notes, float delta);
    void takeTransientsIntensity(ZKList* notes, float value);
    void takeFormantTuning(ZKList* notes, float value);
    /// Takes over what the parameters say, and leaves the rest.
    void applyPlayAlgorithmParams(SXPlayAlgorithmParams* parameters, ZKList* notes);
    /// With what differs left unset. Null without wave segments.
    SXPlayAlgorithmParams* getCommonPlayAlgorithmParams(ZKList* notes, bool* areAllDetected);

    // -- Following the arrangement's play tempo

    void applyTempoCompensation();
    /// 0 when the notes fit the tempo.
    double getTempoCompensationDeviation();
    void updateTempoCompensation();
    void playTempoDidChange();

    // -- Moving and stretching notes in time. These empty the list of notes, and answer false when a note cannot
    // -- follow: then none has moved.

    bool moveSelectedNotesTime(int32_t gridQuanta, double seconds);
    bool moveNotesTime(ZKList* notes, int32_t gridQuanta, double seconds);
    bool moveSelectedNotesByQuanta(int32_t quanta, int32_t gridQuanta);
    bool moveNotesByQuanta(ZKList* notes, int32_t quanta, int32_t gridQuanta);
    /// Moves one end and leaves the other.
    bool stretchNotesTime(ZKList* notes, bool fromStart, int32_t gridQuanta, double seconds);
    /// Moves one note between notes that keep their ends. A positive exponent bends more of the others towards it.
    /// Leaves the list as it is.
    bool warpNotesAroundNote(ZKList* notes, SXMelodyNote* handleNote, float exponent, int32_t gridQuanta,
                             double seconds);

    // -- Moving the whole melody

    void moveInTime(double seconds, int32_t gridQuanta);
    /// By quanta; 1 stands for a bar earlier and -1 for a bar later.
    void shiftScorePositions(int32_t amount);
    /// The notes stay where they are in time.
    void shiftScorePositionsInPlace(int32_t quanta);
    /// "SXStretchByTwoAction", "SXReduceByTwoAction", "SXStretchByThreeAction" or "SXReduceByThreeAction".
    void scaleTimeByAction(ZKString* actionName);

    // Steps of such edits, after which the caller tells of the change.
    void shiftNotesByQuanta(ZKList* notes, int32_t quanta);
    void moveNotesInTime(ZKList* notes, double seconds);
    /// What a time edit may change is kept in the notes, and brought back from there.
    void saveNoteTimeStates(ZKList* notes);
    void saveAllNoteTimeStates();
    void restoreNoteTimeStates(ZKList* notes);

    // -- Resetting the selected notes' time

    void resetNotesTimeCurveKeepingLength(int32_t gridQuanta);
    enum ResetTimeResult : int32_t { TimeWasReset = 0, NotEnoughSpaceToReset = 4 };
    int32_t resetNotesTimeCurveToOriginal(int32_t gridQuanta);
    void randomizeNotesTimeCourse(ZKList* notes, float seconds);

    // -- Quantizing. A ratio of 1 puts notes on the grid; the master melody's own timing takes the grid's place.

    /// In quarter notes.
    double getQuantizeMasterOffset(int32_t quanta);
    void applyQuantizeRatio(ZKList* notes, SXMelody* master, double ratio);
    void changeSelectedNotesQuantize(SXMelody* master, double percent);
    void quantizeSelectedNotesPermanently(SXMelody* master);
    /// A division of 8 is a grid of eighths; 0 leaves the score positions.
    void quantizeTime(ZKList* notes, float ratio, int32_t division);

    void adaptOriginalTimingToScore();
    /// Chooses another moment of the note to fall on its beat.
    void correctNoteBeat(SXMelodyNote* note, double sourceTimeDelta);
    void shiftNoteScorePosition(SXMelodyNote* note, int32_t quanta);
    void shiftDefinitionNoteBeat(SXMelodyNote* note, int32_t quanta, SXTimeTrack* timeTrack);

    // -- The speed within notes, from their time handles

    /// Shapes the speed after the notes' anchors, or the one before. False when nothing is selected.
    bool changeSelectedSpeedCurves(bool afterAnchor, double lengthFactor, double angleDelta);
    bool changeNoteEndSpeedCurve(SXMelodyNote* note, double lengthFactor, double angleDelta);
    /// After a drag: while it lasts, only what is playing is kept up to date.
    void finishSpeedCurveEdit();
    /// In units of 45 degrees.
    void offsetSpeedAngles(ZKList* notes, double offset);
    void randomizeSpeedAngles(ZKList* notes, float amount);
    void resetSelectedSpeedAngles();

    // -- Copying, deleting and pasting notes

    /// Leaves non-tonal ends out, also of the list, which is answered.
    ZKList* copyNotesToPasteboard(ZKList* notes);
    /// Deletes, or cuts, the selected notes.
    void deleteNotes(bool copiesFirst);
    void removeAllNotes();
    /// Empties the list.
    void removeNoteRuns(ZKList* notes);

    enum PasteStatus : int32_t {
        NotesWerePasted = 0,
        NothingToPaste = 1,
        TooLongForSelection = 3,
        NotEnoughSpaceAfterPosition = 4,
        NotEnoughSpace = 5,
        NotEnoughSpaceOnGrid = 6,
    };
    struct PasteOptions {
        double playTime = 0;
        int32_t gridQuanta = 0;          ///< -1 keeps the place in the bar
        bool snaps = false;              ///< lands on the grid exactly
        int32_t scoreGridQuanta = 0;     ///< for the score positions of the pasted notes
        bool pastesAtCopiedTime = false; ///< in place of the play time
        bool takesReplacedPitches = false;
    };
    struct PasteResult {
        int32_t status = NothingToPaste;
        ZKList* notes = nullptr; ///< null unless notes were pasted
        double endTime = 0;
    };
    PasteResult pasteNotesFromPasteboard(const PasteOptions& options);
    /// Whether notes of another melody fit in at their present times.
    bool hasRoomForNotes(ZKList* notes, bool mustHaveSameSource);
    void insertWaveSegmentsAtTime(SXMelodyNote* anchor, ZKList* waveSegments, int32_t scoreGridQuanta, double playTime);
    void insertWaveSegmentsAtQuanta(SXMelodyNote* anchor, ZKList* waveSegments, int32_t targetQuanta,
                                    int32_t scoreGridQuanta);

    enum PastePitchesResult : int32_t { PitchesWerePasted, NoPitchesToPaste, NoNotesToReplace };
    /// Gives the selected notes the pitches of the copied ones.
    int32_t pastePitchesFromPasteboard();
    /// Scale notes over score positions (ZTPosValue); -1 where none sounds.
    ZKList* makePitchPattern(ZKList* notes, ZTToneScale* toneScale);
    /// From the first of the notes on.
    void applyPitchPattern(ZKList* notes, ZKList* pitchPattern, int32_t offsetQuanta);

    // -- Inserting a sound file, or a part of it

    struct SoundFileInsertion {
        ZKFilePath* path = nullptr;
        double playTime = 0;
        double length = 0;                      ///< of the part that is used
        double sourceStart = 0;                 ///< of that part, in the file
        const SXTakeTimes* takeTimes = nullptr; ///< for one that was not played at the phrase's own tempo
        int32_t scoreGridQuanta = 0;
        int32_t barSnapQuanta = 0; ///< other than 0: `byScore` puts the notes on the score
        bool byScore = false;      ///< places the notes by their detected score positions
        bool detectsAgainstTempoMap = false;
        bool adoptsTempo = false; ///< the arrangement takes the tempo of the sound
        bool isPunched = false;   ///< what is around the part stays as it was, as far as that can be
        bool sparesNotes = false; ///< those that are where the sound begins or ends with silence
    };
    /// Answers the new notes, or null. They take the place of those in their way.
    ZKList* insertSoundFile(const SoundFileInsertion& insertion);
    ZKList* insertSoundFileAtTime(ZKFilePath* path, int32_t barSnapQuanta, bool byScore, int32_t scoreGridQuanta,
                                  double playTime, double length, double sourceStart);

    // -- Object

    int32_t getItemType() override { return MelodyItem; }
    bool hasSuperobject() override { return true; }
    ZKModelObject* getSuperobject() override;
    bool hasSubobjects() override { return true; }
    ZKList* getSubobjects() override { return _melodyNotes; }
    void didChangeWithKind(ZKModelObjectChangeKind* kind) override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;
    void handleNotification(ZKNotification* notification) override;
    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;

private:
    friend class SXTimeEdit;
    struct ChangedNotes;
    static const ZKNotificationTable<SXMelody>& getNotifications();

    // -- Setters: undo, the new value, and the news of it

    template <auto Setter, class Member, class Value>
    void change(Member& member, Value value);
    template <auto Setter, class Member, class Value>
    void changeSetting(Member& member, Value value);
    template <auto Setter, class Member, class Value>
    void changePlayValue(Member& member, Value value);
    void forgetHighestAndLowestNote(SXMelodyNote* removedNote);

    void decodePlaySettings(ZKCoder* coder, int32_t version);
    void chooseStepsInOwnTuning(ZKList* notes, ZTToneScale* toneScale);
    void checkDecodedWaveSegments(const std::unordered_map<SXWaveSegment*, std::vector<SXMelodyNote*>>& notes);
    void checkDecodedSettings();

    ZKList* getRemainingNotes(ZKList* notes);
    void logNotesOutOfOrder();
    ZKList* getConcernedNotes(ZKList* notes);
    void updateDisplayForChange(ZKList* changedNotes, ZKList* concernedNotes, int32_t change);
    void findHighestAndLowestNote();
    void updateCenterOctave();

    bool hasNotesInArrangement();
    void takeMeaningFromSourceWave(SXSourceWave* sourceWave);
    void takeTonalMeaning(SXSourceWave* sourceWave);
    double getTempoFactor(SXWaveSegment* waveSegment);
    void updateTimingWhilePlaying(ZKList* notes);

    // -- Steps of edits in time

    SXTimeTrack* getTimeTrackOrDetectedOne();
    void repairScorePositionOrderInRange(int32_t firstIndex, int32_t lastIndex, int32_t gridQuanta);
    static void setIncreasingCheckEnabled(ZKList* notes, bool isEnabled);
    static bool checkMoves(ZKList* notes);
    void postTimeRangeIfChanged(SXTimeRange oldRange);
    template <class GetRatio>
    void quantizeNotes(ZKList* chosenNotes, SXMelody* master, GetRatio getRatio);
    void keepTimingAsNatural(ZKList* notes);
    template <class Shift>
    void shiftNoteWithSilences(SXMelodyNote* note, int32_t quanta, bool inSource, Shift shift);

    // -- Notes that come and go

    /// Leaves the silences around them.
    void removeNotesAlone(ZKList* notes);
    /// Lets go what was shown of them.
    void notesWereRemoved();
    SXMelodyNote* clearWayForNotes(double start, double end);
    SXMelodyNote* replaceNotesInRange(double start, double end);
    SXMelodyNote* replacePunchRange(double start, double end, int32_t scoreGridQuanta);
    ZKList* notesWereAdded(ZKList* notes, bool areFirst, bool isTrackStereo, SXTimeRange oldRange);

    // -- Wave segments that overlap

    ZKList* resolveOverlapsAroundNotes(ZKList* notes);
    ZKList* resolveOverlapsOf(ZKList* waveSegments);
    void sortNotesOf(const std::vector<ZKRef<SXWaveSegment>>& waveSegments);

    static constexpr float defaultReferencePitch = 130.8128f; ///< C 3

    SXMelodyTrack* _track = nullptr;
    ZKRef<ZKString> _melodyName;
    ZKListOf<SXMelodyNote> _melodyNotes;
    ZKListOf<SXWaveSegment> _allWaveSegments;
    ZKListOf<SXRhythmNote> _rhythmNotes;

    std::shared_ptr<SXMelodyPlayValues> _playValues; ///< among them the melody's own pitch and formant ratio
    double _playTempoAdaption = 1;
    float _referencePitch = defaultReferencePitch;
    bool _notesHaveTonalMeaning = false;
    bool _melodyNameIsInital = false;
    ZKRef<SXDetectSoundfileParameters> _detectSoundfileParameters;
    ZKRef<SXPlayAlgorithmParams> _playAlgorithmParams; ///< from an old archive, for the wave segments to take
    double _legacyStartTime = 0;                       ///< likewise

    const std::unique_ptr<SXMelodyMidiOutput> _midiOutput;

    ZKListOf<SXMelodyNote> _selectedNotes;
    ZKListOf<SXMelodyNote> _selectionRangeNotes;

    bool _isPitchSummaryValid = false;
    SXMelodyNote* _highestNote = nullptr;
    SXMelodyNote* _lowestNote = nullptr;
    int32_t _highestPitch = 0;
    int32_t _lowestPitch = 0;
    int32_t _centerOctave = 0;
    float _amplitudeScale = 1;

    bool _tookDetectedNotes = false;
    bool _needsTempoAdaption = false;
    bool _suppressesDisplayUpdates = false;
    bool _isDefinitionMelody = false;
    bool _hasUncheckedNotes = false; ///< from an archive

    std::unique_ptr<ChangedNotes> _changedNotes; ///< while an undo or redo lasts
};
