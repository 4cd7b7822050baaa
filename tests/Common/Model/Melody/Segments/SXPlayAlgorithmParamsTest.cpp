/*
 * Checks how a set of play parameters leads to a play mode, how a partial set is completed from
 * another, and how archives of several versions are read. The mode is derived from four fields on
 * request, so the first test sets them directly and then tries the ready-made sets. The archive
 * test replays listed values through a SampleArchive, then writes the result to a fresh one.
 */
#include "Common/Model/Melody/Segments/SXPlayAlgorithmParams.h"
#include "tests/Common/Model/SampleArchive.h"

namespace {

TEST(SXPlayAlgorithmParams, ChoosesThePlayMode) {
    const ZKPoolScope pool;
    // Play mode 2 is what remains when nothing else fits, as for playback modes 0 and 3. With
    // playback and time mode both 2, algorithm variations 1, 2 and 4 give 5, 6 and 8, while 0 and
    // 8 fall back to 2. In time mode 3, variation 3 gives 7 but variation 1 gives 2.
    struct {
        int32_t playbackMode, timeMode, plainVariation, algorithmVariation;
        int32_t playMode;
    } const cases[] = {
        {0, 0, 0, 0, 2}, {1, 1, 1, 1, 2}, {1, 2, 2, 1, 3}, {2, 1, 1, 7, 4}, {2, 2, 1, 1, 5}, {2, 2, 1, 2, 6},
        {2, 2, 1, 4, 8}, {2, 3, 1, 1, 2}, {2, 3, 1, 3, 7}, {2, 2, 1, 8, 2}, {2, 2, 1, 0, 2}, {3, 2, 2, 1, 2},
    };
    for (const auto& [playbackMode, timeMode, plainVariation, algorithmVariation, playMode] : cases) {
        const ZKRef<SXPlayAlgorithmParams> params = ZKNew<SXPlayAlgorithmParams>();
        params->_playbackMode = playbackMode;
        params->_timeMode = timeMode;
        params->_plainVariation = plainVariation;
        params->_algorithmVariation = algorithmVariation;
        // On failure the four inputs appear as one row of digits, such as 2214 for the case that
        // expects 8.
        EXPECT_EQ(params->getPlayMode(), playMode) << playbackMode << timeMode << plainVariation << algorithmVariation;
    }

    EXPECT_EQ(SXPlayAlgorithmParams::createPlain()->getPlayMode(), 2);
    EXPECT_EQ(SXPlayAlgorithmParams::create()->getPlayMode(), 5);
    EXPECT_EQ(SXPlayAlgorithmParams::createPercussive()->getPlayMode(), 4);
    // The position in this array is the algorithm index, from 0 to 14.
    const int32_t playModesOfIndices[] = {3, 4, 6, 6, 6, 5, 5, 5, 5, 5, 5, 5, 5, 6, 5};
    for (int32_t index = 0; index < 15; ++index)
        EXPECT_EQ(SXPlayAlgorithmParams::createWithAlgorithmIndex(index)->getPlayMode(), playModesOfIndices[index]);
    // An index below the range gives the same play mode as create().
    EXPECT_EQ(SXPlayAlgorithmParams::createWithAlgorithmIndex(-1)->getPlayMode(), 5);
}

TEST(SXPlayAlgorithmParams, TakesFromAnotherSetWhatItLeavesOut) {
    const ZKPoolScope pool;
    // A new set has zeros in the fields it does not specify, and copyFilledFrom takes those from
    // the other set: the Fourier size is 0 here and 4096 in the result.
    const ZKRef<SXPlayAlgorithmParams> edit = ZKNew<SXPlayAlgorithmParams>();
    edit->_setByUser = 2;
    edit->_formantCorrection = -50;
    SXPlayAlgorithmParams* present = SXPlayAlgorithmParams::create();
    SXPlayAlgorithmParams* result = edit->copyFilledFrom(present);
    EXPECT_EQ(result->_setByUser, 2);
    EXPECT_EQ(result->_formantCorrection, -50);
    EXPECT_EQ(result->_fourierSize, 4096);
    EXPECT_EQ(result->_attackValue, 0.5f);
    EXPECT_EQ(result->getPlayMode(), 5);
    // Neither source may change: the result is a separate object.
    EXPECT_EQ(present->_setByUser, 0);
    EXPECT_EQ(edit->_fourierSize, 0);
}

TEST(SXPlayAlgorithmParams, ReadsEveryVersionOfItsArchive) {
    const ZKPoolScope pool;
    using Values = std::vector<SampleArchive::Value>;
    // Stored as a block from version 4 on, hence the join in those rows.
    const Values stretch = {0.1f, 0.2f, 0.3f, 0.4f, 1};
    const auto join = [](std::initializer_list<Values> parts) {
        Values all;
        for (const Values& part : parts)
            all.insert(all.end(), part.begin(), part.end());
        return all;
    };
    // Fields that a version does not store get fixed values. In the rows below the period multiple
    // is 1 up to version 1, the processing flag 2 up to version 2, the Fourier size 2048 up to
    // version 4 and the formant resolution 0.5 up to version 6.
    struct {
        int32_t version;
        Values values;
        // Version 0 stores a whole number, of which 1 turns into 0 and 7 into 1. Later versions
        // store the value itself, here 0.7.
        float formantCorrection;
        // In version 0 the plain variation comes out as 5, the second stored value; from version 1
        // on a separate 6 is stored for it.
        int32_t plainVariation, periodMultiple, processingFlag, fourierSize;
        float formantResolution;
    } const archives[] = {
        {0, {2, 5, 1, 3, 4, 9.0f}, 0, 5, 1, 2, 2048, 0.5f},
        {0, {2, 5, 7, 3, 4, 9.0f}, 1, 5, 1, 2, 2048, 0.5f},
        {1, {2, 5, 0.7f, 3, 4, 9.0f, 6}, 0.7f, 6, 1, 2, 2048, 0.5f},
        {2, {2, 5, 0.7f, 3, 4, 9.0f, 6, 8}, 0.7f, 6, 8, 2, 2048, 0.5f},
        {4, join({{2, 5, 0.7f, 3, 4, 9.0f, 6, 8}, stretch}), 0.7f, 6, 8, 1, 2048, 0.5f},
        {5, join({{2, 5, 0.7f, 3, 4, 9.0f, 6, 8}, stretch, {4096, 0.6f}}), 0.7f, 6, 8, 1, 4096, 0.5f},
        {6, join({{2, 5, 0.7f, 3, 4, 6, 8}, stretch, {4096, 0.6f}}), 0.7f, 6, 8, 1, 4096, 0.5f},
        {7, join({{2, 5, 0.7f, 3, 4, 6, 8}, stretch, {4096, 0.6f, 0.9f}}), 0.7f, 6, 8, 1, 4096, 0.9f},
    };
    for (const auto& expected : archives) {
        SCOPED_TRACE(expected.version);
        const ZKRef<SampleArchive> archive = SampleArchive::create(expected.version, expected.values);
        const ZKRef<SXPlayAlgorithmParams> params = ZKNew<SXPlayAlgorithmParams>();
        params->initWithCoder(archive);
        // Catches a reader that stops early, which the field checks below might not notice.
        EXPECT_TRUE(archive->isReadToItsEnd());
        EXPECT_EQ(params->_algorithmVariation, 3);
        EXPECT_EQ(params->_setByUser, 4);
        EXPECT_EQ(params->_formantCorrection, expected.formantCorrection);
        EXPECT_EQ(params->_plainVariation, expected.plainVariation);
        EXPECT_EQ(params->_periodMultiple, expected.periodMultiple);
        EXPECT_EQ(params->_processingFlag, expected.processingFlag);
        EXPECT_EQ(params->_fourierSize, expected.fourierSize);
        EXPECT_EQ(params->_formantResolution, expected.formantResolution);

        const ZKRef<SampleArchive> rewritten = SampleArchive::create();
        params->encodeWithCoder(rewritten);
        // Writing uses version 7 whichever version was read. Values can therefore be compared one
        // by one just for that row; the four-iterator form of std::equal also compares the
        // lengths.
        EXPECT_EQ(rewritten->version, 7);
        if (expected.version == 7) {
            EXPECT_TRUE(std::equal(expected.values.begin(), expected.values.end(), rewritten->getValues().begin(),
                                   rewritten->getValues().end()));
        }
    }
}

} // namespace
