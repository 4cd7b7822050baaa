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
        if (getDocument(window) == place.document)
            return window;
    return nullptr;
}

void ZKDocumentsOfScript::followActions() {
    ZKApplication* application = ZKApplication::getApplication();
    const auto isForUser = [=](ZKDocument* document) { return application->isLeftToUserByScript(document); };
    std::erase_if(_places, [=](const Place& place) { return isForUser(place.document); });
    ZKWindow* window = application->findDocumentWindow();
    if (window == _lastWindow)
        return;
    _lastWindow = window;
    _isLost = false;
    std::erase_if(_places, [=](const Place& place) { return place.window == window || !findWindow(place); });
    if (!window || isForUser(getDocument(window)))
        return;
    _isLeftOut = _windowsBeside && _windowsBeside->containsObjectIdenticalTo(window);
    if (!_isLeftOut)
        _places.push_back({.window = window, .document = getDocument(window)});
}

void ZKDocumentsOfScript::leaveOut() {
    _places.clear();
    _windowsBeside = ZKList::createWithList(ZKWindow::getOpenWindows());
    _isLeftOut = true;
}

void ZKDocumentsOfScript::comeBack() {
    ZKWindow* window = _places.empty() ? nullptr : findWindow(_places.back());
    if (window)
        window->makeKeyAndOrderFront();
    _lastWindow = ZKApplication::getApplication()->findDocumentWindow();
    _isLost = !window && (_lastWindow || !_places.empty());
    _isLeftOut = _isLeftOut && !window;
}

void ZKDocumentsOfScript::takeOver(const ZKDocumentsOfScript& others) {
    for (const Place& place : std::exchange(_places, others._places))
        if (std::ranges::find(_places, place.window, &Place::window) == _places.end())
            _places.push_back(place);
}
