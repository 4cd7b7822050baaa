#include "Common/Application/Windows/SXEditorController.h"

#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXZoroViewControllerLogic.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/Common/Application/SampleApplication.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace testing;

namespace {

struct SampleResources {
    SampleResources() {
        const ZKPoolScope pool;
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(RESOURCE_PACKET))));
    }
    ~SampleResources() { ZKApplication::setResourcePacket(nullptr); }
};

/// A document with melodies, and its windows.
class SXDocumentWindowsTest : public Test, SampleResources, protected SampleApplication {
protected:
    SXDocumentWindowsTest() {
        for (const char* name : {"Lead.wav", "Bass.wav"})
            document->importSoundFile(writeMelody(name));
    }
    SXMelody* melody(int32_t index) const { return document->getArrangement()->getTrackAtIndex(index)->getMelody(); }
    SXEditorController* openEditor() { return document->createEditorController(ZKList::createWithObjects(melody(0))); }
    void keep(SXZoroViewController* controller, const std::string& name) {
        idle();
        controller->getWindow()->display();
        keepPicture(controller->getWindow()->getRootView()->getPlatformWindow()->picture(), name);
    }
    static void idle() {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        ZKRunPostEventProcessing(nullptr);
    }
    static std::string titleOf(SXZoroViewController* controller) {
        return controller->getWindow()->getTitle()->getUTF8String();
    }
    template <class T>
    static T* findView(ZKView* view, const char* toolTip) {
        if (auto* found = ZKCast<T>(view);
            found && found->getToolTip() && found->getToolTip()->getUTF8String() == toolTip)
            return found;
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (T* below = findView<T>(subview, toolTip))
                return below;
        return nullptr;
    }

    const ProductLook look;
    SXArrangementDocument* const document = openNewDocument();
};

using SXEditorControllerTest = SXDocumentWindowsTest;
using SXArrangementControllerTest = SXDocumentWindowsTest;

TEST_F(SXArrangementControllerTest, ShowsThePhrase) {
    SXArrangementController* controller = document->getArrangementController();
    ASSERT_TRUE(controller);
    EXPECT_EQ(titleOf(controller), "Untitled Arrangement");
    EXPECT_EQ(application->getCurrentController(), controller);
    keep(controller, "ArrangementWindow");
}

TEST_F(SXEditorControllerTest, ListsTheMelodiesOfThePhrase) {
    SXEditorController* controller = openEditor();
    auto* popUp = findView<ZKPopUpButton>(controller->getWindow()->getRootView(), "Select Current Melody");
    ASSERT_TRUE(popUp);
    keep(controller, "EditorWindow");
    ASSERT_EQ(popUp->getNumberOfItems(), 9);
    EXPECT_EQ(popUp->getItemTitleAtIndex(1)->getUTF8String(), "2. Bass");
    EXPECT_EQ(popUp->getItemTitleAtIndex(8)->getUTF8String(), "Remove from Editor");
    EXPECT_EQ(popUp->getIntValue(), 0);
    EXPECT_EQ(titleOf(controller), "Untitled Arrangement - Lead");

    popUp->selectItemAtIndex(1);
    perform(controller, "SXSelectEditedMelodyAction");
    idle();
    EXPECT_EQ(controller->getEditorView()->getCurrentMelody(), melody(1));
    EXPECT_EQ(titleOf(controller), "Untitled Arrangement - Bass");
    popUp->selectItemAtIndex(8);
    perform(controller, "SXSelectEditedMelodyAction");
    idle();
    EXPECT_EQ(controller->getEditorView()->getCurrentMelody(), melody(0));
}

} // namespace
