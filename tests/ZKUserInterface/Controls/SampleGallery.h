#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKResponder.h"

#include <functional>
#include <string>
#include <utility>

/// Fills a window of 620 x 400 with every control, on the pages of a tab view and beside it, and writes down what they
/// tell.
class SampleGallery : public ZKResponder {
    ZK_OBJECT(SampleGallery, ZKResponder)
public:
    void fill(ZKWindow* window);
    void act(ZKAction* action);
    bool validateAction(ZKString*) override { return true; }
    std::string takeLog() { return std::exchange(_log, {}) + std::exchange(_lastMove, {}); }

    std::function<void()> onAction;
    ZKView* firstPage = nullptr;

private:
    template <class Control>
    ZKRef<Control> add(ZKView* page, ZKRect frame, const char* title = nullptr);
    void addControls(ZKView* page, bool isEnabled);
    void addNotes(ZKView* page);
    void addSplitView(ZKWindow* window);

    std::string _log;
    std::string _lastMove; ///< of a drag: how many there are is up to the desktop
};
