/*
 * Checks the MIDI events made from a tempo map by writing them out as text: the time of each,
 * counted from startQuanta, and its value. A bar with beats of its own gets one tempo per
 * sixteenth note, and the tests look at how regular tempos take over before and after it.
 */
#include "Common/Model/Midi/SXMidiEvent.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "SampleTimeTrack.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// "0:4/4 0:120" for a signature and a tempo at the start.
std::string write(const SampleTimeTrack& timeTrack, float startTime, float endTime, int32_t startQuanta,
                  ZTToneScale* toneScale = nullptr) {
    ZKPoolScope pool;
    std::ostringstream text;
    for (const SXMidiEvent* event : ZKEach<SXMidiEvent>(
             timeTrack->createMidiTempoMapEvents(startTime, endTime, startQuanta, toneScale, toneScale != nullptr))) {
        const uint8_t* bytes = event->getBytes();
        text << (text.tellp() > 0 ? " " : "") << event->getTime() << ':';
        switch (event->getEventKind()) {
        case SXMidiEvent::Tempo: text << event->getTempo(); break;
        case SXMidiEvent::TimeSignature: text << int{bytes[0]} << '/' << (1 << bytes[1]); break;
        // The first byte counts sharps upwards and flats downwards from 0, so it has to be read as
        // signed before it is widened.
        case SXMidiEvent::KeySignature: text << int{static_cast<int8_t>(bytes[0])} << (bytes[1] ? " minor" : " major");
        }
    }
    return text.str();
}

/// At 120, half a bar is at 100 and the other half at 150.
void setUnequalBeats(SXBarTimeDefinition* barPosition) {
    std::vector<double> beats;
    // Eight sixteenth notes of 0.15 s and eight of 0.1 s fill 2 s, a whole bar at 120. Other
    // tempos scale this: at 60 the bar lasts 4 s, with its halves at 50 and 75.
    for (int32_t i = 0; i <= 16; ++i)
        beats.push_back((i <= 8 ? i * 0.15 : 1.2 + (i - 8) * 0.1) * 120 / barPosition->getTempo());
    barPosition->_setIndividualBeats(SXBarTimeDefinition::newIndividualBeats(beats));
}

TEST(SXTimeTrackMidi, TellsSignaturesAndTempos) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{}, {4, 4, 60, 4}, {6, 8, 60, 12}, {5, 1, 60, 15}});
    // The signature at 15 is missing because the end time is not included.
    EXPECT_EQ(write(timeTrack, 0, 15, 0), "0:4/4 0:120 24576:60 49152:6/8 49152:60");
    EXPECT_EQ(write(timeTrack, 13, 16, 49152), "0:6/8 0:60 9216:5/1 9216:60");
    EXPECT_EQ(write(timeTrack, 5, 6, 0), "0:4/4 0:60");
}

TEST(SXTimeTrackMidi, KeepsTheTimeOfWhatFollowsABarThatIsCutShort) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{}, {4, 2, 120, 2}, {4, 4, 120, 4}});
    // The 4/2 bar would last 4 s but is cut after 2. What is left, 36864 - 24570 = 12294 quanta or
    // 4.00195 quarter notes, passes in 1 ms, hence 4.00195 * 60000 = 240117.
    EXPECT_EQ(write(timeTrack, 0, 5, 0), "0:4/4 0:120 12288:4/2 12288:120 24570:240117 36864:4/4 36864:120")
        << "four of its quarter notes are heard, and four pass in a moment";
}

TEST(SXTimeTrackMidi, TellsTheKey) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack;
    const ZKRef<ZTToneScale> key = ZKNew<ZTToneScale>()->setNotesPerOctave(12);
    key->setKeyFromScale(2);
    EXPECT_EQ(write(timeTrack, 0, 1, 0, key), "0:2 major 0:4/4 0:120");
    key->toggleMajorMinor();
    EXPECT_EQ(write(timeTrack, 0, 1, 0, key), "0:4/4 0:120 0:-1 minor");
}

TEST(SXTimeTrackMidi, HasNoTemposBeforeItsStart) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{}, {.start = 2}});
    setUnequalBeats(timeTrack[0]);
    // Of the bar's sixteenth notes, counted from 0, those at 13, 14 and 15 are not before the
    // start quanta and come out at 0, 768 and 1536.
    EXPECT_EQ(write(timeTrack, 1.4f, 1.7f, 768 * 13), "0:4/4 0:150 768:150 1536:150");
}

TEST(SXTimeTrackMidi, HasTheTempoOfTheBarsBeforeAndAfterOneWithBeatsOfItsOwn) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{4, 4, 120, 1}, {4, 4, 60, 5}});
    setUnequalBeats(timeTrack[0]);
    const std::string beats = " 3072:100 3840:100 4608:100 5376:100 6144:100 6912:100 7680:100 8448:100"
                              " 9216:150 9984:150 10752:150 11520:150 12288:150 13056:150 13824:150 14592:150";
    const std::string upbeat = "0:4/4 0:120";
    EXPECT_EQ(write(timeTrack, 0.5f, 3, -3072), upbeat + beats);
    EXPECT_EQ(write(timeTrack, 0.5f, 4, -3072), upbeat + beats + " 15360:120");
    EXPECT_EQ(write(timeTrack, 0.5f, 6, -3072), upbeat + beats + " 15360:120 27648:60");
    EXPECT_EQ(write(timeTrack, 3.5f, 6, 15360), "0:4/4 0:120 9216:60") << "where only later bars are written";

    setUnequalBeats(timeTrack[1]);
    EXPECT_THAT(write(timeTrack, 4, 10, 18432), EndsWith(" 17664:75 18432:60")) << "in the last bars";
}

} // namespace
