/*
 * Checks what the save and open panels of the application make of a chooser that answers from a
 * script. A test puts paths into the chooser, runs a panel and compares both the returned paths
 * and the question that the chooser was asked. An answer serves one question only, so a panel run
 * without a new one behaves as if the user had cancelled.
 */
#include "tests/ZKUserInterface/Answers.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKApplicationPanelsTest : public Test {
protected:
    // Gives the chooser its answer before the panel runs and turns a null path into "nothing", so
    // that a cancelled panel can be compared as text.
    std::string save(const std::string& name, ZKList* types) {
        chooser.answer = {name};
        ZKFilePath* path = product.application->runSavePanel(nullptr, types);
        return path ? path->getPosixPath()->getUTF8String() : "nothing";
    }

    ZKPoolScope pool;
    SampleProductFolder product;
    SampleFileChooser chooser;
};

TEST_F(ZKApplicationPanelsTest, CompletesTheNameThatIsSaved) {
    ZKList* types = ZKList::createWithObjects("txt"_zk, "xml"_zk);
    // A missing extension is filled in with the first type. One from the list is accepted in any
    // case, while .wav isn't in the list and is kept as a part of the name.
    EXPECT_EQ(save("/a/notes", types), "/a/notes.txt");
    EXPECT_EQ(save("/a/notes.XML", types), "/a/notes.XML");
    EXPECT_EQ(save("/a/notes.wav", types), "/a/notes.wav.txt");
    EXPECT_EQ(save("/a/notes", nullptr), "/a/notes");
    EXPECT_THAT(chooser.lastQuestion.extensions, IsEmpty());
    // The answer was used up by the save before, so this panel is cancelled and returns null.
    EXPECT_EQ(product.application->runSavePanel(nullptr, types), nullptr);
}

TEST_F(ZKApplicationPanelsTest, BeginsWhereThePathIs) {
    product.write("Songs/First.sar", "");
    product.application->runSavePanel(product.pathOf("Songs"), nullptr);
    EXPECT_EQ(chooser.lastQuestion.folder, product.folder / "Songs");
    EXPECT_EQ(chooser.lastQuestion.fileName, "");
    // Second.sar doesn't exist, so the path is split into folder and suggested name. The existing
    // folder above was taken whole, with no name.
    product.application->runSavePanel(product.pathOf("Songs/Second.sar"), nullptr);
    EXPECT_EQ(chooser.lastQuestion.folder, product.folder / "Songs");
    EXPECT_EQ(chooser.lastQuestion.fileName, "Second.sar");
}

TEST_F(ZKApplicationPanelsTest, AnswersWhatWasChosen) {
    chooser.answer = {"/a/b.wav", "/a/c.wav"};
    ZKList* paths = product.application->runOpenPanel(nullptr, ZKList::createWithObjects("wav"_zk), false, true);
    ASSERT_EQ(paths->getCount(), 2);
    EXPECT_TRUE(paths->getObjectAtIndex<ZKFilePath>(1)->getPosixPath()->isEqual("/a/c.wav"_zk));
    EXPECT_EQ(chooser.lastQuestion.kind, ZKFileQuestion::OpenFiles);
    EXPECT_THAT(chooser.lastQuestion.extensions, ElementsAre("wav"));
    // A cancelled open panel gives an empty list and not null. The two flags choose folders and
    // several files.
    EXPECT_EQ(product.application->runOpenPanel(nullptr, nullptr, true, false)->getCount(), 0);
    EXPECT_EQ(chooser.lastQuestion.kind, ZKFileQuestion::ChooseFolder);
    EXPECT_EQ(paths->getCount(), 2) << "who has asked first still works through his answer";
}

} // namespace
