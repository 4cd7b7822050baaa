#pragma once

#include "ZKUserInterface/Windows/ZKViewController.h"

class ZKAudioProcessor;
class ZKGenericAudioProcessorCtrl;

/// A row of the generic editor: the name of one parameter, and what changes it.
class ZKGenericAudioParameterCtrl : public ZKViewController {
    ZK_OBJECT(ZKGenericAudioParameterCtrl, ZKViewController)
public:
    /// The editor is not retained.
    void setParameter(ZKGenericAudioProcessorCtrl* editor, int32_t index);
    void loadView() override;
    void performAction(ZKAction* action) override;
    /// Shows what the processor has.
    virtual void updateControls() {}

protected:
    /// Null for none.
    virtual ZKString* getDocumentName() { return nullptr; }
    virtual void setUpControls() {}
    virtual float getEditedValue() { return 0; }
    /// Lets the control send its actions here.
    void connect(ZKControl* control);
    /// Raises without one.
    ZKAudioProcessor* getProcessor();
    int32_t getIndex() const { return _index; }

private:
    void showName(ZKString* name);

    ZKGenericAudioProcessorCtrl* _editor = nullptr;
    int32_t _index = 0;
    ZKRef<ZKLabel> _label;
};

/// A slider, and its value as text.
class ZKGenericAudioFloatParameterCtrl : public ZKGenericAudioParameterCtrl {
    ZK_OBJECT(ZKGenericAudioFloatParameterCtrl, ZKGenericAudioParameterCtrl)
public:
    void updateControls() override;

protected:
    ZKString* getDocumentName() override;
    void setUpControls() override;
    float getEditedValue() override;

private:
    ZKRef<ZKSlider> _slider;
    ZKRef<ZKTextField> _text;
    ZKRef<ZKLabel> _unit;
};

class ZKGenericAudioBoolParameterCtrl : public ZKGenericAudioParameterCtrl {
    ZK_OBJECT(ZKGenericAudioBoolParameterCtrl, ZKGenericAudioParameterCtrl)
public:
    void updateControls() override;

protected:
    ZKString* getDocumentName() override;
    void setUpControls() override;
    float getEditedValue() override;

private:
    ZKRef<ZKSwitchButton> _button;
};

/// A choice from a list.
class ZKGenericAudioIndexParameterCtrl : public ZKGenericAudioParameterCtrl {
    ZK_OBJECT(ZKGenericAudioIndexParameterCtrl, ZKGenericAudioParameterCtrl)
public:
    void updateControls() override;

protected:
    ZKString* getDocumentName() override;
    void setUpControls() override;
    float getEditedValue() override;

private:
    ZKRef<ZKPopUpButton> _button;
};
