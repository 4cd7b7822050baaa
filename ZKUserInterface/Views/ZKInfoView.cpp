#include "ZKUserInterface/Views/ZKInfoView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKInfoView);

namespace {

constexpr int32_t backgroundImage = 500;
constexpr float smallestImage = 10;

} // namespace

void ZKInfoView::initObject() {
    Inherited::initObject();
    _titleView = addTextView({24, 84, 452, 168});
    _messageView = addTextView({24, 252, 452, 16});
    _titleView->setString("Info"_zk);
    _progressBar = ZKNew<ZKProgressBar>();
    _progressBar->setFrame({24, 272, 202, 12});
}

ZKRef<ZKTextView> ZKInfoView::addTextView(ZKRect frame) {
    ZKRef<ZKTextView> view = ZKNew<ZKTextView>();
    view->setFrame(frame);
    view->setVerticallyResizable(false);
    view->setTextAlignment(ZKGraphicsContext::AlignTop);
    view->setFont(ZKAppearance::getCurrentAppearance()->getUserFont());
    view->setForegroundColor(ZKAppearance::getCurrentAppearance()->getBlackColor());
    addSubview(view);
    return view;
}

void ZKInfoView::setInfoTitle(ZKString* title) {
    _titleView->setString(title);
    setNeedsDisplay();
}

void ZKInfoView::setInfoMessage(ZKString* message) {
    _messageView->setString(message);
    ZKWindow* window = getWindow();
    if (!window || !window->isVisible())
        return;
    window->display();
    window->getRootView()->getGraphicsContext()->flush();
}

void ZKInfoView::setShowsProgress(bool shows) {
    if (shows && !_progressBar->getSuperview())
        addSubview(_progressBar);
    else if (!shows && _progressBar->getSuperview())
        _progressBar->removeFromSuperview();
}

bool ZKInfoView::isShowingProgress() const { return _progressBar->getSuperview(); }

void ZKInfoView::setInfoProgress(float progress) {
    setShowsProgress(true);
    _progressBar->setFloatValue(progress);
}

ZKSize ZKInfoView::getPreferredContentSize() {
    constexpr ZKSize usualSize{500, 300};
    if (!_image)
        _image = ZKImage::imageWithLegacyResourceId(backgroundImage);
    if (!_image)
        return usualSize;
    const ZKSize size = _image->getSize();
    if (size.width >= smallestImage && size.height >= smallestImage)
        return size;
    ZKLog("InfoView image should be at least 10 x 10 pixels");
    return usualSize;
}

// The picture may have changed with the appearance.
void ZKInfoView::drawRect(ZKRect) {
    _image = ZKImage::imageWithLegacyResourceId(backgroundImage);
    if (_image)
        _image->drawAtPoint({});
}
