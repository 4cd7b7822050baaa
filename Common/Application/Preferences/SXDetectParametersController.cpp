/*
 * Runs the modal window in which detection parameters are edited, with one shared controller. The
 * display group holds the set being edited; three choices go past it, copied to their controls by
 * showChoices and back by takeChoices. The modal loop ends through performOK with 0 or through
 * closing the window with 1, and _isRunning makes sure that only one of them stops it.
 */
#include "Common/Application/Preferences/SXDetectParametersController.h"

#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXDetectParametersController)
    .toOne<&SXDetectParametersController::_displayGroup>("_displayGroup", "ZKDisplayGroup");

namespace {

using Parameters = SXDetectSoundfileParameters;

// Holds only the way to read. takeChoices writes by fixed index, so the order of the table below
// must match its calls.
struct Choice {
    const char* name;
    int8_t (Parameters::*get)() const;
};

constexpr Choice choices[] = {
    {"notesHaveTonalMeaning", &Parameters::notesHaveTonalMeaning},
    {"shouldAdaptPitchTransition", &Parameters::shouldAdaptPitchTransition},
    {"wantsEventBasedPlayAlgorithm", &Parameters::wantsEventBasedPlayAlgorithm},
};

} // namespace

SXDetectParametersController* SXDetectParametersController::getSharedController() {
    // Detached from its reference and never released, so the pointer stays valid until the program
    // ends.
    static SXDetectParametersController* const controller = ZKNew<SXDetectParametersController>().detach();
    return controller;
}

void SXDetectParametersController::openWindow() {
    const ZKRef<ZKDictionary> names = ZKNew<ZKDictionary>();
    openWindowFromUserInterface("DetectSoundfileParameters"_zk, names);
    ZKAssertNamed(getWindow(), "_window");
    ZKAssert(_displayGroup);
    // A name without a control leaves null here. showChoices skips just that one, while
    // takeChoices then takes none.
    for (size_t index = 0; index < _choices.size(); ++index)
        _choices[index] = names->getObjectForKey<ZKControl>(ZKString::createWithCString(choices[index].name));
    // The value -1 stands for "Automatic" in both fields.
    for (ZKString* name : {"pitch"_zk, "level"_zk})
        if (auto* formatter = names->getObjectForKey<ZKNumberFormatter>(name))
            formatter->setDefaultStringValue(ZKLocalizedString("Automatic", "DetectParametersController"),
                                             ZKNumber::createWithFloat(-1));
}

void SXDetectParametersController::runModalForParameterSet(SXDetectSoundfileParameters* set) {
    if (!getWindow())
        showWindow(); // where it finds a place, too
    // The group is there only once the window has been opened, hence the check above.
    _displayGroup->setObject(set);
    showChoices();
    showWindow();
    _isRunning = true;
    // Clears the flag however the modal loop ends, also by an exception.
    const ZKScopeExit end([this] { _isRunning = false; });
    ZKApplication::getApplication()->runModalForWindow(getWindow());
}

void SXDetectParametersController::showChoices() {
    auto* set = ZKCast<Parameters>(_displayGroup->getObject());
    if (!set)
        return;
    for (size_t index = 0; index < _choices.size(); ++index)
        if (_choices[index])
            _choices[index]->setIntValue((set->*choices[index].get)());
}

void SXDetectParametersController::takeChoices() {
    auto* set = ZKCast<Parameters>(_displayGroup->getObject());
    // Uses the control unchecked, so it may be called only after the test below.
    const auto getValue = [this](size_t index) { return static_cast<int8_t>(_choices[index]->getIntValue()); };
    if (!set || !_choices[0] || !_choices[1] || !_choices[2])
        return;
    set->setNotesHaveTonalMeaning(getValue(0));
    set->setShouldAdaptPitchTransition(getValue(1));
    set->setWantsEventBasedPlayAlgorithm(getValue(2));
}

// Whoever closes the window by its frame is done, too.
void SXDetectParametersController::windowDidClose() {
    if (std::exchange(_isRunning, false))
        ZKApplication::getApplication()->stopModal(1);
    Inherited::windowDidClose();
}

void SXDetectParametersController::performAction(ZKAction* action) {
    if (action->getName() && action->getName()->isEqualToCString("SXTakeDetectionChoiceAction"))
        return takeChoices();
    if (!action->getName() || !action->getName()->isEqualToCString("performOK"))
        return Inherited::performAction(action);
    // The flag must be cleared before closing: windowDidClose would otherwise stop the loop again,
    // with 1 instead of 0.
    if (std::exchange(_isRunning, false))
        ZKApplication::getApplication()->stopModal(0);
    getWindow()->close();
}
