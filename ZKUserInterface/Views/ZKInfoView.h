#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// What the window about the program shows: a picture, some lines about it, and while it starts how far it has come.
class ZKInfoView : public ZKView {
    ZK_OBJECT(ZKInfoView, ZKView)
public:
    void initObject() override;

    void setInfoTitle(ZKString* title);
    /// Seen at once, while the caller goes on with its work.
    void setInfoMessage(ZKString* message);
    void setShowsProgress(bool shows);
    bool isShowingProgress() const;
    /// From 0 to 1.
    void setInfoProgress(float progress);
    /// That of the picture.
    ZKSize getPreferredContentSize();

    void resizeSubviewsWithOldSize(ZKSize oldSize, ZKSize newSize) override {}
    void drawRect(ZKRect rect) override;

private:
    ZKRef<ZKTextView> addTextView(ZKRect frame);

    ZKRef<ZKImage> _image;
    ZKRef<ZKTextView> _titleView;
    ZKRef<ZKTextView> _messageView;
    ZKRef<ZKProgressBar> _progressBar;
};
