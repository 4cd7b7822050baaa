/*
 * Adds a choice of grid and of a reference track to the edit assistant panel. The chosen cell of
 * the matrix is an index into the grids table, and its divisions go both to the melody and,
 * converted to quanta, to the view. Since even the first preview changes the view's own setting,
 * that is saved before the base class takes over, and is put back for "No Grid" and when the user
 * gives up.
 */
#include "Common/Application/Assistants/SXEditAssistantPanel.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"

#include <algorithm>

ZK_DESCRIBE(SXQuantizeTimePanel)
    .field<&SXQuantizeTimePanel::_factorSlider>("_factorSlider")
    .field<&SXQuantizeTimePanel::_factorLabel>("_factorLabel")
    .field<&SXQuantizeTimePanel::_correctSelectedButton>("_correctSelectedButton")
    .field<&SXQuantizeTimePanel::_signatureMatrix>("_signatureMatrix")
    .field<&SXQuantizeTimePanel::_quantizeMasterPopUp>("_quantizeMasterPopUp");

namespace {

// Every division in the table below goes into this without remainder: 4 gives 3072, 12 gives 1024
// and 48 gives 256.
constexpr int32_t quantaInWholeNote = 12288;

struct Grid {
    int32_t divisions; ///< of a whole note; 0 leaves the notes where they want to be
    const char* title;
};
// The index of an entry is the tag of its cell, so the order must match the matrix. "No Grid" has
// to stay last, because noGrid is taken from the size of the table.
constexpr Grid grids[] = {{4, "1/4"},     {6, "1/4 T"}, {8, "1/8"},     {12, "1/8 T"}, {16, "1/16"},
                          {24, "1/16 T"}, {32, "1/32"}, {48, "1/32 T"}, {0, "No Grid"}};
constexpr int32_t noGrid = std::ssize(grids) - 1;

} // namespace

SXQuantizeTimePanel* SXQuantizeTimePanel::getSharedPanel() {
    static SXQuantizeTimePanel* const panel = ZKNew<SXQuantizeTimePanel>().detach();
    return panel;
}

ZKString* SXQuantizeTimePanel::getPanelTitle() { return ZKLocalizedString("Quantize Time", "QuantizeTimePanel"); }

void SXQuantizeTimePanel::loadView() {
    loadViewFromUserInterface("QuantizeTimePanel"_zk);
    useLargeFont(_factorLabel);
    updateLabels();
    for (int32_t index = 0; index < std::ssize(grids); ++index)
        if (ZKControl* cell = _signatureMatrix->getCellWithTag(index))
            cell->setTitle(ZKLocalizedString(grids[index].title, "QuantizeTimePanel"));
}

void SXQuantizeTimePanel::updateLabels() { _factorLabel->setObjectValue(_factorSlider->getObjectValue()); }

void SXQuantizeTimePanel::showForView(SXZoroView* view) {
    // Must be read before the inherited method runs, as its first preview already sets the view's
    // quanta.
    _savedQuantizeQuanta = view->getChosenQuantizeQuanta();
    getView();
    // Each showing begins without a grid, whatever was chosen last time.
    _signatureMatrix->setIntValue(noGrid);
    if (_quantizeMasterPopUp && view->getArrangement()) {
        SXArrangement* arrangement = view->getArrangement();
        // The first item stands for no track, so a track's item is its index plus 1: the track
        // with index 2 is item 3. chooseReferenceTrack subtracts it again.
        const ZKRef<ZKList> titles =
            ZKList::createWithObjects(ZKLocalizedString("No Reference Track", "QuantizeTimePanel"));
        for (const SXTrack* track : ZKEach<SXTrack>(arrangement->getTracks()))
            titles->addObject(track->getName());
        _quantizeMasterPopUp->setItemTitles(titles);
        _quantizeMasterPopUp->selectItemAtIndex(
            arrangement->getCurrentTrack() ? arrangement->getCurrentTrack()->getIndex() + 1 : 0);
    }
    Inherited::showForView(view);
}

void SXQuantizeTimePanel::applyToView(SXZoroView* view) {
    _savedQuantizeQuanta = view->getChosenQuantizeQuanta();
    Inherited::applyToView(view);
}

int32_t SXQuantizeTimePanel::getDivisions() const {
    // A value outside the table is moved to its nearest end: -1 would give 1/4, and 20 would give
    // "No Grid".
    return grids[std::clamp<int32_t>(_signatureMatrix->getIntValue(), 0, noGrid)].divisions;
}

void SXQuantizeTimePanel::applyCorrection(ZKList* notes) {
    const int32_t divisions = getDivisions();
    if (getMelody()) {
        getMelody()->quantizeTime(notes, _factorSlider->getFloatValue(), divisions);
        getZoroView()->redrawSecondaryView();
    }
    // 16 divisions give 12288 / 16 = 768 quanta. The test for 0 also keeps "No Grid" from dividing
    // by zero.
    getZoroView()->setQuantizeQuanta(divisions != 0 ? quantaInWholeNote / divisions : _savedQuantizeQuanta);
}

void SXQuantizeTimePanel::performAction(ZKAction* action) {
    if (action->getName() && action->getName()->isEqual("SXChooseQuantizeMasterAction"_zk))
        chooseReferenceTrack();
    else
        Inherited::performAction(action);
}

void SXQuantizeTimePanel::chooseReferenceTrack() {
    SXArrangement* arrangement = getZoroView()->getArrangement();
    if (!_quantizeMasterPopUp || !arrangement)
        return;
    const int32_t chosen = _quantizeMasterPopUp->getIntValue();
    // Item 0 clears the current track of the arrangement itself, not just a setting of the panel.
    // The preview is then made again with the new reference.
    arrangement->setCurrentTrack(chosen > 0 ? arrangement->getTrackAtIndex(chosen - 1) : nullptr);
    updatePreview();
}

void SXQuantizeTimePanel::cancel() {
    // The quanta are put back first, so that they are right when the inherited method shows the
    // notes again.
    getZoroView()->setQuantizeQuanta(_savedQuantizeQuanta);
    Inherited::cancel();
}
