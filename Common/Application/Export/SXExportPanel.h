#pragma once

#include "Common/Application/Export/SXAudioExport.h"
#include "Common/Application/Export/SXExportSettings.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

#include <map>

class SXMelody;
class ZKButton;
class ZKControl;
class ZKLabel;
class ZKPopUpButton;
class ZKProgressBar;
class ZKScrollView;
class ZKSwitchButton;

/// Asks what of a phrase shall be exported, and how, and does it. There is one for the whole process.
class SXExportPanel : public ZKWindowController {
    ZK_OBJECT(SXExportPanel, ZKWindowController)
public:
    enum Kind : int32_t { UserChooses = -1, Audio, Midi };
    enum TimeRange : int32_t {
        EntireArrangement,
        BetweenLocators,
        AsReferenceTrack,
        FromReferenceTrackToEnd,
        OwnRangeOfEachTrack,
        FileForEachMarker,
        FileForEachNote,
    };

    static SXExportPanel* getSharedPanel();
    void releaseObjects() override;

    /// While sound is rendered, at the best quality.
    bool isExporting() const { return _isExporting; }

    /// Returns when the user has exported the phrase, or false when he has given up.
    bool runPanel(int32_t kind, SXArrangement* arrangement);
    /// A phrase that has never been exported proposes a file like the one that it was made of.
    void setIsFirstExport(bool isFirstExport) { _isFirstExport = isFirstExport; }
    /// What scripts set. The path may be null.
    void setFileSettings(ZKFilePath* path, int32_t fileFormat, int32_t sampleFormat, double sampleRate);

    /// Renders without asking anything, and adds how loud it was to the peaks, if there are any. False when it failed;
    /// a user who stops it gets what is there.
    bool exportAudio(SXArrangement* arrangement, const SXAudioExportRequest& request,
                     SXAudioExportPeaks* peaks = nullptr);
    /// Why a file could not be written the last time; null where nobody knows.
    ZKString* getFailure() const { return _failure; }

    // -- Settings of the present phrase, in seconds of the song

    double getRangeStart();
    double getRangeEnd();
    /// Instruments can only be heard in their own time, and effects at the device's sample rate.
    void updateRealtimeState();

    // -- The command

    void runExport();
    void exportAudioCommand();
    void exportMidiCommand();
    /// A name for each marker. The extension may be empty.
    ZKList* makeMarkerFileNames(ZKList* markers, ZKFilePath* folder, ZKString* extension);

    void openWindow() override;
    /// An export that runs is stopped first.
    bool windowShouldClose() override;
    void closeAndDetach() override { closeWindow(); } // it is shown again
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

private:
    static const ZKActionTable<SXExportPanel>& getActions();
    // The window: made anew for each phrase, and whenever a choice brings other controls.
    void buildControls();
    void buildAudioControls();
    void buildRangeControls();
    void buildChannelControls();
    void buildTrackSwitches();
    void buildSpotSwitch();
    void buildBottomRow();
    void rebuild();
    template <class Control>
    ZKRef<Control> addControl(ZKRect frame, const char* actionName);
    ZKRef<ZKPopUpButton> addPopUp(ZKRect frame, const char* actionName, ZKList* titles, int32_t selectedIndex);
    void addLabel(float y, const char* title);
    void updateSampleRateItems();
    bool hasStereoTrack();
    bool isInitiallySelected(ZKAudioMixerTrack* mixerTrack);

    // What its controls do.
    void chooseKind(int32_t kind);
    void chooseTimeRange(int32_t timeRange);
    void selectAllTracks();
    void performOK();
    void performCancel();
    enum Result : int32_t { GivenUp, Exported };
    void endPanel(Result result);

    // The phrase.
    ZKAudioMixer* getMixer();
    SXTrack* getTrack(ZKAudioMixerTrack* mixerTrack);
    bool hasNotes(SXTrack* track);
    SXTrack* getReferenceTrack();
    int32_t findReferenceIndex();
    struct Range {
        double start;
        double end;
    };
    Range findRangeOfRecording(SXTrack* track);
    ZKList* getSelectedTracks();
    void takeSettings();
    void proposeSettingsOfSoundFile();
    void proposeTimeRange();
    struct Needs {
        bool isRealtime = false;
        bool isRateLimited = false;
    };
    Needs findNeeds(ZKList* mixerTracks);
    void limitSampleRate();

    // The command.
    const char* findWhatForbidsTimeRange(ZKList* mixerTracks);
    bool writesIntoFolder(ZKList* mixerTracks);
    ZKFilePath* askForPath(bool isFolder);
    bool createFolder(ZKFilePath* folder);
    bool mayWriteFiles(ZKFilePath* path, bool isSplit);
    SXAudioExportRequest createRequest(ZKList* mixerTracks);
    std::vector<SXAudioExportPart> findPartsForMarkers(const SXAudioExportRequest& request);
    static std::vector<Range> findRangesOfNotes(SXMelody* melody);
    std::vector<SXAudioExportPart> findPartsForNotes(const SXAudioExportRequest& request);
    void tell(const char* message, ZKString* reason = nullptr);
    bool showProgress(float done);
    bool takeInput();
    void askToLowerGains(const SXAudioExportPeaks& peaks, const SXAudioExportRequest& request);

    SXExportSettings _settings;
    /// For songs that are one sound, as their last export has left them.
    std::map<const void*, SXExportSettings> _settingsOfSongs;
    ZKRef<SXArrangement> _arrangement;
    ZKRef<ZKFilePath> _savePath; ///< chosen last, or proposed next
    int32_t _kind = Audio;
    bool _showsKindChooser = true;
    bool _isFirstExport = false;
    bool _isRealtime = false;
    bool _isSampleRateLimited = false;
    bool _isCancelled = false;
    ZKRef<ZKString> _failure; ///< of the last export; null where it had none
    float _lastProgress = 0;
    double _lastInputTime = 0;
    bool _isExporting = false;

    ZKRef<ZKPopUpButton> _kindPopUp;
    ZKRef<ZKPopUpButton> _formatPopUp;
    ZKRef<ZKPopUpButton> _sampleRatePopUp;
    ZKRef<ZKPopUpButton> _sampleFormatPopUp;
    ZKRef<ZKPopUpButton> _layoutPopUp;
    ZKRef<ZKPopUpButton> _rangePopUp;
    ZKRef<ZKPopUpButton> _referenceTrackPopUp;
    ZKRef<ZKPopUpButton> _midiQuantizePopUp;
    ZKRef<ZKSwitchButton> _writeSXDsSwitch;
    ZKRef<ZKSwitchButton> _spotSwitch;       ///< null unless the user works with such an editor
    ZKListOf<ZKSwitchButton> _trackSwitches; ///< one for each visible track of the mixer
    ZKRef<ZKScrollView> _trackList;          ///< shows them where they are many
    ZKRef<ZKLabel> _statusLabel;
    ZKRef<ZKProgressBar> _progressBar;
    ZKRef<ZKButton> _cancelButton;
    ZKListOf<ZKControl> _controls; ///< that rest while an export runs
    float _trackAreaBottom = 0;
};
