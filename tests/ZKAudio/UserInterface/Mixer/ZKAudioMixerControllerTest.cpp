#include "SampleMixerWindow.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

TEST(ZKAudioMixerController, Draws) {
    SampleMixerWindow window;
    window.addPlugIn("Reverb", "ZKSimpleReverb", 0, 1, 2);
    for (const char* title : {"Bass", "Lead", "Voice", "Choir", "Beat", "Pads", "Horns", "Noise"})
        window.addTrack(title, 0.5f);
    window.show();
    window.play();
    window.play();
    window.keep("Mixer");
}

} // namespace
