#include "SampleMixer.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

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

/// Hears of the changes of a mixer.
class Observer : public ZKModelObject {
    ZK_OBJECT(Observer, ZKModelObject)
public:
    void observedObjectDidChange(ZKModelObject* sender, ZKModelObjectChangeKind* kind) override {
        _kinds.push_back(kind);
    }

    std::vector<ZKModelObjectChangeKind*> _kinds;
};
ZK_DESCRIBE(Observer);

class ZKAudioMixerTest : public Test {
protected:
    ZKAudioMixerTest() { mixer->setSuperobject(document); }
    ~ZKAudioMixerTest() noexcept override { document->_undoManager->removeAllActions(); }

    ZKPoolScope pool;
    ZKRef<SampleDocument> document = ZKNew<SampleDocument>();
    SampleMixer mixer;
};

TEST_F(ZKAudioMixerTest, KeepsTracksInOrder) {
    for (const char* title : {"A", "B", "C", "D"})
        mixer.addTrack(ZKAudioMixerAudioTrack, ZKAudioMono, title);
    mixer->setTrackOrder(ZKList::createWithObjects(mixer->getTrackAtIndex(2), mixer->getTrackAtIndex(1)));
    EXPECT_THAT(titlesOf(mixer->getTracks()), ElementsAre("C", "B", "A", "D"));
    mixer->getTrackAtIndex(1)->setIsInvisible(true);
    EXPECT_THAT(titlesOf(mixer->getVisibleTracks()), ElementsAre("C", "A", "D"));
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
    document->_undoManager->closeCurrentFrame();
    mixer->_removeTrack(muted);
    mixer->_removeTrack(track);
    EXPECT_FALSE(mixer->getPermanentlyProcessedTrack());
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0));
    document->undo();
    EXPECT_EQ(mixer->getTrackAtIndex(0), track);
    EXPECT_EQ(mixer->getPermanentlyProcessedTrack(), muted);
    EXPECT_EQ(muted->getMixer(), mixer);
    EXPECT_THAT(mixer.render(), ElementsAre(1.5f, 1.5f));
}

TEST_F(ZKAudioMixerTest, TellsOfChangesOfItsTracksAndAuxes) {
    const ZKRef<Observer> observer = ZKNew<Observer>();
    mixer->addObserverForChangeNotifications(observer);
    ZKAudioMixerTrack* track = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo);
    track->setTitle("Strings"_zk);
    mixer.addAux(nullptr)->setGainFloatValue(1);
    mixer->removeObserverForChangeNotifications(observer);
    EXPECT_THAT(observer->_kinds,
                ElementsAre(ZKAudioMixer::getTracksChangeKind(), ZKAudioMixerTrack::getTitleChangeKind(),
                            ZKAudioMixer::getAuxsChangeKind(), ZKAudioMixerAux::getGainChangeKind()));
    EXPECT_THAT(textsOf(mixer->getOutChannelStringValues()), ElementsAre("Main", "Strings"));
}

TEST_F(ZKAudioMixerTest, KeepsOneAuxAndOneSlotFree) {
    ZKAudioMixerTrack* track = mixer.addSource(1);
    mixer.addSource(1);
    for (int32_t i = 0; i < 3; ++i)
        mixer.addAux(nullptr);
    mixer->getAuxAtIndex(1)->setProcessor(newSource(0));
    mixer->updateFreeSlots();
    EXPECT_EQ(mixer->getNumberOfAuxs(), 2);
    EXPECT_EQ(mixer->getNumberOfInserts(), 1);
    EXPECT_EQ(track->getNumberOfEqualizers(), 1);

    mixer->getAuxAtIndex(0)->setProcessor(newSource(0));
    track->getInsertAtIndex(0)->setProcessor(newSource(0));
    mixer->updateFreeSlots();
    EXPECT_EQ(mixer->getNumberOfAuxs(), 3);
    EXPECT_EQ(mixer->getNumberOfInserts(), 2);
    mixer->addInsertSlot();
    track->getInsertAtIndex(1)->setProcessor(newSource(0));
    track->getInsertAtIndex(0)->setProcessor(nullptr);
    mixer->updateFreeSlots();
    // The free slot goes, wherever it stands.
    EXPECT_EQ(mixer->getNumberOfInserts(), 2);
    EXPECT_TRUE(track->getInsertAtIndex(0)->getProcessor() || track->getInsertAtIndex(1)->getProcessor());
    document->undo();
    EXPECT_EQ(mixer->getNumberOfInserts(), 0);
}

TEST_F(ZKAudioMixerTest, ChoosesTheMainOutput) {
    SampleMixer wide(6);
    wide->setMainOutChannelStringValue("3-4"_zk);
    EXPECT_EQ(wide->getMainOutChannel(), 2);
    wide->setMainOutChannelStringValue("6"_zk);
    EXPECT_EQ(wide->getMainOutChannel(), 2);
    EXPECT_THROW(wide->setMainOutChannel(1, 2), ZKException*);
    EXPECT_THROW(wide->setMainOutChannel(0, 1), ZKException*);
    EXPECT_STREQ(wide->getMainOutChannelStringValue()->getCString(), "3-4");
    // With fewer outputs nothing would sound there.
    wide->stop();
    wide->setOutputChannelFormat(ZKAudioStereo);
    wide->attachToDevice();
    EXPECT_EQ(wide->getMainOutChannel(), 0);
}

TEST_F(ZKAudioMixerTest, HasAPunchRangeWhereBothEndsAreApart) {
    const auto at = [](double seconds) { return ZKAudioTimeStamp::createWithSongTime(seconds); };
    EXPECT_FALSE(mixer->hasPunchRange());
    mixer->setPunchOutTimeStamp(at(2.05));
    EXPECT_TRUE(mixer->hasPunchRange());
    mixer->setPunchInTimeStamp(at(2));
    EXPECT_FALSE(mixer->hasPunchRange());
    mixer->setPunchInTimeStamp(at(1));
    EXPECT_TRUE(mixer->hasPunchRange());
    mixer->setPunchInTimeStamp(ZKNew<ZKAudioTimeStamp>()); // tells no time
    EXPECT_FALSE(mixer->getPunchInTimeStamp());
}

} // namespace
