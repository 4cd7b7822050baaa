/*
 * Offers the stored parameter sets as a list with radio buttons, plus one button for choosing no
 * set. The base class runs the list and asks here for objects, titles and marks, while the list
 * and the selection live in the preferences. Changes to the list read a fresh copy of what is
 * stored, alter that copy, write it back and refresh the controls. Removing and editing first note
 * the place of the set, because the fresh copy may hold other objects than the list on display.
 * Marking and editing both end in choose, which stores the selection.
 */
#include "Common/Application/Preferences/SXDetectParametersPrefCtrl.h"

#include "Common/Application/Preferences/SXDetectParametersController.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Preferences/SXPreferences.h"
#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKButton.h"

ZK_DESCRIBE(SXDetectParametersPrefCtrl);

namespace {

SXPreferences* getPreferences() { return SXPreferences::getSharedPreferences(); }

} // namespace

void SXDetectParametersPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width,
                                                float height) {
    constexpr float rowHeight = 26;
    // The first 26 units belong to the autodetect button, so the inherited list starts that much
    // further on and gets that much less: of a height of 252 it keeps 226.
    Inherited::createControls(panel, x, y + rowHeight, width, height - rowHeight);
    _autodetectButton = ZKNew<ZKRadioButton>();
    _autodetectButton->setTitle(ZKLocalizedString("Autodetect", "Detection"));
    // The button sends the same action as the marks in the list, so performAction has to tell them
    // apart by the control.
    addControl(_autodetectButton, {x + 1, y, width, 20}, 0, getMarkActionName());
    updateControls();
}

void SXDetectParametersPrefCtrl::removeControls() {
    // Dropped before the inherited part runs, so that an updateControls from there passes over the
    // button.
    _autodetectButton = nullptr;
    Inherited::removeControls();
}

void SXDetectParametersPrefCtrl::updateControls() {
    // On exactly when no set is selected, which is how the preferences express autodetection.
    if (_autodetectButton)
        _autodetectButton->setIntValue(getPreferences()->getSelectedDetectionParameterSet() ? 0 : 1);
    Inherited::updateControls();
}

void SXDetectParametersPrefCtrl::performAction(ZKAction* action) {
    if (_autodetectButton && action->getControl() == _autodetectButton)
        choose(nullptr);
    else
        Inherited::performAction(action);
}

// -- The sets

ZKObjectListPrefCtrl::Wording SXDetectParametersPrefCtrl::getWording() const {
    return {"Detection", "The file does not contain a detection parameter set.",
            "Cannot export detection parameters: %@"};
}

ZKList* SXDetectParametersPrefCtrl::getObjects() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    return ZKCast<ZKList>(preferences->getObjectForKey("SXDetectSoundFileParameterSets"_zk));
}

ZKString* SXDetectParametersPrefCtrl::getTitleOfObject(ZKObject* object) {
    auto* set = ZKCast<SXDetectSoundfileParameters>(object);
    return set ? set->getTitle() : nullptr;
}

bool SXDetectParametersPrefCtrl::isObjectMarked(ZKObject* object) {
    // Compares identity, not content, so of two sets with the same title only the selected one is
    // marked.
    return object == getPreferences()->getSelectedDetectionParameterSet();
}

ZKRef<ZKButton> SXDetectParametersPrefCtrl::createMark() { return ZKNew<ZKRadioButton>(); }

ZKString* SXDetectParametersPrefCtrl::getMarkActionName() { return "SXChooseDetectParameterAction"_zk; }

ZKList* SXDetectParametersPrefCtrl::getFileClassnames() {
    return ZKList::createWithObjects("SXDetectSoundfileParameters"_zk);
}

// -- What the user does with them

void SXDetectParametersPrefCtrl::choose(SXDetectSoundfileParameters* set) {
    getPreferences()->selectDetectionParameterSet(set);
    updateControls();
}

void SXDetectParametersPrefCtrl::createObject(int32_t) {
    const ZKRef<SXDetectSoundfileParameters> set = ZKNew<SXDetectSoundfileParameters>();
    set->setTitle(ZKLocalizedString("New Parameter Set", "Detection"));
    addObject(set);
    editObject(set);
}

namespace {

bool hasTitle(SXDetectSoundfileParameters* set, ZKString* title) {
    return set && ZKObjectsAreEqual(set->getTitle(), title);
}

/// How a set is found again in the list that another program has stored. Several may have one title.
struct SetPlace {
    SetPlace(ZKList* sets, ZKObject* set) : title(static_cast<SXDetectSoundfileParameters*>(set)->getTitle()) {
        // Rank counts the sets of the same title in front of this one. With the titles A, B, A the
        // last set gets rank 1, the first gets 0.
        for (SXDetectSoundfileParameters* other : ZKEach<SXDetectSoundfileParameters>(sets)) {
            if (other == set)
                return;
            rank += hasTitle(other, title) ? 1 : 0;
        }
    }
    /// -1 when it is gone.
    int32_t findIn(ZKList* sets) const {
        // Counts down over the sets of that title. For A with rank 1 in A, B, A, index 0 lowers
        // the count to 0, B is passed over, and index 2 is returned.
        int32_t before = rank;
        for (int32_t index = 0; index < sets->getCount(); ++index)
            if (hasTitle(sets->getObjectAtIndex<SXDetectSoundfileParameters>(index), title) && before-- == 0)
                return index;
        return -1;
    }

    // Held by reference, since the set it came from may be replaced while the place is still in
    // use.
    ZKRef<ZKString> title;
    int32_t rank = 0;
};

/// A copy, to be changed.
ZKRef<ZKList> readStoredSets() {
    auto* sets = ZKCast<ZKList>(
        ZKPreferences::getDefaultPreferences()->getStoredObjectForKey("SXDetectSoundFileParameterSets"_zk));
    // With nothing stored, or something that is no list, the callers get an empty list to fill.
    return sets ? ZKRef<ZKList>(ZKList::createWithList(sets)) : ZKNew<ZKList>();
}

} // namespace

void SXDetectParametersPrefCtrl::addObject(ZKObject* object) {
    const ZKRef<ZKList> sets = readStoredSets();
    sets->addObject(object);
    getPreferences()->setDetectionParameterSets(sets);
    updateControls();
}

void SXDetectParametersPrefCtrl::removeObject(ZKObject* object) {
    // Must come from the list that holds this very object, as the constructor compares pointers.
    // In the list read next, only title and rank count.
    const SetPlace place(getObjects(), object);
    const ZKRef<ZKList> sets = readStoredSets();
    if (const int32_t index = place.findIn(sets); index >= 0)
        sets->removeObjectAtIndex(index);
    getPreferences()->setDetectionParameterSets(sets);
    updateControls();
}

// A copy is changed, and takes the place of the set, which may be stored meanwhile and is found by its title.
void SXDetectParametersPrefCtrl::editObject(ZKObject* object) {
    const SetPlace place(getObjects(), object);
    // The window writes each change into its set at once, so it gets a copy and the listed set
    // stays as it is until the window is done.
    const ZKRef<SXDetectSoundfileParameters> set = ZKNew<SXDetectSoundfileParameters>();
    set->takeValuesFromParameters(static_cast<SXDetectSoundfileParameters*>(object));
    SXDetectParametersController::getSharedController()->runModalForParameterSet(set);
    // Read only after the modal window returns, so that sets stored while it was open are kept.
    const ZKRef<ZKList> sets = readStoredSets();
    // The place was taken before editing, so a new title does not hinder the search. A set that
    // has gone meanwhile is appended again.
    if (const int32_t index = place.findIn(sets); index >= 0)
        sets->setObjectAtIndex(set, index);
    else
        sets->addObject(set);
    getPreferences()->setDetectionParameterSets(sets);
    // The list now holds the copy, so the selection has to move to that object. Editing a set
    // therefore also selects it.
    choose(set);
}

void SXDetectParametersPrefCtrl::markObject(ZKObject* object) {
    choose(static_cast<SXDetectSoundfileParameters*>(object));
}
