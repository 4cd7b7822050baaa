#pragma once

#include "Platform/UserInterface/memory/MemoryWindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Panels/ZKFileChooser.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

// What a person does when the program asks something: looks for the button and presses it.

template <class T>
T* findViewWithTitle(ZKView* view, std::string_view title) {
    auto* found = ZKCast<T>(view);
    if (found && found->getTitle() && found->getTitle()->getUTF8String() == title)
        return found;
    for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
        if (T* below = findViewWithTitle<T>(subview, title))
            return below;
    return nullptr;
}

/// In the window in front. Without such a button the test fails: it waits for ever.
inline void pressButton(platform::MemoryWindowSystem& desktop, std::string_view title) {
    ZKWindow* window = ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>();
    ZKButton* button = window ? findViewWithTitle<ZKButton>(window->getRootView(), title) : nullptr;
    if (!button)
        return;
    const ZKRect bounds = button->getBounds();
    const ZKPoint middle = button->convertPointToScreen({bounds.width / 2, bounds.height / 2});
    desktop.click({ZKTruncate(middle.x), ZKTruncate(middle.y)});
}

/// Answers the application's questions for files, and remembers the last one.
class SampleFileChooser : public ZKFileChooser {
public:
    SampleFileChooser() { install(this); }
    ~SampleFileChooser() override { install(nullptr); }

    std::vector<std::string> chooseFiles(const ZKFileQuestion& question) override {
        lastQuestion = question;
        return std::exchange(answer, {});
    }

    std::vector<std::string> answer;
    ZKFileQuestion lastQuestion;
};
