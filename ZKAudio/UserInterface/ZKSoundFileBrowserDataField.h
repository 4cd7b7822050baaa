#pragma once

#include "ZKUserInterface/Tables/ZKBrowserDataField.h"

/// A row of a sound-file browser: the name of a file and, where it can be played, a button that plays it for as long as
/// it is held.
///
/// The cell asks somebody else to play: it posts "ZKSoundFileBrowserRequestsPlayNotification", with the "path", and
/// "ZKSoundFileBrowserRequestsStopNotification".
class ZKSoundFileBrowserDataField : public ZKBrowserDataField {
    ZK_OBJECT(ZKSoundFileBrowserDataField, ZKBrowserDataField)
public:
    /// Null for none.
    virtual void setFilePath(ZKFilePath* path) { _filePath = path; }
    ZKFilePath* getFilePath() const { return _filePath; }
    virtual void drawPlayButton();
    virtual ZKRect getPlayButtonRect();
    /// Asked once for each file, until the answers are forgotten.
    virtual bool isPlayable();
    static void forgetPlayableFiles();

    float getTextInset() override { return 1; }
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;

private:
    bool isInPlayArea(ZKEvent* event);
    void playWhilePressed();
    void showPlayButtonPressed(bool isPressed);

    ZKRef<ZKFilePath> _filePath;
    bool _isPlayButtonPressed = false;
};
