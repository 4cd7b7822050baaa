/*
 * Lets the user choose how the selected notes are played: plain or processed, the material, and
 * for processed melodic notes also the algorithm, formant correction and period. The controls are
 * made once in loadView and kept; updateFromSelection then puts them into the view or takes them
 * out, according to what the notes have in common. It also remembers the mode and the last values
 * shown, which sendValue needs: the meaning of the material buttons depends on the mode, and
 * formant and period are sent as differences.
 */
#include "Common/Application/Inspectors/SXInspectorPlayAlgo.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKMatrixController.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <cmath>

ZK_DESCRIBE(SXInspectorPlayAlgo)
    .field<&SXInspectorPlayAlgo::_playbackModeMatrix>("_playbackModeMatrix")
    .field<&SXInspectorPlayAlgo::_timeModeMatrix>("_timeModeMatrix")
    .field<&SXInspectorPlayAlgo::_algorithmMatrix>("_algorithmMatrix")
    .field<&SXInspectorPlayAlgo::_formantCorrectionSlider>("_formantCorrectionSlider")
    .field<&SXInspectorPlayAlgo::_formantCorrectionLabel>("_formantCorrectionLabel")
    .field<&SXInspectorPlayAlgo::_periodMultipleLabel>("_periodMultipleLabel")
    .field<&SXInspectorPlayAlgo::_periodMultipleField>("_periodMultipleField");

namespace {

constexpr const char* playbackModeAction = "SXSelectPlaybackModeAction";
constexpr const char* materialAction = "SXSelectTimeModeAction";
constexpr const char* algorithmAction = "SXSelectPlayAlgorithmAction";
constexpr const char* formantAction = "SXTakeFormantCorrectionAction";
constexpr const char* periodAction = "SXTakePeriodMultipleAction";

// Selected index of a matrix in which no button is on.
constexpr int32_t none = -1;
constexpr int32_t isCentred = 2;

ZKString* text(const char* text) { return ZKLocalizedString(text, "PlayAlgorithm"); }

} // namespace

// -- Controls: which of them are there depends on what is played

void SXInspectorPlayAlgo::loadView() {
    Inherited::loadView();
    resizeView(440, 36);
    _playbackModeMatrix = newMatrix(playbackModeAction, {"Plain", "Playback Mode", {0, 0, 75, 16}},
                                    {"Processed", "Playback Mode", {0, 17, 75, 16}});
    _timeModeMatrix = newMatrix(materialAction, {"Percussive", "Audio Material", {81, 0, 90, 16}},
                                {"Melodic", "Audio Material", {81, 17, 90, 16}});
    _algorithmMatrix = newMatrix(algorithmAction, {"Smooth", "Algorithm Variation", {177, 0, 75, 16}},
                                 {"Crisp", "Playback Algorithm", {177, 17, 75, 16}});
    _formantCorrectionLabel = addLabel({258, 0, 85, 16}, text("Formant Corr."), isCentred);
    _formantCorrectionSlider = addControl<ZKSlider>({258, 18, 85, 14}, text("Formant Correction"), formantAction);
    _periodMultipleLabel = addLabel({352, 0, 55, 16}, text("Period"), isCentred);
    const ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setPrecision(0);
    formatter->setMinValue(1);
    formatter->setMaxValue(6);
    _periodMultipleField = addField({367, 16, 26, 18}, text("Period Multiplication"), periodAction, formatter);
    _periodMultipleField->setIsContinuous(false);
    // They come back when updateFromSelection finds processed melodic notes.
    hideMelodicControls();
}

// Makes two radio buttons of which one can be on. The order counts: the first gets index 0 and the
// second 1, and sendValue calculates with these. The buttons are not put into a view here;
// installControlsInView does that at an update.
ZKRef<ZKMatrixController> SXInspectorPlayAlgo::newMatrix(const char* actionName, const Choice& first,
                                                         const Choice& second) {
    ZKRef<ZKMatrixController> matrix = ZKNew<ZKMatrixController>();
    matrix->setActionName(ZKString::createStaticWithConstCString(actionName));
    matrix->setResponder(this);
    for (const Choice* choice : {&first, &second}) {
        const ZKRef<ZKRadioButton> button = ZKNew<ZKRadioButton>();
        button->setFrame(choice->frame);
        button->setTitle(text(choice->title));
        button->setToolTip(text(choice->toolTip));
        matrix->addControl(button);
    }
    matrix->setSelectedIndex(0);
    return matrix;
}

// The same two buttons serve plain and processed notes; only their titles change.
void SXInspectorPlayAlgo::nameMaterials(const char* first, const char* second) {
    ZKList* buttons = _timeModeMatrix->getControls();
    buttons->getObjectAtIndex<ZKControl>(0)->setTitle(text(first));
    buttons->getObjectAtIndex<ZKControl>(1)->setTitle(text(second));
}

// Updates come repeatedly, so a view that is already in place is not added again.
void SXInspectorPlayAlgo::show(ZKView* view) {
    if (view->getSuperview() != getView())
        getView()->addSubview(view);
}

// The members still hold the controls after they leave the view, so they can be shown again later.
// A view without a superview is skipped, which makes repeated calls harmless.
void SXInspectorPlayAlgo::hideMelodicControls() {
    _algorithmMatrix->removeControlsFromSuperview();
    for (ZKView* view : std::initializer_list<ZKView*>{_formantCorrectionLabel, _formantCorrectionSlider,
                                                       _periodMultipleLabel, _periodMultipleField})
        if (view->getSuperview())
            view->removeFromSuperview();
}

// -- What the notes have in common

void SXInspectorPlayAlgo::updateFromSelection(bool forced) {
    // Values in the common parameters: 0 means that the notes differ. The second pair is used for
    // the material, in either mode.
    enum { differ, plain, processed };
    enum { first = 1, second = 2 };
    if (!getOwnerView() || !_playbackModeMatrix)
        return;
    getView()->setNeedsDisplay();
    _playbackModeMatrix->installControlsInView(getView());
    auto* processedButton = _playbackModeMatrix->getControls()->getLastObject<ZKControl>();
    SXMelody* melody = getMelody();
    bool areAllDetected = false;
    // Null if there is no melody or it has no notes; the code below also expects null from a
    // melody that has some.
    SXPlayAlgorithmParams* common = melody && melody->getFirstNote()
                                        ? melody->getCommonPlayAlgorithmParams(getSelectedNotes(), &areAllDetected)
                                        : nullptr;
    // Processed playback can be chosen only if all the notes have been detected.
    processedButton->setIsEnabled(common && areAllDetected);
    // Read again in sendValue, where the material buttons mean different things for plain and
    // processed notes.
    _isPlain = !common || common->_playbackMode == plain;
    // With nothing in common to show, the second button is on but disabled; if the modes differ,
    // neither is on. In both cases there is no single mode that the other controls could belong
    // to, so they go.
    if (!common || common->_playbackMode == differ) {
        _playbackModeMatrix->setSelectedIndex(common ? none : 1);
        _timeModeMatrix->removeControlsFromSuperview();
        return hideMelodicControls();
    }
    _playbackModeMatrix->setSelectedIndex(_isPlain ? 0 : 1);
    if (_isPlain)
        nameMaterials("Original", "Sampler");
    else
        nameMaterials("Percussive", "Melodic");
    const int32_t material = _isPlain ? common->_plainVariation : common->_timeMode;
    _timeModeMatrix->installControlsInView(getView());
    // A material of 1 turns on button 0, a material of 2 button 1, and 0 none, as the notes
    // differ.
    _timeModeMatrix->setSelectedIndex(material == differ ? none : material == second ? 1 : 0);
    if (!_isPlain && material == second)
        showMelodicControls(common);
    else
        hideMelodicControls();
}

void SXInspectorPlayAlgo::showMelodicControls(SXPlayAlgorithmParams* common) {
    constexpr int32_t crisp = 1, smooth = 2; // as they sound: the classes of the modes are named the other way round
    _algorithmMatrix->installControlsInView(getView());
    const int32_t variation = common->_algorithmVariation;
    // The buttons stand in the opposite order to the values: 2 is the first button and 1 the
    // second. sendValue undoes this with 2 - index.
    _algorithmMatrix->setSelectedIndex(variation == smooth ? 0 : variation == crisp ? 1 : none);
    for (ZKView* view : std::initializer_list<ZKView*>{_formantCorrectionLabel, _formantCorrectionSlider,
                                                       _periodMultipleLabel, _periodMultipleField})
        show(view);
    // The medians stand for all selected notes, and are kept as the starting point for the
    // differences that sendValue sends.
    _lastFormantCorrection = getMelody()->getMedianFormantCorrection(getSelectedNotes());
    _formantCorrectionSlider->setFloatValue(_lastFormantCorrection);
    _lastPeriodMultiple = getMelody()->getMedianPeriodMultiple(getSelectedNotes());
    _periodMultipleField->setIntValue(_lastPeriodMultiple);
}

// -- What the user chooses

bool SXInspectorPlayAlgo::sendValue(ZKAction* action) {
    // Added for plain notes, so that one action covers both modes: the two material buttons send 1
    // and 2 for processed notes, 9 and 10 for plain ones.
    constexpr int32_t firstOfPlain = 8;
    if (isNamed(action, playbackModeAction)) {
        // Button 0 sends 1, plain, and button 1 sends 2, processed, as in updateFromSelection.
        sendChoice(action, _playbackModeMatrix->getSelectedIndex() + 1);
    } else if (isNamed(action, materialAction)) {
        sendChoice(action, _timeModeMatrix->getSelectedIndex() + 1 + (_isPlain ? firstOfPlain : 0));
    } else if (isNamed(action, algorithmAction)) {
        // Index 0 sends 2, smooth, and index 1 sends 1, crisp. No button sends 0.
        const int32_t index = _algorithmMatrix->getSelectedIndex();
        sendChoice(action, index == none ? 0 : 2 - index);
    } else if (isNamed(action, formantAction)) {
        // Sends how far the slider has moved since the last value: from 0.25 to 0.75 it sends 0.5.
        // The exchange stores the new position at once, so a continued movement isn't counted
        // twice.
        const float former = std::exchange(_lastFormantCorrection, _formantCorrectionSlider->getFloatValue());
        send(action, _lastFormantCorrection - former);
    } else if (isNamed(action, periodAction)) {
        // Also a difference, here from the last period shown: going from 2 to 4 gives 2.
        const int32_t difference = _periodMultipleField->getIntValue() - _lastPeriodMultiple;
        _lastPeriodMultiple += difference;
        // The half points away from zero, so that cutting to a whole number gives the difference
        // back: 2 is sent as 2.5 and -1 as -1.5. No change must not be sent, as it has no
        // direction for the half to take.
        if (difference != 0)
            send(action, static_cast<float>(difference) + std::copysign(0.5f, static_cast<float>(difference)));
    } else {
        return false;
    }
    return true;
}

// Goes through the members and not through the view, because hidden controls have no superview at
// that time. The tests for null cover an inspector whose view was never loaded.
void SXInspectorPlayAlgo::breakResponderChain() {
    for (ZKMatrixController* matrix : {_playbackModeMatrix.get(), _timeModeMatrix.get(), _algorithmMatrix.get()})
        if (matrix)
            matrix->breakResponderChain();
    for (ZKView* view : std::initializer_list<ZKView*>{_formantCorrectionLabel, _formantCorrectionSlider,
                                                       _periodMultipleLabel, _periodMultipleField})
        if (view)
            view->breakResponderChain();
    Inherited::breakResponderChain();
}
