/*
 * Checks a text view by sending keys, clicks and actions to it in a window on a simulated desktop
 * and comparing its text and selection afterwards. A test typically puts both in with set, lets
 * desktop or perform act, and reads both back with get, so that one marked string shows the
 * outcome. getPlace turns a character index into a pointer position. The fixture starts editing in
 * its constructor, so keys arrive without a click first. Hooks and the accelerator table outlast a
 * test, so the tests that set them take them away again.
 */
#include "ZKUserInterface/Text/ZKTextView.h"

#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Text/ZKParagraphFormat.h"
#include "ZKUserInterface/Text/ZKParagraphLayout.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

using platform::Key;

// Answers the view from plain flags, which a test can switch between two keystrokes.
class SampleDelegate : public ZKTextViewDelegate {
public:
    // A null result refuses the change, and refusal is looked at first, so it wins when both flags
    // are set. Otherwise the returned string is what gets inserted, which need not be what was
    // typed.
    ZKString* textShouldChange(ZKTextView*, int32_t, int32_t, ZKString* string) override {
        return refusesChanges ? nullptr : inCapitals ? string->getUppercaseString() : string;
    }
    bool textShouldEndEditing(ZKTextView*, ZKDictionary**) override { return !keepsEditing; }
    void textDidChange(ZKTextView*) override { ++changeCount; }

    bool refusesChanges = false;
    bool inCapitals = false;
    bool keepsEditing = false;
    int changeCount = 0;
};

/// Texts are written with their selection: "ab|cd" has the insertion point in the middle, "a[bc]d" two selected
/// letters.
class ZKTextViewTest : public testing::Test, protected WindowFixture {
protected:
    ZKTextViewTest() {
        view->setEditable(true);
        view->setSelectable(true);
        view->setFont(ZKFont::fontWithNameStyleHeight("DejaVu Sans"_zk, 0, 12));
        view->setFrame({0, 0, 200, 100});
        window->addSubview(view);
        view->beginEditing(nullptr);
    }

    // The text needs a "|" or a "[", as erasing at npos throws. The "]" is searched for after the
    // first marker is gone, so its index is already right for the plain text: "a[bc]d" gives start
    // 1, then "abc]d" gives end 3, so the length is 2. Markers cannot be part of the text itself.
    void set(std::u16string text = u"|text") {
        const size_t start = text.find_first_of(u"|[");
        text.erase(start, 1);
        const size_t end = text.find(u']');
        if (end != text.npos)
            text.erase(end, 1);
        view->setString(ZKString::createWithCharacters(text.data(), static_cast<int32_t>(text.size())));
        view->setSelectedRange(static_cast<int32_t>(start), end == text.npos ? 0 : static_cast<int32_t>(end - start));
    }
    std::u16string get() const {
        std::u16string text(view->getString()->getUniCharsView());
        // The closing bracket goes in first, because inserting at the start would shift the end by
        // one. For "abcd" with location 1 and length 2 this gives "abc]d", then "a[bc]d".
        const ZKRange range = view->getSelectedRange();
        if (range.length > 0)
            text.insert(static_cast<size_t>(range.location + range.length), u"]");
        return text.insert(static_cast<size_t>(range.location), range.length > 0 ? u"[" : u"|");
    }
    /// On the screen, in the left half of a character.
    platform::PixelPoint getPlace(int32_t index) const {
        const ZKRect rect = view->getTextLayout()->getRectForCharacterAtIndex(index);
        // Two units from the left edge is still in the left half of a letter at this font size, so
        // a click there puts the insertion point before the character and not after it.
        const ZKPoint point = view->convertPointToScreen({rect.x + 2, rect.y + rect.height / 2});
        return {static_cast<int>(point.x), static_cast<int>(point.y)};
    }
    void perform(ZKString* actionName) {
        const ZKRef<ZKAction> action = ZKAction::actionWithName(actionName);
        // An expectation and not an assertion, so the action is performed even if the view finds
        // it invalid. Actions that should be refused are therefore checked with validateAction
        // directly.
        EXPECT_TRUE(view->validateAction(actionName));
        view->performAction(action);
    }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    SampleDelegate delegate;
    ZKRef<ZKTextView> view = ZKNew<ZKTextView>();
};

TEST_F(ZKTextViewTest, EveryKeyDoesWhatItSays) {
    using platform::ControlModifier;
    using platform::ShiftModifier;
    // Enter arrives as "\r" but is stored as "\n", while Escape and Control with a letter insert
    // nothing although they carry text. Deleting and moving treat a surrogate pair as one
    // character, and Backspace takes "e" together with its combining accent. An arrow without
    // Shift collapses a selection to the side it points to. Up on the first line goes to the start
    // of the text, and Down on the last line to its end.
    const struct {
        const char16_t* before;
        int modifiers;
        Key key;
        const char16_t* text;
        const char16_t* after;
    } cases[] = {
        {u"a|d", 0, Key::A, u"\u00E9", u"a\u00E9|d"},
        {u"a[b]d", 0, Key::A, u"\xD83C\xDFB8", u"a\xD83C\xDFB8|d"},
        {u"a|b", 0, Key::Enter, u"\r", u"a\n|b"},
        {u"a|b", 0, Key::Tab, u"\t", u"a\t|b"},
        {u"a|b", 0, Key::Escape, u"\x1B", u"a|b"},
        {u"a|b", ControlModifier, Key::A, u"a", u"a|b"},
        {u"a|b", 0, Key::Backspace, u"\b", u"|b"},
        {u"|ab", 0, Key::Backspace, u"\b", u"|ab"},
        {u"a[bc]", 0, Key::Backspace, u"\b", u"a|"},
        {u"a\xD83C\xDFB8|", 0, Key::Backspace, u"\b", u"a|"},
        {u"ae\u0301|", 0, Key::Backspace, u"\b", u"a|"},
        {u"|\xD83C\xDFB8z", 0, Key::Delete, u"", u"|z"},
        {u"ab|", 0, Key::Delete, u"", u"ab|"},
        {u"a\xD83C\xDFB8|", 0, Key::Left, u"", u"a|\xD83C\xDFB8"},
        {u"a[bc]d", 0, Key::Left, u"", u"a|bcd"},
        {u"a[bc]d", 0, Key::Right, u"", u"abc|d"},
        {u"a|bc", ShiftModifier, Key::Right, u"", u"a[b]c"},
        {u"a[b]c", ShiftModifier, Key::Left, u"", u"[ab]c"},
        {u"ab\nc|d", 0, Key::Up, u"", u"a|b\ncd"},
        {u"ab\nc|d", 0, Key::Down, u"", u"ab\ncd|"},
        {u"a|b", 0, Key::Up, u"", u"|ab"},
        {u"a|b\ncd", ShiftModifier, Key::Down, u"", u"a[b\nc]d"},
    };
    for (const auto& [before, modifiers, key, text, after] : cases) {
        set(before);
        desktop.holdModifiers(static_cast<uint8_t>(modifiers));
        desktop.pressKey(key, text);
        // Released before the next case, which would otherwise start with the modifiers of this
        // one.
        desktop.holdModifiers(0);
        EXPECT_EQ(get(), after) << static_cast<int>(key);
    }
}

// The selection starts at 2 and that end stays put. Two steps right bring the other end to 4, two
// steps left bring it back to 2, where the selection is empty, and the fifth key carries it past
// the fixed end to 1, giving "a[b]cd".
TEST_F(ZKTextViewTest, ShiftMovesTheEndThatMovedBefore) {
    set(u"ab|cd");
    desktop.holdModifiers(platform::ShiftModifier);
    std::vector<std::u16string> seen;
    for (const Key key : {Key::Right, Key::Right, Key::Left, Key::Left, Key::Left}) {
        desktop.pressKey(key);
        seen.push_back(get());
    }
    EXPECT_THAT(seen, ElementsAre(u"ab[c]d", u"ab[cd]", u"ab[c]d", u"ab|cd", u"a[b]cd"));
}

TEST_F(ZKTextViewTest, WordsAreJumpedOver) {
    using platform::ControlModifier;
    using platform::ShiftModifier;
    // Leftwards the jump ends at the start of a word, rightwards at the end of one, before the
    // space. With Shift the same jump selects, here from 4 back to 3.
    const struct {
        const char16_t* before;
        int32_t modifiers;
        Key key;
        const char16_t* after;
    } cases[] = {
        {u"ab cd|", ControlModifier, Key::Left, u"ab |cd"},
        {u"|ab cd", ControlModifier, Key::Right, u"ab| cd"},
        {u"ab c|d", ControlModifier | ShiftModifier, Key::Left, u"ab [c]d"},
    };
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    // The menu claims Control-Left too. The first case shows that the view still gets the key
    // while it is being edited.
    menu->addItemWithTitle("Show Slide Show"_zk, "ShowSlideShow"_zk)->setKeyEquivalent("Control-Left"_zk);
    ZKBuildAcceleratorTable(menu);
    // Declared after the menu and so run before the menu is released. The table would otherwise
    // stay behind for the tests that follow.
    const ZKScopeExit end([] { ZKDestroyAcceleratorTable(); });
    for (const auto& [before, modifiers, key, after] : cases) {
        set(before);
        desktop.holdModifiers(static_cast<uint8_t>(modifiers));
        desktop.pressKey(key);
        desktop.holdModifiers(0);
        EXPECT_EQ(get(), after);
    }
}

TEST_F(ZKTextViewTest, ThePointerSelectsCharactersWordsAndLines) {
    set(u"|ab cd.\nef");
    desktop.click(getPlace(4));
    EXPECT_EQ(get(), u"ab c|d.\nef");
    desktop.dragPointer(getPlace(1), {500, getPlace(1).y}); // to the end of the line, and beyond
    EXPECT_EQ(get(), u"a[b cd.]\nef");
    // Index 8 is the "f" of the last line. Only its height is used, and the point far to the right
    // of it lands at the end of that line.
    desktop.click({400, getPlace(8).y});
    EXPECT_EQ(get(), u"ab cd.\nef|");
    // Two clicks leave out the full stop after the word, while three take the whole line with its
    // line break.
    desktop.click(getPlace(4), platform::PointerButton::Left, 2);
    EXPECT_EQ(get(), u"ab [cd].\nef");
    desktop.click(getPlace(4), platform::PointerButton::Left, 3);
    EXPECT_EQ(get(), u"[ab cd.\n]ef");
    // The move and the release are queued before the press, so they are waiting when the view
    // starts to follow the pointer. As the press counts as a double click, the selection grows by
    // whole words: from "cd" back over "ab", though the pointer only reaches the first letter.
    desktop.later([&] { desktop.movePointer(getPlace(0)); });
    desktop.later([&] { desktop.release(getPlace(0)); });
    desktop.press(getPlace(4), platform::PointerButton::Left, 2);
    EXPECT_EQ(get(), u"[ab cd].\nef");
}

// A point or comma between digits belongs to the number, even when it is the character clicked. A
// minus belongs to it at the start, as in "-12.01", but not after a digit, as in "9-12". A comma
// or point with no digit after it is left out, so a click on the last point in "bar 12, 3."
// selects just the 3.
TEST_F(ZKTextViewTest, ANumberIsOneWord) {
    const struct {
        const char16_t* text;
        int32_t clickedIndex;
        const char16_t* expected;
    } cases[] = {
        {u"|120.00 bpm", 1, u"[120.00] bpm"}, {u"|120.00 bpm", 3, u"[120.00] bpm"},
        {u"|120.00 bpm", 5, u"[120.00] bpm"}, {u"|1.234,5", 6, u"[1.234,5]"},
        {u"|-12.01", 3, u"[-12.01]"},         {u"|9-12", 3, u"9-[12]"},
        {u"|bar 12, 3.", 5, u"bar [12], 3."}, {u"|bar 12, 3.", 9, u"bar 12, [3]."},
    };
    for (const auto& [text, clickedIndex, expected] : cases) {
        set(text);
        desktop.click(getPlace(clickedIndex), platform::PointerButton::Left, 2);
        EXPECT_EQ(get(), expected) << clickedIndex;
    }
}

// Only a field editor whose text has no word at all is selected as a whole. In "a - b" there are
// words, so a double click on the hyphen just sets the insertion point before it.
TEST_F(ZKTextViewTest, AFieldWithoutAWordIsSelectedAsAWhole) {
    view->setIsFieldEditor(true);
    set(u"|---");
    desktop.click(getPlace(1), platform::PointerButton::Left, 2);
    EXPECT_EQ(get(), u"[---]");
    set(u"|a - b");
    desktop.click(getPlace(2), platform::PointerButton::Left, 2);
    EXPECT_EQ(get(), u"a |- b");
}

TEST_F(ZKTextViewTest, AWrappedLineShowsTheInsertionPointWhereItWasClicked) {
    set(u"|iiii iiii");
    view->setFrameSize({25, 100});
    // The rest depends on a single wrap after the space. Index 5 is then both the end of the first
    // line and the start of the second, and only the way it was reached tells which of them shows
    // the insertion point.
    ASSERT_EQ(view->getTextLayout()->getLineCount(), 2);
    const ZKRect first = view->getInsertionPointRect(0);
    // The view starts at 300 on the screen and is 25 wide, so this is just inside its right edge,
    // on the first line.
    desktop.click({324, static_cast<int>(200 + first.y + 2)});
    EXPECT_EQ(view->getSelectedRange().location, 5);
    EXPECT_EQ(view->getInsertionPointRect(5).y, first.y);
    // Going away and back reaches the same index 5 by key, and now it is shown on the second line.
    desktop.pressKey(Key::Left);
    desktop.pressKey(Key::Right);
    EXPECT_GT(view->getInsertionPointRect(5).y, first.y);
}

TEST_F(ZKTextViewTest, CopiesAndPastes) {
    set(u"a[b\xD83C\xDFB8]c");
    perform("ZKCut"_zk);
    EXPECT_EQ(get(), u"a|c");
    EXPECT_EQ(desktop.clipboard()->text(), "b🎸");
    // After the cut nothing is selected, so there is nothing to copy or delete.
    EXPECT_FALSE(view->validateAction("ZKCopy"_zk));
    EXPECT_FALSE(view->validateAction("ZKDelete"_zk)) << "nor is that for somebody else";
    perform("ZKSelectAll"_zk);
    perform("ZKPaste"_zk);
    EXPECT_EQ(get(), u"b\xD83C\xDFB8|");
    set(u"a[b]c");
    perform("ZKDelete"_zk);
    EXPECT_EQ(get(), u"a|c");
    set(u"b\xD83C\xDFB8|");
    view->setEditable(false);
    EXPECT_FALSE(view->validateAction("ZKPaste"_zk));
    // Called directly, past the validation: a view that cannot be edited has to ignore the paste,
    // and the typing after it, by itself.
    view->paste();
    desktop.type(u"x");
    EXPECT_EQ(get(), u"b\xD83C\xDFB8|");
}

// The "\r\n" between the lines becomes one space, not two, and the break at the end is dropped.
TEST_F(ZKTextViewTest, PastesOneLineIntoAField) {
    const auto data = std::make_shared<platform::TransferData>();
    data->setText("Bass\r\nand drums\n");
    desktop.setClipboard(data);
    set(u"|");
    view->setIsFieldEditor(true);
    view->paste();
    EXPECT_EQ(get(), u"Bass and drums|");
}

// The two typed digits make one step together with the replaced selection, and Delete makes a step
// of its own. The first undo therefore brings back only the space, the second the word "two" with
// its selection. Typing after an undo discards what could have been redone.
TEST_F(ZKTextViewTest, WhatWasTypedCanBeTakenBack) {
    set(u"one [two] three");
    desktop.type(u"2");
    desktop.type(u"2");
    desktop.pressKey(Key::Delete);
    EXPECT_EQ(get(), u"one 22|three");
    perform("ZKUndo"_zk);
    EXPECT_EQ(get(), u"one 22| three");
    perform("ZKUndo"_zk);
    EXPECT_EQ(get(), u"one [two] three");
    EXPECT_FALSE(view->validateAction("ZKUndo"_zk));
    perform("ZKRedo"_zk);
    EXPECT_EQ(get(), u"one 22| three");
    desktop.type(u"x");
    EXPECT_FALSE(view->validateAction("ZKRedo"_zk));
}

TEST_F(ZKTextViewTest, OnlyWhatIsStillInItsPlaceIsTakenBack) {
    set(u"|");
    // A string of its own that can change, kept here to show that typing "c" behind it alters the
    // view's text and not the string that was handed in.
    const ZKRef<ZKString> pasted = ZKNew<ZKString>();
    pasted->setString("ab"_zk);
    view->replaceRangeAndSelectEnd(pasted, 0, 0);
    desktop.type(u"c");
    EXPECT_TRUE(pasted->isEqual("ab"_zk));
    // The text goes from "abc" to "ab", back to "abc" by undo, on to "abcd" and by the second undo
    // to "abc" again.
    desktop.pressKey(Key::Backspace, u"\b");
    perform("ZKUndo"_zk);
    desktop.type(u"d");
    perform("ZKUndo"_zk);
    EXPECT_EQ(get(), u"abc|");
    view->setEditable(false);
    EXPECT_FALSE(view->validateAction("ZKUndo"_zk));
    view->setEditable(true);
    view->setDelegate(&delegate);
    // The undo is valid, as perform expects, but the delegate turns the change down. The text
    // stays "abc", and a step that was not taken back must not be offered for redo.
    delegate.refusesChanges = true;
    perform("ZKUndo"_zk);
    view->setDelegate(nullptr);
    EXPECT_EQ(view->getString()->getUTF8String(), "abc");
    EXPECT_FALSE(view->validateAction("ZKRedo"_zk));
}

TEST_F(ZKTextViewTest, KeepsItsTextWhenItsArchiveLacksTheFormats) {
    set(u"ab|");
    // Without this format the archive holds text but nothing to draw it with. The copy must still
    // give its letters a width, so the insertion point at 2 has to lie to the right of the one at
    // 0.
    view->getTextLayout()->getParagraphFormat()->setDefaultCharacterFormat(nullptr);
    ZKData* archive = ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(view);
    auto* copy = ZKCast<ZKTextView>(ZKNew<ZKKeyValueUnarchiver>()->getRootObjectForData(archive));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getString()->getUTF8String(), "ab");
    EXPECT_GT(copy->getInsertionPointRect(2).x, copy->getInsertionPointRect(0).x);
}

TEST_F(ZKTextViewTest, AsksItsDelegate) {
    view->setDelegate(&delegate);
    set(u"a|");
    delegate.inCapitals = true;
    desktop.type(u"b");
    EXPECT_EQ(get(), u"aB|");
    EXPECT_TRUE(window->isEditing());
    // Resets the mark left by the accepted "b", so that the check after the refused "c" shows
    // whether that one set it again.
    view->setEdited(false);
    delegate.refusesChanges = true;
    desktop.type(u"c");
    EXPECT_EQ(get(), u"aB|");
    EXPECT_FALSE(window->isEditing());
    EXPECT_EQ(delegate.changeCount, 1);

    view->setSelectedRange(0, 2);
    delegate.keepsEditing = true;
    // The delegate's veto keeps the view first responder. Once it agrees, the view gives up the
    // keyboard and its selection shrinks to the start.
    EXPECT_FALSE(window->makeFirstResponder(nullptr));
    EXPECT_EQ(window->getFirstResponder(), view);
    delegate.keepsEditing = false;
    EXPECT_TRUE(window->makeFirstResponder(nullptr));
    EXPECT_EQ(get(), u"|aB");
}

TEST_F(ZKTextViewTest, TellsWhenItNeedsTheKeyboard) {
    // Static, so that the hooks can reach it without capturing anything. The end hook writes
    // "late" if the view has already lost its root view when it is told.
    static std::string log;
    ZKTextView::setBeginEditingHook([](ZKTextView*) { log += "begin "; });
    ZKTextView::setEndEditingHook([](ZKTextView* ended) { log += ended->getRootView() ? "end " : "late "; });
    const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
    field->setFrame({0, 100, 100, 20});
    window->setContentSize({200, 200});
    window->addSubview(field);
    set();
    desktop.click({320, 310});
    desktop.pressKey(Key::Enter, u"\r");
    desktop.click(getPlace(0));
    field->beginEditing();
    window->resignKeyWindow();
    EXPECT_FALSE(field->isEditing());
    // The first "end" belongs to the text view, whose editing began in the constructor, before the
    // hooks were set. From there on the two alternate, so no begin comes twice without an end
    // between.
    EXPECT_EQ(log, "end begin end begin end begin end ");
    ZKTextView::setBeginEditingHook(nullptr);
    ZKTextView::setEndEditingHook(nullptr);
}

TEST_F(ZKTextViewTest, GrowsInItsClipViewAndShowsTheInsertionPoint) {
    const ZKRef<ZKClipView> clipView = ZKNew<ZKClipView>();
    clipView->setEnclosingFrame({0, 0, 100, 50});
    window->addSubview(clipView);
    clipView->setDocumentView(view);
    set(u"|");
    // As the document of the clip view, the text view gives up its own 200 by 100 and fills the
    // visible area.
    EXPECT_EQ(view->getFrame(), (ZKRect{0, 0, 100, 50}));
    view->beginEditing(nullptr);
    for (int line = 0; line < 8; ++line)
        desktop.pressKey(Key::Enter, u"\r");
    // Eight line breaks make nine lines, more than the 50 units that are visible, so the view has
    // to grow in height and scroll to keep index 8 in sight. The short text afterwards shrinks it
    // back to the clip view's size and to the top.
    EXPECT_GT(view->getFrame().height, 8 * 12);
    EXPECT_EQ(view->getFrame().width, 100);
    const ZKRect insertionPoint = view->getInsertionPointRect(8);
    EXPECT_TRUE(ZKRectContainsRect(view->getVisibleRect(), insertionPoint));
    view->setString("short"_zk);
    EXPECT_EQ(view->getFrame(), (ZKRect{0, 0, 100, 50}));
}

TEST_F(ZKTextViewTest, TheInsertionPointBlinks) {
    set(u"|");
    view->setForegroundColor(ZKColor::colorWithRGB(1, 0, 0));
    const ZKRect rect = view->getInsertionPointRect(0);
    // Draws what is pending and then reads one pixel, three below the top of the insertion point.
    // The text is empty, so red there can only come from the insertion point.
    const auto isOn = [&] {
        window->displayIfNeeded();
        return pixel(static_cast<int>(rect.x), static_cast<int>(rect.y) + 3) == 0xFFFF0000;
    };
    view->setNeedsDisplay();
    EXPECT_TRUE(isOn());
    desktop.passTime(0.51);
    // Passing time alone does not switch it off; the loop has to run once for that.
    ZKEventLoop::getMainLoop().runOnce(0);
    EXPECT_FALSE(isOn());
    desktop.type(u"a");
    EXPECT_EQ(view->getSelectedRange().location, 1);
}

} // namespace
