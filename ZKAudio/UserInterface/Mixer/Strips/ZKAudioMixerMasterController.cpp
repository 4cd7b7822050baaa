/*
 * Lays out the master strip: the IO part at the position the mixer controller gives, and the rows
 * of the auxes stacked upward from there. All parts are made in initObject and wait outside the
 * view; updateLayout then installs, fills and places those the mixer has use for. It needs the
 * mixer controller and a superview, so setMixerController and addToView come first.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterController.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterAuxController.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerMasterIOController.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <algorithm>

ZK_DESCRIBE(ZKAudioMixerMasterController);

void ZKAudioMixerMasterController::initObject() {
    Inherited::initObject();
    _masterView = ZKNew<ZKView>();
    _masterView->setFrame({0, 0, 100, 800});
    _ioController = ZKNew<ZKAudioMixerMasterIOController>();
    _ioController->setMasterController(this);
    _ioController->loadComponent();
    // updateLayout goes through all of these by index, so there have to be mostAuxes of them.
    for (int32_t index = 0; index < mostAuxes; ++index) {
        const ZKRef<ZKAudioMixerMasterAuxController> aux = ZKNew<ZKAudioMixerMasterAuxController>();
        aux->setMasterController(this);
        aux->loadComponent();
        _auxControllers.add(aux);
    }
}

void ZKAudioMixerMasterController::releaseObjects() {
    // Done while the fields still hold the parts that getPreviousResponders lists.
    breakResponderChain();
    Inherited::releaseObjects();
}

ZKList* ZKAudioMixerMasterController::getPreviousResponders() {
    ZKRef<ZKList> responders = ZKNew<ZKList>();
    responders->addObjectsFromList(_auxControllers);
    if (_ioController)
        responders->addObject(_ioController);
    return responders.autorelease();
}

void ZKAudioMixerMasterController::addToView(ZKView* view) {
    ZKAssert(view);
    ZKAssert(_masterView);
    ZKAssertNamed(!_masterView->getSuperview(), "_masterView->getSuperview() == 0");
    view->addSubview(_masterView);
}

void ZKAudioMixerMasterController::updateLayout() {
    ZKAssert(_masterView && _masterView->getSuperview());
    const ZKRect area = _masterView->getSuperview()->getBounds();
    const ZKSize margin = _mixerController->getMargin();
    _masterView->setFrame({area.x + margin.width, area.y + margin.height, area.width, area.height});

    ZKAudioMixer* mixer = _mixerController->getMixer();
    const float top = _mixerController->getIOPosition();
    _ioController->moveToView(mixer ? _masterView.get() : nullptr);
    _ioController->setComponentFrame({0, top, area.width, area.height});
    if (mixer)
        _ioController->update();

    // Zero without a mixer or with the auxes hidden; a mixer with ten shows its first eight.
    const int32_t auxCount = mixer && _mixerController->showsAuxs() ? std::min(mixer->getNumberOfAuxs(), mostAuxes) : 0;
    for (int32_t index = 0; index < mostAuxes; ++index) {
        ZKAudioMixerMasterAuxController* aux = _auxControllers[index];
        const bool isShown = index < auxCount;
        aux->moveToView(isShown ? _masterView.get() : nullptr);
        // Set before update, which shows it; a hidden row lets go of its aux.
        aux->setAux(isShown ? mixer->getAuxAtIndex(index) : nullptr);
        const ZKSize size = aux->getSize();
        // The last aux ends where the IO part begins. With top at 600 and three rows of 40, they
        // start at 480, 520 and 560.
        aux->setComponentFrame({0, top - size.height * static_cast<float>(auxCount - index), size.width, size.height});
        if (isShown)
            aux->update();
    }
}

void ZKAudioMixerMasterController::updateMeters() { _ioController->updateMeters(); }
