#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "SampleAnalysis.h"
#include "SampleServices.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

using namespace std::string_literals;

namespace {

/// Has nothing but the reference that a wave segment stores, and reads it as one does.
class SampleReference : public ZKObject {
    ZK_OBJECT(SampleReference, ZKObject)
public:
    // Unarchiving creates an object of its own that a test cannot reach, so the result is left in
    // a static member.
    static inline SXSourceWaveReference found;
    // Chooses the layout that is written. It is static and outlasts a test, which is why TearDown
    // sets it back.
    static inline int32_t version = 13;

    std::string path;
    const char* identifier = nullptr;
    ZKRef<SampleAnalysis> archivedWave; ///< as early versions may have one

    // Four layouts: below 5 a path object, a flag and perhaps the analysis itself; from 5 a length
    // with raw characters; from 10 a string object; from 11 also the archive's identifier, null
    // for a plain file. They have to match what the pool decodes for each version.
    void encodeWithCoder(ZKCoder* coder) override {
        // The version goes under the name of the segment class, since the pool's decoding is meant
        // for references inside segments.
        coder->setVersionForClassname("SXWaveSegment"_zk, version);
        if (version < 5) {
            coder->encodeObject(pathOf(path));
            // True means that no analysis follows.
            coder->encodeBool(!archivedWave);
            if (archivedWave)
                coder->encodeObject(archivedWave);
            return;
        }
        if (version >= 10) {
            coder->encodeObject(ZKString::createWithUTF8String(path)->getImmutableString());
            if (version >= 11)
                coder->encodeObject(identifier ? ZKString::createWithUTF8String(identifier)->getImmutableString()
                                               : nullptr);
        } else {
            // The length counts bytes, not characters: "/a.wav" is stored as 6 in version 5 and as
            // 12 from version 7, where each character takes two bytes. Every byte of the path is
            // widened by itself, which fits plain ASCII paths.
            const std::u16string characters(path.begin(), path.end());
            const bool isUnicode = version >= 7;
            const auto length = static_cast<int32_t>(path.size() * (isUnicode ? 2 : 1));
            coder->encodeInt(length);
            coder->encodeBytes(isUnicode ? static_cast<const void*>(characters.data()) : path.data(), length);
        }
    }
    void initWithCoder(ZKCoder* coder) override { found = pool()->decodeSourceWaveReference(coder); }
    // References with an old path are settled in a second step, once decoding is done. The wave
    // found so far is passed along, and the one that comes back replaces it.
    void finishDecodingWithCoder(ZKCoder* coder) override {
        if (found.oldPath)
            found.sourceWave = pool()->findSourceWaveOfOldReference(coder, found.oldPath, found.sourceWave);
    }
};
ZK_DESCRIBE(SampleReference);

class SXSourceWaveReferenceTest : public testing::Test {
protected:
    // Unlike the tests of the pool itself, these let it ask, because most of them are about
    // questions or their absence.
    void SetUp() override {
        emptySharedPool();
        pool()->setInteractive(true);
    }
    // Document paths, dropped sounds and the current read path belong to the pool or to the class
    // and not to the fixture. Left as they are, they would steer the search in the next test.
    void TearDown() override {
        emptySharedPool();
        pool()->setDocumentPaths(nullptr, nullptr);
        pool()->forgetDroppedSoundFiles();
        SXSourceWave::setCurrentReadPath(nullptr);
        SampleReference::version = 13;
    }

    void makeSound(const std::string& path) {
        std::filesystem::create_directories(std::filesystem::path(folder / path).parent_path());
        ZKNew<SampleAnalysis>()->write(folder, path);
    }

    /// Where the wave's sound lies, or what became of the reference.
    std::string read(const std::string& path, const char* identifier = nullptr) {
        const ZKRef<SampleReference> reference = ZKNew<SampleReference>();
        reference->path = path;
        reference->identifier = identifier;
        reference->archivedWave = archivedWave;
        const ZKRef<ZKArchiver> archiver = ZKNew<ZKArchiver>();
        // Kept in the fixture so that a test can look into the user info of the latest reading.
        // Each reading starts with a new one.
        unarchiver = ZKNew<ZKUnarchiver>();
        SampleReference::found = {};
        // The object itself is decoded before its texts only where it is the root.
        ZKList* root = ZKList::createWithObjects(reference);
        if (!unarchiver->getRootObjectForData(archiver->getDataForRootObject(root)))
            return textOf(unarchiver->getFailureReason());
        // Checked before the wave is used, as a dropped reference need not have one.
        if (SampleReference::found.isDropped)
            return "dropped";
        const std::string found = textOf(SampleReference::found.sourceWave->getSoundFilePath());
        return found.starts_with(folder.path()) ? found.substr(folder.path().size()) : found;
    }

    ZKPoolScope _pool;
    TestFolder folder;
    SampleServices services;
    ZKRef<ZKUnarchiver> unarchiver;
    // Given to every reference that is read, but written just in versions below 5.
    ZKRef<SampleAnalysis> archivedWave;
};

TEST_F(SXSourceWaveReferenceTest, IsReadInEveryVersion) {
    makeSound("Take.wav");
    for (int32_t version = 0; version <= 13; ++version) {
        SampleReference::version = version;
        EXPECT_EQ(read(folder / "Take.wav"), "/Take.wav") << version;
        // From version 5 an empty path is reported as damage to the document.
        if (version >= 5) {
            EXPECT_EQ(read(""), "Damaged file: Cannot read path of soundfile.") << version;
        }
    }
}

TEST_F(SXSourceWaveReferenceTest, GivesWayToAWaveThatIsOpen) {
    // Early documents hold the analysis itself. It looks for its sound beside the document.
    makeSound("Take.wav");
    SampleReference::version = 4;
    archivedWave = ZKNew<SampleAnalysis>();
    // The version marks this analysis: finding it in the wave shows that the one from the document
    // was used.
    archivedWave->version = 7;
    archivedWave->soundFilePath = "/Gone/Take.wav";
    SXSourceWave::setCurrentReadPath(pathOf(folder / "Song"));
    EXPECT_EQ(read("/Gone/Take.wav"), "/Take.wav");
    const ZKRef<SXSourceWave> first = SampleReference::found.sourceWave;
    EXPECT_EQ(first->getAnalysisVersion(), 7);
    // Decoding brings the same analysis a second time. The open wave has to take its place, or two
    // waves would stand for one sound.
    EXPECT_EQ(read("/Gone/Take.wav"), "/Take.wav");
    EXPECT_EQ(SampleReference::found.sourceWave, first);
    EXPECT_EQ(pool()->getSourceWaves()->getCount(), 1);
}

TEST_F(SXSourceWaveReferenceTest, FollowsADocumentThatHasMoved) {
    makeSound("New/Song Audio/Vox.wav");
    // The document went from "/Old/Disk" to "New", and its sounds went along: the part of the path
    // after the old folder is looked up below the new one.
    pool()->setDocumentPaths("/Old/Disk/Song"_zk, ZKString::createWithUTF8String(folder / "New/Song"));
    EXPECT_EQ(read("/Old/Disk/Song Audio/Vox.wav"), "/New/Song Audio/Vox.wav");
    EXPECT_TRUE(services.questions.empty());
}

// It has the folder that is named after it for itself. Those of other documents are theirs, whatever lies there.
TEST_F(SXSourceWaveReferenceTest, FollowsOnlyTheDocumentsOwnSoundsToItsNewName) {
    // "Song" was saved as "Encore" in the same folder. Its "Vox.wav" exists under both names and
    // the new one wins. "Bass.wav" was not taken along, so the old file is used. "Idea Audio"
    // belongs to another document, and its path is left alone.
    for (const char* path : {"Song Audio/Vox.wav", "Song Audio/Bass.wav", "Idea Audio/Vox.wav", "Encore Audio/Vox.wav"})
        makeSound(path);
    std::filesystem::create_directory_symlink(folder.path(), folder / "Link");
    const auto pathIn = [&](const std::string& name) { return ZKString::createWithUTF8String(folder / name); };
    // Through the link, the document's old path is spelled differently from the path in the
    // reference. Both name the same folder and must be seen to do so.
    for (const std::string place : {"", "Link/"}) { // by which the document was opened when it was saved
        pool()->setDocumentPaths(pathIn(place + "Song"), pathIn("Encore"));
        EXPECT_EQ(read(folder / "Song Audio/Vox.wav"), "/Encore Audio/Vox.wav") << place;
        EXPECT_EQ(read(folder / "Song Audio/Bass.wav"), "/Song Audio/Bass.wav") << place;
        EXPECT_EQ(read(folder / "Idea Audio/Vox.wav"), "/Idea Audio/Vox.wav") << place;
    }
}

TEST_F(SXSourceWaveReferenceTest, SearchesAroundTheDocument) {
    makeSound("Song Audio/Vox.wav");
    makeSound("Bass.wav");
    makeSound("Takes/Drums/Snare.wav");
    // Three places are tried for a path that no longer exists: the folder named after the
    // document, the one beside it, and the end of the old path below it.
    // "/Old/Takes/Drums/Snare.wav" is found by its last three parts.
    SXSourceWave::setCurrentReadPath(pathOf(folder / "Song"));
    EXPECT_EQ(read("/Old/Vox.wav"), "/Song Audio/Vox.wav");
    EXPECT_EQ(read("/Old/Bass.wav"), "/Bass.wav");
    EXPECT_EQ(read("/Old/Takes/Drums/Snare.wav"), "/Takes/Drums/Snare.wav");
    // One and not three, because each reading has an unarchiver of its own.
    EXPECT_EQ(unarchiver->getUserInfo()->getObjectForKey<ZKList>("FoundSoundFiles"_zk)->getCount(), 1);
    EXPECT_TRUE(services.questions.empty());
}

// One choice teaches more than one file. From "/Gone/Place/Vox.wav" and the chosen path the pool
// learns that "/Gone" now is "New", which also leads to "Bass.wav". Three readings cost a single
// question.
TEST_F(SXSourceWaveReferenceTest, LearnsFromTheFileThatTheUserChooses) {
    makeSound("New/Place/Vox.wav");
    makeSound("New/Place/Bass.wav");
    services.chosenFile = folder / "New/Place/Vox.wav";
    EXPECT_EQ(read("/Gone/Place/Vox.wav"), "/New/Place/Vox.wav");
    EXPECT_EQ(read("/Gone/Place/Vox.wav"), "/New/Place/Vox.wav");
    EXPECT_EQ(read("/Gone/Place/Bass.wav"), "/New/Place/Bass.wav");
    EXPECT_EQ(services.questions, std::vector<std::string>{"Cannot locate sound file Vox.wav."});
}

// A Mac writes accents apart from their letters, also in the names of folders.
TEST_F(SXSourceWaveReferenceTest, FindsSoundsWhoseNamesWereWrittenByAnotherSystem) {
    // The same word in two encodings: accented letters as one code point each, or a plain letter
    // followed by a combining accent. The bytes differ, so comparing names bytewise finds nothing.
    const std::string summer = "\u00C9t\u00E9";
    const std::string summerOfMac = "E\u0301te\u0301";
    const std::string sound = "/" + summer + "/" + summer + ".wav";
    const std::string soundOfMac = "/" + summerOfMac + "/" + summerOfMac + ".wav";
    for (const char* place : {"Moved", "Chosen"})
        makeSound(place + soundOfMac);
    makeSound("Song Audio/" + summerOfMac + ".wav");

    // Each way of finding a sound is tried with the composed spelling while the disk has the
    // other: a moved document, the path itself, the document's audio folder, and the folder beside
    // it. Settings are cleared between the steps so that none profits from an earlier one.
    pool()->setDocumentPaths("/Old/Song"_zk, ZKString::createWithUTF8String(folder / "Moved/Song"));
    EXPECT_EQ(read("/Old" + sound), "/Moved" + soundOfMac);
    pool()->setDocumentPaths(nullptr, nullptr);

    EXPECT_EQ(read(folder / "Moved" + sound), "/Moved" + soundOfMac);
    SXSourceWave::setCurrentReadPath(pathOf(folder / "Song"));
    EXPECT_EQ(read("/Gone" + sound), "/Song Audio/" + summerOfMac + ".wav");
    SXSourceWave::setCurrentReadPath(pathOf(folder / "Moved/Song"));
    EXPECT_EQ(read("/Away" + sound), "/Moved" + soundOfMac);
    SXSourceWave::setCurrentReadPath(nullptr);
    EXPECT_TRUE(services.questions.empty());

    // The folder learned from the user's choice has to match in either spelling too, so the second
    // reading needs no question.
    makeSound("Chosen/" + summerOfMac + "/Vox.wav");
    services.chosenFile = folder / "Chosen" + soundOfMac;
    EXPECT_EQ(read("/Lost" + sound), "/Chosen" + soundOfMac);
    EXPECT_EQ(read("/Lost/" + summer + "/Vox.wav"), "/Chosen/" + summerOfMac + "/Vox.wav");
    EXPECT_EQ(services.questions.size(), 1u);
}

TEST_F(SXSourceWaveReferenceTest, TellsSoundsApartWhoseNamesOnlyLookAlike) {
    // Both spellings lie in one folder. The exact name has to be preferred, and a differently
    // encoded one is accepted just where the exact one is missing.
    const std::string names[] = {"\u00C9.wav", "E\u0301.wav"};
    for (const std::string& name : names)
        makeSound("Song Audio/" + name);
    SXSourceWave::setCurrentReadPath(pathOf(folder / "Song"));
    for (const std::string& name : names)
        EXPECT_EQ(read("/Gone/" + name), "/Song Audio/" + name);
}

TEST_F(SXSourceWaveReferenceTest, SaysWhatTheUserIsDoing) {
    for (const char* identifier : {static_cast<const char*>(nullptr), "Archive"}) {
        // The button that cancels depends on the question: 1 for a missing file, 0 for one about
        // an archive. Two answers are needed, one for each reading.
        const int32_t cancel = identifier ? 0 : 1;
        services.answers = {cancel, cancel};
        read("/Lost/Bass.wav", identifier);
        EXPECT_EQ(services.lastTitle, "Insert Notes");
        // Inside this call the pool takes the reading for the opening of a document, and the title
        // changes accordingly. The exception is caught because a reading can be broken off while
        // its question is still open.
        pool()->getReadingQuestions().read([&] {
            try {
                read("/Lost/Vox.wav", identifier);
            } catch (ZKException*) { // until it has an answer
            }
        });
        EXPECT_EQ(services.lastTitle, "Open Arrangement");
    }
}

TEST_F(SXSourceWaveReferenceTest, LearnsWholeNamesOfFolders) {
    makeSound("Home/Place/Vox.wav");
    makeSound("Home/Place/Bass.wav");
    // A trap: replacing "/Gone" by "Home" as mere text would turn "/Gones/Place/Bass.wav" into
    // "Homes/Place/Bass.wav", which exists. Whole folder names have to match, so the user is asked
    // instead.
    makeSound("Homes/Place/Bass.wav");
    services.chosenFile = folder / "Home/Place/Vox.wav";
    EXPECT_EQ(read("/Gone/Place/Vox.wav"), "/Home/Place/Vox.wav");
    EXPECT_EQ(read("/Gone/Place/Bass.wav"), "/Home/Place/Bass.wav");
    services.answers = {2};
    EXPECT_EQ(read("/Gones/Place/Bass.wav"), "dropped") << "another folder";
    EXPECT_EQ(services.questions.size(), 2);
}

TEST_F(SXSourceWaveReferenceTest, AsksOnceForWhatIsDropped) {
    // Answer 2 drops the notes, and this is remembered for the sound: the second reading is
    // silent. Answer 1 cancels, which fails the reading and is noted in the user info.
    services.answers = {2, 1};
    EXPECT_EQ(read("/Lost/Vox.wav"), "dropped");
    EXPECT_EQ(read("/Lost/Vox.wav"), "dropped");
    EXPECT_EQ(read("/Lost/Bass.wav"), "Missing soundfile /Lost/Bass.wav");
    EXPECT_EQ(services.questions.size(), 2u);
    EXPECT_TRUE(unarchiver->getUserInfo()->getObjectForKey<ZKNumber>("SXUserCanceledKey"_zk)->getBoolValue());
    // Without questions nothing is dropped, not even a sound for which the user agreed to it
    // before. The reading fails instead.
    pool()->setInteractive(false);
    EXPECT_EQ(read("/Lost/Vox.wav"), "Missing soundfile /Lost/Vox.wav");
    EXPECT_EQ(services.questions.size(), 2u);
}

TEST_F(SXSourceWaveReferenceTest, FindsSoundsInArchives) {
    makeSound("Take.wav");
    const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openForWriting(pathOf(folder / "Drums"));
    archive->createFileData("/Take.wav"_zk, dataOf(folder.read("Take.wav")));
    archive->createFileData("/Take.wav.sxd"_zk, dataOf(folder.read("Take.wav.sxd")));
    const std::string nameOfMac = "/E\u0301/E\u0301.wav";
    archive->createFileData(ZKString::createWithUTF8String(nameOfMac), dataOf(folder.read("Take.wav")));
    archive->createFileData(ZKString::createWithUTF8String(nameOfMac + ".sxd"), dataOf(folder.read("Take.wav.sxd")));
    pool()->resetArchiveEntry(archive, "Libraries/Drums"_zk);
    // The identifier is not registered, but its last name "Drums" is, and that leads to the
    // archive.
    EXPECT_EQ(read("/Take.wav", "Old Libraries/Drums"), "/Take.wav");
    EXPECT_EQ(textOf(SampleReference::found.sourceWave->getFileArchiveIdentifier()), "Libraries/Drums");
    EXPECT_EQ(read("/\u00C9/\u00C9.wav", "Libraries/Drums"), nameOfMac) << "it was made anew from a Mac's folder";

    // These are asked whether or not the pool may ask.
    pool()->setInteractive(false);
    // Answer 0 cancels and 1 drops. The drop applies to the whole missing archive: "/Other.wav"
    // from "Libraries/Pianos" goes without a fourth question.
    services.answers = {0, 0, 1};
    EXPECT_EQ(read("/Other.wav", "Libraries/Drums"), "File archive Libraries/Drums does not provide /Other.wav.");
    EXPECT_EQ(read("/Take.wav", "Libraries/Pianos"), "File archive Libraries/Pianos not registered.");
    EXPECT_TRUE(unarchiver->getUserInfo()->containsKey("SXUserCanceledKey"_zk)) << "he is not told once more";
    EXPECT_EQ(read("/Take.wav", "Libraries/Pianos"), "dropped");
    EXPECT_EQ(read("/Other.wav", "Libraries/Pianos"), "dropped");
    EXPECT_EQ(services.questions.size(), 3u);
}

TEST_F(SXSourceWaveReferenceTest, OffersToDropNotesOfWhatIsDamagedInAnArchive) {
    makeSound("Take.wav");
    const ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openForWriting(pathOf(folder / "Drums"));
    // Leaves three kinds of sounds in the archive: "Take" is whole, "Vox" gets a good analysis but
    // a damaged sound, and "Bass" the reverse.
    for (const char* name : {"Take.wav", "Take.wav.sxd", "Vox.wav.sxd", "Bass.wav"}) {
        const std::string content = std::string(name).ends_with("sxd") ? "Take.wav.sxd" : "Take.wav";
        archive->createFileData(ZKString::createWithFormat("/%s", name), dataOf(folder.read(content)));
    }
    archive->createFileData("/Vox.wav"_zk, dataOf("damaged"));
    archive->createFileData("/Bass.wav.sxd"_zk, dataOf("damaged"));
    pool()->resetArchiveEntry(archive, "Drums"_zk);

    const std::string problem = "Sound file Vox.wav cannot be read: it holds no sound that can be read.";
    services.answers = {0, 0, 1};
    EXPECT_EQ(read("/Vox.wav", "Drums"), problem);
    EXPECT_EQ(read("/Bass.wav", "Drums"), "The Detection File (.sxd) for Sound File Bass.wav is not valid.");
    EXPECT_EQ(read("/Vox.wav", "Drums"), "dropped");
    EXPECT_EQ(read("/Take.wav", "Drums"), "/Take.wav") << "the others are played";
    // While a document is merely looked into, the earlier decision to drop does not apply. The
    // problem is reported as it is, without another question.
    pool()->lookIntoDocument([&] { EXPECT_EQ(read("/Vox.wav", "Drums"), problem); });
    EXPECT_EQ(services.questions.size(), 3u);
}

// Here nobody is kept from reading a file: one that is a link to nowhere stands for it, and one to memory that isn't
// there for a disk that fails. The others are what remains of a copy that was stopped, and what another program has
// written over the sound.
TEST_F(SXSourceWaveReferenceTest, OffersForAnUnreadableSoundWhatItDoesForAMissingOne) {
    makeSound("Other.wav");
    const std::string sound = folder / "Vox.wav";
    // The suffix makes a string of the full length. As a plain literal it would end at its first
    // zero byte.
    const std::string extensible = "RIFF\x24\0\0\0WAVEfmt \x10\0\0\0\xFE\xFF\1\0\x44\xAC\0\0\xCC\4\2\0\3\0\x18\0"
                                   "data\0\0\0\0"s;
    const std::pair<std::string, std::function<void()>> problems[] = {
        {"No such file or directory", [&] { std::filesystem::create_symlink("/Locked/Vox.wav", sound); }},
        {"Input/output error", [&] { std::filesystem::create_symlink("/proc/self/mem", sound); }},
        {"it holds no sound that can be read", [&] { folder.write("Vox.wav", ""); }},
        {"most programs write 24 bits in a form of WAVE that is not read; \"sox in.wav -t wavpcm out.wav\" makes one "
         "that is",
         [&] { folder.write("Vox.wav", extensible); }}};
    for (const auto& [problem, spoil] : problems) {
        makeSound("Vox.wav");
        // Just the sound is taken away. Its analysis stays beside it, so the problem reported has
        // to be that of the sound.
        std::filesystem::remove(sound);
        spoil();
        services.questions.clear();
        const std::string question = "Sound file Vox.wav cannot be read: " + problem + ".";
        // The three answers in turn: 1 cancels, 0 lets the user choose a file, 2 drops the notes.
        // Each reading must ask the same question.
        services.answers = {1, 0, 2};
        EXPECT_EQ(read(sound), "Missing soundfile " + sound);
        services.chosenFile = folder / "Other.wav";
        EXPECT_EQ(read(sound), "/Other.wav");
        // The chosen file would otherwise be used again without a question, and the third answer
        // would never be called for.
        pool()->forgetMissingSounds();
        EXPECT_EQ(read(sound), "dropped");
        EXPECT_EQ(services.questions, (std::vector{question, question, question}));
        pool()->forgetMissingSounds();
        // A link left here would send the next sound that is written to its target.
        std::filesystem::remove(sound);
    }
}

TEST_F(SXSourceWaveReferenceTest, BlamesNoAnalysisWhenTooManyFilesAreOpen) {
    makeSound("Vox.wav");
    rlimit usual;
    getrlimit(RLIMIT_NOFILE, &usual);
    // Just the soft limit is lowered. The hard one stays, so the usual value can be set again at
    // the end.
    const rlimit few{100, usual.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    // With no descriptor left not even the sound opens; with one left, the first file opens and
    // the next fails. In both cases the shortage is to be named, and not a damaged analysis.
    for (const size_t freeCount : {0, 1}) {
        std::vector<platform::File> others;
        while (platform::File file = platform::File::open("/dev/null"))
            others.push_back(std::move(file));
        // Shrinking the list closes as many files as are to be free. The rest are closed at the
        // end of the round.
        others.resize(others.size() - freeCount);
        services.answers = {1};
        EXPECT_EQ(read(folder / "Vox.wav"), "Missing soundfile " + folder / "Vox.wav");
        EXPECT_EQ(std::exchange(services.questions, {}),
                  std::vector<std::string>{"Sound file Vox.wav cannot be read: Too many open files."});
    }
    setrlimit(RLIMIT_NOFILE, &usual);
    // With descriptors available again the same sound opens without complaint: the failure was not
    // taken for a lasting one.
    EXPECT_EQ(read(folder / "Vox.wav"), "/Vox.wav");
}

TEST_F(SXSourceWaveReferenceTest, TakesMovedSoundsForNotesFromThePasteboardOnly) {
    makeSound("Take.wav");
    std::filesystem::create_directory(folder / "Song Audio");
    EXPECT_EQ(read(folder / "Take.wav"), "/Take.wav");
    const ZKRef<SXSourceWave> wave = SampleReference::found.sourceWave;
    const ZKRef<SXWaveSegment> segment = ZKNew<SXWaveSegment>();
    segment->_setSourceWave(wave);
    // The kept segment stands for notes on the pasteboard. Its wave then moves on to the copy in
    // "Song Audio", while the stored reference still names the old path.
    pool()->setKeptSourceWaves(ZKList::createWithObjects(segment)); // it is copied
    ASSERT_TRUE(wave->copySoundFileToDirectory(pathOf(folder / "Song Audio"), true));
    // Reads the old path as a paste does. Inside this call the pool prefers the wave that has
    // moved.
    const auto paste = [&] {
        std::string found;
        pool()->readKeptReferences([&] { found = read(folder / "Take.wav"); });
        return found;
    };
    EXPECT_EQ(paste(), "/Song Audio/Take.wav");
    EXPECT_EQ(read(folder / "Take.wav"), "/Take.wav") << "a song goes on with the file that it names";
    // Once more, because the old file now has an open wave of its own, which must not get in the
    // way of a paste.
    EXPECT_EQ(paste(), "/Song Audio/Take.wav");
    segment->_setSourceWave(nullptr);
    pool()->setKeptSourceWaves(nullptr);
}

} // namespace
