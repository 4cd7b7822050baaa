#pragma once

#include "ZKUserInterface/Views/ZKRootView.h"

/// The root view of an editor that stands in a window of a host.
///
/// The keyboard stays the host's, and comes here only while a text is edited. Keys that are brought all the same and
/// mean nothing to the views go back to the host.
class ZKAtomicRootView : public ZKRootView {
    ZK_OBJECT(ZKAtomicRootView, ZKRootView)
public:
    /// The rectangle is in the host's window. False when that does not exist.
    bool embedInWindow(uintptr_t hostWindow, ZKRect rect);
    void detachWindow() override;
    bool dispatchEvent(ZKEvent* event) override;
    void keyboardDidChange(bool hasKeyboard) override;

    /// All that are open. The last one has the user's attention.
    static ZKList* getEmbeddedRootViews();

protected:
    void offerKeyToApplication(ZKEvent* event) override;

private:
    void keepKeyboardForClick(ZKEvent* click);
    /// Whether it was waiting for one.
    bool stopWaitingForClick();

    ZKRef<ZKTimer> _lossTimer; ///< while a click may still follow
};
