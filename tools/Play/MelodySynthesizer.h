#pragma once

#include "tools/Play/StereoSound.h"

#include <fluidsynth.h>

#include <memory>
#include <string_view>

/// A melody, and what plays it.
struct Melody {
    static constexpr int32_t drums = 128;

    int32_t instrument; ///< as General MIDI counts them, from 0, or `drums`
    int32_t stepsPerBeat;
    std::string_view notes; ///< see WrittenNote

    /// The first one that is heard; 0 for drums.
    int32_t getKey() const;
    int32_t countBeats() const;
};

/// Plays melodies with the instruments of a soundfont.
class MelodySynthesizer {
public:
    /// Raises std::runtime_error when the soundfont cannot be read.
    MelodySynthesizer();

    /// The melody as it sounds when it is repeated: what rings on at its end is heard at its beginning.
    StereoSound playLoop(const Melody& melody, double tempo);
    /// One note whose key is held, for so long or until nobody hears it any more.
    StereoSound playNote(int32_t instrument, int32_t key, double longest);

private:
    template <auto Delete>
    struct Deleter {
        template <class Object>
        void operator()(Object* object) const {
            Delete(object);
        }
    };

    void chooseInstrument(int32_t instrument);
    void awaitSilence();
    void play(const Melody& melody, double framesPerStep, StereoSound& sound);
    void renderUpTo(double frame, StereoSound& sound);

    std::unique_ptr<fluid_settings_t, Deleter<delete_fluid_settings>> _settings;
    std::unique_ptr<fluid_synth_t, Deleter<delete_fluid_synth>> _synthesizer;
    int64_t _frameCount = 0; ///< all that it has played
};
