#pragma once

#include "ZKUserInterface/Text/ZKTextChanges.h"
#include "ZKUserInterface/Text/ZKTextViewDelegate.h"
#include "ZKUserInterface/Views/ZKView.h"

/// Text that can be selected and edited. It grows with its text, and scrolls in a clip view.
///
/// Every root view has one that its text fields borrow while they are edited, the field editor. In that one Enter, Tab
/// and Escape end the editing.
///
/// Positions count UTF-16 units. A selection of length 0 is the insertion point.
class ZKTextView : public ZKView {
    ZK_OBJECT(ZKTextView, ZKView)
public:
    void initObject() override;
    void releaseObjects() override;
    void awakeFromCoder(ZKCoder* coder) override;
    void handleNotification(ZKNotification* notification) override;

    // -- Text

    ZKString* getString();
    /// One that does not change with the text.
    ZKString* getStringCopy();
    void setString(ZKString* string);
    /// A string, or the description of another object.
    void setObjectValue(ZKObject* object);
    /// Answers the range of what was inserted, and leaves the selection where it is. The delegate may change or refuse
    /// it.
    ZKRange replaceCharactersInRange(int32_t location, int32_t length, ZKString* string);
    void replaceRangeAndSelectEnd(ZKString* string, int32_t location, int32_t length);
    /// Takes the place of the selection.
    void insertCharacter(char16_t character);
    void makeTextMutable();
    ZKParagraphLayout* getTextLayout() const { return _textLayout; }

    // -- Selection

    ZKRange getSelectedRange() const { return _selectedRange; }
    /// Ranges beyond the text are cut.
    void setSelectedRange(int32_t location, int32_t length);
    /// Location -1 when there is no character.
    ZKRange getWordRangeAtPoint(ZKPoint point);
    ZKRange getLineRangeAtPoint(ZKPoint point);
    enum Direction : int32_t { Forwards = 0, Backwards = 1 };
    /// From the index to the next separator in that direction.
    ZKRange getRangeToSeparator(ZKString* separators, int32_t direction, int32_t index);
    ZKRect getInsertionPointRect(int32_t index);

    // -- Looks

    void setFont(ZKFont* font);
    void setTextAlignment(int32_t alignment);
    void setForegroundColor(ZKColor* color);
    void setBackgroundColor(ZKColor* color) { _backgroundColor = color; }
    ZKColor* getBackgroundColor() const { return _backgroundColor; }
    void setDrawsBackground(bool draws);
    void setHorizontalMargin(float margin);
    void setVerticalMargin(float margin);
    /// The bounds without the margins.
    ZKRect getTextRect() const;
    /// Marks a text that is wrong. In a scroll view it is that which is marked.
    void setMarked(bool isMarked, ZKDictionary* info);

    // -- What the user may do

    bool isEditable() const { return _editable; }
    void setEditable(bool isEditable);
    bool isSelectable() const { return _isSelectable; }
    void setSelectable(bool isSelectable) { _isSelectable = isSelectable; }
    void setHorizontallyResizable(bool isResizable) { _isHorizontallyResizable = isResizable; }
    void setVerticallyResizable(bool isResizable) { _isVerticallyResizable = isResizable; }
    void setIsFieldEditor(bool isFieldEditor);
    bool isFieldEditor() const { return _isFieldEditor; }
    /// Not retained.
    void setDelegate(ZKTextViewDelegate* delegate) { _delegate = delegate; }
    ZKTextViewDelegate* getDelegate() const { return _delegate; }

    virtual void copy();
    virtual void cut();
    virtual void paste();
    virtual void selectAll();

    // -- Editing

    /// Takes the keyboard. The event is the click that it began with, or null.
    virtual void beginEditing(ZKEvent* event);
    virtual void endEditing();
    /// Whether it stands in something that stands in another view, such as a clip view or a text field.
    virtual bool isEmbedded();
    /// Sees the keys first.
    virtual void setAutoCompleter(ZKTextAutoCompleter* completer);
    virtual ZKTextAutoCompleter* getAutoCompleter() { return _autoCompleter; }
    /// Whether the text has changed since the editing began.
    virtual void setEdited(bool isEdited) { _isEdited = isEdited; }
    bool isEditing() override { return _isEdited; }

    // -- For all text views

    using Hook = void (*)(ZKTextView* view);
    /// Called when a text that can be edited gets the keyboard, and when it gives it back: a window in a host's has to
    /// ask for it.
    static void setBeginEditingHook(Hook hook);
    static void setEndEditingHook(Hook hook);
    /// Whether text views without a menu of their own show one to cut, copy and paste.
    static void setShowsDefaultContextMenu(bool shows);

    // -- As a view

    void setFrameSize(ZKSize size) override;
    void sizeToFit() override;
    void updateLayout() override;
    void viewDidMoveToRootView() override;
    void drawRect(ZKRect rect) override;
    virtual void drawBackground(ZKRect rect);
    virtual void drawInsertionPoint(ZKRect rect);
    void handleEvent(ZKEvent* event) override;
    bool handleKeySequence(ZKString* keySequence, int32_t keyFlags) override;
    bool tracksMouse() override { return _isSelectable; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    ZKMenu* getContextMenuAtPoint(ZKPoint point) override;
    void becomeFirstResponder() override;
    bool resignFirstResponder() override;
    bool resignsWhenWindowResignsKey() override;
    void breakResponderChain() override;
    bool isTextEditable() override { return _editable; }
    bool canBecomeKeyView() override;
    void makeKeyView() override { beginEditing(nullptr); }
    void selectNextKeyView() override;
    void selectPreviousKeyView() override;

private:
    /// The end of the selection that the keys move.
    enum class MovedEnd : int8_t { Undecided, Start, End };

    int32_t getLength();
    ZKTextField* getHostingTextField();
    void relayout();
    void updateLayoutWidth();
    ZKPoint convertToLayout(ZKPoint point) const { return {point.x - _margins.width, point.y - _margins.height}; }
    ZKRect convertFromLayout(ZKRect rect) const;
    void drawSelection(ZKGraphicsContext* context, ZKRect rect);

    void startBlinking();
    void stopBlinking();
    static void toggleInsertionPoint(void* textView);
    void observeDocuments(bool observes);

    /// Whether the key ends a field's editing or goes on to the next view.
    bool leaveWithKey(char16_t key, int32_t keyFlags);
    void insertTypedText(ZKString* text);
    void removeAtInsertionPoint(bool isBackwards);
    void moveInsertionPoint(int32_t keyFlags);
    int32_t findIndexInDirection(int32_t keyFlags, int32_t index);
    int32_t findWordStart(int32_t index);
    int32_t findWordEnd(int32_t index);
    ZKRange getWordRangeAtIndex(int32_t index);
    ZKRange getLineRangeAtIndex(int32_t index);
    bool canUndo() const;
    bool canRedo() const;
    void undo();
    void redo();
    void applyChange(int32_t location, ZKString* present, ZKString* string);

    static const ZKActionTable<ZKTextView>& getActions();
    bool isStepOfDocument(ZKString* actionName) const;
    void showSender(ZKAction* action);

    ZKRef<ZKParagraphLayout> _textLayout;
    ZKRef<ZKColor> _backgroundColor;
    ZKRef<ZKColor> _foregroundColor;
    bool _editable = false;
    ZKRef<ZKFont> _font;
    bool _drawsBackground = false;
    bool _isSelectable = false;
    ZKRange _selectedRange{0, 0};
    MovedEnd _movedEnd = MovedEnd::Undecided;
    bool _isHorizontallyResizable = false;
    bool _isVerticallyResizable = true;
    bool _smartInsertDeleteEnabled = true; ///< stored, and read by nobody
    int32_t _textAlignment = 0;
    bool _isFieldEditor = false;
    ZKSize _margins{1, 1};
    ZKRef<ZKTimer> _blinkTimer;
    bool _insertionPointOn = true;
    int32_t _trackingClickCount = 0;
    int32_t _trackingAnchorIndex = -1;
    ZKRange _trackingInitialRange;
    ZKTextViewDelegate* _delegate = nullptr;
    bool _interpretTabAsKeyboardNavigation = false; ///< stored windows say so: Tab goes on to the next view
    ZKRef<ZKTextAutoCompleter> _autoCompleter;
    bool _isMarked = false;
    int32_t _lastClickedLine = -1; ///< at whose end the insertion point may stand, where a line was broken
    bool _isEdited = false;
    ZKTextChanges _changes;
    bool _isUndoing = false;
};
