// How the user edits a text: with the keys, the pointer and the pasteboard.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKControl.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Text/ZKParagraphLayout.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleter.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKRootView.h"

namespace {

// These bound the word that a double click selects, while the arrow keys with Command stop only at
// whitespace. In "left-right" a double click takes one half, and a jump passes over the whole.
constexpr std::u16string_view wordSeparators = u" \n\t\r.:,;-@#+*=)(/&%$\u00A4\"!<>";
constexpr std::u16string_view whitespace = u" \t\n\r";
constexpr char16_t backspace = 8;
// It is also the highest code that handleKeySequence() treats as a control key.
constexpr char16_t escape = 27;

bool isSeparator(char16_t character) { return wordSeparators.find(character) != wordSeparators.npos; }
bool isDigit(char16_t character) { return character >= u'0' && character <= u'9'; }
bool isWhitespace(char16_t character) { return whitespace.find(character) != whitespace.npos; }

/// Also the sign, point or comma of a number: who replaces "-120.00" means all of it.
bool isInWord(std::u16string_view text, size_t index) {
    // The index tests come first because both neighbours are read. In "1,200.50" the comma and the
    // point count as part of the word, but the last point of "Total 12." does not.
    const bool isInNumber = (text[index] == u'.' || text[index] == u',') && index > 0 && index + 1 < text.size() &&
                            isDigit(text[index - 1]) && isDigit(text[index + 1]);
    // Only a minus at the very start of the text is a sign, so "5-3" still falls into two words.
    const bool isSign = text[index] == u'-' && index == 0 && text.size() > 1 && isDigit(text[1]);
    return isSign || isInNumber || !isSeparator(text[index]);
}

// Covers both ranges and any gap between them: {2, 3} and {8, 4} end at 5 and 12, which gives {2,
// 10}.
ZKRange unite(ZKRange a, ZKRange b) {
    const int32_t start = std::min(a.location, b.location);
    return {start, std::max(a.location + a.length, b.location + b.length) - start};
}

// One switch for all text views, off until setShowsDefaultContextMenu() turns it on.
bool showsDefaultContextMenu = false;

} // namespace

// -- Selection

void ZKTextView::setSelectedRange(int32_t location, int32_t length) {
    // This and the next line come before the early return, so they take effect even when the range
    // stays the same.
    _insertionPointOn = true;
    // Callers that extend a selection must set _movedEnd after this call, or it is lost here.
    _movedEnd = MovedEnd::Undecided;
    const int32_t textLength = getLength();
    // The location is clamped first, since the room left for the length depends on it. In a text
    // of 10, a request for {8, 5} becomes {8, 2} before it is fitted to whole characters.
    location = std::clamp(location, 0, textLength);
    const ZKRange range =
        _textLayout->getRangeOfWholeCharacters(location, std::clamp(length, 0, textLength - location));
    if (_selectedRange == range)
        return;
    _selectedRange = range;
    // A selection with length is not scrolled to, because only the caller knows which of its ends
    // matters.
    if (range.length == 0)
        scrollRectToVisible(getInsertionPointRect(range.location));
    setNeedsDisplay();
}

// Walks outwards from the index in both directions until a character is not in a word. In "pay
// 1,200.50 now" index 6 gives {4, 8}. Between two separators the range is empty. The index must
// lie between 0 and the text length, as it is not clamped here.
ZKRange ZKTextView::getWordRangeAtIndex(int32_t index) {
    const std::u16string_view text = getString()->getUniCharsView();
    auto start = static_cast<size_t>(index);
    size_t end = start;
    while (start > 0 && isInWord(text, start - 1))
        --start;
    while (end < text.size() && isInWord(text, end))
        ++end;
    return {static_cast<int32_t>(start), static_cast<int32_t>(end - start)};
}

// At the end of the text the layout may know no line and answer -1. The empty range at the index
// then still lets a drag reach that far when the ranges are united.
ZKRange ZKTextView::getLineRangeAtIndex(int32_t index) {
    const int32_t line = _textLayout->getLineIndexForCharacterIndex(index);
    return line == -1 ? ZKRange{index, 0} : _textLayout->getLineRange(line);
}

// Unlike mouseDown()'s insertion index, this needs a character under the point. Without one the
// location is ZKInvalidCharacterRangeLocation, which callers must test before using the range.
ZKRange ZKTextView::getWordRangeAtPoint(ZKPoint point) {
    const int32_t index = _textLayout->getCharacterIndexAtPoint(convertToLayout(point));
    return index == -1 ? ZKRange{ZKInvalidCharacterRangeLocation, 0} : getWordRangeAtIndex(index);
}

ZKRange ZKTextView::getLineRangeAtPoint(ZKPoint point) {
    const int32_t index = _textLayout->getCharacterIndexAtPoint(convertToLayout(point));
    return index == -1 ? ZKRange{ZKInvalidCharacterRangeLocation, 0} : getLineRangeAtIndex(index);
}

// The separator itself is left out, and the index is the start of the range going forwards and its
// end going backwards. In "a;bc;d" with ";" and index 3 the answers are {3, 1} and {2, 1}. With
// null separators nothing stops the search before the end or start of the text.
ZKRange ZKTextView::getRangeToSeparator(ZKString* separators, int32_t direction, int32_t index) {
    ZKAssert(direction == Forwards || direction == Backwards);
    const std::u16string_view text = getString()->getUniCharsView();
    const std::u16string_view stops = separators ? separators->getUniCharsView() : std::u16string_view();
    const auto isStop = [&](int32_t place) { return stops.find(text[static_cast<size_t>(place)]) != stops.npos; };
    const int32_t length = getLength();
    if (direction == Forwards) {
        int32_t end = std::min(index, length);
        while (end < length && !isStop(end))
            ++end;
        return {index, end - index};
    }
    int32_t start = std::min(index, length);
    while (start > 0 && !isStop(start - 1))
        --start;
    return {start, index - start};
}

// -- Keys

bool ZKTextView::handleKeySequence(ZKString* keySequence, int32_t keyFlags) {
    // Command with Left or Right jumps by words and is handled here. Other Command combinations
    // are refused, so that they don't end up as typed text.
    const bool isSideways = keyFlags & (ZKEvent::LeftKey | ZKEvent::RightKey);
    if (!_editable || (keyFlags & ZKEvent::CommandKey && !isSideways))
        return false;
    // Ending the edit, moving the focus or asking the delegate could release this view, so it is
    // held until the method returns.
    const ZKRef<ZKTextView> self = this;
    _lastClickedLine = -1;
    // The completer gets the key before anything else, so a key that it uses neither moves the
    // insertion point nor ends the editing.
    if (_autoCompleter && _autoCompleter->handleKeyDown(this, keySequence, keyFlags))
        return true;
    if (keyFlags & ZKEvent::FunctionKey)
        return false;
    if (keyFlags & (ZKEvent::DeleteKey | ZKEvent::BackspaceKey)) {
        removeAtInsertionPoint(keyFlags & ZKEvent::BackspaceKey);
        return true;
    }
    if (keyFlags & (ZKEvent::LeftKey | ZKEvent::RightKey | ZKEvent::UpKey | ZKEvent::DownKey)) {
        moveInsertionPoint(keyFlags);
        return true;
    }
    if (!keySequence || keySequence->getLength() == 0)
        return false;
    const char16_t key = keySequence->getCharacterAtIndex(0);
    // A longer sequence is text, even when it begins with a control character.
    const bool isControlKey = keySequence->getLength() == 1 && key <= escape;
    // Must come before the whitespace test: Tab and Return are typed as text only when they don't
    // leave the view.
    if (isControlKey && leaveWithKey(key, keyFlags))
        return true;
    // Escape outside a field editor ends here, for example, and is reported as not handled.
    if (isControlKey && !isWhitespace(key))
        return false;
    ZKRootView* rootView = getRootView();
    // Here the key only asks for a character event, and handleEvent() inserts the text when that
    // arrives. Inserting it here as well would type it twice.
    if (rootView && rootView->acceptsCharacterEvents())
        rootView->setWantsCharacterEvent(true);
    else if (rootView)
        insertTypedText(keySequence);
    return true;
}

// Answers whether the key was used up. A field editor gives up its text on Escape and finishes on
// Return or Tab, whatever the modifier keys. Any other view reacts only to Tab, and only if that
// is set to move between views.
bool ZKTextView::leaveWithKey(char16_t key, int32_t keyFlags) {
    if (_isFieldEditor && (key == '\n' || key == '\r' || key == '\t' || key == escape)) {
        // Held because ending the edit may let go of the field while its method is still running.
        const ZKRef<ZKTextField> field = getHostingTextField();
        if (field && key == escape)
            field->endEditing(false);
        else if (field)
            field->finishTyping();
        // Used up even without a field, so that handleKeySequence() doesn't go on to insert a line
        // break or tab.
        return true;
    }
    // With Alt the answer is false, and handleKeySequence() then types the tab as whitespace.
    if (key == '\t' && _interpretTabAsKeyboardNavigation && !(keyFlags & ZKEvent::AltKey)) {
        const ZKRef<ZKView> next = keyFlags & ZKEvent::ShiftKey ? getPreviousValidKeyView() : getNextValidKeyView();
        if (next)
            next->makeKeyView();
        return true;
    }
    return false;
}

void ZKTextView::handleEvent(ZKEvent* event) {
    // The view is asked again whether it is editable, since that may have changed between the key
    // and its character event.
    if (event && event->getType() == ZKEvent::Character && _editable && event->getKeySequence()) {
        _lastClickedLine = -1;
        return insertTypedText(event->getKeySequence());
    }
    Inherited::handleEvent(event);
}

// All at once: an emoji is two units, and half of it would be seen by the delegate. The Enter key types a carriage
// return.
void ZKTextView::insertTypedText(ZKString* text) {
    // Control characters other than whitespace are dropped: 'a', a carriage return, a backspace
    // and 'b' become 'a', a line feed and 'b'.
    std::u16string typed;
    for (const char16_t character : text->getUniCharsView())
        if (character >= ' ' || isWhitespace(character))
            typed += character == '\r' ? u'\n' : character;
    // If nothing is left, an empty replacement would delete the selected text.
    if (!typed.empty())
        replaceRangeAndSelectEnd(ZKString::createWithCharacters(typed.data(), static_cast<int32_t>(typed.size())),
                                 _selectedRange.location, _selectedRange.length);
}

// Takes one UTF-16 unit as it is, without the filtering and the change of carriage returns in
// insertTypedText(). A backspace is ignored, not carried out.
void ZKTextView::insertCharacter(char16_t character) {
    if (character != backspace)
        replaceRangeAndSelectEnd(ZKString::createWithCharacters(&character, 1), _selectedRange.location,
                                 _selectedRange.length);
}

// A selection is removed as it stands, whichever key was pressed. Otherwise the layout finds the
// neighbouring character start, so that a character of two units goes as a whole: with the
// insertion point at 6 and the previous start at 4, {4, 2} is removed.
void ZKTextView::removeAtInsertionPoint(bool isBackwards) {
    auto [location, length] = _selectedRange;
    if (length == 0) {
        const int32_t other = isBackwards ? _textLayout->getPreviousCharacterStart(location)
                                          : _textLayout->getNextCharacterStart(location);
        // The length has to be worked out before the next line overwrites the location.
        length = std::abs(other - location);
        location = std::min(location, other);
    }
    // With no character on that side the length is 0, and the delegate is not bothered.
    if (length > 0)
        replaceRangeAndSelectEnd(""_zk, location, length);
}

// With Shift that end of the selection moves which moved before.
void ZKTextView::moveInsertionPoint(int32_t keyFlags) {
    const int32_t start = _selectedRange.location;
    const int32_t end = start + _selectedRange.length;
    const bool isBackwards = keyFlags & (ZKEvent::LeftKey | ZKEvent::UpKey);
    if (keyFlags & ZKEvent::ShiftKey) {
        // While undecided, the direction of the key picks the end. With 3 to 7 selected,
        // Shift+Left moves the start to 2, and a following Shift+Right moves that same start back
        // to 3.
        const bool movesStart = _movedEnd == MovedEnd::Undecided ? isBackwards : _movedEnd == MovedEnd::Start;
        const int32_t fixedEnd = movesStart ? end : start;
        const int32_t index = findIndexInDirection(keyFlags, movesStart ? start : end);
        // The moving end may cross the fixed one: if the start jumps from 4 to 9 over a fixed end
        // at 5, the selection becomes {5, 4}.
        setSelectedRange(std::min(index, fixedEnd), std::abs(index - fixedEnd));
        // setSelectedRange() scrolls only to an empty range, so the moved end is brought into view
        // here.
        scrollRectToVisible(getInsertionPointRect(index));
        // Set last, because setSelectedRange() resets it. When both ends meet, the next key is
        // free to choose again.
        _movedEnd = index < fixedEnd ? MovedEnd::Start : index > fixedEnd ? MovedEnd::End : MovedEnd::Undecided;
    } else if (start < end && keyFlags & (ZKEvent::LeftKey | ZKEvent::RightKey)) {
        // Without Shift a sideways key only collapses the selection to the edge on its side. From
        // 3 to 7, Left gives 3 and not 2.
        setSelectedRange(isBackwards ? start : end, 0);
    } else {
        // Up and Down start from the end of a selection, even when going up.
        setSelectedRange(findIndexInDirection(keyFlags, end), 0);
    }
}

// Looks up the target only and leaves the selection alone. Command matters just for Left and
// Right, as handleKeySequence() refuses it with the other arrows.
int32_t ZKTextView::findIndexInDirection(int32_t keyFlags, int32_t index) {
    const bool isByWord = keyFlags & ZKEvent::CommandKey;
    if (keyFlags & ZKEvent::LeftKey)
        return isByWord ? findWordStart(index) : _textLayout->getPreviousCharacterStart(index);
    if (keyFlags & ZKEvent::RightKey)
        return isByWord ? findWordEnd(index) : _textLayout->getNextCharacterStart(index);
    const ZKRect rect = _textLayout->getCaretRectForCharacterIndex(index);
    // Aims just outside the caret, into the neighbouring line. For a caret at y 20 with height 15,
    // Up asks for 19 and Down for 35.
    const float y = keyFlags & ZKEvent::UpKey ? rect.y - 1 : rect.y + rect.height;
    return _textLayout->getInsertionIndexAtPoint({rect.x, y});
}

// Skips whitespace first and then the word before it, so that repeated jumps don't get stuck in a
// gap. In "one two" followed by two spaces, index 9 leads to 4. Punctuation counts as part of the
// word.
int32_t ZKTextView::findWordStart(int32_t index) {
    const std::u16string_view text = getString()->getUniCharsView();
    auto start = static_cast<size_t>(index);
    while (start > 0 && isWhitespace(text[start - 1]))
        --start;
    while (start > 0 && !isWhitespace(text[start - 1]))
        --start;
    return static_cast<int32_t>(start);
}

// The mirror of findWordStart(): in "one two" index 3 passes the space and ends at 7, behind the
// word.
int32_t ZKTextView::findWordEnd(int32_t index) {
    const std::u16string_view text = getString()->getUniCharsView();
    auto end = static_cast<size_t>(index);
    while (end < text.size() && isWhitespace(text[end]))
        ++end;
    while (end < text.size() && !isWhitespace(text[end]))
        ++end;
    return static_cast<int32_t>(end);
}

// -- Pointer

void ZKTextView::mouseDown(ZKPoint point, int32_t, int32_t clickCount) {
    // Cleared before the focus is requested, so that after a refusal mouseDragged() finds no
    // anchor and does nothing.
    _trackingAnchorIndex = -1;
    if (!requestFirstResponder())
        return;
    const ZKPoint place = convertToLayout(point);
    const int32_t index = _textLayout->getInsertionIndexAtPoint(place);
    _lastClickedLine = _textLayout->getLineIndexAtHeight(place.y);
    _trackingClickCount = clickCount;
    _trackingAnchorIndex = index;
    // The range of the first click is kept for the whole drag, and for double and triple clicks
    // mouseDragged() unites it with what is under the pointer.
    _trackingInitialRange = {index, 0};
    if (clickCount == 2) {
        _trackingInitialRange = getWordRangeAtPoint(point);
        const bool isBesideText = _trackingInitialRange.location == ZKInvalidCharacterRangeLocation;
        // Also true for an empty text, where everything is selected as an empty range.
        const auto hasNoWord = [this] { return std::ranges::all_of(getString()->getUniCharsView(), isSeparator); };
        if (isBesideText || (_isFieldEditor && hasNoWord())) // such as dashes for no value
            _trackingInitialRange = {0, getLength()};
    } else if (clickCount == 3 && _lastClickedLine != -1)
        _trackingInitialRange = _textLayout->getLineRange(_lastClickedLine);
    // The selection is set only after the range has been widened, so an invalid location from
    // getWordRangeAtPoint() doesn't get this far.
    setSelectedRange(_trackingInitialRange.location, _trackingInitialRange.length);
    _changes.closeChange();
    if (_autoCompleter)
        _autoCompleter->hideList();
}

// Extends the selection in the unit that the click began with: characters, words or lines. After a
// double click on {4, 3}, dragging into the word {12, 5} selects {4, 13}, and the first word stays
// selected in either direction.
void ZKTextView::mouseDragged(ZKPoint point, ZKPoint, int32_t) {
    if (_trackingAnchorIndex == -1)
        return;
    const int32_t index = _textLayout->getInsertionIndexAtPoint(convertToLayout(point));
    ZKRange range{std::min(index, _trackingAnchorIndex), std::abs(index - _trackingAnchorIndex)};
    if (_trackingClickCount == 2)
        range = unite(_trackingInitialRange, getWordRangeAtIndex(index));
    else if (_trackingClickCount == 3)
        range = unite(_trackingInitialRange, getLineRangeAtIndex(index));
    setSelectedRange(range.location, range.length);
    // Has to follow setSelectedRange(), which resets it. Shift with an arrow key then goes on from
    // the end that was dragged.
    _movedEnd = index < _trackingAnchorIndex ? MovedEnd::Start : MovedEnd::End;
}

// -- Pasteboard

void ZKTextView::copy() {
    // Leaves before clearContents(), so copying nothing keeps what is on the pasteboard.
    if (_selectedRange.length == 0)
        return;
    ZKPasteboard* pasteboard = ZKPasteboard::getGeneralPasteboard();
    pasteboard->clearContents();
    pasteboard->setObjectForType(getString()->getSubstringWithRange(_selectedRange), "ZKStringPboardType"_zk);
}

// The text must be copied while it is still selected. In a view that is not editable this amounts
// to a plain copy.
void ZKTextView::cut() {
    copy();
    if (_editable && _selectedRange.length > 0)
        replaceRangeAndSelectEnd(""_zk, _selectedRange.location, _selectedRange.length);
}

namespace {

/// For a field that has no more than one line, and into which nobody could type another.
ZKString* joinLines(ZKString* text) {
    std::u16string line;
    bool isNextApart = false;
    for (const char16_t character : text->getUniCharsView()) {
        // Tabs and other control characters count as breaks too. A run of them becomes one space,
        // and those at either end vanish: "a\r\n\tb\n" turns into "a b".
        const bool isBreak = character < ' ' || character == u'\u2028' || character == u'\u2029';
        if (!isBreak && isNextApart && !line.empty())
            line += ' ';
        if (!isBreak)
            line += character;
        isNextApart = isBreak;
    }
    return ZKString::createWithCharacters(line.data(), static_cast<int32_t>(line.size()));
}

} // namespace

void ZKTextView::paste() {
    auto* string = ZKCast<ZKString>(ZKPasteboard::getGeneralPasteboard()->getObjectForType("ZKStringPboardType"_zk));
    // A field editor gets the text on one line. If joinLines() leaves nothing, the empty string is
    // still passed on to replace the selection.
    if (_editable && string)
        replaceRangeAndSelectEnd(_isFieldEditor ? joinLines(string) : string, _selectedRange.location,
                                 _selectedRange.length);
}

void ZKTextView::selectAll() {
    if (_isSelectable)
        setSelectedRange(0, getLength());
}

// -- Taking back what was typed

bool ZKTextView::canUndo() const { return _editable && _changes.canUndo(); }
bool ZKTextView::canRedo() const { return _editable && _changes.canRedo(); }

// The other changes have lost their places when the delegate does not let this one through.
void ZKTextView::applyChange(int32_t location, ZKString* present, ZKString* string) {
    // Set only while the replacement runs, and cleared by the scope exit however the method is
    // left.
    _isUndoing = true;
    const ZKScopeExit end([this] { _isUndoing = false; });
    // The length to expect if the change goes through unaltered: 10 characters with 3 replaced by
    // 5 make 12. Any other length afterwards means that the stored locations no longer fit.
    const int32_t newLength = getLength() - present->getLength() + string->getLength();
    replaceCharactersInRange(location, present->getLength(), string);
    if (getLength() != newLength)
        _changes.removeAll();
}

// Swaps the two texts of the change: if "cat" replaced "dog" at 4, the three characters there
// become "dog" again. canUndo() should hold before the call, which performAction() checks.
void ZKTextView::undo() {
    const ZKTextChanges::Change change = _changes.takeBack();
    applyChange(change.location, change.inserted, change.removed);
    // Comes after the text is back, since setSelectedRange() clamps to the current length.
    setSelectedRange(change.selection.location, change.selection.length);
}

// Unlike undo() it restores no selection but puts the insertion point behind the new text: "cat"
// at 4 leaves it at 7.
void ZKTextView::redo() {
    const ZKTextChanges::Change change = _changes.makeAgain();
    applyChange(change.location, change.removed, change.inserted);
    setSelectedRange(change.location + change.inserted->getLength(), 0);
}

// -- Actions

const ZKActionTable<ZKTextView>& ZKTextView::getActions() {
    using View = ZKTextView;
    constexpr auto hasSelection = [](View& view) { return view._selectedRange.length > 0; };
    constexpr auto canRemoveSelection = [=](View& view) { return view._editable && hasSelection(view); };
    // Built once and shared by all text views, so the entries are given the view instead of
    // capturing one.
    static const ZKActionTable<View> actions = {
        {"ZKCut", &View::cut, canRemoveSelection},
        {"ZKCopy", &View::copy, hasSelection},
        {"ZKPaste", &View::paste, &View::isEditable},
        {"ZKDelete",
         [=](View& view) {
             // Tests the condition itself, as cut() and paste() do, and so doesn't depend on
             // validation having come first.
             if (canRemoveSelection(view))
                 view.replaceRangeAndSelectEnd(""_zk, view._selectedRange.location, view._selectedRange.length);
         },
         canRemoveSelection},
        {"ZKSelectAll", &View::selectAll, &View::isSelectable},
        {"ZKUndo", &View::undo, &View::canUndo},
        {"ZKRedo", &View::redo, &View::canRedo},
        {"ZKTextViewShowSenderInfoAction", &View::showSender},
    };
    return actions;
}

/// The steps of this text come first, then those of its document.
bool ZKTextView::isStepOfDocument(ZKString* actionName) const {
    // A text that is not editable has no steps of its own, because canUndo() and canRedo() require
    // that as well.
    return actionName && ((actionName->isEqualToCString("ZKUndo") && !canUndo()) ||
                          (actionName->isEqualToCString("ZKRedo") && !canRedo()));
}

void ZKTextView::performAction(ZKAction* action) {
    // The test comes first, so that undo() and redo() are not called without a change to work on.
    if (isStepOfDocument(action->getName()) || !getActions().perform(this, action))
        Inherited::performAction(action);
}

bool ZKTextView::validateAction(ZKString* actionName) {
    // No value means that the superclass decides. A value of false is final: the action belongs to
    // this view but is disabled now.
    const std::optional<bool> isEnabled =
        isStepOfDocument(actionName) ? std::nullopt : getActions().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

// Replaces the whole text with a description of the menu item or, failing that, the control that
// sent the action. With neither, the text becomes empty.
void ZKTextView::showSender(ZKAction* action) {
    ZKObject* sender = action->getMenuItem();
    if (!sender)
        sender = action->getControl();
    setString(sender ? sender->getObjectDescription() : ""_zk);
}

// -- Context menu

void ZKTextView::setShowsDefaultContextMenu(bool shows) { showsDefaultContextMenu = shows; }

// A menu from the superclass wins, and the default one is built only when there is none and the
// shared switch is on.
ZKMenu* ZKTextView::getContextMenuAtPoint(ZKPoint point) {
    ZKMenu* ownMenu = Inherited::getContextMenuAtPoint(point);
    if (ownMenu || !showsDefaultContextMenu)
        return ownMenu;
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    // The items name this view as their responder, so they act on the text that was clicked.
    menu->addItemWithResponder("Cut"_zk, "ZKCut"_zk, nullptr, this);
    menu->addItemWithResponder("Copy"_zk, "ZKCopy"_zk, nullptr, this);
    menu->addItemWithResponder("Paste"_zk, "ZKPaste"_zk, nullptr, this);
    // Comes after the items are added, so that their titles are there to be translated.
    menu->localize(ZKLocale::getCurrentLocale(), "UserInterface"_zk);
    return menu.autorelease();
}
