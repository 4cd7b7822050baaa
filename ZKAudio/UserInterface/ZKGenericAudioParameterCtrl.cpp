/*
 * Shows one parameter of an audio processor as a row and sends the user's edits back to it. The
 * base class loads the user interface, labels the row and passes actions on; the subclasses supply
 * the document name, set up their control, show a value and read one. Values come in through
 * updateControls and go back through getEditedValue and performAction to the editor, which is also
 * asked for the processor. setParameter must come before loadView, because name, unit and range
 * are all asked of the processor.
 */
#include "ZKAudio/UserInterface/ZKGenericAudioParameterCtrl.h"

#include "ZKAudio/UserInterface/ZKGenericAudioProcessorCtrl.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"

ZK_DESCRIBE(ZKGenericAudioParameterCtrl).toOne<&ZKGenericAudioParameterCtrl::_label>("_label", "ZKLabel");
ZK_DESCRIBE(ZKGenericAudioFloatParameterCtrl)
    .toOne<&ZKGenericAudioFloatParameterCtrl::_slider>("_slider", "ZKSlider")
    .toOne<&ZKGenericAudioFloatParameterCtrl::_text>("_text", "ZKTextField")
    .toOne<&ZKGenericAudioFloatParameterCtrl::_unit>("_unit", "ZKLabel");
ZK_DESCRIBE(ZKGenericAudioBoolParameterCtrl)
    .toOne<&ZKGenericAudioBoolParameterCtrl::_button>("_button", "ZKSwitchButton");
ZK_DESCRIBE(ZKGenericAudioIndexParameterCtrl)
    .toOne<&ZKGenericAudioIndexParameterCtrl::_button>("_button", "ZKPopUpButton");

void ZKGenericAudioParameterCtrl::setParameter(ZKGenericAudioProcessorCtrl* editor, int32_t index) {
    _editor = editor;
    _index = index;
}

// Asks the editor anew at each call, so no row holds a processor of its own.
ZKAudioProcessor* ZKGenericAudioParameterCtrl::getProcessor() {
    ZKAudioProcessor* processor = _editor ? _editor->getProcessor() : nullptr;
    ZKAssert(processor);
    return processor;
}

// Without a document name, as in the base class, the inherited view is used and setUpControls is
// not called. With one, the row is named and set up but shows no value yet: that is left to
// updateControls.
void ZKGenericAudioParameterCtrl::loadView() {
    if (!getDocumentName())
        return Inherited::loadView();
    loadViewFromUserInterface(getDocumentName());
    if (_label)
        showName(getProcessor()->getParameterName(_index));
    setUpControls();
}

// The end of a long one is cut off.
void ZKGenericAudioParameterCtrl::showName(ZKString* name) {
    ZKString* title = ZKString::createWithFormat("%@:", name);
    _label->setTitle(title);
    // The tool tip gets the bare name, without the colon that the width is measured with.
    if (_label->getDrawingFont()->getStringWidth(title).width > _label->getFrame().width)
        _label->setToolTip(name);
}

// The class name serves as the action name. performAction compares with the same string, so both
// must change together.
void ZKGenericAudioParameterCtrl::connect(ZKControl* control) {
    control->setResponder(this);
    control->setActionName(getClassDescription()->getClassname());
}

// An action with another name, or one that arrives before there is an editor, takes the inherited
// way. The phase goes along with the value to the editor.
void ZKGenericAudioParameterCtrl::performAction(ZKAction* action) {
    if (!_editor || !action->getName() || !action->getName()->isEqual(getClassDescription()->getClassname()))
        return Inherited::performAction(action);
    _editor->setProcessorParameterAtIndex(getEditedValue(), _index, action->getPhase());
}

// -- A slider

ZKString* ZKGenericAudioFloatParameterCtrl::getDocumentName() { return "GenericAudioFloatParamCtrl"_zk; }

void ZKGenericAudioFloatParameterCtrl::setUpControls() {
    ZKAudioProcessor* processor = getProcessor();
    if (_unit)
        _unit->setTitle(processor->getParameterUnit(getIndex()));
    // The range is set here once; updateControls later changes the value alone.
    if (_slider) {
        _slider->setMinFloatValue(processor->getParameterMinValue(getIndex()));
        _slider->setMaxFloatValue(processor->getParameterMaxValue(getIndex()));
        connect(_slider);
    }
    if (_text)
        _text->setEditable(false);
}

void ZKGenericAudioFloatParameterCtrl::updateControls() {
    ZKAudioProcessor* processor = getProcessor();
    if (_slider)
        _slider->setFloatValue(processor->getParameterValue(getIndex()));
    if (_text)
        _text->setStringValue(processor->getParameterCurrentValueText(getIndex()));
}

float ZKGenericAudioFloatParameterCtrl::getEditedValue() { return _slider->getFloatValue(); }

// -- A switch

ZKString* ZKGenericAudioBoolParameterCtrl::getDocumentName() { return "GenericAudioBoolParamCtrl"_zk; }

void ZKGenericAudioBoolParameterCtrl::setUpControls() {
    if (_button)
        connect(_button);
}

void ZKGenericAudioBoolParameterCtrl::updateControls() {
    // The fraction is dropped, so 0.7 shows as 0 and 1.0 as 1.
    if (_button)
        _button->setIntValue(ZKTruncate(getProcessor()->getParameterValue(getIndex())));
}

float ZKGenericAudioBoolParameterCtrl::getEditedValue() { return static_cast<float>(_button->getIntValue()); }

// -- A list

ZKString* ZKGenericAudioIndexParameterCtrl::getDocumentName() { return "GenericAudioIndexParamCtrl"_zk; }

void ZKGenericAudioIndexParameterCtrl::setUpControls() {
    if (!_button)
        return;
    connect(_button);
    _button->removeAllItems();
    // An empty button is the sign for updateControls to fetch the names; until it has some, there
    // is nothing to pick.
    _button->setIsEnabled(false);
}

void ZKGenericAudioIndexParameterCtrl::updateControls() {
    if (!_button)
        return;
    ZKAudioProcessor* processor = getProcessor();
    // Names that were found stay for good. While the processor has none, the button remains empty
    // and disabled, and each update asks again.
    if (_button->getNumberOfItems() == 0) {
        ZKList* names = processor->getParameterValueList(getIndex());
        const bool hasNames = names && names->getCount() > 0;
        if (hasNames)
            _button->setItemTitles(names);
        _button->setIsEnabled(hasNames);
    }
    _button->selectItemAtIndex(ZKTruncate(processor->getParameterValue(getIndex())));
}

// The reverse of updateControls, which truncates the parameter's value to get the index of an
// item.
float ZKGenericAudioIndexParameterCtrl::getEditedValue() { return static_cast<float>(_button->getIntValue()); }
