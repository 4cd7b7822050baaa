/*
 * Checks how a model object passes on news of a change and how it finds an undo manager. Boxes and
 * drawings append words to one shared string, so its text shows who was told and in which order.
 * The fixture places an inner box in an outer one and gives it a drawing and an observer. Tests
 * then switch notifications off and on, remove listeners in the middle of a change, and undo
 * through a manager that only the outer box has. The last test compares kinds of change made with
 * and without a name.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

ZKModelObjectChangeKind* titleChangeKind() {
    // createWithName hands over a reference, which the static pointer keeps for good. One shared
    // object is needed because kinds made this way equal each other only by identity.
    static ZKModelObjectChangeKind* const kind = ZKModelObjectChangeKind::createWithName("titleChangeKind"_zk);
    return kind;
}

// A box in boxes. Writes down what it hears; the outermost one owns an undo manager.
class Box : public ZKModelObject {
    ZK_OBJECT(Box, ZKModelObject)
public:
    bool hasSuperobject() override { return _outerBox; }
    ZKModelObject* getSuperobject() override { return _outerBox; }
    // A box without a manager asks the inherited method, which looks further up, so the inner box
    // gets the one of the outer box.
    ZKUndoManager* getUndoManager() override { return _undoManager ? _undoManager.get() : Inherited::getUndoManager(); }
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override {
        // Names end with a space so that the words stay apart. A null kind writes "nothing " in
        // place of the name.
        _heard += kind ? _name : "nothing ";
        _lastSender = sender;
    }
    void setTitle(ZKString* title) {
        // Has to run before the assignment, because it records the old title. During an undo the
        // same line records the title for redo.
        registerUndo<&Box::setTitle>(_title);
        _title = title;
        didChangeWithKind(titleChangeKind());
    }

    Box* _outerBox = nullptr;
    ZKRef<ZKUndoManager> _undoManager;
    ZKRef<ZKString> _title;
    std::string _name;
    ZKModelObject* _lastSender = nullptr;
    // Shared by the boxes and drawings, which makes the order between different objects visible.
    // It has to be cleared before each change that is checked.
    inline static std::string _heard;
};

ZK_DESCRIBE(Box).method<&Box::setTitle>("setTitle");

class Drawing : public ZKObject, public ZKModelObjectRepresentation {
    ZK_OBJECT(Drawing, ZKObject)
public:
    void representedObjectDidChange(ZKModelObject* object, ZKModelObjectChangeKind* kind) override {
        Box::_heard += "drawing ";
        // Leaves while the sender is still going through its representations.
        if (_leavesAtOnce)
            object->removeRepresentation(this);
    }
    bool _leavesAtOnce = false;
};

ZK_DESCRIBE(Drawing);

class ZKModelObjectTest : public testing::Test {
protected:
    ZKModelObjectTest() {
        inner->_outerBox = outer;
        outer->_name = "outer ";
        observer->_name = "observer ";
        inner->addRepresentation(ZKNew<Drawing>());
        inner->addObserverForChangeNotifications(observer);
        Box::_heard.clear();
    }
    std::string change() {
        Box::_heard.clear();
        inner->didChangeWithKind(titleChangeKind());
        return Box::_heard;
    }

    ZKPoolScope pool;
    ZKRef<Box> outer = ZKNew<Box>();
    ZKRef<Box> inner = ZKNew<Box>();
    ZKRef<Box> observer = ZKNew<Box>();
};

TEST_F(ZKModelObjectTest, TellsSuperobjectRepresentationsAndObserversInThisOrder) {
    EXPECT_EQ(change(), "outer drawing observer ");
    EXPECT_EQ(observer->_lastSender, inner);
    inner->removeObserverForChangeNotifications(observer);
    // Removing an observer that is no longer there is allowed and does nothing.
    inner->removeObserverForChangeNotifications(observer);
    EXPECT_EQ(change(), "outer drawing ");
    inner->didChangeWithKinds(nullptr);
    inner->addObserverForChangeNotifications(observer);
    Box::_heard.clear();
    inner->didChangeWithKind(nullptr);
    // The outer box and the observer each write "nothing ", while the drawing writes its word
    // whatever the kind.
    EXPECT_EQ(Box::_heard, "nothing drawing nothing ");
}

TEST_F(ZKModelObjectTest, IsSilentUntilEverySwitchIsBack) {
    inner->disableNotifyingAboutChanges();
    inner->disableNotifyingObserversAboutChanges();
    // The two switches are independent: the first silences everyone, the second only the
    // observers. With the first one back on, the observer still hears nothing.
    EXPECT_EQ(change(), "");
    inner->enableNotifyingAboutChanges();
    EXPECT_EQ(change(), "outer drawing ");
    inner->enableNotifyingObserversAboutChanges();
    EXPECT_EQ(change(), "outer drawing observer ");
    // There is no disable left for this enable to match, which raises an exception. The check
    // after it shows that the failed call has not upset the count.
    EXPECT_THROW(inner->enableNotifyingObserversAboutChanges(), ZKException*);
    EXPECT_EQ(change(), "outer drawing observer ");
}

TEST_F(ZKModelObjectTest, LetsARepresentationLeaveWhileItIsTold) {
    ZKRef<Drawing> drawing = ZKNew<Drawing>();
    drawing->_leavesAtOnce = true;
    inner->addRepresentation(drawing);
    // From here on only the inner box holds the drawing, so leaving drops the last reference while
    // the drawing is still being told. The listeners after it must be told all the same.
    drawing = nullptr;
    EXPECT_EQ(change(), "outer drawing drawing observer ");
    EXPECT_EQ(change(), "outer drawing observer ");
    // Unlike an observer, a representation that was never added cannot be removed without an
    // exception.
    EXPECT_THROW(inner->removeRepresentation(outer), ZKException*);
}

TEST_F(ZKModelObjectTest, RegistersUndoAtTheTopOfItsTree) {
    // No box in the tree has an undo manager yet, so the title changes and nothing is recorded.
    inner->setTitle("nowhere"_zk);
    EXPECT_FALSE(inner->getUndoManager());
    ZKRef<ZKUndoManager> undoManager = ZKNew<ZKUndoManager>();
    outer->_undoManager = undoManager;
    EXPECT_EQ(inner->getTopmostSuperobject(), outer);
    inner->setTitle("a"_zk);
    undoManager->closeCurrentFrame();
    undoManager->undo();
    EXPECT_EQ(inner->_title, "nowhere"_zk);
    undoManager->redo();
    EXPECT_EQ(inner->_title, "a"_zk);

    inner->setTitle("b"_zk);
    inner->discardUndoFrame();
    // Discarding throws away the calls collected since the last closed frame, so nothing is left
    // uncommitted.
    EXPECT_FALSE(undoManager->hasUncommittedChanges());
    // Called on the inner box, but it takes effect on the manager at the top of the tree.
    inner->disableUndoRegistration();
    inner->setTitle("c"_zk);
    EXPECT_FALSE(undoManager->hasUncommittedChanges());
    outer->_undoManager = nullptr;
}

TEST(ZKModelObjectChangeKind, IsUniqueWhenMadeWithAName) {
    ZKPoolScope pool;
    auto unique = ZKRef<ZKModelObjectChangeKind>::adopt(ZKModelObjectChangeKind::createWithName("gain"_zk));
    auto namesake = ZKRef<ZKModelObjectChangeKind>::adopt(ZKModelObjectChangeKind::createWithName("gain"_zk));
    auto ordinary = ZKNew<ZKModelObjectChangeKind>();
    EXPECT_FALSE(ordinary->isEqual(unique));
    ordinary->setName("gain"_zk);
    EXPECT_TRUE(ordinary->isEqual(unique));
    EXPECT_TRUE(unique->isEqual(ordinary));
    // Two kinds made with the same name stay different from each other. An ordinary kind compares
    // by name, in both directions, and so equals the unique one as soon as it is called "gain".
    EXPECT_FALSE(unique->isEqual(namesake));
    EXPECT_STREQ(unique->getObjectDescription()->getCString(), "ChangeKind: gain");
}

} // namespace
