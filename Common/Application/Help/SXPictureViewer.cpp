/*
 * Gathers the image files under a path, reads them and leafs through them in a window that covers
 * the monitor's work area. Chapters are read after the images, because a chapter is kept as an
 * index into them. Every change of picture goes through showPictureAtIndex, which keeps the index
 * in range. The event loop in run hands events to handleEvent, which passes keys to handleKey, and
 * it ends once the window is closed.
 */
#include "Common/Application/Help/SXPictureViewer.h"

#include "Common/Application/Help/SXFolderOrder.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKImageView.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Graphics/ZKImageFileTypes.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(SXPictureViewer);

// -- Pictures

namespace {

/// A link to a folder above would never end.
void collectImagePaths(ZKFilePath* path, ZKList* imagePaths) {
    // Goes depth first, so the pictures of a subfolder take that folder's place in the sorted
    // order. A path that is itself an image works too.
    if (path->isFile() && ZKIsImageFilePath(path))
        imagePaths->addObject(path);
    else if (path->isDirectory() && !path->isSpecialFile())
        for (ZKFilePath* child : ZKEach<ZKFilePath>(SXGetSortedFolderContent(path)))
            collectImagePaths(child, imagePaths);
}

} // namespace

void SXPictureViewer::loadPicturesFromPath(ZKFilePath* path) {
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    if (path)
        collectImagePaths(path, paths);
    _images.removeAll();
    // Kept in step with _images, since chapters are looked up here and shown from there. If the
    // third of four files can't be read, the fourth has index 2 in both lists.
    const ZKRef<ZKList> readPaths = ZKNew<ZKList>();
    for (ZKFilePath* imagePath : ZKEach<ZKFilePath>(paths))
        if (ZKImage* image = ZKImage::createWithResourceFilePath(imagePath)) {
            _images.add(image);
            readPaths->addObject(imagePath);
        }
    // A reload keeps the position as far as it exists: index 7 becomes 3 when there are four
    // pictures now.
    if (_currentIndex != -1)
        showPictureAtIndex(_currentIndex);
    ZKFilePath* chapters = path && path->isDirectory() ? path->getPathToFileWithName("Chapters.txt"_zk) : nullptr;
    if (chapters && chapters->isFile())
        loadChapters(chapters, readPaths);
}

void SXPictureViewer::loadChapters(ZKFilePath* file, ZKList* paths) {
    ZKString* text = ZKString::createWithContentsOfPath(file);
    const ZKList* names = text ? text->getLines() : ZKList::createWithObjects();
    _hasChapters = true;
    _chapters.clear();
    ZKLog("Sonoptc Slide Show: %i chapters and %i images found.", names->getCount(), _images.getCount());
    for (int32_t chapter = 0; chapter < names->getCount(); ++chapter) {
        ZKObject* name = names->getObjectAtIndex(chapter);
        // File names alone are compared, so pictures in subfolders are found too, and the earlier
        // of two namesakes wins. A line without a match still uses up its number: key 3 leads to
        // the third line even if the second is unknown.
        const auto found = std::ranges::find_if(*paths, [name](ZKObject* path) {
            return static_cast<ZKFilePath*>(path)->getLastPathComponent()->isEqual(name);
        });
        if (found != paths->end())
            _chapters[chapter] = paths->getIndexOfObjectIdenticalTo(*found);
        else
            ZKLog("Sonoptc Slide Show Chapters: No image named %@", name);
    }
}

void SXPictureViewer::showPictureAtIndex(int32_t index) {
    // There is no wrapping round: with five pictures, 5 becomes 4 and -1 becomes 0. The empty case
    // is taken out beforehand, as clamp is undefined when its upper bound lies below the lower
    // one.
    _currentIndex = _images.getCount() == 0 ? -1 : std::clamp(index, 0, _images.getCount() - 1);
    if (_imageView && _currentIndex != -1)
        _imageView->setImage(_images[_currentIndex]);
}

void SXPictureViewer::showCurrentPicture() { showPictureAtIndex(_currentIndex); }

void SXPictureViewer::showNextPicture() { showPictureAtIndex(_currentIndex + 1); }

void SXPictureViewer::showPreviousPicture() { showPictureAtIndex(_currentIndex - 1); }

void SXPictureViewer::showChapter(int32_t chapter) {
    if (const auto found = _chapters.find(chapter); found != _chapters.end())
        showPictureAtIndex(found->second);
}

// -- The window

void SXPictureViewer::openWindow() {
    openWindowWithStyleMask(ZKWindow::PopUp);
    getWindow()->setContentRect(getWindow()->getMonitorWorkArea());
    _imageView = ZKNew<ZKImageView>();
    _imageView->setFrame(getWindow()->getRootView()->getBounds());
    _imageView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _imageView->setBackgroundColor(ZKColor::colorWithRGB(1, 1, 1));
    getWindow()->addSubview(_imageView);
}

// A window without a frame gets the keys only while it holds the pointer.
void SXPictureViewer::run() {
    // Keeps this object alive until the loop has ended, even if closing the window drops another
    // reference to it.
    const ZKRef<SXPictureViewer> self = this;
    showWindow();
    while (isWindowVisible()) {
        const ZKPoolScope pool;
        if (ZKEvent* event = getWindow()->getRootView()->getNextEvent(-1))
            handleEvent(event);
        else
            closeWindow(); // the user has gone to another program
    }
}

void SXPictureViewer::handleEvent(ZKEvent* event) {
    const int32_t type = event->getType();
    if (type == ZKEvent::MouseDown)
        closeWindow();
    else if (type == ZKEvent::KeyDown || type == ZKEvent::KeyRepeat)
        handleKey(event);
}

// Digits count from 0, so '3' asks for chapter 2. Without any typed character the key is 0 and the
// flags decide. Shift with Tab has to be tested before Tab alone, or it would go forward.
void SXPictureViewer::handleKey(ZKEvent* event) {
    constexpr char16_t escape = 27;
    const ZKString* typed = event->getKeySequence();
    const char16_t key = typed && typed->getLength() > 0 ? typed->getCharacterAtIndex(0) : u'\0';
    const int32_t flags = event->getKeyFlags();
    if (key >= '1' && key <= '9')
        showChapter(key - '1');
    else if (key == ' ' || key == escape || key == '\r' || key == '\n')
        closeWindow();
    else if ((flags & ZKEvent::LeftKey) || (key == '\t' && (flags & ZKEvent::ShiftKey)))
        showPreviousPicture();
    else if ((flags & ZKEvent::RightKey) || key == '\t')
        showNextPicture();
}
