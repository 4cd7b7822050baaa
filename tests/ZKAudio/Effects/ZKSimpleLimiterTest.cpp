/*
 * Checks the bending curve by itself, then the limiter that applies a gain before that curve, and
 * last the limiter's parameters as keyed values that survive an archive.
 */
#include "ZKAudio/Effects/ZKSimpleLimiter.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

#include <limits>

using namespace testing;

namespace {

// The results fit knee + d / (1 + d / (1 - knee)), where d is the part above the knee. For 1 and a
// knee of 0.95, d is 0.05, which gives 0.95 + 0.05 / 2 = 0.975. Infinity must end at exactly 1,
// and negative samples mirror positive ones.
TEST(ZKSimpleLimiter, BendsWhatLiesAboveTheKnee) {
    const std::pair<float, float> cases[] = {
        {0.5f, 0.5f}, {0.95f, 0.95f}, {1, 0.975f}, {2, 0.99772727f}, {std::numeric_limits<float>::infinity(), 1}};
    for (const auto& [sample, expected] : cases) {
        EXPECT_FLOAT_EQ(ZKAudioSoftLimit(sample, 0.95f), expected);
        EXPECT_FLOAT_EQ(ZKAudioSoftLimit(-sample, 0.95f), -expected);
    }
}

TEST(ZKSimpleLimiter, AmplifiesBeforeItLimits) {
    ZKPoolScope pool;
    const ZKRef<ZKSimpleLimiter> limiter = ZKNew<ZKSimpleLimiter>();
    limiter->setInputChannelFormat(ZKAudioStereo);
    limiter->setOutputChannelFormat(ZKAudioStereo);
    limiter->setParameterValue(10, ZKSimpleLimiter::Gain);
    // An index of 5 must disturb neither the gain nor the knee.
    limiter->setParameterValue(3, 5);
    float left[] = {0.2f, 0.01f, 9};
    float right[] = {-0.2f, 0, 9};
    float* buffers[] = {left, right};
    // Two of three frames are processed, so the 9 at the end must stay. With a gain of 10, 0.2
    // becomes 2 and is bent, while 0.01 becomes 0.1 and stays below the knee.
    limiter->process(buffers, buffers, 2);
    EXPECT_THAT(left, ElementsAre(FloatEq(0.99772727f), FloatEq(0.1f), 9));
    EXPECT_THAT(right, ElementsAre(FloatEq(-0.99772727f), 0, 9));
    EXPECT_EQ(limiter->getParameterValue(ZKSimpleLimiter::Knee), 0.95f);
}

TEST(ZKSimpleLimiter, KnowsItsParametersByKeysAsItsDocumentsDo) {
    ZKPoolScope pool;
    const ZKRef<ZKSimpleLimiter> limiter = ZKNew<ZKSimpleLimiter>();
    limiter->setParameterValue(4, ZKSimpleLimiter::Gain);
    limiter->setParameterValue(0.5f, ZKSimpleLimiter::Knee);
    EXPECT_TRUE(limiter->getValueForKey("gain"_zk)->isEqual(ZKNumber::createWithFloat(4)));
    const ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    auto* copy = ZKCast<ZKSimpleLimiter>(unarchiver->getRootObjectForData(archiver->getDataForRootObject(limiter)));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getParameterValue(ZKSimpleLimiter::Gain), 4);
    EXPECT_EQ(copy->getParameterValue(ZKSimpleLimiter::Knee), 0.5f);

    // Somebody may have written anything there.
    copy->setValueForKey(ZKNumber::createWithFloat(1), "knee"_zk);
    // The knee stops at 0.99, since at 1 there would be no room left to bend into.
    EXPECT_EQ(copy->getParameterValue(ZKSimpleLimiter::Knee), 0.99f);
}

} // namespace
