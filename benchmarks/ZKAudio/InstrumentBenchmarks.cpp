/*
 * Times an instrument with no notes to play against one small call on as many processors as the
 * instrument has voices. Each run sets the same empty event list, applies the queued events and
 * processes one stereo buffer, so what is measured is the cost of being idle.
 */
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

namespace {

// Most of the time goes into clearing so many in the output.
constexpr int32_t frames = 512;

class PlainInstrument : public ZKPolyMidiInstrument {
    ZK_OBJECT(PlainInstrument, ZKPolyMidiInstrument)
public:
    // Set in the constructor, so it already holds when createVoices is called.
    PlainInstrument() { setUsesVoiceBuffers(true); }
    ZKPolyMidiInstrumentVoice* createVoice() override { return ZKNew<ZKPolyMidiInstrumentVoice>().autorelease(); }
};
ZK_DESCRIBE(PlainInstrument);

} // namespace

ZK_COMPARE("render a buffer of an idle instrument", 3) {
    ZKPoolScope pool;
    const ZKRef<PlainInstrument> instrument = ZKNew<PlainInstrument>();
    instrument->setOutputChannelFormat(ZKAudioStereo);
    instrument->setBufferSize(frames);
    instrument->createVoices();
    instrument->run();
    const ZKRef<ZKList> events = ZKNew<ZKList>();
    const ZKAudioChannels output = ZKAudioMakeChannels(frames, ZKAudioStereo);

    // The peer calls one function of each of 32 processors.
    std::vector<ZKRef<ZKAudioProcessor>> processors;
    // Follows the voice count of the instrument, so the peer's work grows with it.
    for (int32_t i = 0; i < instrument->getVoiceCount(); ++i)
        processors.push_back(ZKNew<ZKAudioProcessor>());
    compare(
        [&] {
            instrument->setCurrentEventList(events);
            instrument->applyQueuedEvents();
            instrument->process(nullptr, output.get(), frames);
        },
        [&] {
            int32_t count = 0;
            for (ZKAudioProcessor* processor : processors)
                count += processor->isBypassed();
            // Returned so that the result counts as used and the calls cannot be dropped.
            return count;
        });
    instrument->stop();
}
