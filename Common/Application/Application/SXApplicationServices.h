#pragma once

#include "Common/Model/SXModelServices.h"
#include "Common/UserInterface/Views/SXViewPasteboard.h"
#include "ZKAudio/Devices/Clients/ZKAudioClientChoice.h"
#include "ZKAudio/Devices/ZKAudioDeviceDialogs.h"

#include <vector>

class SXSonopticApplication;

/// Answers what the model asks, and tells what becomes of audio devices, in the windows of the editing application. It
/// is in use while it lives.
class SXApplicationServices : public SXModelServices, public ZKAudioDeviceDialogs, public ZKAudioClientDialogs {
public:
    explicit SXApplicationServices(SXSonopticApplication& application);
    ~SXApplicationServices() override;
    SXApplicationServices(const SXApplicationServices&) = delete;
    SXApplicationServices& operator=(const SXApplicationServices&) = delete;

    int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override;
    ZKList* chooseFiles(ZKList* fileTypes) override;
    int32_t askToOpenNewerSXDFile(ZKFilePath* path) override;
    void lookForFileArchives() override;

    void beginProgress(ZKString* title) override;
    void showProgress(ZKString* text) override;
    void endProgress() override;

    ZKString* getFirstMidiOutputName() override;
    ZKMidiComponent* getMidiOutput(ZKString* name) override;
    ZKMidiComponent* getReWireMidiOutput(ZKString* name) override;

    ZKUndoManager* getUndoManagerOfSourceWave(SXSourceWave* sourceWave) override;
    void analysisOfDocumentsDidChange(SXSourceWave* sourceWave, ZKUndoManager* undoManager) override;
    bool prepareForSoundFile(ZKFilePath* path) override;
    bool getScoreGrid(SXSourceWave* sourceWave, SXTimeTrack** timeTrack, int32_t* gridQuanta) override;
    bool isNoteEditorInFront() override;
    int32_t getQuantizeGrid(SXArrangement* arrangement) override;
    int32_t getMaximumTrackCount() override;
    SXPasteboard* getPasteboard() override { return &_pasteboard; }
    float getTestValue(int32_t index) override;

    /// What becomes of devices during the launch waits until `tellOfLaunch`, unless the user chooses one. Scripts that
    /// the program was started for need none, and nobody may be there to answer.
    void runAlert(ZKString* title, ZKString* message) override;
    void tellOfLaunch();
    ZKString* getApplicationTitle() override;

private:
    bool tellIfBeingRecorded(ZKFilePath* path);

    SXSonopticApplication& _application;
    SXViewPasteboard _pasteboard;

    struct Alert {
        ZKRef<ZKString> title;
        ZKRef<ZKString> message;
    };
    std::vector<Alert> _alertsOfLaunch;
};
