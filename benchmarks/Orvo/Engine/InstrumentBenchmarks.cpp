/*
 * Times the sample instrument in two comparisons: 32 phrases at different pitches against a
 * soundfont played by FluidSynth, and an instrument with nothing to play against a plain
 * polyphonic one. Loading the soundfont, writing the melody and starting the notes happen before
 * compare is called and so stay out of the times. Each render first sets an empty event list. The
 * instrument outlives the local reference to that list, so the list is taken away again at the
 * end.
 */
#include "benchmarks/Support/Comparison.h"
#include "tests/Orvo/Engine/SampleInstrument.h"

#include <fluidsynth.h>

#include <stdexcept>

namespace {

constexpr int32_t bufferSize = 256;
constexpr int32_t voiceCount = 32;
constexpr int32_t lowestKey = 48;

/// What every instrument does whose voices add their sound to its outputs.
class PlainInstrument : public ZKPolyMidiInstrument {
    ZK_OBJECT(PlainInstrument, ZKPolyMidiInstrument)
public:
    // The voice is autoreleased: it belongs to the current pool, and whoever needs it for longer
    // must retain it.
    ZKPolyMidiInstrumentVoice* createVoice() override { return ZKNew<ZKPolyMidiInstrumentVoice>().autorelease(); }
};
ZK_DESCRIBE(PlainInstrument);

/// A player of soundfonts, without effects.
class SoundFontPlayer {
public:
    explicit SoundFontPlayer(int32_t program) {
        // The settings must be complete before the synth is made from them, as it takes its rate
        // from them at that moment. Reverb and chorus are off, so the peer spends its time on
        // voices.
        fluid_settings_setnum(_settings.get(), "synth.sample-rate", SampleRecordings::sampleRate);
        fluid_settings_setint(_settings.get(), "synth.reverb.active", 0);
        fluid_settings_setint(_settings.get(), "synth.chorus.active", 0);
        _synth.reset(new_fluid_synth(_settings.get()));
        if (fluid_synth_sfload(_synth.get(), "/usr/share/sounds/sf2/FluidR3_GM.sf2", 1) == FLUID_FAILED)
            throw std::runtime_error("The soundfont is missing.");
        fluid_synth_program_change(_synth.get(), 0, program);
    }

    fluid_synth_t* get() const { return _synth.get(); }
    // Renders the next frames, continuing where the last call stopped. FluidSynth writes two
    // channels, each with an offset of 0 and a stride of 1, but the caller gets the left one
    // alone.
    std::vector<float> play(int32_t frames) const {
        std::vector<float> left(static_cast<size_t>(frames)), right(left.size());
        fluid_synth_write_float(_synth.get(), frames, left.data(), 0, 1, right.data(), 0, 1);
        return left;
    }

private:
    // Turns a C function into a deleter type without state, so that unique_ptr calls it for its
    // object.
    template <auto free>
    struct Free {
        void operator()(auto* object) const { free(object); }
    };
    // Must stand before _synth: members are destroyed in reverse order, and the synth needs its
    // settings until it is deleted.
    std::unique_ptr<fluid_settings_t, Free<delete_fluid_settings>> _settings{new_fluid_settings()};
    std::unique_ptr<fluid_synth_t, Free<delete_fluid_synth>> _synth;
};

/// A melody of an oboe, four seconds long.
ZKFilePath* recordMelody(const SampleRecordings& recordings) {
    constexpr int32_t oboe = 68;
    const SoundFontPlayer player(oboe);
    std::vector<float> sound;
    // Eight notes of half a second make the four seconds. Each note is released after its frames
    // are rendered, so its fading end sounds into the beginning of the next note, and that of the
    // last note is left out.
    for (const int32_t key : {60, 64, 67, 65, 62, 59, 60, 55}) {
        fluid_synth_noteon(player.get(), 0, key, 100);
        const std::vector<float> note = player.play(SampleRecordings::sampleRate / 2);
        fluid_synth_noteoff(player.get(), 0, key);
        sound.insert(sound.end(), note.begin(), note.end());
    }
    // FluidSynth's default gain is 0.2, so a factor of 5 brings the sound back to 1.
    for (float& sample : sound)
        sample *= 5;
    return recordings.writeSound("melody.wav", sound);
}

} // namespace

ZK_COMPARE("32 phrases at pitches of their own, and 32 notes of a soundfont", 2) {
    const ZKPoolScope pool;
    const SampleBeats recordings;
    ZKFilePath* melody = recordMelody(recordings);
    SampleInstrument instrument(2, bufferSize);
    for (int32_t key = lowestKey; key < lowestKey + voiceCount; ++key) {
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(melody), key);
        // Keys 48 to 79 get offsets from -1 to 19/12, about 1.58. Key 60 alone has offset 0; the
        // other 31 play at a changed pitch.
        instrument.getKeyMapping(key)->setPitchOffset(static_cast<float>(key - 60) / 12);
        instrument.noteOn(key);
    }
    instrument->updateWhileIdle();

    constexpr int32_t organ = 16;
    const SoundFontPlayer player(organ);
    // Counts voices and not notes, since one key of a soundfont may start several. With two voices
    // a key, for example, the loop would end after 16 notes.
    for (int32_t key = 36; fluid_synth_get_active_voice_count(player.get()) < voiceCount; ++key)
        fluid_synth_noteon(player.get(), 0, key, 100);

    SampleSound sound(2, std::vector<float>(bufferSize));
    float* const channels[] = {sound[0].data(), sound[1].data()};
    const ZKRef<ZKList> noEvents = ZKNew<ZKList>();
    // A phrase that failed to load would make our side look fast. The largest sample must
    // therefore reach 0.1 before anything is timed.
    if (std::ranges::max(instrument.playLeft(SampleRecordings::sampleRate)) < 0.1f)
        throw std::runtime_error("The phrases are silent.");
    compare(
        [&] {
            instrument->setCurrentEventList(noEvents);
            // The cast removes the const of the two pointers in the array; the samples they point
            // to are writable anyway.
            instrument->process(nullptr, const_cast<float**>(channels), bufferSize);
        },
        [&] { fluid_synth_write_float(player.get(), bufferSize, channels[0], 0, 1, channels[1], 0, 1); });
    instrument->setCurrentEventList(nullptr);
}

ZK_COMPARE("render a buffer of an instrument that plays nothing, and of an idle one without phrases", 1.5) {
    const ZKPoolScope pool;
    constexpr int32_t frames = 512; // as the benchmark of that one has it
    SampleInstrument instrument(2, frames);
    const ZKRef<PlainInstrument> plain = ZKNew<PlainInstrument>();
    plain->setOutputChannelFormat(ZKAudioStereo);
    plain->setSampleRate(SampleRecordings::sampleRate);
    plain->setBufferSize(frames);
    plain->createVoices();
    plain->run();

    SampleSound sound(2, std::vector<float>(frames));
    float* channels[] = {sound[0].data(), sound[1].data()};
    const ZKRef<ZKList> noEvents = ZKNew<ZKList>();
    // Both sides run the same three calls through the base class, so the ratio shows what the two
    // instruments themselves do differently.
    const auto render = [&](ZKPolyMidiInstrument* player) {
        player->setCurrentEventList(noEvents);
        player->applyQueuedEvents();
        player->process(nullptr, channels, frames);
    };
    compare([&] { render(instrument.get()); }, [&] { render(plain); });
    instrument->setCurrentEventList(nullptr);
    plain->stop();
}
