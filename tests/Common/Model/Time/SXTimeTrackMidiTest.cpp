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
        case SXMidiEvent::KeySignature: text << int{static_cast<int8_t>(bytes[0])} << (bytes[1] ? " minor" : " major");
        }
    }
    return text.str();
}

TEST(SXTimeTrackMidi, TellsSignaturesAndTempos) {
    ZKPoolScope pool;
    const SampleTimeTrack timeTrack({{}, {4, 4, 60, 4}, {6, 8, 60, 12}, {5, 1, 60, 15}});
    EXPECT_EQ(write(timeTrack, 0, 15, 0), "0:4/4 0:120 24576:60 49152:6/8 49152:60");
    EXPECT_EQ(write(timeTrack, 13, 16, 49152), "0:6/8 0:60 9216:5/1 9216:60");
    EXPECT_EQ(write(timeTrack, 5, 6, 0), "0:4/4 0:60");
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
    std::vector<double> beats;
    for (int32_t i = 0; i <= 16; ++i)
        beats.push_back(i <= 8 ? i * 0.15 : 1.2 + (i - 8) * 0.1);
    timeTrack[0]->_setIndividualBeats(SXBarTimeDefinition::newIndividualBeats(beats));
    EXPECT_EQ(write(timeTrack, 1.4f, 1.7f, 768 * 13), "0:4/4 0:150 768:150 1536:150");
}

} // namespace
