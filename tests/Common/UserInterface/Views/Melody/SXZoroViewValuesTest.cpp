/*
 * Sends actions with values to the view, as controls would, and checks what they change in the
 * grid, the play parameters and the MIDI output. For a choice from a list the whole part of the
 * value counts, so 2.5 means item 2. Play parameters belong to wave segments, not to notes: the
 * selected notes decide which segments change, and an empty selection means all of them. MIDI
 * settings belong to the melody and need no selection.
 */
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "Common/Model/SXModelServices.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "tests/Common/UserInterface/Views/SampleNoteView.h"
#include "tests/Common/UserInterface/Views/SampleTransport.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Two recordings of four notes each.
struct SXZoroViewValues : NoteViewFixture, Test {
    // Notes 0 to 3 belong to the first wave segment and 4 to 7 to the second.
    SXZoroViewValues() : NoteViewFixture(4, 2) {}

    /// Of both wave segments.
    template <class Value>
    std::vector<Value> getParameters(Value SXPlayAlgorithmParams::*parameter) const {
        // The answer has one value for each wave segment, in the melody's order, so index 0 is the
        // first recording.
        std::vector<Value> values;
        for (SXWaveSegment* waveSegment : ZKEach<SXWaveSegment>(sample.melody->getAllWaveSegments()))
            values.push_back(waveSegment->getPlayAlgorithm()->*parameter);
        return values;
    }
};

} // namespace

TEST_F(SXZoroViewValues, ChooseTheGrid) {
    // Musical time is needed first, since a display in seconds does not keep the grid -1.
    view->setTimeDisplayMode(SXZoroView::BarsAndBeats);
    // Only the first pair is spelled out; it gives the list its type, and the others follow it.
    for (const auto& [choice, quanta] :
         {std::pair{4.5F, 1536}, {1.5F, -1}, {12.5F, -1}, {9.5F, 256}, {3.5F, 2048}, {0.5F, 0}}) {
        send("SXTakeQuantizeSizeAction", choice);
        EXPECT_EQ(view->getQuantizeQuanta(), quanta) << choice;
    }
}

TEST_F(SXZoroViewValues, ChangeHowTheSelectedNotesArePlayed) {
    using Params = SXPlayAlgorithmParams;
    // One note is enough to reach its whole wave segment, so only the second value changes and the
    // selection grows to all four notes.
    select({5});
    send("SXSelectPlayAlgorithmAction", 2.5F);
    EXPECT_THAT(getParameters(&Params::_algorithmVariation), ElementsAre(1, 2));
    EXPECT_THAT(getSelection(), ElementsAre(4, 5, 6, 7)) << "all that the change has reached";
    EXPECT_EQ(takeStepName(), "Changing Algorithm");

    // A note from each recording, so that both segments take the new mode while their variations
    // stay 1 and 2.
    select({1, 5});
    send("SXSelectPlaybackModeAction", 2.5F);
    EXPECT_THAT(getParameters(&Params::_playbackMode), ElementsAre(2, 2));
    EXPECT_THAT(getParameters(&Params::_algorithmVariation), ElementsAre(1, 2)) << "each keeps its own";
    send("SXSelectTimeModeAction", 1.5F);
    // Choice 10 does not end up in _timeMode, which stays 1 from the line before.
    send("SXSelectTimeModeAction", 10.5F);
    EXPECT_THAT(getParameters(&Params::_timeMode), ElementsAre(1, 1));
    EXPECT_THAT(getParameters(&Params::_plainVariation), ElementsAre(2, 2));
    // Choice 0 stands for 4096 and choice 1 for 2048.
    send("SXSelectFourierSizeAction", 0.5F);
    EXPECT_THAT(getParameters(&Params::_fourierSize), ElementsAre(4096, 4096));
    send("SXSelectFourierSizeAction", 1.5F);
    EXPECT_THAT(getParameters(&Params::_fourierSize), ElementsAre(2048, 2048));
}

TEST_F(SXZoroViewValues, ShiftTheSettingsOfEachWaveSegment) {
    using Params = SXPlayAlgorithmParams;
    struct Case {
        const char* action;
        float Params::*parameter;
        float first, all; ///< sent for the first wave segment, then for both
        float firstResult, secondResult;
    };
    // Reads the first segment's value before anything is sent, for the trace of a failure.
    const auto begin = [&](float Params::*parameter) { return getParameters(parameter)[0]; };
    // Values are shifts that add up and stop at a limit. Formant correction starts at 1: the first
    // segment goes to 0.6 and then 0.9, while the second would reach 1.3 and stops at 1. The
    // position ratio starts at 0.5, and its first segment would reach 1.0 but stops at 0.9.
    for (const Case& sample :
         {Case{"SXTakeFormantCorrectionAction", &Params::_formantCorrection, -0.4F, 0.3F, 0.9F, 1},
          Case{"SXTakeStretchPositionRatioAction", &Params::_stretchPositionRatio, 0.2F, 0.3F, 0.9F, 0.8F},
          Case{"SXTakeStretchScalePowAction", &Params::_stretchScalePow, -0.5F, -0.7F, -1, -0.7F},
          Case{"SXTakeOverallDecayFactorAction", &Params::_overallDecayFactor, -0.5F, 0.2F, -0.3F, 0},
          Case{"SXTakeReleaseRampTimeAction", &Params::_releaseRampTime, 0.2F, 0.3F, 0.5F, 0.4F}}) {
        SCOPED_TRACE(Message() << sample.action << " from " << begin(sample.parameter));
        select({0});
        send(sample.action, sample.first);
        // With nothing selected the next shift reaches both segments.
        select({});
        send(sample.action, sample.all);
        EXPECT_THAT(getParameters(sample.parameter),
                    ElementsAre(FloatNear(sample.firstResult, 1e-5F), FloatNear(sample.secondResult, 1e-5F)));
    }
    send("SXTakePeriodMultipleAction", 2);
    send("SXTakePeriodMultipleAction", -1.7F);
    EXPECT_THAT(getParameters(&Params::_periodMultiple), ElementsAre(2, 2));
    // The multiple stays a whole number and does not fall below 1: 2 - 3 stops there.
    send("SXTakePeriodMultipleAction", -3);
    EXPECT_THAT(getParameters(&Params::_periodMultiple), ElementsAre(1, 1));
    send("SXTakeAttackValueAction", 0.25F);
    send("SXTakeFormantResolutionAction", 0.75F);
    EXPECT_THAT(getParameters(&Params::_attackValue), ElementsAre(0.25F, 0.25F));
    EXPECT_THAT(getParameters(&Params::_formantResolution), ElementsAre(0.75F, 0.75F));
}

// -- MIDI

TEST_F(SXZoroViewValues, SendTheMelodyToOneDestination) {
    // These names set the numbering of the choices: 1 and 2 are the MIDI outputs, 3 is the
    // instrument track added below and 4 is the ReWire device. Choice 0 turns sending off.
    struct Services : SampleTransport {
        ZKList* getMidiOutputNames() override { return ZKList::createWithObjects("Synth"_zk, "Sampler"_zk); }
        ZKList* getMidiReWireDeviceNames() override { return ZKList::createWithObjects("Rack"_zk); }
    } services;
    const ZKRef<ZKAudioMixerTrack> instrument = ZKNew<ZKAudioMixerTrack>();
    instrument->setType(ZKAudioMixerInstrumentTrack);
    sample.phrase->getAudioMixer()->_addTrack(instrument);
    // Puts every kind of destination that is set into one text, so a choice that failed to clear
    // the one before would show up as two names.
    const auto getDestination = [&] {
        const SXMelody& melody = *sample.melody;
        std::string text;
        for (ZKString* name : {melody.getMidiOutput()->getMidiSendPortIdentifier(),
                               melody.getMidiOutput()->getMidiSendReWireIdentifier()})
            text += name ? name->getUTF8String() + " " : "";
        return text + (melody.getMidiOutput()->getMidiSendInstrumentTrack() == instrument ? "instrument " : "");
    };
    const auto choose = [&](float choice, ZKObject* object = nullptr) {
        send("SXSetMidiSendPortIdentifierAction", choice, object);
        return getDestination();
    };
    EXPECT_EQ(choose(2.5F), "Sampler ");
    EXPECT_EQ(choose(4.5F), "Rack ");
    EXPECT_EQ(choose(3.5F), "instrument ");
    // A choice below the list changes nothing, so the instrument stays.
    EXPECT_EQ(choose(-3), "instrument ");
    EXPECT_EQ(choose(5.5F, ZKNew<ZKList>()), "instrument ") << "it names no device";
    // Past the end of the list the name comes from the object, even when no present device bears
    // it. An empty list names nothing and leaves the destination alone.
    EXPECT_EQ(choose(5.5F, ZKList::createWithObjects("Lost"_zk)), "Lost ");
    send("SXSetShouldSendMidiAction", 1.5F);
    EXPECT_TRUE(sample.melody->getMidiOutput()->shouldSendMidi());
    // Choice 0 clears the destination and also stops the sending that was switched on just before.
    EXPECT_EQ(choose(0.5F), "");
    EXPECT_FALSE(sample.melody->getMidiOutput()->shouldSendMidi());
    EXPECT_EQ(takeStepName(), "Changing Midi Send Mode");
}

TEST_F(SXZoroViewValues, SendTheMelodyToAnInstrumentInPlaceOfTheFirstOutput) {
    struct Outputs : SXModelServices {
        // Installed for as long as the object lives and taken out again at the end of the test, so
        // that no later test finds a dangling pointer.
        Outputs() { install(this); }
        ~Outputs() override { install(nullptr); }
        ZKString* getFirstMidiOutputName() override { return "Synth"_zk; }
    } outputs;
    // Nothing below uses it by name; it only has to exist while the actions are sent.
    const SampleTransport services;
    const SXMelody& melody = *sample.melody;
    ZKUndoManager* undoManager = sample.phrase->getUndoManager();
    // Keeps what the fixture has changed so far out of the step that is undone below.
    undoManager->closeCurrentFrame();
    send("SXSetShouldSendMidiAction", 1.5F);
    // Turning sending on without a destination picks the first output. Both changes are in one
    // step, so a single undo takes both back.
    EXPECT_TRUE(melody.getMidiOutput()->getMidiSendPortIdentifier());
    undoManager->closeCurrentFrame();
    undoManager->undo();
    EXPECT_FALSE(melody.getMidiOutput()->shouldSendMidi());
    EXPECT_FALSE(melody.getMidiOutput()->getMidiSendPortIdentifier());
    undoManager->redo();
    EXPECT_TRUE(melody.getMidiOutput()->shouldSendMidi());

    const ZKRef<ZKAudioMixerTrack> instrument = ZKNew<ZKAudioMixerTrack>();
    instrument->setType(ZKAudioMixerInstrumentTrack);
    sample.phrase->getAudioMixer()->_addTrack(instrument);
    // No output is listed by the transport here, so choice 1 is the instrument track, which takes
    // the place of the port.
    send("SXSetMidiSendPortIdentifierAction", 1.5F);
    EXPECT_EQ(melody.getMidiOutput()->getMidiSendInstrumentTrack(), instrument);
    EXPECT_FALSE(melody.getMidiOutput()->getMidiSendPortIdentifier());

    undoManager->closeCurrentFrame();
    // A melody cannot go on sending to a track that has left the mixer, so it falls back to a
    // port.
    sample.phrase->getAudioMixer()->_removeTrack(instrument);
    EXPECT_TRUE(melody.getMidiOutput()->getMidiSendPortIdentifier());
    // The second round shows that undoing and redoing leave the same step behind to go through
    // again.
    for (int time = 0; time < 2; ++time) {
        undoManager->closeCurrentFrame();
        undoManager->undo();
        EXPECT_EQ(melody.getMidiOutput()->getMidiSendInstrumentTrack(), instrument);
        EXPECT_FALSE(melody.getMidiOutput()->getMidiSendPortIdentifier());
        undoManager->redo();
        EXPECT_FALSE(melody.getMidiOutput()->getMidiSendInstrumentTrack());
    }
}

TEST_F(SXZoroViewValues, ShapeWhatIsSentAsMidi) {
    const SXMelody& melody = *sample.melody;
    const auto numbers = [](auto... values) { return ZKList::createWithObjects(ZKNumber::createWithFloat(values)...); };
    send("SXSetVelocityMapValuesAction", 0, numbers(0.1F, 0.9F));
    // Neither two values nor a missing list is a map. Both must leave the undo stack without a
    // named step.
    send("SXSetVelocityMapValuesAction");
    EXPECT_EQ(takeStepName(), "") << "a map has three values";
    send("SXSetVelocityMapValuesAction", 0, numbers(0.1F, 0.9F, 2.0F));
    send("SXSetEnvelopeMapValuesAction", 0, numbers(0.2F, 0.8F, 3.0F));
    send("SXSetMidiSendChannelAction", 3.5F);
    send("SXSetPitchBendRangeAction", 12.5F);
    send("SXSetPitchBendModeAction", 1.5F);
    send("SXSetShouldUsePitchBendAction", 1.5F);
    send("SXSetShouldUseEnvelopeAction", 1.5F);
    send("SXSetEnvelopeCtrlNumAction", 7.5F);
    send("SXSetStartEnvelopeFactorAction", 0.6F);
    // The values go into one vector for each type, floats here and integers below, so that a
    // failure shows them all at once.
    EXPECT_THAT((std::vector{
                    melody.getMidiOutput()->getVelocityMapLowLimit(), melody.getMidiOutput()->getVelocityMapHighLimit(),
                    melody.getMidiOutput()->getVelocityMapPower(), melody.getMidiOutput()->getEnvelopeMapLowLimit(),
                    melody.getMidiOutput()->getEnvelopeMapHighLimit(), melody.getMidiOutput()->getEnvelopeMapPower(),
                    melody.getMidiOutput()->getStartEnvelopeFactor()}),
                ElementsAre(0.1F, 0.9F, 2, 0.2F, 0.8F, 3, 0.6F));
    // Choices are cut to their whole part: 3.5 gives channel 3 and 12.5 a range of 12.
    EXPECT_THAT((std::vector{melody.getMidiOutput()->getMidiSendChannel(), melody.getMidiOutput()->getPitchBendRange(),
                             melody.getMidiOutput()->getPitchBendMode(), melody.getMidiOutput()->getEnvelopeCtrlNum()}),
                ElementsAre(3, 12, 1, 7));
    EXPECT_TRUE(melody.getMidiOutput()->shouldUsePitchBend() && melody.getMidiOutput()->shouldUseEnvelope());
}
