#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Model/ZKModelObject.h"

#include <memory>
#include <optional>
#include <utility>
#include <vector>

class SXMelody;
class SXTimeTrack;
class SXTrack;
class ZKAudioFilePlayer;
class ZKAudioMixer;
class ZKAudioMixerTrack;
class ZKAudioTimeStamp;
class ZTToneScale;
struct SXPlayParameters;
template <class Object>
class ZKNotificationTable;

/// Where new tracks go.
enum SXTrackPosition : int32_t {
    SXAtBeginning,
    SXBeforeReferenceTrack,
    SXAfterReferenceTrack,
    SXAtEnd,
};

/// A phrase: tracks that share one bar and tempo map, one tone scale and the values with which all of them are played.
/// It is the top of its tree of model objects, and has the undo manager.
///
/// Times are in seconds of the phrase, quanta are musical positions. A snap argument is a grid in quanta,
/// SXSnapToBars or SXDoNotSnap.
///
/// New lists are autoreleased.
class SXArrangement : public ZKModelObject {
    ZK_OBJECT(SXArrangement, ZKModelObject)
public:
    SXArrangement();

    /// Null for a file that holds no phrase.
    static SXArrangement* createWithContentsOfFile(ZKFilePath* path);

    static ZKModelObjectChangeKind* tracksDidChangeKind();
    static ZKModelObjectChangeKind* trackOrderDidChangeKind();
    static ZKModelObjectChangeKind* currentPositionDidChangeKind();
    static ZKModelObjectChangeKind* arrTempoDidChangeKind();
    static ZKModelObjectChangeKind* arrPitchDidChangeKind();
    static ZKModelObjectChangeKind* arrFormantDidChangeKind();
    static ZKModelObjectChangeKind* playRangeDidChangeKind();
    static ZKModelObjectChangeKind* loopStateDidChangeKind();

    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;
    void handleNotification(ZKNotification* notification) override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;
    bool hasSubobjects() override { return true; }
    ZKList* getSubobjects() override;

    /// Without one nothing in the phrase can be undone.
    void createUndoManager();
    /// With all that could be undone.
    void removeUndoManager() { _undoManager = nullptr; }
    ZKUndoManager* getUndoManager() override { return _undoManager; }
    /// Takes the phrase out of playback, before it is let go.
    void releaseResources();
    /// Posts "ArrangementDidChangeNotification" with that object.
    void postDidChange(ZKObject* object);

    // -- Where phrases come from: sound files are found again beside a document that was moved

    /// Of the archive that is being read or written, in posix form.
    static void setCurrentArchivePath(ZKString* path);
    static ZKString* getCurrentArchivePath();

    // -- Members

    SXTimeTrack* getTimeTrack() const { return _timeTrack; }
    ZTToneScale* getToneScale() const { return _toneScale; }
    /// Whether notes may follow its last change. Undo and redo bring their pitches back, too, and those of a sound are
    /// in its scale.
    bool toneScaleMovesNotes() const { return _toneScaleMovesNotes; }
    /// An arrangement without a key takes the one of its first sound.
    void adoptToneScale(ZTToneScale* detectedToneScale);
    /// What other parts keep with the phrase, under keys of their own.
    ZKDictionary* getUserInfo() const { return _userInfo; }
    /// One of the tracks, or null: others follow its timing when they are quantized.
    void setCurrentTrack(SXTrack* track) { _currentTrack = track; }
    SXTrack* getCurrentTrack() const { return _currentTrack; }
    void setToneScaleChangesWillChangeAllNotes(bool changeAll);
    bool toneScaleChangesWillChangeAllNotes() const { return _toneScaleChangesWillChangeAllNotes; }
    /// After a change of the tone scale. False where the notes stay, as they do for another tuning.
    bool bringNotesIntoKey(bool keepsChromaticNotes);
    /// A note editor has a tone scale of its own, which no file keeps. Undo of a step that has moved notes into its key
    /// gives it the former one back.
    void registerKeyOfEditorUndo(ZTToneScale* toneScale, ZTToneScale* former, ZTToneScale* key);
    void _exchangeKeyOfEditor(ZTToneScale* toneScale, ZTToneScale* key, ZTToneScale* other);

    // -- Tracks

    ZKList* getTracks() const { return _tracks; }
    void _addTrack(SXTrack* track);
    void _insertTrackAtIndex(SXTrack* track, int32_t index);
    void _resortTrackToIndex(SXTrack* track, int32_t index);
    void _resortTrackToIndexAndNotify(SXTrack* track, int32_t index);
    void _removeTrack(SXTrack* track);
    void _setTracks(ZKList* tracks);

    /// Null where there is none.
    SXTrack* getTrackAtIndex(int32_t index) const;
    SXTrack* getTrackForMixerTrack(ZKAudioMixerTrack* mixerTrack) const;
    SXTrack* getFirstEmptyTrack() const;
    int32_t getNumberOfTracksWithNotes() const;
    bool isEmpty() const;
    /// Whether all notes are as they were detected. False without notes.
    bool isUnedited() const;
    ZKList* getMelodies() const;
    ZKList* getMelodiesWithNotes() const;
    // Each object once.
    ZKList* getWaveSegmentsOfMelodiesWithNotes() const;
    ZKList* getSourceWaves() const;
    ZKList* getSoundFiles() const;
    ZKList* getSoundFilePaths() const;
    void removeWaveSegmentsWithoutSource();

    SXTrack* addNewTrack();
    /// At most 16, which the user is told.
    void insertTracks(int32_t count, int32_t position, SXTrack* referenceTrack);
    /// The only track stays.
    void removeTrack(SXTrack* track);
    void insertTrackAfterLastUsedTrack(SXTrack* track);
    void moveTrackToIndex(SXTrack* track, int32_t index);

    // -- Mixer and playback

    void setupAudioMixer();
    /// Made at the first call.
    ZKAudioMixer* getAudioMixer();
    bool hasAudioMixer() const { return _audioMixer.get() != nullptr; }
    /// The click first, then the tracks in their order.
    void updateMixerTrackOrder();
    /// The application mutes all others; null lets all be heard.
    void setAudibleTracks(ZKList* tracks);
    /// Lets what sounds soon be in memory, and as it was edited last; null stops all.
    void syncPlaySegments(ZKAudioTimeStamp* timeStamp);
    void resetProcessors();
    void setClickActive(bool isActive);
    void updateMidiSenders();
    /// Lets them send what was edited just now, too.
    void finishMidiRefresh();
    void removeMidiSenders();

    /// Twenty numbers for developers who try something out, each 1 at first. They are not stored.
    void setTestValue(int32_t index, float value);
    /// 0 for any other index.
    float getTestValue(int32_t index) const;

    bool hasRecordedFiles() const;
    ZKList* getTracksWithRecordedFiles() const;
    void insertRecordedFiles(int32_t gridQuanta, bool determinesTempo);

    // -- Values for all tracks. They move while the phrase sounds: the audio thread reads the same block.

    const std::shared_ptr<SXPlayParameters>& getPlayParameters() const { return _playParameters; }
    /// Seconds of the phrase in one second.
    void _setArrPlayTempo(double playTempo);
    double getArrPlayTempo() const;
    /// Seconds that a change of pitch takes.
    void _setArrPortamentoTime(float seconds);
    float getArrPortamentoTime() const;
    /// Factors of frequency.
    void _setArrPitch(float pitch);
    float getArrPitch() const;
    void _setArrFormant(float formant);
    float getArrFormant() const;
    bool isTempoChanged() const;
    bool isPitchChanged() const;
    bool isFormantChanged() const;

    /// The melodies follow.
    void setPlayTempo(double playTempo);
    void updateTempoAdaptedMelodies();
    void applyGlobalOffsetsToMelodies();
    /// Writes play tempo, pitch and formant into the notes and the tempo map, in the play range or everywhere, and sets
    /// them to 1.
    void applyGlobalChangesToNotes(bool inPlayRangeOnly);
    /// With a change of the tempo map. Undoable: the play range keeps its bars then, too, or its seconds, whatever it
    /// would do by now.
    void _keepPlayRange(bool keepsBars);
    /// With a change of the tempo map that leaves the song at its place in the bars. Undoable: so does taking it back.
    void _keepPlaceInBars();
    /// Whether the step that was undone or made again leaves it there. It tells so once.
    bool takeKeepsPlaceInBars() { return std::exchange(_keepsPlaceInBars, false); }

    // -- Position, play range and loop

    void _setArrCurrentPos(double time);
    double getArrCurrentPos() const { return _arrCurrentPos; }
    void _setArrPlayRangeStartPos(double time);
    double getArrPlayRangeStartPos() const { return _arrPlayRangeStartPos; }
    void _setArrPlayRangeEndPos(double time);
    double getArrPlayRangeEndPos() const { return _arrPlayRangeEndPos; }
    void _setArrPlayRangeStartQuanta(int32_t quanta);
    int32_t getArrPlayRangeStartQuanta() const { return _arrPlayRangeStartQuanta; }
    void _setArrPlayRangeEndQuanta(int32_t quanta);
    int32_t getArrPlayRangeEndQuanta() const { return _arrPlayRangeEndQuanta; }
    void _setArrLoopMode(bool loops);
    bool getArrLoopMode() const { return _arrLoopMode; }
    void setLoopMode(bool loops);

    static constexpr int32_t SXDoNotSnap = 0;
    static constexpr int32_t SXSnapToBars = -1;

    /// Whether the play range keeps its bars when the tempo map changes, and not its seconds.
    void setPlayRangeIsMusical(bool isMusical) { _playRangeIsMusical = isMusical; }
    bool playRangeIsMusical() const { return _playRangeIsMusical; }
    /// It was put around the first sound of the song. That ends when somebody sets another one.
    void setPlayRangeIsAroundSound() { _playRangeIsAroundSound = true; }
    bool playRangeIsAroundSound() const { return _playRangeIsAroundSound && !isEmpty(); }
    void setPlayRangeStartTime(double time);
    void setPlayRangeEndTime(double time);
    void setPlayRange(int32_t snap, double startTime, double endTime, bool notifies);
    void setPlayRangeUnsnapped(double startTime, double endTime, bool notifies);
    void snapPlayRangeStart(int32_t snap);
    void snapPlayRangeEnd(int32_t snap);
    void snapPlayRange(int32_t snap);
    /// By its length; later for a positive direction, else earlier.
    void shiftPlayRange(int32_t direction);
    void setPlayRangeToNotes();

    double getFirstNoteStartTime() const;
    double getLastNoteEndTime() const;

    // -- Sound range

    void _setSoundStartTime(double time);
    double getSoundStartTime() const { return _soundStartTime; }
    void _setSoundEndTime(double time);
    double getSoundEndTime() const { return _soundEndTime; }
    void setSoundRange(double startTime, double endTime);
    void setSoundStartTime(double time);
    void setSoundEndTime(double time);
    void snapSoundStart(int32_t snap);
    void snapSoundEnd(int32_t snap);
    void setSoundRangeLocked(bool isLocked) { _soundRangeLocked = isLocked; }
    void growSoundRangeToNotes();
    /// After notes were moved: widens the range, or tells that it is locked.
    void checkSoundRange();

    // -- Tempo map

    /// After every change of the map; kind 1 while the user still drags.
    void postTimeScaleChange(int32_t kind);
    /// Around a live edit that the user may give up.
    void saveTimeScale();
    void restoreTimeScale();
    void writeTimeScaleToSourceWaves();
    void adoptSourceWaveTimeScale(SXMelody* melody, bool aligns);
    enum RebuildMode : int32_t {
        FindScorePositions, ///< notes keep their times
        MoveNotes,          ///< notes keep their musical positions
    };
    /// See SXTimeTrack::makeBarPositionsFromTimingEvents. Where the map stays, so do the notes.
    bool rebuildTimeScaleFromTimingEvents(ZKList* events, int32_t source, double averageTolerance,
                                          double spreadTolerance, int32_t mode);
    void takeScaleFromToneScale(ZTToneScale* toneScale);

    // -- MIDI files

    /// SXMidiEvents, or null when the melody gives none.
    ZKList* createTrackMidiEvents(SXTrack* track, int32_t startQuanta, int32_t endQuanta, int32_t offsetQuanta,
                                  bool isQuantized, int32_t channel) const;
    /// The path is that of the file, or of a folder for one file a track. False when one was not written to its end.
    bool exportMidiFiles(ZKList* mixerTracks, bool inOneFile, bool isQuantized, ZKFilePath* path, double startTime,
                         double endTime);

    // -- Notes that go from track to track

    /// Takes what is selected in the melody of the notes. Answers the new notes, or null.
    ZKList* moveNotesToNeighbourTrack(ZKList* notes, bool cuts, int32_t direction, bool sameSourceOnly, bool varies);
    SXMelody* copyMelodyToNewTrack(SXMelody* melody);
    /// Pitches and formants in cents, the time in seconds.
    void doubleTracks(float detune, float formantShift, float speedAmount, int32_t octaveIndex,
                      float octaveFormantShift, double timeOffset);

private:
    static const ZKNotificationTable<SXArrangement>& getNotifications();
    void toneScaleDidTell(ZKNotification* notification);
    template <auto Setter, class Member, class Value>
    void change(Member& member, Value value, ZKModelObjectChangeKind* kind);
    template <auto Setter>
    void changeSoundRange(double& member, double time);
    void post(const char* notificationName);
    void adoptTimeTrack();
    void forgetCurrentTrack();
    void forgetRemovedInstrumentTracks();

    template <class Test>
    SXTrack* findTrack(Test&& test) const;
    SXTrack* getTrackOfMelody(SXMelody* melody) const;
    SXTrack* insertNewTrackAtIndex(int32_t index, const char* nameFormat, int32_t number);
    ZKList* getMixerTracks() const;
    static ZKRef<ZKAudioFilePlayer> newFilePlayer();
    bool adoptDecodedTracks();

    double snapTime(double time, int32_t snap) const;
    void changePlayRange(double startTime, double endTime);

    static ZKFilePath* findFreeFilePath(ZKFilePath* folder, const SXTrack* track);
    SXTrack* findNeighbourTrack(SXTrack* source, ZKList* notes, int32_t direction, bool sameSourceOnly);

    double _soundStartTime = 0;
    double _soundEndTime = 0;
    ZKListOf<SXTrack> _tracks;
    ZKRef<ZTToneScale> _toneScale;
    ZKRef<ZTToneScale> _keyOfNotes; ///< that the notes were in when they last followed the tone scale, or began to
    ZKRef<SXTimeTrack> _timeTrack;
    ZKRef<ZKAudioMixer> _audioMixer;
    ZKRef<ZKDictionary> _userInfo;
    SXTrack* _currentTrack = nullptr; ///< one of the tracks
    double _arrCurrentPos = 0;
    double _arrPlayRangeStartPos = 0;
    double _arrPlayRangeEndPos = 0;
    bool _arrLoopMode = true;
    ZKRef<ZKUndoManager> _undoManager;
    int32_t _arrPlayRangeStartQuanta = 0;
    int32_t _arrPlayRangeEndQuanta = 0;
    std::shared_ptr<SXPlayParameters> _playParameters;
    bool _isUndoing = false;
    bool _timeTrackChangedDuringUndo = false;
    std::shared_ptr<void> _mixerEditOfUndo; ///< what the audio thread sees of a step changes at once
    bool _toneScaleMovesNotes = true;
    bool _playRangeIsMusical = true;
    bool _playRangeIsAroundSound = false;
    std::optional<bool> _playRangeKeptBars; ///< in the step that is being undone
    bool _keepsPlaceInBars = false;
    bool _soundRangeLocked = false;
    bool _toneScaleChangesWillChangeAllNotes = false;
    std::vector<float> _testValues = std::vector<float>(20, 1.0F);
};
