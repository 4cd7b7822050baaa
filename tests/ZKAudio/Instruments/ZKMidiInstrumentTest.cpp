/*
 * Replaces the operations of an instrument with ones that write down their calls, then plays
 * events and compares the text. That shows which operation each kind of message reaches, with
 * which first data byte and at which offset. A final test reads back the modulation values that
 * the instrument gathers from a list of events.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// Writes down what it is asked for.
class Listener : public ZKMidiInstrument {
    ZK_OBJECT(Listener, ZKMidiInstrument)
public:
    // Makes 0 and 1 the valid indices. The tests use 1 as a known parameter and 2 as an unknown
    // one.
    int32_t getParameterCount() override { return 2; }
    // Keeps no value, so what the modulation test reads back cannot come from here.
    void setParameterValue(float value, int32_t index) override {
        _heard += ZKString::createWithFormat("parameter %i %g, ", index, value)->getCString();
    }

    void noteOn(ZKMidiEvent* event, int32_t offset) override { hear("on", event, offset); }
    void noteOff(ZKMidiEvent* event, int32_t offset) override { hear("off", event, offset); }
    void allNotesOff(ZKMidiEvent* event, int32_t offset) override { hear("all off", event, offset); }
    void handleChannelMessage(ZKMidiEvent* event, int32_t offset) override { hear("channel", event, offset); }
    void handleSystemExclusive(ZKMidiEvent* event, int32_t offset) override { hear("exclusive", event, offset); }
    void handleSystemMessage(ZKMidiEvent* event, int32_t offset) override { hear("system", event, offset); }

    std::string _heard;

private:
    void hear(const char* what, ZKMidiEvent* event, int32_t offset) {
        _heard += ZKString::createWithFormat("%s %i @%i, ", what, event->getData1(), offset)->getCString();
    }
};
ZK_DESCRIBE(Listener);

class ZKMidiInstrumentTest : public Test {
protected:
    // The same size as the buffers in hear(), so offsets run from 0 to 63.
    ZKMidiInstrumentTest() { instrument->setBufferSize(64); }
    static ZKAudioProcessorEvent* message(uint8_t status, uint8_t data1, uint8_t data2, int32_t offset = 0) {
        return ZKAudioProcessorEvent::createWithMidiEvent(ZKMidiEvent::createWithBytes(status, data1, data2), offset);
    }

    // What a buffer with the events asks for.
    std::string hear(ZKList* events) {
        // Without this the text of earlier calls would come first in the result.
        instrument->_heard.clear();
        instrument->setCurrentEventList(events);
        // Null buffers will do, since the operations here touch no samples.
        instrument->process(nullptr, nullptr, 64);
        return instrument->_heard;
    }

    // Declared before the instrument and so destroyed after it.
    ZKPoolScope pool;
    ZKRef<Listener> instrument = ZKNew<Listener>();
};

TEST_F(ZKMidiInstrumentTest, HandsEachEventToTheOperationThatItAsksFor) {
    ZKMidiSystemExclusiveEvent* exclusive = ZKNew<ZKMidiSystemExclusiveEvent>().autorelease();
    // The length is passed along because the data are bytes and not text. The 247 expected below
    // is the closing 0xF7.
    exclusive->setData("\xF0\x01\xF7", 3);
    // The lower half of a status byte is the channel, so 0x9F is a note-on as 0x90 is. A note-on
    // with velocity 0 counts as a note-off. 123 means all notes off only as a controller number:
    // as a pressure after 0xD0 it is an ordinary channel message. Data bytes end at 127, so notes
    // of 0x80 and 0xFF are dropped without a call.
    const std::pair<ZKAudioProcessorEvent*, const char*> cases[] = {
        {message(0x90, 60, 100, 7), "on 60 @7, "},
        {message(0x9F, 60, 0, 7), "off 60 @7, "},
        {message(0x81, 60, 100), "off 60 @0, "},
        {message(0xB0, 123, 0, 63), "all off 123 @63, "},
        {message(0xB0, 121, 0), "channel 121 @0, "},
        {message(0xB0, 64, 127, 5), "channel 64 @5, "}, // the sustain pedal
        {message(0xE0, 0, 64, 9), "channel 0 @9, "},
        {message(0xD0, 123, 0), "channel 123 @0, "},
        {message(0xF8, 0, 0, 3), "system 0 @3, "},
        {ZKAudioProcessorEvent::createWithMidiEvent(exclusive, 4), "exclusive 247 @4, "},
        {ZKAudioProcessorEvent::createWithParameter(1, 0.5f, 4), "parameter 1 0.5, "},
        {ZKNew<ZKAudioProcessorEvent>().autorelease(), ""},
        {message(0x90, 0x80, 100), ""}, // a damaged note
        {message(0x80, 0xFF, 100), ""},
    };
    for (const auto& [event, expected] : cases)
        EXPECT_EQ(hear(ZKList::createWithObjects(event)), expected);
}

TEST_F(ZKMidiInstrumentTest, ReleasesAllNotesBeforeEachNewOneIfAsked) {
    ZKList* events = ZKList::createWithObjects(message(0x90, 60, 100), message(0x90, 62, 100, 1));
    instrument->setNoteOnMode(ZKMidiInstrument::ReplacesNotes);
    // The release gets the very event of the new note, hence its number and offset, and comes
    // first so that it cannot end the note just begun.
    EXPECT_EQ(hear(events), "all off 60 @0, on 60 @0, all off 62 @1, on 62 @1, ");
    // A mode without a meaning behaves as one that keeps the notes.
    instrument->setNoteOnMode(2);
    EXPECT_EQ(hear(events), "on 60 @0, on 62 @1, ");
}

TEST_F(ZKMidiInstrumentTest, KnowsTheLastValueOfEachModulationSource) {
    float* signal[] = {nullptr};
    ZKAudioProcessorEvent* unknownParameter = ZKAudioProcessorEvent::createWithParameter(2, 1, 0);
    // Both kinds of pressure share one source, so the 6 replaces the 5. The controller arrives on
    // another channel than the rest and is found without naming it. For the pitch bend, 96 * 128 =
    // 12288 lies 4096 above the middle of 8192, half of the way up, which gives 0.5.
    instrument->updateModulationSources(
        signal, ZKList::createWithObjects(message(0xD0, 5, 0), message(0xA0, 60, 6), message(0xB3, 1, 127),
                                          message(0xE0, 0, 96), message(0x90, 60, 100),
                                          ZKAudioProcessorEvent::createWithParameter(1, 0.25f, 0)));
    // The exception is thrown as a pointer and must be caught as one. The values gathered before
    // it have to survive.
    EXPECT_THROW(instrument->updateModulationSources(signal, ZKList::createWithObjects(unknownParameter)),
                 ZKException*);
    EXPECT_EQ(instrument->getModulationValue(ZKMidiInstrument::PressureModulation), 6);
    EXPECT_EQ(instrument->getModulationValue(ZKMidiInstrument::PitchBendModulation), 0.5f);
    EXPECT_EQ(instrument->getModulationValue(ZKMidiInstrument::ControllerModulation, 1), 127);
    // A source that has not been heard from reads as 0, and so does a parameter that does not
    // exist.
    EXPECT_EQ(instrument->getModulationValue(ZKMidiInstrument::ControllerModulation, 2), 0);
    EXPECT_EQ(instrument->getModulationValue(ZKMidiInstrument::ParameterModulation, 1), 0.25f);
    EXPECT_EQ(instrument->getModulationValue(ZKMidiInstrument::ParameterModulation, 2), 0);
    EXPECT_EQ(instrument->getModulationValue(ZKMidiInstrument::NoModulation), 0);
}

} // namespace
