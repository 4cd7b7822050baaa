/*
 * Builds an editor for an audio processor by stacking a row for each of its parameters in a scroll
 * view. loadView lays out the rows, fits the view to them and then fills in the values. The rows
 * are kept in the order of their parameters, so that a parameter's index also finds its row when a
 * change is reported.
 */
#include "ZKAudio/UserInterface/ZKGenericAudioProcessorCtrl.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

ZK_DESCRIBE(ZKGenericAudioProcessorCtrl);

namespace {

constexpr float greatestHeight = 400; // beyond it the rows scroll
constexpr float scrollerWidth = 16;

} // namespace

void ZKGenericAudioProcessorCtrl::loadView() {
    Inherited::loadView();
    ZKView* view = getView();
    const ZKSize size = layoutParameterControls(view);
    // Must precede the new size, or the rows just placed could be moved or stretched. It is
    // repeated here because layoutParameterControls can be overridden.
    view->setAutoresizesSubviews(false);
    view->setFrameSize(size);
    updateFromProcessor();
}

void ZKGenericAudioProcessorCtrl::closeAndDetach() {
    for (ZKGenericAudioParameterCtrl* row : _parameterControllers)
        row->closeAndDetach();
    Inherited::closeAndDetach();
}

ZKSize ZKGenericAudioProcessorCtrl::layoutParameterControls(ZKView* view) {
    view->setAutoresizesSubviews(false);
    const ZKSize row = getParameterRowSize();
    const float spacing = getParameterRowSpacing().height;
    const ZKSize margins = getMargins();
    const int32_t count = getProcessor()->getParameterCount();
    const float width = row.width + 2 * margins.width;
    // There is one gap fewer than rows. With the default sizes 14 rows need 14 * 26 - 6 + 24 = 382
    // and fit, while 15 need 408 and scroll.
    const float height = static_cast<float>(count) * (row.height + spacing) - spacing + 2 * margins.height;
    const bool scrolls = height > greatestHeight;

    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    const ZKRef<ZKView> document = ZKNew<ZKView>();
    document->setFrame({0, 0, width, height});
    scrollView->setHasHorizontalScroller(false);
    scrollView->setHasVerticalScroller(scrolls);
    scrollView->setFrame({0, 0, width + (scrolls ? scrollerWidth : 0), scrolls ? greatestHeight : height});
    scrollView->getClipView()->setBackgroundColor(nullptr);
    view->addSubview(scrollView);
    scrollView->setDocumentView(document);

    // From here the real heights of the rows count, no longer the estimate; whether to scroll
    // stays as decided above.
    float y = margins.height;
    for (int32_t index = 0; index < count; ++index)
        y += addParameterControl(index, document, {margins.width, y, row.width, row.height}).height + spacing;
    document->setFrame({0, 0, width, y + margins.height});
    // Without a scroller the frames follow the document's final height. With one, the scroll view
    // keeps its height of 400 and the extra 16 of width.
    if (!scrolls) {
        scrollView->setFrame(document->getFrame());
        view->setFrame(document->getFrame());
    }
    const ZKRect frame = scrollView->getFrame();
    return {frame.width, frame.height};
}

ZKRect ZKGenericAudioProcessorCtrl::addParameterControl(int32_t index, ZKView* superview, ZKRect frame) {
    ZKGenericAudioParameterCtrl* row = createParameterControl(index);
    // The row must know its parameter before its view is loaded, since loading asks the processor
    // for the name.
    row->setParameter(this, index);
    frame.height = row->getView()->getFrame().height;
    row->installViewInView(superview, frame);
    _parameterControllers.add(row);
    return frame;
}

// A parameter that is neither a switch nor a list gets a slider, whatever its type.
ZKGenericAudioParameterCtrl* ZKGenericAudioProcessorCtrl::createParameterControl(int32_t index) {
    ZKRef<ZKGenericAudioParameterCtrl> row;
    switch (getProcessor()->getParameterType(index)) {
    case ZKAudioProcessor::OnOffParameter: row = ZKNew<ZKGenericAudioBoolParameterCtrl>(); break;
    case ZKAudioProcessor::ListParameter: row = ZKNew<ZKGenericAudioIndexParameterCtrl>(); break;
    default: row = ZKNew<ZKGenericAudioFloatParameterCtrl>();
    }
    return row.autorelease();
}

void ZKGenericAudioProcessorCtrl::parameterDidChange(int32_t index) {
    // An index without a row is ignored, as is any index before loadView has made the rows.
    if (index >= 0 && index < _parameterControllers.getCount())
        _parameterControllers[index]->updateControls();
}

void ZKGenericAudioProcessorCtrl::updateFromProcessor() {
    for (ZKGenericAudioParameterCtrl* row : _parameterControllers)
        row->updateControls();
}
