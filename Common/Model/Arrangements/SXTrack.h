#pragma once

#include "Common/Model/Melody/SXMelodyTrack.h"
#include "ZKFoundation/Model/ZKModelObject.h"

#include <optional>

class SXArrangement;
class SXMelodyMidiSender;
class SXSonopticProcessor;
class SXTakeTimes;
class ZKAudioTimeStamp;
class ZKSoundFile;

/// One lane of an arrangement: a melody, the processor that makes its sound, and the mixer track through which it goes.
class SXTrack : public ZKModelObject, public SXMelodyTrack {
    ZK_OBJECT(SXTrack, ZKModelObject)
public:
    static ZKModelObjectChangeKind* melodyWasExchangedKind();
    static ZKModelObjectChangeKind* mixerTrackWasExchangedKind();
    static ZKModelObjectChangeKind* playChainDidChangeKind();

    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void finishDecodingWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override;
    bool hasSuperobject() override { return true; }
    bool hasSubobjects() override { return true; }
    ZKModelObject* getSuperobject() override;
    ZKList* getSubobjects() override;
    /// Takes the track out of playback, before it is let go.
    void releaseResources();

    /// Not retained. The arrangement sets it, without undo.
    void _setArrangement(SXArrangement* arrangement);
    SXArrangement* getArrangement() const { return _arrangement; }
    /// 0 without an arrangement.
    int32_t getIndex() const;
    /// That of the melody, or "Track 1".
    ZKString* getName() const;
    void setName(ZKString* name);
    /// "Track 1", by its index.
    ZKString* getNumberedName() const;

    // -- Melody

    void _setMelody(SXMelody* melody);
    SXMelody* getMelody() const { return _melody; }
    /// Once only: a track keeps its melody.
    void setMelody(SXMelody* melody);
    void createMelody();
    void insertRecordedFiles(int32_t gridQuanta, bool determinesTempo);

    // -- Playback

    SXSonopticProcessor* getProcessor() const { return _processor; }
    void _setMixerTrack(ZKAudioMixerTrack* mixerTrack);
    void setMixerTrack(ZKAudioMixerTrack* mixerTrack);
    bool hasMixerTrack() const { return _mixerTrack.get() != nullptr; }
    /// After decoding.
    void rebuildPlayChain();
    /// Lets what sounds soon be in memory, unless the track is not heard; null stops all.
    void syncPlaySegments(ZKAudioTimeStamp* timeStamp);

    // -- For the melody (see SXMelodyTrack)

    ZKModelObject* getTrackObject() override { return this; }
    ZKModelObject* getArrangementObject() override;
    SXTimeTrack* getTimeTrack() override;
    ZTToneScale* getToneScale() override;
    double getPlayTempo() override;
    float getGlobalPitchRatio() override;
    SXMelody* getQuantizeMaster() override;
    void checkSoundRange() override;
    void adoptSourceWaveTimeScale(SXMelody* melody, bool aligns) override;
    void adoptToneScale(ZTToneScale* detectedToneScale) override;
    void postArrangementDidChange() override;
    ZKAudioMixerTrack* getMixerTrack() override;
    void _addWaveSegmentToPlayChain(SXWaveSegment* waveSegment) override;
    void _removeWaveSegmentFromPlayChain(SXWaveSegment* waveSegment) override;
    void createMidiSender() override;
    void removeMidiSender() override;
    void midiSendEventsDidChange() override;

private:
    void adaptMixerTrackToMelody();
    void insertRecordedFile(ZKSoundFile* soundFile, int32_t gridQuanta, bool determinesTempo);
    std::optional<double> findPlayTime(const ZKAudioTimeStamp* recordingTime);
    SXTakeTimes findTimesOfRecording(const ZKSoundFile* soundFile, double playTime);
    SXTakeTimes findTimesOfMachine(const ZKSoundFile* soundFile, double playTime);

    SXArrangement* _arrangement = nullptr;
    ZKRef<SXMelody> _melody;
    ZKRef<ZKList> _archivedMelodies; ///< from an old archive, which has a list of them
    ZKRef<ZKAudioMixerTrack> _mixerTrack;
    ZKRef<SXSonopticProcessor> _processor;
    ZKRef<SXMelodyMidiSender> _midiSender;
};
