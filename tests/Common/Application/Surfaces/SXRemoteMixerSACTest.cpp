/*
 * Plays a hardware mixer surface: MIDI bytes go into the application, and the hexadecimal text of
 * what comes back is compared. What was sent is handed out just once, so a test first takes away
 * what it does not want to compare. In the answers, "bf 01 02" turns light 02 on and "bf 00 02"
 * turns it off. The steps within a test build on one another, so their order matters.
 */
#include "Common/Application/Surfaces/SXRemoteMixerSAC.h"
#include "SampleSurface.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXRemoteMixerSACTest : public Test, protected SampleSurface<SXRemoteMixerSAC> {
protected:
    SXRemoteMixerSACTest() {
        // Kept here because what was sent can be taken only once; the answer of passTime() is
        // dropped.
        firstPicture = start();
        passTime(2); // until the first values have gone from the display
    }

    std::string firstPicture;
};

TEST_F(SXRemoteMixerSACTest, ShowsTheMixerWhenItStarts) {
    const char* parts[] = {
        "f0 7e 7f 06 01 f7\n", // who is there?
        "bf 01 1c, 00 1d, 00 1e, 00 1f, 00 20, 00 21, 01 22, 00 23, 00 24, 00 25, 01 13, 00 14, 00 16, 00 18, 00 1a, "
        "00 15, 00 17, 00 19, 00 1b, 00 27, 00 28, 00 29, 00 2a, 00 2b, ",
        "17 64, 70 40, 71 20, 71 20, 71 30, 71 2e, 71 30, 71 20, 71 64, 71 62, 71 20, 71 20, ", // fader 1 at 0.0 db
        "\naf 43 0c, 53 41\n",                                                                  // pan 1
        "\naf 4e 0c, 5e 41\n",                                                                  // encoder 12
        "00 00, 00 01, 00 02, 00 03, 00 04, 00 05, 00 06, 00 07, 00 08, 00 09, 00 0a, 00 0b, 00 0c, 00 0d, 00 0e, "
        "00 0f, 00 10, ",
        "70 14, 71 20, 71 20, 71 20, 71 20, 71 54, 71 33, 71 20, 71 20, 71 20, 71 20, ", // the name of track 3
        "00 34, 00 30, 00 35, 00 31, 00 32, 00 33, 67 00, 68 ",                          // transport and time
    };
    size_t place = 0;
    // Each part is looked for from the start of the last one found, so other messages may lie
    // between them. A missing part leaves the place as it is, and the search for the rest goes on.
    for (const char* part : parts) {
        const size_t next = firstPicture.find(part, place);
        EXPECT_NE(next, std::string::npos) << part;
        place = std::max(place, next == std::string::npos ? 0 : next);
    }
}

TEST_F(SXRemoteMixerSACTest, MovesTheMixerAndShowsWhatHasChanged) {
    // All cases share one mixer. Fader 1 already stands at 100, the "17 64" of the first picture,
    // so it brings no answer. Pan shows "<12" from cell 43; for "<0>" the "<" is still there, so
    // writing begins at cell 44. With three tracks, mute 5 has nothing to act on.
    const struct {
        const char* what;
        std::vector<uint8_t> bytes;
        std::string answer;
    } cases[] = {
        {"fader 1 in the middle", {0xBF, 23, 100}, ""},
        {"fader 2 up", {0xBF, 24, 127}, "bf 18 7f, 70 4b, 71 2b, 71 38, 71 2e, 71 31, 71 20, 71 64, 71 62"},
        {"master fader down", {0xBF, 31, 0}, "bf 1f 00"},
        {"pan 1 left", {0xBF, 83, 0x7C}, "af 53 39\nbf 70 43, 71 3c, 71 31, 71 32"},
        {"pan 1 in the middle", {0xBF, 1, 67}, "af 53 41\nbf 70 44, 71 30, 71 3e"},
        {"mute 5", {0xBF, 1, 5}, ""},
        {"mute 2", {0xBF, 1, 2}, "bf 01 02"},
        {"mute 2 let go", {0xBF, 0, 2, 2, 2}, ""},
        {"solo mode", {0xBF, 1, 0}, "bf 01 00, 00 02"},
        {"solo 2", {0xBF, 1, 2}, "bf 01 02"},
    };
    for (const auto& [what, bytes, answer] : cases)
        EXPECT_EQ(send(bytes), answer) << what;
    // 127 is shown as +8.1 db, and 10^(8.1/20) is about 2.54.
    EXPECT_NEAR(getTrack(1)->getGainFloatValue(), 2.54, 0.01);
    EXPECT_TRUE(getTrack(1)->isMuted() && getTrack(1)->isSolo());
    passTime(2);
    EXPECT_EQ(send({0xBF, 1, 9}), "bf 01 09") << "it is selected";
}

TEST_F(SXRemoteMixerSACTest, ArmsTracksWhileTheMixerRecords) {
    // Buttons 9 and 10 select the first two tracks, but arm them while the mixer records. So light
    // 9 goes out then, and returns at the end.
    send({0xBF, 1, 9});
    getMixer()->setRecordingMode(ZKAudioMixer::PunchRecording);
    EXPECT_EQ(takeSent(), "bf 01 35, 00 09");
    EXPECT_EQ(send({0xBF, 1, 10}), "bf 01 0a");
    EXPECT_TRUE(getTrack(1)->isRecording());
    getMixer()->setRecordingMode(ZKAudioMixer::NoRecording);
    EXPECT_EQ(takeSent(), "bf 00 35, 01 09, 00 0a");
}

TEST_F(SXRemoteMixerSACTest, TellsItsModeAndBank) {
    setTrackCount(20);
    takeSent();
    EXPECT_THAT(send({0xBF, 1, 37}), StartsWith("bf 00 22, 01 24, ")) << "the last eight tracks";
    EXPECT_THAT(send({0xBF, 1, 35}), StartsWith("bf 01 23, 00 24, "));
    EXPECT_EQ(send({0xBF, 1, 20}), "bf 00 13, 01 14");
    EXPECT_EQ(send({0xBF, 1, 40}), "bf 00 14, 01 28");
    EXPECT_EQ(send({0xBF, 1, 19}), "bf 01 13, 00 28");
}

TEST_F(SXRemoteMixerSACTest, ShowsTheTimeFromTheRight) {
    const auto playAt = [this](double time) {
        application->setCurrentPosition(time);
        const std::string sent = takeSent();
        const size_t place = sent.find("67 ");
        return place == std::string::npos ? "" : sent.substr(place, sent.find(", 00 34") - place);
    };
    // Keeps the position just behind the bar line, so that rounding cannot show the bar before.
    constexpr double rounding = 1e-6;
    playAt(getTimeOfBar(2) + rounding);
    // Places count from the right, and 0x10 is added to a digit that has a dot: 14 is "4.".
    EXPECT_EQ(playAt(getTimeOfBar(3) + rounding), "67 06, 68 14") << "only the bar is another one";
    // Three digits for the bar push the text one place to the right: the last digit of the bar has
    // place 5 now, not 6.
    EXPECT_EQ(playAt(getTimeOfBar(122) + rounding), "67 01, 68 11, 68 00, 68 11, 68 00, 68 13, 68 02, 68 01")
        << "123.01.01.0";
}

TEST_F(SXRemoteMixerSACTest, TakesTheSurfaceToItsChannel) {
    // The byte before 44 is the number the surface has so far: 03 from its reply, later the 0f it
    // was given. The byte before f7 is its new channel.
    EXPECT_THAT(send({0xF0, 0x7E, 0x03, 0x06, 0x02, 0x00, 0x01, 0x36, 0x2A, 0x00, 0xF7}),
                StartsWith("f0 00 01 36 2a 03 44 00 00 00 42 0f f7\nbf 01 1c"));
    surface->setMidiChannel(2);
    EXPECT_THAT(takeSent(), StartsWith("f0 00 01 36 2a 0f 44 00 00 00 42 02 f7\nb2 01 1c"));
    EXPECT_EQ(send({0xBF, 1, 2}), "");
    EXPECT_EQ(send({0xB2, 1, 2}), "b2 01 02");
    surface->setMidiChannel(99);
    EXPECT_EQ(surface->getMidiChannel(), 15);
}

TEST_F(SXRemoteMixerSACTest, IgnoresWhatMeansNothing) {
    // Many of these lie just beside something that works: 22 and 32 enclose the faders 23 to 31,
    // and 82 comes before the first encoder. Fader 30 would be the eighth track, which is not
    // there.
    const std::vector<uint8_t> inputs[] = {
        {0xB0, 1, 2, 24, 127},
        {0xBF, 3, 2, 22, 1, 32, 1, 82, 1, 96, 1, 1, 18, 1, 33, 1, 127},
        {0xBF, 83, 0, 95, 0, 30, 127, 94, 1, 1, 78},
        {0x9F, 1, 127, 0xEF, 1, 127},
        {0xF0, 0xF7, 0xF0, 0x7E, 0x03, 0x06, 0x02, 0x00, 0x01, 0x36, 0xF7},
        {0xF0, 0x7E, 0x03, 0x06, 0x02, 0x00, 0x00, 0x66, 0x14, 0x00, 0xF7},
    };
    for (const std::vector<uint8_t>& input : inputs)
        EXPECT_EQ(send(input), "") << describe(input);
}

} // namespace
