#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"

#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/UIDocuments/ZKUIDCustomView.h"
#include "ZKUserInterface/UIDocuments/ZKUIDesignerDoc.h"
#include "ZKUserInterface/Windows/ZKViewController.h"
#include "tests/ZKFoundation/Runtime/Raised.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/UIDocuments/SampleUIDocument.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// A controller with an outlet of its own, which a document fills.
class SampleOwner : public ZKViewController {
    ZK_OBJECT(SampleOwner, ZKViewController)
public:
    ZKSlider* getVolume() const { return _volume; }
    void awakeFromCoder(ZKCoder* coder) override {
        ZKViewController::awakeFromCoder(coder);
        wasConnected = _volume;
    }
    void didLoadUserInterface() override { ++loadCount; }

    bool wasConnected = false;
    int loadCount = 0;

private:
    ZKRef<ZKSlider> _volume;
};

ZK_DESCRIBE(SampleOwner).toOne<&SampleOwner::_volume>("_volume", "ZKSlider");

// A window with a slider, a button and a view whose class nobody knows, and outlets of the owner.
constexpr const char* mixerDocument = R"("@rootObjects" = 1; "@connections" = 20;)";
constexpr const char* mixerObjects = R"(
    {"@id" = 1; "@isa" = ZKList; count = 2; "@0" = 2; "@1" = 3;},
    {"@id" = 2; "@isa" = ZKObject; UIDObjectName = "Files Owner"; UIDCustomClassName = SampleOwner;},
    {"@id" = 3; "@isa" = ZKWindow; UIDObjectName = Window; title = Mixer; styleMask = 54; "@rootView" = 4;
     contentSize = "(ZKSize)240,100";},
    {"@id" = 4; "@isa" = ZKRootView; frame = "(ZKRect)0,0,240,100"; "@subviews" = 5;},
    {"@id" = 5; "@isa" = ZKList; count = 3; "@0" = 6; "@1" = 7; "@2" = 8;},
    {"@id" = 6; "@isa" = ZKSlider; UIDObjectName = Slider; frame = "(ZKRect)10,10,100,20"; maxValue = 5;
     actionName = play; "@superview" = 4;},
    {"@id" = 7; "@isa" = ZKButton; UIDObjectName = Button; frame = "(ZKRect)10,40,100,20"; title = Play;},
    {"@id" = 8; "@isa" = ZKUIDCustomView; UIDCustomClassName = NobodyKnowsThis; frame = "(ZKRect)120,10,100,50";},
    {"@id" = 20; "@isa" = ZKList; count = 3; "@0" = 21; "@1" = 22; "@2" = 23;},
    {"@id" = 21; "@isa" = ZKUIDObjectConnection; "@object" = 2; propertyName = window; "@target" = 3;
     needsToBeEstablished = YES;},
    {"@id" = 22; "@isa" = ZKUIDObjectConnection; "@object" = 2; propertyName = volume; "@target" = 6;
     needsToBeEstablished = YES;},
    {"@id" = 23; "@isa" = ZKUIDObjectConnection; "@object" = 2; propertyName = nothingLikeThat; "@target" = 6;
     needsToBeEstablished = YES;})";

/// Remembers whether it was established after everything was decoded.
class DocumentAssociation : public ZKAssociation {
    ZK_OBJECT(DocumentAssociation, ZKAssociation)
public:
    void establishConnection() override {
        ZKAssociation::establishConnection();
        wasBound = getDisplayGroupForAspect("value"_zk) && getObject();
    }

    bool wasBound = false;
};

ZK_DESCRIBE(DocumentAssociation);

class ZKUIDLoaderTest : public Test, protected UIDocumentFixture {};

TEST_F(ZKUIDLoaderTest, OpensTheWindowOfADocument) {
    write("Mixer", mixerDocument, mixerObjects);
    const ZKRef<SampleOwner> owner = ZKNew<SampleOwner>();
    owner->openWindowFromUserInterface("Mixer"_zk, names);

    ZKWindow* mixer = owner->getWindow();
    EXPECT_EQ(mixer, find<ZKWindow>("Window"));
    EXPECT_TRUE(owner->isWindowVisible());
    EXPECT_TRUE(mixer->getTitle()->isEqual("Mixer"_zk));
    EXPECT_EQ(mixer->getContentSize(), (ZKSize{240, 100}));
    EXPECT_TRUE(owner->wasConnected);
    EXPECT_EQ(owner->loadCount, 1);
    ASSERT_TRUE(owner->getVolume());
    EXPECT_EQ(owner->getVolume()->getMaxValue(), 5);
    auto* button = find<ZKButton>("Button");
    ASSERT_TRUE(button);
    EXPECT_EQ(button->getSuperview(), mixer->getRootView()); // though the document doesn't say so
    mixer->displayIfNeeded();
    keepPicture(mixer->getRootView()->getPlatformWindow()->picture(), "document");
    owner->closeWindow();
}

TEST_F(ZKUIDLoaderTest, MakesTheOwnerThatTheDocumentNames) {
    write("Mixer", mixerDocument, mixerObjects);
    ZKViewController* owner = ZKViewController::openDocumentWindowFromUserInterface("Mixer"_zk, nullptr);
    ASSERT_TRUE(ZKCast<SampleOwner>(owner));
    EXPECT_TRUE(owner->isControllingWindow());
    pool->drain(); // the open window keeps its controller
    const ZKRef<ZKWindow> mixer = ZKApplication::getApplication()->getKeyWindow();
    ASSERT_TRUE(ZKCast<SampleOwner>(mixer->getWindowController()));
    mixer->performClose();
}

TEST_F(ZKUIDLoaderTest, TakesTheViewsOutOfADocumentsWindow) {
    write("Mixer", mixerDocument, mixerObjects);
    const size_t windowCount = desktop.visibleWindows().size();
    ZKViewController* owner = ZKViewController::loadViewControllerFromUserInterface("Mixer"_zk, names);
    EXPECT_EQ(desktop.visibleWindows().size(), windowCount);
    EXPECT_FALSE(owner->getWindow());
    EXPECT_EQ(owner->getView()->getSubviews()->getCount(), 3);
    EXPECT_EQ(owner->getView()->getAutoresizingMask(), ZKViewWidthSizable | ZKViewHeightSizable);
    owner->installViewInView(window->getRootView(), {});
    EXPECT_EQ(find<ZKSlider>("Slider")->getWindow(), window);
    owner->removeViewFromSuperview();
}

TEST_F(ZKUIDLoaderTest, KeepsWhatIsThereAlready) {
    const ZKRef<ZKSlider> slider = ZKNew<ZKSlider>();
    names->setObjectForKey(slider, "Slider"_zk);
    const int32_t version = ZKSlider::classDescription()->getVersion();
    write("Mixer", R"("@rootObjects" = 1;)", R"(
        {"@id" = 1; "@isa" = ZKList; count = 2; "@0" = 2; "@1" = 3;},
        {"@id" = 2; "@isa" = ZKSlider; UIDObjectName = Slider; maxValue = 7;},
        {"@id" = 3; "@isa" = ZKClassDescription; UIDObjectName = Class; classname = ZKSlider; version = 77;})");
    ASSERT_TRUE(load("Mixer"));
    EXPECT_EQ(slider->getMaxValue(), 7);
    EXPECT_EQ(find<ZKClassDescription>("Class"), ZKSlider::classDescription());
    EXPECT_EQ(ZKSlider::classDescription()->getVersion(), version);
}

TEST_F(ZKUIDLoaderTest, BindsControlsToDisplayGroups) {
    write("Mixer", R"("@rootObjects" = 1; "@connections" = 10;)", R"(
        {"@id" = 1; "@isa" = ZKList; count = 2; "@0" = 2; "@1" = 3;},
        {"@id" = 2; "@isa" = ZKDisplayGroup; UIDObjectName = Group;},
        {"@id" = 3; "@isa" = ZKSlider; UIDObjectName = Slider;},
        {"@id" = 10; "@isa" = ZKList; count = 1; "@0" = 11;},
        {"@id" = 11; "@isa" = ZKUIDAssocConnection; "@object" = 2; "@target" = 3; "@association" = 12;
         ownsTarget = YES; needsToBeEstablished = YES;},
        {"@id" = 12; "@isa" = DocumentAssociation; UIDObjectName = Association; "@object" = 3; "@bindings" = 13;},
        {"@id" = 13; "@isa" = ZKList; count = 1; "@0" = 14;},
        {"@id" = 14; "@isa" = ZKAssociationBinding; aspect = value; key = gain; "@displayGroup" = 2;})");
    ASSERT_TRUE(load("Mixer"));
    const ZKRef<DocumentAssociation> association = find<DocumentAssociation>("Association");
    ASSERT_TRUE(association);
    EXPECT_TRUE(association->wasBound);
    ZKDisplayGroup* group = ZKUIDLoader::findDisplayGroup(nullptr, names);
    EXPECT_EQ(group, find<ZKDisplayGroup>("Group"));
    const ZKRef<ZKEditingContext> context = ZKNew<ZKEditingContext>();
    ZKUIDLoader::setEditingContextOfDisplayGroups(context, names);
    EXPECT_EQ(group->getEditingContext(), context);
    association->breakResponderChain();
    group->breakResponderChain();
}

TEST_F(ZKUIDLoaderTest, SearchesTheLatestFolderFirst) {
    write("Mixer", "", R"({"@id" = 1; "@isa" = ZKView; UIDObjectName = First;})");
    product.write("More/Mixer.zkui", R"({objects = ({"@id" = 0; "@isa" = ZKUIDesignerDoc;});})");
    EXPECT_TRUE(load("Mixer"));
    EXPECT_TRUE(find<ZKView>("First"));
    ZKUIDLoader::addResourceSearchPath(product.pathOf("More"));
    names->removeAllObjects();
    EXPECT_TRUE(load("Mixer"));
    EXPECT_FALSE(find<ZKView>("First"));
    EXPECT_FALSE(load("About"));
    product.write("Resources/About.zkui", R"({objects = ({"@id" = 0; "@isa" = ZKUIDesignerDoc;});})");
    EXPECT_TRUE(load("About"));
    EXPECT_FALSE(load("NoSuchDocument"));
}

std::string makeNestedViews(int count) {
    std::string objects;
    for (int i = 1; i <= count; ++i) {
        const auto id = [](int number) { return std::to_string(number); };
        objects += R"({"@id" = )" + id(2 * i) + R"(; "@isa" = ZKView; "@subviews" = )" + id(2 * i + 1) + ";}, ";
        objects += R"({"@id" = )" + id(2 * i + 1) + R"(; "@isa" = ZKList; count = 1; "@0" = )" + id(2 * i + 2) + ";}, ";
    }
    return objects + R"({"@id" = )" + std::to_string(2 * count + 2) + R"(; "@isa" = ZKView;})";
}

TEST_F(ZKUIDLoaderTest, RefusesDamagedDocuments) {
    const std::pair<const char*, std::string> cases[] = {
        {"views in a circle", R"({"@id" = 1; "@isa" = ZKView; "@subviews" = 2;},
                                 {"@id" = 2; "@isa" = ZKList; count = 1; "@0" = 3;},
                                 {"@id" = 3; "@isa" = ZKView; "@subviews" = 4;},
                                 {"@id" = 4; "@isa" = ZKList; count = 1; "@0" = 1;})"},
        {"a view in two places", R"({"@id" = 1; "@isa" = ZKView; "@subviews" = 3;},
                                    {"@id" = 2; "@isa" = ZKView; "@subviews" = 3;},
                                    {"@id" = 3; "@isa" = ZKList; count = 1; "@0" = 4;}, {"@id" = 4; "@isa" = ZKView;})"},
        {"a menu in itself", R"({"@id" = 1; "@isa" = ZKMenu; "@items" = 2;},
                                {"@id" = 2; "@isa" = ZKList; count = 1; "@0" = 3;},
                                {"@id" = 3; "@isa" = ZKMenuItem; "@submenu" = 1;})"},
        {"10,000 levels", makeNestedViews(10000)},
        {"a window for a view", R"({"@id" = 1; "@isa" = ZKWindow; "@rootView" = 1;})"},
        {"a text for a list", R"({"@id" = 1; "@isa" = ZKView; subviews = "many";})"},
    };
    for (const auto& [what, objects] : cases) {
        SCOPED_TRACE(what);
        write("Damaged", "", objects + R"(, {"@id" = 99999; "@isa" = ZKView; UIDObjectName = Late;})");
        EXPECT_FALSE(load("Damaged"));
        EXPECT_EQ(names->getCount(), 0);
    }
    for (const char* content : {"", "no archive", "{objects = (", "{objects = ({\"@id\" = 0; \"@isa\" = ZKView;});}"}) {
        SCOPED_TRACE(content);
        product.write("Interfaces/Damaged.zkui", content);
        EXPECT_FALSE(load("Damaged"));
    }
    write("Damaged", "", R"({"@id" = 1; "@isa" = NobodyKnowsThis;})");
    EXPECT_EQ(nameRaisedBy([&] { load("Damaged"); }), "ZKCodingException");
    EXPECT_FALSE(ZKKeyValueUnarchiver::cachesParsedDocuments());
}

TEST_F(ZKUIDLoaderTest, SaysWhichDocumentHasAGroupThatLosesChanges) {
    write("Pieces", R"("@rootObjects" = 1;)", R"(
        {"@id" = 1; "@isa" = ZKList; count = 1; "@0" = 2;},
        {"@id" = 2; "@isa" = ZKDisplayGroup; UIDObjectName = Group; autofetchEnabled = YES;})");
    testing::internal::CaptureStdout();
    EXPECT_TRUE(load("Pieces"));
    EXPECT_THAT(testing::internal::GetCapturedStdout(), testing::HasSubstr("Warning: Pieces ZKDisplayGroup"));
    find<ZKDisplayGroup>("Group")->breakResponderChain();
}

TEST_F(ZKUIDLoaderTest, SaysWhatADocumentLacks) {
    const auto getFailure = [&](const char* name) {
        return nameRaisedBy(
            [&] { ZKNew<SampleOwner>()->openWindowFromUserInterface(ZKString::createWithUTF8String(name)); });
    };
    write("Empty", "", R"({"@id" = 1; "@isa" = ZKView;})");
    EXPECT_EQ(getFailure("Empty"), "ZKResourceException");
    EXPECT_EQ(getFailure("NoSuchDocument"), "ZKResourceException");
}

} // namespace
