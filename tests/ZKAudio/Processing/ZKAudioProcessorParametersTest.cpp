/*
 * Checks how processors describe, limit, store and announce their parameters. Amplifier takes
 * names, units and ranges from a table, while Switchboard and SampleProcessor answer through
 * overridden methods. Observers are plain storages with one byte for each parameter: a change sets
 * the byte, and takeParameterChange reads and clears it. Note the order of arguments in
 * setParameterValue, where the value comes first and the index second.
 */
#include "SampleProcessors.h"

#include <gmock/gmock.h>
#include <limits>

using namespace testing;

namespace {

// Its parameters are the three types, in their order.
class Switchboard : public SampleProcessor {
    ZK_OBJECT(Switchboard, SampleProcessor)
public:
    // Lets a test pass a type where an index is asked for.
    int32_t getParameterType(int32_t index) override { return index; }
    ZKList* getParameterValueList(int32_t index) override { return ZKList::createWithObjects("Sine"_zk, "Saw"_zk); }
};
ZK_DESCRIBE(Switchboard);

// Fields left out keep the defaults of ZKAudioParameter. For Balance the tests expect an empty
// unit and a range from 0 to 1.
constexpr ZKAudioParameter amplifierParameters[] = {
    {.name = "Level", .unit = "dB", .defaultValue = -6, .minValue = -60, .maxValue = 12},
    {.name = "Balance", .defaultValue = 0.5f},
};

// Says of its parameters what its table says.
class Amplifier : public ZKAudioProcessor {
    ZK_OBJECT(Amplifier, ZKAudioProcessor)
public:
    Amplifier() : ZKAudioProcessor(amplifierParameters) {}
};
ZK_DESCRIBE(Amplifier);

class ZKAudioProcessorParametersTest : public Test {
protected:
    // The indices that have changed since the last call.
    std::vector<int32_t> takeChanges(ZKStorage* flags) {
        // The storage gets its size when it is added as an observer. Before that there may be
        // nothing to go through, and the result is empty.
        std::vector<int32_t> changes;
        for (int32_t index = 0; index < flags->getCount(); ++index)
            if (ZKAudioProcessor::takeParameterChange(flags, index))
                changes.push_back(index);
        return changes;
    }

    ZKPoolScope pool;
    ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
    ZKRef<ZKStorage> flags = ZKNew<ZKStorage>();
};

TEST_F(ZKAudioProcessorParametersTest, ShowsValuesAsTextByTheirType) {
    struct Case {
        int32_t type;
        float value;
        const char* text;
    };
    const ZKRef<Switchboard> board = ZKNew<Switchboard>();
    // A list value loses its fraction before the lookup, so 1.9 gives entry 1, "Saw". The list has
    // entries 0 and 1, so 2 and -1 find nothing and give an empty text rather than null.
    for (const Case& each : {Case{ZKAudioProcessor::ContinuousParameter, 0.5f, "0.50"},
                             {ZKAudioProcessor::OnOffParameter, 0, "No"},
                             {ZKAudioProcessor::OnOffParameter, 0.5f, "Yes"},
                             {ZKAudioProcessor::ListParameter, 1.9f, "Saw"},
                             {ZKAudioProcessor::ListParameter, 2, ""},
                             {ZKAudioProcessor::ListParameter, -1, ""}})
        EXPECT_STREQ(board->getParameterValueText(each.type, each.value)->getCString(), each.text);
}

TEST_F(ZKAudioProcessorParametersTest, TellsWhatStandsInItsTable) {
    const ZKRef<Amplifier> amplifier = ZKNew<Amplifier>();
    std::string told;
    // Starts one before the table and ends one after it. Both of these indices must answer with
    // empty texts, the value 0 and the range 0 to 1, as the first and last parts of the expected
    // text show.
    for (int32_t index = -1; index <= amplifier->getParameterCount(); ++index)
        told +=
            ZKString::createWithFormat("%@ %g %@ (%g to %g), ", amplifier->getParameterName(index),
                                       amplifier->getParameterValue(index), amplifier->getParameterUnit(index),
                                       amplifier->getParameterMinValue(index), amplifier->getParameterMaxValue(index))
                ->getCString();
    EXPECT_EQ(told, " 0  (0 to 1), Level -6 dB (-60 to 12), Balance 0.5  (0 to 1),  0  (0 to 1), ");
}

TEST_F(ZKAudioProcessorParametersTest, KeepsValuesFromOutsideWithinTheirRanges) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    constexpr float noNumber = std::numeric_limits<float>::quiet_NaN();
    const ZKRef<Amplifier> amplifier = ZKNew<Amplifier>();
    // The last pair leaves the value at 12, which the checks below rely on.
    for (const auto& [value, expected] : {std::pair(3.0f, 3.0f), {13, 12}, {-infinity, -60}, {infinity, 12}}) {
        amplifier->setParameterValue(value, 0);
        EXPECT_EQ(amplifier->getParameterValue(0), expected);
    }
    amplifier->addParameterObserver(flags);
    // A value that is not a number cannot be limited to a range, so it is dropped: the 12 stays,
    // and no observer hears of a change.
    amplifier->enqueueEvent(ZKAudioProcessorEvent::createWithParameter(0, noNumber, 0));
    amplifier->applyQueuedEvents();
    EXPECT_EQ(amplifier->getParameterValue(0), 12);
    EXPECT_THAT(takeChanges(flags), IsEmpty());

    // The state of a processor that had other ranges.
    processor->setParameterValue(noNumber, 0);
    processor->setParameterValue(-1, 1);
    // SampleProcessor does not limit its values, so the state carries both bad ones. The amplifier
    // skips the first, which keeps its 12, and raises the -1 to 0, the least value of Balance.
    amplifier->setParameterState(processor->getParameterState());
    EXPECT_EQ(amplifier->getParameterValue(0), 12);
    EXPECT_EQ(amplifier->getParameterValue(1), 0);
}

TEST_F(ZKAudioProcessorParametersTest, TellsEachObserverOnceOfWhatChanged) {
    const ZKRef<ZKStorage> others = ZKNew<ZKStorage>();
    processor->addParameterObserver(flags);
    processor->addParameterObserver(others);
    EXPECT_THAT(takeChanges(flags), IsEmpty());
    processor->setParameterValue(1, 2);
    processor->setParameterValue(2, 2);
    processor->setParameterValue(1, 0);
    processor->setParameterValue(1, 3); // beyond the flags
    processor->setParameterValue(1, -1);
    // Parameter 0 was set twice but is reported once. The indices 3 and -1 have no byte in the
    // storage and must not write outside it.
    EXPECT_THAT(takeChanges(flags), ElementsAre(0, 2));
    EXPECT_THAT(takeChanges(flags), IsEmpty());
    EXPECT_THAT(takeChanges(others), ElementsAre(0, 2));
    processor->removeParameterObserver(flags);
    // Removing an observer that is already gone has to do nothing, and must leave the other
    // observer in place.
    processor->removeParameterObserver(flags);
    processor->setParameterValue(1, 1);
    EXPECT_THAT(takeChanges(flags), IsEmpty());
    EXPECT_THAT(takeChanges(others), ElementsAre(1));
}

TEST_F(ZKAudioProcessorParametersTest, LetsObserversReadAndClearPlainBytes) {
    processor->addParameterObserver(flags);
    processor->setParameterValue(1, 2);
    const uint8_t* bytes = static_cast<const uint8_t*>(flags->getBytes());
    ASSERT_EQ(flags->getCount(), 3);
    EXPECT_THAT(std::vector(bytes, bytes + 3), ElementsAre(0, 0, 1));
    // Clearing the bytes directly is as good as taking each change: parameter 2 is not reported
    // again below.
    flags->zeroElements();
    processor->setParameterValue(1, 0);
    EXPECT_THAT(takeChanges(flags), ElementsAre(0));
    processor->removeParameterObserver(flags);
    // Removal leaves the storage at its size, so an observer may go on reading it.
    EXPECT_EQ(flags->getCount(), 3);
}

TEST_F(ZKAudioProcessorParametersTest, KeepsAllValuesInOneState) {
    processor->setParameterValue(0.5f, 0);
    processor->setParameterValue(-3, 2);
    ZKData* state = processor->getParameterState();
    const ZKRef<SampleProcessor> other = ZKNew<SampleProcessor>();
    other->setParameterState(state);
    EXPECT_THAT(other->getValues(), ElementsAre(0.5f, 0, -3));

    // Five bytes stand before the first value and five hold it, so 13 bytes leave three of the
    // second. The first value is taken, the cut one is ignored and the 7 stays, and the third is
    // not reached.
    state->setLength(5 + 5 + 3); // cut within the second value
    const ZKRef<SampleProcessor> third = ZKNew<SampleProcessor>();
    third->setParameterValue(7, 1);
    third->setParameterState(state);
    EXPECT_THAT(third->getValues(), ElementsAre(0.5f, 7, 0));
    // An empty state and a null one change nothing.
    third->setParameterState(ZKNew<ZKData>());
    third->setParameterState(nullptr);
    EXPECT_THAT(third->getValues(), ElementsAre(0.5f, 7, 0));
}

} // namespace
