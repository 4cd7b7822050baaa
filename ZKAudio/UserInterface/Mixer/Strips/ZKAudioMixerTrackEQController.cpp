/*
 * Ties one row of controls in a track's strip to one equalizer of that track, in both directions.
 * showSlotAtIndex picks the equalizer and registers _parameterChanges with its processor;
 * checkParameterChanges then asks for those flags and calls update, which copies the processor's
 * values into the controls. performAction goes the other way: it writes the used control's value
 * to the equalizer, names the edit and posts the track's active processors. _processor is what the
 * equalizer held when the slot was last shown, so it can lag behind _equalizer->getProcessor()
 * right after a type is chosen.
 */
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioMixerTrackEQController.h"

#include "ZKAudio/Effects/ZKHiShelfEqualizer.h"
#include "ZKAudio/Effects/ZKLoShelfEqualizer.h"
#include "ZKAudio/Effects/ZKPeakingEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerEqualizer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKEQFreqFormatter.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKEQQFormatter.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"

ZK_DESCRIBE(ZKAudioMixerTrackEQController)
    .toOne<&ZKAudioMixerTrackEQController::_gainControl>("_gainControl", "ZKControl")
    .toOne<&ZKAudioMixerTrackEQController::_freqControl>("_freqControl", "ZKControl")
    .toOne<&ZKAudioMixerTrackEQController::_qControl>("_qControl", "ZKSlider")
    .toOne<&ZKAudioMixerTrackEQController::_popUp>("_popUp", "ZKPopUpButton")
    .toOne<&ZKAudioMixerTrackEQController::_bypassButton>("_bypassButton", "ZKButton");

namespace {

// Returns the base type, so that the makers of all three equalizers fit the same function pointer
// in the table.
template <class Equalizer>
ZKRef<ZKParametricEqualizer> make() {
    return ZKNew<Equalizer>();
}

struct EqualizerType {
    const char* classname;
    ZKRef<ZKParametricEqualizer> (*make)();
    float leastQ; ///< in octaves, as its control has it
    float greatestQ;
};

/// In the order of the menu, after the entry for none.
constexpr EqualizerType types[] = {
    {"ZKHiShelfEqualizer", make<ZKHiShelfEqualizer>, -1.3f, -0.3f},
    {"ZKPeakingEqualizer", make<ZKPeakingEqualizer>, -5, 5},
    {"ZKLoShelfEqualizer", make<ZKLoShelfEqualizer>, -1.3f, -0.3f},
};

ZKFormatter* getGainFormatter() {
    // Made on first use and shared by all rows. detach gives up the reference without releasing
    // it, so the formatter lives as long as the program.
    static ZKNumberFormatter* const formatter = [] {
        ZKRef<ZKNumberFormatter> made = ZKNew<ZKNumberFormatter>();
        made->setPrecision(1);
        made->setUnit("db");
        made->setPositivePrefix("+"_zk);
        made->setNegativePrefix("-"_zk);
        return made.detach();
    }();
    return formatter;
}

} // namespace

void ZKAudioMixerTrackEQController::initObject() {
    Inherited::initObject();
    _parameterChanges = ZKNew<ZKStorage>();
}

void ZKAudioMixerTrackEQController::releaseObjects() {
    // Stops observing while _parameterChanges still exists; the processor may outlive this row and
    // must not keep its storage as an observer.
    setEqualizerProcessor(nullptr);
    Inherited::releaseObjects();
}

ZKString* ZKAudioMixerTrackEQController::getUIDocumentName() { return "AudioMixerTrackEQ"_zk; }

void ZKAudioMixerTrackEQController::loadComponent() {
    Inherited::loadComponent();
    const ZKRef<ZKFormatter> frequencyFormatter = ZKNew<ZKEQFreqFormatter>();
    const ZKRef<ZKFormatter> qFormatter = ZKNew<ZKEQQFormatter>();
    const std::pair<ZKControl*, ZKFormatter*> controls[] = {
        {_gainControl, getGainFormatter()}, {_freqControl, frequencyFormatter}, {_qControl, qFormatter}};
    for (const auto& [control, formatter] : controls) {
        if (!control)
            continue;
        control->setToolTipFormatter(formatter);
        control->setDefaultObjectValue(ZKNumber::createWithFloat(0));
    }
}

// -- Which equalizer it shows

void ZKAudioMixerTrackEQController::showSlotAtIndex(int32_t index) {
    // The track is asked only for a real place, so -1 works even when the strip has no track.
    _equalizer = index >= 0 ? getTrack()->getEqualizerAtIndex(index) : nullptr;
    setEqualizerProcessor(_equalizer ? ZKCast<ZKParametricEqualizer>(_equalizer->getProcessor()) : nullptr);
}

void ZKAudioMixerTrackEQController::setEqualizerProcessor(ZKParametricEqualizer* processor) {
    // The same processor again keeps its registration.
    if (processor == _processor)
        return;
    if (_processor)
        _processor->removeParameterObserver(_parameterChanges);
    // The old processor has to lose the observer before this assignment, as afterwards there is no
    // pointer to it here. At most one processor at a time is observed on behalf of this row.
    _processor = processor;
    if (_processor)
        _processor->addParameterObserver(_parameterChanges);
    if (auto* formatter = _freqControl ? ZKCast<ZKEQFreqFormatter>(_freqControl->getToolTipFormatter()) : nullptr)
        formatter->setProcessor(processor);
}

void ZKAudioMixerTrackEQController::checkParameterChanges() {
    bool isChanged = false;
    // |= does not short-circuit, so every parameter is asked about on each pass even after one has
    // changed, and several changes together lead to a single update.
    for (int32_t index = 0; _processor && index < ZKParametricEqualizer::ParameterCount; ++index)
        isChanged |= ZKAudioProcessor::takeParameterChange(_parameterChanges, index);
    if (isChanged)
        update();
}

// -- From the equalizer to the controls

void ZKAudioMixerTrackEQController::update() {
    if (!getTrack())
        return;
    updateType();
    updateControl(_gainControl, ZKParametricEqualizer::Gain);
    updateControl(_freqControl, ZKParametricEqualizer::Frequency);
    updateControl(_qControl, ZKParametricEqualizer::Q);
    if (_bypassButton) {
        // The button is lit while the equalizer works, the opposite of the bypass flag. _equalizer
        // can be used here because showSlotAtIndex takes a processor from it and clears both
        // together.
        _bypassButton->setIntValue(_processor && !_equalizer->isBypassing());
        _bypassButton->setIsEnabled(_processor);
    }
}

void ZKAudioMixerTrackEQController::updateType() {
    if (_popUp)
        _popUp->setMenu(getMixerController()->getEqualizerTypeMenu());
    if (!_processor && _popUp)
        _popUp->selectItemAtIndex(0);
    for (int32_t index = 0; _processor && index < std::ssize(types); ++index) {
        const EqualizerType& type = types[index];
        if (!_processor->getClassDescription()->getClassname()->isEqualToCString(type.classname))
            continue;
        // Entry 0 of the menu is the one for none, so types[0] is entry 1 and types[2] is entry 3.
        if (_popUp)
            _popUp->selectItemAtIndex(index + 1);
        // Comparing the lower end is enough, since types with the same leastQ also share
        // greatestQ. Between the two shelves nothing is set; from a shelf to peaking, -1.3 differs
        // from -5 and the whole range is replaced.
        if (_qControl && _qControl->getMinFloatValue() != type.leastQ) {
            _qControl->setMinFloatValue(type.leastQ);
            _qControl->setMaxFloatValue(type.greatestQ);
            // The default has to lie within the range: min(0, 5) gives 0 for peaking, but min(0,
            // -0.3) gives -0.3 for the shelves, whose range ends below 0.
            _qControl->setDefaultObjectValue(ZKNumber::createWithFloat(std::min(0.0f, type.greatestQ)));
        }
    }
}

// The hand that holds a control is ahead of the equalizer.
void ZKAudioMixerTrackEQController::updateControl(ZKControl* control, int32_t parameter) {
    if (!control)
        return;
    control->setIsEnabled(_processor);
    if (!_processor)
        control->setFloatValue(0);
    else if (!control->getIsPressed())
        control->setFloatValue(_processor->getParameterValue(parameter));
}

// -- From the controls to the equalizer

void ZKAudioMixerTrackEQController::performAction(ZKAction* action) {
    if (!isSentByControl(action) || !getTrack())
        return Inherited::performAction(action);
    const ZKControl* control = action->getControl();
    if (control == _popUp)
        selectType(_popUp->getIntValue());
    else if (control == _gainControl)
        editParameter(_gainControl, ZKParametricEqualizer::Gain, "Edit Equalizer Gain");
    else if (control == _freqControl)
        editParameter(_freqControl, ZKParametricEqualizer::Frequency, "Edit Equalizer Frequency");
    else if (control == _qControl)
        editParameter(_qControl, ZKParametricEqualizer::Q, "Edit Equalizer Q");
    else if (control == _bypassButton)
        switchEqualizer(_bypassButton->getIntValue());
    // Comes after the edit, so that the notification carries the new state, such as an equalizer
    // that has just been added or bypassed.
    reportActiveEqualizers();
}

void ZKAudioMixerTrackEQController::selectType(int32_t index) {
    // Holds the equalizer for the whole method, whatever happens to _equalizer while the processor
    // is replaced.
    const ZKRef<ZKAudioMixerEqualizer> equalizer = _equalizer;
    // An index equal to the number of types is valid, because the entry for none shifts them by
    // one: with three types the menu runs from 0 to 3.
    if (!equalizer || index < 0 || index > std::ssize(types))
        return;
    // Entry 2, for example, makes types[1], the peaking equalizer. Entry 0 takes the processor out
    // and leaves the slot empty.
    equalizer->setProcessor(index > 0 ? types[index - 1].make() : nullptr);
    updateFreeSlots();
    nameEdit(index > 0 ? "Select Equalizer" : "Remove Equalizer");
}

void ZKAudioMixerTrackEQController::editParameter(ZKControl* control, int32_t parameter, const char* editName) {
    if (!_processor)
        return;
    _processor->editParameterAtIndex(control->getFloatValue(), parameter);
    nameEdit(editName);
}

void ZKAudioMixerTrackEQController::switchEqualizer(bool isOn) {
    if (!_processor)
        return;
    _equalizer->setIsBypassing(!isOn);
    nameEdit(isOn ? "Enable Equalizer" : "Disable Equalizer");
}

// The graph shows them, and the track sounds while the user works at them.
void ZKAudioMixerTrackEQController::reportActiveEqualizers() {
    ZKAudioMixerTrack* track = getTrack();
    if (!track)
        return;
    const ZKRef<ZKList> processors = ZKNew<ZKList>();
    // Slots without an equalizer or a processor are skipped, and so are those that are bypassed.
    for (int32_t index = 0; index < getMixer()->getNumberOfEqualizers(); ++index)
        if (const ZKAudioMixerEqualizer* equalizer = track->getEqualizerAtIndex(index);
            equalizer && equalizer->getProcessor() && !equalizer->isBypassing())
            processors->addObject(equalizer->getProcessor());

    // Stays null when no equalizer is active. The notification is posted all the same, so
    // observers also learn that there is nothing left to show.
    ZKRef<ZKDictionary> userInfo;
    if (processors->getCount() > 0) {
        userInfo = ZKNew<ZKDictionary>();
        userInfo->setObjectForKey(track->getTitle() ? track->getTitle() : ""_zk, "title"_zk);
        userInfo->setObjectForKey(processors, "processors"_zk);
        // May name a processor that is not in the list: if this equalizer is bypassed while
        // another one of the track is active, it is still the current one.
        if (_equalizer && _equalizer->getProcessor()) // the strip shows it only later
            userInfo->setObjectForKey(_equalizer->getProcessor(), "currentProcessor"_zk);
        getMixer()->setPermanentlyProcessedTrack(track);
    }
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAudioMixerSelectedEqualizerNotification"_zk, this,
                                                               userInfo);
}
