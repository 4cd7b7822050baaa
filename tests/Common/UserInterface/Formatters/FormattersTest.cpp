/*
 * Checks how times, signatures, intervals and note names are written and read back. Most
 * formatters are asked in both directions, because a field shows the text of a value and later
 * turns the edited text into a value again. Those for clocks and bars depend on a time track,
 * which sets their zero or their bars and may change after it was handed over. Bad or extreme
 * input is expected to end in a usable value or a placeholder.
 */
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Formatters/SXBeatPosFormatter.h"
#include "Common/UserInterface/Formatters/SXCentFormatter.h"
#include "Common/UserInterface/Formatters/SXNoteNameFormatter.h"
#include "Common/UserInterface/Formatters/SXSecondsFormatter.h"
#include "Common/UserInterface/Formatters/SXSignatureDenomFormatter.h"
#include "Common/UserInterface/Formatters/SXSignatureNumFormatter.h"
#include "Common/UserInterface/Formatters/SXSmpteFormatter.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

namespace {

ZKString* makeText(const char* text) { return ZKString::createWithCString(text); }

// A value and the text that stands for it. The test of cents uses it as well, and there the number
// is a factor and not a time.
struct Clock {
    double seconds;
    const char* text;
};

// The way back needs a tolerance because the text is rounded: 59.9996 is written as a full minute
// and read as 60, which is 0.0004 off.
void expectBothWays(ZKFormatter* formatter, std::initializer_list<Clock> clocks, double tolerance = 0.001) {
    for (const auto& [seconds, text] : clocks) {
        EXPECT_EQ(textOf(formatter->getStringForFloatValue(static_cast<float>(seconds))), text);
        EXPECT_NEAR(formatter->getFloatValueForString(makeText(text)), seconds, tolerance) << text;
    }
}

} // namespace

TEST(SXBeatPosFormatter, CountsBarsAndBeats) {
    const ZKPoolScope pool;
    const ZKRef<SXBeatPosFormatter> formatter = ZKNew<SXBeatPosFormatter>();
    // Without a time track there are no bars to count, so any time shows the start and any text is
    // read as 0.
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(7)), "0001.01.01.000");
    EXPECT_EQ(formatter->getFloatValueForString("3"_zk), 0);
    const ZKRef<SXTimeTrack> timeTrack = ZKNew<SXTimeTrack>();
    formatter->setTimeTrack(timeTrack);
    // A new track has four beats of half a second to the bar. So 2 seconds are the start of bar 2,
    // and 0.625 is one beat and a sixteenth, 0.5 + 0.125.
    expectBothWays(formatter, {{0, "0001.01.01.000"}, {2, "0002.01.01.000"}, {0.625, "0001.02.02.000"}});
    // Bar 3 starts at 4 seconds and its second beat is half a second later. The empty part in the
    // next text is skipped and does not count as a place.
    EXPECT_EQ(formatter->getFloatValueForString("3.2"_zk), 4.5F);
    EXPECT_EQ(formatter->getFloatValueForString("3..2"_zk), 4.5F);
    // At 60 a beat lasts a second, so 2 seconds are now the third beat of bar 1. The formatter
    // must notice this without being given the track again.
    timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), 60, true);
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(2)), "0001.03.01.000") << "the map has changed";
}

TEST(SXSmpteFormatter, CountsFrames) {
    const ZKPoolScope pool;
    const ZKRef<SXSmpteFormatter> formatter = ZKNew<SXSmpteFormatter>();
    formatter->setSmpteFormat(ZKSmpte25);
    // The rest of 0.52 seconds makes 0.52 * 25 = 13 frames. A time before zero has its sign in
    // front of the whole text.
    expectBothWays(formatter, {{3661.52, "01:01:01:13"}, {-1, "-00:00:01:00"}});
    // Two parts are minutes and seconds, 12 * 60 + 10. A third one counts frames, so the next text
    // is 70 seconds and 5 / 25.
    EXPECT_EQ(formatter->getFloatValueForString("12:10"_zk), 730);
    EXPECT_NEAR(formatter->getFloatValueForString("1:10:5"_zk), 70.2, 1e-4);
    formatter->setSmpteFormat(ZKSmpte2997Drop);
    // A minute has about 1798.2 frames, and 59 * 30 + 28 = 1798. At 60.1 seconds it is frame 1801;
    // the numbers 0 and 1 are left out at the start of this minute, which makes it 3 instead of 1.
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(60)), "00:00:59:28");
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(60.1F)), "00:01:00:03");
}

TEST(SXSecondsFormatter, CountsMilliseconds) {
    const ZKPoolScope pool;
    const ZKRef<SXSecondsFormatter> formatter = ZKNew<SXSecondsFormatter>();
    // The milliseconds are rounded before the time is split up: 59.9996 has to carry into the
    // minute and must not show 1000 milliseconds.
    expectBothWays(formatter, {{3725.5, "01:02:05.500"}, {59.9996, "00:01:00.000"}, {-90, "-00:01:30.000"}});
    // The sign holds for the minutes and the seconds alike: -(60 + 30). A decimal comma is read
    // like a point.
    EXPECT_EQ(formatter->getFloatValueForString("-1:30"_zk), -90);
    EXPECT_EQ(formatter->getFloatValueForString("2:03:04.5"_zk), 7384.5F);
    EXPECT_EQ(formatter->getFloatValueForString("0:01,5"_zk), 1.5F);
    const ZKRef<SXTimeTrack> timeTrack = ZKNew<SXTimeTrack>();
    // The clock counts from the start of the track, so 10 shows zero and 8.5 lies 1.5 before it.
    timeTrack->setStartTime(10);
    formatter->setTimeTrack(timeTrack);
    expectBothWays(formatter, {{10, "00:00:00.000"}, {8.5, "-00:00:01.500"}});
}

TEST(ClockFormatters, HaveNoNegativeZero) {
    const ZKPoolScope pool;
    const ZKRef<SXTimeTrack> timeTrack = ZKNew<SXTimeTrack>();
    timeTrack->setStartTime(2.1); // as a float it is a little less
    const ZKRef<SXSmpteFormatter> smpteFormatter = ZKNew<SXSmpteFormatter>();
    smpteFormatter->setTimeTrack(timeTrack);
    // The difference is a tiny negative number that rounds to zero. The sign must be chosen after
    // rounding, or the text would be a zero with a minus.
    EXPECT_EQ(textOf(smpteFormatter->getStringForFloatValue(2.1F)), "00:00:00:00");
    const ZKRef<SXSecondsFormatter> secondsFormatter = ZKNew<SXSecondsFormatter>();
    secondsFormatter->setTimeTrack(timeTrack);
    EXPECT_EQ(textOf(secondsFormatter->getStringForFloatValue(2.1F)), "00:00:00.000");
}

TEST(SignatureFormatters, KeepToBeatsThatCanBeWritten) {
    const ZKPoolScope pool;
    const ZKRef<ZKFormatter> numerator = ZKNew<SXSignatureNumFormatter>();
    const ZKRef<ZKFormatter> denominator = ZKNew<SXSignatureDenomFormatter>();
    // The beats are kept between 1 and 99. The note value becomes the next power of two that is
    // not greater, between 1 and 64: 6 gives 4, 3 gives 2 and 120 gives 64. Text without a number
    // gives 4 for both.
    for (const auto& [text, beats, noteValue] :
         {std::tuple{"0", 1, 1}, {"6", 6, 4}, {"3", 3, 2}, {"120", 99, 64}, {"", 4, 4}, {"x", 4, 4}}) {
        EXPECT_EQ(numerator->getIntValueForString(makeText(text)), beats) << text;
        EXPECT_EQ(denominator->getIntValueForString(makeText(text)), noteValue) << text;
    }
    EXPECT_EQ(textOf(numerator->getStringForIntValue(100)), "99");
    EXPECT_EQ(textOf(denominator->getStringForIntValue(100)), "64");
    EXPECT_EQ(textOf(denominator->getStringForIntValue(-3)), "1");
    // A step doubles or halves the note value. It stops at 1 and at 64, and a huge number of steps
    // must not overflow on the way.
    for (const auto& [text, steps, stepped] :
         {std::tuple{"8", 1, "16"}, {"8", -1, "4"}, {"64", 1, "64"}, {"1", -1, "1"}, {"2", 1000000, "64"}})
        EXPECT_EQ(textOf(denominator->getSteppedString(makeText(text), steps)), stepped) << text;

    EXPECT_EQ(textOf(numerator->getSteppedString("4"_zk, 1)), "5");
    // While a mouse event is the current one, a single step is too small to change the number and
    // ten steps count as one, so that dragging is not too fast.
    ZKEvent::setCurrentEvent(ZKEvent::createMouseEvent(ZKEvent::MouseMoved, {}, 1, ZKEvent::LeftButton, 0));
    EXPECT_EQ(textOf(numerator->getSteppedString("4"_zk, 1)), "4");
    EXPECT_EQ(textOf(numerator->getSteppedString("4"_zk, 10)), "5");
    // The current event is shared by the process; left in place it would slow down the steps in
    // later tests.
    ZKEvent::setCurrentEvent(nullptr);
}

TEST(SXCentFormatter, ShowsFactorsAsIntervals) {
    const ZKPoolScope pool;
    const ZKRef<SXCentFormatter> formatter = ZKNew<SXCentFormatter>();
    // The interval is 1200 times the base 2 logarithm: a factor of 2 is an octave, and 1.5 gives
    // 701.955, shown as 702.0. Zero and negative factors have no logarithm and show dashes, which
    // are read as 0.
    expectBothWays(formatter,
                   {{1, "0.0 cent"}, {2, "1200.0 cent"}, {0.5, "-1200.0 cent"}, {1.5, "702.0 cent"}, {0, "---"}});
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(-1)), "---");
    EXPECT_EQ(textOf(formatter->getSteppedString("0.0 cent"_zk, 1)), "10.0 cent");
    // One step is 10 cents: 5 - 3 * 10 = -25. Dashes have no number to step from and stay.
    EXPECT_EQ(textOf(formatter->getSteppedString("5.0 cent"_zk, -3)), "-25.0 cent");
    EXPECT_EQ(textOf(formatter->getSteppedString("---"_zk, 1)), "---");
    formatter->setMaxValue(6000);
    // The limit is in cents, the result a factor: 6000 cents are five octaves, 2 to the power of
    // 5.
    EXPECT_NEAR(formatter->getFloatValueForString("7000"_zk), 32, 1e-3);
    EXPECT_EQ(textOf(formatter->getSteppedString("6000.0 cent"_zk, 1)), "6000.0 cent");
}

TEST(SXNoteNameFormatter, LeavesANoteInItsOctave) {
    const ZKPoolScope pool;
    const ZKRef<SXNoteNameFormatter> formatter = ZKNew<SXNoteNameFormatter>();
    // A name without a number takes the octave of the last note: 74 lies in the one that starts at
    // 72, so F# is 72 + 6. From 126 an a would be 120 + 9, above the highest note 127, so the last
    // note stays. A signed number is added to the last note.
    for (const auto& [lastNote, text, note] :
         {std::tuple{74, "D 3", 62}, {74, "F#", 78}, {60, "b", 71}, {3, "a", 9}, {126, "a", 126}, {60, "+5", 65}}) {
        formatter->setLastNote(lastNote);
        EXPECT_EQ(formatter->getIntValueForString(makeText(text)), note) << text;
    }
}

TEST(SXNoteNameFormatter, ShowsNoNamesWhereTheScaleHasNone) {
    const ZKPoolScope pool;
    const ZKRef<SXNoteNameFormatter> formatter = ZKNew<SXNoteNameFormatter>();
    const ZKRef<ZTToneScale> toneScale = ZKNew<ZTToneScale>();
    formatter->setToneScale(toneScale);
    // With 12 steps the notes have names, with 7 they have none and the text is empty. What the
    // formatter shows must also pass its own check, even when it is empty.
    for (const auto& [steps, name] : {std::pair{12, "C 3"}, {7, ""}}) {
        toneScale->setNotesPerOctave(steps);
        ZKString* shown = formatter->getStringForIntValue(60);
        EXPECT_EQ(textOf(shown), name);
        EXPECT_TRUE(formatter->isValidString(shown));
        EXPECT_FALSE(formatter->isValidString("up"_zk));
    }
}

TEST(SXNoteNameFormatter, MarksWhatIsNoIntervalForSeveralNotes) {
    const ZKPoolScope pool;
    const ZKRef<SXNoteNameFormatter> formatter = ZKNew<SXNoteNameFormatter>();
    // For several notes only a distance makes sense: a number with or without a sign, or the
    // dashes. The name of a note is refused although it is fine for a single one.
    formatter->setRelative(true);
    for (const auto& [text, isValid] : {std::pair{"---", true},
                                        {"+5", true},
                                        {"-12", true},
                                        {"0", true},
                                        {" 7", true},
                                        {"C 3", false},
                                        {"up", false},
                                        {"", false}})
        EXPECT_EQ(formatter->isValidString(makeText(text)), isValid) << text;
}
