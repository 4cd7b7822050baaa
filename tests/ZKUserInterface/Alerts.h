#pragma once

#include "ZKUserInterface/Text/ZKTextView.h"
#include "tests/ZKUserInterface/Answers.h"

/// What the first text below the view says.
inline std::string findText(ZKView* view) {
    if (auto* text = ZKCast<ZKTextView>(view))
        return text->getString()->getUTF8String();
    for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
        if (std::string text = findText(subview); !text.empty())
            return text;
    return {};
}

/// Presses the button of the next alert. Answers what the alert says, once the work is done.
template <class Work>
std::string answerAlert(platform::MemoryWindowSystem& desktop, std::string_view button, Work work) {
    std::string message;
    desktop.later([&] {
        message = findText(ZKWindow::getOpenWindows()->getFirstObject<ZKWindow>()->getRootView());
        pressButton(desktop, button);
    });
    work();
    return message;
}
