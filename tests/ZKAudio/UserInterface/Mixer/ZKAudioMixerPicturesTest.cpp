/*
 * Fills a sample mixer with 1, 8 and 40 tracks of varied settings, picks equalizers, an insert and
 * an effect return through the strips, plays two rounds and keeps a picture under the name of the
 * track count. The code has no expectations of its own: what it yields is the pictures.
 */
#include "SampleMixerWindow.h"

#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

void fill(SampleMixerWindow& window, int32_t count) {
    constexpr const char* titles[] = {"Bass", "Lead voice", "Choir", "Drums", "Pads", "Horns", "Strings", "Noise"};
    window.addPlugIn("Reverb", 0, 1, 2);
    window.addPlugIn("Limiter", 0, 2, 2);
    for (int32_t index = 0; index < count; ++index) {
        ZKAudioMixerTrack* track = window.addTrack(titles[index % 8], 0.2f + 0.1f * static_cast<float>(index % 7));
        track->setGainFloatValue(0.3f + 0.2f * static_cast<float>(index % 5));
        // index % 9 - 4 runs from -4 to 4, so the pan goes from -1 to 1 in steps of 0.25, with
        // track 4 in the middle.
        track->setPanFloatValue(0.25f * static_cast<float>(index % 9 - 4));
        track->setIsMuted(index % 8 == 5);
        track->setIsSolo(index == 1);
        track->setIsRecording(index == 2);
    }
    window.show();
}

TEST(ZKAudioMixerPictures, Are) {
    for (const int32_t count : {1, 8, 40}) {
        SampleMixerWindow window;
        fill(window, count);
        window.choose(window.find(0, "Equalizer"), "Peak");
        window.choose(window.find(0, "Equalizer"), "Low Shelf");
        window.choose(window.find(0, "Insert"), "Internal/Others/Limiter");
        window.choose(window.find(window.getMasterStrip(), "Effect Return"), "Internal/Others/Reverb");
        window.play();
        window.play();
        window.keep("Mixer-" + std::to_string(count));
    }
}

} // namespace
