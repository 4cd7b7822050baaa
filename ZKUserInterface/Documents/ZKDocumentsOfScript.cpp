#include "ZKUserInterface/Documents/ZKDocumentsOfScript.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <utility>

namespace {

ZKDocument* getDocument(const ZKWindow* window) {
    const ZKViewController* controller = window->getWindowController();
    return controller ? controller->getDocument() : nullptr;
}

} // namespace

/// Null when the document is closed.
ZKWindow* ZKDocumentsOfScript::findWindow(const Place& place) {
    ZKList* windows = ZKWindow::getOpenWindows();
    if (windows->containsObjectIdenticalTo(place.window))
        return place.window;
    for (ZKWindow* window : ZKEach<ZKWindow>(windows))
        if (place.document && getDocument(window) == place.document)
            return window;
    return nullptr;
}

void ZKDocumentsOfScript::forgetClosed() {
    std::erase_if(_places, [](const Place& place) { return !findWindow(place); });
}

bool ZKDocumentsOfScript::areClosed() const { return !_places.empty() && std::ranges::none_of(_places, findWindow); }

void ZKDocumentsOfScript::followActions() {
    ZKWindow* window = ZKApplication::getApplication()->getMainWindow();
    if (window == _mainWindow)
        return;
    _mainWindow = window;
    forgetClosed();
    std::erase_if(_places, [window](const Place& place) { return place.window == window; });
    if (window)
        _places.push_back({.window = window, .document = getDocument(window)});
}

void ZKDocumentsOfScript::comeBack() {
    if (!areClosed())
        forgetClosed();
    if (ZKWindow* window = _places.empty() ? nullptr : findWindow(_places.back()))
        window->makeKeyAndOrderFront();
    _mainWindow = ZKApplication::getApplication()->getMainWindow();
}

void ZKDocumentsOfScript::takeOver(const ZKDocumentsOfScript& others) {
    for (const Place& place : std::exchange(_places, others._places))
        if (std::ranges::find(_places, place.window, &Place::window) == _places.end())
            _places.push_back(place);
}
