/*
 * Checks how one track of a mixer answers to edits, by reading its state, by rendering a few
 * samples, and by going back and forth through the undo manager of the document that holds the
 * mixer. The sources give constant levels that differ, so the sum that is rendered tells which of
 * them were heard. Tests of undo close the current frame before an edit, so that one undo takes
 * back that edit and not the preparations as well.
 */
#include "SampleMixer.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZKAudioMixerTrackTest : public Test {
protected:
    // The track is already there by now, as member initializers run before this body. Later edits
    // find the document through the mixer's superobject.
    ZKAudioMixerTrackTest() { mixer->setSuperobject(document); }
    // Runs before the members go, so the undo actions are dropped while the track and the mixer
    // they may refer to still exist.
    ~ZKAudioMixerTrackTest() override { document->_undoManager->removeAllActions(); }

    ZKPoolScope pool;
    ZKRef<SampleDocument> document = ZKNew<SampleDocument>();
    SampleMixer mixer;
    ZKAudioMixerTrack* track = mixer.addSource(1);
};

TEST_F(ZKAudioMixerTrackTest, CanBeEditedBackAndForth) {
    using Edit = void (*)(ZKAudioMixerTrack * track);
    using Value = std::string (*)(ZKAudioMixerTrack * track);
    mixer.addAux(nullptr);
    mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Group");
    // Each case pairs an edit with a reader that turns the edited value into text, so that one
    // loop can compare values of different types. An edit has to change the value, or the case
    // fails. The title may be null and then reads as an empty text.
    const struct {
        Edit edit;
        Value getValue;
    } cases[] = {
        {[](auto* t) { t->setTitle("Bass"_zk); },
         [](auto* t) { return std::string(t->getTitle() ? t->getTitle()->getCString() : ""); }},
        {[](auto* t) { t->setGainFloatValue(2); }, [](auto* t) { return std::to_string(t->getGainFloatValue()); }},
        {[](auto* t) { t->setPanFloatValue(-1); }, [](auto* t) { return std::to_string(t->getPanFloatValue()); }},
        {[](auto* t) { t->setChannelFormat(1); }, [](auto* t) { return std::to_string(t->getChannelFormat()); }},
        {[](auto* t) { t->setOutProcessor(nullptr); }, [](auto* t) { return std::to_string(!t->getOutProcessor()); }},
        {[](auto* t) { t->setIsMuted(true); }, [](auto* t) { return std::to_string(t->isMuted()); }},
        {[](auto* t) { t->setIsSolo(true); }, [](auto* t) { return std::to_string(t->isSolo()); }},
        {[](auto* t) { t->setIsRecording(true); }, [](auto* t) { return std::to_string(t->isRecording()); }},
        {[](auto* t) { t->setIsInvisible(true); }, [](auto* t) { return std::to_string(t->isInvisible()); }},
        {[](auto* t) { t->setIsRoutedToMainOut(false); },
         [](auto* t) { return std::to_string(t->isRoutedToMainOut()); }},
        {[](auto* t) { t->setInChannels(4, 2); },
         [](auto* t) { return std::string(t->getInChannelStringValue()->getCString()); }},
        {[](auto* t) { t->setOutChannelStringValue("Group"_zk); },
         [](auto* t) { return std::string(t->getOutChannelStringValue()->getCString()); }},
        {[](auto* t) { t->setOutChannelStringValue("4"_zk); },
         [](auto* t) {
             // Both numbers are in the text, so that undo has to bring back the first channel as
             // well as the count.
             return std::to_string(t->getOutFirstChannel()) + '+' + std::to_string(t->getOutChannelCount());
         }},
        {[](auto* t) { t->setAuxGainFloatValueAtIndex(2, 0); },
         [](auto* t) { return std::to_string(t->getAuxGainFloatValueAtIndex(0)); }},
        {[](auto* t) { t->addInsertSlot(); }, [](auto* t) { return std::to_string(t->getNumberOfInserts()); }},
        {[](auto* t) { t->addEqualizerSlot(); }, [](auto* t) { return std::to_string(t->getNumberOfEqualizers()); }},
    };
    for (const auto& [edit, getValue] : cases) {
        const std::string before = getValue(track);
        // Ends the undo frame of the preparations or of the case before, so that undo() takes back
        // this edit alone.
        document->_undoManager->closeCurrentFrame();
        edit(track);
        const std::string after = getValue(track);
        EXPECT_NE(after, before);
        document->undo();
        EXPECT_EQ(getValue(track), before);
        document->_undoManager->redo();
        EXPECT_EQ(getValue(track), after);
        // Leaves the track as the case found it, so that the cases don't build on each other.
        document->undo();
    }
}

TEST_F(ZKAudioMixerTrackTest, ReturnsToItsGroupWhateverThatIsCalled) {
    // Two groups share a title and one has none, so a title can't tell which group to return to.
    // Undo has to bring back the very object.
    for (const char* title : {"Same", "Same", static_cast<const char*>(nullptr)}) {
        ZKAudioMixerTrack* group = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, title);
        track->setOutGroupTrack(group);
        // Belongs to the state before the edit, since the frame is closed only afterwards. Undo
        // must therefore return to the group without switching the main output on.
        track->setIsRoutedToMainOut(false);
        for (const char* route : {"Main", "3-4"}) {
            document->_undoManager->closeCurrentFrame();
            track->setOutChannelStringValue(ZKString::createWithCString(route));
            document->undo();
            EXPECT_EQ(track->getOutGroupTrack(), group);
            EXPECT_FALSE(track->isRoutedToMainOut());
            document->_undoManager->redo();
            EXPECT_STREQ(track->getOutChannelStringValue()->getCString(), route);
            // Puts the track back into its group, from which the next route starts.
            document->undo();
        }
    }
}

TEST_F(ZKAudioMixerTrackTest, IsHeardAsItsButtonsSay) {
    ZKAudioMixerTrack* other = mixer.addSource(0.5f);
    ZKAudioMixerTrack* invisible = mixer.addSource(0.25f);
    invisible->setIsInvisible(true);
    // 1 + 0.5 + 0.25, all three sources.
    EXPECT_THAT(mixer.render(), ElementsAre(1.75f, 1.75f));
    track->setIsMuted(true);
    invisible->setIsMuted(true);
    // The muted track is gone, but the invisible one is still heard in spite of its mute: 0.5 +
    // 0.25. Once it is visible its mute counts, and 0.5 is left.
    EXPECT_THAT(mixer.render(), ElementsAre(0.75f, 0.75f));
    invisible->setIsInvisible(false);
    EXPECT_THAT(mixer.render(), ElementsAre(0.5f, 0.5f));
    invisible->setIsInvisible(true);
    // The track is still muted, and solo wins over that: 1 + 0.25 for the invisible track, which
    // solo doesn't silence either. The permanently processed track then adds its 0.5.
    track->setIsSolo(true);
    EXPECT_THAT(mixer.render(), ElementsAre(1.25f, 1.25f));
    mixer->setPermanentlyProcessedTrack(other);
    EXPECT_THAT(mixer.render(), ElementsAre(1.75f, 1.75f));
    mixer->setPermanentlyProcessedTrack(nullptr);
    // A solo track silences also those that come, and nobody any more when it goes.
    ZKAudioMixerTrack* added = mixer.addSource(2);
    EXPECT_THAT(mixer.render(), ElementsAre(1.25f, 1.25f));
    mixer->_removeTrack(track);
    // Without the only solo track the others are back: 0.5 + 0.25 + 2. The mute by the application
    // then takes the 2 away.
    EXPECT_THAT(mixer.render(), ElementsAre(2.75f, 2.75f));
    added->setIsApplicationMuted(true);
    EXPECT_THAT(mixer.render(), ElementsAre(0.75f, 0.75f));
    // A mixdown holds what is chosen for it, whatever the buttons say, and whose equalizer is shown.
    mixer->setPermanentlyProcessedTrack(other);
    mixer->setRecordingMode(ZKAudioMixer::MixdownRecording);
    added->setIsSelectedForExport(true);
    // Only the chosen track is left, with its 2, though the application still mutes it. Neither
    // the permanently processed 0.5 nor the invisible 0.25 is added.
    EXPECT_THAT(mixer.render(), ElementsAre(2, 2));
}

TEST_F(ZKAudioMixerTrackTest, MutesAndSoloesWithItsGroup) {
    ZKAudioMixerTrack* outer = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Outer");
    ZKAudioMixerTrack* inner = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Inner");
    ZKAudioMixerTrack* second = mixer.addSource(0.5f);
    inner->setOutGroupTrack(outer);
    track->setOutGroupTrack(inner);
    second->setOutGroupTrack(inner);

    // Muting goes down through nested groups to their members. It doesn't go up: a member that is
    // unmuted leaves its group muted.
    outer->changeIsMuted(true);
    EXPECT_TRUE(inner->isMuted() && track->isMuted() && second->isMuted());
    track->changeIsMuted(false);
    EXPECT_TRUE(inner->isMuted());
    outer->changeIsMuted(false);

    // Solo goes up to the groups around a track, as they have to pass its sound on, but not across
    // to its neighbour. So only the 1 is heard, without the 0.5.
    track->changeIsSolo(true);
    EXPECT_TRUE(inner->isSolo() && outer->isSolo());
    EXPECT_FALSE(second->isSolo());
    EXPECT_THAT(mixer.render(), ElementsAre(1, 1));
    second->changeIsSolo(true);
    // The groups stay solo as long as one member is, and lose it with the last.
    track->changeIsSolo(false);
    EXPECT_TRUE(inner->isSolo() && outer->isSolo());
    second->changeIsSolo(false);
    EXPECT_FALSE(inner->isSolo() || outer->isSolo());
    // The exception is thrown as a pointer, so the expected type is a pointer too.
    EXPECT_THROW(track->updateSoloFromMemberTracks(true), ZKException*);
}

TEST_F(ZKAudioMixerTrackTest, TakesItsSoloAlongToAnotherGroup) {
    ZKAudioMixerTrack* first = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "First");
    ZKAudioMixerTrack* second = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Second");
    // The track is solo before it has a group. Hearing it in "First" shows that the group took
    // over the solo; on the way to the second group the first one has to give it up.
    track->changeIsSolo(true);
    track->setOutChannelStringValue("First"_zk);
    EXPECT_THAT(mixer.render(), ElementsAre(1, 1));
    track->setOutGroupTrack(second);
    EXPECT_TRUE(second->isSolo());
    EXPECT_FALSE(first->isSolo());
    EXPECT_THAT(mixer.render(), ElementsAre(1, 1));
}

TEST_F(ZKAudioMixerTrackTest, IsInAMixdownThroughItsGroups) {
    ZKAudioMixerTrack* group = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Group");
    ZKAudioMixerTrack* other = mixer.addSource(0.5f);
    track->setOutGroupTrack(group);
    other->setOutGroupTrack(group);
    // A group that is chosen alone brings all its members, 1 + 0.5. Chosen together with a member
    // it adds nothing beyond that member, so the third row stays at 1.
    const struct {
        std::vector<ZKAudioMixerTrack*> chosen;
        float level;
    } rows[] = {{{track}, 1}, {{other}, 0.5f}, {{track, group}, 1}, {{group}, 1.5f}, {{}, 0}};
    for (const auto& row : rows) {
        for (ZKAudioMixerTrack* each : {track, other, group})
            each->setIsSelectedForExport(std::ranges::find(row.chosen, each) != row.chosen.end());
        // The choice is made before the mixdown begins. The mode goes back to NoRecording after
        // each row, so that every row starts a mixdown of its own.
        mixer->setRecordingMode(ZKAudioMixer::MixdownRecording);
        EXPECT_THAT(mixer.render(), Each(row.level)) << row.chosen.size();
        mixer->setRecordingMode(ZKAudioMixer::NoRecording);
    }
}

TEST_F(ZKAudioMixerTrackTest, KeepsWhatItWasWhenTextsTellNothing) {
    track->setOutChannelStringValue("3-4"_zk);
    // An empty text names no output, and "Guitar" below names no input, so the earlier channels
    // stay.
    track->setOutChannelStringValue(""_zk);
    EXPECT_STREQ(track->getOutChannelStringValue()->getCString(), "3-4");
    track->setInChannelStringValue("2"_zk);
    track->setInChannelStringValue("Guitar"_zk);
    EXPECT_STREQ(track->getInChannelStringValue()->getCString(), "2");

    ZKAudioMixerTrack* group = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Group");
    // "Main" is the text that routes a track to the main output, so a group can't take it as its
    // title.
    group->setTitle("Main"_zk);
    EXPECT_STREQ(group->getTitle()->getCString(), "Group");
    EXPECT_THROW(track->setChannelFormat(ZKAudioQuad), ZKException*);
}

TEST_F(ZKAudioMixerTrackTest, LetsGoOfInstrumentsThatCannotFollowItsFormat) {
    class MonoInstrument : public SampleProcessor {
    public:
        bool supportsChannelFormats(int32_t input, int32_t output) override { return output == ZKAudioMono; }
    };
    ZKAudioMixerTrack* instrumentTrack = mixer.addTrack(ZKAudioMixerInstrumentTrack, ZKAudioMono);
    // This reference keeps the instrument alive after the track has let go of it, so that it can
    // still be asked whether it runs.
    const ZKRef<SampleProcessor> instrument = ZKNew<MonoInstrument>();
    instrumentTrack->setOutProcessor(instrument);
    EXPECT_TRUE(instrument->isRunning());
    instrumentTrack->setChannelFormat(ZKAudioStereo);
    EXPECT_FALSE(instrumentTrack->getOutProcessor());
    EXPECT_FALSE(instrument->isRunning());
}

TEST_F(ZKAudioMixerTrackTest, OwnsItsEqualizers) {
    mixer->addEqualizerSlot();
    ZKAudioMixerEqualizer* slot = track->getEqualizerAtIndex(0);
    const ZKRef<ZKPeakingEqualizer> equalizer = ZKNew<ZKPeakingEqualizer>();
    slot->setProcessor(equalizer);
    EXPECT_EQ(equalizer->getSuperobject(), slot);
    EXPECT_TRUE(track->usesProcessor(equalizer));
    // Without this, undo could also take back the setting of the equalizer, and the slot would
    // stay empty.
    document->_undoManager->closeCurrentFrame();
    slot->setProcessor(nullptr);
    EXPECT_FALSE(equalizer->isRunning());
    document->undo();
    // The same object has to return, owned by the slot and running again, and not a copy of it.
    EXPECT_EQ(slot->getProcessor(), equalizer);
    EXPECT_EQ(equalizer->getSuperobject(), slot);
    EXPECT_TRUE(equalizer->isRunning());
}

} // namespace
