#pragma once

#include "Common/UserInterface/SoundFiles/SXSoundFileOverView.h"

class SXArrangementPlayer;
class SXFileBrowserController;
class ZKSoundFile;
class ZKTimer;

/// Lets the user hear a sound or an arrangement of the Tune Depot before he opens it, and knows which part of the
/// selected sound he wants. Who plays is the file player of the mixer that is heard.
class SXDepotPreview {
public:
    enum PlayMode : int32_t {
        PlaysOnce = 0,
        Loops = 1,
        PlaysFolder = 2, ///< goes on with the sounds that follow
    };
    /// The user's part of the selected sound, in seconds or pixels.
    struct SelectedRange {
        SXSoundFileOverView::Range time{-1, 0}; ///< begins at -1 when there is none
        SXSoundFileOverView::Range pixels{-1, 0};
        bool showsNotes = false;
    };

    explicit SXDepotPreview(SXFileBrowserController& depot) : _depot(depot) {}

    /// Null without a mixer.
    SXArrangementPlayer* getPreviewPlayer() const;
    /// Whether it is being heard, be it a sound or an arrangement.
    bool isPlayingPath(ZKFilePath* path) const;
    /// Plays it, or stops it when it is heard already. The sender may be the row.
    void playRequested(ZKFilePath* path, ZKObject* sender);
    void playerDidChooseNextSound();
    void stopPlayer();
    /// Nor does it go on with another sound.
    void stopPreview();
    /// The play cursor no longer moves.
    void stopPlayTimer();

    void setPlayMode(int32_t mode);
    int32_t getPlayMode() const { return _playMode; }
    /// When the user has moved the slider.
    void updateVolume();

    void overviewDidSelect(SXSoundFileOverView* overView);
    void resetSelectedRange() { _selectedRange = {}; }
    const SelectedRange& getSelectedRange() const { return _selectedRange; }

private:
    void playArrangement(SXArrangementPlayer* player, ZKFilePath* path, ZKObject* sender);
    void playSound(SXArrangementPlayer* player, ZKSoundFile* sound, ZKFilePath* path);
    SXSoundFileOverView::Range getRangeToPlay(ZKSoundFile* sound, ZKFilePath* path) const;
    ZKList* getSequenceForSelection();
    void startPlayTimer();
    void playTimerFired();

    SXFileBrowserController& _depot;
    SelectedRange _selectedRange;
    int32_t _playMode = PlaysOnce;
    ZKRef<ZKTimer> _playTimer; ///< lets the play cursor move
};
