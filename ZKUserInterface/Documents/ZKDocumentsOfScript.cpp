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

/// Null when the document is closed, or was left out.
ZKWindow* ZKDocumentsOfScript::findWindow(const Place& place) {
    ZKList* windows = ZKWindow::getOpenWindows();
    if (!place.window || windows->containsObjectIdenticalTo(place.window))
        return place.window;
    for (ZKWindow* window : ZKEach<ZKWindow>(windows))
        if (getDocument(window) == place.document)
            return window;
    return nullptr;
}

void ZKDocumentsOfScript::prepareFor(Use use) {
    _isOpening = use == Opens;
    if (_isOpening)
        _lastWindow = nullptr; // it may be in front already
    if (use == WorksOn && !_places.empty())
        _places.back().isOwn = true;
}

void ZKDocumentsOfScript::followActions() {
    ZKApplication* application = ZKApplication::getApplication();
    const auto isForUser = [=](ZKDocument* document) {
        return document && application->isLeftToUserByScript(document);
    };
    std::erase_if(_places, [=](const Place& place) { return isForUser(place.document); });
    ZKWindow* window = application->findDocumentWindow();
    if (window == _lastWindow)
        return;
    _lastWindow = window;
    _isLost = false;
    std::erase_if(_places, [](const Place& place) { return place.window && !findWindow(place); });
    if (!window || isForUser(getDocument(window)) || (isLeftOut() && !_isOpening))
        return;
    Place next = {.window = window, .document = getDocument(window), .isOwn = _isOpening};
    for (const Place& place : _places)
        next.isOwn |= place.isOwn && place.document == next.document;
    std::erase_if(_places, [=](const Place& place) { return place.window == window; });
    _places.push_back(next);
}

void ZKDocumentsOfScript::comeBack() {
    ZKWindow* window = _places.empty() ? nullptr : findWindow(_places.back());
    if (window)
        window->makeKeyAndOrderFront();
    _lastWindow = ZKApplication::getApplication()->findDocumentWindow();
    _isLost = !window && (_lastWindow || !_places.empty());
}

void ZKDocumentsOfScript::takeOver(const ZKDocumentsOfScript& others) {
    for (const Place& place : std::exchange(_places, others._places))
        if (place.window && std::ranges::find(_places, place.window, &Place::window) == _places.end())
            _places.push_back(place);
    _hasUserEdited |= others._hasUserEdited;
    _hasClosedBeforeEdit |= others._hasClosedBeforeEdit;
}

void ZKDocumentsOfScript::userEdits() {
    _hasUserEdited = true;
    for (Place& place : _places)
        place.isBelowEdit = true;
}

void ZKDocumentsOfScript::willClose() {
    _hasClosedBeforeEdit |= !_places.empty() && _places.back().isOwn && _places.back().isBelowEdit;
}

void ZKDocumentsOfScript::leaveOut() {
    _isOpening = false;
    followActions();
    _places.emplace_back();
}

// Others may have come above it.
void ZKDocumentsOfScript::closeLeftOut() {
    const auto last = std::find_if(_places.rbegin(), _places.rend(), [](const Place& place) { return !place.window; });
    if (last != _places.rend())
        _places.erase(std::next(last).base());
    comeBack();
}
