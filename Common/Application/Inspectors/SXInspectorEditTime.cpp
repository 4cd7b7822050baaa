/*
 * Offers the track that quantizing refers to and, in the derived inspector, the quantize amount of
 * the selected notes. The derived class adds its field to the pop-up of the base class, refills
 * that pop-up through listTracks, and passes actions it doesn't know to the base class. The pop-up
 * exists only if the editor allows notes to be edited, so listTracks and sendValue test for it.
 */
#include "Common/Application/Inspectors/SXInspectorEditTime.h"

#include "Common/Application/Inspectors/SXNoteInspectorControls.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <algorithm>

ZK_DESCRIBE(SXInspectorEditTime);
ZK_DESCRIBE(SXInspectorEditQuant);

// -- The track that others follow

void SXInspectorEditTime::loadView() {
    Inherited::loadView();
    if (!getEditor() || !getEditor()->canEditNotes())
        return;
    constexpr float width = 110;
    // Placed against the right edge: in a view 400 wide it starts at 400 - 1 - 110 = 289. The mask
    // leaves the left margin free to change, so it stays at that edge.
    const ZKRect bounds = getView()->getBounds();
    _quantizeMasterPopUp = addControl<ZKPopUpButton>({bounds.width - 1 - width, 0, width, 20},
                                                     ZKLocalizedString("Select Quantize Master Track", "EditorWindow"),
                                                     "SXTakeQuantizeSourceAction");
    _quantizeMasterPopUp->setAutoresizingMask(ZKViewMinXMargin | ZKViewMaxYMargin);
}

void SXInspectorEditTime::updateFromSelection(bool forced) { listTracks(); }

// Refills the pop-up and selects the current track. The titles must keep the order of getTracks,
// because the selected item is worked out from an index in that list.
void SXInspectorEditTime::listTracks() {
    constexpr float greatestWidth = 200;
    SXArrangement* arrangement = getArrangement();
    if (!arrangement || !_quantizeMasterPopUp)
        return;
    const ZKRef<ZKList> titles = ZKList::createWithObjects(ZKLocalizedString("No Reference Track", "EditorWindow"));
    for (const SXTrack* track : ZKEach<SXTrack>(arrangement->getTracks()))
        titles->addObject(track->getName());
    _quantizeMasterPopUp->setItemTitles(titles);
    // "No Reference Track" takes item 0, so the track with index 0 is item 1.
    _quantizeMasterPopUp->selectItemAtIndex(
        arrangement->getTracks()->getIndexOfObjectIdenticalTo(arrangement->getCurrentTrack()) + 1);
    ZKRect frame = _quantizeMasterPopUp->getFrame();
    // Widens the pop-up to the left, with its right edge fixed, up to a width of 200. At 110 wide,
    // a fitting width of 150 moves it 40 to the left, and one of 260 only 90. It is not made
    // narrower again for shorter names.
    const float missing = std::min(_quantizeMasterPopUp->getFittingSize().width, greatestWidth) - frame.width;
    if (missing > 0)
        _quantizeMasterPopUp->setFrame({frame.x - missing, frame.y, frame.width + missing, frame.height});
}

bool SXInspectorEditTime::sendValue(ZKAction* action) {
    if (!isNamed(action, "SXTakeQuantizeSourceAction") || !_quantizeMasterPopUp)
        return false;
    sendChoice(action, _quantizeMasterPopUp->getIntValue());
    return true;
}

// -- And how closely

void SXInspectorEditQuant::loadView() {
    Inherited::loadView();
    if (!getOwnerView())
        return;
    const ZKRef<ZKPerCentFormatter> formatter = ZKNew<ZKPerCentFormatter>();
    formatter->setPrecision(1);
    formatter->setPositivePrefix("+"_zk);
    // The field holds a ratio from 0 to 1, which the formatter writes as a percentage.
    formatter->setMinValue(0);
    formatter->setMaxValue(1);
    _quantizeAmountField = addField({0, 0, 90, 18}, ZKLocalizedString("Selected Notes Quantise Amount", "EditorWindow"),
                                    "SXTakeQuantizeAmountAction", formatter);
}

void SXInspectorEditQuant::updateFromSelection(bool forced) {
    if (!_quantizeAmountField || !getArrangement())
        return;
    // The base class lists the tracks at each update, this one only at forced ones.
    if (forced)
        listTracks();
    const bool hasNotes = getMelody() && hasSelectedNotes();
    _quantizeAmountField->setIsEnabled(hasNotes);
    // Several notes are represented by their median; without notes the field is disabled and shows
    // 0.
    _quantizeAmountField->setFloatValue(hasNotes ? getMelody()->getMedianQuantizeRatio(getSelectedNotes()) : 0);
}

bool SXInspectorEditQuant::sendValue(ZKAction* action) {
    if (!isNamed(action, "SXTakeQuantizeAmountAction"))
        return Inherited::sendValue(action);
    send(action, _quantizeAmountField->getFloatValue());
    return true;
}
