/*
 * Opens sounds through the process-wide pool of source waves and checks which object, notes and
 * files come of it. Most tests write a sound with its ".sxd" analysis into a folder, open it by
 * path, then change the files behind the pool's back and open it again. Emptying the pool forces
 * the next opening to read from the disk, whereas opening without that shows what the pool
 * remembers. Questions to the user end up in a SampleServices object, whose answers must be set
 * before the call that asks. Later tests copy sounds elsewhere and follow the wave to its new
 * file.
 */
#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "SampleAnalysis.h"
#include "SampleServices.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Platform/Guest.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// The result is a bare pointer, null where the sound is not opened. A test that empties the pool
// or lets the wave drop out of it, and still needs the object, has to hold it in a ZKRef.
SXSourceWave* open(ZKFilePath* path) { return pool()->openSourceWave(nullptr, nullptr, path); }

// The pool outlives every test, so it is emptied on both sides of each one; a wave left over would
// otherwise be handed out in place of a fresh reading.
class SXSourceWavePoolTest : public testing::Test {
protected:
    void SetUp() override {
        emptySharedPool();
        // Opening asks no questions in this mode. Tests about questions switch it on themselves,
        // and the next SetUp switches it off again.
        pool()->setInteractive(false);
    }
    void TearDown() override { emptySharedPool(); }

    /// An archive with the sound and its analysis in a folder, known to the pool.
    ZKRef<ZKFileArchive> mountArchive(const std::string& name, const char* identifier) {
        // The files stay in the folder after they are put into the archive, so a plain "Take.wav"
        // with the same content exists beside the archived one. The tests on archives use both.
        ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
        ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
        archive->openForWriting(pathOf(folder / name));
        archive->createFileData("/Sounds/Take.wav"_zk, dataOf(folder.read("Take.wav")));
        archive->createFileData("/Sounds/Take.wav.sxd"_zk, dataOf(folder.read("Take.wav.sxd")));
        pool()->resetArchiveEntry(archive, ZKString::createWithUTF8String(identifier));
        return archive;
    }

    // Members are destroyed in reverse order, so the folder goes first and this scope ends last.
    ZKPoolScope _pool;
    TestFolder folder;
};

// A wave is recognised by the file it stands for, not by the spelling of its path: a second
// opening must return the same object, also through a linked directory.
TEST_F(SXSourceWavePoolTest, SharesOneWaveForEachSound) {
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    const ZKRef<SXSourceWave> wave = open(pathOf(folder / "Take.wav"));
    ASSERT_TRUE(wave);
    // With the analysis gone, a second opening could not read the same notes from the disk, so the
    // wave has to come from the pool.
    std::filesystem::remove(folder / "Take.wav.sxd");
    EXPECT_EQ(open(pathOf(folder / "Take.wav")), wave);
    // The link leads back to the folder itself, which makes "Music/Take.wav" a second path to the
    // same file.
    std::filesystem::create_directory_symlink(folder.path(), folder / "Music");
    EXPECT_EQ(open(pathOf(folder / "Music/Take.wav")), wave);

    // The ZKRef keeps the object alive, so the two counts that follow speak of the pool's own
    // records: its list and its lookup by path have to be cleared together.
    pool()->removeSourceWave(wave);
    EXPECT_EQ(pool()->getSourceWaves()->getCount(), 0);
    EXPECT_EQ(pool()->getSourceWaveDictionaryForPath(pathOf(folder / "Take.wav"))->getCount(), 0);
}

// Songs know the notes that lie beside it.
TEST_F(SXSourceWavePoolTest, KnowsALinkToASoundByAnAnalysisOfItsOwn) {
    // Contrast with a linked directory: here the link is the sound file itself and has its own
    // ".sxd" under its own name. Sharing one wave would give both paths the same notes. The sample
    // analysis has two notes unless they are replaced, so the counts 2 and 1 tell the two apart.
    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
    analysis->write(folder, "Take.wav");
    analysis->notes = {{0, 1}};
    analysis->write(folder, "Loop.wav");
    // Writing made a real sound along with its analysis. Just the sound is exchanged for a link,
    // and "Loop.wav.sxd" stays.
    std::filesystem::remove(folder / "Loop.wav");
    std::filesystem::create_symlink("Take.wav", folder / "Loop.wav");
    EXPECT_EQ(open(pathOf(folder / "Take.wav"))->getNotes()->getCount(), 2);
    EXPECT_EQ(open(pathOf(folder / "Loop.wav"))->getNotes()->getCount(), 1);
}

// The archived and the plain sound have the same name and content, so nothing but the place they
// come from can separate them. The archive's identifier is what a wave carries to tell its origin;
// a plain one has none.
TEST_F(SXSourceWavePoolTest, KnowsSoundsInArchivesFromThoseOnTheDisk) {
    const ZKRef<ZKFileArchive> archive = mountArchive("Bank", "Libraries/Bank");
    ZKFilePath* path = archive->getFilePathForPosixPath("/Sounds/Take.wav"_zk);
    SXSourceWave* archived = open(path);
    SXSourceWave* plain = open(pathOf(folder / "Take.wav"));
    ASSERT_TRUE(archived && plain);
    EXPECT_NE(archived, plain);
    EXPECT_EQ(textOf(archived->getFileArchiveIdentifier()), "Libraries/Bank");
    EXPECT_EQ(plain->getFileArchiveIdentifier(), nullptr);
    // Archives are never written.
    EXPECT_FALSE(pool()->canWriteSXDFile(archived));
    EXPECT_FALSE(pool()->writeSXDFile(archived));
    EXPECT_TRUE(pool()->canWriteSXDFile(plain));

    // Mounted once more, it has the same waves.
    pool()->resetArchiveEntry(archive, "Libraries/Bank"_zk);
    EXPECT_EQ(open(path), archived);

    // An identifier whose last name is known stands for the same archive.
    EXPECT_EQ(pool()->findRelocatedArchive("Elsewhere/Bank"_zk), archive);
    EXPECT_EQ(pool()->findRelocatedArchive("Libraries/Other"_zk), nullptr);
}

// The sound itself is sound enough to be detected; just its analysis is unreadable. Without
// interaction the opening fails silently, and with it the user decides. The one answer prepared is
// still there for the second opening because the first asks nothing.
TEST_F(SXSourceWavePoolTest, DetectsAnewWhatCannotBeReadOnlyIfTheUserWantsIt) {
    writeSilence(folder / "Take.wav");
    folder.write("Take.wav.sxd", "no analysis");
    SampleServices services;
    services.answers = {1}; // "Don't Open"
    EXPECT_EQ(open(pathOf(folder / "Take.wav")), nullptr);
    EXPECT_TRUE(services.questions.empty());
    pool()->setInteractive(true);
    EXPECT_EQ(open(pathOf(folder / "Take.wav")), nullptr);
    EXPECT_EQ(services.questions,
              std::vector<std::string>{"The Detection File (.sxd) for Sound File Take.wav is not valid."});
}

/// The disk is there again once the user has answered.
class PatientServices : public SampleServices {
public:
    // Has to be set before anything is asked, as calling an empty std::function throws.
    std::function<void()> mendDisk;

    // The repair runs before the answer is returned, so the pool finds the disk changed when it
    // goes on after its question.
    int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override {
        mendDisk();
        return SampleServices::ask(title, message, buttonTitles);
    }
};

// A failed reading says nothing about the analysis itself, so a new detection must not overwrite
// it. The first half lets the disk recover during the question, and the second leaves it broken.
TEST_F(SXSourceWavePoolTest, ReplacesNoAnalysisThatADiskHasFailedToRead) {
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    const std::string path = folder / "Take.wav.sxd";
    const std::string analysis = folder.read("Take.wav.sxd");
    const int32_t noteCount = open(pathOf(folder / "Take.wav"))->getNotes()->getCount();
    pool()->setInteractive(true);
    PatientServices services;
    // Emptying the pool comes first, since an open wave would be returned without a look at the
    // ".sxd". The questions are taken out with std::exchange, so that each call compares just its
    // own.
    const auto redetect = [&] {
        emptySharedPool();
        std::filesystem::remove(path);
        std::filesystem::create_symlink("/proc/self/mem", path); // can be opened, and not be read
        SXSourceWave* wave = open(pathOf(folder / "Take.wav"));
        EXPECT_EQ(std::exchange(services.questions, {}),
                  std::vector<std::string>{"The Detection File (.sxd) for Sound File Take.wav cannot be read."});
        return wave;
    };
    // The link is removed before the write, which would otherwise go through it to its target.
    services.mendDisk = [&] {
        std::filesystem::remove(path);
        folder.write("Take.wav.sxd", analysis);
    };
    SXSourceWave* wave = redetect();
    ASSERT_TRUE(wave);
    EXPECT_EQ(wave->getNotes()->getCount(), noteCount);
    // Byte for byte the old file: the analysis that can be read again is taken, and nothing is
    // written over it.
    EXPECT_EQ(folder.read("Take.wav.sxd"), analysis);

    // Now the analysis stays unreadable. The wave is made all the same, but its new notes are held
    // in memory as unwritten, and the link is still in its place afterwards.
    services.mendDisk = [] {};
    EXPECT_TRUE(redetect());
    EXPECT_TRUE(std::filesystem::is_symlink(path));
    EXPECT_TRUE(pool()->hasUnwrittenAnalysis(pathOf(folder / "Take.wav")));
}

// Every sound written here is a single tone, so the key of the first note shows which sound the
// notes were detected in. A changed sound has to cause exactly one question, and its answer has to
// last.
TEST_F(SXSourceWavePoolTest, AsksWhetherNotesStillFitASoundThatHasChanged) {
    const auto write = [this](double key, double duration = 1) {
        writeSound(folder / "Take.wav", renderTones(std::vector<SampleTone>{{0, duration, key}}, duration, 44100));
    };
    // Pitches are in hundredths of a key and detection is not exact: a pitch of 5996 becomes 59.96
    // and is rounded to 60.
    const auto getKey = [this] {
        SXSourceWave* wave = open(pathOf(folder / "Take.wav"));
        return std::round(wave->getNotes()->getFirstObject<SXMelodyNote>()->getPitch() / 100);
    };
    // The values are the positions of the buttons, as they are handed to the services as answers.
    enum { KeepNotes, Redetect };
    const std::vector<std::string> question = {"Sound File Take.wav has changed since its notes were detected."};
    const std::vector<std::string> none;
    SampleServices services;
    pool()->setInteractive(true);
    write(60);
    EXPECT_EQ(getKey(), 60);
    // In the first round the wave is still in the pool when its file changes. In the second the
    // pool is emptied before the opening, so the change has to be seen from the stored analysis
    // alone.
    for (const bool isOpen : {true, false}) {
        SCOPED_TRACE(isOpen);
        // Three readings follow one answer: the first asks, the second finds the open wave, and
        // the third reads from the disk again. The last two must be silent. The wave is open again
        // at the end, which the next change in the first round builds on.
        const auto getKeyOfNext = [&](int32_t answer) {
            if (!isOpen)
                emptySharedPool();
            services.answers = {answer};
            const double key = getKey();
            EXPECT_EQ(std::exchange(services.questions, {}), question);
            EXPECT_EQ(getKey(), key);
            emptySharedPool();
            EXPECT_EQ(getKey(), key);
            EXPECT_EQ(services.questions, none) << "it was answered";
            return key;
        };
        // Keeping the notes gives 60 although the tone is now 64; detecting again gives 67 for 67.
        // The last step returns both sound and notes to 60, from which the second round has to
        // start.
        write(64);
        EXPECT_EQ(getKeyOfNext(KeepNotes), 60);
        write(67);
        EXPECT_EQ(getKeyOfNext(Redetect), 67);
        write(60);
        EXPECT_EQ(getKeyOfNext(Redetect), 60);
    }
    // This sound is also longer, 2 instead of 1. Kept notes still give 60, and a repeated opening
    // does not ask again. After the next change a new detection must take over the new length too,
    // as the duration at the end shows.
    write(72, 2);
    services.answers = {KeepNotes};
    EXPECT_EQ(getKey(), 60);
    EXPECT_EQ(getKey(), 60) << "from the former file";
    EXPECT_EQ(std::exchange(services.questions, {}), question);
    write(73, 2);
    services.answers = {Redetect};
    EXPECT_EQ(getKey(), 73);
    EXPECT_EQ(services.questions, question);
    EXPECT_EQ(open(pathOf(folder / "Take.wav"))->getDuration(), 2);
}

/// Saves an analysis while another one is made.
class BusyColleague : public ZKObject {
public:
    // The folder is held by reference and has to outlive this object. The tests remove the
    // observer after the opening, so that later detections do not trigger another write.
    BusyColleague(const TestFolder& folder, std::string analysis) : _folder(folder), _analysis(std::move(analysis)) {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKSourceWaveWillStartDetectionNotification"_zk);
    }
    // The notification comes when a detection starts. The file therefore appears after the pool
    // has looked for an analysis and before it can store its own.
    void handleNotification(ZKNotification*) override { _folder.write("Take.wav.sxd", _analysis); }

private:
    const TestFolder& _folder;
    std::string _analysis;
};

// A valid analysis saved during detection wins over the wave's own: two notes, nothing unwritten.
// One that cannot be read is not used, but it is not overwritten either: the wave has its single
// detected note, which counts as unwritten.
TEST_F(SXSourceWavePoolTest, TakesTheAnalysisThatSomebodyElseHasSavedMeanwhile) {
    ZKFilePath* path = pathOf(folder / "Take.wav");
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    const std::string others = folder.read("Take.wav.sxd");
    for (const std::string& analysis : {others, std::string("no analysis")}) {
        // Both an open wave and an existing analysis would avoid the detection, and without it the
        // observer is never called.
        emptySharedPool();
        std::filesystem::remove(folder / "Take.wav.sxd");
        const ZKRef<BusyColleague> colleague = ZKNew<BusyColleague>(folder, analysis);
        const ZKRef<SXSourceWave> wave = open(path);
        ZKNotificationCenter::getDefaultCenter()->removeObserver(colleague);
        ASSERT_TRUE(wave);
        EXPECT_EQ(wave->getNotes()->getCount(), analysis == others ? 2 : 1);
        EXPECT_EQ(folder.read("Take.wav.sxd"), analysis);
        EXPECT_EQ(pool()->hasUnwrittenAnalysis(path), analysis != others);
        EXPECT_EQ(open(path), wave);
        // The samples have to be readable whichever analysis the wave ended up with.
        float sample = 0;
        EXPECT_TRUE(wave->getSoundFile()->getSamplesOfChannelForRange(&sample, 0, 0, 1));
    }
}

// Here an analysis does exist at first, but it is marked as not yet detected, so opening completes
// it. The full one that arrives in the meantime must survive the saving at the end.
TEST_F(SXSourceWavePoolTest, LeavesWhatSomebodyElseHasSavedWhileItCompletesAnAnalysis) {
    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
    analysis->write(folder, "Take.wav");
    const std::string others = folder.read("Take.wav.sxd");
    analysis->isDetected = false;
    analysis->write(folder, "Take.wav");
    const ZKRef<BusyColleague> colleague = ZKNew<BusyColleague>(folder, others);
    EXPECT_TRUE(open(pathOf(folder / "Take.wav")));
    ZKNotificationCenter::getDefaultCenter()->removeObserver(colleague);
    EXPECT_TRUE(folder.read("Take.wav.sxd") == others);
}

// Songs see by the count that the analysis which they know has gone.
TEST_F(SXSourceWavePoolTest, CountsTheSavingsOfOthersWhenItReplacesTheirAnalysis) {
    // Builds two states of one file: the former with a low count of savings, and a later one after
    // three more. A wave opened from the former then replaces the later.
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    ZKFilePath* path = pathOf(folder / "Take.wav");
    const std::string former = folder.read("Take.wav.sxd");
    for (int32_t time = 0; time < 3; ++time)
        ASSERT_TRUE(pool()->writeSXDFile(open(path)));
    const int32_t countOfOthers = open(path)->getSaveCount();
    const std::string others = folder.read("Take.wav.sxd");
    emptySharedPool();

    folder.write("Take.wav.sxd", former);
    const ZKRef<SXSourceWave> wave = open(path);
    ASSERT_LT(wave->getSaveCount(), countOfOthers);
    folder.write("Take.wav.sxd", others);
    // Two writes in quick succession can get the same time stamp. Moving it a second ahead makes
    // the file differ from the one that was read.
    std::filesystem::last_write_time(folder / "Take.wav.sxd",
                                     std::filesystem::file_time_type::clock::now() + std::chrono::seconds(1));
    SampleServices services;
    services.answers = {1}; // "Replace"
    ASSERT_TRUE(pool()->askToReplaceSXDFile(wave));
    EXPECT_EQ(services.questions.size(), 1u);
    ASSERT_TRUE(pool()->writeSXDFile(wave));
    // Counting on from the wave's own number is not enough. If it stood at 1 and the replaced file
    // at 4, the next step would give 2, which looks older than what it replaces; at least 5 is
    // needed.
    EXPECT_GT(wave->getSaveCount(), countOfOthers);
    EXPECT_EQ(open(path), wave);
}

// Two things hold a wave in the pool: a segment that uses it, and the list of kept segments. The
// test takes them away one after the other.
TEST_F(SXSourceWavePoolTest, KeepsWhatIsPlayedOrOnThePasteboard) {
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    SXSourceWave* wave = open(pathOf(folder / "Take.wav"));
    ASSERT_TRUE(wave);
    const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
    segment->_setSourceWave(wave);
    pool()->removeSourceWaveIfUnused(wave);
    EXPECT_EQ(pool()->getSourceWaves()->getCount(), 1);

    // The order matters: the kept list is set while the segment still has its wave. Let go first,
    // the wave would have left the pool before anything could keep it.
    pool()->setKeptSourceWaves(ZKList::createWithObjects(segment));
    segment->_setSourceWave(nullptr);
    EXPECT_EQ(wave->getWaveSegments()->getCount(), 0);
    EXPECT_EQ(pool()->getSourceWaves()->getCount(), 1);
    // Setting another list replaces the former one, and the wave that nothing uses any more leaves
    // at once.
    pool()->setKeptSourceWaves(ZKList::createWithObjects(nullptr));
    EXPECT_EQ(pool()->getSourceWaves()->getCount(), 0);
}

// Once its last segment lets go, the wave leaves the pool, though the ZKRef keeps the object.
// Giving it back to a segment has to register it again; otherwise the next opening would make a
// second wave for the same file.
TEST_F(SXSourceWavePoolTest, TakesASoundBackThatIsPlayedAgain) {
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    const ZKRef<SXSourceWave> wave = open(pathOf(folder / "Take.wav"));
    ASSERT_TRUE(wave);
    const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
    segment->_setSourceWave(wave);
    segment->_setSourceWave(nullptr);
    EXPECT_EQ(pool()->getSourceWaves()->getCount(), 0);
    segment->_setSourceWave(wave); // as an undo does
    EXPECT_EQ(open(pathOf(folder / "Take.wav")), wave);
    float sample = 1;
    // The sound has to be readable again as well, not just listed.
    EXPECT_TRUE(wave->getSoundFile()->getSamplesOfChannelForRange(&sample, 0, 100, 1));
    segment->_setSourceWave(nullptr);
}

// Two obstacles to storing: a directory that occupies the name of the analysis, and a name of 251
// + 4 = 255 bytes, the usual limit, to which ".sxd" cannot be added. In both cases the analysis
// has to survive in memory after its wave has left the pool.
TEST_F(SXSourceWavePoolTest, KeepsAnalysesThatCannotLieBesideTheirSounds) {
    const std::string longName = std::string(251, 'a') + ".wav"; // there is no longer one
    std::filesystem::create_directory(folder / "Take.wav.sxd");
    std::filesystem::create_directory_symlink(folder.path(), folder / "Music");
    for (const std::string& name : {std::string("Take.wav"), longName}) {
        SCOPED_TRACE(name.size());
        ZKFilePath* path = pathOf(folder / name);
        writeSilence(folder / name);
        const ZKRef<SXSourceWave> wave = open(path);
        ASSERT_TRUE(wave);
        pool()->removeSourceWaveIfUnused(wave);
        EXPECT_FALSE(pool()->getSourceWaves()->containsObject(wave));

        // The list no longer holds the wave, yet its analysis is reported as detected, and opening
        // returns the very same object with a working sound file.
        bool isDetected = false;
        EXPECT_EQ(pool()->readSXDInfo(nullptr, path, &isDetected, nullptr), 0);
        EXPECT_TRUE(isDetected);
        EXPECT_EQ(open(path), wave);
        float sample = 1;
        EXPECT_TRUE(wave->getSoundFile()->getSamplesOfChannelForRange(&sample, 0, 100, 1));

        pool()->removeSourceWaveIfUnused(wave);
        // What is remembered belongs to the file and not to the spelling of its path, so the
        // linked directory leads to it too.
        EXPECT_TRUE(pool()->hasUnwrittenAnalysis(pathOf(folder / ("Music/" + name))));
        EXPECT_EQ(open(pathOf(folder / ("Music/" + name))), wave);
        pool()->removeSourceWaveIfUnused(wave);
        // A sound of another length takes over the path. The remembered analysis does not fit it
        // and must not be handed out.
        writeSilence(folder / name, 2);
        EXPECT_NE(open(path), wave) << "it is another sound";
    }
}

// The directory in place of the ".sxd" makes every saving fail. An edit that is lost this way
// deserves a message, while a detection that can be repeated, or a pitch being drawn, does not.
TEST_F(SXSourceWavePoolTest, TellsOfEditsThatCannotBeStored) {
    struct Services : SampleServices {
        bool isNoteEditorInFront() override { return true; }
    } services;
    // Messages wait in the queue of notifications. Firing it by hand stands in for the end of an
    // edit, and the count is cleared for the next step.
    const auto takeQuestions = [&] {
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return std::exchange(services.questions, {}).size();
    };
    writeSilence(folder / "Take.wav");
    std::filesystem::create_directory(folder / "Take.wav.sxd");
    SXSourceWave* wave = open(pathOf(folder / "Take.wav"));
    ASSERT_TRUE(wave);
    EXPECT_EQ(takeQuestions(), 0U) << "it can be analysed again";
    wave->changeMaterialMode(1);
    EXPECT_TRUE(services.questions.empty()) << "an edit is completed first";
    EXPECT_EQ(takeQuestions(), 1U);
    wave->changeMaterialMode(0);
    EXPECT_EQ(takeQuestions(), 1U);
    const float period = 100;
    ZKData* pitch = ZKData::createWithBytes(&period, sizeof period);
    for (int32_t frame = 0; frame < 3; ++frame)
        wave->_setPitchDetectionValues(pitch, pitch, pitch, frame, 1);
    EXPECT_EQ(takeQuestions(), 0U) << "who draws a pitch knows it already";

    // With the name free again, the edit is stored straight away: nothing is left to write even
    // before the queue is fired.
    std::filesystem::remove(folder / "Take.wav.sxd");
    wave->changeMaterialMode(1);
    EXPECT_FALSE(wave->needsSXDWrite());
    EXPECT_EQ(takeQuestions(), 0U);
}

// The wave itself moves to the copy: its path changes, it loses the archive's identifier, and the
// archived path then yields a different wave. A file that already has the name in the target is
// left as it is, and the copy gets another name.
TEST_F(SXSourceWavePoolTest, CopiesASoundAndGoesOnWithTheCopy) {
    const ZKRef<ZKFileArchive> archive = mountArchive("Bank", "Libraries/Bank");
    SXSourceWave* wave = open(archive->getFilePathForPosixPath("/Sounds/Take.wav"_zk));
    ASSERT_TRUE(wave);
    std::filesystem::create_directory(folder / "Copies");
    folder.write("Copies/Take.wav", "another file");
    ASSERT_TRUE(wave->copySoundFileToDirectory(pathOf(folder / "Copies"), true));

    const std::string copy = textOf(wave->getSoundFilePath());
    EXPECT_NE(copy, folder / "Copies/Take.wav");
    EXPECT_EQ(folder.read("Copies/Take.wav"), "another file");
    EXPECT_TRUE(std::filesystem::exists(copy + ".sxd"));
    EXPECT_EQ(wave->getFileArchiveIdentifier(), nullptr);
    EXPECT_EQ(open(pathOf(copy)), wave);
    EXPECT_NE(open(archive->getFilePathForPosixPath("/Sounds/Take.wav"_zk)), wave);
}

// The file at the wave's path may have been exchanged or deleted since it was opened. The copy
// must hold what the wave plays, so it has to come from the open sound and not from the path.
TEST_F(SXSourceWavePoolTest, CopiesTheSoundThatIsPlayedInPlaceOfALongerOne) {
    std::filesystem::create_directory(folder / "Copies");
    for (const bool isRemoved : {false, true}) {
        ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
        const std::string former = folder.read("Take.wav");
        SXSourceWave* wave = open(pathOf(folder / "Take.wav"));
        ASSERT_TRUE(wave);
        // Removing the file first gives the new sound a file of its own, instead of new bytes in
        // the one that the wave has open.
        std::filesystem::remove(folder / "Take.wav");
        if (!isRemoved)
            writeSilence(folder / "Take.wav", 3);
        ASSERT_TRUE(wave->copySoundFileToDirectory(pathOf(folder / "Copies"), true));
        // The first round leaves "Take.wav" in the target, so the second has to number its copy.
        EXPECT_EQ(folder.read("Copies/" + std::string(isRemoved ? "Take.1.wav" : "Take.wav")), former);
        EXPECT_EQ(wave->getSoundFile()->getDuration(), 1);
    }
}

TEST_F(SXSourceWavePoolTest, CopiesTheSoundThatIsPlayedInPlaceOfAnotherOneOfTheSameLength) {
    std::filesystem::create_directory(folder / "Copies");
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    const std::string former = folder.read("Take.wav");
    SXSourceWave* wave = open(pathOf(folder / "Take.wav"));
    ASSERT_TRUE(wave);
    std::filesystem::remove(folder / "Take.wav");
    // Just the last 1000 bytes differ and the size is the same, so a comparison of lengths would
    // take this file for the one that is open.
    folder.write("Take.wav", former.substr(0, former.size() - 1000) + std::string(1000, 'x'));
    ASSERT_TRUE(wave->copySoundFileToDirectory(pathOf(folder / "Copies"), true));
    EXPECT_EQ(folder.read("Copies/Take.wav"), former);
}

TEST_F(SXSourceWavePoolTest, CopiesASoundWhoseEndWasCutOff) {
    std::filesystem::create_directory(folder / "Copies");
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    SXSourceWave* wave = open(pathOf(folder / "Take.wav"));
    ASSERT_TRUE(wave);
    // Cut in place, so the open file has shrunk as well. Its missing end is no reason to refuse:
    // what is left is copied as it is.
    std::filesystem::resize_file(folder / "Take.wav", 50'000);
    ASSERT_TRUE(wave->copySoundFileToDirectory(pathOf(folder / "Copies"), true));
    EXPECT_EQ(folder.read("Copies/Take.wav"), folder.read("Take.wav"));
}

// The notes belong to the analysis that is open, and not to the one that somebody else has saved since.
TEST_F(SXSourceWavePoolTest, CopiesASoundWithItsOwnAnalysis) {
    std::filesystem::create_directory(folder / "Copies");
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    const ZKRef<SXSourceWave> wave = open(pathOf(folder / "Take.wav"));
    const ZKRef<SampleAnalysis> others = ZKNew<SampleAnalysis>();
    others->notes = {{0, 1}};
    folder.write("Take.wav.sxd", others->getBytes());
    folder.write("Copies/Take.wav.sxd", others->getBytes()); // of a sound that is gone
    ASSERT_TRUE(wave->copySoundFileToDirectory(pathOf(folder / "Copies"), true));
    // The notes are now read from the files in the target. Two of them prove that the wave's own
    // analysis was written there, over the leftover with its single note.
    emptySharedPool();
    EXPECT_EQ(open(pathOf(folder / "Copies/Take.wav"))->getNotes()->getCount(), 2);
}

TEST_F(SXSourceWavePoolTest, NamesACopySoThatAnyDiskTakesIt) {
    std::filesystem::create_directory(folder / "Stick");
    // Question marks are not allowed in names on some file systems and are left out. Where nothing
    // remains before the ending, a general name takes their place.
    const std::map<std::string, std::string> copies = {{"Who?.wav", "Who.wav"}, {"???.wav", "Soundfile.wav"}};
    for (const auto& [name, copy] : copies) {
        ZKNew<SampleAnalysis>()->write(folder, name);
        SXSourceWave* wave = open(pathOf(folder / name));
        ASSERT_TRUE(wave && wave->copySoundFileToDirectory(pathOf(folder / "Stick"), true));
        EXPECT_EQ(textOf(wave->getSoundFilePath()), folder / ("Stick/" + copy));
        EXPECT_TRUE(std::filesystem::exists(folder / ("Stick/" + copy + ".sxd")));
    }
}

TEST_F(SXSourceWavePoolTest, CopiesBothFilesOfAStereoSoundWithALongName) {
    // With its ending each name has 225 + 6 = 231 bytes. That leaves 24 up to the usual limit of
    // 255 for whatever is added to a name.
    const std::string name(225, 'a');
    for (const char* end : {"-L.wav", "-R.wav"})
        writeSilence(folder / (name + end));
    std::filesystem::create_directory(folder / "Copies");
    SXSourceWave* wave = open(pathOf(folder / (name + "-L.wav")));
    ASSERT_TRUE(wave && wave->copySoundFileToDirectory(pathOf(folder / "Copies"), true));
    EXPECT_TRUE(wave->isStereo());
}

// Both sides need the same number. "Take.L.wav" would be free in the target, but "Take.R.wav" is
// not, so the pair becomes "Take.1.L.wav" and its counterpart, with the number before the side so
// that they still match.
TEST_F(SXSourceWavePoolTest, CopiesBothFilesOfAStereoSound) {
    for (const char* name : {"Take.L.wav", "Take.R.wav"})
        writeSilence(folder / name);
    std::filesystem::create_directory(folder / "Copies");
    folder.write("Copies/Take.R.wav", "another file");
    SXSourceWave* wave = open(pathOf(folder / "Take.L.wav"));
    ASSERT_TRUE(wave && wave->isStereo());
    ASSERT_TRUE(wave->copySoundFileToDirectory(pathOf(folder / "Copies"), false));
    EXPECT_EQ(textOf(wave->getSoundFilePath()), folder / "Copies/Take.1.L.wav");
    EXPECT_TRUE(wave->isStereo());
    EXPECT_EQ(folder.read("Copies/Take.R.wav"), "another file");
}

// Stems from several folders are gathered in one.
TEST_F(SXSourceWavePoolTest, CopiesMonoSoundsThatAreNamedLikeTheSidesOfAStereoSound) {
    std::filesystem::create_directory(folder / "Copies");
    // Even counts make left names and odd ones right names, each alone in its folder and therefore
    // mono. Gathered in one folder, a left and a right with equal stems would be taken for one
    // stereo sound, which the channel counts at the end rule out.
    for (int32_t count = 0; count < 6; ++count) {
        const std::string name = count % 2 == 0 ? "Acoustic Guitar Verse-L.wav" : "Acoustic Guitar Verse-R.wav";
        const std::string former = "Stems " + std::to_string(count);
        std::filesystem::create_directory(folder / former);
        writeSilence(folder / (former + "/" + name));
        SXSourceWave* wave = open(pathOf(folder / (former + "/" + name)));
        ASSERT_TRUE(wave && wave->copySoundFileToDirectory(pathOf(folder / "Copies"), false));
    }
    for (SXSourceWave* wave : ZKEach<SXSourceWave>(pool()->getSourceWaves()))
        EXPECT_EQ(SXSourceWave::openSoundFileAtPath(wave->getSoundFilePath())->getChannelCount(), 1);
}

TEST_F(SXSourceWavePoolTest, TellsHowFarASoundIsAnalysed) {
    writeSilence(folder / "Take.wav");
    // The flags start with the opposite of what is expected, so a call that leaves them untouched
    // is noticed.
    bool isDetected = true;
    bool needsChecking = false;
    EXPECT_EQ(pool()->readSXDInfo(nullptr, pathOf(folder / "Take.wav"), &isDetected, &needsChecking), 0);
    EXPECT_FALSE(isDetected);
    EXPECT_TRUE(needsChecking);
    // The result tells whether there is a sound at all: 0 if so, 1 if not.
    EXPECT_EQ(pool()->readSXDInfo(nullptr, pathOf(folder / "None.wav"), &isDetected, nullptr), 1);
    // An early file has no such entry: the analysis itself tells, and is closed again.
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    EXPECT_EQ(pool()->readSXDInfo(nullptr, pathOf(folder / "Take.wav"), &isDetected, nullptr), 0);
    EXPECT_TRUE(isDetected);
    EXPECT_EQ(pool()->getSourceWaves()->getCount(), 0);
    EXPECT_EQ(textOf(pool()->findSoundFileForSXDFile(pathOf(folder / "Take.wav.sxd"))), folder / "Take.wav");
}

// As in a list of files, which shows their tempo.
TEST_F(SXSourceWavePoolTest, DetectsNothingToTellAboutAnAnalysisThatMayNotBeRead) {
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    // The analysis becomes private to its owner while the folder stays open to others. All files
    // are made before the guest takes over.
    std::filesystem::permissions(folder / "Take.wav.sxd", std::filesystem::perms(0600));
    std::filesystem::permissions(folder.path(), std::filesystem::perms(0755));
    Guest guest;
    if (!guest.isHere())
        GTEST_SKIP() << "only the administrator can work as somebody else";
    bool isDetected = true;
    // The sound is there, hence 0, but an analysis that may not be read counts as none, and no
    // detection is started to fill the gap.
    EXPECT_EQ(pool()->readSXDInfo(nullptr, pathOf(folder / "Take.wav"), &isDetected, nullptr), 0);
    EXPECT_FALSE(isDetected);
}

TEST_F(SXSourceWavePoolTest, PutsSoundsOnAPasteboard) {
    const ZKRef<ZKFileArchive> archive = mountArchive("Bank", "Libraries/Bank");
    SXPasteboard* pasteboard = SXModelServices::get()->getPasteboard();
    // The cast gives both elements the same type, without which the braced list could not be
    // deduced.
    for (ZKFilePath* path : {pathOf(folder / "Take.wav"),
                             static_cast<ZKFilePath*>(archive->getFilePathForPosixPath("/Sounds/Take.wav"_zk))}) {
        pool()->writeSoundFileToPasteboard(pasteboard, path);
        EXPECT_TRUE(path->isEqual(pool()->readSoundFileFromPasteboard(pasteboard)));
    }
}

} // namespace
