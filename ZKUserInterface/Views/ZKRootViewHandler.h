/*
 * Passes what the platform tells a window on to its ZKRootView, and drags to a ZKDropTarget.
 * Except for the loss of the pointer, each call goes through enter, which runs the work inside
 * ZKEnter and holds the view until the work is done. What the work returns goes back to the
 * platform.
 */
#pragma once

#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Transfer/ZKDropTarget.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

/// Everything that the desktop tells comes into the system here. The view may go in the middle of it.
class ZKRootView::Handler : public platform::WindowHandler {
private:
    template <class Work>
    auto enter(Work&& work) {
        return ZKEnter([&] {
            // This reference keeps the view alive when the work itself, such as closing the
            // window, lets go of the others.
            const ZKRef<ZKRootView> rootView = &_rootView;
            return work(rootView.get());
        });
    }

public:
    explicit Handler(ZKRootView& rootView) : _rootView(rootView) {}

    bool handleInput(const platform::InputEvent& input) override {
        return enter([&](ZKRootView* rootView) { return rootView->handleInput(input); });
    }
    void windowWillAppear() override {
        enter([](ZKRootView* rootView) { rootView->displayIfNeeded(); });
    }
    void windowDidResize() override {
        enter([](ZKRootView* rootView) { rootView->platformWindowDidResize(); });
    }
    void windowShouldClose() override {
        enter([](ZKRootView* rootView) {
            const ZKRef<ZKWindow> window = rootView->getAssignedWindow();
            const ZKApplication* application = ZKApplication::getApplication();
            // With no application the window is asked to close in any case; with one, only if
            // hearsUser agrees.
            if (window && (!application || application->hearsUser(window))) // it may be what somebody works on
                window->performClose();
        });
    }
    void keyboardDidChange(bool hasKeyboard) override {
        enter([=](ZKRootView* rootView) { rootView->keyboardDidChange(hasKeyboard); });
    }
    void seenWindowsDidChange() override {
        enter([](ZKRootView* rootView) {
            const ZKRef<ZKWindow> window = rootView->getAssignedWindow();
            if (window && window->isKeyWindow())
                ZKApplication::getApplication()->userDidGoTo(window);
        });
    }
    // Only sets a flag and runs no other code, so it goes without ZKEnter and the extra reference.
    void pointerWasLost() override { _rootView._isPointerLost = true; }
    void pointerDidLeave() override {
        enter([](ZKRootView* rootView) { rootView->hideToolTip(); });
    }

    uint8_t dragDidMove(const platform::Drag& drag) override {
        return enter([&](ZKRootView*) { return _dropTarget.dragDidMove(drag); });
    }
    void dragDidLeave() override {
        enter([&](ZKRootView*) { _dropTarget.dragDidLeave(); });
    }
    uint8_t drop(const platform::Drag& drag) override {
        return enter([&](ZKRootView*) { return _dropTarget.drop(drag); });
    }

private:
    ZKRootView& _rootView;
    // Has to stay below _rootView: members are made in the order of their declaration, and this
    // one is made from it.
    ZKDropTarget _dropTarget{_rootView};
};
