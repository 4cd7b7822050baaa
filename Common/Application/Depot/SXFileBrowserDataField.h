#pragma once

#include "ZKAudio/UserInterface/ZKSoundFileBrowserDataField.h"

class SXFileBrowserOverView;

/// A row of the Tune Depot: a folder or a sound library by its name; a sound or an arrangement with a button that plays
/// it and, where there is room, what it looks like. A double click opens it, and it can be dragged away.
///
/// All rows are drawn by one, which is told before whose turn it is.
class SXFileBrowserDataField : public ZKSoundFileBrowserDataField {
    ZK_OBJECT(SXFileBrowserDataField, ZKSoundFileBrowserDataField)
public:
    void initObject() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    void setFilePath(ZKFilePath* path) override;
    /// Null for none. It keeps its height.
    void setOverView(SXFileBrowserOverView* overView);
    SXFileBrowserOverView* getOverView() const { return _overView; }
    /// Whether the row has room for what the file looks like.
    void setShowsOverview(bool showsOverview) { _showsOverview = showsOverview; }
    void setPlaying(bool isPlaying) { _isPlaying = isPlaying; }
    void setLoading(bool isLoading);
    bool isSoundFileCell();
    bool isArrangementCell();
    bool isSoundbankCell();
    /// Lasts until the file is dropped.
    void startDrag(ZKEvent* event);

    float getTextInset() override { return 3; }
    ZKRect getPlayButtonRect() override;
    void drawPlayButton() override;
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;

private:
    bool hasPlayButton() { return isSoundFileCell() || isArrangementCell(); }
    void drawFile();
    void drawBranch();
    void requestPlay(ZKEvent* event);
    void openFile();
    void waitForDrag(ZKEvent* event);

    ZKRef<SXFileBrowserOverView> _overView;
    bool _showsOverview = false;
    bool _isPlaying = false;
    bool _isLoading = false;
    bool _isButtonPressed = false;
};
