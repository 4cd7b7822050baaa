#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

#include <map>

class ZKImageView;

/// Shows pictures one after another on the whole screen, until the user clicks or presses the Escape key, the space bar
/// or Return. The keys 1 to 9 go to the chapters that the folder's "Chapters.txt" names, a picture a line.
class SXPictureViewer : public ZKWindowController {
    ZK_OBJECT(SXPictureViewer, ZKWindowController)
public:
    /// Those in the folder and in the folders below it. Null for none.
    void loadPicturesFromPath(ZKFilePath* path);
    ZKList* getImages() const { return _images; }
    /// -1 when there is none.
    int32_t getCurrentIndex() const { return _currentIndex; }

    /// The first one, before there was any.
    void showCurrentPicture();
    void showNextPicture();
    void showPreviousPicture();
    bool hasChapters() const { return _hasChapters; }
    /// Counted from 0.
    void showChapter(int32_t chapter);
    /// Shows the window, and returns when the user has seen enough.
    void run();

    void openWindow() override;
    void handleEvent(ZKEvent* event) override;

private:
    void loadChapters(ZKFilePath* file, ZKList* paths);
    void showPictureAtIndex(int32_t index);
    void handleKey(ZKEvent* event);

    ZKListOf<ZKImage> _images;
    int32_t _currentIndex = -1;
    std::map<int32_t, int32_t> _chapters; ///< the first picture of each
    bool _hasChapters = false;
    ZKRef<ZKImageView> _imageView;
};
