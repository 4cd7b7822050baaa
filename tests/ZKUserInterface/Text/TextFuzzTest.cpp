/*
 * Plays random input and random program changes against a window with a scrolled text view and six
 * combo boxes, and looks after each step whether texts, selections and focus still agree. The test
 * makes a new Monkey for each seed and alternates act() and check() up to 200 times, ending at the
 * first fatal failure. An act queues steps on the simulated desktop, does one randomly picked
 * thing and then runs whatever is left in the queue. The choices, even the delegate's answers,
 * come from one seeded generator, so adding or moving a draw changes what a seed plays from there
 * on.
 */
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKTextFieldArrows.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Text/ZKParagraphLayout.h"
#include "ZKUserInterface/Text/ZKTextAutoCompleter.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// The handler's lambda captures nothing, so it leaves its report here. Name and colon are written
// even without a reason, so one exception is enough to make this non-empty. Nothing clears it, as
// the test ends with the first failed check.
std::string lastException;

/// A person without a plan, in front of a window with a long text and some fields.
class Monkey : protected WindowFixture, private ZKTextViewDelegate {
public:
    explicit Monkey(uint32_t seed) : _random(seed) {
        ZKSetUncaughtExceptionHandler([](ZKException* exception) {
            lastException = exception->getName()->getUTF8String() + ": " +
                            (exception->getReason() ? exception->getReason()->getUTF8String() : "");
        });
        // A setting of the class and not of _view, so it would outlast this Monkey if the
        // destructor did not take it back.
        ZKTextView::setShowsDefaultContextMenu(true);
        window->setContentSize({400, 300});
        makeTextView();
        for (int32_t index = 0; index < 6; ++index)
            addField(index);
        // Works on the finished list, so it has to come after the loop that fills _fields.
        ZKView::chainKeyViews(_fields, true);
    }
    ~Monkey() {
        // The view is reference counted and could outlive this object, which is its delegate. The
        // destructor's body runs before the members are released, so the view can no longer call
        // back while they go.
        _view->setDelegate(nullptr);
        ZKTextView::setShowsDefaultContextMenu(false);
        ZKSetUncaughtExceptionHandler(nullptr);
    }

    // The steps are queued before the act itself, because a press may start something that waits
    // for input before it returns. Entries that stand several times in the table are likelier:
    // typing and pressing keys have 3 chances in 15 each, clicking has 2.
    void act() {
        using Act = void (Monkey::*)();
        static constexpr Act acts[] = {
            &Monkey::click,     &Monkey::click,      &Monkey::drag,     &Monkey::type,        &Monkey::type,
            &Monkey::type,      &Monkey::pressKey,   &Monkey::pressKey, &Monkey::pressKey,    &Monkey::performAny,
            &Monkey::turnWheel, &Monkey::changeText, &Monkey::resize,   &Monkey::changeField, &Monkey::wait,
        };
        // Whatever waits for the person gets something, and at last an end.
        for (int step = 0; step < 3; ++step)
            desktop.later([this] { doSomethingMeanwhile(); });
        for (int step = 0; step < 5; ++step)
            desktop.later([this] {
                // Click and drag only press, so the button comes up here. Both buttons are
                // released, as a click may have used either.
                desktop.release(desktop.pointerPosition());
                desktop.release(desktop.pointerPosition(), platform::PointerButton::Right);
                // With a single window no Escape is sent, so the window under test does not get a
                // key that no act has picked.
                if (desktop.visibleWindows().size() > 1) // a menu
                    desktop.pressKey(platform::Key::Escape, u"\x1B");
            });
        (this->*acts[pick(std::size(acts))])();
        // An act that waits for nothing leaves its steps in the queue. They capture this and
        // belong to this act, so they are used up before the check and before the Monkey can go
        // away.
        while (desktop.hasStepsLeft())
            desktop.processInput(platform::Milliseconds(0));
        // Click and pressKey leave their modifiers held, which lets the queued steps run with
        // them. The next act starts without.
        desktop.holdModifiers(0);
        window->displayIfNeeded();
    }

    // A failed assertion leaves only the function it stands in. After a failure in
    // checkSelection() this method goes on, and it is the test's loop that notices and stops.
    void check() {
        ASSERT_EQ(lastException, "");
        checkSelection(_view);
        int32_t editingCount = 0;
        for (ZKTextField* field : ZKEach<ZKTextField>(_fields)) {
            editingCount += field->isEditing();
            ASSERT_TRUE(field->getTitle());
            if (!field->isEditing())
                continue;
            checkSelection(field->getFieldEditor());
            // The fields share the window's one field editor, so a field that is being edited must
            // have it as first responder.
            ASSERT_EQ(window->getFirstResponder(), field->getFieldEditor());
        }
        ASSERT_LE(editingCount, 1);
        // The editor hangs in a view exactly while a field is being edited. With a count of 0 it
        // must have no superview, with a count of 1 it must have one.
        ASSERT_EQ(editingCount == 0, !window->getRootView()->getFieldEditor()->getSuperview());
    }

private:
    // Nobody ever selects half a character.
    static void checkSelection(ZKTextView* view) {
        ZKParagraphLayout* layout = view->getTextLayout();
        const int32_t length = layout->getCharacterRange().length;
        // Layout and string have to agree on the length first, since the range is then measured
        // against it.
        ASSERT_EQ(length, view->getString()->getLength());
        const ZKRange range = view->getSelectedRange();
        ASSERT_TRUE(range.location >= 0 && range.length >= 0 && range.location + range.length <= length);
        // Tests both ends of the selection by going one character back and one forward, which must
        // lead to the same place. In "🎸", which takes two code units, place 1 fails: back is 0,
        // and forward from there is 2. The start and the end of the text need no such test.
        for (const int32_t place : {range.location, range.location + range.length})
            ASSERT_TRUE(place == 0 || place == length ||
                        layout->getNextCharacterStart(layout->getPreviousCharacterStart(place)) == place)
                << place << " of " << testing::PrintToString(std::u16string(view->getString()->getUniCharsView()))
                << range.location << "," << range.length;
    }

    void makeTextView() {
        _scrollView->setFrame({0, 0, 200, 300});
        _scrollView->setHasVerticalScroller(true);
        window->addSubview(_scrollView);
        _view->setEditable(true);
        _view->setSelectable(true);
        _view->setDelegate(this);
        _scrollView->setDocumentView(_view);
    }

    // Gives each field its own mixture by its index. Rows are 20 high and 30 apart, so field 5
    // starts at 160, and all stand right of the 200 wide scroll view. Modes run 0, 1, 2, 3, 0, 1
    // and alignments 0, 1, 2, 0, 1, 2. Only field 4 has a formatter, and only field 5 sends
    // actions while typing.
    void addField(int32_t index) {
        const ZKRef<ZKComboBox> field = ZKNew<ZKComboBox>();
        field->setFrame({210, static_cast<float>(10 + 30 * index), 120, 20});
        field->setItemTitles(ZKList::createWithObjects("One"_zk, "Two"_zk, "Three"_zk, pickText()));
        field->setMode(index % 4);
        if (index == 4)
            field->setFormatter(ZKNew<ZKNumberFormatter>());
        field->setDragAndEditEnabled(index == 4);
        field->setSendingActionsWhileTyping(index == 5);
        field->setTextAlignment(index % 3);
        window->addSubview(field);
        _fields->addObject(field);
    }

    // Out of twenty calls about one answers null and one puts another text in place of the
    // proposed one, so the view also meets a delegate that interferes.
    ZKString* textShouldChange(ZKTextView*, int32_t, int32_t, ZKString* string) override {
        const int32_t chance = pick(20);
        return chance == 0 ? nullptr : chance == 1 ? pickText() : string;
    }
    bool textShouldEndEditing(ZKTextView*, ZKDictionary**) override { return pick(10) != 0; }

    // -- Chance

    int32_t pick(size_t count) { return static_cast<int32_t>(_random() % count); }
    bool toss() { return pick(2) != 0; }
    // Gives x from 290 to 709 and y from 190 to 509. That is 20 more each way than the content
    // size of the window, so some points miss it.
    platform::PixelPoint pickPoint() { return {290 + pick(420), 190 + pick(320)}; }
    // The 6 must match the number of fields that the constructor adds.
    ZKTextField* pickField() { return _fields->getObjectAtIndex<ZKTextField>(pick(6)); }
    // The texts are awkward ones: nothing at all, runs of blanks, two kinds of line breaks, and
    // characters made of several code units that a careless edit would cut in half.
    ZKString* pickText() {
        static constexpr const char* texts[] = {"",
                                                "One",
                                                "a b  c",
                                                "line\nline\r\n\n",
                                                "Überlänge",
                                                "🎸🎻",
                                                "e\u0301e\u0301",
                                                "👩‍👩‍👧 of three",
                                                "12",
                                                "longerthanalineofthetextcanbe"};
        return ZKString::createWithUTF8String(texts[pick(std::size(texts))]);
    }

    // -- The person

    void click() {
        desktop.holdModifiers(pick(4) == 0 ? platform::ShiftModifier : 0);
        const bool isRight = pick(6) == 0;
        desktop.press(pickPoint(), isRight ? platform::PointerButton::Right : platform::PointerButton::Left,
                      1 + pick(3));
    }
    void drag() {
        const platform::PixelPoint from = pickPoint();
        // Queued before the press for the same reason as the steps in act(). The start is drawn
        // earlier, outside the lambda, so it does not depend on when the move runs.
        desktop.later([this] { desktop.movePointer(pickPoint()); });
        desktop.press(from, platform::PointerButton::Left, 1 + pick(3));
    }
    void turnWheel() { desktop.turnWheel(pickPoint(), pick(9) - 4, toss()); }
    void wait() { desktop.passTime(pick(3)); }
    void type() { desktop.type(pickText()->getUniCharsView()); }

    void pressKey() {
        using Key = platform::Key;
        static constexpr std::pair<Key, const char16_t*> keys[] = {
            {Key::Up, u""},     {Key::Down, u""},        {Key::Left, u""},       {Key::Right, u""},
            {Key::Tab, u"\t"},  {Key::Enter, u"\r"},     {Key::Escape, u"\x1B"}, {Key::Insert, u""},
            {Key::Delete, u""}, {Key::Backspace, u"\b"}, {Key::Delete, u""},     {Key::Backspace, u"\b"},
            {Key::Home, u""},   {Key::F1, u""},
        };
        // One time in four it holds some combination of the three lowest modifier bits, which may
        // also be none.
        desktop.holdModifiers(static_cast<uint8_t>(pick(4) == 0 ? pick(8) : 0));
        const auto& [key, text] = keys[pick(std::size(keys))];
        // Counts down to 0 inclusive, so the key is pressed one to four times.
        for (int count = pick(4); count >= 0; --count)
            desktop.pressKey(key, text);
    }

    // Runs from the queue, perhaps in the middle of an act that is still waiting. Texts and fields
    // can thus change under a drag or an open menu. Half of the draws just move the pointer.
    void doSomethingMeanwhile() {
        switch (pick(8)) {
        case 0: return changeText();
        case 1: return changeField();
        case 2: return desktop.passTime(0.7);
        case 3: return desktop.release(desktop.pointerPosition());
        default: return desktop.movePointer(pickPoint());
        }
    }

    void performAny() {
        static constexpr const char* names[] = {"ZKCut",   "ZKCopy",      "ZKPaste",
                                                "ZKPaste", "ZKSelectAll", "ZKUndo",
                                                "ZKUndo",  "ZKRedo",      "ZKTextViewShowSenderInfoAction"};
        // Goes to whatever has the focus, so the same name may reach the text view or the editor
        // of a field.
        window->getRootView()->sendActionToFirstResponder(
            ZKAction::actionWithName(ZKString::createWithCString(names[pick(std::size(names))])));
    }

    // -- The program

    void changeText() {
        const int32_t length = _view->getString()->getLength();
        switch (pick(15)) {
        case 0: return _view->setString(pickText());
        case 1: return _view->setEditable(pick(4) != 0);
        case 2: return _view->setTextAlignment(pick(4));
        case 3: return _view->setFont(ZKFont::fontWithNameStyleHeight("DejaVu Sans"_zk, pick(4), 6 + pick(20)));
        case 4: return _view->setHorizontalMargin(static_cast<float>(pick(20)));
        case 5: return _view->beginEditing(nullptr);
        default:
            // Nine draws in fifteen end here and insert a text without removing any. The random
            // place is moved back to the start of a character, so the insertion never splits one.
            _view->replaceCharactersInRange(_view->getTextLayout()->getPreviousCharacterStart(pick(length + 1)), 0,
                                            pickText());
            // The insertion may have shifted or joined characters around the old selection. An
            // empty one at 0 is valid in a text of any length.
            return _view->setSelectedRange(0, 0);
        }
    }

    void changeField() {
        // Keeps the field alive while the last case takes it out of its superview and puts it
        // back, which can happen in the middle of editing.
        const ZKRef<ZKTextField> field = pickField();
        switch (pick(12)) {
        case 0: return field->setTitle(pickText());
        case 1: return field->setIsEnabled(pick(4) != 0);
        case 2: return field->setEditable(pick(4) != 0);
        case 3: return field->beginEditing();
        case 4: return field->endEditing(toss());
        case 5: return field->setObjectValue(ZKNumber::createWithInt(pick(1000)));
        case 6: return field->setAcceptingInvalidValuesWhenFinishingEditing(toss());
        // The cast holds because addField() puts nothing but combo boxes into the list.
        case 7: return static_cast<ZKComboBox*>(field.get())->selectItems(nullptr);
        default: field->removeFromSuperview(); return window->addSubview(field);
        }
    }

    void resize() {
        // Either side may become 0, so layout and drawing also meet an empty frame.
        _scrollView->setFrameSize({static_cast<float>(pick(200)), static_cast<float>(pick(300))});
        pickField()->setFrameSize({static_cast<float>(pick(150)), static_cast<float>(pick(30))});
    }

    std::mt19937 _random;
    ZKRef<ZKApplication> _application = ZKNew<ZKApplication>();
    ZKRef<ZKScrollView> _scrollView = ZKNew<ZKScrollView>();
    ZKRef<ZKTextView> _view = ZKNew<ZKTextView>();
    ZKRef<ZKList> _fields = ZKNew<ZKList>();
};

// TEXT_SEEDS=1000 runs it as long as that.
TEST(TextFuzzTest, NothingThatAPersonDoesBreaksATextOrAField) {
    // To play a single seed again, say 7, set TEXT_FIRST_SEED=7 and TEXT_SEEDS=1. Without them
    // seeds 1 to 5 run.
    const char* wanted = std::getenv("TEXT_SEEDS");
    const char* first = std::getenv("TEXT_FIRST_SEED");
    const uint32_t firstSeed = first ? static_cast<uint32_t>(std::atoi(first)) : 1;
    const uint32_t count = wanted ? static_cast<uint32_t>(std::atoi(wanted)) : 5;
    for (uint32_t seed = firstSeed; seed < firstSeed + count; ++seed) {
        Monkey monkey(seed);
        for (int step = 0; step < 200; ++step) {
            // Puts seed and step into the message of a failure, which is what is needed to repeat
            // it.
            SCOPED_TRACE("seed " + std::to_string(seed) + ", step " + std::to_string(step));
            // Temporary objects go at the end of each step and do not pile up over all 200.
            const ZKPoolScope pool;
            monkey.act();
            monkey.check();
            if (testing::Test::HasFatalFailure())
                return;
        }
    }
}

} // namespace
