#pragma once

#include "ZKAudio/Mixer/ZKReWireSource.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Model/ZKModelObject.h"

#include <functional>
#include <memory>
#include <optional>
#include <vector>

class ZKAudioHeardGain;
class ZKAudioMeter;
class ZKAudioMixer;
class ZKAudioMixerEqualizer;
class ZKAudioMixerInsert;
class ZKAudioMixerMidiInput;
class ZKAudioMixerRecording;
class ZKAudioMixerStrip;
class ZKAudioProcessor;
class ZKMidiQueue;
class ZKSoundFile;
struct ZKAudioMixerSignal;

/// Where the sound of a mixer track comes from.
enum ZKAudioMixerTrackType : int32_t {
    ZKAudioMixerAudioTrack,      ///< its processor or, while it is armed, the device's input
    ZKAudioMixerGroupTrack,      ///< the tracks that are routed to it
    ZKAudioMixerInstrumentTrack, ///< its processor, which plays the notes of the track's MIDI queue
    ZKAudioMixerReWireTrack,     ///< a channel of another application
};

/// One channel of the mixer: what the user sets on it, and what it records.
///
/// A track goes to one place only: to its group track if it has one, else to the main output if it is routed there,
/// else to output channels of its own.
///
/// What the audio thread makes of it stands in ZKAudioMixerStrip.h.
class ZKAudioMixerTrack : public ZKModelObject {
    ZK_OBJECT(ZKAudioMixerTrack, ZKModelObject)
public:
    ZKAudioMixerTrack();

    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;
    bool hasSuperobject() override { return true; }
    ZKModelObject* getSuperobject() override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;

    /// Makes what the audio thread needs for the track. The mixer calls both.
    virtual void startProcessing();
    virtual void stopProcessing();
    bool isProcessing() const { return _signal != nullptr; }

    static ZKModelObjectChangeKind* getTitleChangeKind();
    static ZKModelObjectChangeKind* getGainChangeKind();
    static ZKModelObjectChangeKind* getSoloChangeKind();
    static ZKModelObjectChangeKind* getMuteChangeKind();
    static ZKModelObjectChangeKind* getRecordingChangeKind();
    static ZKModelObjectChangeKind* getInChangeKind();
    static ZKModelObjectChangeKind* getOutChangeKind();
    static ZKModelObjectChangeKind* getAuxGainChangeKind();
    static ZKModelObjectChangeKind* getAuxBypassChangeKind();
    static ZKModelObjectChangeKind* getChannelFormatChangeKind();
    static ZKModelObjectChangeKind* getPanoramaChangeKind();
    static ZKModelObjectChangeKind* getConfigurationChangeKind();
    static ZKModelObjectChangeKind* getInsertsChangeKind();
    static ZKModelObjectChangeKind* getEqualizersChangeKind();

    /// Not retained.
    void _setMixer(ZKAudioMixer* mixer);
    void forgetMixer() { _mixer = nullptr; }
    ZKAudioMixer* getMixer() const { return _mixer; }

    /// A group track refuses what stands for another output: tracks are routed to it by its title.
    void setTitle(ZKString* title);
    ZKString* getTitle() const { return _title; }
    void setIsInvisible(bool isInvisible);
    bool isInvisible() const { return _isInvisible; }

    void setGainFloatValue(float gain);
    float getGainFloatValue() const { return _gain; }
    /// -1 left ... 1 right.
    void setPanFloatValue(float pan);
    float getPanFloatValue() const { return _pan; }

    // -- Source

    void setType(int32_t type);
    int32_t getType() const { return _type; }
    /// Mono or stereo. An instrument that cannot follow is taken out.
    void setChannelFormat(int32_t channelFormat);
    int32_t getChannelFormat() const { return _channelFormat; }
    bool canChangeChannelFormat() const;
    /// What plays in an audio track or an instrument track.
    void setOutProcessor(ZKAudioProcessor* processor);
    ZKAudioProcessor* getOutProcessor() const { return _outProcessor; }
    void disconnectOutProcessor();
    /// True for the processor of a slot, too.
    bool usesProcessor(ZKAudioProcessor* processor) const;
    /// Its instrument, or an effect that is switched on, which has given up; null where all work.
    ZKAudioProcessor* findFailedProcessor() const;
    /// Where an instrument track receives its notes; null for other tracks.
    ZKMidiQueue* getMidiQueue() const;
    /// Makes it a ReWire track.
    void setReWireDevice(ZKString* deviceName, int32_t channel);
    ZKString* getReWireDeviceName() const { return _reWireDeviceName; }
    int32_t getReWireFirstChannel() const { return _reWireFirstChannel; }

    // -- Routing. Channels begin with 0, but with 1 in texts.

    /// Whether the track can have an input of the device.
    bool hasInputChannel() const { return _type != ZKAudioMixerReWireTrack; }
    /// One channel, or a pair.
    void setInChannels(int32_t first, int32_t count);
    int32_t getInFirstChannel() const { return _inFirstChannel; }
    int32_t getInChannelCount() const { return _inChannelCount; }
    void setInChannelStringValue(ZKString* string);
    ZKString* getInChannelStringValue() const;
    /// The user's choice for audio tracks.
    void setDefaultInput(int32_t channel);

    void setIsRoutedToMainOut(bool isRoutedToMainOut);
    bool isRoutedToMainOut() const { return _isRoutedToMainOut; }
    void setOutChannels(int32_t first, int32_t count);
    int32_t getOutFirstChannel() const { return _outFirstChannel; }
    int32_t getOutChannelCount() const { return _outChannelCount; }
    /// Refuses a track that is fed by this one.
    void setOutGroupTrack(ZKAudioMixerTrack* groupTrack);
    ZKAudioMixerTrack* getOutGroupTrack() const { return _outGroupTrack; }
    /// "Main", the title of a group track, or channels.
    void setOutChannelStringValue(ZKString* string);
    ZKString* getOutChannelStringValue() const;
    /// Whether what this track plays comes to the other one, by way of group tracks. It reaches itself.
    bool reaches(const ZKAudioMixerTrack* other) const;
    using IsChosen = std::function<bool(const ZKAudioMixerTrack* track)>;
    /// Whether it is heard where these tracks are written, into one mix or each by itself.
    bool isHeardInExport(const IsChosen& isChosen, bool isMixdown) const;

    // -- Who is heard

    void setIsMuted(bool isMuted);
    bool isMuted() const { return _isMuted; }
    void setIsSolo(bool isSolo);
    bool isSolo() const { return _isSolo; }
    // What the user's buttons do: the members of a group track follow it, and solo reaches the groups above.
    void changeIsMuted(bool isMuted);
    void changeIsSolo(bool isSolo);
    void setIsMutedWithMembers(bool isMuted);
    void setIsSoloWithMembers(bool isSolo);
    void updateSoloFromMemberTracks(bool isSolo);

    /// The application's own mute.
    void setIsApplicationMuted(bool isMuted);
    bool isApplicationMuted() const { return _isApplicationMuted; }
    void setIsSelectedForExport(bool isSelected);
    bool isSelectedForExport() const { return _isSelectedForExport; }
    /// What follows from all of these.
    bool isAudible() const { return _isAudible; }
    void updateIsAudible();

    // -- Sends to the mixer's auxes

    void setAuxGainFloatValueAtIndex(float gain, int32_t index);
    float getAuxGainFloatValueAtIndex(int32_t index) const;
    /// A bypassed send keeps its gain.
    void setIsAuxBypassingAtIndex(bool isBypassing, int32_t index);
    bool isAuxBypassingAtIndex(int32_t index) const { return !isSendingToAuxAtIndex(index); }
    bool isSendingToAuxAtIndex(int32_t index) const { return getAuxSend(index) > 0; }
    // The mixer keeps one for each aux.
    void updateAuxSendCount();
    void insertAuxSendAtIndex(int32_t index);
    void removeAuxSendAtIndex(int32_t index);

    // -- Slots for effects, as many as the mixer says

    /// Null where there is none.
    ZKAudioMixerInsert* getInsertAtIndex(int32_t index) const;
    void _insertInsertAtIndex(ZKAudioMixerInsert* insert, int32_t index);
    void _removeInsert(ZKAudioMixerInsert* insert);
    void addInsertSlot();
    /// The last free one, if there is one.
    void removeInsertSlot();
    void updateInsertSlotCount();
    int32_t getNumberOfInserts() const;
    ZKAudioMixerEqualizer* getEqualizerAtIndex(int32_t index) const;
    void _insertEqualizerAtIndex(ZKAudioMixerEqualizer* equalizer, int32_t index);
    void _removeEqualizer(ZKAudioMixerEqualizer* equalizer);
    void addEqualizerSlot();
    void removeEqualizerSlot();
    void updateEqualizerSlotCount();
    int32_t getNumberOfEqualizers() const;
    /// How many slots of each kind hold a processor.
    int32_t countUsedInserts() const { return countUsedSlots(_inserts); }
    int32_t countUsedEqualizers() const { return countUsedSlots(_equalizers); }
    /// Lets source and effects forget the sound so far.
    void resetEffects();

    // -- Recording

    /// Arms the track.
    void setIsRecording(bool isRecording);
    bool isRecording() const { return _isRecording; }
    /// Starts or ends a recording, as the mixer's mode and the transport tell.
    void updateRecordingState();
    /// Ends it whatever they tell.
    void closeRecordingFile();
    /// Whether it records into a file now.
    bool isCapturing() const { return _recording != nullptr; }
    /// That file, or null.
    ZKSoundFile* getRecordingSoundFile() const;
    /// The greatest level in that file since the last call; 0 where there is none.
    float takeRecordedPeakLevel();
    /// Where the next recording goes. Without it a file is made in the mixer's folder.
    void setRecordingFilePath(ZKFilePath* path) { _recordingFilePath = path; }
    ZKFilePath* getRecordingFilePath() const;
    bool hasRecordedSoundFiles() const;
    /// Whether it records into that file, or has recorded it and nobody has taken it yet.
    bool keepsRecording(ZKFilePath* path) const;
    /// The oldest one, or null. Its information tells under "recordingTime" when it begins.
    ZKSoundFile* takeRecordedSoundFile();

    // -- Levels: of the output or, while the track is armed, of the input

    /// The greatest one since the last call.
    float takePeakLevel();
    void resetPeakLevel();
    // Of the output since the mixer was last run.
    bool didClip() const { return getMaximumPeakLevel() > 1; }
    float getMaximumPeakLevel() const;

    /// The track as the audio thread sees it.
    ZKAudioMixerStrip makeStrip();

private:
    bool canBeGroupTitle(ZKString* title) const;
    std::optional<int32_t> getSourceInputFormat() const;
    void updateMidiInput();

    void goThroughGroup(ZKAudioMixerTrack* groupTrack);
    bool computeIsAudible() const;
    bool isInMixdown(const IsChosen& isChosen) const;
    bool hasChosenMember(const IsChosen& isChosen, bool countsGroups) const;
    template <class Function>
    void forEachMember(Function&& function);

    float getAuxSend(int32_t index) const;
    void setAuxSend(float value, int32_t index);

    template <class Slot>
    void updateSlotCount(ZKList* slots, int32_t count);
    void insertSlot(ZKList* slots, ZKAudioMixerInsert* slot, int32_t index);
    void removeSlot(ZKList* slots, ZKAudioMixerInsert* slot);
    static ZKAudioMixerInsert* findSlotToRemove(ZKList* slots);
    static int32_t countUsedSlots(ZKList* slots);
    void checkSlots() const;

    /// Groups and instruments may be armed, too, but have no input.
    bool recordsInput() const { return _isRecording && _type == ZKAudioMixerAudioTrack; }
    int32_t getWantedRecordingMode() const;
    void openRecordingFile(int32_t mode);
    void keepRecordedFile(const ZKAudioMixerRecording& recording);
    ZKFilePath* findFreeRecordingFilePath() const;

    void addSource(ZKAudioMixerStrip& strip);
    void addReWireSource(ZKAudioMixerStrip& strip);
    void addRoutes(ZKAudioMixerStrip& strip);

    // The order is that of the archive, as far as it goes.
    int32_t _inFirstChannel = 0;
    int32_t _outFirstChannel = 0;
    int32_t _outChannelCount = 2;
    bool _archivedFlags[2] = {};
    ZKListOf<ZKAudioMixerInsert> _inserts;
    /// A float for each aux: positive where the track sends, negative where the send is bypassed.
    ZKRef<ZKStorage> _auxSends;
    float _pan = 0;
    float _archivedValue = 0;
    float _gain = 1;
    bool _isInvisible = false;
    ZKAudioMixer* _mixer = nullptr;
    bool _isMuted = false;
    int32_t _channelFormat = ZKAudioMono;
    ZKRef<ZKString> _title;
    int32_t _type = ZKAudioMixerAudioTrack;
    ZKListOf<ZKAudioMixerEqualizer> _equalizers;
    ZKRef<ZKAudioMixerTrack> _outGroupTrack;
    ZKRef<ZKString> _reWireDeviceName;
    int32_t _inChannelCount = 1;
    int32_t _reWireFirstChannel = 0;
    bool _isRoutedToMainOut = true;
    ZKRef<ZKAudioProcessor> _outProcessor;

    bool _isSolo = false;
    bool _isRecording = false;
    bool _isApplicationMuted = false;
    bool _isSelectedForExport = false;
    bool _isAudible = true;
    ZKInterfaceRef<ZKReWireSource> _reWireSource;
    std::shared_ptr<ZKAudioMixerMidiInput> _midiInput; ///< of an instrument track

    ZKRef<ZKFilePath> _recordingFilePath;
    std::shared_ptr<ZKAudioMixerRecording> _recording;
    int32_t _currentRecordingMode = 0;
    ZKListOf<ZKSoundFile> _recordedFiles;

    // Shared with the audio thread.
    std::shared_ptr<ZKAudioMeter> _meter;
    std::shared_ptr<ZKAudioMixerSignal> _signal; ///< null while the mixer stands still
    std::shared_ptr<std::vector<ZKAudioHeardGain>> _heardSends;
    int32_t _resetCount = 0;
};
