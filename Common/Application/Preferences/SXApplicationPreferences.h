#pragma once

#include "Common/Model/Preferences/SXPreferences.h"

#include <span>

class SXPreferencePage;
class ZKAudioDevice;
class ZKNotification;
class ZKPopUpPrefCtrl;
class ZKPreferencesPanel;
template <class Object>
class ZKNotificationTable;

/// The preferences of the editing application: the panel in which the user makes them, and what follows at once when he
/// changes one.
class SXApplicationPreferences : public SXPreferences {
    ZK_OBJECT(SXApplicationPreferences, SXPreferences)
public:
    /// Fills the shared panel, once, and begins to follow what is changed.
    void buildPreferencePanel();
    void handleNotification(ZKNotification* notification) override;

    // -- What follows from single ones

    /// Offers the sample formats that recorded files may have.
    void updateSampleFormatChoices();
    void applyDefaultMidiInput();
    void applyDefaultMidiOutput();
    void applyToolTips();
    void applyFollowMode();
    void applyOctaveNames();
    void applyUndoLevels();
    /// A ReWire2 host may find all sounds in memory, and so start faster.
    void updatePlaybackStartMode();
    void applyHostLatency();

private:
    void addHostPage(ZKPreferencesPanel* panel, ZKAudioDevice* device);
    void addHostLatencyController(SXPreferencePage& page);
    void addSoundPages(ZKPreferencesPanel* panel);
    void addAppearancePage(ZKPreferencesPanel* panel);
    void addNewArrangementsPage(ZKPreferencesPanel* panel);
    void addMidiPages(ZKPreferencesPanel* panel);
    void addOtherPage(ZKPreferencesPanel* panel);
    void resetHiddenPreferences();

    // Reactions to changes.
    void languageDidChange();
    void masterGainDidChange();
    void createRecordingDirectory();
    void applyAppearanceStyle();
    void applySampleRate();
    void applyBufferSize();
    void updateLeading();
    void updateFollowing();
    void applyLocalPlayback();
    void tellToRestart();

    static const ZKNotificationTable<SXApplicationPreferences>& getNotifications();
    struct Reaction;
    static const Reaction reactionsToUser[];
    static const Reaction reactions[];
    void react(std::span<const Reaction> reactions, ZKNotification* notification);

    ZKPopUpPrefCtrl* _sampleFormatController = nullptr; ///< the panel has it
    bool _hasToldToRestart = false;
};
