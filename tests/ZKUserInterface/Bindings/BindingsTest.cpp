/*
 * Checks the whole way between a model object and its controls: a window is made from an interface
 * text, its controls are bound to a display group, and edits go both ways, can be undone and can
 * be refused. The fixture writes the text, translates it, opens a document with one piece and then
 * waits for the first display to settle. Tests change either side, call settle() to let pending
 * changes through, and look at the other side. The listener counts how often it is told of a
 * change.
 */
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Documents/ZKDocument.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/ZKUserInterface/Bindings/SampleAlbum.h"
#include "tests/ZKUserInterface/UIDocuments/SampleUIDocument.h"
#include "tools/Interface.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

// Two things here matter to the tests. The slider goes up to 20 although a piece takes a level of
// 10 at most, so it can send a value that is refused. The listener comes last, because the fixture
// finds its association as the last one of the group.
constexpr const char* pieceWindow = R"(
    ZKWindow window {
        contentSize = 200 100
        rootView = ZKRootView {
            frame = 0 0 200 100
            subviews = [
                ZKTextField title { frame = 10 10 100 20  bind ZKControlAssoc.value = @pieces.title }
                ZKSlider level { frame = 10 40 100 20  maxFloatValue = 20  bind ZKControlAssoc.value = @pieces.level }
                ZKLabel listener { frame = 10 70 100 20  bind SampleAssociation.value = @pieces.level }
            ]
        }
    }
    ZKDisplayGroup pieces {
        objectClassDescripton = ZKClassDescription { classname = SamplePiece }
        revertsObjectsByKeepingGlobalIDs = YES
    }
    ZKViewController owner { window = @window })";

/// A document whose window comes from a text that people write. It shows one piece.
class BindingsTest : public Test, protected UIDocumentFixture {
protected:
    BindingsTest() {
        product.write("Piece.txt", pieceWindow);
        product.write("Interfaces/Piece.zkui", "");
        EXPECT_TRUE(writeInterface(product.folder / "Piece.txt", product.folder / "Interfaces/Piece.zkui"));
        context->setUndoManager(ZKNew<ZKUndoManager>());
        document->setEditingContext(context);
        EXPECT_TRUE(document->openWindowWithRootObjects(ZKList::createWithObjects(piece), "Piece"_zk));
        settle();
        listener = ZKCast<SampleAssociation>(getGroup()->getAssociations()->getLastObject());
        // Opening the window has already told the listener of changes. Taking them here lets each
        // test count from 0.
        listener->takeChanges();
    }
    ~BindingsTest() override {
        // The fixture's own reference goes before the windows close, so it keeps no association of
        // a closed window alive.
        listener = nullptr;
        document->closeWindows();
        settle();
    }

    // Does what follows an event, without there being one. Changes in the model reach the controls
    // here, so a test calls it before it looks at them.
    static void settle() { ZKRunPostEventProcessing(nullptr); }
    ZKRootView* getRootView() {
        return document->getWindowControllers()->getFirstObject<ZKViewController>()->getWindow()->getRootView();
    }
    // Gives the first direct subview of exactly this class, or null. The interface has one control
    // of each kind, so the class is enough to find it.
    template <class Control>
    Control* find() {
        for (ZKView* view : ZKEach<ZKView>(getRootView()->getSubviews()))
            if (view->isMemberOfClassWithName(Control::classDescription()->getClassname()))
                return static_cast<Control*>(view);
        return nullptr;
    }
    ZKDisplayGroup* getGroup() {
        // The slider's responder is its association, and this one knows the group that its value
        // comes from.
        return ZKCast<ZKAssociation>(find<ZKSlider>()->getResponder())->getDisplayGroupForAspect("value"_zk);
    }
    // Setting the value only moves the knob. It is the action that writes it to the piece.
    void slideTo(float value) {
        find<ZKSlider>()->setFloatValue(value);
        find<ZKSlider>()->sendAction();
        settle();
    }
    void choose(ZKString* actionName) {
        // The item has no responder of its own, so the action has to find its way to the document
        // as from a real menu.
        menu->addItemWithTitle(actionName, actionName)->performAction();
        settle();
    }

    ZKRef<SamplePiece> piece = SamplePiece::newWithTitle("Air", 2);
    ZKRef<ZKEditingContext> context = ZKNew<ZKEditingContext>();
    ZKRef<ZKDocument> document = ZKNew<ZKDocument>();
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    ZKRef<SampleAssociation> listener;
};

TEST_F(BindingsTest, AChangeOnEitherSideReachesTheOtherOnce) {
    EXPECT_EQ(find<ZKSlider>()->getFloatValue(), 2);
    slideTo(7);
    EXPECT_EQ(piece->_level, 7);
    EXPECT_EQ(listener->takeChanges(), 1);
    piece->setValueForKey(ZKNumber::createWithInt(3), "level"_zk);
    settle();
    EXPECT_EQ(find<ZKSlider>()->getFloatValue(), 3);
    EXPECT_EQ(listener->takeChanges(), 1);
    settle();
    // Nothing has changed since, so there is no further message: showing a value does not count as
    // a change.
    EXPECT_EQ(listener->takeChanges(), 0);
}

TEST_F(BindingsTest, TheMenuTakesEditsBackAndMakesThemAgain) {
    slideTo(7);
    const ZKPoint place = find<ZKTextField>()->convertPointToScreen({20, 10});
    desktop.click({static_cast<int>(place.x), static_cast<int>(place.y)});
    desktop.type(u"Aria");
    desktop.pressKey(platform::Key::Enter, u"\r");
    EXPECT_EQ(piece->_title->getUTF8String(), "Aria");
    // The last edit goes first: the title returns to "Air" while the level stays 7. The second
    // undo takes the level back to 2, after which none is left, and one redo makes it 7 again.
    choose("ZKUndo"_zk);
    EXPECT_EQ(piece->_title->getUTF8String(), "Air");
    EXPECT_EQ(find<ZKTextField>()->getTitle()->getUTF8String(), "Air");
    EXPECT_EQ(piece->_level, 7);
    choose("ZKUndo"_zk);
    EXPECT_EQ(piece->_level, 2);
    EXPECT_EQ(find<ZKSlider>()->getFloatValue(), 2);
    EXPECT_FALSE(document->validateAction("ZKUndo"_zk));
    choose("ZKRedo"_zk);
    EXPECT_EQ(find<ZKSlider>()->getFloatValue(), 7);
}

TEST_F(BindingsTest, AnEditThatTheModelRefusesGoesBack) {
    // 12 is within the slider's range but above the 10 that the piece allows. The slider returns
    // to 2, no undo step is left behind, and the listener hears nothing.
    slideTo(12);
    EXPECT_EQ(piece->_level, 2);
    EXPECT_EQ(find<ZKSlider>()->getFloatValue(), 2);
    EXPECT_FALSE(document->validateAction("ZKUndo"_zk));
    EXPECT_EQ(listener->takeChanges(), 0);
}

} // namespace
