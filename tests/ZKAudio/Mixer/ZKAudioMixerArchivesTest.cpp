/*
 * Holds mixers, tracks, slots and auxes to their stored form. One test writes a mixer and compares
 * the whole archive, and one sends a mixer through writing and reading. The others build archives
 * from text, let decode read the root object and check what old or damaged records turn into.
 * Objects refer to each other by their place in the archive, counted from 1, and 0 stands for
 * none.
 */
#include "SampleMixer.h"
#include "tests/ZKFoundation/Archives/SampleRecord.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Gives null if there is no root object or if it is of another class than T. The reason is logged,
// since the tests themselves see only the null.
template <class T>
T* decode(const std::string& text) {
    const ZKRef<ZKUnarchiver> unarchiver = ZKNew<ZKUnarchiver>();
    T* object = ZKCast<T>(unarchiver->getRootObjectForData(dataOf(items(text))));
    if (!object)
        ZKLog("%@", unarchiver->getFailureReason());
    return object;
}

// The bytes of stored phrases. First the classes, each with its version, then the class of each object, then what each
// object holds.

TEST(ZKAudioMixerArchives, WritesWhatPhrasesHold) {
    ZKPoolScope pool;
    const ZKRef<ZKAudioMixer> mixer = ZKNew<ZKAudioMixer>();
    const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
    mixer->_addTrack(track);
    mixer->_addAux(ZKNew<ZKAudioMixerAux>());
    // These steps leave something to find in the archive: the two slots become objects 5 and 8,
    // and the channel 3 is the i3 just before the cY that ends the track's part.
    mixer->addInsertSlot();
    mixer->addEqualizerSlot();
    track->setAuxGainFloatValueAtIndex(1, 0);
    track->setReWireDevice(nullptr, 3);
    // The row that begins with i11 gives the classes of the 11 objects: the mixer is object 1, its
    // list of tracks 2, the track 3. So i1 i3 in the record of that list means one item, the
    // track.
    EXPECT_EQ(archiveOf(mixer),
              items("i1 i8 i1 i3 *ZKAudioProcessor i2 i4 *ZKAudioMixer i3 i3 *ZKList i4 i8 *ZKAudioMixerTrack "
                    "i5 i4 *ZKAudioMixerInsert i6 i1 *ZKStorage i7 i2 *ZKAudioMixerEqualizer i8 i1 *ZKAudioMixerAux "
                    "i11 i2 i3 i4 i3 i5 i6 i3 i7 i3 i8 i6 "
                    "i0 i0 cY i0 i0 i1 i2 i9 i11 i1 i0 i2 "         // the mixer
                    "cN cN i1 i3 "                                  // its tracks
                    "i0 i0 i2 cN cN i4 i6 f0 f0 f1 cN i1 cN i1 i0 " // the track
                    "i3 i7 i0 i0 i1 i3 cY "                         // and what later versions added
                    "cN cN i1 i5 i3 i0 cN "                         // an insert, in its list
                    "i4 i1 i2 b3F800000 "                           // the sends
                    "cN cN i1 i8 i3 i0 cN "                         // an equalizer
                    "cN cN i1 i10 i1 f0.5 i0 cN "                   // an aux
                    "i4 i0 i2 b"));                                 // gains of outputs
}

TEST(ZKAudioMixerArchives, ReadsTracksOfAllVersions) {
    // What each version has added to the record.
    const char* additions[] = {
        "i4 i2 i1 cN cY i2 i3 f0.5 f7 f0.25 cY i0 cY ", "i2 ", "i0 ", "i2 i4 i0 ", "i0 ", "i2 ", "i7 ", "cY ", "i0 "};
    // The record grows from turn to turn, because a later version keeps what earlier ones stored
    // and appends its own: version 3 gets the first four strings.
    std::string record;
    for (int32_t version = 0; version <= 8; ++version) {
        ZKPoolScope pool;
        record += additions[version];
        const auto* track =
            decode<ZKAudioMixerTrack>("i1 i3 i1 i" + std::to_string(version) +
                                      " *ZKAudioMixerTrack i2 i3 *ZKList i3 i1 *ZKStorage i4 i1 i2 i3 i2 " + record +
                                      "cN cN i0 i4 i1 i2 bBF000000 cN cN i0");
        ASSERT_TRUE(track) << version;
        EXPECT_EQ(track->getInFirstChannel(), 4);
        EXPECT_EQ(track->getOutFirstChannel(), 2);
        EXPECT_EQ(track->getOutChannelCount(), 1);
        EXPECT_EQ(track->getAuxGainFloatValueAtIndex(0), 0.5f);
        EXPECT_EQ(track->getPanFloatValue(), 0.5f);
        EXPECT_EQ(track->getGainFloatValue(), 0.25f);
        EXPECT_TRUE(track->isInvisible());
        EXPECT_TRUE(track->isMuted());
        // From here on the expected value changes with the version that first stores it: the
        // format comes with version 1, the type with 3, the count of inputs with 5. Older records
        // have to end up with a usable default; their first ReWire channel equals the first input
        // channel, 4.
        EXPECT_EQ(track->getChannelFormat(), version < 1 ? ZKAudioMono : ZKAudioStereo);
        EXPECT_EQ(track->getType(), version < 3 ? ZKAudioMixerAudioTrack : ZKAudioMixerInstrumentTrack);
        EXPECT_EQ(track->getMidiQueue() != nullptr, version >= 3);
        EXPECT_EQ(track->getInChannelCount(), version < 5 ? 1 : 2);
        EXPECT_EQ(track->getReWireFirstChannel(), version < 6 ? 4 : 7);
        EXPECT_EQ(track->isRoutedToMainOut(), version >= 7);
    }
}

TEST(ZKAudioMixerArchives, ReadsMixersOfAllVersions) {
    const std::pair<int32_t, const char*> cases[] = {
        {1, "i1 "},      // whom it belongs to
        {2, "i1 i1 "},   // and the number of equalizers
        {3, "i1 "},      // the owner has moved to the processor's part
        {4, "i1 i2 i2 "} // the main output
    };
    for (const auto& [version, record] : cases) {
        ZKPoolScope pool;
        // A processor's part had no version in mixers before the fourth, and an owner only in the third.
        const std::string processorPart = version < 3 ? "i0 i0 cN " : "i0 i0 cN i1 ";
        // Mixers of version 3 already have the owner in the processor's part, though that part
        // still counts as version 0 there.
        const std::string processorVersion = version < 4 ? "0" : "3";
        auto* mixer = decode<ZKAudioMixer>(
            "i1 i4 i1 i" + processorVersion + " *ZKAudioProcessor i2 i" + std::to_string(version) +
            " *ZKAudioMixer i3 i3 *ZKList i4 i1 *ZKStorage i4 i2 i3 i3 i4 " + processorPart + "i2 i2 i3 i4 " + record +
            "cN cN i0 cN cN i0 i4 i4 i2 b3F0000003F0000003F0000003F800000");
        ASSERT_TRUE(mixer) << version;
        // The mixer is the first object, so the owner i1 is the mixer itself, wherever the version
        // stores it.
        EXPECT_EQ(mixer->getSuperobject(), mixer);
        EXPECT_EQ(mixer->getNumberOfInserts(), 2);
        EXPECT_EQ(mixer->getNumberOfEqualizers(), version < 2 ? 0 : 1);
        EXPECT_EQ(mixer->getMainOutChannel(), version < 4 ? 0 : 2);
        EXPECT_EQ(mixer->getGainForOutputChannelAtIndex(3), 1);
    }
}

// A track with one slot, and in it an equalizer that is known by its parameters.
std::string archiveOfSlot(const std::string& classname, int32_t version, const std::string& record) {
    // Object 2 is the list with the slot, object 3 an empty list. The track's record names its
    // inserts first and its equalizers later, so swapping the two numbers decides where the slot
    // ends up.
    const bool isEqualizer = classname == "ZKAudioMixerEqualizer";
    return "i1 i6 i1 i8 *ZKAudioMixerTrack i2 i3 *ZKList i3 i" + std::to_string(version) + " *" + classname +
           " i4 i1 *ZKStorage i5 i1 *ZKPeakingEqualizer i6 i3 *ZKAudioProcessor i6 i1 i2 i2 i3 i5 i4 " //
           "i0 i0 i2 cN cN " +
           (isEqualizer ? "i3" : "i2") + " i6 f0 f0 f1 cN i0 cN i1 i0 i0 " + (isEqualizer ? "i2" : "i3") +
           " i0 i0 i1 i0 cY " + //
           "cN cN i1 i4 cN cN i0 " + record + " i0 i0 cN i0 i4 i0 i2 b";
}

TEST(ZKAudioMixerArchives, ReadsSlotsOfAllVersions) {
    // In the records i1 is the track, i5 the peaking equalizer and i0 no processor; a cY at the
    // end means that the slot is bypassed.
    const struct {
        const char* classname;
        int32_t version;
        const char* record;
        bool hasProcessor, isBypassing;
    } cases[] = {
        {"ZKAudioMixerInsert", 0, "i1 i5", true, false},
        {"ZKAudioMixerInsert", 1, "i1 i0", false, false}, // from here on only plug-ins
        {"ZKAudioMixerInsert", 2, "i1 i0 i9", false, false},
        {"ZKAudioMixerInsert", 3, "i1 i0", false, false},
        {"ZKAudioMixerInsert", 4, "i1 i0 cY", false, true},
        {"ZKAudioMixerEqualizer", 0, "", false, false},
        {"ZKAudioMixerEqualizer", 1, "i1 i5", true, false},
        {"ZKAudioMixerEqualizer", 2, "i1 i5 cY", true, true},
    };
    for (const auto& aCase : cases) {
        ZKPoolScope pool;
        auto* track = decode<ZKAudioMixerTrack>(archiveOfSlot(aCase.classname, aCase.version, aCase.record));
        ASSERT_TRUE(track) << aCase.classname << aCase.version;
        ZKAudioMixerInsert* slot =
            track->getNumberOfInserts() ? track->getInsertAtIndex(0) : track->getEqualizerAtIndex(0);
        // An equalizer of version 0 stores nothing, not even its track, so reading the track has
        // to make this link.
        EXPECT_EQ(slot->getTrack(), track);
        EXPECT_EQ(ZKCast<ZKPeakingEqualizer>(slot->getProcessor()) != nullptr, aCase.hasProcessor);
        EXPECT_EQ(slot->isBypassing(), aCase.isBypassing);
        if (ZKCast<ZKAudioMixerEqualizer>(slot) && aCase.hasProcessor) {
            EXPECT_EQ(slot->getProcessor()->getSuperobject(), slot);
        }
    }
}

TEST(ZKAudioMixerArchives, ReadsNoMixerAsAnEffect) {
    ZKPoolScope pool;
    const ZKRef<ZKAudioMixer> mixer = ZKNew<ZKAudioMixer>();
    mixer->_addTrack(ZKNew<ZKAudioMixerTrack>());
    mixer->addEqualizerSlot();
    // A mixer is itself a processor, so it can be handed to a slot. Reading must keep the slot but
    // leave it empty.
    mixer->getTrackAtIndex(0)->getEqualizerAtIndex(0)->setProcessor(ZKNew<ZKAudioMixer>());
    ZKData* archive = ZKNew<ZKArchiver>()->getDataForRootObject(mixer);
    auto* decodedMixer = ZKCast<ZKAudioMixer>(ZKNew<ZKUnarchiver>()->getRootObjectForData(archive));
    ASSERT_TRUE(decodedMixer);
    EXPECT_FALSE(decodedMixer->getTrackAtIndex(0)->getEqualizerAtIndex(0)->getProcessor());
}

TEST(ZKAudioMixerArchives, ReadsAuxesOfBothVersions) {
    ZKPoolScope pool;
    // Object 2 is the reverb, named by the i2 in the aux's record; the newer record below has i0
    // in that place and so no processor.
    const auto* old =
        decode<ZKAudioMixerAux>("i1 i3 i1 i0 *ZKAudioMixerAux i2 i3 *ZKAudioProcessor i3 i1 *ZKSimpleReverb "
                                "i2 i1 i3 i0 f0.25 i2 cY i0 i0 cN i0");
    ASSERT_TRUE(old);
    EXPECT_TRUE(ZKCast<ZKSimpleReverb>(old->getProcessor()));
    EXPECT_EQ(old->getGainFloatValue(), 0.25f);
    EXPECT_TRUE(old->isPreFader());
    const auto* aux = decode<ZKAudioMixerAux>("i1 i1 i1 i1 *ZKAudioMixerAux i1 i1 i0 f0.75 i0 cN");
    ASSERT_TRUE(aux);
    EXPECT_FALSE(aux->getProcessor());
    EXPECT_EQ(aux->getGainFloatValue(), 0.75f);
}

TEST(ZKAudioMixerArchives, MakesDamagedMixersPlay) {
    ZKPoolScope pool;
    // Two groups feed each other. One is there twice, beside something that is no track. Sends and gains are not made
    // of floats, and no number is one that a mixer has.
    const std::string tracks[] = {"i-7 i-1 i9 cN cN i1 i9 f0 f0 f1 cN i1 cN i77 i0 i1 i0 i6 i0 i0 i0 cY ",
                                  "i9 i9 i2 cN cN i0 i8 f0 f0 f1 cN i1 cN i-1 i0 i1 i4 i5 i0 i9 i0 cY ",
                                  "i0 i0 i2 cN cN i0 i0 f0 f0 f1 cN i0 cN i2 i0 i44 i0 i7 i0 i1 i0 cY "};
    // The list of tracks names five objects: 5, 6, 5, 1 and 7. The second 5 and the mixer itself,
    // 1, are dropped, which leaves three tracks. The list of auxes holds only another list and so
    // comes out empty.
    auto* mixer = decode<ZKAudioMixer>("i1 i5 i1 i3 *ZKAudioProcessor i2 i4 *ZKAudioMixer i3 i3 *ZKList "
                                       "i4 i8 *ZKAudioMixerTrack i5 i1 *ZKStorage i9 i2 i3 i3 i3 i4 i4 i4 i5 i5 "
                                       "i0 i0 cN i1 i2000000000 i2 i3 i8 i-5 i-3 i2 "
                                       "cN cN i5 i5 i6 i5 i1 i7 cN cN i1 i2 cN cN i1 i6 " +
                                       tracks[0] + tracks[1] + tracks[2] + "i1 i3 i2 b000000 i2 i2 i2 b00000000");
    ASSERT_TRUE(mixer);
    ASSERT_EQ(mixer->getNumberOfTracks(), 3);
    EXPECT_EQ(mixer->getNumberOfAuxs(), 0);
    EXPECT_EQ(mixer->getNumberOfEqualizers(), 0);
    EXPECT_EQ(mixer->getMainOutChannel(), 0);
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixer->getTracks())) {
        EXPECT_EQ(track->getMixer(), mixer);
        EXPECT_EQ(track->getNumberOfInserts(), mixer->getNumberOfInserts());
        track->setIsMuted(true);
        track->changeIsSolo(true);
    }
    // The archive asks for 2000000000 inserts, and each track has as many slots as the mixer says,
    // so the number has to be limited while reading.
    EXPECT_LE(mixer->getNumberOfInserts(), 64);
    ZKAudioMixerTrack* group = mixer->getTrackAtIndex(0);
    // The groups name each other as objects 6 and 5. After reading, at most one step may lead on
    // to another track, or the sound would go round in a circle.
    EXPECT_FALSE(group->getOutGroupTrack() && group->getOutGroupTrack()->getOutGroupTrack());

    SampleMixer rendering(mixer);
    // The tracks of the archive were muted above, so only this source of level 1 should arrive at
    // the outputs.
    rendering.addSource(1)->setIsSolo(true);
    EXPECT_THAT(rendering.render(), ElementsAre(1, 1));
}

} // namespace
