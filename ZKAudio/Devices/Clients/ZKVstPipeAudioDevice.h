#pragma once

#include "ZKAudio/Devices/Clients/ZKAudioStreamClientDevice.h"

class ZKAudioMixerPicture;

/// Plays into a bridge plug-in in another audio application, which shows the mixer's tracks as its own: each has output
/// channels for itself, and what armed tracks record comes from there.
class ZKVstPipeAudioDevice : public ZKAudioStreamClientDevice {
    ZK_OBJECT(ZKVstPipeAudioDevice, ZKAudioStreamClientDevice)
public:
    ZKVstPipeAudioDevice();

    /// Whether there is such a plug-in.
    static bool isHostRunning();

    ZKString* getDeviceName() override;
    double getInputLatency() override { return getBufferSize() / getSampleRate(); }
    bool deliversInputDirectly() override { return true; }

    void showDocument(ZKFilePath* path) override;
    void showNoDocument() override;
    /// As the host gets it; null for none.
    void setDocumentPath(ZKString* path);
    void applyTrackConfiguration(int32_t activeMask, int32_t stereoMask, int32_t recordMask) override;

protected:
    void makeRoomForMessage(uint32_t kind, std::deque<Message>& waitingMessages) override;
    void handleMessage(uint32_t kind, const ZKHostMessageReader& message) override;
    void sendOutput() override;
    bool sendNextRequest() override;
    void takeTimeMap(ZKList* timeMap) override;
    ZKRef<ZKAudioTimeStamp> makeTimeMapStamp(const ZKHostMessageReader& message, size_t offset) override;
    void addTexts(ZKAudioClientDevicePresentation& presentation) override;

private:
    void beginTrackMessage(const ZKAudioMixerPicture& mixer);
    void sendTracks(const ZKAudioMixerPicture& mixer);
    void receiveRecording(const ZKHostMessageReader& message);
    void configureTracks(const ZKHostMessageReader& message);

    std::mutex _pathLock;
    std::u16string _documentPath;
    bool _hasToldOwnPlayback = false; ///< of the worker's thread: the host knows that the system plays by itself
};
