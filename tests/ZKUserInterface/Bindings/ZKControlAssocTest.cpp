/*
 * Checks the associations that tie controls to the selected objects of a display group: plain
 * controls, text views, pop-up buttons, combo boxes, formatted titles and icons. The fixture makes
 * an album, puts its pieces into a group and offers helpers to add a view, bind it and change the
 * selection. A test then acts as the user would, through the desktop or by sending the control's
 * action, and looks at the model, or it changes the selection and looks at the control. Several
 * tests assert that nothing is written, since merely showing, focusing or leaving a control must
 * not alter the model.
 */
#include "ZKUserInterface/Bindings/ZKControlAssoc.h"

#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Bindings/ZKComboBoxAssoc.h"
#include "ZKUserInterface/Bindings/ZKFormattedTitleAssoc.h"
#include "ZKUserInterface/Bindings/ZKIconsViewAssoc.h"
#include "ZKUserInterface/Bindings/ZKPopUpButtonSelectionAssoc.h"
#include "ZKUserInterface/Bindings/ZKTextAssoc.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKIconsView.h"
#include "tests/ZKUserInterface/Alerts.h"
#include "tests/ZKUserInterface/Bindings/SampleAlbum.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

using platform::Key;

/// A window with controls that show the pieces of an album, of which the first is selected.
class AssociationFixture : public Test, protected WindowFixture {
protected:
    AssociationFixture() {
        window->setContentSize({400, 300});
        group->setObjectClassDescription(SamplePiece::classDescription());
        group->setObjects(album->_pieces);
    }
    // Runs while all members still exist, so the group can let go of its chain before anything is
    // destroyed.
    ~AssociationFixture() override { group->breakResponderChain(); }

    template <class View>
    ZKRef<View> add(float y) {
        ZKRef<View> view = ZKNew<View>();
        // Views are 20 high, so tests that click on several of them leave at least that much
        // between their values of y.
        view->setFrame({10, y, 100, 20});
        window->addSubview(view);
        return view;
    }
    // Ties an object's aspects to keys of the selected objects. The group is the one that the
    // fixture has at the time of the call, so a test that replaces it must do so first. The caller
    // keeps the returned association for as long as the binding is to work.
    template <class Association>
    ZKRef<Association> bind(ZKObject* object, std::initializer_list<std::pair<const char*, const char*>> keys) {
        ZKRef<Association> association = ZKNew<Association>();
        EXPECT_TRUE(association->canBindObject(object));
        association->setObject(object);
        for (const auto& [aspect, key] : keys)
            association->bindAspectToKeyOfDisplayGroup(ZKString::createWithCString(aspect),
                                                       ZKString::createWithCString(key), group);
        // The connection comes after all aspects are bound. The redisplay then brings the first
        // values into the control.
        association->establishConnection();
        group->redisplay();
        return association;
    }
    // The indices count among all objects of the group. An empty list selects nothing.
    void select(std::initializer_list<int32_t> indices) {
        const ZKRef<ZKList> objects = ZKNew<ZKList>();
        for (int32_t index : indices)
            objects->addObject(group->getAllObjects()->getObjectAtIndex(index));
        group->setSelectedObjects(objects);
    }
    void click(ZKView* view) {
        // A point inside the view, at half its height of 20, turned into the screen's coordinates.
        const ZKPoint place = view->convertPointToScreen({20, 10});
        desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
    }
    // Performs what choosing an item would, without opening the menu, so nothing waits for input.
    static void choose(ZKPopUpButton* button, int32_t index) {
        const ZKRef<ZKAction> action = ZKNew<ZKAction>();
        action->setMenuItem(button->getItemAtIndex(index));
        button->performAction(action);
    }
    SamplePiece* piece(int32_t index) { return album->getPiece(index); }

    ZKRef<ZKApplication> application = ZKNew<ZKApplication>();
    ZKRef<SampleAlbum> album = SampleAlbum::newWithTitles({"Air", "Bourree", "Canon"});
    ZKRef<ZKDisplayGroup> group = ZKNew<ZKDisplayGroup>();
};

// -- Controls

class ZKControlAssocTest : public AssociationFixture {};

TEST_F(ZKControlAssocTest, ShowsAndWritesTheSelectedObjects) {
    const auto slider = add<ZKSlider>(10);
    slider->setMaxFloatValue(20);
    piece(1)->_level = 4;
    const auto association = bind<ZKControlAssoc>(slider, {{"value", "level"}, {"enabled", "isLoud"}});
    // The first piece is selected and not loud, hence the disabled slider.
    EXPECT_FALSE(slider->getIsEnabled());
    // The fields are written directly, which tells nobody. The change of selection below makes the
    // slider look at them.
    piece(0)->_isLoud = piece(1)->_isLoud = true;
    select({1});
    EXPECT_TRUE(slider->getIsEnabled());
    EXPECT_EQ(slider->getFloatValue(), 4);

    slider->setFloatValue(7);
    slider->sendAction();
    EXPECT_EQ(piece(1)->_level, 7);
    slider->setFloatValue(12); // which is refused
    slider->sendAction();
    EXPECT_EQ(piece(1)->_level, 7);
    // The slider shows the piece's level again and not the 12 it was set to.
    EXPECT_EQ(slider->getFloatValue(), 7);

    select({0, 1});
    EXPECT_TRUE(slider->getIsEnabled());
    slider->setFloatValue(3);
    slider->sendAction();
    // The value goes to both selected pieces: 3 + 3 = 6.
    EXPECT_EQ(piece(0)->_level + piece(1)->_level, 6);
    select({});
    EXPECT_FALSE(slider->getIsEnabled());
}

TEST_F(ZKControlAssocTest, TakesEveryKeyWhereThereIsNothing) {
    // Replaces the group before anything is bound, as bind() uses the current one. This one has
    // not been given any objects yet.
    group = ZKNew<ZKDisplayGroup>();
    group->setObjectClassDescription(SamplePiece::classDescription());
    const std::vector<ZKRef<ZKView>> views{add<ZKTextField>(0), add<ZKSlider>(30),    add<ZKPopUpButton>(60),
                                           add<ZKComboBox>(90), add<ZKTextView>(120), add<ZKIconsView>(150)};
    const std::vector<ZKRef<ZKAssociation>> associations{bind<ZKControlAssoc>(views[0], {{"value", "title"}}),
                                                         bind<ZKControlAssoc>(views[1], {{"value", "level"}}),
                                                         bind<ZKPopUpButtonAssoc>(views[2], {{"value", "level"}}),
                                                         bind<ZKComboBoxAssoc>(views[3], {{"value", "title"}}),
                                                         bind<ZKTextAssoc>(views[4], {{"value", "title"}}),
                                                         bind<ZKIconsViewAssoc>(views[5], {{"value", "title"}})};
    // Sends seven keys to each of the six views. The test calls it with no list, with an empty
    // list, and after the list has been taken away during typing. None of this may raise or hang.
    const auto pressKeys = [&] {
        for (const auto& view : views)
            for (const auto& [key, text] : {std::pair{Key::Delete, u""},
                                            {Key::Backspace, u"\b"},
                                            {Key::Enter, u"\r"},
                                            {Key::Tab, u"\t"},
                                            {Key::Space, u" "},
                                            {Key::Down, u""},
                                            {Key::Escape, u"\x1B"}}) {
                view->makeKeyView();
                // A key may open a menu, which keeps pressKey() from returning until it closes.
                // The Escape is queued beforehand to end that wait.
                desktop.later([&] { desktop.pressKey(Key::Escape, u"\x1B"); }); // out of a menu
                desktop.pressKey(key, text);
                // If no menu took the queued Escape it is still waiting, and is used up here so
                // that it does not disturb the next key.
                while (desktop.hasStepsLeft())
                    desktop.processInput(platform::Milliseconds(0));
            }
    };
    pressKeys();
    group->setObjects(ZKNew<ZKList>());
    pressKeys();
    group->setObjects(album->_pieces);
    select({1});
    click(views[0]);
    desktop.type(u"x");
    group->setObjects(nullptr); // while somebody types
    pressKeys();
    // The "x" typed before the list went away has not reached any piece.
    EXPECT_EQ(titlesOf(album->_pieces), "Air Bourree Canon");
}

TEST_F(ZKControlAssocTest, LeavesWhatIsOnlyLookedAt) {
    const auto field = add<ZKTextField>(10);
    const ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    // With one decimal place the field cannot show 1.2345 in full. If it wrote its text back
    // unasked, the piece would lose the other digits, which is what this test would notice.
    formatter->setPrecision(1);
    field->setFormatter(formatter);
    field->setResignsFirstResponderASAP(true); // sends its action in any case
    const auto association = bind<ZKControlAssoc>(field, {{"value", "length"}});
    piece(0)->_length = 1.2345f;
    piece(1)->_length = 2.5f;
    const auto getLengths = [&] { return std::pair(piece(0)->_length, piece(1)->_length); };
    for (const auto& selection : {std::initializer_list<int32_t>{0}, {0, 1}}) {
        // Selecting nothing in between makes the field take up the selection anew.
        select({});
        select(selection);
        for (const auto& [key, text] : {std::pair{Key::Enter, u"\r"}, {Key::Tab, u"\t"}, {Key::Escape, u"\x1B"}}) {
            click(field);
            desktop.pressKey(key, text);
            EXPECT_EQ(getLengths(), std::pair(1.2345f, 2.5f));
        }
    }
    click(field);
    // Real typing is written, and to both pieces, since the loop has left both of them selected.
    desktop.type(u"3\r");
    EXPECT_EQ(getLengths(), std::pair(3.0f, 3.0f));
}

// With just "enabled" bound, the association must not take over the button's action. The title
// serves as a yes or no: "Air" enables the button, a missing title disables it.
TEST_F(ZKControlAssocTest, LeavesTheActionOfWhatItOnlyEnables) {
    const auto button = add<ZKButton>(10);
    const auto target = ZKNew<SamplePiece>();
    button->setActionName("play"_zk);
    const auto association = bind<ZKControlAssoc>(button, {{"enabled", "title"}});
    EXPECT_TRUE(button->getIsEnabled());
    EXPECT_TRUE(button->getActionName()->isEqual("play"_zk));
    piece(1)->_title = nullptr;
    select({1});
    EXPECT_FALSE(button->getIsEnabled());
}

TEST_F(ZKControlAssocTest, CallsAMethodOfWhatIsSelected) {
    const auto button = add<ZKButton>(10);
    const auto association = ZKNew<ZKControlAssoc>();
    association->setObject(button);
    // The selector names the method to call. The key is null because the method belongs to the
    // selected objects themselves and not to a value of theirs.
    association->setSelector("play"_zk);
    association->bindAspectToKeyOfDisplayGroup("action"_zk, nullptr, group);
    association->establishConnection();
    select({0, 2});
    EXPECT_TRUE(button->getIsEnabled());
    button->sendAction();
    // Each of the two selected pieces is played once. Without a selection there is nobody to call,
    // and the button is disabled.
    EXPECT_EQ(piece(0)->playCount + piece(2)->playCount, 2);
    select({});
    EXPECT_FALSE(button->getIsEnabled());
}

TEST_F(ZKControlAssocTest, KeepsWhatIsTypedUntilItIsWritten) {
    const auto field = add<ZKTextField>(10);
    const auto association = bind<ZKControlAssoc>(field, {{"value", "title"}});
    const auto text = [&] { return field->getTitle()->getUTF8String(); };
    EXPECT_EQ(text(), "Air");
    click(field);
    desktop.type(u"Aria");
    // The model changes under a field in which somebody types. The field keeps "Aria", and Enter
    // then writes it over "Hymn".
    group->setValueForKeyPathOfSelectedObject("Hymn"_zk, "title"_zk);
    EXPECT_EQ(text(), "Aria");
    desktop.pressKey(Key::Enter, u"\r");
    EXPECT_TRUE(piece(0)->_title->isEqual("Aria"_zk));

    click(field);
    desktop.type(u"x");
    group->setValueForKeyPathOfSelectedObject("Hymn"_zk, "title"_zk);
    // Escape drops the "x" and shows what the model holds by now, "Hymn", and not the "Aria" that
    // stood there when typing began.
    desktop.pressKey(Key::Escape, u"\x1B");
    EXPECT_TRUE(piece(0)->_title->isEqual("Hymn"_zk));
    EXPECT_EQ(text(), "Hymn");
    click(field); // nothing is typed this time
    group->setValueForKeyPathOfSelectedObject("Gigue"_zk, "title"_zk);
    EXPECT_EQ(text(), "Gigue");
}

TEST_F(ZKControlAssocTest, WritesNoPlaceholderToSeveralObjects) {
    const auto field = add<ZKTextField>(10);
    const auto association = bind<ZKControlAssoc>(field, {{"value", "title"}});
    // The two titles differ, so the field shows a placeholder instead of either. It must not get
    // into the pieces by an action, by Enter or by leaving the field.
    select({0, 1});
    EXPECT_TRUE(field->getTitle()->isEqual("<multiple selection>"_zk));
    field->sendAction();
    click(field);
    desktop.pressKey(Key::Enter, u"\r");
    EXPECT_EQ(titlesOf(album->_pieces), "Air Bourree Canon");
    field->setFormatter(ZKNew<ZKNumberFormatter>()); // to which it is no number
    const auto other = add<ZKTextField>(40);
    click(field);
    click(other);
    // The placeholder cannot be read as a number, yet that does not hold the user in the field:
    // the other one is being edited.
    EXPECT_TRUE(other->isEditing());
    EXPECT_EQ(titlesOf(album->_pieces), "Air Bourree Canon");
    field->setFormatter(nullptr);
    click(field);
    // What is really typed replaces the placeholder and goes to both pieces.
    desktop.type(u"Duet");
    desktop.pressKey(Key::Enter, u"\r");
    EXPECT_EQ(titlesOf(album->_pieces), "Duet Duet Canon");
}

// -- Texts

class ZKTextAssocTest : public AssociationFixture {};

TEST_F(ZKTextAssocTest, WritesWhenEditingEnds) {
    const auto view = add<ZKTextView>(10);
    view->setEditable(true);
    view->setSelectable(true);
    const auto association = bind<ZKTextAssoc>(view, {{"value", "title"}});
    view->beginEditing(nullptr);
    desktop.type(u"s");
    // The keystroke alone writes nothing. The text reaches the piece when the focus goes to the
    // root view and editing ends.
    EXPECT_TRUE(piece(0)->_title->isEqual("Air"_zk));
    window->makeFirstResponder(window->getRootView());
    EXPECT_TRUE(piece(0)->_title->isEqual("Airs"_zk));
    select({1});
    EXPECT_TRUE(view->getString()->isEqual("Bourree"_zk));
    // From here on every change is written at once, so the next check needs no change of focus.
    association->setTakesValuesContinuously(true);
    view->beginEditing(nullptr);
    desktop.type(u"s");
    EXPECT_TRUE(piece(1)->_title->isEqual("Bourrees"_zk));
    select({});
    // Without a selected object there is nothing to write to, so the view is empty and takes no
    // text.
    EXPECT_FALSE(view->isEditable());
    EXPECT_EQ(view->getString()->getLength(), 0);
}

TEST_F(ZKTextAssocTest, KeepsATextThatIsRefused) {
    const auto view = add<ZKTextView>(10);
    view->setEditable(true);
    view->setSelectable(true);
    const auto association = bind<ZKTextAssoc>(view, {{"value", "level"}});
    view->beginEditing(nullptr);
    // A level above 10 is refused. The view then stays first responder with its text, and the
    // piece keeps 0.
    desktop.type(u"99");
    window->makeFirstResponder(window->getRootView());
    EXPECT_TRUE(view->isFirstResponder());
    EXPECT_EQ(piece(0)->_level, 0);
    view->setString("07"_zk);
    // The text was set by the program and not typed, so the test reports the change itself.
    association->textDidChange(view);
    window->makeFirstResponder(window->getRootView());
    EXPECT_EQ(piece(0)->_level, 7);
    // "07" was written as the number 7, and the view shows the value as it now stands in the
    // piece.
    EXPECT_EQ(view->getString()->getUTF8String(), "7");
}

// -- Pop-up buttons

class ZKPopUpButtonAssocTest : public AssociationFixture {
protected:
    // Puts two albums into the group in place of the pieces. The first has "Bourree" as its
    // opening piece, the second has none, which gives the tests a choice and the lack of one.
    ZKPopUpButtonAssocTest() {
        album->_openingPiece = album->getPiece(1);
        group->setObjectClassDescription(SampleAlbum::classDescription());
        group->setObjects(ZKList::createWithObjects(album.get(), silentAlbum.get()));
    }

    ZKRef<SampleAlbum> silentAlbum = SampleAlbum::newWithTitles({"Dance", "Etude"});
};

TEST_F(ZKPopUpButtonAssocTest, OffersTheObjects) {
    const auto button = add<ZKPopUpButton>(10);
    // "objects" names both the list to offer and what to show of it: the pieces of the selected
    // album by their titles. "value" is where the chosen piece itself is stored.
    const auto association = bind<ZKPopUpButtonAssoc>(button, {{"value", "openingPiece"}, {"objects", "pieces.title"}});
    // An empty item comes before the three pieces. Item 3 is therefore piece 2, and item 0 sets
    // the opening piece to null.
    EXPECT_EQ(button->getNumberOfItems(), 4);
    EXPECT_TRUE(button->getTitle()->isEqual("Bourree"_zk));
    choose(button, 3);
    EXPECT_EQ(album->_openingPiece, album->getPiece(2));
    choose(button, 0);
    EXPECT_EQ(album->_openingPiece, nullptr);
    select({1});
    EXPECT_EQ(button->getIntValue(), 0);
    // The items now belong to the second album: nothing, "Dance", "Etude". Item 2 is its piece 1.
    choose(button, 2);
    EXPECT_EQ(silentAlbum->_openingPiece, silentAlbum->getPiece(1));
    select({});
    EXPECT_FALSE(button->getIsEnabled());
}

TEST_F(ZKPopUpButtonAssocTest, ShowsNoChoiceOfAnotherObject) {
    const auto button = add<ZKPopUpButton>(10);
    const auto association =
        bind<ZKPopUpButtonSelectionAssoc>(button, {{"value", "openingPiece"}, {"objects", "pieces.title"}});
    EXPECT_TRUE(button->getTitle()->isEqual("Bourree"_zk));
    select({1});
    // This association adds no empty item, so two pieces make two items and an index here is that
    // of the piece itself.
    EXPECT_EQ(button->getNumberOfItems(), 2);
    // The second album has no opening piece. The button must show an empty title, not the item at
    // the place where the first album's choice stood.
    EXPECT_EQ(button->getTitle()->getUTF8String(), "");
    choose(button, 1); // the same place as that of the other album
    EXPECT_EQ(silentAlbum->_openingPiece, silentAlbum->getPiece(1));
}

// A bound "value" stores the index of the item in a number, while bound "titles" store its text.
// The same three items serve for both.
TEST_F(ZKPopUpButtonAssocTest, ChoosesNumbersAndTitles) {
    group->setObjectClassDescription(SamplePiece::classDescription());
    group->setObjects(album->_pieces);
    const auto levels = add<ZKPopUpButton>(10);
    const auto titles = add<ZKPopUpButton>(40);
    for (const char* title : {"Air", "Bourree", "Canon"}) {
        levels->addItemWithTitle(ZKString::createWithCString(title));
        titles->addItemWithTitle(ZKString::createWithCString(title));
    }
    piece(1)->_title = nullptr;
    const auto levelAssociation = bind<ZKPopUpButtonAssoc>(levels, {{"value", "level"}});
    const auto titleAssociation = bind<ZKPopUpButtonAssoc>(titles, {{"titles", "title"}});
    choose(levels, 2);
    EXPECT_EQ(piece(0)->_level, 2);
    EXPECT_EQ(titles->getIntValue(), 0);
    select({1});
    // A piece without a title matches no item, so the button shows nothing until a choice gives
    // the piece one.
    EXPECT_EQ(titles->getTitle()->getUTF8String(), "");
    choose(titles, 0);
    ASSERT_NE(piece(1)->_title, nullptr);
    EXPECT_TRUE(piece(1)->_title->isEqual("Air"_zk));
}

TEST_F(ZKPopUpButtonAssocTest, TakesTheChoiceWhileSomethingIsTyped) {
    group->setObjectClassDescription(SamplePiece::classDescription());
    group->setObjects(album->_pieces);
    const auto field = add<ZKTextField>(10);
    const auto levels = add<ZKPopUpButton>(40);
    for (const char* title : {"Soft", "Medium", "Loud"})
        levels->addItemWithTitle(ZKString::createWithCString(title));
    const auto titleAssociation = bind<ZKControlAssoc>(field, {{"value", "title"}});
    const auto levelAssociation = bind<ZKPopUpButtonAssoc>(levels, {{"value", "level"}});
    click(field);
    desktop.type(u"Aria");
    // "Aria" has not been confirmed by Enter when the choice is made. Both have to arrive: the
    // typed title must not be lost when the level is written, nor the level when the title is.
    choose(levels, 2);
    EXPECT_TRUE(piece(0)->_title->isEqual("Aria"_zk));
    EXPECT_EQ(piece(0)->_level, 2);
}

// -- Combo boxes

class ZKComboBoxAssocTest : public ZKPopUpButtonAssocTest {
protected:
    ZKRef<ZKComboBox> addComboBox(ZKComboBox::Mode mode) {
        ZKRef<ZKComboBox> comboBox = add<ZKComboBox>(10);
        comboBox->setMode(mode);
        return comboBox;
    }
    static std::string getItems(ZKComboBox* comboBox) {
        return comboBox->getTitleOfItems(comboBox->getItems())->getUTF8String();
    }
    // Selects items by their places in the list and sends the action, as the user's choice would.
    // It hides the fixture's function of the same name, which takes a pop-up button.
    static void choose(ZKComboBox* comboBox, std::initializer_list<int32_t> indices) {
        const ZKRef<ZKList> items = ZKNew<ZKList>();
        for (const int32_t index : indices)
            items->addObject(comboBox->getItems()->getObjectAtIndex(index));
        comboBox->selectItems(items);
        comboBox->sendAction();
    }
};

TEST_F(ZKComboBoxAssocTest, ChoosesOneOfTheObjects) {
    const auto comboBox = addComboBox(ZKComboBox::CompletedChoice);
    const auto association = bind<ZKComboBoxAssoc>(comboBox, {{"value", "openingPiece"}, {"objects", "pieces.title"}});
    // Unlike the pop-up button this has no empty item, so index 2 is piece 2.
    EXPECT_EQ(comboBox->getItems()->getCount(), 3);
    EXPECT_EQ(comboBox->getTitle()->getUTF8String(), "Bourree");
    choose(comboBox, {2});
    EXPECT_EQ(album->_openingPiece, album->getPiece(2));
    select({1});
    EXPECT_EQ(comboBox->getItems()->getCount(), 2);
    // The second album has no opening piece, so no item may stay selected from the first.
    EXPECT_EQ(comboBox->getSelectedItem(), nullptr);
    select({});
    EXPECT_FALSE(comboBox->isEditable());
}

TEST_F(ZKComboBoxAssocTest, ChoosesSeveralObjects) {
    const auto pieces = ZKNew<ZKDisplayGroup>();
    pieces->setObjectClassDescription(SamplePiece::classDescription());
    // The pieces on offer get a list of their own, because the choice changes the album's list.
    pieces->setObjects(ZKList::createWithList(album->_pieces));
    const auto comboBox = addComboBox(ZKComboBox::MultipleChoice);
    const auto association = ZKNew<ZKComboBoxAssoc>();
    // Two groups take part, one for what is offered and one for what is chosen, so bind() with its
    // single group does not fit.
    association->setObject(comboBox);
    association->bindAspectToKeyOfDisplayGroup("objects"_zk, "title"_zk, pieces);
    association->bindAspectToKeyOfDisplayGroup("values"_zk, "pieces"_zk, group);
    association->establishConnection();
    group->redisplay();
    EXPECT_EQ(comboBox->getSelectedItems()->getCount(), 3);
    // Leaving out item 1 takes "Bourree" out of the album.
    choose(comboBox, {0, 2});
    EXPECT_EQ(titlesOf(album->_pieces), "Air Canon");
    // The fixture's destructor sees to its own group alone, so this one has to be let go here.
    pieces->breakResponderChain();
}

TEST_F(ZKComboBoxAssocTest, TellsOnceThatItCannotShowAValue) {
    group->setObjectClassDescription(SamplePiece::classDescription());
    group->setObjects(album->_pieces);
    const auto comboBox = addComboBox(ZKComboBox::FreeText);
    ZKRef<ZKComboBoxAssoc> association;
    // A number cannot be shown in a box for free text. The alert comes up during bind() and waits
    // for an answer, so the binding is made inside the function that answerAlert runs.
    EXPECT_THAT(answerAlert(desktop, "OK",
                            [&] {
                                association = bind<ZKComboBoxAssoc>(comboBox, {{"value", "level"}});
                            }),
                StartsWith("typemismatch"));
    group->redisplay(); // would wait for an answer
    // A different value is a new reason to tell, so one more alert comes. The redisplay after it
    // is silent again.
    album->getPiece(0)->_level = 4;
    EXPECT_THAT(answerAlert(desktop, "OK", [&] { group->redisplay(); }), StartsWith("typemismatch"));
    group->redisplay();
}

TEST_F(ZKComboBoxAssocTest, TakesNumbersAndTexts) {
    group->setObjectClassDescription(SamplePiece::classDescription());
    group->setObjects(album->_pieces);
    const auto titles = addComboBox(ZKComboBox::FreeText);
    const auto levels = addComboBox(ZKComboBox::SingleChoice);
    // The titles stand for the numbers 0 and 1, their places in the list. Choosing "Loud" below
    // stores 1.
    levels->setItemTitles(ZKList::createWithObjects("Soft"_zk, "Loud"_zk));
    const auto titleAssociation = bind<ZKComboBoxAssoc>(titles, {{"value", "title"}});
    const auto levelAssociation = bind<ZKComboBoxAssoc>(levels, {{"value", "level"}});
    EXPECT_EQ(titles->getStringValue()->getUTF8String(), "Air");
    titles->setStringValue("Aria"_zk);
    titles->sendAction();
    choose(levels, {1});
    EXPECT_EQ(album->getPiece(0)->_title->getUTF8String(), "Aria");
    EXPECT_EQ(album->getPiece(0)->_level, 1);
    album->getPiece(1)->_level = 9; // no item stands there
    select({1});
    EXPECT_EQ(levels->getSelectedItem(), nullptr);
}

// -- Titles and icons

TEST_F(ZKControlAssocTest, MakesATitleOfSeveralValues) {
    const auto label = add<ZKLabel>(10);
    const auto association = ZKNew<ZKFormattedTitleAssoc>();
    association->setObject(label);
    association->setFormat("%@ - %@"_zk);
    association->setNullTitle("100 %n"_zk);
    association->getFormatters()->setObjectForKey(ZKNew<ZKPerCentFormatter>(), "value2"_zk);
    association->bindAspectToKeyOfDisplayGroup("value1"_zk, "title"_zk, group);
    association->bindAspectToKeyOfDisplayGroup("value2"_zk, "level"_zk, group);
    association->establishConnection();
    piece(0)->_level = 1;
    group->redisplay();
    // The first %@ takes value1, the second value2. The formatter for value2 turns the level 1
    // into "1 %".
    EXPECT_EQ(label->getTitle()->getUTF8String(), "Air - 1 %");
    select({});
    // The title for no selection is shown as it is: its percent sign is not read as part of a
    // format.
    EXPECT_EQ(label->getTitle()->getUTF8String(), "100 %n");
    EXPECT_EQ(association->getAspects()->getCount(), 3);
}

TEST_F(ZKPopUpButtonAssocTest, AnIconTakesWhatIsDroppedOnIt) {
    const auto icon = add<ZKIconsView>(10);
    const auto association = bind<ZKIconsViewAssoc>(icon, {{"value", "openingPiece"}});
    const ZKRef<ZKPasteboard> pasteboard = ZKPasteboard::getDragPasteboard();
    // Does the two steps of a drop. The icon accepts only if it has agreed before, and the result
    // tells whether both went well.
    const auto drop = [&](ZKList* pieces) {
        // Leftovers of the previous drop would otherwise lie beside the new objects.
        pasteboard->clearContents();
        pasteboard->setModelObjects(pieces, nullptr);
        return association->validateDrop(icon, pasteboard, 0) && association->acceptDrop(icon, pasteboard, 0);
    };
    EXPECT_FALSE(drop(album->_pieces));                         // too many
    EXPECT_FALSE(drop(ZKList::createWithObjects(album.get()))); // of another kind
    // Neither refused drop has touched the opening piece, which is still "Bourree".
    EXPECT_EQ(album->_openingPiece, album->getPiece(1));
    EXPECT_TRUE(drop(ZKList::createWithObjects(album->getPiece(2))));
    EXPECT_EQ(album->_openingPiece, album->getPiece(2));
}

} // namespace
