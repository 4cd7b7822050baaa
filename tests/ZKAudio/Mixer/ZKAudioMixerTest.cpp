/*
 * Checks what a mixer keeps besides sound: the order of tracks, groups, effect slots, sends,
 * outputs, punch times and its device, and how undo and preferences change them. In the fixture
 * the mixer belongs to a document, so its changes land in that document's undo manager. Changes
 * made without closeCurrentFrame() between them are undone in one step, so a test closes the frame
 * after its preparations to undo only what follows. Titles, change kinds and rendered levels show
 * the outcome. Tests of devices and preferences do without the fixture.
 */
#include "SampleMixer.h"
#include "ZKAudio/PlugIns/ZKAudioMissingPlugIn.h"
#include "tests/Platform/TestFolder.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Copies the texts, so that matchers compare contents rather than pointers.
std::vector<std::string> textsOf(ZKList* strings) {
    std::vector<std::string> texts;
    for (ZKString* string : ZKEach<ZKString>(strings))
        texts.emplace_back(string->getCString());
    return texts;
}

std::vector<std::string> titlesOf(ZKList* tracks) {
    std::vector<std::string> titles;
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(tracks))
        titles.emplace_back(track->getTitle()->getCString());
    return titles;
}

// Hears of the changes of a mixer.
class Observer : public ZKModelObject {
    ZK_OBJECT(Observer, ZKModelObject)
public:
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override {
        // The sender is dropped; what counts is which kinds arrive and in what order.
        _kinds.push_back(kind);
    }

    // Kinds are compared by address with what the static getters of the mixer, track and aux
    // classes return.
    std::vector<ZKModelObjectChangeKind*> _kinds;
};
ZK_DESCRIBE(Observer);

class ZKAudioMixerTest : public Test {
protected:
    // Without the document above it, the mixer would have no undo manager to record its changes.
    ZKAudioMixerTest() { mixer->setSuperobject(document); }
    // Undo actions reach tracks and auxes of the mixer, which is destroyed before the document.
    // They are dropped while all of it still exists.
    ~ZKAudioMixerTest() override { document->_undoManager->removeAllActions(); }

    ZKPoolScope pool;
    ZKRef<SampleDocument> document = ZKNew<SampleDocument>();
    SampleMixer mixer;
};

TEST_F(ZKAudioMixerTest, KeepsTracksInOrder) {
    for (const char* title : {"A", "B", "C", "D"})
        mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioMono, title);
    // The list names only C and B. They come first in this order, and the tracks it leaves out
    // follow as they stood: A, then D.
    mixer->setTrackOrder(ZKList::createWithObjects(mixer->getTrackAtIndex(2), mixer->getTrackAtIndex(1)));
    EXPECT_THAT(titlesOf(mixer->getTracks()), ElementsAre("C", "B", "A", "D"));
    // Index 1 is B by now, since the order has changed.
    mixer->getTrackAtIndex(1)->setIsInvisible(true);
    EXPECT_THAT(titlesOf(mixer->getVisibleTracks()), ElementsAre("C", "A", "D"));
    // No frame was closed, so adding, ordering and hiding are one step, which leaves an empty
    // mixer; the redo has to bring all of it back.
    document->undo();
    EXPECT_THAT(titlesOf(mixer->getTracks()), IsEmpty());
    document->_undoManager->redo();
    EXPECT_THAT(titlesOf(mixer->getVisibleTracks()), ElementsAre("C", "A", "D"));
}

TEST_F(ZKAudioMixerTest, BringsRemovedTracksBack) {
    ZKAudioMixerTrack* track = mixer.addSource(1);
    ZKAudioMixerTrack* muted = mixer.addSource(0.5f);
    muted->setIsMuted(true);
    mixer->setPermanentlyProcessedTrack(muted);
    // Keeps the preparations out of the undo below, which must only bring the two tracks back.
    document->_undoManager->closeCurrentFrame();
    mixer->_removeTrack(muted);
    mixer->_removeTrack(track);
    // A removed track must not go on being processed, so the mixer lets go of it. Undo has to
    // restore this too, not just the list.
    EXPECT_FALSE(mixer->getPermanentlyProcessedTrack());
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0));
    document->undo();
    // The tracks were removed from the back to the front and return the other way round, so each
    // finds its former index.
    EXPECT_EQ(mixer->getTrackAtIndex(0), track);
    EXPECT_EQ(mixer->getPermanentlyProcessedTrack(), muted);
    EXPECT_EQ(muted->getMixer(), mixer);
    // 1 + 0.5: the muted track sounds as well, being the permanently processed one.
    EXPECT_THAT(mixer.render(), ElementsAre(1.5f, 1.5f));
}

TEST_F(ZKAudioMixerTest, OrdersTheTracksThatItHas) {
    for (const char* title : {"A", "B", "C"})
        mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioMono, title);
    // A copy, because reverse() changes the list itself, and because the former order has to
    // outlast the changes below. It reads C, B, A.
    const ZKRef<ZKList> formerTracks = ZKList::createWithList(mixer->getTracks());
    formerTracks->reverse();
    mixer->_removeTrack(mixer->getTrackAtIndex(1));
    mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioMono, "D");
    mixer->_setTrackOrder(formerTracks); // as undo does
    // B is in the list but no longer in the mixer, so it is passed over and not brought back. D is
    // in the mixer but not in the list and goes to the end.
    EXPECT_THAT(titlesOf(mixer->getTracks()), ElementsAre("C", "A", "D"));
}

TEST_F(ZKAudioMixerTest, LetsTheTracksOfARemovedGroupBeHeard) {
    ZKAudioMixerTrack* group = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Strings");
    ZKAudioMixerTrack* member = mixer.addSource(0.5f);
    member->setOutChannelStringValue("Strings"_zk);
    document->_undoManager->closeCurrentFrame();
    mixer->_removeTrack(group);
    // The first pass looks at the removal itself, the second at its redo, which has to reroute the
    // member just the same.
    for (int32_t i = 0; i < 2; ++i) {
        // A route to a group that is gone would make the member silent, so it falls back to the
        // main output.
        EXPECT_EQ(member->getOutChannelStringValue()->getUTF8String(), "Main");
        EXPECT_THAT(mixer.render(), ElementsAre(0.5f, 0.5f));
        document->undo();
        EXPECT_EQ(member->getOutGroupTrack(), group);
        EXPECT_THAT(mixer.render(), ElementsAre(0.5f, 0.5f));
        document->_undoManager->redo();
    }
}

TEST_F(ZKAudioMixerTest, TakesChosenEffectsBackWithTheirRows) {
    ZKAudioMixerTrack* track = mixer.addSource(1);
    // Makes the free insert and the free aux that the next lines fetch; there are none before.
    mixer->updateFreeSlots();
    ZKAudioMixerInsert* insert = track->getInsertAtIndex(0);
    ZKAudioMixerAux* aux = mixer->getAuxAtIndex(0);
    const auto choose = [&](auto* slot) {
        // Closed before the choice and not after it, so that the effect and the free row added
        // because of it are undone together.
        document->_undoManager->closeCurrentFrame();
        slot->setProcessor(newSource(1));
        mixer->updateFreeSlots();
    };
    choose(insert);
    choose(aux);
    const ZKRef<ZKAudioProcessor> effect = insert->getProcessor();
    EXPECT_EQ(mixer->getNumberOfInserts(), 2);
    EXPECT_EQ(mixer->getNumberOfAuxs(), 2);
    // Takes back the later choice only: the aux loses its effect and its extra row, and the insert
    // is left alone.
    document->undo();
    EXPECT_FALSE(aux->getProcessor());
    EXPECT_EQ(mixer->getNumberOfAuxs(), 1);
    document->undo();
    EXPECT_FALSE(insert->getProcessor());
    EXPECT_EQ(mixer->getNumberOfInserts(), 1);
    document->_undoManager->redo();
    // Redo has to return the same effect object, with whatever was set in it, and not a new one.
    EXPECT_EQ(insert->getProcessor(), effect);
    EXPECT_EQ(mixer->getNumberOfInserts(), 2);
}

// A song from a machine that has them.
TEST_F(ZKAudioMixerTest, KeepsThePlacesOfMissingPlugIns) {
    ZKAudioMixerTrack* track = mixer.addSource(0.5f);
    ZKAudioMixerTrack* instrument = mixer.addTrack(ZKAudioMixerInstrumentTrack, ZKAudioMono);
    const auto newMissing = [] { return ZKAudioMissingPlugIn::createWithIdentifier("Famous Compressor"_zk); };
    mixer->updateFreeSlots();
    track->getInsertAtIndex(0)->setProcessor(newMissing());
    mixer->getAuxAtIndex(0)->setProcessor(newMissing());
    track->setAuxGainFloatValueAtIndex(1, 0);
    instrument->setOutProcessor(newMissing());
    // Changing the format must not drop the plug-in although it cannot run; the check of
    // getOutProcessor() below is for this.
    instrument->setChannelFormat(ZKAudioStereo);
    mixer->updateFreeSlots();
    EXPECT_TRUE(instrument->getOutProcessor());
    // A missing plug-in occupies its slot, so one more is free behind it. Were it counted as free,
    // updateFreeSlots() could remove it and the song would lose its place.
    EXPECT_EQ(mixer->getNumberOfInserts(), 2);
    EXPECT_EQ(mixer->getNumberOfAuxs(), 2);
    // The insert lets the track through unchanged, the send at full gain returns nothing, and the
    // instrument is silent.
    EXPECT_THAT(mixer.render(), ElementsAre(0.5f, 0.5f)) << "like free places";
}

TEST_F(ZKAudioMixerTest, GivesTracksTheirSlotsOnce) {
    // The slots are added while there is no track, so a track that comes later has to be given
    // them.
    mixer->addInsertSlot();
    mixer->addEqualizerSlot();
    document->_undoManager->closeCurrentFrame();
    const ZKAudioMixerTrack* track = mixer.addSource(1);
    document->undo();
    document->_undoManager->redo();
    EXPECT_EQ(mixer->getTrackAtIndex(0), track);
    // Redo adds a track that already has its slots. Giving them once more would make two of each.
    EXPECT_EQ(track->getNumberOfInserts(), 1);
    EXPECT_EQ(track->getNumberOfEqualizers(), 1);
}

TEST_F(ZKAudioMixerTest, LeavesASendOffThatWasSilentMeanwhile) {
    ZKAudioMixerTrack* track = mixer.addSource(1);
    mixer.addAux(nullptr);
    track->setAuxGainFloatValueAtIndex(0.5f, 0);
    track->setIsAuxBypassingAtIndex(true, 0);
    document->_undoManager->closeCurrentFrame();
    // The drag passes through 0 and ends above it, all in one frame. Undo has to go back to the
    // state before it, the bypass included, and not just to a gain of 0.5.
    for (const float gain : {0.2f, 0.0f, 0.3f}) // as the user drags it
        track->setAuxGainFloatValueAtIndex(gain, 0);
    document->undo();
    EXPECT_EQ(track->getAuxGainFloatValueAtIndex(0), 0.5f);
    EXPECT_TRUE(track->isAuxBypassingAtIndex(0));
}

TEST_F(ZKAudioMixerTest, BringsSendsBackWithTheirAux) {
    ZKAudioMixerTrack* track = mixer.addSource(1);
    // One send is on and one is bypassed, since the gain alone would not tell them apart after
    // undo.
    ZKAudioMixerTrack* bypassing = mixer.addSource(1);
    ZKAudioMixerAux* aux = mixer.addAux(nullptr);
    track->setAuxGainFloatValueAtIndex(0.25f, 0);
    bypassing->setAuxGainFloatValueAtIndex(0.75f, 0);
    bypassing->setIsAuxBypassingAtIndex(true, 0);
    document->_undoManager->closeCurrentFrame();
    mixer->_removeAux(aux);
    // Undoing twice with a redo between them shows that removing the aux again saves the sends
    // again.
    for (int32_t i = 0; i < 2; ++i) {
        document->undo();
        EXPECT_EQ(track->getAuxGainFloatValueAtIndex(0), 0.25f);
        EXPECT_TRUE(track->isSendingToAuxAtIndex(0));
        EXPECT_EQ(bypassing->getAuxGainFloatValueAtIndex(0), 0.75f);
        EXPECT_TRUE(bypassing->isAuxBypassingAtIndex(0));
        document->_undoManager->redo();
        EXPECT_EQ(mixer->getNumberOfAuxs(), 0);
    }
}

TEST_F(ZKAudioMixerTest, TellsOfChangesOfItsTracksAndAuxes) {
    const ZKRef<Observer> observer = ZKNew<Observer>();
    // The observer is added to the mixer only, yet hears what happens to tracks and auxes, because
    // the mixer passes their changes on.
    mixer->addObserverForChangeNotifications(observer);
    ZKAudioMixerTrack* track = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo);
    track->setTitle("Strings"_zk);
    mixer.addAux(nullptr)->setGainFloatValue(1);
    mixer->removeObserverForChangeNotifications(observer);
    // Each action is reported once, in the order in which they were made.
    EXPECT_THAT(observer->_kinds,
                ElementsAre(ZKAudioMixer::getTracksChangeKind(), ZKAudioMixerTrack::getTitleChangeKind(),
                            ZKAudioMixer::getAuxsChangeKind(), ZKAudioMixerAux::getGainChangeKind()));
    // A group can be chosen as an output under its current title.
    EXPECT_THAT(textsOf(mixer->getOutChannelStringValues()), ElementsAre("Main", "Strings"));
}

TEST_F(ZKAudioMixerTest, KeepsOneAuxAndOneSlotFree) {
    ZKAudioMixerTrack* track = mixer.addSource(1);
    mixer.addSource(1);
    for (int32_t i = 0; i < 3; ++i)
        mixer.addAux(nullptr);
    mixer->getAuxAtIndex(1)->setProcessor(newSource(0));
    mixer->updateFreeSlots();
    // Of the three auxes one is in use and two are free; one of the free ones goes. Inserts and
    // equalizers had no slots at all and got one each.
    EXPECT_EQ(mixer->getNumberOfAuxs(), 2);
    EXPECT_EQ(mixer->getNumberOfInserts(), 1);
    EXPECT_EQ(track->getNumberOfEqualizers(), 1);

    // Fills the aux that was left free. Three afterwards means that both are now in use and a new
    // free one was added.
    mixer->getAuxAtIndex(0)->setProcessor(newSource(0));
    track->getInsertAtIndex(0)->setProcessor(newSource(0));
    mixer->updateFreeSlots();
    EXPECT_EQ(mixer->getNumberOfAuxs(), 3);
    EXPECT_EQ(mixer->getNumberOfInserts(), 2);
    // Makes a third insert slot. After the next two lines the first and last are free and the
    // middle one is used, so one free slot is too many.
    mixer->addInsertSlot();
    track->getInsertAtIndex(1)->setProcessor(newSource(0));
    track->getInsertAtIndex(0)->setProcessor(nullptr);
    mixer->updateFreeSlots();
    // The free slot goes, wherever it stands.
    EXPECT_EQ(mixer->getNumberOfInserts(), 2);
    // Which of the free slots goes is left open; the used one just has to survive at either place.
    EXPECT_TRUE(track->getInsertAtIndex(0)->getProcessor() || track->getInsertAtIndex(1)->getProcessor());
    document->undo();
    EXPECT_EQ(mixer->getNumberOfInserts(), 0);
}

TEST_F(ZKAudioMixerTest, ChoosesTheMainOutput) {
    SampleMixer wide(6);
    wide->setMainOutChannelStringValue("3-4"_zk);
    EXPECT_EQ(wide->getMainOutChannel(), 2);
    // Only a pair can be the main output. A name that does not fit is ignored and the former
    // choice stays.
    wide->setMainOutChannelStringValue("6"_zk);
    EXPECT_EQ(wide->getMainOutChannel(), 2);
    // The calls with numbers throw instead: a pair has to begin at an even index, and a single
    // channel is refused. Neither may change the choice, as the last line shows.
    EXPECT_THROW(wide->setMainOutChannel(1, 2), ZKException*);
    EXPECT_THROW(wide->setMainOutChannel(0, 1), ZKException*);
    EXPECT_STREQ(wide->getMainOutChannelStringValue()->getCString(), "3-4");
}

TEST_F(ZKAudioMixerTest, KeepsWhatTheOutputsOfAWiderDeviceHad) {
    SampleMixer wide(6);
    wide->setMainOutChannel(2, 2);
    wide->setGainForOutputChannelAtIndex(0.5f, 0);
    wide->setGainForOutputChannelAtIndex(0.25f, 3);
    // Imitates a change of device: the mixer is stopped, gets a bus with another number of
    // channels and is attached again.
    const auto useOutputs = [&](int32_t count) {
        wide->stop();
        wide->setOutputChannelFormat(ZKAudioBus | count);
        wide->attachToDevice();
        EXPECT_EQ(wide->getNumberOfOutputChannels(), count);
    };
    // The main pair was 3-4, which two outputs do not have, so the first pair takes over for now.
    useOutputs(2); // nothing would sound at the pair that was chosen
    EXPECT_EQ(wide->getMainOutChannel(), 0);
    useOutputs(0); // of a device without a driver
    useOutputs(6);
    // The choice and the gains of channels that were gone for a while are remembered, even across
    // a device without any output.
    EXPECT_EQ(wide->getMainOutChannel(), 2);
    EXPECT_EQ(wide->getGainForOutputChannelAtIndex(0), 0.5f);
    EXPECT_EQ(wide->getGainForOutputChannelAtIndex(3), 0.25f);
}

TEST_F(ZKAudioMixerTest, HasAPunchRangeWhereBothEndsAreApart) {
    const auto at = [](double seconds) { return ZKAudioTimeStamp::createWithSongTime(seconds); };
    EXPECT_FALSE(mixer->hasPunchRange());
    // One end is enough for a range; the other side is then open.
    mixer->setPunchOutTimeStamp(at(2.05));
    EXPECT_TRUE(mixer->hasPunchRange());
    mixer->setPunchInTimeStamp(at(2));
    // The ends are only 0.05 s apart, too close to count as a range.
    EXPECT_FALSE(mixer->hasPunchRange());
    mixer->setPunchInTimeStamp(at(1));
    EXPECT_TRUE(mixer->hasPunchRange());
    mixer->setPunchInTimeStamp(ZKNew<ZKAudioTimeStamp>()); // tells no time
    EXPECT_FALSE(mixer->getPunchInTimeStamp());
}

// Three outputs and two inputs.
class OddDevice : public ZKAudioNullDevice {
    ZK_OBJECT(OddDevice, ZKAudioNullDevice)
public:
    // Odd on the output side, so the last pair lacks its right channel.
    int32_t getMaximumInputChannelCount() override { return 2; }
    int32_t getMaximumOutputChannelCount() override { return 3; }
};
ZK_DESCRIBE(OddDevice);

TEST(ZKAudioMixerDevice, NamesItsChannelsAndRunsWithIt) {
    ZKPoolScope pool;
    const ZKRef<OddDevice> device = ZKNew<OddDevice>();
    const ZKRef<ZKAudioMixer> mixer = ZKNew<ZKAudioMixer>();
    const ZKRef<Observer> observer = ZKNew<Observer>();
    mixer->addObserverForChangeNotifications(observer);
    // The device joins before its channels are set, so the mixer has to hear of each count as it
    // changes.
    mixer->setDevice(device);
    device->setDeviceInputChannelCount(2);
    device->setDeviceOutputChannelCount(3);
    // Removed before the device runs, so the list holds only the changes made by the setup.
    mixer->removeObserverForChangeNotifications(observer);
    EXPECT_THAT(observer->_kinds,
                ElementsAre(ZKAudioMixer::getAudioDeviceChangeKind(), ZKAudioMixer::getInputChannelCountChangeKind(),
                            ZKAudioMixer::getOutputChannelCountChangeKind()));
    EXPECT_THAT(textsOf(mixer->getInChannelStringValues()), ElementsAre("1", "2", "1-2"));
    // Single channels come before pairs, and the third output still gets a pair, "3-4", although
    // there is no fourth.
    EXPECT_THAT(textsOf(mixer->getOutChannelStringValues()), ElementsAre("Main", "1", "2", "3", "1-2", "3-4"));
    EXPECT_THAT(textsOf(mixer->getOutChannelPairStringValues()), ElementsAre("1-2", "3-4"));

    device->open();
    device->run();
    EXPECT_TRUE(mixer->isRunning());
    EXPECT_EQ(mixer->getBufferSize(), device->getBufferSize());
    // It also joins a device that runs, and stops when it leaves.
    const ZKRef<ZKAudioMixer> other = ZKNew<ZKAudioMixer>();
    // The device goes on running; only the mixer stops, and the device is free for the other one.
    mixer->setDevice(nullptr);
    EXPECT_FALSE(mixer->isRunning());
    other->setDevice(device);
    EXPECT_TRUE(other->isRunning());
    device->stop();
    EXPECT_FALSE(other->isRunning());
    // Leaves the device before both are destroyed at the end of the test.
    other->setDevice(nullptr);
}

TEST(ZKAudioMixerPreferences, ChooseOutputsInputsAndFiles) {
    ZKPoolScope pool;
    const TestFolder folder;
    // Points the preferences to a file in the test folder before anything is set, so those of the
    // user are not touched.
    ZKPreferences::setPreferencesFilePath(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / "Preferences.plist")));
    const auto prefer = [](const char* key, ZKObject* value) {
        ZKPreferences::getDefaultPreferences()->setObjectForKey(value, ZKString::createStaticWithConstCString(key));
        // Change notifications are queued. Firing them here makes mixers and tracks follow before
        // the next check.
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    };
    prefer("ZKAudioMixerDefaultMainOut", ZKNumber::createWithInt(2));
    prefer("ZKAudioMixerDefaultMasterGain", ZKNumber::createWithFloat(0.5f));
    prefer("ZKAudioMixerDefaultInput", ZKNumber::createWithInt(4));
    // Made after the preferences are set, so the mixer starts with them. The changes further down
    // reach it while it is in use.
    SampleMixer mixer(4);
    ZKAudioMixerTrack* track = mixer.addSource(1);
    EXPECT_EQ(track->getInFirstChannel(), 4);
    // Main output 2, counted from 0, is the third channel, and the source of 1 is halved by the
    // master gain.
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0, 0.5f, 0.5f));
    prefer("ZKAudioMixerDefaultInput", ZKNumber::createWithInt(7));
    // The track already exists and follows the new default, as no input was chosen for it.
    EXPECT_STREQ(track->getInChannelStringValue()->getCString(), "7-8");
    // An odd index, a negative one and one beyond the four outputs: each falls back to the first
    // pair, while the master gain stays.
    for (const int32_t unusable : {1, -2, 4}) {
        prefer("ZKAudioMixerDefaultMainOut", ZKNumber::createWithInt(unusable));
        EXPECT_THAT(mixer.render(), ElementsAre(0.5f, 0.5f, 0, 0));
    }

    EXPECT_EQ(mixer->getRecordingFileFormat(), ZKSoundFileWAVE);
    EXPECT_EQ(mixer->getRecordingSampleFormat(), ZKAudioInt16);
    prefer("ZKAudioMixerDefaultSoundFileFormat", "AIFF"_zk);
    prefer("ZKAudioMixerDefaultSoundFileChannelFormat", ZKNumber::createWithInt(24));
    EXPECT_EQ(mixer->getRecordingFileFormat(), ZKSoundFileAIFF);
    EXPECT_EQ(mixer->getRecordingSampleFormat(), ZKAudioInt24);
    prefer("ZKAudioMixerDefaultSoundFileSampleFormat", ZKNumber::createWithInt(ZKAudioFloat32));
    // The preference for 24 bits is still set here, so the sample format's own key goes before it.
    EXPECT_EQ(mixer->getRecordingSampleFormat(), ZKAudioFloat32);
    // Other tests want what everybody has at first.
    for (const char* key : {"ZKAudioMixerDefaultMainOut", "ZKAudioMixerDefaultMasterGain", "ZKAudioMixerDefaultInput",
                            "ZKAudioMixerDefaultSoundFileFormat", "ZKAudioMixerDefaultSoundFileChannelFormat",
                            "ZKAudioMixerDefaultSoundFileSampleFormat"})
        prefer(key, nullptr);
}

} // namespace
