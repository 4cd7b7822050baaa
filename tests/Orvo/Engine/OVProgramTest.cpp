/*
 * Checks how a program assigns phrases to keys, which settings a key mapping keeps, and how both
 * are stored and read. A phrase enters through setPhraseForKey(), which makes a mapping for the
 * key; the mapping then turns its tempo, loop and pitch settings into changes of the phrase and
 * its player. The tests look at these objects directly and, where sharing or moving could break
 * playback, also count the beats that the instrument renders. Archived values are compared by
 * position, so the order in which they are written matters.
 */
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/Engine/OVPhrasePlayer.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Orvo/Engine/OVArchives.h"
#include "SampleInstrument.h"
#include "tests/Common/Model/SampleArchive.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// -- Programs

TEST(OVProgram, KnowsWhichParametersMoveAKey) {
    const ZKPoolScope pool;
    const ZKRef<OVProgram> program = ZKNew<OVProgram>();
    ZKList* mappings = program->getParameterMappings();
    ASSERT_EQ(mappings->getCount(), 8);
    // No mapping aims at the gain until a target is set.
    EXPECT_EQ(program->getParameterMask(OVParameterMapping::Gain, 60), 0u);
    mappings->getObjectAtIndex<OVParameterMapping>(1)->setTarget(OVParameterMapping::Gain);
    auto* last = mappings->getObjectAtIndex<OVParameterMapping>(7);
    last->setValueForKey(ZKNumber::createWithInt(OVParameterMapping::Gain), "target"_zk);
    last->setValueForKey(ZKNumber::createWithInt(70), "minKey"_zk);
    last->setValueForKey(ZKNumber::createWithInt(80), "maxKey"_zk);
    // The mapping at index i is bit i of the mask, so index 1 gives 2, index 7 gives 128 and both
    // give 130. Index 1 has kept its range of 36 to 72, ends included, and index 7 has 70 to 80.
    // They overlap from 70 to 72, hence 130 there and 128 from 73.
    const std::pair<int32_t, uint32_t> cases[] = {{35, 0}, {36, 2}, {69, 2}, {70, 130}, {72, 130}, {73, 128}, {81, 0}};
    for (const auto& [key, mask] : cases)
        EXPECT_EQ(program->getParameterMask(OVParameterMapping::Gain, key), mask) << key;
    // The target counts as well as the key: 60 lies in the range of index 1, which moves only the
    // gain.
    EXPECT_EQ(program->getParameterMask(OVParameterMapping::Pan, 60), 0u);
}

TEST(OVProgram, IsStoredKeyByKey) {
    const ZKPoolScope pool;
    const ZKRef<OVProgram> program = ZKNew<OVProgram>();
    const ZKRef<OVKeyMapping> mapping = ZKNew<OVKeyMapping>();
    program->setKeyMapping(mapping, 2);
    program->setVoiceMode(OVProgram::Solo);
    program->setAutosyncTempo(false);
    program->setGain(0.2f);
    const ZKRef<SampleArchive> archive = SampleArchive::create();
    program->encodeWithCoder(archive);
    // Three values come before the 128 keys and three after them. The keys begin at index 3, so
    // key 2 is at index 5, and empty keys take up a place too.
    ASSERT_EQ(archive->getValues().size(), 3u + 128 + 3);
    EXPECT_EQ(std::get<int32_t>(archive->getValues()[1]), 1);
    EXPECT_EQ(std::get<int32_t>(archive->getValues()[2]), 128);
    EXPECT_EQ(std::get<ZKRef<ZKObject>>(archive->getValues()[5]).get(), mapping.get());
    EXPECT_EQ(std::get<bool>(archive->getValues().back()), false);

    // The archive holds the mapping itself and no copy. Its link to the old program is cut so that
    // the last check shows that reading has set the new one.
    mapping->setProgram(nullptr);
    const ZKRef<OVProgram> read = ZKNew<OVProgram>();
    read->initWithCoder(archive);
    read->finishDecodingWithCoder(archive);
    // Both steps of decoding together must use up every value, or whatever is read next would be
    // out of place.
    EXPECT_TRUE(archive->isReadToItsEnd());
    EXPECT_EQ(textOf(read->getName()), "Program");
    EXPECT_EQ(read->getVoiceMode(), OVProgram::Solo);
    EXPECT_FALSE(read->isAutosyncTempo());
    // Not the 0.2 set above: the gain doesn't come back from the archive.
    EXPECT_FLOAT_EQ(read->getGain(), 0.7f);
    for (int32_t key = 0; key < 128; ++key)
        EXPECT_EQ(read->getKeyMapping(key), key == 2 ? mapping.get() : nullptr);
    EXPECT_EQ(mapping->getProgram(), read);
}

// -- Key mappings

class OVKeyMappingTest : public Test {
protected:
    OVKeyMappingTest() : path(recordings.writeBeats("Beats.wav", 100)) {}
    // The program owns the mapping that is returned. Another phrase for the same key replaces it,
    // so whoever needs the old one longer must hold a reference.
    OVKeyMapping* setPhrase(int32_t key) {
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), key);
        return instrument.getKeyMapping(key);
    }

    ZKPoolScope pool;
    SampleBeats recordings;
    // Initialized from the recordings and therefore declared after them. The instrument comes
    // last, so it is destroyed before the files and the pool.
    ZKFilePath* path;
    SampleInstrument instrument;
};

TEST_F(OVKeyMappingTest, KeepsTheTempoOfThePhraseBesideThatOfTheHost) {
    const ZKRef<SXArrangement> phrase = SampleBeats::newPhrase(path);
    phrase->setPlayTempo(0.6); // half as fast as the host
    instrument.getProgram()->setPhraseForKey(phrase, 60);
    OVKeyMapping* mapping = instrument.getKeyMapping(60);
    // The host's 120 counts as a play tempo of 1.2, and 0.6 / 1.2 is 0.5. This factor is kept when
    // the host changes: at 90 the phrase gets 0.9 * 0.5 = 0.45.
    EXPECT_DOUBLE_EQ(mapping->getTempoFactor(), 0.5);
    EXPECT_EQ(textOf(mapping->getName()), "Beats");
    instrument->setHostTempo(90);
    EXPECT_DOUBLE_EQ(phrase->getArrPlayTempo(), 0.45);
    mapping->setTempoFactor(1);
    mapping->updatePlayTempo();
    EXPECT_DOUBLE_EQ(phrase->getArrPlayTempo(), 0.9);
    // A tempo that is zero, negative or not finite is ignored, and the last usable one stays.
    for (const double tempo : {0.0, -10.0, double(NAN), double(INFINITY)})
        instrument->setHostTempo(tempo);
    EXPECT_DOUBLE_EQ(phrase->getArrPlayTempo(), 0.9);
}

TEST_F(OVKeyMappingTest, HandsItsSettingsToTheNextPhrase) {
    OVKeyMapping* mapping = setPhrase(60);
    mapping->setGain(0.5f);
    mapping->setPan(-0.2f);
    // The channel is the first of the pair counted from 0, so "3-4" becomes 2.
    mapping->setOutputChannelFromName("3-4"_zk);
    mapping->setPitchOffset(0.5f);
    mapping->setFormantOffset(-0.25f);
    mapping->setQuantizeRatio(0.75f);
    // Hands the ratio on to the notes, where the last check of this test looks for it.
    mapping->applyQuantizeRatio();
    // Keeps the mapping alive after its key has got another one, as it is compared and copied
    // below.
    const ZKRef<OVKeyMapping> old = mapping;
    mapping = setPhrase(60);
    for (OVKeyMapping* each : {mapping, OVNewCopyOfKeyMapping(old).autorelease()}) {
        ASSERT_NE(each, old);
        EXPECT_FLOAT_EQ(each->getGain(), 0.5f);
        EXPECT_FLOAT_EQ(each->getPan(), -0.2f);
        EXPECT_EQ(each->getOutputChannel(), 2);
        EXPECT_FLOAT_EQ(each->getPitchOffset(), 0.5f);
        // The offset is in octaves, the phrase has a factor: 2 to the power of -0.25 is about
        // 0.84.
        EXPECT_FLOAT_EQ(each->getPhrase()->getArrFormant(), std::exp2(-0.25f));
        EXPECT_FLOAT_EQ(each->getQuantizeRatio(), 0.75f);
        SXMelody* melody = each->getPhrase()->getTrackAtIndex(0)->getMelody();
        EXPECT_FLOAT_EQ(melody->getMelodyNotes()->getLastObject<SXMelodyNote>()->getQuantizeRatio(), 0.75f);
    }
}

TEST_F(OVKeyMappingTest, MovesToAnotherKey) {
    OVKeyMapping* mapping = setPhrase(60);
    instrument.getProgram()->setKeyMapping(mapping, 62); // nobody else has it
    EXPECT_EQ(instrument.getKeyMapping(60), nullptr);
    EXPECT_EQ(instrument.getKeyMapping(62), mapping);
    instrument.noteOn(62);
    // At 120 beats a minute a beat comes every 22050 frames, so one second holds those at 0 and
    // 0.5 seconds.
    EXPECT_EQ(SampleBeats::findOnsets(instrument.playLeft(44100)).size(), 2u);
}

TEST_F(OVKeyMappingTest, GivesEachKeyAPhraseOfItsOwn) {
    OVKeyMapping* first = setPhrase(60);
    first->setPitchOffset(1);
    // This phrase is already in use by key 60. The second key gets another arrangement with the
    // same settings, but both share the source wave.
    instrument.getProgram()->setPhraseForKey(first->getPhrase(), 62);
    OVKeyMapping* second = instrument.getKeyMapping(62);
    ASSERT_TRUE(second->getPhrase());
    EXPECT_NE(second->getPhrase(), first->getPhrase());
    EXPECT_EQ(second->getPhrase()->getSourceWaves()->getFirstObject(),
              first->getPhrase()->getSourceWaves()->getFirstObject());
    EXPECT_FLOAT_EQ(second->getPitchOffset(), 1);
    second->setPitchOffset(0);
    EXPECT_FLOAT_EQ(first->getPitchOffset(), 1);

    instrument.getProgram()->removeKeyMapping(first);
    // Gives the instrument the chance to clean up after the removed mapping. The shared wave has
    // to survive that, or key 62 would be silent.
    instrument->updateWhileIdle();
    instrument.noteOn(62);
    EXPECT_EQ(SampleBeats::findOnsets(instrument.playLeft(44100)).size(), 2u);
}

TEST_F(OVKeyMappingTest, RepeatsTheRangeThatItIsGiven) {
    OVKeyMapping* mapping = setPhrase(60);
    mapping->setLoopStartTime(1.2);
    mapping->setLoopEndTime(2.4);
    ZKAudioTimeManager* timeManager = mapping->getPlayer()->getTimeManager();
    EXPECT_DOUBLE_EQ(timeManager->getCycleStart()->getSongTime(), 1.2);
    EXPECT_DOUBLE_EQ(timeManager->getCycleEnd()->getSongTime(), 2.4);
    // An end before the start would leave no range, so the start moves from 1.2 to 0.6 with it.
    mapping->setLoopEndTime(0.6); // takes the start along
    EXPECT_DOUBLE_EQ(mapping->getPlayer()->getTimeManager()->getCycleStart()->getSongTime(), 0.6);

    // There is no play time before a note has been played.
    EXPECT_FALSE(mapping->getPlayTime());
    mapping->setLoopEndTime(1.8);
    mapping->getTimeStamp()->setSongTime(1.2);
    mapping->resetPlayback();
    instrument.noteOn(60);
    instrument.play(33075); // 0.9 seconds of the phrase
    // Playback starts at 1.2 in a loop from 0.6 to 1.8. After 0.9 seconds it would be at 2.1,
    // which is 0.3 past the end, so it has wrapped to 0.6 + 0.3 = 0.9.
    EXPECT_NEAR(*mapping->getPlayTime(), 0.9, 1e-6);
}

TEST_F(OVKeyMappingTest, ReadsEarlierVersions) {
    const std::vector<SampleArchive::Value> values = {ZKRef<ZKObject>(),
                                                      int32_t(60),
                                                      ZKRef<ZKObject>(),
                                                      0.5f,
                                                      0.25f,
                                                      1.5,
                                                      ZKRef<ZKObject>("Name"_zk),
                                                      2.0,
                                                      0.1f,
                                                      0.2f,
                                                      int32_t(12),
                                                      int32_t(4)};
    for (int32_t version = 0; version <= 4; ++version) {
        // Each version only appends values: 1 the tempo factor, 2 the quantize ratio and the
        // formant offset, 3 the transposition and 4 the output channel. An archive of version 2
        // thus ends after 10 values, and what it lacks must keep its default.
        const size_t counts[] = {7, 8, 10, 11, 12};
        const ZKRef<SampleArchive> archive =
            SampleArchive::create(version, {values.begin(), values.begin() + static_cast<ptrdiff_t>(counts[version])});
        const ZKRef<OVKeyMapping> mapping = ZKNew<OVKeyMapping>();
        mapping->initWithCoder(archive);
        // Reading too few values would fail here just like asking for those of a later version.
        EXPECT_TRUE(archive->isReadToItsEnd());
        EXPECT_FLOAT_EQ(mapping->getGain(), 0.5f);
        EXPECT_DOUBLE_EQ(mapping->getTimeStamp()->getSongTime(), 1.5);
        EXPECT_DOUBLE_EQ(mapping->getTempoFactor(), version > 0 ? 2 : 1);
        EXPECT_FLOAT_EQ(mapping->getQuantizeRatio(), version > 1 ? 0.1f : 0);
        EXPECT_FLOAT_EQ(mapping->getFormantOffset(), version > 1 ? 0.2f : 0);
        EXPECT_EQ(mapping->getTransposeOffset(), version > 2 ? 12 : 0);
        EXPECT_EQ(mapping->getOutputChannel(), version > 3 ? 4 : 0);
    }
    for (const int32_t channel : {INT32_MIN, -1, 15, INT32_MAX}) { // which no instrument has
        std::vector<SampleArchive::Value> otherValues = values;
        // The channel is the last value and is read only from version 4 on. Numbers out of range
        // fall back to 0 instead of being kept.
        otherValues.back() = channel;
        const ZKRef<OVKeyMapping> mapping = ZKNew<OVKeyMapping>();
        mapping->initWithCoder(SampleArchive::create(4, otherValues));
        EXPECT_EQ(mapping->getOutputChannel(), 0) << channel;
    }
}

} // namespace
