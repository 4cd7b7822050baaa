#pragma once

#include "Common/Model/Melody/Segments/SXSoundOfNotes.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Platform/FileVersion.h"
#include "Platform/Storing.h"
#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Model/ZKModelObject.h"

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <tuple>
#include <vector>

class SXBarTimeDefinition;
class SXDetectSoundfileParameters;
class SXKeptAnalysis;
class SXMelody;
class SXMelodyNote;
class SXPitchRecorder;
class SXPlayAlgorithmParams;
class SXRawNoteSeparation;
class SXTimeTrack;
class SXWaveSegment;
class ZKSoundFile;
class ZKSoundFileTimeAndScaleChunk;
class ZTToneScale;
struct SXPeriodTrackingOptions;

/// One value for each analysis frame, the frame at the end of the sound included. Whoever plays the sound shares its
/// tables, so they do not change: an edit puts a new one in the place of the old.
using SXFrameTable = std::shared_ptr<const std::vector<float>>;

/// One analysed sound file: the file itself, what the detection measured in each frame, the notes it found, and the
/// tone scale, tempo map and parameters that go with them. Every phrase plays from source waves.
///
/// There is one for each sound file. SXSourceWavePool opens and shares them; each lies in an analysis file beside its
/// sound file.
class SXSourceWave : public ZKModelObject {
    ZK_OBJECT(SXSourceWave, ZKModelObject)
public:
    /// Analysis frames a second, in every analysis that is made here.
    static constexpr double analysisFrameRate = 441;
    /// The present form of the archive, and of an analysis that was made here.
    static constexpr int32_t currentVersion = 27;

    // -- The sound file

    ZKSoundFile* getSoundFile() const { return _soundFile; }
    ZKFilePath* getSoundFilePath() const { return _soundFilePath; }
    /// Under which the pool knows the file archive that holds the sound; null for a file on the disk.
    ZKString* getFileArchiveIdentifier() const { return _fileArchiveIdentifier; }
    void setFileArchiveIdentifier(ZKString* identifier);
    int32_t getSampleCount() const { return _sampleCount; }
    /// Also at a sample rate that it had before, and for which the analysis was made.
    bool hadSampleCount(int32_t sampleCount) const;
    double getSampleRate() const { return _sampleRate; }
    /// In seconds.
    double getDuration() const { return _duration; }
    bool isStereo();

    /// Null when the file cannot be opened; the answer belongs to the caller.
    static ZKRef<ZKSoundFile> openSoundFileAtPath(ZKFilePath* path);
    /// Where the file that is being read lies: a sound without a path of its own is looked for there.
    static void setCurrentReadPath(ZKFilePath* path);
    static ZKFilePath* getCurrentReadPath();
    /// Opens the sound file of a wave that was just decoded, tests that the analysis belongs to it, and lets the wave
    /// join the pool. The coder may be null; it hears what is wrong.
    void completeDecoding(ZKCoder* coder);

    /// Copies the sound file into the folder and goes on with the copy. False when that failed; the wave then keeps its
    /// old file.
    bool copySoundFileToDirectory(ZKFilePath* directory, bool copiesSXDFile);
    /// Copies the sound file alone, and plays on from the old one. Null when that failed.
    ZKFilePath* createCopyInDirectory(ZKFilePath* directory);
    /// Plays a copy that lies there with this analysis, and to which the documents refer already. False when it can't,
    /// as where another program has changed its length.
    bool goOnWithCopy(ZKFilePath* copy);
    bool isSoundFileInDefaultRecordingDirectory();
    /// Also when the user has chosen another folder for these since.
    bool isRecordingOfNewDocument();

    /// Tells the analysed sound from others of the same length.
    uint32_t getSoundChecksum();
    SXSoundIdentity getSoundIdentity() { return {getSoundChecksum(), _soundContent.checksum}; }
    /// The same as far as it is known without reading the sound.
    SXSoundOfNotes getKnownSound() const { return {{_soundChecksum, _soundContent.checksum}, _sampleCount}; }
    /// Whether it is the sound with this checksum, or what another program has made of that.
    bool comesFromSound(uint32_t checksum);
    /// The same, as far as its analysis file tells: earlier versions kept nothing of what it was.
    bool mayComeFromSound(uint32_t checksum);
    /// Whether a document that knows the sound as this one may have the present notes, as far as is known.
    bool mayHaveNotesOfSound(const SXSoundIdentity& sound);
    /// Whether another sound lies at its path now, as far as the analysis tells, and the user hasn't refused it.
    bool hasOtherSoundFile();
    /// Whether it has fallen silent, as another program has written it anew in another form. Says so once for each such
    /// sound.
    bool takeSilencing();
    /// Whether the sound is in no file any more: somebody has deleted it, or replaced it by an empty one, or by one
    /// that the user has refused. A copy can still be made.
    bool isSoundGone();
    /// False while the disk of the sound doesn't answer: who looked there would wait for good.
    bool canLookAtSoundFile(platform::Milliseconds longestWait = platform::longestAwakening) const;
    /// Goes on with the sound that lies there if the notes fit it; else with the one that it has.
    void takeOtherSoundFile();

    // -- The analysis

    bool isDetected() const { return _isDetected; }
    /// While a detection runs.
    bool isDetecting() const { return _isDetecting; }
    /// The version of the archive that the analysis was read from, or the present one.
    int32_t getAnalysisVersion() const { return _analysisVersion; }
    /// False where its file is one that an early version of the program wrote.
    bool isAnalysisCurrent() const { return _isAnalysisCurrent; }
    /// How often the analysis file was written.
    int32_t getSaveCount() const { return _saveCount; }
    /// Whether the analysis may be another one than when its file had been written so often; -1 says nothing.
    bool mayHaveChangedSince(int32_t saveCount) const;
    /// What a document stores to ask that later. Corrections that may still be refused belong to no file.
    int32_t getSaveCountForDocuments() const;
    /// While an editor corrects them. The recording's own notes follow when it saves them.
    bool hasUnsavedPitches();

    double getFrameRate() const { return _frameRate; }
    /// The tables hold one value more.
    int32_t getFrameCount() const { return _frameCount; }
    /// The nearest frame.
    int32_t getFrameForTime(double time);

    /// The pitch period in samples.
    SXFrameTable getPeriodTable() const { return _periodTable; }
    /// Cents above MIDI note 0.
    SXFrameTable getPitchTable() const { return _pitchTable; }
    /// Below 1e-6 where there is no pitch.
    SXFrameTable getPitchWeightTable() const { return _pitchWeightTable; }
    /// The peak envelope of the sound.
    SXFrameTable getPeriodCheckTable() const { return _periodCheckTable; }
    /// Null when there is no such table.
    const float* getPeriodCheckTableBytes();

    // What follows is computed when it is first asked for.
    SXFrameTable getLevelCurve();
    /// Positive where there is sound.
    const std::vector<int32_t>& getSilenceCurve();
    SXFrameTable getVibratoCurve();

    bool isPercussive() const { return _isPercussive; }
    bool isPolyphonic() const { return _isPolyphonic; }
    /// In Hz.
    float getMainPitch() const { return _mainPitch; }
    /// The mean of the sound's energy peaks.
    float getEnergyReference() const { return _energyReference; }
    /// By how much of an octave the formants follow each octave by which the sound is transposed up, or down.
    float getFormantFollowUp() const { return _formantFollowUp; }
    float getFormantFollowDown() const { return _formantFollowDown; }
    /// Whether notes between those of the key move into it as well when the phrase gets another key.
    bool forbidsPitchCorrection() const { return _forbidsPitchCorrection; }

    SXDetectSoundfileParameters* getDetectSoundfileParameters() const { return _detectSoundfileParameters; }
    SXPlayAlgorithmParams* getPlayAlgorithmParams() const { return _playAlgorithmParams; }
    void setPlayAlgorithmParams(SXPlayAlgorithmParams* params);

    // -- Notes

    /// SXMelodyNote, in the order of time.
    ZKList* getNotes() const { return _notes; }
    ZTToneScale* getToneScale() const { return _toneScale; }
    SXTimeTrack* getTimeTrack() const { return _timeTrack; }
    /// Whether the notes of an analysed sound have pitches that belong to a scale.
    bool hasTonalNotes();
    /// Whether it begins on a bar of its own, and ends on one.
    bool isLoop() const;
    /// Whether its onsets keep its own tempo, and that is neither the song's nor half or twice as fast.
    bool keepsTempoBeside(SXTimeTrack* songTimeTrack) const;

    /// SXRawNoteSeparation, in the order of time.
    ZKList* getNoteSeparations() const { return _noteSeparations; }
    ZKList* getOnsets() const { return _onsets; }
    ZKList* copyNoteSeparationsInTimeRange(double startTime, double endTime);
    ZKList* copyOnsetsInTimeRange(double startTime, double endTime);
    /// ZTPosValue with the time and the strength of each separation in the range.
    static ZKList* getPosValuesInTimeRange(ZKList* separations, double startTime, double endTime);
    /// The same by the times at which note boundaries are placed.
    static ZKList* getPosValuesInSecondTimeRange(ZKList* separations, double startTime, double endTime);

    /// Makes the notes from the separations that the detection found, and gives the time track a tempo unless it has
    /// one.
    void separateNotes();
    void buildNotesFromSeparations();
    /// A tempo at which the sound is a whole number of beats, as loops are.
    float getTempoFromLength();
    void detectTempoFromOnsets();
    /// Gives the notes straight time handles. The limits are in seconds.
    void setNoteTimeHandles(float forwardRatio, float backwardRatio, float forwardLimit, float backwardLimit);
    static void setNoteTimeHandles(ZKList* notes, float forwardRatio, float backwardRatio, float forwardLimit,
                                   float backwardLimit);
    /// Stores an analysis that was edited in a melody.
    void takeAnalysisFromMelody(SXPlayAlgorithmParams* params, ZTToneScale* toneScale, SXTimeTrack* timeTrack,
                                bool notesHaveTonalMeaning, ZKList* notes);
    /// Takes copies of the notes, without their edits.
    void setNotesFromList(ZKList* notes);

    // -- Tuning and key

    /// How far the notes lie from those of the key, in cents, -49 to 50. Without a tone scale these are semitones.
    static float estimateTuningOffset(ZKList* notes, ZTToneScale* toneScale = nullptr);
    /// Without a tone scale it takes the notes as they lie in the default one.
    static ZTToneScale* detectKey(ZKList* notes, ZTToneScale* toneScale);
    /// Also assigns the notes to the scale that it finds.
    static ZTToneScale* detectToneScale(ZKList* notes, ZTToneScale* toneScale, bool keepsTuning, float value);

    // -- Score positions. Of all notes those in the subset are placed; null or an empty one stands for all. A grid is
    // in quanta; 0 adapts to the length of each note.

    /// On the grid of the editor that shows the wave, else on eighth notes of its own time track.
    void findScoreNotePositions(ZKList* allNotes, ZKList* subset = nullptr);
    /// Without a time track it uses the wave's own.
    void findScoreNotePositionsForNotes(ZKList* allNotes, ZKList* subset, SXTimeTrack* timeTrack, int32_t gridQuanta,
                                        bool alsoCurrent);
    /// `forSource` places the notes in the source wave's time, otherwise in the time in which the melody plays them.
    static void findScoreNotePositionsWithGrid(ZKList* allNotes, ZKList* wantedNotes, SXTimeTrack* timeTrack,
                                               int32_t gridQuanta, bool forSource, bool alsoCurrent);
    static void findScoreNotePositionsInQuantizeMode(ZKList* allNotes, ZKList* wantedNotes, SXTimeTrack* timeTrack,
                                                     int32_t gridQuanta, bool forSource, bool alsoCurrent);
    static void findScoreNotePositionsAdaptively(ZKList* allNotes, ZKList* wantedNotes, SXTimeTrack* timeTrack,
                                                 int32_t gridQuanta, bool forSource, bool alsoCurrent);
    /// Places silences and noises between the notes around them.
    static void setSilentNoteQuanta(ZKList* allNotes, ZKList* notes, SXTimeTrack* timeTrack, bool forSource,
                                    bool alsoCurrent);
    static int32_t adaptGridToTriplets(int32_t gridQuanta, int32_t referenceQuanta);
    static int32_t getFinerGrid(int32_t gridQuanta, int32_t referenceQuanta, SXBarTimeDefinition* barPosition);

    // -- Detection

    /// Analyses the sound file, writes the analysis file and lets the wave join the pool. Null when the sound cannot be
    /// read, or lies in an archive.
    static SXSourceWave* detect(ZKFilePath* path, SXSourceWave* sourceWave, ZKString* fileArchiveIdentifier,
                                SXDetectSoundfileParameters* parameters);
    /// The same once more. Where it fails, all is as it was.
    void detectAgain(SXDetectSoundfileParameters* parameters);
    /// Whether a detection ends by writing the analysis file; on unless it is switched off.
    void setShouldWriteSXDFile(bool shouldWrite) { _shouldWriteSXDFile = shouldWrite; }
    void runDetectionCore();
    void resetAnalysis();
    void allocateFrameTables();
    void releaseAnalysisData();
    /// 0 stands for a melodic sound, 1 for a percussive one, any other for chords. The melody, if any, takes the new
    /// notes.
    void changeMaterialMode(int32_t mode, SXMelody* melody = nullptr);

    /// Makes room for the analysis of a sound that is about to be rendered.
    SXSourceWave* prepareEmptyAnalysis(double duration);
    /// What the render took down of its pitch.
    void takeRecordedPitch(const SXPitchRecorder& recorder);
    /// Completes the analysis from the melody that was rendered. False when nothing of it lies in the range.
    bool takeAnalysisFromRenderedMelody(int32_t lastFrame, ZKFilePath* path, SXMelody* melody, float pitchFactor,
                                        double startTime, double endTime, double tempoFactor);

    // -- Edits of the pitch

    /// The data are floats. Can be undone.
    void _setPitchDetectionValues(ZKData* periods, ZKData* pitches, ZKData* pitchWeights, int32_t firstFrame,
                                  int32_t frameCount);
    void registerPitchDetectionValuesUndo(int32_t firstFrame, int32_t frameCount);
    /// Finds the pitch within the notes again, near the one that they have with its correction; a note without such a
    /// pitch stays as it is. With `keepsPitch` fills them with that one. Answers 3, or 0 when there are no notes.
    int32_t redetectNotePitches(ZKList* notes, bool comb, bool halvesPitch, bool keepsPitch);
    /// Lets the melody take the detected notes again, and the editor of the analysis. All others keep their own, with
    /// what was edited there. The melody may keep what was changed alike on all notes.
    void updateWaveSegmentTables(SXMelody* melody = nullptr, bool keepsSharedEdits = false);

    // -- The analysis as it was

    /// To be called before a change that undo is to take back, or after it with what was there. What others have
    /// changed since stays: then the notes that undo brings back follow the present analysis.
    void registerAnalysisUndo(SXKeptAnalysis* formerAnalysis = nullptr);
    void _takeAnalysis(SXKeptAnalysis* analysis, int32_t changeNumber);
    /// For a change that no undo takes back.
    void didChangeForGood();
    // For an editor whose changes may be refused: all that it can change is kept, not only the pitch. A new detection
    // is written only once the editor saves it.
    void savePitchValues();
    /// What others have saved meanwhile can't be refused.
    void refreshSavedPitchValues();
    void restorePitchValues();
    void releaseSavedPitchValues();

    // -- Samples

    void getSampleValuesAtTime(double time, float* left, float* right);
    /// The time of a zero crossing close by.
    double snapTimeToZeroCrossing(double time);
    /// Of the first and the second channel, for a walk through the sound file.
    ZKAudioSampleRing* getSampleRing();
    ZKAudioSampleRing* getSecondSampleRing();

    /// Whether a file of floats has still to be searched for samples beyond full scale.
    bool needsClipCheck();
    void checkForClipping();
    bool isClipped() const { return _isClipped; }

    // -- Wave segments that play from this wave

    /// SXWaveSegment.
    ZKList* getWaveSegments() const { return _waveSegments; }
    void addWaveSegment(SXWaveSegment* segment);
    /// When it was the last one, the pool forgets the wave, unless it keeps it.
    void removeWaveSegment(SXWaveSegment* segment);
    /// The one in which an editor changes the analysis: its undo manager records the edits, and it alone takes the
    /// notes again. Null afterwards.
    void setEditedWaveSegment(SXWaveSegment* segment);
    SXWaveSegment* getEditedWaveSegment() const { return _editedWaveSegment; }

    // -- What is stored

    /// Writes what a wave segment stores in place of its source wave; SXSourceWavePool reads it.
    void encodeReference(ZKCoder* coder);
    /// The path that it stores.
    ZKString* getReferencePath();
    /// While a document is written that has a copy of its own. Null afterwards. Where this analysis doesn't lie beside
    /// the copy, the document stores it.
    void setCopyOfDocument(ZKFilePath* copy, bool hasAnalysis);
    /// While a document is written whose notes belong to a sound that lay here before. None afterwards.
    void setSoundOfDocument(SXSoundOfNotes sound) { _soundOfDocument = sound; }
    /// True while the analysis file is missing or older than the analysis.
    bool needsSXDWrite() const { return _needsSXDWrite; }
    /// Where consecutive pitch periods start, in samples.
    ZKData* createPeriodMarksData();
    /// The first note's pitch in Hz; null without notes.
    ZKData* createNotePitchData();
    /// The tempo map and three tracks with the notes: by score, by anchor and by sound. Null when there are none. The
    /// offset is the time in the sound at which the tracks begin.
    ZKList* createMidiTracks(double* timeOffset);
    void addMidiNoteEvents(int32_t offsetQuanta, ZKList* scoreTrack, ZKList* anchorTrack, ZKList* soundTrack);

    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;
    void handleNotification(ZKNotification* notification) override;
    ZKUndoManager* getUndoManager() override;

private:
    friend class SXSourceWavePool;
    friend class SXKeptAnalysis;

    using Table = std::shared_ptr<std::vector<float>>;
    struct StoredTables;

    /// The last change of the analysis, or the first one of those that a document has made in a row.
    struct Change {
        const ZKUndoManager* undoManager = nullptr; ///< only to be compared
        int32_t number = 0;
    };

    /// What a new analysis replaces, beside the objects that it fills.
    auto getAnalysisValues() {
        return std::tie(_pitchTable, _periodTable, _pitchWeightTable, _periodCheckTable, _energyTable, _hasEnergyTable,
                        _isPercussive, _isPolyphonic, _mainPitch, _materialMeasures, _phaseMeasure, _separationStrength,
                        _energyReference, _playAlgorithmParams, _frameRate, _frameCount, _analysisVersion, _lastChange,
                        _needsSXDWrite, _formerSampleCounts, _formerSoundsOfNotes);
    }
    void putBackAnalysis(const SXKeptAnalysis& analysis);
    void takeBackChanges(const SXKeptAnalysis& analysis);
    bool isOnlyTried();
    void letSegmentsFollowPitch();
    void takeAnalysisOf(SXSourceWave* other);
    ZKUndoManager* findPerformingUndoManager();
    void noteChange(const ZKUndoManager* undoManager);
    bool isChangedByOthers(int32_t changeNumber);
    void _keepAnalysis();
    static ZKString* getEndOfUndoNotificationName();
    void letNotesFollowThatComeBack();

    void decodeParametersFromFlags(bool notesHaveTonalMeaning, bool needsChecking);
    bool findSoundFile();
    bool hasSoundTables() const;
    bool isSampleCountAccepted() const;
    void refuseSoundFile(ZKCoder* coder);
    bool fitsSoundFile() const;
    bool areNotesInSound(double tolerance) const;
    bool areTimeHandlesInSound();
    void takeStoredTables();
    void convertOldAnalysis();
    /// Answers the mean pitch of the frames that have one, in Hz; 0 when there is none.
    float computePitchTable();
    float getPeriodAtSample(float position) const;
    bool useSoundFile(ZKFilePath* path);
    bool copySoundFileToPath(ZKFilePath* path);
    bool moveToSoundFile(ZKFilePath* path);
    /// 0 when the analysed one lies at its path, or none.
    uint32_t findOtherSoundChecksum();
    /// That of the sound file where the notes were detected for it, and kept since for another one. 0 otherwise.
    uint32_t findSoundOfKeptNotes() const;
    void takeChecksumsOfSound();
    bool isAsLongAs(ZKSoundFile* soundFile) const;
    bool hasOtherSampleRate(ZKSoundFile* soundFile) const;
    bool isAsLongAtOtherRate(ZKSoundFile* soundFile) const;
    bool fitsNotes(ZKSoundFile* soundFile) const;
    bool isWrittenOver() const;
    bool isBeginningOf(ZKSoundFile* soundFile);
    void takeSampleRateOfSoundFile();
    void countPeriodsAnew(double formerSampleRate);
    void followSampleRate();
    static bool copyFile(ZKFilePath* source, ZKFilePath* destination);
    void defineTempo();
    void defineTempoAlone();
    void defineTempoFromSound();
    ZKSoundFileTimeAndScaleChunk* getTimeAndScaleChunk() const;
    bool isInOtherTempo(SXTimeTrack* songTimeTrack) const;
    void setTempo(double tempo);
    void alignTimeTrack();
    void takePropertiesOfSoundFile();
    void analyse();
    bool storeAnalysis();
    void resolveAutomaticParameters();
    void setTransientsOfPlayAlgorithm(bool isPercussive);
    void adaptFourierSizeToNotes();
    void analyseAsMaterial(int32_t mode);
    void fitToneScale();
    static void assignNotes(ZKList* notes, ZTToneScale* toneScale, ZTToneScale* previousToneScale, float threshold);
    std::vector<float> readSamples(int32_t channel, int64_t start, int32_t count) const;
    std::vector<float> readMonoSamples(const std::function<void(float)>& progress);
    void fillUnrenderedFrames(int32_t lastFrame);
    void takeMaterialFromSegment(SXWaveSegment* segment);
    void measurePeakEnvelope();
    void pitchDidChange(double startTime, double endTime);
    void reanalyseNotes(double startTime, double endTime);
    void _setNotes(ZKList* notes, int32_t changeNumber);
    void _putBackPitch(ZKData* periods, ZKData* pitches, ZKData* pitchWeights, int32_t firstFrame, int32_t frameCount,
                       int32_t changeNumber);
    void fillNoteWithPitch(SXMelodyNote* note, float pitch);
    void trackPitchOfNote(SXMelodyNote* note, float pitch, const SXPeriodTrackingOptions& options);
    void keepPitchThatIsNotFoundAnew(SXMelodyNote* note, const std::vector<float>& periods,
                                     const std::vector<float>& pitches, const std::vector<float>& pitchWeights);
    void computePitchesOfFrames(int32_t firstFrame, int32_t endFrame);
    void smoothTrackedPitch(int32_t firstFrame, int32_t endFrame, double startTime, double endTime);

    // The sound file
    ZKRef<ZKSoundFile> _soundFile;
    ZKRef<ZKFilePath> _soundFilePath;
    ZKRef<ZKFilePath> _copyOfDocument;
    bool _hasCopyAnalysis = false;
    SXSoundOfNotes _soundOfDocument;
    ZKRef<ZKString> _soundFilePosixPath; ///< as references store it
    ZKRef<ZKString> _fileArchiveIdentifier;
    int32_t _sampleCount = 0;
    uint32_t _soundChecksum = 0;                       ///< 0 until somebody asks for it
    SXSoundContent _soundContent;                      ///< not known where earlier versions have analysed it
    uint32_t _refusedSoundChecksum = 0;                ///< of one that lies at the path, and is not to be taken
    uint32_t _silencingSoundChecksum = 0;              ///< of the last one that was told of
    std::vector<uint32_t> _formerSoundChecksums;       ///< documents may know the sound by them
    std::vector<SXSoundIdentity> _formerSoundsOfNotes; ///< those that had the present notes
    std::vector<uint32_t> _formerSampleCounts;         ///< likewise
    double _sampleRate = 0;
    double _duration = 0;
    std::unique_ptr<ZKAudioSampleRing> _channel0Ring;
    std::unique_ptr<ZKAudioSampleRing> _channel1Ring;
    bool _isClipped = false;
    bool _isClipCheckDone = false;

    // The state of the analysis
    bool _isDetected = false;
    bool _isDetecting = false;
    bool _isRendered = false; ///< from the notes of a song, for a sound that it was exported to
    bool _isAnalysisCurrent = true;
    int32_t _analysisVersion = 0;
    bool _shouldWriteSXDFile = true;
    bool _needsSXDWrite = true;
    bool _isWriteFailureTold = false;
    int32_t _saveCount = 0;
    std::optional<platform::FileVersion> _sxdFileVersion; ///< as it was read or written here
    std::optional<platform::FileVersion> _sxdFileLeftToOthers;

    // What was measured in each frame
    double _frameRate = 0;
    int32_t _frameCount = 0;
    Table _periodTable;
    Table _pitchTable;
    Table _pitchWeightTable;
    Table _periodCheckTable;
    Table _energyTable;
    bool _hasEnergyTable = false;
    Table _derivedFrameTable; ///< vibrato
    std::vector<int32_t> _frameMask;
    std::shared_ptr<StoredTables> _storedTables; ///< as the archive has them, until decoding is complete

    // What was found in the whole sound
    ZKListOf<SXRawNoteSeparation> _noteSeparations;
    ZKListOf<SXRawNoteSeparation> _onsets;
    bool _isPercussive = false;
    bool _isPolyphonic = false;
    float _mainPitch = 130.8128f;
    std::array<float, 8> _materialMeasures{};
    float _phaseMeasure = 1;
    float _separationStrength = 0.001f;
    float _energyReference = 0.001f;
    float _formantFollowUp = 0;
    float _formantFollowDown = 0;
    bool _forbidsPitchCorrection = false;

    ZKListOf<SXMelodyNote> _notes;
    ZKRef<ZTToneScale> _toneScale;
    ZKRef<SXTimeTrack> _timeTrack;
    ZKRef<SXDetectSoundfileParameters> _detectSoundfileParameters;
    ZKRef<SXPlayAlgorithmParams> _playAlgorithmParams;

    ZKListOf<SXWaveSegment> _waveSegments;
    bool _wasRemovedFromPool = false; ///< and its sound file closed
    ZKRef<SXWaveSegment> _editedWaveSegment;
    ZKRef<SXKeptAnalysis> _savedAnalysis; ///< while an editor changes it
    Change _lastChange;
    int32_t _changeCount = 0;
};
