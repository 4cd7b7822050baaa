#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

class ZKAudioTimeStamp;
class ZKControlMatrix;
class ZKFilePath;
class ZKPopUpButton;
class ZKSoundFile;

/// Asks whether a sound file is to be opened as a whole, or only one of the regions that its editor has named there. In
/// copy mode the region becomes a file of its own.
class ZKSoundFileRegionPanel : public ZKWindowController {
    ZK_OBJECT(ZKSoundFileRegionPanel, ZKWindowController)
public:
    enum Answer : int32_t { NothingToChoose = -1, Confirmed = 0, Cancelled = 1 };

    static ZKSoundFileRegionPanel* create();
    void setCopyMode(bool isCopyMode);
    /// What the names of copies end with.
    static void setCopySuffix(ZKString* suffix);

    int32_t runModalForSoundFile(ZKSoundFile* soundFile);

    // What the user has chosen: null for the whole file, and where the region does not say it.
    ZKAudioTimeStamp* getUserTimeStamp() const { return _userTimeStamp; }
    ZKAudioTimeStamp* getStartTimeStamp() const { return _startTimeStamp; }
    ZKAudioTimeStamp* getStopTimeStamp() const { return _stopTimeStamp; }

    /// The copy. The right one is null unless it has a file for each side.
    ZKFilePath* getResultPath() const { return _resultPath; }
    ZKFilePath* getRightResultPath() const { return _rightResultPath; }
    bool hasMadeCopy() const { return _hasMadeCopy; }
    /// Of the file or, once there is one, of the copy; in seconds.
    double getDuration() const { return _duration; }

    void releaseSoundFile() { _soundFile = nullptr; }

    void openWindow() override;
    void performAction(ZKAction* action) override;

    /// As "1:15.500000".
    ZKString* formatTime(int64_t frame);

private:
    void forgetResults();
    void updateChoices();
    void fillRegionPopUp();
    void updateRangeFields();
    void endWithAnswer(int32_t answer);
    // Both answer whether there is what was chosen.
    bool takeRegion();
    bool copyRegion();
    void discardCopy(ZKSoundFile* copy, ZKFilePath* path);
    void tellOfFailure(ZKException* exception);
    ZKAudioTimeStamp* createTimeStamp(ZKString* key);
    ZKString* getNameOfRegion(int32_t index);
    /// Null where the whole file is chosen.
    ZKDictionary* getChosenRegion();

    ZKRef<ZKControlMatrix> _openMatrix; ///< 0 for the whole file, 1 for a region
    ZKRef<ZKPopUpButton> _rangePullDownButton;
    ZKRef<ZKTextField> _rangeStartField;
    ZKRef<ZKTextField> _rangeEndField;
    ZKRef<ZKTextField> _userTimeField;
    ZKRef<ZKList> _regions;
    ZKRef<ZKSoundFile> _soundFile;
    ZKRef<ZKAudioTimeStamp> _userTimeStamp;
    ZKRef<ZKAudioTimeStamp> _startTimeStamp;
    ZKRef<ZKAudioTimeStamp> _stopTimeStamp;
    ZKRef<ZKFilePath> _resultPath;
    ZKRef<ZKFilePath> _rightResultPath;
    double _duration = 0;
    bool _hasMadeCopy = false;
    bool _isCopyMode = false;
    int32_t _answer = Cancelled;
};
