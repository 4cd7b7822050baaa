#include "Common/Application/Preferences/SXDetectParametersPrefCtrl.h"

#include "Common/Application/Preferences/SXDetectParametersController.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Preferences/SXPreferences.h"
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
    Inherited::createControls(panel, x, y + rowHeight, width, height - rowHeight);
    _autodetectButton = ZKNew<ZKRadioButton>();
    _autodetectButton->setTitle(ZKLocalizedString("Autodetect", "Detection"));
    addControl(_autodetectButton, {x + 1, y, width, 20}, 0, getMarkActionName());
    updateControls();
}

void SXDetectParametersPrefCtrl::removeControls() {
    _autodetectButton = nullptr;
    Inherited::removeControls();
}

void SXDetectParametersPrefCtrl::updateControls() {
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

void SXDetectParametersPrefCtrl::addObject(ZKObject* object) {
    ZKList* sets = getObjects();
    const ZKRef<ZKList> changed = sets ? ZKRef<ZKList>(ZKList::createWithList(sets)) : ZKNew<ZKList>();
    changed->addObject(object);
    getPreferences()->setDetectionParameterSets(changed);
    updateControls();
}

void SXDetectParametersPrefCtrl::removeObject(ZKObject* object) {
    const ZKRef<ZKList> changed = ZKList::createWithList(getObjects());
    changed->removeObjectIdenticalTo(object);
    getPreferences()->setDetectionParameterSets(changed);
    updateControls();
}

// The set itself is changed: it is only to be stored.
void SXDetectParametersPrefCtrl::editObject(ZKObject* object) {
    auto* set = static_cast<SXDetectSoundfileParameters*>(object);
    SXDetectParametersController::getSharedController()->runModalForParameterSet(set);
    getPreferences()->setDetectionParameterSets(getObjects());
    choose(set);
}

void SXDetectParametersPrefCtrl::markObject(ZKObject* object) {
    choose(static_cast<SXDetectSoundfileParameters*>(object));
}
