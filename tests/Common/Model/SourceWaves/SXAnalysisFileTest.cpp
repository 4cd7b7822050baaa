/*
 * Checks how the analysis file beside a sound is read, written and refused. SampleAnalysis makes a
 * file with chosen contents, OpenWave opens the sound through the shared pool, and writeSXDFile
 * saves it in the current form. Entries then takes the written file apart, so that names and
 * bodies can be compared. The pool keeps open waves, so a wave has to leave it before the same
 * sound can be read anew from its file. OpenWave sees to that at the end of its scope.
 */
#include "Common/Model/CommonModel.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "SampleAnalysis.h"
#include "SampleServices.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <map>
#include <numeric>

// The analysis file beside a sound file, and the archive in it.

namespace {

/// The entries of an analysis file, and their names in order.
struct Entries {
    std::string names;
    std::map<std::string, std::string> bodies;

    explicit Entries(const std::string& file) {
        EXPECT_EQ(file.substr(0, 4), "ZKOA");
        // After the four letters at the start, each entry has a four-letter name, a length of four
        // bytes and the body. The loop stops when fewer than the eight bytes of name and length
        // are left.
        for (size_t place = 4; place + 8 <= file.size();) {
            uint32_t length = 0;
            std::memcpy(&length, file.data() + place + 4, sizeof length);
            // The length is stored with its highest byte first, so it is swapped for a
            // little-endian machine.
            length = __builtin_bswap32(length);
            const std::string name = file.substr(place, 4);
            // Each name is followed by a space, the last one too, so the expected texts end in a
            // space.
            names += name + " ";
            bodies[name] = file.substr(place + 8, length);
            place += 8 + length;
        }
    }
};

/// The wave is out of the pool when the test ends.
class OpenWave {
public:
    explicit OpenWave(const std::string& path) : _wave(openSampleWave(path)) {}
    // A refused sound leaves a null wave, and then there is nothing to take out.
    ~OpenWave() {
        if (_wave)
            pool()->removeSourceWave(_wave);
    }
    SXSourceWave* operator->() const { return _wave; }
    operator SXSourceWave*() const { return _wave; }

private:
    ZKRef<SXSourceWave> _wave;
};

class SXAnalysisFile : public testing::Test {
protected:
    void SetUp() override {
        // The pool is shared by all tests of the program, so waves left by others would be counted
        // here.
        emptySharedPool();
        pool()->setInteractive(false);
    }

    ZKPoolScope _pool;
    TestFolder folder;
};

// Loops come from strangers, and so do the links beside them.
TEST_F(SXAnalysisFile, TakesThePlaceOfALinkAndIsAsPrivateAsItsSound) {
    ZKNew<SampleAnalysis>()->write(folder, "loop.wav");
    std::filesystem::rename(folder / "loop.wav.sxd", folder / "precious");
    // The target is relative and is looked up in the folder of the link.
    std::filesystem::create_symlink("precious", folder / "loop.wav.sxd");
    const std::string precious = folder.read("precious");
    const OpenWave wave(folder / "loop.wav");
    ASSERT_TRUE(wave);
    // The permissions change after opening and before writing, so the new file must take them from
    // the sound as it is then.
    std::filesystem::permissions(folder / "loop.wav", std::filesystem::perms(0600));
    ASSERT_TRUE(pool()->writeSXDFile(wave));
    // Had the writing followed the link, this file would have been overwritten.
    EXPECT_EQ(folder.read("precious"), precious);
    EXPECT_FALSE(std::filesystem::is_symlink(folder / "loop.wav.sxd"));
    EXPECT_EQ(folder.read("loop.wav.sxd").substr(0, 4), "ZKOA");
    EXPECT_EQ(std::filesystem::status(folder / "loop.wav.sxd").permissions(), std::filesystem::perms(0600));
}

TEST_F(SXAnalysisFile, IsReadInEveryVersion) {
    for (int32_t version = 0; version <= 27; ++version) {
        SCOPED_TRACE(version);
        const std::string name = std::to_string(version) + ".wav";
        for (const bool isTonal : {true, false}) {
            const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
            analysis->version = version;
            analysis->isTonal = isTonal;
            analysis->write(folder, name);

            // Closed at the end of each round. The next round writes the same name again, and a
            // wave still in the pool could hide the new file.
            const OpenWave wave(folder / name);
            ASSERT_TRUE(wave);
            EXPECT_EQ(wave->getAnalysisVersion(), version);
            EXPECT_EQ(wave->getSampleCount(), 44100);
            EXPECT_EQ(wave->getSampleRate(), 44100);
            EXPECT_EQ(wave->getDuration(), 1);
            EXPECT_EQ(wave->getFrameRate(), 441);
            EXPECT_EQ(wave->getFrameCount(), 441);
            EXPECT_EQ(textOf(wave->getSoundFilePath()), folder / name);
            ASSERT_EQ(wave->getNotes()->getCount(), 2);
            EXPECT_EQ(wave->getNotes()->getFirstObject<SXMelodyNote>()->getSourceWave(), wave);
            // In cents, where 6900 is 440 Hz. A period of 100 samples at 44100 Hz is 441 Hz, and
            // 1200 * log2(441 / 440) is 3.93.
            EXPECT_NEAR(wave->getPitchTable()->at(10), 6903.93, 0.01);

            // What a version does not tell has its usual value.
            EXPECT_EQ(wave->isAnalysisCurrent(), version >= 17);
            EXPECT_EQ(wave->isClipped(), version >= 18);
            EXPECT_EQ(wave->isPercussive(), version >= 24);
            EXPECT_EQ(wave->getEnergyReference(), version >= 24 ? 0.024f : 0.001f);
            // Before version 24 the pitch is the 441 Hz that the pitch table shows, not a value of
            // its own.
            EXPECT_NEAR(wave->getMainPitch(), version >= 24 ? 220 : 441, 0.01);
            EXPECT_EQ(wave->isPolyphonic(), version >= 26);
            EXPECT_EQ(wave->getSaveCount(), version >= 27 ? 270 : 0);
            EXPECT_EQ(wave->needsSXDWrite(), version < 6);
            // Just versions 4 to 11 turn a sound that is not tonal into this mode. Before and
            // after them, isTonal makes no difference to the two modes below.
            const bool isEventBased = version >= 4 && version < 12 && !isTonal;
            EXPECT_EQ(wave->getDetectSoundfileParameters()->getNoteSeparationMode(), isEventBased ? 1 : 0);
            EXPECT_EQ(wave->getPlayAlgorithmParams()->_timeMode, isEventBased ? 1 : 2);
        }
    }
}

TEST_F(SXAnalysisFile, HoldsTheWaveAndSmallEntriesForOthers) {
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    std::string archive;
    {
        // The inner scope closes the wave, so that the one opened below comes from the file just
        // written.
        const OpenWave wave(folder / "Take.wav");
        ASSERT_TRUE(wave);
        ASSERT_TRUE(pool()->writeSXDFile(wave));
        EXPECT_FALSE(wave->needsSXDWrite());
        const Entries entries(folder.read("Take.wav.sxd"));
        EXPECT_EQ(entries.names, "VRSN INFO CSUM FSUM WSUM MIDI MITO DATA ");
        EXPECT_EQ(entries.bodies.at("VRSN"), "2613");
        EXPECT_EQ(entries.bodies.at("INFO"), fromHex("01 01"));
        EXPECT_EQ(entries.bodies.at("FSUM"), fromHex("00 00 00 00")) << "what it was before is not known";
        EXPECT_EQ(entries.bodies.at("MIDI").substr(0, 4), "MThd");
        // Eight bytes for a time offset of zero, stored as a double.
        EXPECT_EQ(entries.bodies.at("MITO"), fromHex("00 00 00 00 00 00 00 00"));
        archive = entries.bodies.at("DATA");
    }
    // What is read and written again is the same, but for the number of times that it was written.
    const OpenWave wave(folder / "Take.wav");
    ASSERT_TRUE(wave);
    // The analysis started with 270, and the first writing made it 271.
    EXPECT_EQ(wave->getSaveCount(), 271);
    ASSERT_TRUE(pool()->writeSXDFile(wave));
    const std::string again = Entries(folder.read("Take.wav.sxd")).bodies.at("DATA");
    // Must hold before the comparison below, which walks both texts by the length of the first.
    ASSERT_EQ(again.size(), archive.size());
    // Counts the bytes that differ. The count goes from 271 to 272, in hex from 10F to 110, which
    // changes its lowest byte and no other.
    EXPECT_EQ(std::inner_product(again.begin(), again.end(), archive.begin(), 0, std::plus(), std::not_equal_to()), 1);

    bool isDetected = false;
    bool needsChecking = false;
    // The two flags come back as set, like the two bytes of INFO above.
    EXPECT_EQ(pool()->readSXDInfo(nullptr, pathOf(folder / "Take.wav"), &isDetected, &needsChecking), 0);
    EXPECT_TRUE(isDetected && needsChecking);
}

TEST_F(SXAnalysisFile, HoldsPeriodsOnRequest) {
    // Preferences go to a file in the test's own folder, so the setting below does not touch those
    // of the user.
    ZKPreferences::setPreferencesFilePath(pathOf(folder / "Preferences.plist"));
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    preferences->setObjectForKey(ZKNumber::createWithBool(true), "SXWritePeriodsToSXD"_zk);
    // Also runs when an ASSERT leaves the test early. Without it later tests would find the
    // additional entries in their files.
    const ZKScopeExit restore([&] { preferences->setObjectForKey(nullptr, "SXWritePeriodsToSXD"_zk); });

    const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
    // The table has one more entry than there are frames, 442 for 441. The last gets a value of
    // its own so that it can be told apart below.
    analysis->periods.back() = 200;
    analysis->write(folder, "Take.wav");
    const OpenWave wave(folder / "Take.wav");
    ASSERT_TRUE(pool()->writeSXDFile(wave));
    Entries entries(folder.read("Take.wav.sxd"));
    EXPECT_EQ(entries.names, "VRSN INFO PERI PCCV NPCH CSUM FSUM WSUM MIDI MITO DATA ");
    const auto readFloat = [&](const char* name, size_t index) {
        float value = 0; // little-endian, other than in the archive
        // Copied byte by byte, since the body is text and need not be aligned for a float.
        std::memcpy(&value, entries.bodies.at(name).data() + index * sizeof value, sizeof value);
        return value;
    };
    EXPECT_EQ(entries.bodies.at("PCCV").size(), 442 * sizeof(float));
    EXPECT_EQ(readFloat("PCCV", 441), 200);
    EXPECT_EQ(entries.bodies.at("PERI").size(), 441 * sizeof(float));
    EXPECT_EQ(readFloat("PERI", 0), 0);
    // Marks lie one period apart and start at 0: with 100 samples each, mark 440 is at 44000.
    EXPECT_EQ(readFloat("PERI", 440), 44000);
    EXPECT_NEAR(readFloat("NPCH", 0), 439.9993, 0.0001);

    // Without notes there is nothing to put into NPCH, and the entry is left out rather than
    // written empty.
    wave->getNotes()->removeAllObjects();
    ASSERT_TRUE(pool()->writeSXDFile(wave));
    EXPECT_EQ(Entries(folder.read("Take.wav.sxd")).names, "VRSN INFO PERI PCCV CSUM FSUM WSUM MIDI MITO DATA ");
}

TEST_F(SXAnalysisFile, AsksBeforeItReadsANewerVersion) {
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    {
        const OpenWave wave(folder / "Take.wav");
        ASSERT_TRUE(pool()->writeSXDFile(wave));
    }
    std::string file = folder.read("Take.wav.sxd");
    // The version text starts at 12, behind the four letters at the start, the name and the
    // length. Changing its last digit at 15 makes 2614, one above what the program writes.
    ASSERT_EQ(file.substr(12, 4), "2613");
    file[15] = '4';
    folder.write("Take.wav.sxd", file);

    SampleServices services;
    // The first answer, 1, cancels and raises the exception. The second, 0, reads the file all the
    // same.
    services.answers = {1, 0};
    EXPECT_EQ(nameRaisedBy([&] { openSampleWave(folder / "Take.wav"); }), "SXUserCancelException");
    // The path of the file being read must be cleared on the way out of an exception, too.
    EXPECT_EQ(SXSourceWave::getCurrentReadPath(), nullptr);
    const OpenWave wave(folder / "Take.wav");
    EXPECT_TRUE(wave);
    EXPECT_EQ(services.questions.size(), 2u);
}

TEST_F(SXAnalysisFile, StaysAsItWasWhenItCannotBeWritten) {
    ZKNew<SampleAnalysis>()->write(folder, "Take.wav");
    const OpenWave wave(folder / "Take.wav");
    ASSERT_TRUE(wave);
    const std::string before = folder.read("Take.wav.sxd");
    std::filesystem::rename(folder / "Take.wav.sxd", folder / "kept");
    // A folder stands where the file should go, so the file cannot be put in its place.
    std::filesystem::create_directory(folder / "Take.wav.sxd");
    EXPECT_FALSE(pool()->writeSXDFile(wave));
    EXPECT_EQ(folder.read("kept"), before);
    // The sound, the kept file and the folder are the three. A temporary file would be a fourth.
    EXPECT_EQ(folder.count(), 3u); // nothing half written lies about
}

TEST_F(SXAnalysisFile, BelongsToItsSound) {
    const auto canOpen = [&](const std::string& name, int32_t sampleCount) {
        const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
        analysis->sampleCount = sampleCount;
        analysis->write(folder, name);
        const OpenWave wave(folder / name);
        // Also shows that the waves of earlier calls are gone and that a refused one was not kept.
        EXPECT_EQ(pool()->getSourceWaves()->getCount(), wave ? 1 : 0);
        return wave != nullptr;
    };
    EXPECT_TRUE(canOpen("Take.wav", 44100));
    EXPECT_TRUE(canOpen("Take.aif", 44100));
    EXPECT_FALSE(canOpen("Take.aif", 44078));
    // The allowance is one exact number, 44100 - 22 = 44078, and holds for WAV files alone. One
    // sample less is refused, and so is the same number for the AIFF file above.
    EXPECT_FALSE(canOpen("Take.wav", 44077));
    EXPECT_TRUE(canOpen("Take.wav", 44078)); // the first edition counted the header, too
}

TEST_F(SXAnalysisFile, IsRefusedWhenItsTablesDoNotFit) {
    // With the additional table entry, -1 frames would need a table of 0 entries, and 0x7FFFFFFF
    // frames plus one do not fit into 32 bits. A comparison with NaN is false, so a check for too
    // large or too small values alone would let it pass.
    const std::pair<const char*, void (*)(SampleAnalysis*)> damages[] = {
        {"short table", [](SampleAnalysis* analysis) { analysis->periods.pop_back(); }},
        {"no frames", [](SampleAnalysis* analysis) { analysis->frameCount = -1; }},
        {"many frames", [](SampleAnalysis* analysis) { analysis->frameCount = 0x7FFFFFFF; }},
        {"no frame rate", [](SampleAnalysis* analysis) { analysis->frameRate = 0; }},
        {"long sound", [](SampleAnalysis* analysis) { analysis->duration = 100; }},
        {"no number", [](SampleAnalysis* analysis) { analysis->duration = std::nan(""); }},
        {"notes in disorder",
         [](SampleAnalysis* analysis) {
             analysis->notes = {{0.5, 1}, {0, 0.5}};
         }},
        {"a note twice", [](SampleAnalysis* analysis) { analysis->repeatsNotes = true; }},
        {"notes behind the end",
         [](SampleAnalysis* analysis) {
             analysis->notes = {{0, 2}};
         }},
    };
    // The sound is written once. Just the analysis beside it changes from case to case.
    writeSilence(folder / "Take.wav");
    for (const auto& [name, damage] : damages) {
        // A new analysis for each case, so that the damages do not add up.
        const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
        damage(analysis);
        folder.write("Take.wav.sxd", analysis->getBytes());
        EXPECT_EQ(openSampleWave(folder / "Take.wav"), nullptr) << name;
        EXPECT_EQ(pool()->getSourceWaves()->getCount(), 0) << name;
    }
}

TEST_F(SXAnalysisFile, EndsPeriodMarksOfDamagedPeriods) {
    for (const float period : {0.0f, -5.0f, std::nanf("")}) {
        const ZKRef<SampleAnalysis> analysis = ZKNew<SampleAnalysis>();
        analysis->periods.assign(442, period);
        analysis->write(folder, "Take.wav");
        const OpenWave wave(folder / "Take.wav");
        ASSERT_TRUE(wave);
        // Each mark takes four bytes. Periods of zero or less still move on by one sample, giving
        // 44100 marks and no endless loop, while NaN ends the marks after the first.
        EXPECT_EQ(wave->createPeriodMarksData()->getLength(), std::isnan(period) ? 4 : 4 * 44100);
    }
}

} // namespace
