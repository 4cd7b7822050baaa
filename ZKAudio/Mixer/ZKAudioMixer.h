#pragma once

#include "ZKAudio/Mixer/ZKAudioMixerDelegate.h"
#include "ZKAudio/Mixer/ZKAudioRunningProcessor.h"
#include "ZKAudio/Processing/ZKAudioProcessor.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/System/ZKTimerService.h"

class ZKAudioDevice;
class ZKAudioFilePlayer;
class ZKAudioHeardGain;
class ZKAudioMeter;
class ZKAudioMixerAux;
class ZKAudioMixerPicture;
class ZKAudioMixerRecording;
class ZKAudioMixerTrack;
class ZKSoundFile;
template <class Object>
class ZKNotificationTable;

/// Mixes tracks and the effects that they share into output channels, plays sound files beside them, and records.
///
/// A mixer with a device is the source of that device. One without is rendered by whoever owns it:
///
///     mixer->setRecordsOnlyWhilePlaying(false);
///     mixer->setOutputChannelFormat(ZKAudioStereo);
///     mixer->attachToDevice();
///     mixer->run();
///     mixer->process(in, out, frames);            // audio thread
///
/// While it runs, each edit makes a new picture of the mixer for the audio thread (see ZKAudioMixerPicture.h).
class ZKAudioMixer : public ZKAudioProcessor {
    ZK_OBJECT(ZKAudioMixer, ZKAudioProcessor)
public:
    /// What is recorded into files while the transport plays.
    enum RecordingMode : int32_t {
        NoRecording,
        MixdownRecording, ///< the main output, into one file
        TrackRecording,   ///< each track that is selected for export
        PunchRecording,   ///< the device input of each armed track
    };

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

    static ZKModelObjectChangeKind* getAudioDeviceChangeKind();
    static ZKModelObjectChangeKind* getInputChannelCountChangeKind();
    static ZKModelObjectChangeKind* getOutputChannelCountChangeKind();
    static ZKModelObjectChangeKind* getGainChangeKind();
    static ZKModelObjectChangeKind* getTracksChangeKind();
    static ZKModelObjectChangeKind* getAuxsChangeKind();
    static ZKModelObjectChangeKind* getInsertsChangeKind();
    static ZKModelObjectChangeKind* getEqualizersChangeKind();
    static ZKModelObjectChangeKind* getRecordingModeChangeKind();
    static ZKModelObjectChangeKind* getMainOutChangeKind();

    /// Posted with the track as sender when it falls silent, and before it sounds again, while the device runs.
    static ZKString* getDidPauseProcessingNotificationName();
    static ZKString* getWillResumeProcessingNotificationName();

    // -- Tracks. Operations that begin with an underscore are the steps of undo.

    void _addTrack(ZKAudioMixerTrack* track);
    void _insertTrackAtIndex(ZKAudioMixerTrack* track, int32_t index);
    void _removeTrack(ZKAudioMixerTrack* track);
    void _setTrackOrder(ZKList* tracks);
    /// The given tracks come first, then the others in their present order.
    void setTrackOrder(ZKList* tracks) { _setTrackOrder(tracks); }

    ZKList* getTracks() const { return _tracks; }
    int32_t getNumberOfTracks() const;
    ZKAudioMixerTrack* getTrackAtIndex(int32_t index) const;
    ZKList* getVisibleTracks() const { return _visibleTracks; }
    int32_t getNumberOfVisibleTracks() const;
    ZKAudioMixerTrack* getVisibleTrackAtIndex(int32_t index) const;
    void updateVisibleTracks();

    // New lists, in the order of the tracks.
    ZKList* getGroupTracks() const;
    int32_t getNumberOfGroupTracks() const;
    ZKList* getInstrumentTracks() const;
    int32_t getNumberOfInstrumentTracks() const;
    ZKList* getMemberTracksOfGroupTrack(ZKAudioMixerTrack* groupTrack) const;
    /// The first one of that title, or null.
    ZKAudioMixerTrack* getGroupTrackWithTitle(ZKString* title) const;
    /// In a track or an aux.
    bool usesProcessor(ZKAudioProcessor* processor) const;

    bool hasSoloTrack() const;
    void updateAudibilityOfTracks();
    void clearSolo();
    /// A track that sounds whatever is muted, since the user works at one of its effects; or null.
    void setPermanentlyProcessedTrack(ZKAudioMixerTrack* track);
    ZKAudioMixerTrack* getPermanentlyProcessedTrack() const { return _permanentlyProcessedTrack; }

    // -- Auxes, and the slots that all tracks have

    void _addAux(ZKAudioMixerAux* aux);
    void _insertAuxAtIndex(ZKAudioMixerAux* aux, int32_t index);
    void _removeAux(ZKAudioMixerAux* aux);
    int32_t getNumberOfAuxs() const;
    ZKAudioMixerAux* getAuxAtIndex(int32_t index) const;
    /// -1 for one of another mixer.
    int32_t getIndexOfAux(ZKAudioMixerAux* aux) const;

    void addInsertSlot();
    void removeInsertSlot();
    int32_t getNumberOfInserts() const { return _numberOfInserts; }
    void _setNumberofInserts(int32_t number);
    void addEqualizerSlot();
    void removeEqualizerSlot();
    int32_t getNumberOfEqualizers() const { return _numberOfEqualizers; }
    void _setNumberOfEqualizers(int32_t number);
    /// After an edit of the user: keeps one aux and one slot of each kind free.
    void updateFreeSlots();

    // -- Outputs

    int32_t getNumberOfOutputChannels() const;
    float getGainForOutputChannelAtIndex(int32_t index) const;
    void setGainForOutputChannelAtIndex(float gain, int32_t index) { _setGainForOutputChannelAtIndex(gain, index); }
    void _setGainForOutputChannelAtIndex(float gain, int32_t index);
    /// Of the main output: the mean of its two channels.
    float getMasterGainFloatValue() const;
    void setMasterGainFloatValue(float gain);
    /// Leaves the balance of the two as it is.
    void multiplyMasterGain(float factor);
    /// That of channels which come to be.
    float getDefaultOutputGain() const { return _defaultOutputGain; }

    /// The pair of channels to which tracks go that are routed to "Main".
    void setMainOutChannel(int32_t firstIndex, int32_t channelCount);
    int32_t getMainOutChannel() const;
    int32_t getMainOutChannelCount() const { return mainOutChannelCount; }
    bool isMainOutChannel(int32_t channel) const;
    ZKString* getMainOutChannelStringValue() const;
    /// Takes a pair such as "3-4".
    void setMainOutChannelStringValue(ZKString* string);

    // What users choose from: "1", "1-2", "Main" and the titles of the group tracks.
    ZKList* getInChannelStringValues() const;
    ZKList* getOutChannelPairStringValues() const;
    ZKList* getOutChannelStringValues() const;

    // Channels as users count them: "3" for one, "3-4" for a pair.
    static ZKString* getStringValueOfChannels(int32_t first, int32_t count);
    static int32_t getFirstChannelOfStringValue(ZKString* string);
    static int32_t getChannelCountOfStringValue(ZKString* string);

    // -- Levels

    /// The greatest level since the last call.
    float takePeakLevelOfOutputChannel(int32_t channel);
    /// Those of the tracks, too.
    void resetPeakLevels();
    // Since the mixer was last run.
    bool didClip() const;
    bool didAnyTrackClip() const;
    float getMaximumPeakLevel() const;

    // -- Device and file player

    void setDevice(ZKAudioDevice* device);
    ZKAudioDevice* getDevice() const { return _device; }
    bool isDeviceRunning() const;
    /// Also without a device: takes over how many output channels there are.
    void attachToDevice();
    /// It plays into the main output.
    void setFilePlayer(ZKAudioFilePlayer* filePlayer);
    ZKAudioFilePlayer* getFilePlayer() const { return _filePlayer; }

    // -- Recording

    void setRecordingMode(int32_t mode);
    int32_t getRecordingMode() const { return _recordingMode; }
    void startRecording();
    void stopRecording();
    /// Why the last file could not be made that was to hold what goes out. Null forgets it.
    void setRecordingFailure(ZKString* reason) { _recordingFailure = reason; }
    ZKString* getRecordingFailure() const { return _recordingFailure; }
    /// The mixdown while it is written, or null.
    ZKSoundFile* getRecordingSoundFile() const;
    void setRecordingFilePath(ZKFilePath* path) { _recordingFilePath = path; }
    ZKFilePath* getRecordingFilePath() const { return _recordingFilePath; }
    /// Where tracks make their files.
    void setRecordingDirectory(ZKFilePath* directory) { _recordingDirectory = directory; }
    ZKFilePath* getRecordingDirectory() const { return _recordingDirectory; }
    /// The user's, unless one is set.
    void setRecordingFileFormat(int32_t fileFormat) { _recordingFileFormat = fileFormat; }
    int32_t getRecordingFileFormat() const;
    void setRecordingSampleFormat(int32_t sampleFormat) { _recordingSampleFormat = sampleFormat; }
    int32_t getRecordingSampleFormat() const;
    static int32_t getDefaultSoundFileFormat();
    static int32_t getDefaultSoundFileSampleFormat();
    /// 1 splits stereo into two files.
    void setRecordingFileMode(int32_t mode) { _recordingFileMode = mode; }
    int32_t getRecordingFileMode() const { return _recordingFileMode; }
    /// -1 for no limit.
    void setRecordingFrameLimit(int32_t frames);

    void setRecordsOnlyWhilePlaying(bool recordsOnlyWhilePlaying);
    /// Whether tracks may record, and sources play, at this moment.
    bool canRecord() const;
    /// Whether armed tracks let their input be heard.
    void setIsPlayingThrough(bool isPlayingThrough);
    bool isPlayingThrough() const { return _isPlayingThrough; }

    /// Outside of the punch range armed tracks play what they hold. The song time must be valid.
    void setPunchInTimeStamp(ZKAudioTimeStamp* timeStamp);
    void setPunchOutTimeStamp(ZKAudioTimeStamp* timeStamp);
    ZKAudioTimeStamp* getPunchInTimeStamp() const { return _punchInTimeStamp; }
    ZKAudioTimeStamp* getPunchOutTimeStamp() const { return _punchOutTimeStamp; }
    /// With only one end the other one is open.
    bool hasPunchRange() const;

    /// Retained.
    void setDelegate(ZKAudioMixerDelegate* delegate) { _delegate = delegate; }
    ZKAudioMixerDelegate* getDelegate() const { return _delegate; }

    /// All effects forget what they have heard, and so do the sources.
    void resetEffects();

    // -- As a processor

    void prepare() override;
    void unprepare() override;
    void process(float** in, float** out, int32_t frames) override;
    bool canProcessInPlace() override { return true; }
    bool acceptsDeviceInput() override { return true; }
    void receiveDeviceInput(float** buffers, int32_t frames, double sampleRate, int32_t channelFormat,
                            ZKAudioProcessor* device) override;
    void receiveRecordingInput(float** buffers, int32_t frames, int32_t inputIndex, int32_t reserved,
                               ZKAudioTimeStamp* timeStamp) override;
    bool encodesDestinationLink() override { return false; }
    bool encodesSourceLink() override { return false; }
    void audioDeviceDidChange(ZKAudioProcessor* device, ZKModelObjectChangeKind* kind) override;

    // -- The audio thread's picture

    using Picture = ZKPublished<std::shared_ptr<const ZKAudioMixerPicture>>;
    /// For devices that send tracks one by one. Null while the mixer stands still.
    Picture::Reader readPicture() const noexcept { return _picture.read(); }

    /// Makes one change of several for the audio thread: it sees nothing of them until the last of these ends. The
    /// mixer may be null.
    class Edit {
    public:
        explicit Edit(ZKAudioMixer* mixer);
        ~Edit();
        Edit(const Edit&) = delete;
        Edit& operator=(const Edit&) = delete;

    private:
        ZKRef<ZKAudioMixer> _mixer;
    };
    /// Changes an object of the mixer, which may be null, and then tells the object's observers.
    template <class Change>
    static void edit(ZKAudioMixer* mixer, ZKModelObject* object, ZKModelObjectChangeKind* kind, Change&& change) {
        {
            const Edit edit(mixer);
            change();
        }
        object->didChangeWithKind(kind);
    }

    /// For a picture that is being made: the processor, which runs with the mixer's buffers as long as the answer is
    /// held. Null if it has to wait; then another picture follows by itself.
    ZKAudioRunningProcessor runProcessor(ZKAudioProcessor* processor, int32_t inputChannelFormat,
                                         int32_t outputChannelFormat);

    /// Null where there is none, or something else.
    static ZKNumber* getNumberPreference(ZKString* key);

private:
    using OutputMeters = std::vector<ZKAudioMeter>;
    static constexpr int32_t mainOutChannelCount = 2;

    template <class Test>
    ZKList* findTracks(Test&& test) const;
    void tracksDidChange(ZKAudioMixerTrack* track);
    void updateFreeAuxes();
    void replaceOutputGain(float gain, int32_t index);

    static const ZKNotificationTable<ZKAudioMixer>& getNotifications();
    void processorEditorDidBecomeKey(ZKNotification* notification);
    void preferencesDidChange(ZKNotification* notification);
    void preferenceDidChange(ZKString* key);

    void detachFromDevice();
    void defaultDeviceDidChange();
    void disconnectOutProcessors();
    void updateOutputChannels();
    void rememberMainOut(int32_t firstChannel);
    void updateChannelStringValues();

    void updateRecordingOfTracks();
    void transportDidStop();
    void finishRecordings();
    void updateMixdown();
    void openMixdown();
    void closeMixdown();

    void publishPicture();
    void tidyUpPictures();
    std::shared_ptr<const ZKAudioMixerPicture> makePicture();
    void addTracks(ZKAudioMixerPicture& picture);

    int32_t _numberOfInserts = 0;
    int32_t _numberOfEqualizers = 0;
    ZKListOf<ZKAudioMixerTrack> _tracks;
    ZKRef<ZKList> _visibleTracks;
    ZKListOf<ZKAudioMixerAux> _auxs;
    ZKRef<ZKAudioMixerTrack> _permanentlyProcessedTrack;

    int32_t _outputCount = 0;
    ZKRef<ZKStorage> _outputGains; ///< a float for each channel, also for those that the present device lacks
    std::shared_ptr<OutputMeters> _outputMeters;
    std::shared_ptr<std::vector<ZKAudioHeardGain>> _heardOutputGains;
    float _defaultOutputGain = 1;
    int32_t _mainOutFirstChannel = 0; ///< as it was chosen, whether the present device has it or not
    ZKRef<ZKList> _inputNames;
    ZKRef<ZKList> _outputPairNames;
    ZKRef<ZKList> _outputNames;

    ZKRef<ZKAudioDevice> _device;
    ZKRef<ZKAudioFilePlayer> _filePlayer;

    int32_t _recordingMode = NoRecording;
    std::shared_ptr<ZKAudioMixerRecording> _mixdown;
    std::shared_ptr<int64_t> _recordedFrames; ///< counted by the audio thread; null while the recording does not run
    int32_t _recordingFrameLimit = -1;
    int32_t _recordingFileFormat = 0;
    int32_t _recordingSampleFormat = ZKAudioNoSampleFormat;
    int32_t _recordingFileMode = 0;
    ZKRef<ZKFilePath> _recordingFilePath;
    ZKRef<ZKString> _recordingFailure;
    ZKRef<ZKFilePath> _recordingDirectory;
    bool _recordsOnlyWhilePlaying = true;
    bool _isPlayingThrough = true;
    ZKRef<ZKAudioTimeStamp> _punchInTimeStamp;
    ZKRef<ZKAudioTimeStamp> _punchOutTimeStamp;
    ZKInterfaceRef<ZKAudioMixerDelegate> _delegate;

    Picture _picture;
    bool _isPrepared = false;
    int32_t _editDepth = 0;
    bool _isProcessorWaiting = false;
    ZKRepeatingCall _pictureTimer;
};
