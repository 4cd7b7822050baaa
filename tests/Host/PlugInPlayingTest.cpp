/*
 * Plays written songs through the plug-in as a host would and checks where the beats of its sound
 * fall. Onsets found in the rendered sound go back through the song's own tempo map into quarter
 * notes, so the expected values stay simple however the tempo moves. The fixture makes one session
 * state with beats on key 60; a test sets up a track, restores a state into it and then plays. The
 * last two tests compare whole renderings and count requests for memory instead.
 */
#include "SampleSession.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <gmock/gmock.h>
#include <numeric>

using namespace testing;

namespace {

constexpr int32_t sampleRate = SampleRecordings::sampleRate;

/// The instrument as hosts load it, with beats that were recorded at 100 quarter notes a minute on key 60.
class PlugInPlayingTest : public Test {
protected:
    PlugInPlayingTest() {
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
        state = makeSessionState(instrument);
    }

    /// Where the beats of a sound stand that begins at that frame of the song, in its quarter notes.
    static std::vector<double> findBeats(const HostSong& song, int64_t startFrame, const SampleSound& sound) {
        std::vector<double> beats;
        // Onsets count from the beginning of the sound, so the start frame is added before they
        // are looked up in the song. The left channel alone is searched.
        for (const int32_t frame : SampleBeats::findOnsets(sound[0]))
            beats.push_back(song.getQuarterNoteAt(static_cast<double>(startFrame + frame) / sampleRate));
        return beats;
    }
    static int32_t findFrame(const HostSong& song, double quarterNote) {
        return static_cast<int32_t>(std::lround(song.getSecondsAt(quarterNote) * sampleRate));
    }
    // The same share of a quarter note is 1.9 ms at a tempo of 160 and 4.1 ms at 73.
    static constexpr double tolerance = 0.005; // of a quarter note: two milliseconds

    // Declared first, so it is built before the other members and destroyed after them.
    ZKPoolScope pool;
    SampleBeats recordings;
    std::vector<std::byte> state;
    SamplePlugIn plugIn;
};

TEST_F(PlugInPlayingTest, StaysOnTheBeatOfTheSong) {
    SampleSong written;
    written.addTempo(0, 73);
    written.addTempo(8, 160);
    // Steps down by 1.25 each sixteenth, from 160 to 81.25 at 31.75. That last tempo then holds to
    // the end.
    for (double quarterNote = 16; quarterNote < 32; quarterNote += 0.25) // falls
        written.addTempo(quarterNote, 160 - (quarterNote - 16) * 5);
    written.addNote(1, 39.5, 60);
    const HostSong song = written.read();
    // Beats 1 to 40: the note begins at 1 and ends at 40.5, so the one at 40 is the last. Playing
    // on to 42 would show a beat too many.
    std::vector<double> beats(40);
    std::iota(beats.begin(), beats.end(), 1);
    // The largest buffer lasts more than two seconds, so the tempo changes several times within
    // it.
    for (const int32_t bufferSize : {64, 512, 2048, 100000}) {
        SCOPED_TRACE(bufferSize);
        SampleTrack track(plugIn);
        ASSERT_TRUE(track->setState(state));
        const SampleSound sound = track.play(song, 0, findFrame(song, 42), bufferSize);
        EXPECT_THAT(findBeats(song, 0, sound), Pointwise(DoubleNear(tolerance), beats));
    }
}

TEST_F(PlugInPlayingTest, IsOnTheBeatAgainWhenTheTransportHasJumped) {
    SampleSong written;
    written.addTempo(0, 90);
    written.addTempo(4, 140);
    for (const double quarterNote : {0, 4, 8})
        written.addNote(quarterNote, 3.5, 60);
    const HostSong song = written.read();
    SampleTrack track(plugIn);
    ASSERT_TRUE(track->setState(state));
    // Jumps back, ahead by a little, to the same place again, and far ahead. Playing for 3.7
    // includes the release at 3.5 but ends before a fifth beat, so that no key is held over a
    // jump.
    for (const double start : {8, 0, 4, 4, 0, 8}) {
        SCOPED_TRACE(start);
        const int32_t startFrame = findFrame(song, start);
        const SampleSound sound = track.play(song, startFrame, findFrame(song, start + 3.7) - startFrame);
        EXPECT_THAT(findBeats(song, startFrame, sound),
                    Pointwise(DoubleNear(tolerance), {start, start + 1, start + 2, start + 3}));
    }
}

// As when the user moves the position by a little, or a host cycles over a sixteenth.
TEST_F(PlugInPlayingTest, BeginsOnTheBeatWhenTheTransportHasJumpedByLessThanABeat) {
    for (const double start : {3.75, 3.9, 4.125}) {
        SCOPED_TRACE(start);
        SampleSong written;
        written.addTempo(0, 120);
        written.addNote(start, 3.5, 60);
        const HostSong song = written.read();
        SampleTrack track(plugIn);
        ASSERT_TRUE(track->setState(state));
        // Ends at 4, wherever the note begins. From there 3.75 and 3.9 are jumps back into a note
        // that already sounds, while 4.125 is a jump ahead to one that has not begun.
        track.play(song, 0, findFrame(song, 4));
        const int32_t startFrame = findFrame(song, start);
        const SampleSound sound = track.play(song, startFrame, findFrame(song, start + 3.7) - startFrame);
        EXPECT_THAT(findBeats(song, startFrame, sound),
                    Pointwise(DoubleNear(tolerance), {start, start + 1, start + 2, start + 3}));
    }
}

// Hosts may be idle before and after, but need not be meanwhile.
TEST_F(PlugInPlayingTest, RendersMelodiesIntoAFileAsItDoesOnceItKnowsTheTempo) {
    SampleInstrument instrument;
    ZKFilePath* path = recordings.write("melody.wav", {45, 48, 50, 45, 52, 47, 50, 43});
    instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(path), 60);
    const std::vector<std::byte> melody = makeSessionState(instrument);
    for (const std::vector<double>& tempos : {std::vector<double>{60}, {150, 75}}) {
        SampleSong written;
        for (size_t bar = 0; bar < tempos.size(); ++bar) {
            written.addTempo(4 * static_cast<double>(bar), tempos[bar]);
            written.addNote(4 * static_cast<double>(bar), 3.5, 60);
        }
        const HostSong song = written.read();
        // Four quarter notes a bar: one bar at 60 lasts 4 s, and bars at 150 and 75 last 1.6 + 3.2
        // = 4.8 s.
        const int32_t end = findFrame(song, 4 * static_cast<double>(tempos.size()));
        SampleTrack track(plugIn);
        track->setOffline(true);
        ASSERT_TRUE(track->setState(melody));
        const auto renderFile = [&] {
            SampleSound sound(2, std::vector<float>(static_cast<size_t>(end)));
            float* const channels[] = {sound[0].data(), sound[1].data()};
            // Goes to the instance itself with the whole file as one buffer, because the track's
            // own play would let the plug-in be idle after each buffer.
            track->play(song, 0, channels, end);
            return sound[0];
        };
        const std::vector<float> first = renderFile();
        track.getProcess().idle();
        const std::vector<float> second = renderFile();
        // Two silent files would be equal as well.
        EXPECT_GT(std::ranges::max(first), 0.1f);
        EXPECT_THAT(first, Pointwise(FloatNear(0.001f), second));
    }
}

TEST_F(PlugInPlayingTest, RendersWithoutAskingForMemory) {
    SampleSong written;
    for (int32_t quarterNote = 0; quarterNote < 16; ++quarterNote) {
        // The tempo changes at each quarter note, between 100 and 128.
        written.addTempo(quarterNote, 100 + 7 * (quarterNote % 5));
        written.addNote(quarterNote, 0.7, 60 + quarterNote % 2); // 61 has no phrase
    }
    const HostSong song = written.read();
    SampleTrack track(plugIn);
    ASSERT_TRUE(track->setState(state));
    track.play(song, 0, 4096); // the host's own lists grow
    std::vector<float> left(512), right(512);
    float* const channels[] = {left.data(), right.data()};
    for (int32_t frame = 0; frame < findFrame(song, 16); frame += 512) {
        // Made anew for each buffer and read before the plug-in is idle, so that only what play
        // asks for is counted.
        const SampleAllocations allocations;
        track->play(song, frame, channels, 512);
        ASSERT_EQ(allocations.getCount(), 0) << frame;
        // Idle after one buffer in four, so that both idle work and the lack of it come before
        // counted buffers.
        if (frame % 2048 == 0)
            track.getProcess().idle();
    }
}

} // namespace
