#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

/// Shows how far a long operation is that keeps the user interface busy. There is one for the whole application.
///
///     ZKProgressPanel* panel = ZKProgressPanel::getSharedProgressPanel();
///     panel->setMessage(message);
///     panel->begin();
///     for (...; !panel->isCancelled(); ...)
///         panel->setProgress(done / total);
///     panel->closeAndDetach();
///
/// From `begin` to the end, whatever is said to it lets windows be drawn and timers fire. What the user does meanwhile
/// is forgotten, but for the Escape key and the panel's close button, which cancel.
class ZKProgressPanel : public ZKWindowController {
    ZK_OBJECT(ZKProgressPanel, ZKWindowController)
public:
    static ZKProgressPanel* getSharedProgressPanel();

    void setTitle(ZKString* title);
    void setMessage(ZKString* message);
    void setCancelable(bool isCancelable);
    /// From 0 to 1.
    void setProgress(float progress);
    void begin();
    bool isCancelled() const { return _isCancelled; }
    bool isVisible() const;
    void endAfterDelay(double seconds);
    /// Ends at once. The window stays for the next time.
    void closeAndDetach() override;
    void processPendingMessages();

    void openWindow() override;
    bool windowShouldClose() override;
    void performAction(ZKAction* action) override;
    void handleNotification(ZKNotification* notification) override;
    void releaseObjects() override;

private:
    void ensureWindow();
    ZKRef<ZKLabel> addLabel(float y, const char* title);
    void updateWindowSize();
    void takeInput();
    static void passWheelOn(ZKEvent* event);
    void endRun();
    void cancelClosing();

    ZKRef<ZKLabel> _messageLabel;
    ZKRef<ZKProgressBar> _progressBar;
    float _lastProgress = 0;
    bool _isCancelable = true;
    bool _isCancelled = false;
    bool _isRunning = false;
    ZKRef<ZKTimer> _closeTimer;
};
