/*
 * Builds the window's controls and fills them from the tone scale. openWindow makes the narrow
 * part; setEditing adds or removes the wide one. Controls made by addControl reach this controller
 * through action names, while the key columns call it directly. After a change updateDisplay reads
 * the values from _toneScale again, so what a field shows is no second store of the tuning. In the
 * lists of twelve fields, index, tag and row are the same number, and both the display and the
 * actions depend on that.
 */
#include "Common/Application/ToneScales/ZTToneScaleController.h"
#include "Common/Application/ToneScales/ZTToneScaleKeyView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Windows/ZKWindow.h"
#include "ZKUserInterface/Windows/ZKWindowPlace.h"

#include <cmath>

// The panel: a narrow one for the key and the pitch, and beside it, while the user edits the tuning, what each step is.

namespace {

// The wide size only adds room at the right: the narrow controls end at x 110, those for editing
// begin at 140.
constexpr ZKSize narrowSize{120, 450};
constexpr ZKSize wideSize{380, 450};
constexpr float rowHeight = 26;
// y grows downwards. Row 0 is at 380 and row 11 at 380 - 11 * 26 = 94. The key columns begin at 93
// with buttons 20 high, so a field of 18 sits in the middle of its button, 1 from either edge.
constexpr float lowestRowY = 380;
constexpr float topOfRows = 93;
constexpr float fieldHeight = 18;
constexpr int32_t centred = 2;
constexpr int32_t atTheRight = 1;

ZKString* getText(const char* text) { return ZKLocalizedString(text, "ToneScale"); }

// Items follow the order of the list, so an index in the pop-up can be used for the list. A tone
// scale without a name still gets an item, or those after it would shift.
void addNames(ZKPopUpButton* popUp, ZKList* toneScales) {
    for (ZTToneScale* toneScale : ZKEach<ZTToneScale>(toneScales))
        popUp->addItemWithTitle(toneScale->getScaleName() ? toneScale->getScaleName() : ""_zk);
}

/// To the nearest whole number, halves away from 0.
float roundCents(float cents) { return std::copysign(std::trunc(std::abs(cents) + 0.5f), cents) + 0.0f; }

} // namespace

// -- Controls

template <class Control>
ZKRef<Control> ZTToneScaleController::addControl(ZKRect frame, const char* actionName) {
    ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    control->setResponder(this);
    control->setActionName(ZKString::createStaticWithConstCString(actionName));
    getWindow()->addSubview(control);
    // removeEditControls finds what it has to take away through this list, so whatever is built
    // during editing must be in it.
    if (_isEditing)
        _editViews.add(control);
    return control;
}

ZKRef<ZKButton> ZTToneScaleController::addButton(ZKRect frame, const char* title, const char* actionName) {
    ZKRef<ZKButton> button = addControl<ZKButton>(frame, actionName);
    button->setTitle(getText(title));
    return button;
}

// A column has no action name, as its clicks call the controller according to the kind. Twelve
// rows of 26 make it 312 high, level with the fields beside it.
ZKRef<ZTToneScaleKeyView> ZTToneScaleController::addKeyView(float x, float width, int32_t kind) {
    ZKRef<ZTToneScaleKeyView> view = ZKNew<ZTToneScaleKeyView>();
    view->setFrame({x, topOfRows, width, noteCount * rowHeight});
    view->setController(this, kind);
    view->setEditable(true);
    getWindow()->addSubview(view);
    if (_isEditing)
        _editViews.add(view);
    return view;
}

void ZTToneScaleController::addFields(ZKListOf<ZKTextField>& fields, float x, float width, const char* actionName,
                                      ZKFormatter* formatter) {
    // Fields are appended in row order, so that the tag finds the field again. The list must be
    // empty beforehand, or the tag would lead to older fields.
    for (int32_t row = 0; row < noteCount; ++row) {
        const float y = lowestRowY - rowHeight * static_cast<float>(row);
        const ZKRef<ZKTextField> field = addControl<ZKTextField>({x, y, width, fieldHeight}, actionName);
        field->setFormatter(formatter);
        field->setTextAlignment(atTheRight); // so that numbers of different length can be compared
        field->setTag(row);
        fields.add(field);
    }
}

void ZTToneScaleController::openWindow() {
    // Comes first, since addFields appends to its list and _isEditing has to be false while the
    // narrow part is built.
    forgetControls();
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Closable | ZKWindow::Floating | ZKWindow::DoubleBuffered);
    getWindow()->setWidthSizable(false);
    getWindow()->setHeightSizable(false);
    getWindow()->setContentSize(narrowSize);
    getWindow()->setTitle(getText("Tone Scale"));
    buildControls();
    updateDisplay();
}

void ZTToneScaleController::buildControls() {
    _keyView = addKeyView(10, 50, ZTToneScaleKeyView::Key);
    const ZKRef<ZKNumberFormatter> frequency = ZKNew<ZKNumberFormatter>();
    frequency->setPrecision(0);
    // Whole hertz from 1 upwards; the twelve fields share this formatter.
    frequency->setMinValue(1);
    addFields(_frequencyFields, 70, 40, "SXTakeCurrentScaleFreqAction", frequency);
    const ZKRef<ZKLabel> label = addControl<ZKLabel>({10, 419, 60, fieldHeight}, "");
    label->setTextAlignment(centred);
    label->setTitle(getText("Offset:"));
    _offsetField = addControl<ZKTextField>({70, 419, 40, fieldHeight}, "SXToneScaleTakeCentOffsetAction");
    _offsetField->setTextAlignment(atTheRight);
    constexpr float farthestOffset = 600; // half an octave, in cents
    const ZKRef<ZKNumberFormatter> offset = ZKNew<ZKNumberFormatter>();
    offset->setPrecision(0);
    offset->setMinValue(-farthestOffset);
    offset->setMaxValue(farthestOffset);
    _offsetField->setFormatter(offset);
    _templatePopUp = addControl<ZKPopUpButton>({10, 10, 100, 21}, "SXTakeScaleStepTemplateTypeAction");
    // Stands for the case that no template fits. It takes index 0, so each template is one item
    // further on than in the catalogue.
    _templatePopUp->addItemWithTitle("- - -"_zk);
    addNames(_templatePopUp, getCatalogue()->getScaleTemplates());
    // Made last, because updateDisplay takes this button as the sign that the controls exist.
    _editButton = addButton({10, 40, 100, 21}, "Edit...", "SXShowScaleEditViewAction");
}

void ZTToneScaleController::setEditing(bool isEditing) {
    // The controls go into the window, so it has to be open.
    ZKAssert(getWindow());
    // Set before building, as addControl and addKeyView look at it to decide whether a view
    // belongs to _editViews.
    _isEditing = isEditing;
    if (isEditing)
        buildEditControls();
    else
        removeEditControls();
    _editButton->setTitle(isEditing ? getText("Finish Edit") : getText("Edit"));
    getWindow()->setContentSize(isEditing ? wideSize : narrowSize);
    // Follows the change of size, since the wider window may reach beyond the area.
    getWindow()->fitIntoArea(ZKGetAreaForWindow(getWindow()));
    updateDisplay();
}

void ZTToneScaleController::buildEditControls() {
    _editKeyViews.add(addKeyView(140, 30, ZTToneScaleKeyView::ScaleSteps));
    addFields(_stepCentFields, 175, 50, "SXTakeScaleRelationCentAction", nullptr);
    _editKeyViews.add(addKeyView(250, 30, ZTToneScaleKeyView::TuningRoot));
    _editKeyViews.add(addKeyView(285, 30, ZTToneScaleKeyView::ReferenceNote));
    addFields(_noteRelationFields, 320, 50, "SXTakeNoteRelationChangeAction", nullptr);
    addButton({140, 419, 70, fieldHeight}, "New", "SXNewCustomScaleAction");
    addButton({220, 419, 70, fieldHeight}, "Open", "SXOpenScaleAction");
    addButton({300, 419, 70, fieldHeight}, "Save", "SXSaveScaleAction");
    _tuningPopUp = addControl<ZKPopUpButton>({140, 10, 120, 21}, "SXTakeScaleTypeAction");
    fillTuningPopUp();
    // Has no action of its own: takeTuning reads it when a tuning is chosen. It starts at 1, so
    // that a choice takes over the tuning alone.
    _tuningOnlySwitch = addControl<ZKSwitchButton>({270, 10, 100, 21}, "");
    _tuningOnlySwitch->setTitle(getText("Tuning only"));
    _tuningOnlySwitch->setToolTip(getText("Apply Scale Tuning Only on/off"));
    _tuningOnlySwitch->setIntValue(1);
    _nameField = addControl<ZKTextField>({140, 42, 230, fieldHeight}, "SXTakeCustomScaleNameAction");
}

void ZTToneScaleController::removeEditControls() {
    // The views leave the window while the list still holds them; only then is it emptied.
    for (ZKView* view : _editViews)
        view->removeFromSuperview();
    forgetEditControls();
}

// Those of a window that is gone.
void ZTToneScaleController::forgetControls() {
    // _keyView, _offsetField, _templatePopUp and _editButton need no reset here, because
    // buildControls replaces them.
    _isEditing = false;
    _frequencyFields.removeAll();
    forgetEditControls();
}

void ZTToneScaleController::forgetEditControls() {
    _editViews.removeAll();
    _editKeyViews.removeAll();
    _stepCentFields.removeAll();
    _noteRelationFields.removeAll();
    _nameField = nullptr;
    _tuningPopUp = nullptr;
    _tuningOnlySwitch = nullptr;
}

// -- What they show

void ZTToneScaleController::updateDisplay() {
    if (!getWindow() || !_editButton) // as it opens, another song may come to the front
        return;
    _keyView->setNeedsDisplay();
    for (ZKTextField* field : _frequencyFields) {
        // Tag 0 is note 60 and tag 11 is note 71. Adding 0.5 before truncation rounds to the
        // nearest hertz, so 261.63 is shown as 262.
        constexpr int32_t middleC = 60;
        field->setIntValue(
            ZKTruncate(ZTToneScale::centsToHertz(_toneScale->getCentsForNote(middleC + field->getTag())) + 0.5f));
    }
    _offsetField->setIntValue(ZKTruncate(_toneScale->getTuningOffset()));
    // Has to precede the selection, which uses the index. When no template fits, -1 + 1 selects
    // the dashes.
    updateTemplateIndex();
    _templatePopUp->selectItemAtIndex(_templateIndex + 1);
    if (_isEditing) {
        selectTuning();
        showEditedSteps();
    }
}

void ZTToneScaleController::showEditedSteps() {
    constexpr float octave = 1200;
    for (ZTToneScaleKeyView* view : _editKeyViews)
        view->setNeedsDisplay();
    const auto getKeyCents = [this](int32_t note) {
        return _toneScale->getKeyNoteCentAtIndex(_toneScale->getPitchClass(note));
    };
    for (int32_t index = 0; index < noteCount; ++index) {
        // roundCents adds 0.0f at its end to turn -0 into 0: -0.3 is truncated from 0.8 to 0, gets
        // its sign back as -0, and comes out as 0.
        _stepCentFields[index]->setFloatValue(
            roundCents(_toneScale->getScaleNoteCentAtIndex(_toneScale->getPitchClass(index))));
        // A note below the reference is counted in the octave above it: with the reference at 700
        // cents and the note at 0, -700 becomes 500.
        const float interval = getKeyCents(index) - getKeyCents(_referenceNote);
        const int32_t cents = ZKTruncate((interval < 0 ? interval + octave : interval) + 0.5f);
        _noteRelationFields[index]->setIntValue(cents);
        // Keeps the number as shown, from which takeNoteRelation tells how far the user has moved
        // it. An unchanged field thus gives a difference of 0.
        _noteRelationCents.at(static_cast<size_t>(index)) = static_cast<float>(cents);
    }
    _nameField->setTitle(_toneScale->getScaleName());
}

void ZTToneScaleController::fillTuningPopUp() {
    // Tunings can be added without the pop-up too, as addToneScale doesn't need the panel.
    if (!_tuningPopUp)
        return;
    _tuningPopUp->removeAllItems();
    addNames(_tuningPopUp, getCatalogue()->getTunings());
}

// A phrase may have a tuning that is in no list.
void ZTToneScaleController::selectTuning() {
    // Counts entries without a name as well, to stay level with the items. The first equal name
    // wins; without a match the selection isn't touched.
    int32_t index = 0;
    for (ZTToneScale* tuning : ZKEach<ZTToneScale>(getCatalogue()->getTunings())) {
        if (tuning->getScaleName() && tuning->getScaleName()->isEqual(_toneScale->getScaleName()))
            return _tuningPopUp->selectItemAtIndex(index);
        ++index;
    }
}
