/*
 * Compares the texts that the formatters make of a parameter's value with what a musician should
 * read, and in part reads the texts back. The scaled formatter is set up step by step on one
 * object, so each expectation there rests on the settings made above it.
 */
#include "Orvo/UserInterface/Formatters/OVCentFormatter.h"
#include "Orvo/UserInterface/Formatters/OVDecibelFormatter.h"
#include "Orvo/UserInterface/Formatters/OVScaledFormatter.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

namespace {

TEST(OVDecibelFormatter, ShowsThePositionOfAFader) {
    const ZKPoolScope pool;
    const ZKRef<OVDecibelFormatter> formatter = ZKNew<OVDecibelFormatter>();
    formatter->setPositivePrefix("+"_zk);
    // Positions of the fader, not gains, so 0.5 is 15 dB down. A gain of 1.995 is 20 *
    // log10(1.995), or nearly 6 dB. Zero has no level in decibels and gets a word of its own, and
    // 0 dB goes without the plus.
    for (const auto& [position, text] : {
             std::pair{1.0f, "0.00 db"},
             {ZKAudioGainToFaderPosition(1.995f), "+6.00 db"},
             {0.5f, "-15.00 db"},
             {1e-9f, "-100.00 db"},
             {0.0f, "OFF"},
         }) {
        EXPECT_EQ(textOf(formatter->getStringForFloatValue(position)), text);
        // Reading back has to lead to the same position, even from OFF.
        EXPECT_NEAR(formatter->getFloatValueForString(ZKString::createWithCString(text)), position, 1e-4f) << text;
    }
}

TEST(OVCentFormatter, ShowsOctavesInCents) {
    const ZKPoolScope pool;
    const ZKRef<OVCentFormatter> formatter = ZKNew<OVCentFormatter>();
    // An octave has 1200 cents. 0.0004 octaves are 0.48 cents, which are rounded to 0 and then
    // shown without a sign.
    for (const auto& [octaves, text] :
         {std::pair{0.25f, "+300 cent"}, {-1.0f, "-1200 cent"}, {0.0f, "0 cent"}, {0.0004f, "0 cent"}})
        EXPECT_EQ(textOf(formatter->getStringForFloatValue(octaves)), text);
    EXPECT_EQ(formatter->getFloatValueForString("+600 cent"_zk), 0.5f);
}

TEST(OVScaledFormatter, ShowsAParameterAsWhatItMoves) {
    const ZKPoolScope pool;
    const ZKRef<ZKPerCentFormatter> perCent = ZKNew<ZKPerCentFormatter>();
    perCent->setMinValue(-1);
    const ZKRef<OVScaledFormatter> formatter = ZKNew<OVScaledFormatter>();
    formatter->setPrecision(1);
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0.5f)), "0.5");
    // The arguments are an offset and a factor, not two ends of a range: -1 + 0.25 * 2 = -0.5.
    formatter->setOutput(-1, 2);
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0.25f)), "-0.5");
    formatter->setTargetFormatter(perCent);
    for (const auto& [value, text] : {std::pair{0.0f, "-100 %"}, {0.5f, "0 %"}, {1.0f, "100 %"}})
        EXPECT_EQ(textOf(formatter->getStringForFloatValue(value)), text);
    // The cent formatter gets the scaled value: -1 + 0.75 * 2 is half an octave.
    formatter->setTargetFormatter(ZKNew<OVCentFormatter>());
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0.75f)), "+600 cent");
    // The input is an offset and a factor too, undone before the output is applied: (4 - 1) / 4 =
    // 0.75, hence the same text as before.
    formatter->setInput(1, 4);
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(4)), "+600 cent");
    // A text can't be turned back into a value here. The exception is thrown as a pointer.
    EXPECT_THROW(formatter->getFloatValueForString("0 %"_zk), ZKException*);
}

} // namespace
