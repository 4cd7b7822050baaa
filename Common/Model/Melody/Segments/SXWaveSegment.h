#pragma once

#include "Common/Model/Melody/Segments/SXData.h"
#include "Common/Model/Melody/Segments/SXSoundOfNotes.h"
#include "Common/Model/Time/SXTakeTimes.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Model/ZKModelObject.h"

#include <optional>

class SXBezierTimeModifier;
class SXMelody;
class SXMelodyNote;
class SXPlayAlgorithmParams;
class SXPlaySegStruct;
class SXSourceWave;
class SXTransformationFilter;
class ZKAudioTimeStamp;
struct SXNoteInFrames;

/// A stretch of one analysed sound file with the notes of a melody that play from it, one after the other without a
/// cut.
///
/// What its notes sound like stands in tables with one entry for each frame of the analysis. A change marks the frames
/// that it touches and lets the segment wait for an update, which computes only those anew and hands the play segment
/// the next tables; the ones that it had before never change. Conversions of times bring up to date what they need.
/// `flushPendingTableUpdates` does all that is left: call it when the application is idle, and before anything is
/// played, written or sent.
///
/// Times are in seconds: source times in the sound file, play times in the phrase.
class SXWaveSegment : public ZKModelObject {
    ZK_OBJECT(SXWaveSegment, ZKModelObject)
public:
    /// Posted when only the source wave still holds the segment.
    static ZKString* getDidBecomeUnusedNotificationName();

    static void flushPendingTableUpdates();
    static ZKList* getSegmentsAwaitingTableUpdate();

    // -- Members

    /// In the order of their source times.
    ZKList* getNotes() const { return _notes; }
    SXMelodyNote* getFirstNote() const { return _notes.getFirst(); }
    SXMelodyNote* getLastNote() const { return _notes.getLast(); }
    SXSourceWave* getSourceWave() const { return _sourceWave; }
    SXMelody* getMelody() const { return _melody; }
    SXPlayAlgorithmParams* getPlayAlgorithm() const { return _playAlgorithm; }
    SXTransformationFilter* getTransformationFilter() const { return _transformationFilter; }
    SXPlaySegStruct* getPlaySegment() const { return _playSegment; }
    /// Made of the time handles of the notes.
    SXBezierTimeModifier* getTimeModifier();

    /// The stretch of the sound file, which reaches beyond the notes by the margins.
    double getTimeOffsetToSourceWave() const { return _timeOffsetToSourceWave; }
    double getDuration() const { return _duration; }
    double getStartMargin() const { return _startMargin; }
    double getEndMargin() const { return _endMargin; }
    /// The same in frames of the analysis. Tables have one entry more.
    int32_t getFirstFrame() const { return _firstFrame; }
    int32_t getFrameCount() const { return _frameCount; }
    double getFrameRate() const { return _frameRate; }
    double getFrameDuration() const { return _frameDuration; }

    double getPlayStartTime();
    double getPlayEndTime();
    /// Seconds of the sound for each second of the phrase, over the whole segment.
    double getPlayRate();
    /// How much later most notes are played than in the sound.
    float getMedianTimeOffset() const;
    /// When the sound is played, at least up to a source time. What was done to single notes doesn't count.
    SXTakeTimes findTimesOfSound(double sourceEnd) const;

    /// True when the sound file was missing and the user let its notes go.
    bool isSourceWaveMissing() const { return _sourceWaveMissing; }
    int32_t getSourceWaveSaveCount() const { return _sourceWaveSaveCount; }

    // -- Building: these fill a new segment and answer it, or null when nothing came of it

    /// Takes copies of the detected notes between two song times, or of all.
    SXWaveSegment* initFromDetectedSourceWave(SXSourceWave* sourceWave, ZKAudioTimeStamp* startStamp = nullptr,
                                              ZKAudioTimeStamp* endStamp = nullptr);
    static SXWaveSegment* createWithCopiesOfNotes(ZKList* notes);
    SXWaveSegment* initWithCopiesOfNotes(ZKList* notes);
    /// The notes leave the segment in which they are.
    SXWaveSegment* initTakingNotes(ZKList* notes);

    // -- Splitting, joining and trimming

    /// Fits the stretch of the sound file around the notes.
    void updateTimeRange(ZKList* notes, double startMargin, double endMargin);
    /// Does so when the first or the last note begins or ends elsewhere, and analyses that note anew.
    void followOuterNote(SXMelodyNote* note);
    /// Cuts before the notes, or takes them out. Answers the segment with what comes after; this one when nothing is
    /// split off, and null when nothing is left.
    SXWaveSegment* splitAtNotes(ZKList* notes, bool removesNotes);
    /// Takes the notes of the segment that follows. False when the two don't fit together.
    bool joinWithSegment(SXWaveSegment* other);
    /// Keeps the notes that lie mostly between the source times; null when there are none.
    SXWaveSegment* trimToSourceRange(double start, double end);
    /// The same for a recording that was to begin and end there. Where no note lies mostly between the source times, it
    /// keeps what sounds through them; null when that is nothing.
    SXWaveSegment* takePunchRange(double start, double end);
    /// Puts the detected notes in the place of the segment's own.
    void takeNotesFromDetectedSourceWave(bool usesTimeTracks, bool changesOnlyNoteList);
    /// The same where those were detected anew, maybe in another sound that has taken the place of the old one: each
    /// moment of it is played when it was before, and with the edits that all notes shared if these are to be kept.
    void takeNotesOfNewDetection(bool changesOnlyNoteList, bool keepsSharedEdits);
    void removeFromMelody();

    // Those that lie partly between the source times.
    ZKList* getNotesInSourceRange(double start, double end);
    void reanalyseNotesInSourceRange(double start, double end);
    /// A shorter sound may have taken the place of the former one, or the former that of a shorter one.
    void followEndOfSourceWave();
    /// For who goes on with his notes while another sound is detected in the place of theirs.
    void keepSoundOfNotes(SXSoundOfNotes sound) { _soundOfNotes = _soundOfNotes.checksum != 0 ? _soundOfNotes : sound; }
    SXSoundOfNotes getSoundOfNotes() const { return _soundOfNotes; }
    /// Once the user has kept them for the present one.
    void forgetSoundOfNotes() { _soundOfNotes = {}; }
    void setNewsOfSound() { _soundOfNotes.isNews = true; }
    /// Whether the notes belong to a former sound, and the user is still to be asked about it.
    bool takeNewsOfSound();
    void _setSoundOfNotes(uint32_t checksum, uint32_t contentChecksum, int32_t sampleCount);
    /// Analyses only those anew whose pitch no longer fits, and keeps what was edited.
    void followPitchOfSourceWave(double start, double end);
    /// Those of the list that belong to the segment.
    ZKList* getNotesOfList(ZKList* notes);

    // -- Times

    double getSourceTimeForPlayTime(double playTime);
    double getPlayTimeForSourceTime(double sourceTime);
    /// The play time of the frame that is nearest to the source time.
    double getPlayTimeForSourceFrame(double sourceTime);
    // Frames are counted from the start of the segment.
    int32_t getFrameIndexForPlayTime(double playTime);
    int32_t getFrameIndex(double sourceTime) const;
    /// The frames that the notes cover; none, at location -1, without notes.
    ZKRange getFrameRangeOfNotes(ZKList* notes);
    /// Null for no range.
    ZKList* getNotesInFrameRange(ZKRange range);

    // -- Moving notes in play time

    /// Puts the notes into the melody, behind a note or in front of all, with the first one at the play time.
    void insertIntoMelodyAtTime(SXMelody* melody, SXMelodyNote* afterNote, double playTime);
    void insertIntoMelodyAtQuanta(SXMelody* melody, SXMelodyNote* afterNote, int32_t quanta);
    void shiftInPlayTime(int32_t gridQuanta, double offset);
    /// All notes play when they were recorded. For notes that are in no melody yet.
    void takePlayTimes(const SXTakeTimes& times);
    /// The notes play as fast as they were recorded.
    void restoreSourceTimingOfNotes(ZKList* notes);
    /// The notes play at one speed from the note before them to the one after them. Notes without a tone are taken off
    /// the ends of the list.
    void straightenTimingOfNotes(ZKList* notes);

    // -- Play parameters

    /// Fields that the parameters leave out keep their values.
    void applyPlayAlgorithm(SXPlayAlgorithmParams* params);
    /// Plays the notes as they are, or at the pitches to which they are assigned.
    void setPlaysAssignedPitches(bool playsAssignedPitches);
    /// How far transients are kept apart, from 0 to 1.
    float getTransientWeight() const;
    /// Gives the play segment the sound file once more: the source wave has opened another one.
    void _markAsChanged();
    /// Lets what plays the segment follow it at once, as after a change of the mixer track's channels.
    void syncPlaySegment();

    // Separations of notes between two source times, as ZTPosValue.
    ZKList* getSeparationsInTimeRange(double start, double end);
    ZKList* getSeparationsInSecondTimeRange(double start, double end);

    // -- Levels of the sound. Whoever walks along a note continues where the last call ended.

    float getAverageCurveValue(bool continues, bool isWeighted, double startPlayTime, double endPlayTime);
    float getMaximumCurveValue(double startSourceTime, double endSourceTime, bool continues);

    // -- Filters that give the sound the timbre of another one

    void setTransformationFilter(SXTransformationFilter* filter) { _transformationFilter = filter; }
    /// Both recordings run in parallel.
    void calcTransformationFilter(SXWaveSegment* reference);
    /// Takes the first tone of the other recording.
    void calcTransformationFilterWithPhases(SXWaveSegment* reference);

    // -- Tables

    /// Marks what the change, an SXNoteChange, touches. Null stands for all notes, here and below.
    void invalidateTablesForChange(int32_t change, ZKList* notes);
    void invalidateTimeTables(ZKList* notes);
    void invalidateFrequencyTables(ZKList* notes);
    void invalidateFormantTables(ZKList* notes);
    void invalidateAmplitudeTable(ZKList* notes);
    void invalidateRawNoteBlendTables(ZKList* notes);
    void invalidateTransitionTables(ZKList* notes);
    void invalidatePitchBendTable(ZKList* notes);
    void invalidateEnvelopeTable(ZKList* notes);
    void invalidateNoteAnchorTable();
    void awaitTableUpdate();

    /// Brings all tables up to date and hands them to the play segment.
    void updateTables();
    /// To be called again when the assigned pitches have changed.
    void calcAssignedFrequencyTable();

    // For what is sent as MIDI, frame by frame: the pitch in units of pitch bend, and an envelope up to 127.
    SXElements<int32_t> lockPitchBendTable();
    SXElements<uint8_t> lockEnvelopeTable();
    // For each frame of the sound its pitch as it plays, in cents, and how much it belongs to the way to the next note.
    SXElements<float> lockPitchTable();
    SXElements<float> lockTransitionTable();
    /// For each frame of the sound its play time, from the segment's start and as a part of its duration.
    SXElements<double> lockSourceToPlayTimeTable();

    // Tables of the source wave from the segment's first frame on, which stay as they are while somebody holds them.
    // Null when the source wave has no such table, or a shorter one.
    using SourceTable = std::shared_ptr<const float[]>;
    SourceTable lockSourcePeriods();
    SourceTable lockSourcePitches();
    SourceTable lockSourcePeriodChecks();
    SourceTable lockSourcePitchWeights();
    SourceTable lockSourceLevels();

    // -- Undoable setters

    void _addNote(SXMelodyNote* note);
    void _insertNoteAtIndex(SXMelodyNote* note, int32_t index);
    void _removeNote(SXMelodyNote* note);
    void _setNotes(ZKList* notes);
    void _setSourceWave(SXSourceWave* sourceWave);
    void _setMelody(SXMelody* melody);
    void _setPlayAlgorithm(SXPlayAlgorithmParams* params);
    void _setTimeOffsetToSourceWaveAndDuration(double offset, double duration, int32_t firstFrame, int32_t frameCount,
                                               double startMargin, double endMargin);

    // -- Object

    ZKUndoManager* getUndoManager() override;
    void initObject() override;
    void release() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

    /// For the melody, which says what its notes are when it has been decoded.
    void takeDecodedNotes(const std::vector<SXMelodyNote*>& notes);
    /// For a note that goes without having been taken out.
    void forgetNote(SXMelodyNote* note);

private:
    static constexpr double defaultMargin = 0.002;
    static constexpr double shortestCutNote = 0.2f;

    struct SourceRange {
        double start = 0;
        double end = 0;
    };

    static ZKRef<ZKList> makeNoteList(ZKList* notes);
    void encodeSourceWaveReference(ZKCoder* coder);
    /// For one from an archive.
    static double checkMargin(double margin);
    bool isSourceWaveEditedElsewhere();
    bool isDetected() const;
    /// All notes from there on.
    ZKList* getNotesFrom(SXMelodyNote* firstNote);
    void changeNothing() {}

    // -- Building

    void takeFrameRate();
    void endNotesAtRange(SourceRange range);
    void keepNotes(SXMelodyNote* firstNote, SXMelodyNote* lastNote);
    SXWaveSegment* keepSoundInRange(SourceRange range);
    void cutOuterNotes(SourceRange range);
    void cutNotesToRange(SourceRange range);
    SourceRange getSourceRangeUpToNextNote();
    double findEndOfRoom(const SXTakeTimes& times);
    bool hasDetectedNotes() const;
    void takeDetectedNotesInRange(SourceRange range);
    void letDetectedNotesFollowPitch();
    void giveNotesToMelody(bool changesOnlyNoteList);
    void takeCopyOfDetectedNote(SXMelodyNote* detectedNote);
    /// As the detection wants them.
    void setNoteTimeHandles();
    void insertNotesIntoMelodyAfter(ZKList* notes, SXMelodyNote* previous);
    /// The melody and its track learn that the segment is there.
    void joinWaveSegmentsOfMelody();

    // -- Moving

    /// From here to the end of the move, time segments may fall.
    void beginMove();
    void endMove();
    void moveInPlayTime(double offset);
    void separateNotesOnOneBeat();
    bool hasRoomForEndOfNote(SXMelodyNote* note, double playTime);
    void buildTimeModifierIfInvalid();
    /// The curve is built from the notes when it is next needed.
    void resetTimeModifier();

    // -- Playing

    static constexpr int32_t assignedPitchesPlayMode = 5;

    bool isPlayable() const;
    ZKList* getSeparations() const;
    void learnFilter(SXWaveSegment* reference, bool usesFirstTone);

    // -- Tables

    void stopAwaitingTableUpdate();
    void makeTables();
    void releaseTables();
    void makeTablesIfMissing();
    void fillUndetectedTables();
    void fillIdentityTimes();
    SourceTable lockSourceTable(const std::shared_ptr<const std::vector<float>>& table) const;

    void invalidate(SXData* table, SXData* companion, ZKList* notes);
    /// Answers false when there was nothing to mark.
    bool markInvalid(SXData* table, SXData* companion, ZKList* notes);
    /// Answers the notes that were computed, with a neighbour on each side; null when there was nothing to do.
    ZKList* updateIfInvalid(SXData* table, SXData* companion, void (SXWaveSegment::*calculate)(ZKList* notes));
    ZKList* getNotesWithNeighbours(ZKList* notes);
    void updateTimeTablesIfInvalid();
    void updateFrequencyTablesIfInvalid();
    void updateFormantTablesIfInvalid();
    void updateAmplitudeTableIfInvalid();
    void updateRawNoteBlendTablesIfInvalid();
    void updateTransitionTablesIfInvalid();
    void updatePitchBendTableIfInvalid();
    void updateEnvelopeTableIfInvalid();
    void updateNoteAnchorTableIfInvalid();

    // What fills them, for notes that follow each other.
    void calcTimeTable(ZKList* notes);
    void calcRawNoteBlendTable(ZKList* notes);
    void calcTransitionTable(ZKList* notes);
    void calcFrequencyTable(ZKList* notes);
    void calcFormantTables(ZKList* notes);
    void calcAmplitudeTable(ZKList* notes);
    void calcPitchBendTable(ZKList* notes);
    void calcEnvelopeTable(ZKList* notes);
    void calcNoteAnchorTables();

    void invertTimeTable(int32_t firstFrame, int32_t lastFrame);
    void updatePlayRange();
    /// What conversions of times need.
    void updatePlayTimes();

    int32_t findNoteEndingAfterFrame(int32_t frame);
    int32_t getPitchFrame(SXMelodyNote* note) const;
    int32_t getFirstPitchFrame(SXMelodyNote* note) const;
    int32_t getBehindPitchFrame(SXMelodyNote* nextNote) const;
    int32_t getAnchorFrame(SXMelodyNote* note) const;
    void calcWidePitchDeviation(const SXNoteInFrames& note);
    void calcTransition(SXMelodyNote* note, SXMelodyNote* next, int32_t firstFrame, int32_t behindFrame);
    void calcFrequencies(SXMelodyNote* note, SXMelodyNote* next, int32_t firstFrame, int32_t behindFrame);
    void calcPitchBend(SXMelodyNote* note, float unitsPerCent);
    void calcEnvelope(SXMelodyNote* note);
    void calcOnsetBinTable(const std::vector<SXMelodyNote*>& notes);

    ZKRef<SXSourceWave> _sourceWave;
    ZKRef<ZKFilePath> _oldSoundFilePath;   ///< of an early archive, while it is decoded
    ZKRef<ZKString> _missingSoundFilePath; ///< as it was stored, to be stored again
    ZKRef<ZKString> _missingSoundArchiveIdentifier;
    ZKListOf<SXMelodyNote> _notes; ///< does not retain them: each note holds its segment
    ZKRef<SXMelody> _melody;
    double _startMargin = defaultMargin;
    double _endMargin = defaultMargin;
    ZKRef<SXPlayAlgorithmParams> _playAlgorithm;
    ZKRef<SXTransformationFilter> _transformationFilter;
    int32_t _sourceWaveSaveCount = -1;
    SXSoundOfNotes _soundOfNotes;
    ZKRef<SXPlaySegStruct> _playSegment;

    double _duration = 0;
    double _timeOffsetToSourceWave = 0;
    int32_t _frameCount = 0;
    int32_t _firstFrame = 0;
    double _frameRate = 0;
    double _frameDuration = 0;
    double _framesPerSecond = 0;

    double _playStartTime = 0;
    double _playEndTime = 0;
    double _playRate = 1;
    ZKRef<SXBezierTimeModifier> _timeModifier;

    // One entry for each frame, and one more.
    ZKRef<SXData> _playToSourceTimeTable; ///< double: as parts of the segment, as the next
    ZKRef<SXData> _sourceToPlayTimeTable;
    ZKRef<SXData> _rawNoteBlendTable;       ///< 0 where a note is stable, towards 1 between notes
    ZKRef<SXData> _widePitchDeviationTable; ///< cents, as the next: how the sound drifts
    ZKRef<SXData> _pitchDeviationTable;     ///< and how it moves around a line from note to note
    ZKRef<SXData> _transitionTable;         ///< how much the frame belongs to the way from one note to the next
    ZKRef<SXData> _pitchCentsTable;
    ZKRef<SXData> _frequencyTable;         ///< hertz, as the next
    ZKRef<SXData> _assignedFrequencyTable; ///< made when it is asked for, as the next two
    ZKRef<SXData> _pitchBendTable;
    ZKRef<SXData> _envelopeTable;
    ZKRef<SXData> _formantPeriodTable; ///< samples
    ZKRef<SXData> _amplitudeTable;
    // By notes.
    ZKRef<SXData> _noteAnchorTable;
    ZKRef<SXData> _onsetBinTable;

    std::optional<SXTakeTimes> _takenTimes; ///< that the notes were given last: a few of them may tell less

    bool _tablesReady = false;
    bool _playRangeValid = false;
    bool _timeModifierValid = false;
    bool _sourceWaveMissing = false;
    bool _isAwaitingTableUpdate = false;
    bool _playsAssignedPitches = false;
};
