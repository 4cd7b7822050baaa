#pragma once

#include "ZKFoundation/System/ZKRunLoopObserver.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKActionSender.h"
#include "ZKUserInterface/Views/ZKView.h"

/// A view that has a value and a title, and tells somebody with an action when the user changes it. What it looks like
/// is up to the appearance, which goes by its type.
class ZKControl : public ZKView, public ZKActionSender, private ZKRunLoopObserverDelegate {
    ZK_OBJECT(ZKControl, ZKView)
public:
    ZKControl() = default;

    /// A kind of ZKAppearance.
    virtual int32_t getControlType() { return _controlType; }

    // -- Value: a whole number and a float that follow each other

    virtual void setIntValue(int32_t value);
    int32_t getIntValue() override { return _intValue; }
    virtual void setFloatValue(float value);
    float getFloatValue() override { return _floatValue; }
    virtual void setMinValue(int32_t value);
    virtual int32_t getMinValue() { return _minValue; }
    virtual void setMaxValue(int32_t value);
    virtual int32_t getMaxValue() { return _maxValue; }
    virtual void setTitle(ZKString* title);
    ZKString* getTitle() override { return _title; }
    virtual void setStringValue(ZKString* string) { setTitle(string); }
    virtual ZKString* getStringValue() { return getTitle(); }
    /// Numbers, strings and values; others by their description.
    virtual void setObjectValue(ZKObject* object);
    virtual ZKObject* getObjectValue();
    virtual void setDefaultObjectValue(ZKObject* object) { _defaultObjectValue = object; }
    virtual ZKObject* getDefaultObjectValue() { return _defaultObjectValue; }

    // -- Action

    virtual void setActionName(ZKString* name) { _actionName = name; }
    ZKString* getActionName() override { return _actionName; }
    /// Whom the action goes to; without one it is the control itself, and from there the responder chain.
    virtual void setResponder(ZKResponder* responder) { _responder = responder; }
    virtual ZKResponder* getResponder() { return _responder; }
    virtual ZKResponder* getTargetResponder();
    virtual void sendAction() { sendActionWithPhase(ZKActionPhase::None); }
    virtual void sendActionWithPhase(ZKActionPhase phase);
    virtual void setTag(int32_t tag) { _tag = tag; }
    int32_t getTag() override { return _tag; }
    void _editTag(int32_t tag);
    /// Whether it sends its action all the time while it is dragged.
    virtual void setIsContinuous(bool isContinuous) { _isContinuous = isContinuous; }
    virtual bool getIsContinuous() { return _isContinuous; }
    virtual void setToggleValueOnSendingAction(bool toggles) { _toggleValueOnSendingAction = toggles; }
    virtual bool getToggleValueOnSendingAction() { return _toggleValueOnSendingAction; }

    // -- State

    virtual void setIsEnabled(bool isEnabled);
    virtual bool getIsEnabled() { return _isEnabled; }
    /// Whether it is enabled as long as somebody can perform its action.
    virtual void setIsAutoenabling(bool isAutoenabling);
    virtual bool getIsAutoenabling() { return _isAutoenabling; }
    virtual void updateAutoenabling();
    virtual void setIsPressed(bool isPressed);
    virtual bool getIsPressed() { return _isPressed; }
    /// Marks a value that is wrong; the information may hold a "description" for the user.
    virtual void setMarked(bool isMarked, ZKDictionary* info);
    bool isMarked() const { return _isMarked; }

    // -- Text

    virtual void setTextAlignment(int32_t alignment);
    virtual int32_t getTextAlignment() { return _textAlignment; }
    /// Null is the appearance's.
    virtual void setFont(ZKFont* font);
    virtual ZKFont* getFont() { return _font; }
    virtual ZKFont* getDrawingFont();
    virtual void setIsSmall(bool isSmall) { _isSmall = isSmall; }
    enum TextCropping : int32_t { NoCropping = 0, CropsStart = 1, CropsMiddle = 2, CropsEnd = 3 };
    virtual void setTextCropping(int32_t cropping);
    virtual int32_t getTextCropping() { return _textCropping; }
    /// What fits, with "..." where something is left out.
    virtual ZKString* getCroppedString(ZKString* string, ZKGraphicsContext* context, ZKSize available);
    /// The title while it is drawn in a control of that kind.
    ZKString* getCroppedTitle(int32_t kind);

    // -- Tool tips

    /// Turns the value into the text of a tool tip.
    virtual void setToolTipFormatter(ZKFormatter* formatter) { _toolTipFormatter = formatter; }
    virtual ZKFormatter* getToolTipFormatter() { return _toolTipFormatter; }
    /// While the value changes under the pointer.
    virtual void showValueToolTip();
    static void setValueToolTipsEnabled(bool isEnabled);
    ZKString* getToolTip() override;
    ZKString* getToolTipAtPoint(ZKPoint point) override;
    ZKRect getToolTipRectAtPoint(ZKPoint point) override;

    // -- As a view

    void performAction(ZKAction* action) override;
    void handleEvent(ZKEvent* event) override;
    ZKRect getDrawingFrame() override;
    ZKRect getDrawingBounds() override;
    void viewDidMoveToRootView() override;
    void viewWillLeaveRootView() override;
    bool canBecomeKeyView() override { return Inherited::canBecomeKeyView() && getIsEnabled(); }
    void applyToSubviews(ZKLocale* locale, ZKString* table) override;
    void breakResponderChain() override;

    void releaseObjects() override;
    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

protected:
    void setControlType(int32_t type) { _controlType = type; }
    /// Without a word to anybody.
    void storeIntValue(int32_t value) { _intValue = value; }
    void storeMinValue(int32_t value) { _minValue = value; }
    void storeMaxValue(int32_t value) { _maxValue = value; }
    void storePressed(bool isPressed) { _isPressed = isPressed; }
    /// Where its texts are translated: its own table, or else the one that is asked for.
    ZKString* getLocalizationTable(ZKString* table) const {
        return _localizationHint ? _localizationHint.get() : table;
    }
    /// The control that has the keyboard is drawn in another way.
    virtual bool isFocused() { return canBecomeKeyView() && isFirstResponder(); }

private:
    ZKRect getDrawingRect(ZKRect rect);
    void observeAutoenabling(bool observes);
    void runLoopObserverDidFire(ZKRunLoopObserver*, int32_t) override { updateAutoenabling(); }

    int32_t _tag = 0;
    ZKRef<ZKString> _actionName;
    int32_t _intValue = 0;
    int32_t _minValue = -32000;
    int32_t _maxValue = 32000;
    ZKRef<ZKString> _title;
    ZKRef<ZKResponder> _responder;
    bool _isEnabled = true;
    bool _isAutoenabling = false;
    bool _isContinuous = false;
    bool _toggleValueOnSendingAction = false;
    bool _isSmall = false;
    bool _localizesTitle = true;
    float _floatValue = 0;
    int32_t _textAlignment = 255;
    int32_t _textCropping = NoCropping;
    ZKRef<ZKFont> _font;
    bool _isPressed = false;
    int32_t _controlType = 0;
    ZKRef<ZKObject> _defaultObjectValue;
    ZKRef<ZKFormatter> _toolTipFormatter;
    bool _isMarked = false;
    ZKRef<ZKDictionary> _markInfo;
    ZKRef<ZKString> _localizationHint;
    ZKRef<ZKRunLoopObserver> _autoenablingObserver;
};
