/*
 * Checks how levels travel through the mixer. Constant sources pass the gain and pan of their
 * track, then go to output channels, the main output or a group, and on the side through sends to
 * auxes whose returns are added; the gains of the outputs come last. Each test builds a
 * SampleMixer with a given number of outputs, sets routes and gains, and compares what render()
 * returns, one level per output channel. Rendering again after a change shows that it takes effect
 * in a mixer already in use.
 */
#include "SampleMixer.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// All levels are exact: sums and products of powers of two.

TEST(ZKAudioMixerRouting, AppliesGainAndPan) {
    // Pan only lowers the side it turns away from. At 0.5 the left side keeps 1 - 0.5 of its
    // level, 0.25, and the right stays at 0.5; at -0.25 with gain 2 the right side gets 1 * 0.75.
    // Values beyond 1 count as 1.
    const struct {
        int32_t channelFormat;
        float gain, pan;
        std::vector<float> outputs;
    } cases[] = {
        {ZKAudioMono, 1, 0, {0.5f, 0.5f}},     {ZKAudioMono, 0.5f, 1, {0, 0.25f}},
        {ZKAudioMono, 1, 0.5f, {0.25f, 0.5f}}, {ZKAudioStereo, 2, -0.25f, {1, 0.75f}},
        {ZKAudioStereo, 1, 7, {0, 0.5f}}, // no further than to the right
    };
    for (const auto& aCase : cases) {
        ZKPoolScope pool;
        SampleMixer mixer;
        ZKAudioMixerTrack* track = mixer.addSource(0.5f, aCase.channelFormat);
        track->setGainFloatValue(aCase.gain);
        track->setPanFloatValue(aCase.pan);
        EXPECT_EQ(mixer.render(), aCase.outputs);
    }
}

TEST(ZKAudioMixerRouting, GoesToOutputsMainOutOrAGroup) {
    ZKPoolScope pool;
    SampleMixer mixer(5);
    // Channels are counted from 0 here and from 1 in route names: this pair is "3-4".
    mixer->setMainOutChannel(2, 2);
    ZKAudioMixerTrack* group = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Drums");
    group->setGainFloatValue(0.5f);
    group->setOutChannels(0, 1);
    ZKAudioMixerTrack* track = mixer.addSource(1);
    // The track delivers 0.5 on the left and 1 on the right, so a swapped or summed side shows in
    // the results.
    track->setPanFloatValue(0.5f);
    const std::pair<const char*, std::vector<float>> cases[] = {
        {"Main", {0, 0, 0.5f, 1, 0}}, {"1-2", {0.5f, 1, 0, 0, 0}},     {"2", {0, 1, 0, 0, 0}}, // one channel has no pan
        {"5-6", {0, 0, 0, 0, 0.5f}},                                   // a pair whose right channel does not exist
        {"7-8", {0, 0, 0, 0, 0}},     {"Drums", {0.375f, 0, 0, 0, 0}}, // (0.5 + 1) / 2, halved
    };
    for (const auto& [route, outputs] : cases) {
        track->setOutChannelStringValue(ZKString::createWithCString(route));
        EXPECT_EQ(mixer.render(), outputs) << route;
        // The route keeps its name even where the mixer lacks some or all of its channels.
        EXPECT_STREQ(track->getOutChannelStringValue()->getCString(), route);
    }
}

TEST(ZKAudioMixerRouting, SumsGroupsInTheOrderOfTheirRoutes) {
    ZKPoolScope pool;
    SampleMixer mixer;
    // The first feeds the last, and that one the second.
    ZKAudioMixerTrack* inner = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Inner");
    ZKAudioMixerTrack* outer = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioMono, "Outer");
    ZKAudioMixerTrack* middle = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Middle");
    // The groups were added as Inner, Outer, Middle but have to be summed as Inner, Middle, Outer.
    // In the order of the list, Outer would be finished before Middle had anything to give.
    inner->setOutGroupTrack(middle);
    middle->setOutGroupTrack(outer);
    ZKAudioMixerTrack* track = mixer.addSource(0.25f);
    track->setOutGroupTrack(inner);
    track->setPanFloatValue(-1);
    mixer.addSource(0.5f, ZKAudioMono)->setOutGroupTrack(middle);
    // The right side of the track is gone. In a mono group the sides of a pair are halves.
    EXPECT_THAT(mixer.render(), ElementsAre(0.625f, 0.625f));
}

TEST(ZKAudioMixerRouting, RefusesCircles) {
    ZKPoolScope pool;
    SampleMixer mixer;
    ZKAudioMixerTrack* first = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "First");
    ZKAudioMixerTrack* second = mixer.addTrack(ZKAudioMixerGroupTrack, ZKAudioStereo, "Second");
    second->setOutGroupTrack(first);
    // Second already feeds First, so this would close a circle. The call is refused without an
    // exception and leaves First without a group; the same must hold for a route by name and for a
    // group feeding itself.
    first->setOutGroupTrack(second);
    EXPECT_FALSE(first->getOutGroupTrack());
    first->setOutChannelStringValue("Second"_zk);
    EXPECT_FALSE(first->getOutGroupTrack());
    first->setOutGroupTrack(first);
    EXPECT_FALSE(first->getOutGroupTrack());
    mixer.addSource(1)->setOutGroupTrack(second);
    // The permitted route still works: the source reaches the output through Second and First.
    EXPECT_THAT(mixer.render(), ElementsAre(1, 1));
}

TEST(ZKAudioMixerRouting, SendsToAuxes) {
    ZKPoolScope pool;
    SampleMixer mixer;
    ZKAudioMixerTrack* track = mixer.addSource(1);
    track->setGainFloatValue(0.5f);
    track->setPanFloatValue(1);
    // The effect passes on what it is sent, and the return has a gain of 0.5.
    ZKAudioMixerAux* aux = mixer.addAux(newSource(0));
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0.5f));
    track->setAuxGainFloatValueAtIndex(0.25f, 0);
    // The send is taken behind gain and pan: 0.5 on the right times 0.25 for the send times 0.5
    // for the return. The left gets nothing because pan has already emptied it.
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0.5f + 0.0625f));
    aux->setGainFloatValue(1);
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0.5f + 0.125f));
    track->setIsAuxBypassingAtIndex(true, 0);
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0.5f));
    // A new gain must not switch a bypassed send on again; it is heard once the bypass ends, as
    // 0.5 * 0.5.
    track->setAuxGainFloatValueAtIndex(0.5f, 0);
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0.5f));
    track->setIsAuxBypassingAtIndex(false, 0);
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0.5f + 0.25f));
    aux->setProcessor(nullptr);
    // Without an effect nothing returns, and the send does not leak into the output.
    EXPECT_THAT(mixer.render(), ElementsAre(0, 0.5f));
}

// An effect that takes mono sound only.
class MonoEffect : public SampleProcessor {
    ZK_OBJECT(MonoEffect, SampleProcessor)
public:
    // Refuses stereo input and accepts whatever output format is asked for, so the aux has to
    // settle on mono.
    bool supportsChannelFormats(int32_t input, int32_t output) override { return input == ZKAudioMono; }
};
ZK_DESCRIBE(MonoEffect);

TEST(ZKAudioMixerRouting, SendsMonoToEffectsThatTakeNothingElse) {
    ZKPoolScope pool;
    SampleMixer mixer;
    ZKAudioMixerTrack* track = mixer.addSource(1);
    ZKAudioMixerAux* aux = mixer.addAux(ZKNew<MonoEffect>());
    track->setAuxGainFloatValueAtIndex(0.5f, 0);
    EXPECT_EQ(aux->getProcessor()->getInputChannelFormat(), ZKAudioMono);
    // The send comes back as 1 * 0.5 * 0.5 = 0.25, and on the left side only.
    EXPECT_THAT(mixer.render(), ElementsAre(1.25f, 1));
}

TEST(ZKAudioMixerRouting, MultipliesOutputsByTheirGains) {
    ZKPoolScope pool;
    SampleMixer mixer(4);
    mixer.addSource(0.5f);
    mixer->setGainForOutputChannelAtIndex(0.5f, 1);
    EXPECT_THAT(mixer.render(), ElementsAre(0.5f, 0.25f, 0, 0));
    // The two main outputs have gains of 1 and 0.5, and the master gain reads as their mean.
    EXPECT_EQ(mixer->getMasterGainFloatValue(), 0.75f);
    mixer->setMasterGainFloatValue(4);
    // Setting the master gain replaces both gains instead of scaling them, so the sides are equal
    // again: 0.5 * 4. The outputs beyond the main pair keep theirs.
    EXPECT_THAT(mixer.render(), ElementsAre(2, 2, 0, 0));
    EXPECT_EQ(mixer->getGainForOutputChannelAtIndex(2), 1);
    EXPECT_EQ(mixer->takePeakLevelOfOutputChannel(0), 2);
    // Taking a peak resets it, while the maximum peak below still holds 2.
    EXPECT_EQ(mixer->takePeakLevelOfOutputChannel(0), 0);
    EXPECT_TRUE(mixer->didClip());
    EXPECT_EQ(mixer->getMaximumPeakLevel(), 2);
    // The track itself stays at 0.5; only the output gain goes beyond 1.
    EXPECT_FALSE(mixer->didAnyTrackClip());
}

TEST(ZKAudioMixerRouting, WorksWithOneOutputOrNone) {
    ZKPoolScope pool;
    SampleMixer mono(1);
    mono.addSource(0.5f);
    mono.addAux(newSource(0));
    // Both sides are 0.5 and meet in the one output as their mean, not as their sum.
    EXPECT_THAT(mono.render(), ElementsAre(0.5f));
    // The last pair of an odd number has no right side.
    SampleMixer odd(3);
    odd->setMainOutChannelStringValue("3-4"_zk);
    odd.addAux(newSource(0));
    odd.addSource(0.5f)->setAuxGainFloatValueAtIndex(1, 0);
    // The left side gets 0.5 from the track and 0.5 * 1 * 0.5 = 0.25 from the return; the right
    // side of both has nowhere to go.
    EXPECT_THAT(odd.render(), ElementsAre(0, 0, 0.75f));
    SampleMixer none(0);
    none.addSource(0.5f);
    // A mixer without outputs must still render without failing.
    EXPECT_THAT(none.render(), IsEmpty());
}

} // namespace
