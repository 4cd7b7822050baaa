/*
 * Loads small UI documents into a module view and checks when loading happens, which views appear
 * in the test's window, and what replaces them on a reload. The fixture writes a document named
 * Mixer and the tests write variants of it, differing in owner name, minimum size or number of
 * windows. A test sets a name, puts the module into the window and then looks up loaded objects by
 * name. Loading waits for a window, or for objects where those are required, unless
 * loadUserInterface() is called directly.
 */
#include "ZKUserInterface/Views/ZKModuleView.h"

#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Bindings/ZKFormattedTitleAssoc.h"
#include "ZKUserInterface/Bindings/ZKModuleViewAssoc.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/ZKFoundation/Runtime/Raised.h"
#include "tests/ZKUserInterface/Bindings/SampleAlbum.h"
#include "tests/ZKUserInterface/UIDocuments/SampleUIDocument.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Names record 1 of the text from makeModule() as the root, so that record has to stay the list of
// top-level objects.
constexpr const char* moduleDocument = R"("@rootObjects" = 1;)";

/// A window with a slider and a display group, and who owns them.
std::string makeModule(const char* owner, const char* minSize, const char* secondWindow = "") {
    // The list's count and its "@" entries must agree with the records below. A new top-level
    // object needs a record, an entry here and a higher count.
    return std::string(R"({"@id" = 1; "@isa" = ZKList; count = 4; "@0" = 2; "@1" = 3; "@2" = 7; "@3" = 8;},
        {"@id" = 2; "@isa" = ZKViewController; UIDObjectName = ")") +
           owner + R"(";},
        {"@id" = 3; "@isa" = ZKWindow; UIDObjectName = Panel; styleMask = 54; "@rootView" = 4;
         contentSize = "(ZKSize)120,40"; minContentSize = "(ZKSize))" +
           minSize + R"(";},
        {"@id" = 4; "@isa" = ZKRootView; frame = "(ZKRect)0,0,120,40"; "@subviews" = 5;},
        {"@id" = 5; "@isa" = ZKList; count = 1; "@0" = 6;},
        {"@id" = 6; "@isa" = ZKSlider; UIDObjectName = Slider; frame = "(ZKRect)10,10,100,20"; "@superview" = 4;},
        {"@id" = 7; "@isa" = ZKDisplayGroup; UIDObjectName = DisplayGroup;},
        {"@id" = 8; "@isa" = )" +
           (*secondWindow ? secondWindow : "ZKObject") + R"(; UIDObjectName = Other;})";
}

class ZKModuleViewTest : public Test, protected UIDocumentFixture {
protected:
    ZKModuleViewTest() {
        write("Mixer", moduleDocument, makeModule("Files Owner", "100,30").c_str());
        // At 200 by 100 the module is larger than the 100 by 30 that Mixer asks for, so it keeps
        // its size unless a test writes a document with a larger minimum.
        module->setFrame({0, 0, 200, 100});
    }
    ~ZKModuleViewTest() { module->breakResponderChain(); }

    // Looks the slider up afresh on each call, so after a reload it returns the new one. A test
    // that wants to compare has to keep the earlier one itself.
    ZKSlider* getSlider() { return ZKCast<ZKSlider>(module->getLoadedObjectNamed("Slider"_zk)); }

    ZKRef<ZKModuleView> module = ZKNew<ZKModuleView>();
};

TEST_F(ZKModuleViewTest, ShowsTheViewsOfAnotherDocument) {
    module->setUIName("Mixer"_zk);
    EXPECT_FALSE(module->isUserInterfaceLoaded());
    const size_t windowCount = desktop.visibleWindows().size();
    window->addSubview(module);
    ASSERT_TRUE(module->isUserInterfaceLoaded());
    // The document holds a window of its own, Panel, but it must not appear on the desktop: its
    // content moves into the module instead.
    EXPECT_EQ(desktop.visibleWindows().size(), windowCount);
    EXPECT_EQ(getSlider()->getWindow(), window);
    EXPECT_EQ(ZKCast<ZKViewController>(module->getFilesOwner())->getView(), module->getSubviews()->getFirstObject());

    // The reference keeps the old slider alive during the reload. Without it the new slider could
    // get the same address, and the comparison below would mean nothing.
    const ZKRef<ZKSlider> former = getSlider();
    // Setting the same name again loads again and replaces the former content, hence one subview
    // and not two.
    module->setUIName("Mixer"_zk);
    EXPECT_EQ(module->getSubviews()->getCount(), 1);
    EXPECT_NE(getSlider(), former);
    EXPECT_EQ(raisedBy([&] { module->setUIName("Nothing"_zk); }), "ZKResourceException: Nothing not found.");
    // The flag belongs to the class and not to one window, so if a failed load left it changed,
    // windows made later would be affected too.
    EXPECT_TRUE(ZKWindow::realizesWindows());
}

TEST_F(ZKModuleViewTest, WaitsForItsObjectsAndPassesThemOn) {
    module->setUIName("Mixer"_zk);
    // From here on a window is not enough: loading also waits for setObjects(), which then hands
    // its one object on to the document's display group.
    module->setRequiresObjectsForLoadingUI(true);
    window->addSubview(module);
    EXPECT_FALSE(module->isUserInterfaceLoaded());
    module->setObjects(ZKList::createWithObjects("Track"_zk));
    ASSERT_TRUE(module->isUserInterfaceLoaded());
    auto* group = ZKCast<ZKDisplayGroup>(module->getLoadedObjectNamed("DisplayGroup"_zk));
    EXPECT_EQ(group->getDisplayedObjects()->getCount(), 1);
}

TEST_F(ZKModuleViewTest, BindsItsTitleToTheWindowThatShowsIt) {
    module->setUIName("Mixer"_zk);
    module->loadUserInterface(); // before there is a window
    const ZKRef<ZKAssociation> association = ZKNew<ZKFormattedTitleAssoc>();
    // The association is made with the document's own window. Once the module stands in a real
    // window, the association must point to that one, or the title would go to a window nobody
    // sees.
    association->setObject(module->getLoadedObjectNamed("Panel"_zk));
    association->bindAspectToKeyOfDisplayGroup("value1"_zk, "title"_zk,
                                               ZKCast<ZKDisplayGroup>(module->getLoadedObjectNamed("DisplayGroup"_zk)));
    association->establishConnection();
    window->addSubview(module);
    EXPECT_EQ(association->getObject(), window);
    association->breakConnection();
}

TEST_F(ZKModuleViewTest, MakesRoomForWhatNeedsMore) {
    // The minimum width of 260 exceeds the module's 200, so module and content both grow to 260.
    // The content size in the document is just 120, which shows that the minimum decides.
    write("Large", moduleDocument, makeModule("Files Owner", "260,40").c_str());
    module->setUIName("Large"_zk);
    window->addSubview(module);
    EXPECT_EQ(module->getBounds().width, 260);
    EXPECT_EQ(module->getSubviews()->getFirstObject<ZKView>()->getBounds().width, 260);
}

TEST_F(ZKModuleViewTest, ShowsNothingOfDocumentsThatAreNoModules) {
    // No object is called Files Owner here, so the document does not count as loaded at all.
    write("NoOwner", moduleDocument, makeModule("Somebody", "100,30").c_str());
    module->setUIName("NoOwner"_zk);
    window->addSubview(module);
    EXPECT_FALSE(module->isUserInterfaceLoaded());
    // With Panel and Other both being windows, the document loads but the module takes the content
    // of neither and stays empty.
    write("TwoWindows", moduleDocument, makeModule("Files Owner", "100,30", "ZKWindow").c_str());
    module->setUIName("TwoWindows"_zk);
    module->loadUserInterface();
    EXPECT_TRUE(module->isUserInterfaceLoaded());
    EXPECT_EQ(module->getSubviews()->getCount(), 0);
}

TEST_F(ZKModuleViewTest, ShowsTheModuleThatTheSelectedObjectNames) {
    // Large has the same content as Mixer, so the two differ by name alone. The title of a piece
    // serves as the name of the document to show.
    write("Large", moduleDocument, makeModule("Files Owner", "100,30").c_str());
    const auto album = SampleAlbum::newWithTitles({"Mixer", "Large", "Large"});
    const auto group = ZKNew<ZKDisplayGroup>();
    group->setObjectClassDescription(SamplePiece::classDescription());
    group->setObjects(album->_pieces);
    const auto association = ZKNew<ZKModuleViewAssoc>();
    association->setObject(module);
    // No key is given, so the objects themselves are passed to the module and not a value of
    // theirs.
    association->bindAspectToKeyOfDisplayGroup("objects"_zk, nullptr, group);
    association->bindAspectToKeyOfDisplayGroup("uiName"_zk, "title"_zk, group);
    association->establishConnection();
    window->addSubview(module);
    group->redisplay();
    const auto getShownObject = [&] {
        return ZKCast<ZKDisplayGroup>(module->getLoadedObjectNamed("DisplayGroup"_zk))->getObject();
    };
    ASSERT_TRUE(module->isUserInterfaceLoaded());
    EXPECT_EQ(getShownObject(), album->getPiece(0));
    group->selectObject(album->getPiece(1));
    EXPECT_EQ(module->getUIName()->getUTF8String(), "Large");
    EXPECT_EQ(getShownObject(), album->getPiece(1));
    // Held for the same reason as in the first test: an equal address then proves that the slider
    // is the same one.
    const ZKRef<ZKSlider> slider = getSlider();
    // The title is Large again, so the module keeps its loaded views and passes just the new
    // object on to the display group.
    group->selectObject(album->getPiece(2)); // in the same module
    EXPECT_EQ(getSlider(), slider);
    EXPECT_EQ(getShownObject(), album->getPiece(2));
    group->breakResponderChain();
}

} // namespace
