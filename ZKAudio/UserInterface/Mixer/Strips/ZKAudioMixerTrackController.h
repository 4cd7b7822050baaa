#pragma once

#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Application/ZKResponder.h"

class ZKAudioMixerController;
class ZKAudioMixerControllerComponent;
class ZKAudioMixerTrackAuxController;
class ZKAudioMixerTrackEQController;
class ZKAudioMixerTrackIOController;
class ZKAudioMixerTrackInsertController;

/// A track's strip in the mixer's window. From the top down it has a row for each equalizer, each insert and each aux
/// of the mixer, and below them what the track itself is set to.
///
/// A strip serves one track after another. Rows that are not needed stay with it and are not seen.
class ZKAudioMixerTrackController : public ZKResponder {
    ZK_OBJECT(ZKAudioMixerTrackController, ZKResponder)
public:
    void initObject() override;
    void releaseObjects() override;
    ZKList* getPreviousResponders() override { return getComponents(); }

    /// Not retained.
    void setMixerController(ZKAudioMixerController* controller) { _mixerController = controller; }
    ZKAudioMixerController* getMixerController() const { return _mixerController; }
    ZKAudioMixerTrack* getTrack() const { return _track; }

    void addToView(ZKView* view);
    void removeFromView();
    bool isInstalled() const;
    void scrollToVisible();
    /// With a row for all that the mixer has, as long as the window shows that kind of rows.
    ZKSize getStripSize();
    /// Below all rows.
    float getIOHeight();
    /// From the bottom up.
    ZKList* getComponents();

    /// Shows the track as the strip of that place. Without one the strip lets go of all that it has shown.
    void updateStrip(ZKAudioMixerTrack* track, int32_t position);
    /// Gives the track the name that is being typed.
    void finishNaming();
    void updateMeter();
    void checkParameterChanges();

private:
    template <class Component>
    void addRow(ZKListOf<Component>& rows);
    template <class Component>
    void updateRows(ZKListOf<Component>& rows, int32_t count, bool areShown);
    void stackComponents();

    ZKRef<ZKAudioMixerTrack> _track;
    ZKAudioMixerController* _mixerController = nullptr;
    ZKListOf<ZKAudioMixerTrackEQController> _equalizerControllers;
    ZKListOf<ZKAudioMixerTrackInsertController> _insertControllers;
    ZKListOf<ZKAudioMixerTrackAuxController> _auxControllers;
    ZKRef<ZKAudioMixerTrackIOController> _ioController;
    ZKRef<ZKView> _trackView;
};
