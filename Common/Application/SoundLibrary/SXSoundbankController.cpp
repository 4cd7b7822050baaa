#include "Common/Application/SoundLibrary/SXSoundbankController.h"

#include "Common/Application/Depot/SXFileBrowserController.h"
#include "Common/Application/SoundLibrary/SXSoundbank.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXSoundbankController)
    .toOne<&SXSoundbankController::_displayGroup>("_displayGroup", "ZKDisplayGroup")
    .method<&SXSoundbankController::openProductWebSite>("openProductWebSite")
    .method<&SXSoundbankController::openSoundbankInTuneDepot>("openSoundbankInTuneDepot");

SXSoundbankController* SXSoundbankController::getSharedController() {
    static SXSoundbankController* const controller = ZKNew<SXSoundbankController>().detach();
    return controller;
}

// -- The window

void SXSoundbankController::loadView() {
    loadViewFromUserInterface("SXSoundbankController"_zk);
    showCatalogue();
}

void SXSoundbankController::openWindow() {
    openWindowFromUserInterface("SXSoundbankController"_zk);
    showCatalogue();
}

void SXSoundbankController::showWindow() {
    constexpr double interval = 1;
    Inherited::showWindow();
    SXSoundbank::lookForSoundbanks();
    showCatalogue();
    if (!_refreshTimer)
        _refreshTimer = ZKTimer::scheduledTimerWithFunction(refresh, this, interval, true);
}

void SXSoundbankController::windowDidClose() {
    if (const ZKRef<ZKTimer> timer = std::exchange(_refreshTimer, nullptr))
        timer->invalidate();
    SXSoundbank::storeChangedSoundbanks();
    Inherited::windowDidClose();
}

// The group knows its delegate, and the other way round.
void SXSoundbankController::breakResponderChain() {
    if (const ZKRef<ZKDisplayGroup> displayGroup = std::exchange(_displayGroup, nullptr))
        displayGroup->breakResponderChain();
    Inherited::breakResponderChain();
}

void SXSoundbankController::showCatalogue() {
    if (_displayGroup)
        _displayGroup->setObjects(SXSoundbank::getSoundbanks());
}

void SXSoundbankController::refresh(void* controller) {
    auto* self = static_cast<SXSoundbankController*>(controller);
    if (!SXSoundbank::storeChangedSoundbanks() || !self->_displayGroup)
        return;
    self->showCatalogue(); // with what other programs have added
    self->_displayGroup->redisplay();
}

// -- Libraries that come

void SXSoundbankController::addSoundbank(ZKFilePath* path) {
    if (SXSoundbank::addSoundbankWithFilePath(path))
        showCatalogue();
}

void SXSoundbankController::showSoundbankAtPath(ZKFilePath* path) {
    showWindow();
    if (!SXSoundbank::getSoundbankForFilePath(path))
        addSoundbank(path);
    SXSoundbank* soundbank = SXSoundbank::getSoundbankForFilePath(path);
    if (soundbank && _displayGroup)
        _displayGroup->selectObject(soundbank);
}

// Who looks at a copy of a library does not want all songs to play from there.
void SXSoundbankController::openSoundbankFile(ZKFilePath* path) {
    if (SXSoundbank* soundbank = SXSoundbank::getSoundbankForFilePath(path)) {
        soundbank->setFilePathAndRegister(soundbank->isInPlace() ? soundbank->getFilePath() : path);
        SXSoundbank::storeChangedSoundbanks(); // until then, nothing is read of what other programs add
    } else if (!isWindowVisible()) {
        showSoundbankAtPath(path);
    }
}

// -- Libraries that go

bool SXSoundbankController::displayGroupShouldRemoveObjects(ZKDisplayGroup* group, ZKList* objects) {
    const auto textOf = [](const char* text) { return ZKLocalizedString(text, "Soundbank"); };
    return ZKApplication::getApplication()->runAlertPanel(
               nullptr, textOf("Would you really like to remove the sound library from this list?"), textOf("Yes"),
               textOf("No")) == 0;
}

void SXSoundbankController::displayGroupDidRemoveObjects(ZKDisplayGroup* group, ZKList* objects) {
    SXSoundbank::removeSoundbanks(objects);
}

// -- Actions

SXSoundbank* SXSoundbankController::getSelectedSoundbank() {
    return _displayGroup ? ZKCast<SXSoundbank>(_displayGroup->getSelectedObject()) : nullptr;
}

void SXSoundbankController::openProductWebSite(ZKAction* action) {
    SXSoundbank* soundbank = getSelectedSoundbank();
    if (ZKURL* page = soundbank ? soundbank->getProductWebSiteURL() : nullptr)
        ZKWorkspace::getSharedWorkspace()->openURL(page);
}

void SXSoundbankController::openSoundbankInTuneDepot(ZKAction* action) {
    SXSoundbank* soundbank = getSelectedSoundbank();
    if (!soundbank || !soundbank->getFilePath())
        return;
    SXFileBrowserController* tuneDepot = SXFileBrowserController::getSharedController();
    tuneDepot->showWindow();
    tuneDepot->selectFolderOfPath(soundbank->getFilePath());
}

bool SXSoundbankController::validateAction(ZKString* actionName) {
    return actionName->isEqualToCString("openProductWebSite") || Inherited::validateAction(actionName);
}

// -- Drops

namespace {

/// ZKFilePath; empty when none is dragged.
ZKRef<ZKList> getDraggedSoundbanks(ZKDraggingInfo* info) {
    ZKRef<ZKList> soundbanks = ZKNew<ZKList>();
    ZKPasteboard* pasteboard = info ? info->getPasteboard() : nullptr;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(pasteboard ? pasteboard->getFilePaths() : nullptr))
        if (SXSoundbank::isSoundbankFile(path))
            soundbanks->addObject(path);
    return soundbanks;
}

bool dragsSoundbanks(ZKDraggingInfo* info) { return getDraggedSoundbanks(info)->getCount() > 0; }

} // namespace

int32_t SXSoundbankController::dragEntered(ZKDraggingInfo* info) {
    return dragsSoundbanks(info) ? int32_t{ZKDraggingInfo::Generic} : Inherited::dragEntered(info);
}

int32_t SXSoundbankController::dragUpdated(ZKDraggingInfo* info) {
    return dragsSoundbanks(info) ? int32_t{ZKDraggingInfo::Generic} : Inherited::dragUpdated(info);
}

void SXSoundbankController::dragExited(ZKDraggingInfo* info) {
    if (!dragsSoundbanks(info))
        Inherited::dragExited(info);
}

bool SXSoundbankController::prepareDrop(ZKDraggingInfo* info) {
    return dragsSoundbanks(info) || Inherited::prepareDrop(info);
}

bool SXSoundbankController::performDrop(ZKDraggingInfo* info) {
    const ZKRef<ZKList> paths = getDraggedSoundbanks(info);
    if (paths->getCount() == 0)
        return Inherited::performDrop(info);
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths))
        addSoundbank(path);
    return true;
}
