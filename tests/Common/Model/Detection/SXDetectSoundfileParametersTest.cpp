/*
 * Checks how the parameters of a detection are archived, limited and chosen for a sound file. The
 * first tests work on single objects and hand-made archives. The fixture puts one parameter set
 * into the preferences and selects it by title, and its tests then go through createForSoundFile,
 * which starts from that selection. Preferences, settings and the pool of sounds are shared by the
 * whole process, so the tests clear the entries and the pool they have filled.
 */
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "tests/Common/Model/Detection/SampleTones.h"
#include "tests/Common/Model/SampleArchive.h"
#include "tests/Common/Model/SourceWaves/SampleAnalysis.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

namespace {

using Parameters = SXDetectSoundfileParameters;

TEST(SXDetectSoundfileParameters, ReadsWhatItHasWritten) {
    ZKPoolScope pool;
    const ZKRef<Parameters> parameters = ZKNew<Parameters>();
    parameters->setPolyphonicPreset();
    parameters->setUserDefinedTempo(97.5);
    // The values differ from what the other tests expect as fallbacks, such as a tempo of 120, so
    // a field that is skipped when reading would show.
    parameters->setTempoFromNameDigitOffset(4);
    const ZKRef<SampleArchive> archive = SampleArchive::create();
    parameters->encodeWithCoder(archive);
    EXPECT_EQ(archive->version, 4);

    const ZKRef<Parameters> read = ZKNew<Parameters>();
    read->initWithCoder(archive);
    EXPECT_TRUE(archive->isReadToItsEnd());
    EXPECT_EQ(read->getNoteSeparationMode(), 2);
    EXPECT_EQ(read->getUserDefinedTempo(), 97.5);
    EXPECT_EQ(read->getTempoFromNameDigitOffset(), 4);
    EXPECT_EQ(read->getHighPitchLimit(), parameters->getHighPitchLimit());
    EXPECT_TRUE(read->getTitle()->isEqual(parameters->getTitle()));
}

TEST(SXDetectSoundfileParameters, ReadsEarlyVersions) {
    ZKPoolScope pool;
    // Builds an archive in the early layout: nine floats, nine flags and, from version 1 on, a
    // tempo. The order of the values is the format, with the peak limit third and the silence
    // limit fourth.
    const auto read = [](int32_t version, bool separatesByPitch, bool separatesNotes, float peakLimit, float silence) {
        std::vector<SampleArchive::Value> values = {20.0f, 2000.0f, peakLimit, silence, 0.5f, 0.3f, 0.2f, 0.2f, 0.1f};
        for (const bool flag : {true, separatesByPitch, false, true, true, separatesNotes, true, false, true})
            values.emplace_back(flag);
        if (version >= 1)
            values.emplace_back(14.9);
        const ZKRef<SampleArchive> archive = SampleArchive::create(version, values);
        ZKRef<Parameters> parameters = ZKNew<Parameters>();
        // Set before reading, to show whether the archive replaces it. Version 0 has no tempo, so
        // 99 stays; version 1 has 14.9, which is not accepted and becomes 120.
        parameters->setUserDefinedTempo(99);
        parameters->initWithCoder(archive);
        EXPECT_TRUE(archive->isReadToItsEnd());
        return parameters;
    };
    // The mode is derived from two flags: without separate notes it is 3, otherwise 0 with
    // separation by pitch and 1 without it.
    EXPECT_EQ(read(0, true, true, 3.5f, 0.95f)->getNoteSeparationMode(), 0);
    EXPECT_EQ(read(0, false, true, 1, 0.02f)->getNoteSeparationMode(), 1);
    EXPECT_EQ(read(0, true, false, 1, 0.02f)->getNoteSeparationMode(), 3);
    EXPECT_EQ(read(0, true, true, 1, 0.02f)->getUserDefinedTempo(), 99);
    EXPECT_EQ(read(1, true, true, 1, 0.02f)->getUserDefinedTempo(), 120);
    // The peak limit is clamped to 0 to 2, so 3.5 becomes 2 and -0.5 becomes 0. A silence limit of
    // 0.95 is not clamped but replaced by 0.02, while 0.9 is kept.
    EXPECT_EQ(read(0, true, true, 3.5f, 0.95f)->getSeparationPeakLimit(), 2);
    EXPECT_EQ(read(0, true, true, -0.5f, 0.95f)->getSeparationPeakLimit(), 0);
    EXPECT_EQ(read(0, true, true, 1, 0.95f)->getSilenceNoteLimit(), 0.02f);
    EXPECT_EQ(read(0, true, true, 1, 0.9f)->getSilenceNoteLimit(), 0.9f);
}

TEST(SXDetectSoundfileParameters, KeepsOneLimitBelowTheOther) {
    ZKPoolScope pool;
    const ZKRef<Parameters> parameters = ZKNew<Parameters>();
    parameters->setPercussivePreset();
    EXPECT_EQ(parameters->getHighPitchLimitNoteNumber(), 84);
    // The limit being set wins and pushes the other one a semitone away: 90 is above the old upper
    // limit 84, which therefore moves to 91.
    parameters->setLowPitchLimitNoteNumber(90);
    EXPECT_EQ(parameters->getHighPitchLimitNoteNumber(), 91);
    parameters->setHighPitchLimitNoteNumber(40);
    EXPECT_EQ(parameters->getLowPitchLimitNoteNumber(), 39);
}

/// Lets the preferences have one set, and select it.
class SXSelectedParameters : public testing::Test {
protected:
    void SetUp() override {
        // Must come before the preferences are used, so that they live in the folder of this test.
        ZKPreferences::setPreferencesFilePath(pathOf(folder / "Preferences.plist"));
        chosen->setMelodicPreset();
        chosen->setTitle("Mine"_zk);
        chosen->setTempoDefinitionMode(2);
        ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
        // The selection is stored as a title, so it has to match the title given to the set above.
        preferences->setObjectForKey(ZKList::createWithObjects(chosen), "SXDetectSoundFileParameterSets"_zk);
        preferences->setObjectForKey("Mine"_zk, "SXSelectedDetectSoundFileParameterSetTitle"_zk);
    }
    void TearDown() override {
        // The preferences outlive the fixture, and a later test would otherwise find this set
        // still selected.
        ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
        preferences->setObjectForKey(nullptr, "SXDetectSoundFileParameterSets"_zk);
        preferences->setObjectForKey(nullptr, "SXSelectedDetectSoundFileParameterSetTitle"_zk);
    }

    ZKPoolScope pool;
    TestFolder folder;
    ZKRef<Parameters> chosen = ZKNew<Parameters>();
};

TEST_F(SXSelectedParameters, ReadTheTempoFromTheNameOfTheFile) {
    struct Case {
        const char* name;
        int32_t digitOffset;
        int32_t mode;
        double tempo;
    };
    // Offsets count characters from 1: in "Groove_128bpm.wav" the ninth is the 2, so reading from
    // there gives 28. With no digits, an offset behind the end, or a number that is no usable
    // tempo, such as 7 or one of fourteen digits, the mode falls back to 3 and the tempo to 120.
    for (const auto& [name, digitOffset, mode, tempo] : {Case{"Groove_128bpm.wav", 1, 1, 128},
                                                         {"Groove_128bpm.wav", 9, 1, 28},
                                                         {"Take 7.wav", 1, 3, 120},
                                                         {"Take.wav", 1, 3, 120},
                                                         {"Take.wav", 90, 3, 120},
                                                         {"20261223120000.wav", 1, 3, 120}}) {
        // The list in the preferences holds this very object, so the change reaches
        // createForSoundFile without storing the set again.
        chosen->setTempoFromNameDigitOffset(digitOffset);
        Parameters* parameters = Parameters::createForSoundFile(pathOf(folder / name));
        EXPECT_EQ(parameters->getTempoDefinitionMode(), mode) << name;
        EXPECT_EQ(parameters->getUserDefinedTempo(), tempo) << name;
    }
}

// The first time that a take is detected with them, the user may go back to the automatic detection.
TEST_F(SXSelectedParameters, LeaveATakeInTheBarsOfItsSongWhenTheyAreGivenUp) {
    constexpr double recordingStart = 1.3;
    writeSound(folder / "Take.wav", renderTones(std::vector<SampleTone>{{0, 1, 60}, {1, 2, 62}}, 2, 44100));
    const ZKRef<SXTimeTrack> song = ZKNew<SXTimeTrack>();
    const ZKRef<Parameters> parameters = Parameters::createForSoundFile(nullptr);
    // The recording began 1.3 s into the song, so seen from the take the first bar of the song
    // lies at -1.3 s.
    parameters->setReferenceTimeTrack(song);
    parameters->setUsesReferenceTimeOffset(true);
    parameters->setReferenceTimeOffset(-recordingStart);
    SXSettings::asksForCustomDetection.set(true);
    SXSourceWavePool* sounds = SXSourceWavePool::getSharedPool();
    // Nobody can answer a question here, so the pool has to go on without asking.
    sounds->setInteractive(false);
    const SXSourceWave* take = sounds->openSourceWave(parameters, nullptr, pathOf(folder / "Take.wav"));
    ASSERT_TRUE(take);
    // The selected set has been given up by now, yet the reference to the song must have survived
    // that, as the next check shows.
    EXPECT_EQ(Parameters::findSelectedSet(), nullptr);
    EXPECT_NEAR(take->getTimeTrack()->getFirstBarPosition()->getExternalTime(), -recordingStart, 1e-6);
    // The pool is shared, so the take would otherwise remain open for later tests.
    emptySharedPool();
}

} // namespace
