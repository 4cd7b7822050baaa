/*
 * Plays notes on a fixed set of voices and mixes them into one output. The order of _voices is the
 * shared state on which the choice of a voice rests: a started voice moves to the end of the
 * playable range, so the front holds those started longest ago. A note takes a free voice or
 * steals one, whose ending _takenVoices keeps and mixes in later. Within process, events come
 * first and sound second, so that notes are heard in the buffer in which they arrive.
 */
#include "ZKAudio/Instruments/ZKPolyMidiInstrument.h"

#include "ZKAudio/Instruments/ZKPolyMidiInstrumentVoice.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"

#include <algorithm>

ZK_DESCRIBE(ZKPolyMidiInstrument);

namespace {

// The first voice from `begin` on for which the test holds, or null.
template <class Iterator, class Test>
ZKPolyMidiInstrumentVoice* findVoice(Iterator begin, Iterator end, Test&& test) {
    const Iterator found = std::find_if(begin, end, test);
    return found == end ? nullptr : found->get();
}

} // namespace

void ZKPolyMidiInstrument::createVoices() {
    // The audio thread walks the voices while running, and new ones get their formats and start in
    // prepare.
    ZKAssert(!isRunning());
    Voices voices;
    for (int32_t count = getVoiceCount(); count > 0; --count) {
        ZKPolyMidiInstrumentVoice* voice = createVoice();
        ZKAssert(voice);
        voice->setInstrument(this);
        voices.emplace_back(voice);
    }
    // The new list replaces the old one only when it is complete.
    _voices = std::move(voices);
}

void ZKPolyMidiInstrument::prepare() {
    Inherited::prepare();
    _takenVoices.prepare(getBufferSize(), getOutputChannelFormat());
    for (ZKPolyMidiInstrumentVoice* voice : _voices) {
        // A voice is told rate, size and formats before it runs, so that it can prepare itself for
        // them.
        voice->setSampleRate(getSampleRate());
        voice->setBufferSize(getBufferSize());
        voice->setOutputChannelFormat(getOutputChannelFormat());
        voice->setInputChannelFormat(getInputChannelFormat());
        voice->run();
    }
}

void ZKPolyMidiInstrument::unprepare() {
    for (ZKPolyMidiInstrumentVoice* voice : _voices)
        voice->stop();
    _takenVoices.unprepare();
    Inherited::unprepare();
}

// -- Choosing a voice

ZKPolyMidiInstrument::Voices::iterator ZKPolyMidiInstrument::getEndOfPlayableVoices() {
    // A limit of 20 with 16 voices gives 16, and a negative one gives 0, so the iterator stays
    // within the list.
    return _voices.begin() + std::clamp(getVoiceLimit(), 0, static_cast<int32_t>(_voices.size()));
}

ZKPolyMidiInstrumentVoice* ZKPolyMidiInstrument::getFreeVoice() {
    return findVoice(_voices.begin(), getEndOfPlayableVoices(),
                     [](ZKPolyMidiInstrumentVoice* voice) { return voice->isFree(); });
}

ZKPolyMidiInstrumentVoice* ZKPolyMidiInstrument::getVoiceToSteal() {
    // Searching from the front finds the released voice that was started longest ago, whose loss
    // is likely to be heard least.
    ZKPolyMidiInstrumentVoice* released =
        findVoice(_voices.begin(), getEndOfPlayableVoices(),
                  [](ZKPolyMidiInstrumentVoice* voice) { return voice->isReleased(); });
    return released ? released : getFirstVoice();
}

ZKPolyMidiInstrumentVoice* ZKPolyMidiInstrument::getLastHeldVoice() {
    // Goes backwards from the last playable voice, so the newest held note is found first.
    ZKPolyMidiInstrumentVoice* held =
        findVoice(std::reverse_iterator(getEndOfPlayableVoices()), _voices.rend(),
                  [](ZKPolyMidiInstrumentVoice* voice) { return voice->isSounding() && !voice->isReleased(); });
    return held ? held : getFirstVoice();
}

ZKPolyMidiInstrumentVoice* ZKPolyMidiInstrument::getVoiceWithNote(int32_t note) {
    // Covers all voices, even those beyond the limit, and from the back, where newer notes are.
    return findVoice(_voices.rbegin(), _voices.rend(),
                     [note](ZKPolyMidiInstrumentVoice* voice) { return voice->getNote() == note; });
}

ZKPolyMidiInstrumentVoice* ZKPolyMidiInstrument::getVoiceHoldingNote(int32_t note) {
    // Voices beyond the limit count here too; a note held when the limit was lowered can still be
    // released.
    return findVoice(_voices.rbegin(), _voices.rend(), [note](ZKPolyMidiInstrumentVoice* voice) {
        return voice->getNote() == note && !voice->isReleased();
    });
}

void ZKPolyMidiInstrument::moveToEndOfPlayableVoices(ZKPolyMidiInstrumentVoice* voice) {
    const Voices::iterator place = std::find(_voices.begin(), _voices.end(), voice);
    const Voices::iterator end = getEndOfPlayableVoices();
    // With voices A B C and a limit of 3, starting A leaves B C A. A voice at or beyond the limit
    // stays where it is.
    if (place < end)
        std::rotate(place, place + 1, end);
}

// -- Notes

void ZKPolyMidiInstrument::noteOn(ZKMidiEvent* event, int32_t offset) {
    ZKPolyMidiInstrumentVoice* voice = getFreeVoice();
    if (!voice) {
        voice = getVoiceToSteal();
        if (!voice)
            return;
        takeVoice(voice, offset);
    }
    // Must happen for each note started, or stealing would no longer find the oldest.
    moveToEndOfPlayableVoices(voice);
    voice->startNote(event->getData1(), event->getData2(), offset);
}

void ZKPolyMidiInstrument::takeVoice(ZKPolyMidiInstrumentVoice* voice, int32_t offset) {
    // The ending is rendered while the voice still has its old note; kill then frees it for the
    // new one.
    _takenVoices.renderEnd(voice, offset);
    voice->kill();
}

void ZKPolyMidiInstrument::noteOff(ZKMidiEvent* event, int32_t offset) {
    // If two voices hold the same key, the newer is released first, and the next note-off finds
    // the older.
    if (ZKPolyMidiInstrumentVoice* voice = getVoiceHoldingNote(event->getData1()))
        voice->stopNote(event->getData2(), offset);
}

void ZKPolyMidiInstrument::allNotesOff(ZKMidiEvent* event, int32_t offset) {
    // Voices already released are left out, so that their fading does not begin again.
    for (ZKPolyMidiInstrumentVoice* voice : _voices)
        if (!voice->isFree() && !voice->isReleased())
            voice->stopNote(0, offset);
}

void ZKPolyMidiInstrument::reset() {
    // Held notes are released rather than cut off; the null event says that no message asked for
    // it.
    allNotesOff(nullptr, 0);
    Inherited::reset();
}

// -- Sound

void ZKPolyMidiInstrument::process(float** in, float** out, int32_t frames) {
    // Dispatches the events even when the instrument is not running; in that case the output is
    // left as it was.
    Inherited::process(in, out, frames);
    if (!isRunning())
        return;
    ZKAudioClearChannels(out, ZKAudioFloat32, frames, getOutputChannelFormat());
    _hasSound = false;
    for (ZKPolyMidiInstrumentVoice* voice : _voices) {
        if (!voice->isSounding())
            continue;
        _hasSound = true;
        // Without voice buffers the voices share the output, so each has to add to it; one that
        // replaced it would wipe out those before.
        if (_useVoiceBuffers)
            renderInVoiceBuffers(voice, out, frames);
        else
            voice->process(in, out, frames);
    }
    // The operator evaluates its right side even when a voice has sounded; a short-circuiting ||
    // would drop the endings of stolen voices.
    _hasSound |= _takenVoices.addTo(out, frames);
}

void ZKPolyMidiInstrument::renderInVoiceBuffers(ZKPolyMidiInstrumentVoice* voice, float** out, int32_t frames) {
    float** buffers = voice->getVoiceBuffers();
    // Starts from silence, so it makes no difference whether the voice adds to its buffers or
    // replaces them.
    ZKAudioClearChannels(buffers, ZKAudioFloat32, frames, getOutputChannelFormat());
    voice->process(buffers, buffers, frames);
    ZKAudioAddChannels(out, buffers, ZKAudioFloat32, frames, getOutputChannelFormat());
}
