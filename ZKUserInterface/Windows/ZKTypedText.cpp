/*
 * Ends editing by giving the focus to the window's default first responder.
 */
#include "ZKUserInterface/Windows/ZKTypedText.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

bool ZKTakeTypedText(ZKWindow* window) {
    // Keeps the window alive while the focus changes.
    const ZKRef<ZKWindow> self = window;
    return window && window->isEditing() && window->makeFirstResponder(window->getDefaultFirstResponder());
}
