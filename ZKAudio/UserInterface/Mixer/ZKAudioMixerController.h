#pragma once

#include "ZKUserInterface/Controllers/ZKWindowController.h"

class ZKAudioMixer;

/// The mixer's window: a strip for each track, and the master strip beside them.
///
///     ZKAudioMixerController::getSharedController()->setMixer(mixer);
///     ZKAudioMixerController::getSharedController()->showMixer();
class ZKAudioMixerController : public ZKWindowController {
    ZK_OBJECT(ZKAudioMixerController, ZKWindowController)
public:
    /// The only one of the process, made when it is first asked for.
    static ZKAudioMixerController* getSharedController();
    /// Lets the classes of the window and of its model be found by their names.
    static void registerMixerClasses();

    /// Null when there is none to show.
    void setMixer(ZKAudioMixer* mixer);
    ZKAudioMixer* getMixer() const { return _mixer; }
    void showMixer();
    void showWindow() override { showMixer(); }

private:
    ZKRef<ZKAudioMixer> _mixer;
};
