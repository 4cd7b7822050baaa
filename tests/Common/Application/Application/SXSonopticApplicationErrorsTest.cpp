#include "SampleStudio.h"
#include "tests/Platform/Child.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class SXSonopticApplicationErrorsTest : public Test, protected SampleStudio {};

TEST_F(SXSonopticApplicationErrorsTest, LetTheUserGoOn) {
    application->startPlaying();
    answer("Ignore");
    application->handleRunLoopException(ZKException::createWithNameAndReason("MixerException"_zk, nullptr));
    EXPECT_THAT(takeQuestions(), ElementsAre("Runloop exception MixerException, reason: "));
    EXPECT_FALSE(timeManager->isPlaying());
}

} // namespace
