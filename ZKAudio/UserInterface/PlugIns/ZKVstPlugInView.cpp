/*
 * Embeds an effect's editor in a view and carries keys and signs of the user's hand between the
 * two. When the view gets a root view, an inner window is made and its handle goes to the effect,
 * which opens its editor there. From then until the editor is closed, that inner window is the
 * mark that an editor is open: closing, resizing, keys and the watch on the hand do their own work
 * only while it exists. Key events are translated and offered to the effect first, and the rest
 * goes on to the inherited handling or is left alone, depending on whether text is being written.
 * Pointer presses and used keys both set the time until which the hand counts as just at work.
 */
#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInView.h"

#include "Platform/UserInterface/ErrorsOfInnerWindows.h"
#include "Platform/UserInterface/InnerWindows.h"
#include "Platform/UserInterface/WindowSystem.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <optional>

ZK_DESCRIBE(ZKVstPlugInView);

namespace {

/// A key as effects know it.
struct EffectKey {
    // Either this or the number is set, and the other stays 0.
    int32_t character = 0;
    int32_t number = 0;
    float modifiers = 0;
};

// Numbers of keys that are no characters, from the first flag or character that fits.
std::optional<EffectKey> translateKey(ZKEvent* event) {
    struct NumberedKey {
        int32_t flag;
        int32_t character;
        int32_t number;
    };
    // The first fit wins. A flag of 0 fits nothing, so the last two rows go by their character
    // alone, and a character of 0 is skipped, so the rows of arrows go by their flag alone.
    constexpr NumberedKey numberedKeys[] = {
        {ZKEvent::LeftKey, 0, 11},
        {ZKEvent::UpKey, 0, 12},
        {ZKEvent::RightKey, 0, 13},
        {ZKEvent::DownKey, 0, 14},
        {ZKEvent::InsertKey, 0, 21},
        {ZKEvent::DeleteKey, 0, 22},
        {ZKEvent::BackspaceKey, 8, 1},
        {0, 13, 4},
        {0, 32, 7},
    };
    constexpr int32_t beforeFirstFunctionKey = 39;

    const int32_t flags = event->getKeyFlags();
    // Without a translation sendKey() reports the key as unused, so keypad keys go the way of
    // other keys.
    if (flags & ZKEvent::KeypadKey)
        return std::nullopt;
    // The values add up: Shift with Control gives 1 + 8 = 9.
    const float modifiers = (flags & ZKEvent::ShiftKey ? 1.0f : 0) + (flags & ZKEvent::AltKey ? 2.0f : 0) +
                            (flags & ZKEvent::ControlKey ? 8.0f : 0);
    ZKString* typed = event->getKeySequence();
    // Where the event has no text, the character of the key's title stands in.
    const int32_t character =
        typed && typed->getLength() > 0 ? typed->getCharacterAtIndex(0) : event->getKeyTitleCharacter();
    for (const NumberedKey& key : numberedKeys)
        if ((flags & key.flag) || (key.character != 0 && character == key.character))
            return EffectKey{0, key.number, modifiers};
    // Comes after the table, so a key that fits there keeps its number. Here the character counts
    // on from 39: a character of 1 gives number 40.
    if (flags & ZKEvent::FunctionKey)
        return EffectKey{0, character + beforeFirstFunctionKey, modifiers};
    return character ? std::optional(EffectKey{character, 0, modifiers}) : std::nullopt;
}

char16_t getTypedCharacter(ZKEvent* event) {
    // Releases and repeats give the null character, which neither begins nor ends a text.
    ZKString* typed = event->getType() == ZKEvent::KeyDown ? event->getKeySequence() : nullptr;
    return typed && typed->getLength() > 0 ? typed->getCharacterAtIndex(0) : u'\0';
}

bool typesLetter(ZKEvent* event) {
    // Shift is missing here, as capitals are letters, too. Digits and punctuation also count,
    // being above the space.
    constexpr int32_t others = ZKEvent::CommandKey | ZKEvent::AltKey | ZKEvent::KeypadKey;
    return getTypedCharacter(event) > u' ' && (event->getKeyFlags() & others) == 0;
}

bool endsText(ZKEvent* event) {
    const char16_t character = getTypedCharacter(event);
    return character == u'\r' || character == u'\x1B';
}

constexpr platform::InnerWindowErrorHandler errorHandler = {
    .didFail =
        [](const char* description) { ZKLog("An effect has made a mistake towards the desktop: %s", description); },
    .didLoseDesktop = [] { ZKEventLoop::getMainLoop().tellOfDesktopLoss(); }};

} // namespace

void ZKVstPlugInView::forgiveMistakes() { platform::handleErrorsOfInnerWindows(errorHandler); }

/// What the effect takes for its parent.
class ZKVstPlugInView::InnerWindow : public platform::WindowHandler {
public:
    explicit InnerWindow(ZKView* view) : _frame(getFrameOf(view)) {
        platform::Window* parent = view->getRootView()->getPlatformWindow();
        // Without a parent there is no window, and the handle stays 0, by which
        // viewDidMoveToRootView() knows that it can't go on.
        if (parent)
            _window = platform::WindowSystem::current()->createWindow(
                {.kind = platform::WindowKind::Embedded, .frame = _frame, .parent = parent->handle()}, *this);
        if (_window)
            _window->show();
        if (platform::WindowAroundOthers* around = findAround())
            around->keepKeys();
        forgiveMistakes(); // again, as effects set such things for themselves
    }

    uintptr_t getHandle() const { return _window ? _window->handle() : 0; }

    void follow(ZKView* view) {
        _frame = getFrameOf(view);
        // Needs a window. The view keeps only an InnerWindow whose handle isn't 0.
        _window->setFrame(_frame);
        if (platform::WindowAroundOthers* around = findAround())
            around->fillWithInnerWindow();
    }

    platform::WindowAroundOthers::PointerUse getPointerUse() const {
        platform::WindowAroundOthers* around = findAround();
        // Where the pointer can't be watched it counts as being over the effect, so that
        // watchHand() says Near rather than Away.
        return around ? around->pointerUse() : platform::WindowAroundOthers::PointerUse::Over;
    }

    // What the effect leaves over belongs to nobody.
    bool handleInput(const platform::InputEvent&) override { return false; }

private:
    platform::WindowAroundOthers* findAround() const {
        return dynamic_cast<platform::WindowAroundOthers*>(_window.get());
    }

    static platform::PixelRect getFrameOf(ZKView* view) {
        const ZKPoint corner = view->convertPointToRootView({});
        const ZKRect bounds = view->getBounds();
        // Fractions are cut off, and an empty view still gets a window of 1 by 1 pixel: a width of
        // 0.6 becomes 0, then 1.
        return {static_cast<int>(corner.x), static_cast<int>(corner.y), std::max(1, static_cast<int>(bounds.width)),
                std::max(1, static_cast<int>(bounds.height))};
    }

    platform::PixelRect _frame;
    std::unique_ptr<platform::Window> _window;
};

ZKVstPlugInView::ZKVstPlugInView() = default;
ZKVstPlugInView::~ZKVstPlugInView() = default;

void ZKVstPlugInView::releaseObjects() {
    closeEditor();
    Inherited::releaseObjects();
}

void ZKVstPlugInView::setPlugIn(ZKAudioVSTPlugIn* plugIn) {
    // Has to come first, as it closes the editor of the effect that is still held here.
    closeEditor();
    _vstPlugIn = plugIn;
}

void ZKVstPlugInView::viewDidMoveToRootView() {
    Inherited::viewDidMoveToRootView();
    ZKAssert(_vstPlugIn);
    auto window = std::make_unique<InnerWindow>(this);
    if (!window->getHandle())
        return;
    // Kept before the editor opens, since closeEditor() does nothing without it.
    _innerWindow = std::move(window);
    getRootView()->setDefaultFirstResponder(this); // keys are the effect's unless the user types somewhere else
    _vstPlugIn->openEditor(_innerWindow->getHandle());
}

void ZKVstPlugInView::viewWillLeaveRootView() {
    closeEditor();
    Inherited::viewWillLeaveRootView();
}

// The effect's window goes before ours.
void ZKVstPlugInView::closeEditor() {
    if (!_innerWindow)
        return;
    _vstPlugIn->closeEditor();
    _innerWindow = nullptr;
    // Another view may have become the default since then, and keeps its place.
    if (ZKRootView* rootView = getRootView(); rootView && rootView->getDefaultFirstResponder() == this)
        rootView->setDefaultFirstResponder(nullptr);
}

void ZKVstPlugInView::setFrame(ZKRect frame) {
    // The new frame must be in place first, as follow() reads the bounds of the view.
    Inherited::setFrame(frame);
    if (_innerWindow)
        _innerWindow->follow(this);
}

// -- The user's hand

ZKVstPlugInChanges::Hand ZKVstPlugInView::watchHand() {
    using PointerUse = platform::WindowAroundOthers::PointerUse;
    using Hand = ZKVstPlugInChanges::Hand;
    if (!_innerWindow)
        return Hand::Away;
    const PointerUse use = _innerWindow->getPointerUse();
    const bool wasPressing = std::exchange(_isPressing, use == PointerUse::Pressing || use == PointerUse::PressingText);
    // Only the beginning of a press decides whether text is written. While the button stays down,
    // later looks leave that as it is.
    if (_isPressing && !wasPressing)
        getRootView()->setInnerTextWritten(use == PointerUse::PressingText);
    if (_isPressing) {
        prolongWork();
        return Hand::AtWork;
    }
    // A press last seen at 10.0 s makes this true until 11.0 s, unless endWork() sets the end to 0
    // before.
    const bool wasAtWork = ZKEventLoop::getMainLoop().getTime() < _endOfWork;
    return wasAtWork ? Hand::JustAtWork : use == PointerUse::Over ? Hand::Near : Hand::Away;
}

void ZKVstPlugInView::prolongWork() {
    constexpr double longestDelay = 1; // seconds
    _endOfWork = ZKEventLoop::getMainLoop().getTime() + longestDelay;
}

// -- Keys

// What the effect does not use goes where other keys go, unless somebody writes in its window: Space would play the
// song, and Delete would take notes away. That is known from a click on a text, or from a letter that means nothing
// here.
void ZKVstPlugInView::handleEvent(ZKEvent* event) {
    if (!_innerWindow)
        return Inherited::handleEvent(event);
    const ZKRef<ZKRootView> rootView = getRootView();
    // Asked before the flag is cleared below, so that the Return or Escape that ends a text still
    // counts as part of it.
    const bool isTextWritten = rootView->isInnerTextWritten();
    if (endsText(event)) // whether the effect uses the key or not
        rootView->setInnerTextWritten(false);
    if (sendKey(event))
        return;
    // Keys of a text that the effect hasn't used skip the inherited handling, where they could set
    // off commands.
    if (isTextWritten && event->isKeyEvent())
        return rootView->leaveKeyEvent();
    Inherited::handleEvent(event);
    // Known only after the inherited handling. This first letter has thus gone the usual way, and
    // the keys after it are kept back.
    if (typesLetter(event) && rootView->isKeyEventLeft())
        rootView->setInnerTextWritten(true);
}

bool ZKVstPlugInView::sendKey(ZKEvent* event) {
    const ZKEvent::Type type = event->getType();
    if (type != ZKEvent::KeyDown && type != ZKEvent::KeyUp && type != ZKEvent::KeyRepeat)
        return false;
    const std::optional<EffectKey> key = translateKey(event);
    if (!key)
        return false;
    bool isUsed = false;
    // A repeated key passes both conditions: the effect gets a release and then a press, and the
    // answer to the press counts.
    if (type != ZKEvent::KeyDown)
        isUsed = _vstPlugIn->editorKeyUp(key->character, key->number, key->modifiers);
    if (type != ZKEvent::KeyUp)
        isUsed = _vstPlugIn->editorKeyDown(key->character, key->number, key->modifiers);
    // A used key counts as work of the hand, so watchHand() says JustAtWork for a second, even
    // with the pointer away.
    if (isUsed)
        prolongWork();
    return isUsed;
}
