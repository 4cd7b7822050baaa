#include "ZKUserInterface/Documents/ZKDocumentsOfScript.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <utility>

namespace {

using Use = ZKDocumentsOfScript::Use;

/// It may be meant for what the user has edited, and closed already.
bool isFinishing(Use use) { return use == Use::Saves || use == Use::Closes; }

ZKDocument* getDocument(const ZKWindow* window) {
    const ZKViewController* controller = window->getWindowController();
    return controller ? controller->getDocument() : nullptr;
}

ZKWindow* findWindowInFront() { return ZKApplication::getApplication()->findDocumentWindow(); }

bool isForUser(const ZKDocument* document) {
    return document && ZKApplication::getApplication()->isLeftToUserByScript(document);
}

} // namespace

ZKWindow* ZKDocumentsOfScript::findWindow(const Place& place) {
    ZKList* windows = ZKWindow::getOpenWindows();
    if (!place.window || windows->containsObjectIdenticalTo(place.window))
        return place.window;
    for (ZKWindow* window : ZKEach<ZKWindow>(windows))
        if (getDocument(window) == place.document)
            return window;
    return nullptr;
}

bool ZKDocumentsOfScript::hasUserEdited() const {
    return std::ranges::find(_places, Edited, &Place::state) != _places.end();
}

// -- Which one a command means

ZKDocumentsOfScript::Place* ZKDocumentsOfScript::find(Use use) {
    const auto findLast = [this](auto condition) {
        const auto place = std::find_if(_places.rbegin(), _places.rend(), condition);
        return place == _places.rend() ? nullptr : &*place;
    };
    const bool isForFiles = use == Adds || use == HandsOver;
    Place* begun = findLast([](const Place& place) {
        return place.isBegun && (place.state == LeftOut || (place.state == Open && findWindow(place)));
    });
    if (isForFiles && begun)
        return begun;
    return findLast([=](const Place& place) { return place.state < Done || (isForFiles && place.isBegun); });
}

ZKDocumentsOfScript::Answer ZKDocumentsOfScript::answer(Use use, const Place* place) const {
    if (place && place->state == LeftOut)
        return LeaveOut;
    if (isFinishing(use) && hasUserEdited() && !(place && place->isOwn))
        return LeaveOut;
    const bool isThere = place ? findWindow(*place) != nullptr : !hasUserEdited() || !findWindowInFront();
    if (isThere)
        return Perform;
    const bool isDone = use == Closes || (use == HandsOver && place && place->state >= Done);
    return isDone ? LeaveOut : End;
}

ZKDocumentsOfScript::Answer ZKDocumentsOfScript::prepareFor(Use use) {
    _use = use;
    _meant = nullptr;
    _formerWindow = findWindowInFront();
    if (use == LetsEdit || use == HandsOver)
        _places.push_back({.state = Edited});
    if (use < Adds)
        return Perform;
    Place* place = find(use);
    const Answer result = answer(use, place);
    if (place && place->state == LeftOut && use == HandsOver)
        place->state = Done;
    if (place && place->state == LeftOut && use == Closes)
        *place = {.isOwn = true, .isBegun = true}; // as if it had been there until now
    if (result != Perform)
        _use = None;
    if (result != Perform || !place)
        return result;
    place->isOwn |= !isFinishing(use);
    _meant = place->document;
    if (ZKWindow* window = findWindow(*place); window != _formerWindow && place == find(WorksOn)) {
        window->makeKeyAndOrderFront();
        _formerWindow = findWindowInFront();
    }
    return Perform;
}

// -- What becomes of them

void ZKDocumentsOfScript::add(Place place) {
    const auto isSame = [&](const Place& former) { return place.document && former.document == place.document; };
    for (const Place& former : _places)
        if (isSame(former)) {
            place.isOwn |= former.isOwn;
            place.isBegun |= former.isBegun;
        }
    std::erase_if(_places, isSame);
    _places.push_back(std::move(place));
}

bool ZKDocumentsOfScript::takeOffClosed() {
    for (Place& place : _places)
        if (isForUser(place.document))
            place = {.state = Done, .isBegun = place.isBegun};
    if (std::ranges::none_of(_places, isGone))
        return false;
    const auto lastEdited = std::ranges::find(_places.rbegin(), _places.rend(), Edited, &Place::state).base();
    const bool mayHaveMeantEdited =
        std::any_of(_places.begin(), lastEdited, [](const Place& place) { return place.isOwn && isGone(place); });
    for (Place& place : _places)
        if (place.isBegun && isGone(place))
            place = {.state = Done, .isBegun = true};
    std::erase_if(_places, isGone);
    if (mayHaveMeantEdited) { // and go on with its own one, which isn't there: no command is for those of the user
        const auto isOfUser = [](const Place& place) { return place.state == Open && !place.isOwn; };
        _places.insert(std::find_if(_places.rbegin(), _places.rend(), isOfUser).base(), {.state = Closed});
    }
    return true;
}

void ZKDocumentsOfScript::followCommand() {
    const bool hasClosed = takeOffClosed();
    ZKWindow* window = findWindowInFront();
    const bool isOpening = _use == Opens || _use == Begins; // maybe what is in front already
    if (!window || (window == _formerWindow && !isOpening) || isForUser(getDocument(window)))
        return;
    Place* present = find(WorksOn);
    const Place next = {
        .isOwn = isOpening || present, .isBegun = _use == Begins, .document = getDocument(window), .window = window};
    if (isOpening)
        add(next);
    else if (!present)
        _places.insert(_places.begin(), next);
    else if (present->document == next.document)
        present->window = window;
    else if (_use == WorksOn && !hasClosed)
        add(next);
}

void ZKDocumentsOfScript::leaveOut() {
    _use = None;
    _places.push_back({.state = LeftOut, .isBegun = true});
}

void ZKDocumentsOfScript::noteClosed() {
    for (Place& place : _places)
        if (isGone(place))
            place = {.state = Closed, .isOwn = place.isOwn};
}

ZKDocumentsOfScript ZKDocumentsOfScript::lend() {
    _use = WorksOn; // it may have opened others, and go on with that
    followCommand();
    ZKDocumentsOfScript lent;
    lent._places = std::exchange(_places, {});
    return lent;
}

void ZKDocumentsOfScript::takeBack(const ZKDocumentsOfScript& lent) {
    for (Place& place : std::exchange(_places, lent._places))
        add(std::move(place));
    _formerWindow = findWindowInFront();
}
