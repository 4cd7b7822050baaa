/*
 * Supplies what is special about correcting pitch: two sliders hold the parameters, updateLabels
 * shows their values, and applyCorrection passes both to the melody, while the base class decides
 * when that is previewed, taken back or kept.
 */
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Model/Melody/SXMelody.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKSlider.h"

ZK_DESCRIBE(SXCorrectPitchPanel)
    .field<&SXCorrectPitchPanel::_centerSlider>("_centerSlider")
    .field<&SXCorrectPitchPanel::_centerLabel>("_centerLabel")
    .field<&SXCorrectPitchPanel::_alignLabel>("_alignLabel")
    .field<&SXCorrectPitchPanel::_alignSlider>("_alignSlider")
    .field<&SXCorrectPitchPanel::_correctSelectedButton>("_correctSelectedButton");

SXCorrectPitchPanel* SXCorrectPitchPanel::getSharedPanel() {
    // One panel serves all calls, so the sliders still have their values when a correction is
    // applied once more.
    static SXCorrectPitchPanel* const panel = ZKNew<SXCorrectPitchPanel>().detach();
    return panel;
}

ZKString* SXCorrectPitchPanel::getPanelTitle() { return ZKLocalizedString("Correct Pitch", "CorrectPitchPanel"); }

void SXCorrectPitchPanel::loadView() {
    loadViewFromUserInterface("CorrectPitchPanel"_zk);
    useLargeFont(_centerLabel);
    useLargeFont(_alignLabel);
    // The labels must agree with the sliders before the user has moved one.
    updateLabels();
}

void SXCorrectPitchPanel::updateLabels() {
    _centerLabel->setObjectValue(_centerSlider->getObjectValue());
    _alignLabel->setObjectValue(_alignSlider->getObjectValue());
}

void SXCorrectPitchPanel::applyCorrection(ZKList* notes) {
    if (getMelody())
        getMelody()->correctPitch(notes, _centerSlider->getFloatValue(), _alignSlider->getFloatValue());
}
