/*
 * Changes instruments at random while three tracks play, to show that they sound on. The
 * constructor stores three session states, and each round of the test picks one track and one kind
 * of change: by its host, to its program, to a key, to notes, or idle work. A round holds the
 * editing lock for its whole change and has a pool of its own. At the end the tracks are stopped,
 * and each must have sounded and must still play the last state.
 */
#include "BusyTrack.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/Edits/SXInvertPitchRange.h"
#include "Common/Model/Melody/SXMelody.h"

#include <gtest/gtest.h>

namespace {

class PlugInThreadsTest : public testing::Test {
protected:
    PlugInThreadsTest() {
        SampleInstrument instrument;
        ZKFilePath* beats = recordings.writeBeats("beats.wav", 100);
        ZKFilePath* melody = recordings.write("melody.wav", {45, 48, 50, 45, 52, 47, 50, 43});
        // The instrument is not reset in between, so the states grow: the first has key 60, the
        // second 60 and 61, the third all three.
        for (const int32_t key : {60, 61, 62}) {
            instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(key == 61 ? melody : beats), key);
            states.push_back(makeSessionState(instrument));
        }
        CTemplateGroup::open();
    }
    ~PlugInThreadsTest() override { CTemplateGroup::close(); }

    // Answers 0 to count - 1, so the count has to be above zero.
    int32_t pick(int32_t count) { return static_cast<int32_t>(random() % static_cast<uint32_t>(count)); }
    // Both ends can come up, as 0 / 999 is 0 and 999 / 999 is 1. Between -1 and 1, a pick of 999
    // gives exactly 1.
    double pickBetween(double least, double greatest) { return least + (greatest - least) * pick(1000) / 999; }

    void useHost(BusyTrack& track) {
        switch (pick(5)) {
        case 0: track.instance.setState(states[static_cast<size_t>(pick(3))]); break;
        // Overwrites the first two states only. The last one has to stay as it was made, because
        // the test compares the tracks with it at the end.
        case 1: states[static_cast<size_t>(pick(2))] = track.instance.getState(); break;
        case 2: track.instance.setBypassed(pick(3) == 0); break;
        case 3: track.instance.setOffline(pick(3) == 0); break;
        case 4: track.instance.getProcess().setControlValue(2 + pick(8), pickBetween(0, 1)); break;
        }
    }

    void editProgram(OVInstrument* instrument) {
        OVProgram* program = instrument->getProgram();
        // Key 63 begins without a phrase and others can lose theirs, so the mapping and the phrase
        // may be null in the cases below.
        const int32_t key = 60 + pick(4);
        OVKeyMapping* mapping = program->getKeyMapping(key);
        auto* route = program->getParameterMappings()->getObjectAtIndex<OVParameterMapping>(pick(8));
        SXArrangement* phrase = mapping ? mapping->getPhrase() : nullptr;
        switch (pick(8)) {
        case 0: route->setTarget(pick(5)); break;
        case 1: instrument->setHostTempo(pickBetween(60, 200)); break;
        case 2: program->removeKeyMapping(mapping); break;
        // Can put one phrase on several keys, which then share it, or pass null.
        case 3: program->setPhraseForKey(phrase, 60 + pick(4)); break;
        case 4: instrument->getAuditionVoice()->playPhrases(phrase, pick(2) ? phrase : nullptr); break;
        case 5: instrument->getAuditionVoice()->stopAudition(); break;
        case 6: program->setAutosyncTempo(pick(4) > 0); break;
        case 7:
            program->setVoiceMode(pick(2));
            instrument->applyVoiceMode();
            break;
        }
    }

    void editKey(OVKeyMapping* mapping) {
        // The mapping must not be null; the test asks before it calls.
        switch (pick(7)) {
        case 0: mapping->setPitchOffset(static_cast<float>(pickBetween(-1, 1))); break;
        case 1: mapping->setFormantOffset(static_cast<float>(pickBetween(-1, 1))); break;
        case 2: mapping->setPan(static_cast<float>(pickBetween(-1, 1))); break;
        // The start stays within 0 to 1 and the end within 2 to 5, so a loop never ends before it
        // begins, in whatever order both are set.
        case 3: mapping->setLoopStartTime(pickBetween(0, 1)); break;
        case 4: mapping->setLoopEndTime(pickBetween(2, 5)); break;
        case 5:
            mapping->setTempoFactor(pickBetween(0.5, 2));
            mapping->updatePlayTempo();
            break;
        case 6:
            mapping->getTimeStamp()->setSongTime(pickBetween(0, 1));
            mapping->resetPlayback();
            break;
        }
    }

    void editNotes(SXArrangement* phrase) {
        SXMelody* melody = phrase ? phrase->getTrackAtIndex(0)->getMelody() : nullptr;
        if (!melody)
            return;
        // The edits get a list that was made from the melody's notes, not the melody's own list.
        ZKList* notes = ZKList::createWithList(melody->getMelodyNotes());
        switch (pick(6)) {
        case 0: melody->shiftNotesFormant(notes, static_cast<float>(pickBetween(-100, 100))); break;
        case 1: melody->setNotesToKeyNote(notes, pick(12)); break;
        case 2: melody->applyQuantizeRatio(notes, nullptr, pickBetween(0, 1)); break;
        case 3: melody->takeReleaseRampTime(notes, static_cast<float>(pickBetween(0, 0.1))); break;
        case 4: SXInvertPitchRange(*melody, notes); break;
        case 5: melody->resetNotesPitch(notes, 1); break;
        }
    }

    ZKPoolScope pool;
    // One seed gives the same series of changes again, though the threads may meet them at other
    // moments.
    std::mt19937 random{static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed())};
    SampleBeats recordings;
    std::vector<std::vector<std::byte>> states;
    EditableProduct product;
};

// With --gtest_shuffle and --gtest_repeat each round is another one.
TEST_F(PlugInThreadsTest, SoundsOnWhileSeveralInstancesAreUsed) {
    std::vector<std::unique_ptr<BusyTrack>> tracks;
    for (uint32_t index = 0; index < 3; ++index) {
        tracks.push_back(std::make_unique<BusyTrack>(product, random()));
        tracks.back()->instance.setState(states.back());
    }
    for (const auto& track : tracks)
        track->start();
    for (int32_t change = 0; change < 400; ++change) {
        const ZKPoolScope changePool;
        // Sleeps before it takes the lock, as tracks could not get it while this thread slept with
        // it.
        std::this_thread::sleep_for(std::chrono::milliseconds(1)); // tracks that are offline have their turn
        const std::lock_guard turn(ZKGetEditingLock());
        const auto index = static_cast<size_t>(pick(3));
        OVInstrument* instrument = tracks[index]->instrument;
        // Looked up again in each round and under the lock, since an earlier change may have
        // removed the mapping or restored another state.
        OVKeyMapping* mapping = instrument->getProgram()->getKeyMapping(60 + pick(4));
        switch (pick(5)) {
        case 0: useHost(*tracks[index]); break;
        case 1: editProgram(instrument); break;
        case 2: tracks[index]->instance.getProcess().idle(); break;
        case 3:
            if (mapping)
                editKey(mapping);
            break;
        case 4:
            if (mapping)
                editNotes(mapping->getPhrase());
            break;
        }
    }
    for (const auto& track : tracks) {
        // The count of buffers is read only after the track has stopped.
        track->stop();
        EXPECT_GT(track->soundingBufferCount, 0);
        EXPECT_TRUE(track->plays(states.back()));
    }
}

} // namespace
