#include "ZKUserInterface/Panels/ZKAlertPanel.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cmath>
#include <vector>

ZK_DESCRIBE(ZKAlertPanel)
    .method<&ZKAlertPanel::answer>("performOK") // which shows the button that Return presses
    .method<&ZKAlertPanel::answer>("answer")
    .method<&ZKAlertPanel::performCancel>("performCancel");

namespace {

constexpr float panelWidth = 380;
constexpr ZKRect messageRect{60, 14, 305, 30};
constexpr float longestMessage = 420; ///< longer ones are scrolled, so that the buttons stay on a small screen
constexpr float buttonHeight = 22;
constexpr float smallestButtonWidth = 66;
constexpr float distance = 16;
constexpr float gap = 4;

/// The keyboard reaches each of them.
class AlertButton : public ZKButton {
    ZK_OBJECT(AlertButton, ZKButton)
public:
    bool canBecomeKeyView() override { return true; }
};

ZK_DESCRIBE(AlertButton);

/// What lies behind the buttons: the sign that asks for attention. The arrows lead from button to button, and the
/// Return key presses the one that has the keyboard.
class AlertView : public ZKView {
    ZK_OBJECT(AlertView, ZKView)
public:
    void drawRect(ZKRect) override {
        ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
        ZKColor* warning = getAppearance()->getColorForKey("invalidTextColor"_zk);
        context->setColor(warning ? warning : getAppearance()->getBlackColor());
        context->setLineWidth(2);
        context->moveTo(32, 17);
        context->lineTo(46, 43);
        context->lineTo(18, 43);
        context->lineTo(32, 17);
        context->strokePath();
        context->fillRect({31, 26, 2, 9});
        context->fillRect({31, 37, 2, 2});
    }
    bool handleKeySequence(ZKString* keys, int32_t flags) override {
        auto* focused = ZKCast<ZKButton>(getRootView()->getFirstResponder());
        ZKButton* button = focused ? focused : firstButton.get();
        if (flags & (ZKEvent::LeftKey | ZKEvent::UpKey))
            button->selectPreviousKeyView();
        else if (flags & (ZKEvent::RightKey | ZKEvent::DownKey))
            button->selectNextKeyView();
        else if (keys && keys->isEqual("\r"_zk))
            answerWith(button);
        else
            return keys && keys->isEqual("\x1b"_zk); // it may be the short cut of a device's "Cancel"
        return true;
    }

    /// The key that has called the question up may still be held.
    static void answerWith(ZKButton* button) {
        if (ZKEvent::getCurrentEventType() != ZKEvent::KeyRepeat)
            button->sendAction();
    }

    ZKRef<ZKButton> firstButton;
};

ZK_DESCRIBE(AlertView);

// Answers the lower edge of the text.
float addMessage(ZKView* view, ZKString* message) {
    const ZKRef<ZKTextView> text = ZKNew<ZKTextView>();
    text->setFrame(messageRect);
    text->setFont(view->getAppearance()->getUserFont());
    text->setForegroundColor(view->getAppearance()->getBlackColor());
    text->setString(message);
    const float height = std::max(messageRect.height, std::ceil(text->getFrame().height));
    if (height <= longestMessage) {
        view->addSubview(text);
        return messageRect.y + height;
    }
    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({messageRect.x, messageRect.y, messageRect.width, longestMessage});
    scrollView->setHasVerticalScroller(true);
    scrollView->setDocumentView(text);
    text->setFrameSize({scrollView->getClipView()->getFrame().width, text->getFrame().height});
    view->addSubview(scrollView);
    return messageRect.y + longestMessage;
}

std::vector<ZKRef<ZKButton>> makeButtons(std::initializer_list<ZKString*> titles, ZKFont* font) {
    std::vector<ZKRef<ZKButton>> buttons;
    int32_t number = 0;
    for (ZKString* title : titles) {
        const int32_t tag = number++;
        if (!title || title->getLength() == 0)
            continue;
        ZKRef<ZKButton> button = ZKNew<AlertButton>();
        button->setTitle(title);
        button->setActionName(buttons.empty() ? "performOK"_zk : "answer"_zk);
        button->setTag(tag);
        const float width = std::ceil(font->getStringWidth(title).width) + 20;
        button->setFrame({0, 0, std::max(width, smallestButtonWidth), buttonHeight});
        buttons.push_back(button);
    }
    return buttons;
}

// In a row, about the middle. Answers the width of the panel, which grows with long titles.
float placeButtons(ZKView* view, const std::vector<ZKRef<ZKButton>>& buttons, float y) {
    float rowWidth = gap * static_cast<float>(buttons.size() - 1);
    for (ZKButton* button : buttons)
        rowWidth += button->getFrame().width;
    const float width = std::max(panelWidth, rowWidth + 2 * distance);
    float x = std::floor((width - rowWidth) / 2);
    for (ZKButton* button : buttons) {
        button->moveFrameBy(x, y);
        view->addSubview(button);
        x += button->getFrame().width + gap;
    }
    return width;
}

} // namespace

int32_t ZKAlertPanel::run(ZKString* title, ZKString* message, std::initializer_list<ZKString*> buttonTitles) {
    const ZKRef<AlertView> view = ZKNew<AlertView>();
    const float bottom = addMessage(view, message);
    const std::vector<ZKRef<ZKButton>> buttons = makeButtons(buttonTitles, view->getAppearance()->getSystemFont());
    for (ZKButton* button : buttons) {
        button->setResponder(this);
        if (button->getTitle()->isEqual(ZKLocalizedString("Cancel", "Application")))
            _cancelAnswer = button->getTag();
    }
    const float width = placeButtons(view, buttons, bottom + distance);
    view->firstButton = buttons.front();
    const ZKRef<ZKList> keyViews = ZKNew<ZKList>();
    for (ZKButton* button : buttons)
        keyViews->addObject(button);
    ZKView::chainKeyViews(keyViews, true);
    const ZKSize size{width, bottom + distance + buttonHeight + distance};
    view->setFrame({0, 0, size.width, size.height});

    const ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    window->setTitle(title);
    window->setWidthSizable(false);
    window->setHeightSizable(false);
    window->initWithStyleMask(ZKWindow::Panel | ZKWindow::Floating);
    window->setWindowController(this);
    window->setClosesWindowControllerWhenPerformingClose(true);
    window->setContentSize(size);
    window->addSubview(view);
    if (!window->getRootView()->getPlatformWindow()) {
        ZKLog("Create Alertpanel Failed");
        return ZKApplication::noAnswer;
    }
    window->center();
    window->makeKeyAndOrderFront();
    const ZKScopeExit end([&] {
        window->close();
        window->setWindowController(nullptr);
    });
    window->setDefaultFirstResponder(view->firstButton); // also after a look at another window
    window->makeFirstResponder(view->firstButton);
    return ZKApplication::getApplication()->runModalForWindow(window);
}

void ZKAlertPanel::answer(ZKAction* action) { ZKApplication::getApplication()->stopModal(action->getTag()); }

void ZKAlertPanel::performCancel(ZKAction*) {
    if (_cancelAnswer)
        ZKApplication::getApplication()->stopModal(*_cancelAnswer);
}

bool ZKAlertPanel::validateAction(ZKString* actionName) {
    return (_cancelAnswer && actionName->isEqual("performCancel"_zk)) || Inherited::validateAction(actionName);
}
