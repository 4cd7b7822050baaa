/*
 * Runs the import panel with two sound files and checks the tempo text in its list, then the code
 * that each button returns. One of the files is imported into a document first, so the list holds
 * a known file beside a new one. The panel gets its values by key before its window opens, and the
 * same window then serves the picture, the list checks and both modal runs.
 */
#include "Common/Application/Documents/SXImportPanel.h"

#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"
#include "tests/BuiltFiles.h"
#include "tests/Common/Application/SampleApplication.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gtest/gtest.h>

namespace {

TEST(SXImportPanel, ShowsTheFilesWithTheirTemposAndTakesTheAnswers) {
    SampleApplication sample;
    const ProductLook look;
    ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    // Runs on each way out, including the early return of a failed ASSERT_TRUE, so the packet
    // doesn't stay set for later tests.
    const ZKScopeExit end([] { ZKApplication::setResourcePacket(nullptr); });
    const ZKRef<SXArrangementDocument> document = ZKNew<SXArrangementDocument>();
    ASSERT_TRUE(document->importSoundFile(sample.writeMelody("Lead.wav")));

    const ZKRef<SXImportPanel> panel = ZKNew<SXImportPanel>();
    panel->setValueForKey(ZKList::createWithObjects(sample.pathOf("Lead.wav"), sample.writeMelody("New.wav")),
                          "filePaths"_zk);
    panel->setValueForKey(ZKNumber::createWithBool(true), "shouldDetectTempo"_zk);
    panel->openWindowWithViewAndStyleMask(ZKWindow::Panel | ZKWindow::Closable);
    // No modal loop runs yet, so queued notifications and post-event work are carried out by hand
    // before the window is drawn.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    ZKRunPostEventProcessing(nullptr);
    panel->getWindow()->display();
    keepPicture(panel->getWindow()->getRootView()->getPlatformWindow()->picture(), "ImportPanel");

    auto* files = ZKCast<ZKDisplayGroup>(panel->getValueForKey("displayGroup"_zk));
    ASSERT_TRUE(files);
    EXPECT_EQ(static_cast<ZKString*>(files->getValueForKeyPathAtIndex("tempo"_zk, 0))->getUTF8String(), "120 bpm");
    EXPECT_EQ(static_cast<ZKString*>(files->getValueForKeyPathAtIndex("tempo"_zk, 1))->getUTF8String(), "Undetected");
    files->removeSelectedObjects(); // as the key Delete does: all are imported
    EXPECT_EQ(files->getDisplayedObjects()->getCount(), 2);

    for (const auto& [button, answer] : {std::pair{"OK", 0}, std::pair{"Cancel", 1}}) {
        // Queued beforehand, because runModalForWindow returns only once the panel is answered.
        sample.desktop.later([&sample, name = button] { pressButton(sample.desktop, name); });
        EXPECT_EQ(sample.application->runModalForWindow(panel->getWindow()), answer);
    }
    panel->closeAndDetach();
}

} // namespace
