#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Text/ZKTextViewDelegate.h"

/// A line of text that can be edited. Its title is the text; a formatter turns it into values, and tells whether it is
/// valid.
///
/// While it is edited it borrows the field editor of its root view, and is its delegate.
class ZKTextField : public ZKControl, public ZKTextViewDelegate {
    ZK_OBJECT(ZKTextField, ZKControl)
public:
    ZKTextField();
    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void handleNotification(ZKNotification* notification) override;

    // -- Editing

    virtual void beginEditing() { beginEditingWithEvent(nullptr); }
    /// The event is the click that it began with, or null.
    virtual void beginEditingWithEvent(ZKEvent* event);
    /// Takes the typed text over, or drops it when it is not valid or Escape was pressed.
    virtual void endEditing(bool sendsAction);
    /// As with the Enter key. What the formatter refuses is marked, and stays to be corrected.
    void finishTyping();
    void finishEditing();
    /// Whether the user is typing here.
    bool isEditing() override { return _fieldEditor; }
    /// Whether he has typed something since he began.
    bool isTypedInto() const { return _fieldEditor && _hasBeenTypedIn; }
    ZKTextView* getFieldEditor() const { return _fieldEditor; }
    /// Marks the text when it is not valid.
    virtual void validate();
    /// Where the text stands while it is edited.
    virtual ZKRect getEditingRect(ZKRect bounds, ZKFont* font, int32_t alignment);

    bool isEditable() const { return _isEditable; }
    void setEditable(bool isEditable);
    /// Null stands for plain numbers where a number is asked for.
    void setFormatter(ZKFormatter* formatter) { _formatter = formatter; }
    ZKFormatter* getFormatter() const { return _formatter; }
    bool isValidatingWhileTyping() const { return _isValidatingWhileTyping; }
    void setSendingActionsWhileTyping(bool isSending) { _isSendingActionsWhileTyping = isSending; }
    void setAcceptingInvalidValuesWhenFinishingEditing(bool isAccepting) {
        _isAccpectingInvalidValuesWhenFinishingEditing = isAccepting;
    }
    /// Whether "50%" stands for half of the present value.
    void setRelativeEditingEnabled(bool isEnabled) { _isRelativeEditingEnabled = isEnabled; }
    virtual void setAutoCompleter(ZKTextAutoCompleter* completer);
    virtual ZKTextAutoCompleter* getAutoCompleter() { return _autoCompleter; }
    /// Asked and told all that the field itself is as the field editor's delegate.
    virtual void setTextViewDelegate(ZKTextViewDelegate* delegate);
    virtual ZKTextViewDelegate* getTextViewDelegate();

    // -- Changing the value by dragging it up and down

    void setDragAndEditEnabled(bool isEnabled) { _dragAndEditEnabled = isEnabled; }
    /// Until the button is let go, or a question takes the pointer.
    bool isDraggingValue();
    void setTitleByDragging(ZKString* start, int32_t distance);

    // -- Looks

    void setBordered(bool isBordered);
    bool isBordered() const { return _isBordered; }
    /// Null is the appearance's.
    void setForegroundColor(ZKColor* color);
    /// Arrows that stand beside the field, and change its value.
    void setArrows(ZKTextFieldArrows* arrows);
    void removeArrows();

    // -- As a control

    void setIntValue(int32_t value) override;
    int32_t getIntValue() override;
    void setFloatValue(float value) override;
    float getFloatValue() override;
    void setTitle(ZKString* title) override;
    ZKString* getTitle() override;
    void setObjectValue(ZKObject* object) override;
    /// Whether that is what the text stands for, though it may not say all of it: "1.2" is shown for 1.2345.
    bool showsObjectValue(ZKObject* object);
    ZKObject* getObjectValue() override;
    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;
    void becomeFirstResponder() override {}
    bool resignFirstResponder() override { return true; }
    bool resignsWhenWindowResignsKey() override { return true; }
    bool canBecomeKeyView() override { return getIsEnabled(); }
    void makeKeyView() override;
    void selectNextKeyView() override;
    void selectPreviousKeyView() override;
    void viewWillLeaveRootView() override;
    void applyToSubviews(ZKLocale* locale, ZKString* table) override;
    void breakResponderChain() override;

    // -- As the field editor's delegate

    ZKString* textShouldChange(ZKTextView* view, int32_t location, int32_t length, ZKString* string) override;
    bool textShouldEndEditing(ZKTextView* view, ZKDictionary** errorInfo) override;
    void textDidChange(ZKTextView* view) override;
    void textDidBeginEditing(ZKTextView* view) override;

protected:
    /// What the user has typed is about to become the title.
    virtual void willTakeOverText(ZKString* text) {}
    virtual void editAfterClick();
    bool isFocused() override { return isEditing() && canBecomeKeyView(); }

private:
    ZKFormatter* getValueFormatter();
    ZKString* getTextForObjectValue(ZKObject* object);
    ZKColor* getEditingColor();
    bool validateText(ZKString* text);
    bool isRelative(ZKString* text);
    /// Whether it may be left. What the formatter refuses is marked.
    bool checkTypedText();
    void removeFieldEditor();
    bool isAcceptable(ZKString* text);
    ZKString* getFormattedText(ZKString* text);
    void takeOver(ZKString* text, bool sendsAction);
    void dragValue(ZKPoint start);

    ZKRef<ZKFormatter> _formatter;
    bool _dragAndEditEnabled = false;
    bool _isDraggingValue = false;
    bool _isEditable = true;
    ZKRef<ZKObject> _unusedObjects[2]; ///< archived, and read by nobody
    ZKRef<ZKTextFieldArrows> _arrows;
    ZKRef<ZKTextView> _fieldEditor;
    bool _isBordered = true;
    bool _isSendingActionsWhileTyping = false;
    bool _isValidatingWhileTyping = true;
    bool _isAccpectingInvalidValuesWhenFinishingEditing = true;
    bool _isEndingEditing = false;
    bool _hasBeenTypedIn = false; ///< since the editing began
    ZKRef<ZKColor> _foregroundColor;
    ZKRef<ZKObject> _textViewDelegate;
    bool _isRelativeEditingEnabled = false;
    ZKRef<ZKTextAutoCompleter> _autoCompleter;
};
