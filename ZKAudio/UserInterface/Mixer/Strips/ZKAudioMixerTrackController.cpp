/*
 * Builds the strip of one track out of rows for equalizers, inserts and auxes, with the IO part
 * after them. updateStrip gives the strip its track and place, fits the rows to the mixer, and
 * lets stackComponents place and update what is installed. Rows are made when first needed and
 * kept, so a strip can be used for another track. The mixer controller has to be set before
 * getStripSize or updateStrip.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackController.h"

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackAuxController.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackEQController.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackIOController.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackInsertController.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <algorithm>

ZK_DESCRIBE(ZKAudioMixerTrackController);

void ZKAudioMixerTrackController::initObject() {
    Inherited::initObject();
    _trackView = ZKNew<ZKView>();
    _trackView->setFrame({0, 0, 100, 800});
    _ioController = ZKNew<ZKAudioMixerTrackIOController>();
    _ioController->setTrackController(this);
    _ioController->loadComponent();
    // One of each tells how high the rows are.
    addRow(_equalizerControllers);
    addRow(_insertControllers);
    addRow(_auxControllers);
}

void ZKAudioMixerTrackController::releaseObjects() {
    breakResponderChain();
    Inherited::releaseObjects();
}

// -- Its place

void ZKAudioMixerTrackController::addToView(ZKView* view) {
    ZKAssert(_trackView);
    ZKAssertNamed(!_trackView->getSuperview(), "_trackView->getSuperview() == 0");
    view->addSubview(_trackView);
}

void ZKAudioMixerTrackController::removeFromView() {
    ZKAssert(_trackView);
    ZKAssert(_trackView->getSuperview());
    _trackView->removeFromSuperview();
}

bool ZKAudioMixerTrackController::isInstalled() const { return _trackView && _trackView->getSuperview(); }

void ZKAudioMixerTrackController::scrollToVisible() {
    if (isInstalled())
        _trackView->getSuperview()->scrollRectToVisible(_trackView->getFrame());
}

// Hidden rows count for the width, so that the strips stay where they are.
ZKSize ZKAudioMixerTrackController::getStripSize() {
    // With an IO part of 100 by 300 and two inserts of 110 by 30, the strip is 110 wide, and 360
    // high with the inserts shown or 300 with them hidden.
    ZKAudioMixer* mixer = _mixerController->getMixer();
    ZKSize strip = _ioController->getSize();
    const auto add = [&](ZKSize row, bool areShown, int32_t count) {
        strip.width = std::max(strip.width, row.width);
        strip.height += areShown ? row.height * static_cast<float>(count) : 0;
    };
    // getFirst has a row even without a mixer, as initObject adds one of each kind.
    add(_equalizerControllers.getFirst()->getSize(), _mixerController->showsEqualizers(),
        mixer ? mixer->getNumberOfEqualizers() : 0);
    add(_insertControllers.getFirst()->getSize(), _mixerController->showsInserts(),
        mixer ? mixer->getNumberOfInserts() : 0);
    add(_auxControllers.getFirst()->getSize(), _mixerController->showsAuxs(), mixer ? mixer->getNumberOfAuxs() : 0);
    return strip;
}

float ZKAudioMixerTrackController::getIOHeight() { return _ioController->getSize().height; }

// -- Its parts

template <class Component>
void ZKAudioMixerTrackController::addRow(ZKListOf<Component>& rows) {
    const ZKRef<Component> row = ZKNew<Component>();
    row->setTrackController(this);
    row->loadComponent();
    rows.add(row);
}

// Rows are added but never removed. With four rows and a count of two, rows 2 and 3 leave the view
// and get slot -1; the same happens to all when the kind is hidden.
template <class Component>
void ZKAudioMixerTrackController::updateRows(ZKListOf<Component>& rows, int32_t count, bool areShown) {
    while (rows.getCount() < count)
        addRow(rows);
    for (int32_t index = 0; index < rows.getCount(); ++index) {
        const bool isShown = areShown && index < count;
        rows[index]->moveToView(isShown ? _trackView.get() : nullptr);
        rows[index]->showSlotAtIndex(isShown ? index : -1);
    }
}

// Lists the parts from the IO part back to the first equalizer: auxes, inserts and equalizers
// follow it, each kind in falling order.
ZKList* ZKAudioMixerTrackController::getComponents() {
    ZKRef<ZKList> components = ZKNew<ZKList>();
    for (ZKList* rows : {_equalizerControllers.get(), _insertControllers.get(), _auxControllers.get()})
        components->addObjectsFromList(rows);
    if (_ioController)
        components->addObject(_ioController);
    components->reverse();
    return components.autorelease();
}

void ZKAudioMixerTrackController::finishNaming() { _ioController->finishNaming(); }

void ZKAudioMixerTrackController::updateStrip(ZKAudioMixerTrack* track, int32_t position) {
    // Has to come before _track changes, while the strip still belongs to the track it showed so
    // far.
    if (track != _track)
        finishNaming();
    _track = track;
    ZKAudioMixer* mixer = track ? _mixerController->getMixer() : nullptr;
    updateRows(_equalizerControllers, mixer ? mixer->getNumberOfEqualizers() : 0, _mixerController->showsEqualizers());
    updateRows(_insertControllers, mixer ? mixer->getNumberOfInserts() : 0, _mixerController->showsInserts());
    updateRows(_auxControllers, mixer ? mixer->getNumberOfAuxs() : 0, _mixerController->showsAuxs());
    // Without a track or a mixer the rows are out of the view by now, and the IO part and the
    // frame stay as they were.
    if (!mixer)
        return;
    // Must precede stackComponents, which skips parts that aren't installed.
    _ioController->moveToView(_trackView);
    _trackView->setFrame(_mixerController->getTrackStripFrameAtIndex(position));
    stackComponents();
}

void ZKAudioMixerTrackController::stackComponents() {
    const ZKRef<ZKList> components = getComponents();
    float y = 0;
    // Counting down undoes the order of getComponents, so the equalizers come first, at 0. One
    // equalizer of 20, two inserts of 30 and one aux of 40 put the IO part at 120.
    for (int32_t index = components->getCount(); index-- > 0;) {
        auto* component = components->getObjectAtIndex<ZKAudioMixerControllerComponent>(index);
        if (!component->isInstalled())
            continue;
        const ZKSize size = component->getSize();
        component->setComponentFrame({0, y, size.width, size.height});
        component->update();
        y += size.height;
    }
}

void ZKAudioMixerTrackController::updateMeter() { _ioController->updateMeter(); }

// Asks all equalizer rows, hidden ones included.
void ZKAudioMixerTrackController::checkParameterChanges() {
    for (ZKAudioMixerTrackEQController* equalizer : _equalizerControllers)
        equalizer->checkParameterChanges();
}
