#include "ZKUserInterface/Preferences/ZKFloatPrefCtrl.h"

#include "ZKFoundation/System/ZKSetting.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

ZK_DESCRIBE(ZKFloatPrefCtrl);

namespace {

constexpr float gap = 6;

ZKString* actionName() { return "ZKFloatPrefCtrlAction"_zk; }

} // namespace

// The label, the slider, and the text at the right; the text is beside the label when it is alone.
void ZKFloatPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    Inherited::createControls(panel, x, y, width, height);
    const float labelWidth = panel->getLabelWidth();
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setTitle(getTitle());
    addControl(label, {x, y, labelWidth, 18});
    float sliderWidth = width - labelWidth - gap;
    if (_showsTextField) {
        _textField = ZKNew<ZKTextField>();
        _textField->setFormatter(_formatter);
        const float textWidth = getTextFieldWidth();
        const float textX = _showsSlider ? x + width - textWidth : x + labelWidth + gap;
        addControl(_textField, {textX, y, textWidth, height}, ZKViewMinXMargin, actionName());
        sliderWidth -= textWidth + gap;
    }
    if (_showsSlider) {
        _slider = ZKNew<ZKSlider>();
        _slider->setTitle(getTitle());
        setSliderRange();
        addControl(_slider, {x + labelWidth + gap, y, sliderWidth, height}, ZKViewWidthSizable, actionName());
    }
    updateControls();
}

// Room for the longest number.
float ZKFloatPrefCtrl::getTextFieldWidth() {
    ZKString* text = _formatter ? _formatter->getStringForFloatValue(_formatter->getMaxValue()) : "100"_zk;
    ZKFont* font = _textField->getFont();
    return (font ? font : ZKFont::getDefaultFont())->getStringWidth(text).width + 20;
}

void ZKFloatPrefCtrl::setSliderRange() {
    _slider->setMinFloatValue(_formatter ? _formatter->getMinValue() : 0);
    _slider->setMaxFloatValue(_formatter ? _formatter->getMaxValue() : 1);
    if (!_formatter)
        _slider->setFloatValue(0.3F);
    if (_formatter && !_showsTextField) {
        _slider->setToolTipFormatter(_formatter);
        ZKControl::setValueToolTipsEnabled(true);
    }
}

void ZKFloatPrefCtrl::removeControls() {
    _slider = nullptr;
    _textField = nullptr;
    Inherited::removeControls();
}

void ZKFloatPrefCtrl::updateControls() {
    const ZKRef<ZKObject> value = ZKFindNumberSetting(getKey());
    if (!value)
        return;
    if (_slider)
        _slider->setFloatValue(ZKFloatFromObject(value));
    if (_textField)
        _textField->setObjectValue(ZKNumber::createWithFloat(ZKFloatFromObject(value)));
}

void ZKFloatPrefCtrl::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual(actionName()))
        return Inherited::performAction(action);
    if (_slider && action->getControl() == _slider)
        setValue(ZKNumber::createWithFloat(_slider->getFloatValue()));
    else if (_textField && _formatter)
        setValue(ZKNumber::createWithFloat(_formatter->getFloatValueForString(_textField->getStringValue())));
    else if (_textField)
        setValue(ZKNumber::createWithFloat(_textField->getStringValue()->getFloatValue()));
    if (_slider && _textField)
        updateControls();
}
