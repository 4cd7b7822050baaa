#pragma once

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <deque>
#include <functional>
#include <optional>
#include <set>

/// The view at the top of a window: it draws what has become invalid, and gives events to the views that they are for.
///
/// Its picture is kept. A pass draws only the rectangles that have changed, and the window's picture is always what was
/// drawn last, also for whoever reads it.
class ZKRootView : public ZKView {
    ZK_OBJECT(ZKRootView, ZKView)
public:
    ZKRootView();
    ~ZKRootView() override;
    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void handleNotification(ZKNotification* notification) override;

    // -- Its window

    /// Opens a window of the desktop for this view. False when there is none to be had.
    bool openPlatformWindow(const platform::WindowOptions& options);
    virtual void detachWindow();
    platform::Window* getPlatformWindow() const { return _platformWindow.get(); }
    void setWindow(ZKWindow* window) override { _window = window; }
    /// Where its upper left corner is.
    ZKPoint getScreenOrigin() const;
    bool isRootView() override { return true; }
    void setFrame(ZKRect frame) override;
    void setFrameSize(ZKSize size) override;
    void addSubview(ZKView* view) override;
    void insertSubview(ZKView* view, int32_t position, ZKView* relativeView) override;
    void removeSubview(ZKView* view) override;
    bool canResizeSubview(ZKView* subview, float dw, float dh, ZKView* originView) override;
    void resizeToFitSubview(ZKView* subview, float dw, float dh, ZKView* originView) override;
    ZKObject* getGeometryValue() override;
    void setGeometryValue(ZKObject* value) override;

    // -- Drawing

    void drawRect(ZKRect rect) override;
    void invalidateRect(ZKRect rect, bool isCoveredByOpaque) override;
    void setNeedsDisplayInRect(ZKRect rect) override { invalidateRect(rect, false); }
    void displayRect(ZKRect rect) override;
    void displayIfNeeded() override;
    virtual void displayRects(std::vector<ZKRect> rects);
    ZKGraphicsContext* getGraphicsContext() override { return _graphicsContext; }
    /// Moves what the window shows there, and answers the parts that have to be drawn now.
    std::vector<ZKRect> movePixels(ZKRect rect, int32_t dx, int32_t dy);

    // -- Events

    /// Answers whether somebody took it.
    virtual bool dispatchEvent(ZKEvent* event);
    void handleEvent(ZKEvent* event) override;
    ZKEvent* waitForNextEvent() override { return getNextEvent(-1); }
    /// The next event of the pointer or the keyboard, while the pointer is held: null when it is lost, or after the
    /// time-out in seconds. Below 0 there is none. Who doesn't take the pointer leaves it to a view that follows it:
    /// that one gets its events later.
    ZKEvent* getNextEvent(double timeout, bool takesPointer = true);
    /// False when no more events will come: the window has gone, or somebody else has the pointer.
    bool canFollowPointer() const;
    /// Ends the waiting for the next event, which answers null.
    void cancelTracking();
    /// Ends whatever follows the pointer here, also where it asks for its next event only later.
    void endTracking();
    /// While a view here follows the pointer, or is about to get the press with which that begins.
    bool awaitsPointer() const;
    /// For whoever has followed the pointer by himself, without an event that began it.
    void letPointerGo();
    /// Asked for by a view that gets a key, and wants its character too.
    void setWantsCharacterEvent(bool wants);
    bool acceptsCharacterEvents() const { return _acceptsCharacterEvents; }
    /// While somebody writes in a window of somebody else's within this one, as in an effect's. The keys for texts are
    /// no menu keys then.
    void setInnerTextWritten(bool isWritten) { _isInnerTextWritten = isWritten; }
    bool isInnerTextWritten() const { return _isInnerTextWritten; }
    /// For the view that gets a key which nobody here wants: such windows may need it.
    void leaveKeyEvent() { _isKeyEventUnhandled = true; }
    bool isKeyEventLeft() const { return _isKeyEventUnhandled; }
    void sendActionToFirstResponder(ZKAction* action);
    ZKResponder* getNextResponder() override;
    void breakResponderChain() override;

    // -- The first responder

    bool makeFirstResponder(ZKResponder* responder);
    ZKResponder* getFirstResponder() const { return _firstResponder; }
    void setDefaultFirstResponder(ZKResponder* responder) { _defaultFirstResponder = responder; }
    /// The root view itself unless another one was set.
    ZKResponder* getDefaultFirstResponder() {
        return _defaultFirstResponder ? _defaultFirstResponder.get() : static_cast<ZKResponder*>(this);
    }
    void resignFirstResponderOnFocusLoss();
    /// Where the window has the keyboard again and names nobody for its keys, the view that had them gets them.
    void restoreFirstResponder();
    /// The text view that its text fields share: the one that is being edited has it.
    ZKTextView* getFieldEditor();
    bool isEditing() override;
    bool canEndEditing() override;
    /// Becomes the current one with every event.
    void setUndoManager(ZKUndoManager* undoManager);
    ZKUndoManager* getUndoManager() const { return _undoManager; }

    // -- Sheets: the view of a controller in front of all others

    virtual void beginSheet(ZKViewController* controller);
    virtual void endSheet(ZKViewController* controller);
    virtual ZKView* getSheetView();
    ZKViewController* getSheetController() const { return _sheetController; }

    // -- Dragging

    /// Lets the user drag what the pasteboard holds, and returns when it is over. The image, which may be null, begins
    /// at that position. The operations are those of ZKDraggingInfo.
    void dragImage(ZKImage* image, ZKPoint position, ZKPasteboard* pasteboard, int32_t operations);

    // -- Pointer and tool tips

    ZKCursor* getCursorAtPoint(ZKPoint point) override;
    virtual void setCurrentCursor(ZKCursor* cursor);
    virtual ZKCursor* getCurrentCursor();
    void showToolTip(ZKString* text, int32_t location, ZKRect rect) override;
    void hideToolTip() override;
    static void hideAnyToolTip();

protected:
    /// For windows that stand in a host's.
    virtual void keyboardDidChange(bool hasKeyboard);
    /// Where the chain of responders ends without an application at its end.
    virtual void offerKeyToApplication(ZKEvent* event);

private:
    /// What the desktop tells of the window.
    class Handler;

    /// Set while the user is told of a mistake in drawing: drawing again would make it again.
    static bool _isDrawingSuspended;

    bool handleInput(const platform::InputEvent& input);
    bool followOrDispatchInput(const platform::InputEvent& input);
    bool dispatchInput(const platform::InputEvent& input);
    void platformWindowDidResize();
    void doBeforeEvent(const ZKEvent* event, const std::function<void()>& work);
    bool dispatchMouseEvent(ZKEvent* event);
    bool dispatchKeyEvent(ZKEvent* event);
    bool beginWritingWithTab(ZKEvent* event);
    bool isAfterDrag() const;
    ZKEvent* takeTrackedEvent();
    void drawInvalidRect(ZKRect rect);
    void updateBackgroundRect();
    ZKImage* getBackgroundImage();
    bool resizesWindow(float dw, float dh);
    void slideSheetIn(ZKView* sheet, float x);
    void slideSheetOut(ZKView* sheet, float x);

    std::unique_ptr<Handler> _handler;
    std::unique_ptr<platform::Window> _platformWindow;
    ZKRef<ZKGraphicsContext> _graphicsContext;
    ZKRef<ZKImage> _backgroundImage;
    ZKRect _backgroundRect; ///< where no view hides the background; zero when it may be seen anywhere
    ZKRef<ZKResponder> _firstResponder;
    ZKRef<ZKResponder> _defaultFirstResponder;
    ZKRef<ZKView> _restingResponder; ///< had the keys until the window lost them
    ZKRef<ZKTextView> _fieldEditor;
    ZKRef<ZKUndoManager> _undoManager;
    ZKRef<ZKViewController> _sheetController;
    std::deque<platform::InputEvent> _trackedInput; ///< for `getNextEvent`
    std::set<platform::Key> _keysLeft;              ///< that are down, and that nobody here wanted
    std::optional<ZKPoint> _inputOrigin;            ///< where the window was when the present input came
    ZKView* _pressedView = nullptr;                 ///< until it has done with the pointer
    bool _needsFullDisplay = false;
    bool _isDrawing = false;
    bool _isTracking = false;
    bool _isPointerLost = false;
    bool _isTrackingOver = false; ///< until the pointer is let go by whoever has followed it
    bool _isKeyEventUnhandled = false;
    bool _hasNewResponder = false; ///< since a key went down here last
    bool _isInnerTextWritten = false;
    bool _acceptsCharacterEvents = true;
    bool _wantsCharacterEvent = false;
    bool _passesCharacterEvent = false;
};
