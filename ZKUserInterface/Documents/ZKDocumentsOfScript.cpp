#include "ZKUserInterface/Documents/ZKDocumentsOfScript.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <utility>

namespace {

using Use = ZKUseOfDocuments;

bool isOpening(Use use) { return use == Use::Opens || use == Use::Begins; }
bool isClosing(Use use) { return use == Use::Closes || use == Use::ClosesWindow; }
/// It may be meant for what the user has edited, and closed already.
bool isFinishing(Use use) { return use == Use::Saves || isClosing(use); }
bool isForFiles(Use use) { return use == Use::Adds || use == Use::HandsOver; }
bool isForOpenDocument(Use use) { return isForFiles(use) || use == Use::WorksOn || isFinishing(use); }

ZKDocument* getDocument(const ZKWindow* window) {
    const ZKViewController* controller = window->getWindowController();
    return controller ? controller->getDocument() : nullptr;
}

/// The foremost one. Null when the document is closed.
ZKWindow* findWindow(const ZKDocument* document) {
    for (ZKWindow* window : ZKEach<ZKWindow>(ZKWindow::getOpenWindows()))
        if (document && getDocument(window) == document)
            return window;
    return nullptr;
}

ZKWindow* findWindowInFront() { return ZKApplication::getApplication()->findDocumentWindow(); }

bool isForUser(const ZKDocument* document) {
    return document && ZKApplication::getApplication()->isLeftToUserByScript(document);
}

} // namespace

// -- Which one a command means

ZKDocumentsOfScript::Place* ZKDocumentsOfScript::findMeant(Use use) {
    const auto findLast = [this](auto condition) {
        const auto place = std::find_if(_places.rbegin(), _places.rend(), condition);
        return place == _places.rend() ? nullptr : &*place;
    };
    Place* last = findLast([](const Place& place) { return place.state != State::Closed; });
    if (!isForFiles(use))
        return last;
    Place* begun = findLast([](const Place& place) { return place.isForFiles && place.state != State::Closed; });
    if (begun && begun->state != State::HandedOver) // which takes no more
        return begun;
    const bool isOfUser = last && last->state == State::Open && !last->isOwn;
    return last && !isOfUser ? last : _places.empty() ? nullptr : &_places.back();
}

ZKDocumentsOfScript::Answer ZKDocumentsOfScript::answer(Use use, const Place* place) const {
    if (place && place->state == State::LeftOut)
        return Answer::Skip;
    if (place && place->state == State::HandedOver)
        return isFinishing(use) ? Answer::Skip : Answer::SkipAsHandedOver;
    if (isFinishing(use) && (_hasUserEdited || _hasOpened) && !(place && place->isOwn))
        return place && place->isBorrowed ? Answer::SkipAsOfUser : Answer::Skip;
    const bool isThere = place ? findWindow(place->document) != nullptr : !_hasUserEdited || !findWindowInFront();
    if (isThere)
        return Answer::Perform;
    const bool isDone = isClosing(use) || (use == Use::HandsOver && place && place->state == State::Closed);
    return isDone ? Answer::Skip : Answer::End;
}

ZKDocumentsOfScript::Answer ZKDocumentsOfScript::prepareFor(Use use) {
    _use = use;
    _meant = nullptr;
    _formerWindow = findWindowInFront();
    if (use == Use::LetsEdit)
        noteEdit();
    if (!isForOpenDocument(use))
        return Answer::Perform;
    Place* place = findMeant(use);
    const Answer result = answer(use, place);
    const bool isSetAside = place && (place->state == State::LeftOut || place->state == State::HandedOver);
    if (isSetAside && use == Use::HandsOver)
        place->state = State::HandedOver;
    if (isSetAside && use == Use::Closes)
        place->state = State::Closed;
    if (result == Answer::Perform && place)
        turnTo(*place);
    return result;
}

bool ZKDocumentsOfScript::hasOwnToSave() {
    const Place* place = findMeant(Use::Saves);
    return place && place->state == State::Open && place->isOwn;
}

void ZKDocumentsOfScript::turnTo(Place& place) {
    if (!isFinishing(_use))
        (_hasOpened ? place.isBorrowed : place.isOwn) = true;
    _hasOpened |= _use == Use::HandsOver;
    _meant = place.document;
    ZKWindow* window = findWindow(place.document);
    const bool isInFront = window == ZKApplication::getApplication()->getMainWindow(); // and no crash report
    if (!isInFront && &place == findMeant(Use::WorksOn)) {
        window->makeKeyAndOrderFront();
        _formerWindow = findWindowInFront();
    }
}

// -- What becomes of them

void ZKDocumentsOfScript::noteEdit() {
    _hasUserEdited = true;
    for (Place& place : _places)
        place.isOlderThanEdit = true;
}

bool ZKDocumentsOfScript::noteClosed(State state) {
    bool hasClosed = false;
    for (Place& place : _places)
        if (place.state == State::Open && !findWindow(place.document)) {
            place.state = state;
            place.document = nullptr;
            hasClosed = true;
        }
    return hasClosed;
}

void ZKDocumentsOfScript::takeOffClosed() {
    const bool mayHaveMeantEdited = std::ranges::any_of(_places, [](const Place& place) {
        return place.state == State::Closed && place.isOwn && place.isOlderThanEdit;
    });
    std::erase_if(_places, [](const Place& place) { return place.state == State::Closed && !place.isForFiles; });
    for (Place& place : _places)
        place.isOwn &= place.state != State::Closed;
    if (mayHaveMeantEdited) { // and go on with its own one, which isn't there: no command is for those of the user
        const auto isOfUser = [](const Place& place) { return place.state == State::Open && !place.isOwn; };
        _places.insert(std::find_if(_places.rbegin(), _places.rend(), isOfUser).base(), {.state = State::Lost});
    }
}

void ZKDocumentsOfScript::add(Place place) {
    const auto isSame = [&](const Place& former) { return place.document && former.document == place.document; };
    for (const Place& former : _places)
        place.isForFiles |= isSame(former) && former.isForFiles;
    std::erase_if(_places, isSame);
    _places.push_back(std::move(place));
}

void ZKDocumentsOfScript::noteOpened(ZKDocument* document) {
    if (!isOpening(_use))
        return;
    _hasOpened = true;
    add({.isOwn = true, .isForFiles = _use == Use::Begins, .document = document});
}

void ZKDocumentsOfScript::followCommand() {
    for (Place& place : _places)
        if (isForUser(place.document)) {
            place.state = State::HandedOver;
            place.isForFiles = true;
            place.document = nullptr;
        }
    const bool hasClosed = noteClosed(State::Closed);
    takeOffClosed();
    ZKWindow* window = findWindowInFront();
    ZKDocument* inFront = window ? getDocument(window) : nullptr;
    if (!inFront || isForUser(inFront) || window == _formerWindow)
        return;
    if (isOpening(_use))
        return noteOpened(inFront);
    const Place* present = findMeant(Use::WorksOn);
    if (!present)
        _places.insert(_places.begin(), {.document = inFront});
    else if (_use == Use::WorksOn && !hasClosed && present->document != inFront)
        add({.isOwn = true, .document = inFront});
}

void ZKDocumentsOfScript::leaveOut() {
    _hasOpened = true;
    _use = Use::None;
    _places.push_back({.state = State::LeftOut, .isOwn = true, .isForFiles = true});
}

ZKDocumentsOfScript ZKDocumentsOfScript::lend() {
    _use = Use::WorksOn; // it may have opened others, and go on with that
    followCommand();
    ZKDocumentsOfScript lent;
    lent._places = std::exchange(_places, {});
    lent._hasUserEdited = _hasUserEdited;
    lent._hasOpened = _hasOpened;
    return lent;
}

void ZKDocumentsOfScript::takeBack(const ZKDocumentsOfScript& lent) {
    for (Place& place : std::exchange(_places, lent._places))
        add(std::move(place));
    _hasUserEdited |= lent._hasUserEdited;
    _hasOpened |= lent._hasOpened;
    _formerWindow = findWindowInFront();
}
