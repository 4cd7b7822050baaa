/*
 * Types into text fields, clicks, drags and saves, then compares the texts that SampleReader has
 * received with those the fields show. A field sends its action when the typed text is taken over,
 * so the order of entries in the reader shows when that happened relative to other events such as
 * a command or another click. Many tests turn on what ends the editing: Enter, Tab, a click
 * elsewhere, removal, a document about to be saved, or a formatter that refuses to let go. The
 * last tests cover completion and combo boxes, which use the same fixture.
 */
#include "ZKUserInterface/Controls/ZKTextField.h"

#include "ZKUserInterface/Application/ZKAccelerators.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKTextFieldArrows.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleter.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleterItem.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

namespace {

using platform::Key;
using testing::ElementsAre;

// Stands in for the document that a field reports to. Each action leaves its mark in texts, so one
// list shows both what was sent and in which order.
class SampleReader : public ZKResponder {
    ZK_OBJECT(SampleReader, ZKResponder)
public:
    void read(ZKAction* action) { texts.push_back(action->getTitle()->getUTF8String()); }

    void save(ZKAction*) { texts.push_back("saved"); }

    void readWithUndo(ZKAction* action) {
        read(action);
        edit();
    }
    /// As one step of undo.
    void edit() {
        // Undoing calls edit again, which registers the opposite step. Registration is switched
        // off only after that, or this step itself would be lost.
        ZKUndoManager* undoManager = ZKUndoManager::getCurrentUndoManager();
        undoManager->registerUndoOn<&SampleReader::edit>(this);
        undoManager->disableUndoRegistration();
    }

    // The title is read first, because removing the control may drop the last reference to it.
    void readAndRemove(ZKAction* action) {
        read(action);
        action->getControl()->removeFromSuperview();
    }

    std::vector<std::string> texts;
};

// These names are what setActionName and the menu items below refer to.
ZK_DESCRIBE(SampleReader)
    .method<&SampleReader::read>("read")
    .method<&SampleReader::save>("save")
    .method<&SampleReader::edit>("edit")
    .method<&SampleReader::readWithUndo>("readWithUndo")
    .method<&SampleReader::readAndRemove>("readAndRemove");

class ZKTextFieldTest : public testing::Test, protected WindowFixture {
protected:
    ZKTextFieldTest() { window->setContentSize({400, 300}); }

    // Fields are 20 high, so tests that place them 30 apart leave a gap of 10 between them. The
    // window holds the field as well, which lets a test give up its own reference.
    template <class Field = ZKTextField>
    ZKRef<Field> add(float y, const char* title = "") {
        ZKRef<Field> field = ZKNew<Field>();
        field->setFrame({10, y, 100, 20});
        field->setTitle(ZKString::createWithUTF8String(title));
        field->setActionName("read"_zk);
        field->setResponder(reader);
        window->addSubview(field);
        return field;
    }
    // While a field is being edited this is the text typed so far, not the value last taken over.
    static std::string textOf(ZKTextField* field) { return field->getTitle()->getUTF8String(); }
    // The point is relative to the view, so a field at 10, 10 is clicked at 30, 20 in the window,
    // halfway down its height.
    void click(ZKView* view) {
        const ZKPoint place = view->convertPointToScreen({20, 10});
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
    }
    void pressEnter() { desktop.pressKey(Key::Enter, u"\r"); }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleReader> reader = ZKNew<SampleReader>();
};

TEST_F(ZKTextFieldTest, TakesOverWhatWasTyped) {
    const auto field = add(10, "old");
    click(field);
    EXPECT_TRUE(field->isEditing());
    pressEnter();
    // Nothing was typed, so there is nothing to report, although the field does hold a text.
    EXPECT_TRUE(reader->texts.empty());
    click(field);
    desktop.type(u"new");
    EXPECT_TRUE(reader->texts.empty());
    pressEnter();
    EXPECT_FALSE(field->isEditing());
    EXPECT_THAT(reader->texts, ElementsAre("new"));
    click(field);
    desktop.type(u"other");
    // Escape goes back to the text last taken over, which is "new" and not the first "old".
    desktop.pressKey(Key::Escape, u"\x1B");
    EXPECT_EQ(textOf(field), "new");
    EXPECT_FALSE(field->isEditing());
}

TEST_F(ZKTextFieldTest, HearsNothingOfAKeyThatIsHeldSinceBeforeItWasOpened) {
    const auto field = add(10);
    add(40);
    const auto third = add(70);
    for (const auto& [key, text] : {std::pair(Key::Enter, u"\r"), std::pair(Key::A, u"a")}) {
        // The key goes down before the editing begins, so its repeats belong to whatever was there
        // before. Otherwise a held Enter would close the field at once and a held A would fill it.
        const platform::InputEvent press = desktop.holdKey(key, text);
        field->beginEditing();
        desktop.repeatKey(press, 3);
        EXPECT_TRUE(field->isEditing());
        EXPECT_EQ(textOf(field), "");
        desktop.letKeyGo(press);
        field->endEditing(false);
    }
    field->beginEditing();
    // Now the press itself is heard too: 1 + 3 letters make "aaaa", and 1 + 2 deletions leave one
    // of them.
    desktop.repeatKey(desktop.holdKey(Key::A, u"a"), 3);
    EXPECT_EQ(textOf(field), "aaaa");
    desktop.repeatKey(desktop.holdKey(Key::Backspace, u"\b"), 2);
    EXPECT_EQ(textOf(field), "a");
    // The press moves to the second field and its repeat to the third, so a key held since an
    // earlier field still counts when it is Tab.
    desktop.repeatKey(desktop.holdKey(Key::Tab, u"\t"));
    EXPECT_TRUE(third->isEditing()) << "from field to field";
}

// The value may have more places than are shown.
TEST_F(ZKTextFieldTest, TakesOverANumberThatLooksAsBefore) {
    const auto field = add(10);
    const ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setPrecision(1);
    formatter->setMaxValue(300);
    field->setFormatter(formatter);
    field->setFloatValue(120.04F);
    // The value 120.04 is shown as "120.0". Typing nothing must not send it, or its hidden places
    // would be lost, but typing the same look is a wish for exactly 120. Hence three rounds and
    // two entries.
    for (const char16_t* text : {u"", u"120", u"120.0"}) {
        click(field);
        desktop.type(text);
        pressEnter();
    }
    EXPECT_THAT(reader->texts, ElementsAre("120.0", "120.0"));
}

TEST_F(ZKTextFieldTest, OneFieldIsEditedAtATime) {
    const auto first = add(10);
    const auto second = add(40);
    const auto third = add(70);
    // The chain is closed to a ring. As the third field is disabled, Tab in the second skips it
    // and comes round to the first.
    ZKView::chainKeyViews(ZKList::createWithObjects(first.get(), second.get(), third.get()), true);
    third->setIsEnabled(false);
    click(first);
    desktop.type(u"1");
    click(second);
    EXPECT_EQ(textOf(first), "1");
    EXPECT_FALSE(first->isEditing());
    desktop.type(u"2");
    desktop.pressKey(Key::Tab, u"\t");
    EXPECT_EQ(textOf(second), "2");
    EXPECT_TRUE(first->isEditing());
    desktop.type(u"3");
    // Removing a field in the middle of typing takes its text over instead of dropping it.
    first->removeFromSuperview();
    EXPECT_EQ(textOf(first), "3");
    EXPECT_THAT(reader->texts, ElementsAre("1", "2", "3"));
    click(second);
    desktop.type(u"4");
    // Posted at once and not queued, so the text has to be there on the next line. Saving takes
    // the text over but leaves the field open for more typing.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKDocumentWillSaveNotification"_zk, window, nullptr,
                                                               ZKPostNow);
    EXPECT_EQ(reader->texts.back(), "4");
    EXPECT_TRUE(second->isEditing());
}

TEST_F(ZKTextFieldTest, IsAStepOfUndoBeforeTheClickThatEndsTheTyping) {
    const auto undoManager = ZKNew<ZKUndoManager>();
    ZKUndoManager::setCurrentUndoManager(undoManager);
    // The current manager is global, so it is reset before the local one goes. This guard is
    // declared after the manager and is therefore destroyed first.
    const ZKScopeExit end([] { ZKUndoManager::setCurrentUndoManager(nullptr); });
    const auto field = add(10);
    field->setActionName("readWithUndo"_zk);
    const ZKRef<SampleView> notes = SampleView::make({10, 40, 100, 20});
    notes->onClick = [&] { reader->edit(); };
    window->addSubview(notes);
    click(field);
    desktop.type(u"30");
    // The click does two things in a fixed order: it ends the typing, which runs readWithUndo, and
    // then runs onClick with an edit of its own.
    click(notes);
    EXPECT_THAT(reader->texts, ElementsAre("30"));
    // One step for the typed text and one for the click. As edit switches registration off, the
    // second step can only be counted if registration is on again by then.
    EXPECT_EQ(undoManager->getUndoMenuItemTitles()->getCount(), 2);
}

TEST_F(ZKTextFieldTest, IsTakenOverBeforeTheKeyOfACommandWorks) {
    window->makeKeyAndOrderFront();
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->addItemWithResponder("Save"_zk, "save"_zk, "Command-s"_zk, reader);
    menu->addItemWithResponder("Delete"_zk, "ZKDelete"_zk, "Command-d"_zk, reader);
    menu->setAutoenablesItems(false);
    ZKBuildAcceleratorTable(menu);
    // The table outlives the menu unless it is destroyed here, and would reach into the tests that
    // follow.
    const ZKScopeExit end([] { ZKDestroyAcceleratorTable(); });
    // Takes a capital letter, which serves as the key code, and derives the small one as the text:
    // 'S' is 83, and 83 + 97 - 65 = 115 is 's'.
    const auto pressWithControl = [this](char letter) {
        desktop.holdModifiers(platform::ControlModifier);
        desktop.pressKey(static_cast<Key>(letter), {static_cast<char16_t>(letter + 'a' - 'A')});
        desktop.holdModifiers(0);
    };
    const auto field = add(10);
    click(field);
    desktop.type(u"30");
    pressWithControl('D');
    EXPECT_TRUE(field->isEditing()) << "that is for the text";
    // The reader must have "30" before "saved", or the document would be saved without what was
    // just typed.
    pressWithControl('S');
    EXPECT_THAT(reader->texts, ElementsAre("30", "saved"));

    field->setFormatter(ZKNew<ZKNumberFormatter>());
    click(field);
    desktop.type(u"8x");
    // The formatter cannot read "8x", so the field stays open, yet the command is still carried
    // out.
    pressWithControl('S');
    EXPECT_TRUE(field->isEditing());
    EXPECT_THAT(reader->texts, ElementsAre("30", "saved", "saved")) << "without what can't be read";
}

TEST_F(ZKTextFieldTest, IsLeftWithTheTabKeyInReadingOrder) {
    // The fields are added in reverse and no chain is set, so the order of the Tab key can only
    // come from where they lie: first, the upper one beside it, then the lower one.
    const auto below = add(41);
    below->setFrame({150, 41, 100, 20});
    const auto second = add(12);
    second->setFrame({150, 12, 100, 20});
    const auto first = add(10);
    first->setFrame({10, 10, 100, 44}); // as high as the two rows beside it, like a clock
    click(first);
    for (const char16_t* text : {u"3", u"8", u"90"}) {
        desktop.type(text);
        desktop.pressKey(Key::Tab, u"\t");
    }
    EXPECT_THAT(reader->texts, ElementsAre("3", "8", "90"));
    EXPECT_EQ(textOf(second), "8");
    EXPECT_EQ(textOf(below), "90");
    // Tab in the last field still takes its text over, then ends the editing instead of starting
    // again at the top.
    EXPECT_FALSE(below->isEditing()) << "nothing follows";
}

// As a name that is typed over a list, which is made anew with it.
TEST_F(ZKTextFieldTest, MayGoWithTheTextThatADocumentTakesWhenItIsSaved) {
    ZKRef<ZKTextField> field = add(10);
    field->setActionName("readAndRemove"_zk);
    click(field);
    desktop.type(u"name");
    // From here on the test holds no reference. The action removes the field from the window while
    // its text is still being taken over, and the field has to last until that is finished.
    field = nullptr;
    {
        // Objects whose release is put off go when this scope ends, so the field's end falls
        // within the test.
        const ZKPoolScope pool;
        ZKNotificationCenter::getDefaultCenter()->postNotification("ZKDocumentWillSaveNotification"_zk, window, nullptr,
                                                                   ZKPostNow);
    }
    EXPECT_THAT(reader->texts, ElementsAre("name"));
}

TEST_F(ZKTextFieldTest, KeepsWhatItsFormatterRefuses) {
    const auto field = add(10, "80");
    const auto other = add(40);
    field->setFormatter(ZKNew<ZKNumberFormatter>());
    click(field);
    desktop.type(u"8x");
    EXPECT_TRUE(field->isMarked());
    // A text that cannot be read holds the editing: a click elsewhere, Tab and Enter all leave the
    // field open. Escape is the way out and brings back "80".
    click(other);
    EXPECT_TRUE(field->isEditing());
    EXPECT_FALSE(other->isEditing());
    desktop.pressKey(Key::Tab, u"\t");
    EXPECT_TRUE(field->isEditing());
    pressEnter();
    EXPECT_TRUE(field->isEditing());
    EXPECT_TRUE(field->isMarked());
    desktop.pressKey(Key::Escape, u"\x1B");
    EXPECT_EQ(textOf(field), "80");
    EXPECT_FALSE(field->isMarked());

    field->setAcceptingInvalidValuesWhenFinishingEditing(false);
    click(field);
    desktop.type(u"x");
    // Ending from code cannot be held up as a click can. With invalid values not accepted, the old
    // text returns, and the mark stays until a new value is set.
    field->finishEditing(); // as when the song is saved
    EXPECT_EQ(textOf(field), "80");
    EXPECT_TRUE(field->isMarked());
    field->setIntValue(80);
    EXPECT_FALSE(field->isMarked());
    field->setRelativeEditingEnabled(true);
    click(field);
    // A percentage refers to the value before the typing: 50% of 80 is 40.
    desktop.type(u"50%");
    pressEnter();
    EXPECT_EQ(textOf(field), "40");
}

TEST_F(ZKTextFieldTest, CanBeLeftWhateverItShows) {
    const auto gain = add(10);
    const auto other = add(40);
    gain->setFormatter(ZKNew<ZKDecibelFormatter>());
    // A gain of 0 has no finite level in decibels, so a word is shown in place of a number. The
    // formatter must not hold the field for a text that it wrote itself.
    gain->setFloatValue(0);
    click(gain);
    click(other);
    EXPECT_TRUE(other->isEditing());
    EXPECT_EQ(textOf(gain), "OFF");
    for (const char16_t* nonsense : {u"loud", u" "}) {
        click(gain);
        desktop.type(nonsense);
        pressEnter();
        desktop.pressKey(Key::Escape, u"\x1B");
        EXPECT_EQ(textOf(gain), "OFF");
        EXPECT_FALSE(gain->isMarked());
    }
}

TEST_F(ZKTextFieldTest, HoldsObjects) {
    const auto field = add(10);
    EXPECT_FALSE(field->getObjectValue());
    field->setObjectValue(ZKNumber::createWithFloat(3));
    EXPECT_EQ(field->getFloatValue(), 3);
    // A list has no number to offer, so the field keeps the 3.
    field->setObjectValue(ZKNew<ZKList>());
    EXPECT_EQ(field->getFloatValue(), 3);
    click(field);
    field->setObjectValue("text"_zk);
    EXPECT_TRUE("text"_zk->isEqual(field->getObjectValue()));
    // The text set during the editing is selected as a whole, so typing replaces it and does not
    // give "textx".
    desktop.type(u"x");
    EXPECT_EQ(textOf(field), "x");
}

TEST_F(ZKTextFieldTest, DraggingBeginsWithTheTextThatWasThere) {
    const auto field = add(10, "10");
    field->setDragAndEditEnabled(true);
    field->setIsContinuous(true);
    // Upward counts as more, one per pixel, measured from the press at 220: 217 gives 10 + 3 = 13.
    // The title set to "0" in between does not matter, so 219 gives 10 + 1 = 11. Releasing there
    // sends 11 once more.
    desktop.later([&] { desktop.movePointer({320, 217}); });
    desktop.later([&] { field->setTitle("0"_zk); });
    desktop.later([&] { desktop.movePointer({320, 219}); });
    desktop.later([&] { desktop.release({320, 219}); });
    desktop.press({320, 220});
    EXPECT_THAT(reader->texts, ElementsAre("13", "11", "11"));
    EXPECT_FALSE(field->isEditing());
}

TEST_F(ZKTextFieldTest, IsTypedIntoAfterOneClickOrTwoAlsoWhereItCanBeDragged) {
    const auto field = add(10, "84.5");
    field->setDragAndEditEnabled(true);
    // A hand rarely holds still, so 4 pixels sideways or 2 up or down still make a click and leave
    // the value alone. The test above moves 3 up, which is a drag.
    for (const platform::PixelPoint slip : {platform::PixelPoint{324, 220}, {320, 218}, {321, 222}}) {
        desktop.later([&] { desktop.movePointer(slip); });
        desktop.later([&] { desktop.release(slip); });
        desktop.press({320, 220});
        EXPECT_TRUE(field->isEditing()) << slip.x << ", " << slip.y;
        EXPECT_EQ(textOf(field), "84.5");
        field->endEditing(false);
    }
    // A second click must select the whole number as the first does. If it chose just a part of
    // "84.5", the rest would remain beside what is typed.
    for (const int lastClick : {1, 2}) {
        for (int count = 1; count <= lastClick; ++count)
            desktop.click({320, 220}, platform::PointerButton::Left, count);
        ASSERT_TRUE(field->isEditing());
        desktop.type(u"120.5");
        EXPECT_EQ(textOf(field), "120.5");
        field->endEditing(false);
    }
}

TEST_F(ZKTextFieldTest, ArrowsStepItsValue) {
    const auto field = add(10, "5");
    const ZKRef<ZKTextFieldArrows> arrows = ZKNew<ZKTextFieldArrows>();
    arrows->setFrame({110, 10, ZKTextFieldArrows::width, 20});
    window->addSubview(arrows);
    field->setArrows(arrows);
    // The arrows cover 10 to 30 in height, so 212 meets the upper one and 228 the lower one: 5
    // goes to 6, then back to 5 and 4.
    desktop.click({415, 212});
    desktop.click({415, 228});
    desktop.click({415, 228});
    EXPECT_THAT(reader->texts, ElementsAre("6", "5", "4"));
    field->removeFromSuperview();
    // The arrows leave together with their field, which takes back the room they occupied.
    EXPECT_EQ(field->getFrame().width, 100 + ZKTextFieldArrows::width);
    EXPECT_FALSE(arrows->getSuperview());

    window->addSubview(field);
    field->setArrows(arrows); // they have gone before it
    field->removeFromSuperview();
    EXPECT_FALSE(field->getSuperview());
}

TEST_F(ZKTextFieldTest, ArrowsFindTheirFieldInAnArchive) {
    const ZKRef<ZKView> group = ZKNew<ZKView>();
    const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
    const ZKRef<ZKTextFieldArrows> arrows = ZKNew<ZKTextFieldArrows>();
    group->setFrame({0, 0, 200, 40});
    field->setFrame({10, 10, 100, 20});
    arrows->setFrame({110, 10, ZKTextFieldArrows::width, 20});
    group->addSubview(field);
    group->addSubview(arrows);
    field->setTitle("5"_zk);
    field->setArrows(arrows);
    ZKData* archive = ZKNew<ZKArchiver>()->getDataForRootObject(group);
    auto* copy = ZKCast<ZKView>(ZKNew<ZKUnarchiver>()->getRootObjectForData(archive));
    ASSERT_TRUE(copy);
    // Only the copy is in the window, so the click proves that the unarchived arrows know the
    // unarchived field and not the original.
    window->addSubview(copy);
    desktop.click({415, 212});
    EXPECT_EQ(textOf(copy->getSubviews()->getFirstObject<ZKTextField>()), "6");
}

// -- Completing

TEST_F(ZKTextFieldTest, CompletesWhatIsTyped) {
    const auto field = add(10);
    ZKList* fruits = ZKList::createWithObjects("Apple"_zk, "Apricot"_zk, "Banana"_zk, "New pear"_zk);
    const ZKRef<ZKTextAutoCompleter> completer = ZKTextSingleWordAutoCompleter::autoCompleterWithCompletions(fruits);
    const ZKRef<ZKTextAutoCompleterItem> abbreviation = ZKTextAutoCompleterItem::itemWithCompletion("bb"_zk);
    // The abbreviation stands for item 2, Banana, so typing "bb" fills in that word.
    abbreviation->setTargetItem(static_cast<ZKTextAutoCompleterItem*>(completer->getItems()->getObjectAtIndex(2)));
    completer->addItem(abbreviation);
    EXPECT_EQ(abbreviation->getMenuTitle()->getUTF8String(), "bb -> Banana");
    field->setAutoCompleter(completer);
    click(field);
    // Marks where the selection begins: after "a" the text is "Apple" with "pple" selected, which
    // gives "A|pple". The position is used as a byte index, which holds as long as the texts are
    // plain ASCII.
    const auto getText = [&] {
        const ZKRange selection = field->getFieldEditor()->getSelectedRange();
        return textOf(field).insert(static_cast<size_t>(selection.location), "|");
    };
    // The list shows while several items fit. "x" fits none and is refused, leaving text and list
    // as they were; "r" leaves just Apricot, so the list closes.
    const struct {
        const char16_t* typed;
        const char* text;
        bool showsList;
    } steps[] = {
        {u"a", "A|pple", true},    {u"p", "Ap|ple", true},    {u"x", "Ap|ple", true},
        {u"r", "Apr|icot", false}, {u"i", "Apri|cot", false},
    };
    for (const auto& [typed, text, showsList] : steps) {
        desktop.type(typed);
        EXPECT_EQ(getText(), text);
        EXPECT_EQ(completer->isListVisible(), showsList);
    }
    // Down opens the choice to all items, not only those that fit: first Apricot as a whole, then
    // Banana after it.
    desktop.pressKey(Key::Down);
    EXPECT_EQ(getText(), "|Apricot");
    desktop.pressKey(Key::Down);
    EXPECT_EQ(getText(), "|Banana");
    // With the list open, Enter only accepts the item. The field goes on being edited.
    pressEnter();
    EXPECT_FALSE(completer->isListVisible());
    EXPECT_TRUE(field->isEditing());
    desktop.type(u"bb");
    EXPECT_EQ(getText(), "Ba|nana");
    field->getFieldEditor()->selectAll();
    desktop.type(u"new p");
    EXPECT_EQ(getText(), "New p|ear");
    pressEnter();
    pressEnter();
    EXPECT_FALSE(field->isEditing());
    EXPECT_EQ(textOf(field), "New pear");
    click(field);
    desktop.type(u"a");
    EXPECT_TRUE(completer->isListVisible());
    field->finishEditing();
    EXPECT_FALSE(completer->isListVisible());
}

TEST_F(ZKTextFieldTest, ChoosesCompletionsWithThePointer) {
    const auto field = add(10);
    field->setAutoCompleter(ZKTextMultiWordAutoCompleter::autoCompleterWithCompletions(
        ZKList::createWithObjects("One"_zk, "Two"_zk, "Three"_zk)));
    click(field);
    // Each word after a comma is completed by itself. "t" gives Three, although Two was passed
    // first.
    desktop.type(u"o,t");
    EXPECT_EQ(textOf(field), "One, Three");
    platform::Window* list = desktop.visibleWindows().back();
    const platform::PixelPoint origin = list->screenOrigin();
    // Five pixels above the lower edge lies the last row, which is Two. Choosing it replaces only
    // the word at the caret and keeps "One, ".
    desktop.click({origin.x + 10, origin.y + list->picture().height() - 5});
    EXPECT_EQ(textOf(field), "One, Two");
    EXPECT_TRUE(field->isEditing());
    EXPECT_FALSE(field->getAutoCompleter()->isListVisible());
}

// -- Combo boxes

TEST_F(ZKTextFieldTest, AComboBoxChoosesItems) {
    // Free text is kept without selecting an item. A single choice ignores spaces around a title
    // and returns to the earlier choice for an unknown one. Several choices drop what is unknown
    // and follow the order of the items, so "Three , Four, One" becomes "One, Three".
    const struct {
        int32_t mode;
        const char* text;
        const char* title; ///< what the text becomes
        int32_t selectedCount;
    } cases[] = {
        {ZKComboBox::FreeText, "Four", "Four", 0},
        {ZKComboBox::SingleChoice, " Two", "Two", 1},
        {ZKComboBox::SingleChoice, "Four", "One", 1},
        {ZKComboBox::SingleChoice, "", "", 0},
        {ZKComboBox::MultipleChoice, "Three , Four, One", "One, Three", 2},
    };
    for (const auto& [mode, text, title, selectedCount] : cases) {
        const ZKRef<ZKComboBox> combo = add<ZKComboBox>(10);
        combo->setItemTitles(ZKList::createWithObjects("One"_zk, "Two"_zk, "Three"_zk));
        combo->setMode(mode);
        // Gives the unknown title "Four" a choice to return to.
        if (mode == ZKComboBox::SingleChoice)
            combo->selectItemAtIndex(0);
        combo->setStringValue(ZKString::createWithUTF8String(text));
        EXPECT_EQ(textOf(combo), title);
        EXPECT_EQ(combo->getSelectedItems()->getCount(), selectedCount);
        combo->removeFromSuperview();
    }
}

TEST_F(ZKTextFieldTest, AComboBoxOffersItsItemsInAMenu) {
    const ZKRef<ZKComboBox> combo = add<ZKComboBox>(10);
    combo->setItemTitles(ZKList::createWithObjects("One"_zk, "Two"_zk, "Three"_zk));
    combo->setMode(ZKComboBox::MultipleChoice);
    // The keys are queued first, as the click at the right end of the field opens the menu and
    // returns when it has closed. Each opening starts above the first item, so one Down reaches
    // One.
    const auto choose = [&](int downs) {
        for (int i = 0; i < downs; ++i)
            desktop.later([&] { desktop.pressKey(Key::Down); });
        desktop.later([&] { pressEnter(); });
        desktop.click({405, 220});
        combo->finishEditing();
        return textOf(combo);
    };
    EXPECT_EQ(choose(3), "Three");
    EXPECT_EQ(choose(1), "One, Three");
    // Choosing an item that is already selected takes it out again.
    EXPECT_EQ(choose(1), "Three");
    EXPECT_EQ(reader->texts.size(), 3U);
    click(combo);
    // Without the completer the text arrives just as typed. Typed text selects its items but keeps
    // its own order and spaces.
    combo->getFieldEditor()->setAutoCompleter(nullptr);
    desktop.type(u"Three,  One");
    pressEnter();
    EXPECT_EQ(combo->getSelectedItems()->getCount(), 2);
    EXPECT_EQ(textOf(combo), "Three,  One");
}

} // namespace
