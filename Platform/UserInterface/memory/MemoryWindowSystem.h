#pragma once

#include "Platform/UserInterface/WindowSystem.h"

#include <atomic>
#include <deque>
#include <set>

namespace platform {

class MemoryWindow;

/// A desktop that exists in memory alone. Tests use it as a person would: they move the pointer, press buttons and
/// keys, let time pass, and look at the pictures of the windows.
///
///     MemoryWindowSystem desktop;
///     WindowSystem::install(&desktop);
///     ...
///     desktop.click({40, 12});
///     desktop.type(u"Bass");
///
/// Each of these calls hands the event to its window at once. Where the program waits for input by itself, as in a menu
/// or an alert, it gets the steps that were laid down with `later`, one at a time.
class MemoryWindowSystem : public WindowSystem {
public:
    explicit MemoryWindowSystem(PixelRect screen = {0, 0, 1920, 1200});
    ~MemoryWindowSystem() override;

    // -- What a person does; positions are those of the screen

    void movePointer(PixelPoint position);
    void press(PixelPoint position, PointerButton button = PointerButton::Left, int clickCount = 1);
    void release(PixelPoint position, PointerButton button = PointerButton::Left);
    void click(PixelPoint position, PointerButton button = PointerButton::Left, int clickCount = 1);
    /// In a few steps, as a hand does it.
    void dragPointer(PixelPoint from, PixelPoint to);
    void turnWheel(PixelPoint position, int steps, bool isSideways = false);
    void holdModifiers(uint8_t modifiers) { _modifiers = modifiers; }
    void pressKey(Key key, std::u16string text = {}, bool isKeypad = false);
    /// Answers the press, with which the key repeats itself and is let go.
    InputEvent holdKey(Key key, std::u16string text = {}, bool isKeypad = false);
    void repeatKey(InputEvent press, int count = 1);
    void letKeyGo(InputEvent press);
    void type(std::u16string_view text);
    /// Somebody else's drag over our windows. Answers what the drop did.
    uint8_t dropFromOutside(PixelPoint position, std::shared_ptr<const TransferData> data,
                            uint8_t allowedOperations = CopyDragOperation);
    void pressCloseButton(Window& window);
    void resizeByHand(Window& window, int width, int height);
    void maximizeByHand(Window& window, bool isMaximized);
    void moveToWorkspace(Window& window, int workspace);
    void passTime(double seconds) { _now += seconds; }
    void goToAnotherProgram() { giveKeyboardTo(0); }
    /// For the windows that are opened from now on.
    void setScale(ScreenScale scale) { _scale = scale; }
    /// The user is logged out while the program still runs.
    void goAway() { _isOpen = false; }

    /// Done when the program waits for input and nothing else is there.
    void later(std::function<void()> step) { _steps.push_back(std::move(step)); }
    bool hasStepsLeft() const { return !_steps.empty(); }
    /// Done each time when the program waits and no step is left: so somebody answers whatever it asks.
    void whenWaitedFor(std::function<void()> act) { _whenWaitedFor = std::move(act); }

    // -- What a person sees

    /// From the back to the front, hidden ones left out.
    std::vector<Window*> visibleWindows() const;
    Window* windowAt(PixelPoint position) const;
    Window* findWindow(std::string_view title) const;
    int beepCount() const { return _beepCount; }
    PointerShape pointerShape() const;

    // -- As every desktop

    bool isOpen() const override { return _isOpen; }
    std::unique_ptr<Window> createWindow(const WindowOptions& options, WindowHandler& handler) override;
    PixelPoint sizeOfWindow(uintptr_t handle) const override;
    /// Waiting without end for a person who does nothing more is an error in the test: it raises std::logic_error.
    bool processInput(Milliseconds timeout) override;
    void wake() noexcept override { _isAwake = true; }
    double now() const override { return _now; }
    ScreenScale scale() const override { return _scale; }
    std::vector<PixelRect> screens() const override { return {_screen}; }
    PixelRect workArea(PixelPoint) const override { return _screen; }
    PixelPoint pointerPosition() const override { return _pointer; }
    uint8_t modifiers() const override { return _modifiers; }
    bool isKeyDown(Key key) const override { return _keysDown.contains(key); }
    void beep() override { ++_beepCount; }
    void setClipboard(std::shared_ptr<const TransferData> data) override { _clipboard = std::move(data); }
    std::shared_ptr<const TransferData> clipboard() override { return _clipboard; }
    DragOperation drag(Window& source, std::shared_ptr<const TransferData> data, uint8_t allowedOperations,
                       const Surface* image, PixelPoint hotSpot, const std::function<void()>& whileDragging) override;
    void endDrag() override;

private:
    friend class MemoryWindow;

    struct RunningDrag {
        std::shared_ptr<const TransferData> data;
        uint8_t allowedOperations;
        uintptr_t source = 0;
        uintptr_t target = 0;
        uint8_t answer = NoDragOperation;
        bool isOver = false;
    };

    MemoryWindow* find(uintptr_t handle) const;
    MemoryWindow* frontWindowAt(PixelPoint position) const;
    void send(InputEvent event);
    void endPress();
    MemoryWindow* findKeyboardWindow() const;
    void sendToKeyboardWindow(InputEvent event);
    void moveDrag(RunningDrag& drag, PixelPoint position);
    uint8_t dropDrag(RunningDrag& drag, PixelPoint position);
    void leaveTarget(RunningDrag& drag);
    void giveKeyboardTo(uintptr_t handle);
    void tellSeenWindows();

    PixelRect _screen;
    std::vector<MemoryWindow*> _windows; ///< from the back to the front
    std::deque<std::function<void()>> _steps;
    std::function<void()> _whenWaitedFor;
    std::set<Key> _keysDown;
    std::shared_ptr<const TransferData> _clipboard = std::make_shared<TransferData>();
    RunningDrag* _drag = nullptr;
    PixelPoint _pointer;
    uintptr_t _lastHandle = 0;
    uintptr_t _windowUnderPointer = 0;
    uintptr_t _pointerHolder = 0;
    uintptr_t _pressedWindow = 0; ///< while a button is held
    uintptr_t _keyboardOwner = 0;
    double _now = 0;
    int _beepCount = 0;
    ScreenScale _scale;
    uint8_t _modifiers = 0;
    bool _isOpen = true;
    std::atomic<bool> _isAwake{false};
};

} // namespace platform
