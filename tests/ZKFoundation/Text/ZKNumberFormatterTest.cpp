/*
 * Checks how number formatters turn values into text, read typed text back, step it and judge it
 * while it is being typed. Most tests build a ZKNumberFormatter with createFormatter and compare
 * rows of inputs with expected texts; the later ones cover formatters for frequencies, bytes, per
 * cent, decibels and geometry. Normalizing and stepping go both ways, from text to value and back
 * to text, so limits, units and chosen texts take part in each direction. Separators come from the
 * current locale, which is state shared by the process.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Serves both as an open limit and as a value: the formatter writes it as infinite, just like
// INFINITY.
constexpr float greatest = std::numeric_limits<float>::max();

ZKRef<ZKNumberFormatter> createFormatter(int32_t precision, float minimum = -greatest, float maximum = greatest) {
    ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setPrecision(precision);
    formatter->setMinValue(minimum);
    formatter->setMaxValue(maximum);
    return formatter;
}

// Makes a locale with these settings the current one for the rest of a block.
class CurrentLocale {
public:
    explicit CurrentLocale(ZKDictionary* settings) {
        ZKLocale::setCurrentLocale(ZKNew<ZKLocale>()->initWithNameAndDictionary("Test"_zk, settings));
    }
    ~CurrentLocale() { ZKLocale::setCurrentLocale(_before); }

private:
    // Members are initialized before the constructor's body runs, so this holds the former locale
    // and not the one set there.
    ZKLocale* _before = ZKLocale::getCurrentLocale();
};

TEST(ZKNumberFormatter, WritesDecimals) {
    ZKPoolScope pool;
    // A value that rounds to zero loses its minus sign, so -0.004 becomes 0.00. A precision of 9
    // gives no more than the six decimals of precision 6.
    for (auto [precision, value, expected] : {
             std::tuple{2, 3.14159f, "3.14"},
             {2, -3.14159f, "-3.14"},
             {2, -0.004f, "0.00"},
             {0, 440.4f, "440"},
             {6, 0.5f, "0.500000"},
             {9, 0.5f, "0.500000"},
             {1, greatest, "infinite"},
             {1, INFINITY, "infinite"},
             {1, -greatest, "minus infinite"},
         })
        EXPECT_EQ(textOf(createFormatter(precision)->getStringForFloatValue(value)), expected);
    // The value is brought within the limits before it is written, so 1e9 appears as 100.00.
    EXPECT_EQ(textOf(createFormatter(2, 0, 100)->getStringForFloatValue(1e9f)), "100.00");
    EXPECT_THROW(createFormatter(-1), ZKException*);
}

TEST(ZKNumberFormatter, LeavesOutZerosAndDecimals) {
    ZKPoolScope pool;
    ZKRef<ZKNumberFormatter> formatter = createFormatter(3);
    formatter->setShouldRemoveTrailingZeros(true);
    // Zeros go only after the separator, and the separator goes with the last of them: 2.000
    // becomes 2, but 100 stays whole.
    for (auto [value, expected] : {std::pair{2.5f, "2.5"}, {2.0f, "2"}, {0.0f, "0"}, {100.0f, "100"}})
        EXPECT_EQ(textOf(formatter->getStringForFloatValue(value)), expected);

    formatter = createFormatter(4);
    formatter->setPrecisionRelatesToAllDigits(true);
    // Decimals give way as the integer part grows: three for 0.5 and 5, one for 50, none for 500
    // and 5000. Integer digits are not cut, even when they use up the precision.
    for (auto [value, expected] :
         {std::pair{0.5f, "0.500"}, {5.0f, "5.000"}, {50.0f, "50.0"}, {500.0f, "500"}, {5000.0f, "5000"}})
        EXPECT_EQ(textOf(formatter->getStringForFloatValue(value)), expected);
}

TEST(ZKNumberFormatter, AddsPrefixesAndTheUnit) {
    ZKPoolScope pool;
    ZKRef<ZKNumberFormatter> formatter = createFormatter(1, -50.5f, 50.5f);
    formatter->setUnit("m2");
    formatter->setPositivePrefix("+"_zk);
    // The sign is chosen after rounding: -0.01 becomes 0.0 and gets neither prefix.
    for (auto [value, expected] : {std::pair{1.0f, "+1.0 m2"}, {-1.0f, "-1.0 m2"}, {-0.01f, "0.0 m2"}})
        EXPECT_EQ(textOf(formatter->getStringForFloatValue(value)), expected);
    // -70 is first raised to the limit -50.5 and then loses its fraction, giving -50. Zero takes
    // no plus sign.
    for (auto [value, expected] : {std::pair{1, "+1 m2"}, {0, "0 m2"}, {-70, "-50 m2"}})
        EXPECT_EQ(textOf(formatter->getStringForIntValue(value)), expected);
    formatter->setUnit("");
    // An empty unit removes the blank in front of it as well.
    EXPECT_EQ(textOf(formatter->getStringForIntValue(1)), "+1");
    formatter->setUnit(nullptr);
    formatter->setNegativePrefix(nullptr);
    // The minus sign is itself the negative prefix, so with a null prefix -1 is written without
    // any sign.
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(-1)), "1.0");
}

TEST(ZKNumberFormatter, ReadsNumbersHoweverTheyAreWritten) {
    ZKPoolScope pool;
    ZKRef<ZKNumberFormatter> formatter = createFormatter(2, -greatest, 1e6f);
    // Where both separators occur, the later one starts the decimals: 1.234,5 and 1,234.5 are the
    // same number. An exponent without digits is ignored, values beyond the limits become the
    // nearest limit, and text without a number reads as 0.
    for (auto [text, expected] : {
             std::pair{"1.5", 1.5f},
             {" +1.234,5 Hz", 1234.5f},
             {"1,234.5", 1234.5f},
             {"-2,5 Min.", -2.5f},
             {"1e3", 1000.0f},
             {"5e", 5.0f},
             {"1e99", 1e6f},
             {"inf", 1e6f},
             {"minus infinite", -greatest},
             {"-inf", -greatest},
             {"none", 0.0f},
             {"", 0.0f},
         })
        EXPECT_EQ(formatter->getFloatValueForString(stringOf(text)), expected) << text;
    // The fraction is cut off toward zero; rounding would give -3.
    EXPECT_EQ(formatter->getIntValueForString("-2.9"_zk), -2);
    // Normalizing reads the text and writes the value again: 1,5 becomes 1.5 and then 1.50 at
    // precision 2.
    EXPECT_EQ(textOf(formatter->getNormalizedString("1,5"_zk)), "1.50");
    EXPECT_THROW(formatter->getFloatValueForString(nullptr), ZKException*);
}

TEST(ZKNumberFormatter, FollowsTheLocale) {
    ZKPoolScope pool;
    CurrentLocale german(
        ZKDictionary::createWithObjectsAndKeys(","_zk, "DecimalSeparator"_zk, ","_zk, "PossibleDecimalSeparator"_zk));
    ZKRef<ZKNumberFormatter> formatter = createFormatter(1);
    formatter->setUnit("Min.");
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(1.5f)), "1,5 Min.");
    // The dot of the unit comes after the comma but must not be taken for the decimal separator.
    EXPECT_EQ(formatter->getFloatValueForString("1,5 Min."_zk), 1.5f);
}

TEST(ZKNumberFormatter, KnowsTextsOfChosenValues) {
    ZKPoolScope pool;
    ZKRef<ZKNumberFormatter> formatter = createFormatter(1);
    formatter->setDefaultStringValue("OFF"_zk, ZKNumber::createWithInt(0));
    formatter->setDefaultStringValue("half"_zk, ZKNumber::createWithFloat(0.5f));
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0)), "OFF");
    // One entry made with an int serves float and int values alike, since the match goes by value.
    EXPECT_EQ(textOf(formatter->getStringForIntValue(0)), "OFF");
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0.4f)), "0.4");
    EXPECT_EQ(formatter->getFloatValueForString("half"_zk), 0.5f);
    // The registered number comes back with its own type, int, rather than as a newly read float.
    EXPECT_EQ(ZKCast<ZKNumber>(formatter->getObjectValueForString("OFF"_zk))->getType(), 'i');
    // A null text removes the entry for that value alone; the one for 0.5 stays until all are
    // removed.
    formatter->setDefaultStringValue(nullptr, ZKNumber::createWithInt(0));
    EXPECT_EQ(textOf(formatter->getStringForIntValue(0)), "0");
    formatter->removeAllDefaultStringValues();
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0.5f)), "0.5");
}

TEST(ZKNumberFormatter, TakesAndGivesObjects) {
    ZKPoolScope pool;
    ZKRef<ZKNumberFormatter> formatter = createFormatter(1);
    // The type of the number decides the form: an int 3 has no decimals, a double 3 has those of
    // the precision.
    EXPECT_EQ(textOf(formatter->getStringForObjectValue(ZKNumber::createWithInt(3))), "3");
    EXPECT_EQ(textOf(formatter->getStringForObjectValue(ZKNumber::createWithDouble(3))), "3.0");
    EXPECT_EQ(textOf(formatter->getStringForObjectValue("as it is"_zk)), "as it is");
    EXPECT_EQ(textOf(formatter->getStringForObjectValue(nullptr)), "");
    // An object of an unsuitable class gives null, whereas a null object gives an empty text.
    EXPECT_EQ(formatter->getStringForObjectValue(ZKNew<ZKList>()), nullptr);
    EXPECT_EQ(formatter->getObjectValueForString(""_zk), nullptr);
    EXPECT_EQ(ZKCast<ZKNumber>(formatter->getObjectValueForString("7"_zk))->getFloatValue(), 7);
}

TEST(ZKNumberFormatter, StepsByWhatIsShown) {
    ZKPoolScope pool;
    // The step depends on the range as well as the precision. With a maximum of 1000, one step
    // changes 1.00 to 1.01; with 150 or 50 a single step is lost in rounding and several are
    // needed to show. The last row runs far past the limit and stops at it.
    for (auto [maximum, steps, expected] : {
             std::tuple{1000.0f, 1, "1.01"},
             {150.0f, 1, "1.00"},
             {150.0f, -2, "0.99"},
             {50.0f, 1, "1.00"},
             {50.0f, 3, "1.01"},
             {1000.0f, 1000000, "1000.00"},
         })
        EXPECT_EQ(textOf(createFormatter(2, 0, maximum)->getSteppedString("1.00"_zk, steps)), expected);
}

TEST(ZKNumberFormatter, JudgesWhatIsTyped) {
    ZKPoolScope pool;
    ZKRef<ZKNumberFormatter> formatter = createFormatter(1);
    formatter->setUnit("Hz");
    formatter->setDefaultStringValue("Automatic"_zk, ZKNumber::createWithInt(-1));
    // Unfinished input such as a lone minus has to pass, or nobody could type a negative number.
    // Case does not matter for the unit or the chosen texts, and U+2212 counts as a minus.
    for (const char* text : {"", "-", "---", " 1,5 Hz", "+12%", "7 HZ", "- 6", "\u22126", "automatic", "infinite",
                             "-inf", "Minus Infinite"})
        EXPECT_TRUE(formatter->isValidString(stringOf(text))) << text;
    // A known word must be complete and stand alone: Automat is too short, and information merely
    // begins like inf.
    for (const char* text : {"1 kHz", "a", "1 2", "Automat", "information", "7 7 Hz"})
        EXPECT_FALSE(formatter->isValidString(stringOf(text))) << text;
    for (const char* text : {"abc", "1:20", "12O", "1 234,5"})
        EXPECT_EQ(formatter->getNormalizedString(stringOf(text)), nullptr) << text;
    // An empty text is valid while typing, yet has no value to normalize, so the result is null.
    EXPECT_EQ(formatter->getNormalizedString(""_zk), nullptr);
    EXPECT_EQ(textOf(formatter->getNormalizedString("automatic"_zk)), "Automatic");
}

TEST(ZKDecibelFormatter, ReadsGainsAsTheyAreMeant) {
    ZKPoolScope pool;
    const ZKRef<ZKDecibelFormatter> formatter = ZKNew<ZKDecibelFormatter>();
    formatter->setMinValue(0);
    formatter->setMaxValue(2);
    // The limits are gains, while the texts are decibels. Typing -6 gives a gain of about 0.501,
    // which is written as -6.00 db again; 0 means a gain of 1, and -inf a gain of 0, shown as OFF.
    for (const auto& [text, expected] : {std::pair("off", "OFF"),
                                         {"OFF", "OFF"},
                                         {"-inf", "OFF"},
                                         {"- 6 dB", "-6.00 db"},
                                         {"\u22126", "-6.00 db"},
                                         {"-6,0 DB", "-6.00 db"},
                                         {"0", "0.00 db"}}) {
        EXPECT_TRUE(formatter->isValidString(stringOf(text))) << text;
        EXPECT_EQ(textOf(formatter->getNormalizedString(stringOf(text))), expected) << text;
    }
    EXPECT_FALSE(formatter->isValidString("loud"_zk));
    EXPECT_EQ(formatter->getNormalizedString("loud"_zk), nullptr);
}

TEST(ZKNumberFormatter, ComesBackFromArchives) {
    ZKPoolScope pool;
    ZKRef<ZKNumberFormatter> formatter = createFormatter(3, -5, 5);
    formatter->setUnit("Hz");
    formatter->setPositivePrefix("+"_zk);
    formatter->setShouldRemoveTrailingZeros(true);
    formatter->setDefaultStringValue("OFF"_zk, ZKNumber::createWithInt(0));
    ZKRef<ZKCoder> coders[] = {ZKNew<ZKArchiver>(), ZKNew<ZKKeyValueArchiver>()};
    for (const ZKRef<ZKCoder>& coder : coders) {
        ZKObject* copy = coder->getRootObjectForData(coder->getDataForRootObject(formatter));
        // Three values exercise the restored settings together: -9 needs the lower limit, 0 the
        // chosen text, and 1.25 the prefix, the precision, the removal of zeros and the unit.
        for (float value : {-9.0f, 0.0f, 1.25f})
            EXPECT_EQ(textOf(ZKCast<ZKNumberFormatter>(copy)->getStringForFloatValue(value)),
                      textOf(formatter->getStringForFloatValue(value)));
    }
}

// -- Units

TEST(UnitFormatters, ShowFrequenciesAndBytes) {
    ZKPoolScope pool;
    ZKRef<ZKFrequencyFormatter> frequencies = ZKNew<ZKFrequencyFormatter>();
    // Larger values are divided by powers of 1000 and rounded to whole numbers: 12600 is 12.6 and
    // becomes 13 kHz.
    for (auto [value, expected] : {std::pair{9.5f, "9.50 Hz"},
                                   {-20.0f, "-20.00 Hz"},
                                   {440.0f, "440 Hz"},
                                   {12600.0f, "13 kHz"},
                                   {2e7f, "20 MHz"}})
        EXPECT_EQ(textOf(frequencies->getStringForFloatValue(value)), expected);

    ZKRef<ZKByteFormatter> bytes = ZKNew<ZKByteFormatter>();
    // Units are powers of 1024, but the change to KByte comes at 2000, not at 1024: 2000 / 1024
    // gives 1.95. Three-digit results drop their fraction without rounding, so 200000000, which is
    // about 190.7 MByte, shows 190.
    for (auto [value, expected] : {
             std::pair{-5, "-5 Byte"},
             {1999, "1999 Byte"},
             {2000, "1.95 KByte"},
             {20480, "20.0 KByte"},
             {150000, "146 KByte"},
             {5000000, "4.77 MByte"},
             {50000000, "47.7 MByte"},
             {200000000, "190 MByte"},
         })
        EXPECT_EQ(textOf(bytes->getStringForIntValue(value)), expected);
    // 5 * 2^30 bytes exceed 32 bits, hence the 64-bit number; MByte is kept although the result
    // has four digits.
    EXPECT_EQ(textOf(bytes->getStringForObjectValue(ZKNumber::createWithInt64(5LL << 30))), "5120 MByte");
    EXPECT_EQ(bytes->getStringForObjectValue("5"_zk), nullptr);
}

TEST(UnitFormatters, ShowFractionsAsPerCent) {
    ZKPoolScope pool;
    ZKRef<ZKPerCentFormatter> formatter = ZKNew<ZKPerCentFormatter>();
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0.25f)), "25 %");
    // Values are fractions limited to 1, so 3 is cut to 1 before it is shown as 100 %. Reading
    // divides by 100 and applies the same limit.
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(3)), "100 %");
    EXPECT_EQ(formatter->getFloatValueForString("50 %"_zk), 0.5f);
    EXPECT_EQ(formatter->getFloatValueForString("150"_zk), 1.0f);
    EXPECT_EQ(textOf(formatter->getSteppedString("25 %"_zk, 1)), "26 %");
    formatter->setDefaultStringValue("all"_zk, ZKNumber::createWithFloat(1));
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(1)), "all");
    // Chosen texts are compared with the fraction, not with the number shown: 0.01 displays 1 but
    // is not the value 1 registered as "all".
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0.01f)), "1 %");
    EXPECT_EQ(formatter->getMaxValue(), 1.0f);
}

TEST(UnitFormatters, ShowGainsInDecibels) {
    ZKPoolScope pool;
    ZKRef<ZKDecibelFormatter> formatter = ZKNew<ZKDecibelFormatter>();
    // The level is 20 * log10(gain), so 0.5 gives -6.02. Zero and negative gains have no logarithm
    // and are shown as OFF.
    for (auto [gain, expected] : {std::pair{1.0f, "0.00 db"}, {0.5f, "-6.02 db"}, {0.0f, "OFF"}, {-1.0f, "OFF"}})
        EXPECT_EQ(textOf(formatter->getStringForFloatValue(gain)), expected);
    EXPECT_EQ(formatter->getFloatValueForString("OFF"_zk), 0);
    EXPECT_NEAR(formatter->getFloatValueForString("-6.02"_zk), 0.5, 1e-4);
    EXPECT_EQ(textOf(formatter->getSteppedString("0.00 db"_zk, -2)), "-2.00 db");
    EXPECT_EQ(textOf(formatter->getSteppedString("-100.00 db"_zk, -45)), "OFF");
    // OFF has no level to count from, so stepping upward leaves it as it is.
    EXPECT_EQ(textOf(formatter->getSteppedString("OFF"_zk, 5)), "OFF");

    formatter->setMinValue(0);
    formatter->setMaxValue(2);
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(100)), "6.02 db");
    // A gain of 1e-9 would be -180 db, but a gain above zero is shown no lower than -100.
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(1e-9f)), "-100.00 db");
    EXPECT_EQ(formatter->getFloatValueForString("inf"_zk), 2);

    formatter->setPrefix("Volume: "_zk);
    formatter->setDecibelStep(0.5f);
    EXPECT_EQ(textOf(formatter->getStringForFloatValue(0)), "Volume: OFF");
    // The prefix also has to be accepted when the text is read back, or stepping would fail.
    EXPECT_EQ(textOf(formatter->getSteppedString("Volume: 0.00 db"_zk, 1)), "Volume: 0.50 db");
}

TEST(ZKGeometryFormatter, ShowsAndChangesChosenComponents) {
    ZKPoolScope pool;
    ZKRef<ZKGeometryFormatter> formatter = ZKNew<ZKGeometryFormatter>();
    EXPECT_EQ(formatter->getObjectValueForString("1, 2"_zk), nullptr);
    formatter->setShowsWidth(true);
    formatter->setShowsHeight(true);

    // Order matters from here on: the formatter remembers the value shown last, and reading takes
    // the components that are not in the text from it.
    auto show = [&](ZKObject* value) { return textOf(formatter->getStringForObjectValue(value)); };
    auto read = [&](const char* text) {
        return textOf(ZKCast<ZKValue>(formatter->getObjectValueForString(stringOf(text)))->getTypedStringValue());
    };
    EXPECT_EQ(show(ZKValue::createWithRect(10, 20, 300.7f, 40)), "300, 40");
    EXPECT_EQ(read("320, 50"), "(ZKRect)10.000000,20.000000,320.000000,50.000000");
    // The height is 40 from the rectangle shown, not 50 from the text read before, so reading does
    // not replace the remembered value.
    EXPECT_EQ(read("320"), "(ZKRect)10.000000,20.000000,320.000000,40.000000");
    EXPECT_EQ(show("5,6"_zk), "5, 6");
    // Two numbers in the text shown before count as a size while only width and height are chosen.
    EXPECT_EQ(read("7, 8"), "(ZKSize)7.000000,8.000000");
    EXPECT_EQ(show("1,2,3,4"_zk), "3, 4");

    formatter->setShowsX(true);
    // Once x is chosen, two numbers count as a point, which has no width or height to show.
    EXPECT_EQ(show("5,6"_zk), "5");
    EXPECT_EQ(read("-7"), "(ZKPoint)-7.000000,6.000000");
    EXPECT_EQ(show(ZKValue::createWithRange(1, 2)), "");
    // The range shown before has none of the components, so there is nothing into which the text
    // could be read.
    EXPECT_EQ(formatter->getObjectValueForString("1"_zk), nullptr);
}

} // namespace
