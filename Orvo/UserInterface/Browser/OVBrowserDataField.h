#pragma once

#include "ZKAudio/UserInterface/ZKSoundFileBrowserDataField.h"

class SXSoundFileOverView;
template <class Object>
class ZKNotificationTable;

/// A row of the phrase browser: a soundbank or a folder by its name, a phrase at a glance with a button that plays it.
/// All rows of all browsers are drawn by one, which is told before whose turn it is.
class OVBrowserDataField : public ZKSoundFileBrowserDataField {
    ZK_OBJECT(OVBrowserDataField, ZKSoundFileBrowserDataField)
public:
    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;
    void handleNotification(ZKNotification* notification) override;

    /// One of OVBrowser's.
    void setDisplayMode(int32_t mode);
    /// Whether the row is the only selected one. To be said before the path, as is the next.
    void setSelected(bool isSelected) { _isSelected = isSelected; }
    /// How much of its left end is scrolled away. Names begin where they can be read.
    void setHiddenWidth(float width) { _hiddenWidth = width; }
    /// Whether it is heard.
    void setAuditioned(bool isAuditioned);

    void setFilePath(ZKFilePath* path) override;
    /// Also a section: a folder of sounds that are one phrase.
    bool isPlayable() override;
    /// What the "section" of its own "Info.plist" says, or else that of the folders above.
    static bool isSectionFolder(ZKFilePath* path);

    float getTextInset() override { return 4; }
    ZKFont* getDrawingFont() override;
    ZKRect getPlayButtonRect() override;
    void drawPlayButton() override;
    void drawRect(ZKRect rect) override;

private:
    static const ZKNotificationTable<OVBrowserDataField>& getNotifications();
    void soundbanksDidChange();
    void appearanceDidChange();
    void takeAppearance();
    void useRowColors();
    void drawPhrase(ZKRect rect);
    void drawFolder(ZKRect rect);
    bool showsOverview();

    ZKRef<SXSoundFileOverView> _overView;
    int32_t _displayMode = 0;
    float _hiddenWidth = 0;
    bool _isSelected = false;
    bool _isAuditioned = false;
    bool _isSection = false;
};
