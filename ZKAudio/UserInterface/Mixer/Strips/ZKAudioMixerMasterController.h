#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Application/ZKResponder.h"

class ZKAudioMixerController;
class ZKAudioMixerMasterAuxController;
class ZKAudioMixerMasterIOController;

/// The master strip of the mixer's window: the main output, and above it the auxes, each beside its sends in the
/// tracks' strips.
class ZKAudioMixerMasterController : public ZKResponder {
    ZK_OBJECT(ZKAudioMixerMasterController, ZKResponder)
public:
    void initObject() override;
    void releaseObjects() override;
    ZKList* getPreviousResponders() override;

    /// Not retained.
    void setMixerController(ZKAudioMixerController* controller) { _mixerController = controller; }
    ZKAudioMixerController* getMixerController() const { return _mixerController; }

    void addToView(ZKView* view);
    /// Shows what the mixer has.
    void updateLayout();
    void updateMeters();

private:
    /// Mixers may have more.
    static constexpr int32_t mostAuxes = 8;

    ZKAudioMixerController* _mixerController = nullptr;
    ZKListOf<ZKAudioMixerMasterAuxController> _auxControllers;
    ZKRef<ZKAudioMixerMasterIOController> _ioController;
    ZKRef<ZKView> _masterView;
};
