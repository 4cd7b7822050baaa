/*
 * Checks how property lists in the text form with braces and parentheses are parsed, written and
 * told from XML. Parsing tests turn a string into a data object, parse it and compare a one-line
 * description of the result, in which a letter before a number gives its type. Writing tests
 * compare the bytes with a fixed layout, or read them back and compare the descriptions of
 * original and copy. Each test opens a pool before it makes objects.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Archives/PropertyLists.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gtest/gtest.h>

namespace {

ZKObject* parse(const std::string& text) { return ZKPropertyListParser::parseData(dataOf(text)); }

TEST(ZKTextPropertyList, ReadsTheWholeGrammar) {
    ZKPoolScope pool;
    // Digits give an i while they fit into 32 bits (16777217), an l beyond that (3000000000) and
    // an f if there is a dot. The second dot ends the number, so 1.5.2 gives 1.5. A key without a
    // value, as in { a; }, becomes its own value.
    for (auto [text, expected] : {
             std::pair{"{ a = b; }", "{'a'='b';}"},
             {"{a=b}", "{'a'='b';}"},
             {"// one\n/* two */ { a /* = c */ = // b\n b; }", "{'a'='b';}"},
             {"{ a; \"b c\" = d }", "{'a'='a';'b c'='d';}"},
             {"{}", "{}"},
             {"{ 12 = 12; }", "{'12'=i12;}"},
             {"( 1, 2, )", "(i1,i2,)"},
             {"()", "()"},
             {"( 1.5, 15, 1.5.2, abc, -3, -0.25, 3000000000, 16777217 )",
              "(f1.500000,i15,f1.500000,'abc',i-3,f-0.250000,l3000000000,i16777217,)"},
             {"< 0fbd 7777\n>", "<D713dw==>"},
             {"<>", "<>"},
             {"'it\\'s \"\\\\\"'", "'it's \"\\\"'"},
             {"\"\\U00e9\\U4e\\t\\q\\\n\"", "'éN\tq\n'"},
             {"\"\\UD83C\\UDFB5 Größe\"", "'🎵 Größe'"},
             {"\"Gr\xF6\xDF\"", "'Größ'"},
             {"\"(ZKSize)1,2\"", "(ZKSize)1.000000,2.000000"},
             {"\"no end", "'no end'"},
             {"http://a.b/c$_ rest", "'http://a.b/c$_'"},
         })
        EXPECT_EQ(describe(parse(text)), expected) << text;
}

TEST(ZKTextPropertyList, RefusesWhatIsNotWellFormed) {
    ZKPoolScope pool;
    // A string may stay open at the end of the text, but braces, parentheses, angle brackets and
    // comments may not. <0fb> fails because three digits do not pair up into bytes.
    for (const char* text : {"", "  ", "{ a = b", "{ a = }", "{ a b }", "{ a = (1 2); }", "( 1, 2", "( 1 }", "<0fb>",
                             "<0g>", "< 00", "}", "/* { a = b }"})
        EXPECT_EQ(parse(text), nullptr) << text;
    // This escape raises instead of giving null, so it can't stand in the list above.
    EXPECT_EQ(nameRaisedBy([] { parse("\"\\101\""); }), "ZKNotImplementedException");
}

TEST(ZKTextPropertyList, IsWrittenInOneFixedLayout) {
    ZKPoolScope pool;
    ZKDictionary* inner = ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithFloat(1.5f), "deep key"_zk);
    // The text 007 needs its quotes in the output, since bare digits would be read back as a
    // number; a_1 can do without.
    ZKList* list = ZKList::createWithObjects("a_1"_zk, ""_zk, "007"_zk, stringOf("\"ü\\\""), inner);
    ZKDictionary* dictionary = ZKDictionary::createWithObjectsAndKeys(
        "Tahoma"_zk, "name"_zk, ZKNumber::createWithInt(9), "height"_zk, list, "list"_zk,
        dataOf(fromHex("00 80 FF 01 02")), "data"_zk, ZKNumber::createWithBool(true), "flag"_zk,
        ZKNumber::createWithInt64(3000000000), "long"_zk, ZKValue::createWithRange(1, 2), "range"_zk,
        ZKDate::createWithYearMonthDayHourMinuteSecond(2006, 12, 24, 18, 30, 15), "date"_zk);
    // The tabs after some equals signs belong to the layout: a number is preceded by the
    // indentation of its level, one tab for height and three for the deep key.
    EXPECT_EQ(bytesOf(dictionary->getTextPropertyListData()), R"({
	name = Tahoma;
	height = 	9;
	list = (
		a_1,
		"",
		"007",
		"\"ü\\\"",
		{
			"deep key" = 			1.500000;
		}
	);
	data = < 0080ff01 02>;
	flag = 	YES;
	long = 	3000000000;
	range = "(ZKRange)1,2";
	date = "24.12.2006 18:30:15";
})");
    EXPECT_THROW(ZKDictionary::createWithObjectsAndKeys(ZKNull::getNull(), "k"_zk)->getTextPropertyListData(),
                 ZKException*);
}

TEST(ZKTextPropertyList, ComesBackAsItWas) {
    ZKPoolScope pool;
    // The texts -5 and 1.5 stand beside a real number -5, so a writer that dropped their quotes
    // would change their type and the descriptions would differ.
    ZKList* list = ZKList::createWithObjects(stringOf("日本\n\"\\U\\"), "-5"_zk, "1.5"_zk, ZKNumber::createWithInt(-5),
                                             ZKNumber::createWithInt64(-1LL << 50), dataOf("xyz"));
    ZKDictionary* dictionary = ZKDictionary::createWithObjectsAndKeys(list, stringOf("ä b"), ""_zk, "empty"_zk,
                                                                      ZKNew<ZKList>().autorelease(), "none"_zk);
    ZKDictionary* copy = ZKDictionary::createWithPropertyListData(dictionary->getTextPropertyListData());
    EXPECT_EQ(describe(copy), describe(dictionary));
}

TEST(ZKTextPropertyList, IsToldFromXMLByItsFirstCharacter) {
    ZKPoolScope pool;
    const TestFolder folder;
    using namespace std::string_literals;
    for (auto [text, expected] : {
             std::pair{"{"s, true},
             {" \r\n\t\0{"s, true},
             {"\xFF\xFE{"s, true},
             {"// <\n/* < */{"s, true},
             {"/*/{"s, false},
             {"// {"s, false},
             {"/{"s, false},
             {"("s, false},
             {"<?xml?>{"s, false},
             {""s, false},
         }) {
        EXPECT_EQ(ZKIsTextPropertyListData(text.data(), static_cast<int32_t>(text.size())), expected) << text;
        EXPECT_EQ(ZKIsTextPropertyListFile(pathOf(folder.write("list", text))), expected) << text;
    }
    EXPECT_FALSE(ZKIsTextPropertyListFile(pathOf(folder / "missing")));

    // The same call loads both forms, so the caller needn't know which one a file holds.
    for (const char* text : {"{ a = b; }", "<plist><dict><key>a</key><string>b</string></dict></plist>"}) {
        ZKFilePath* path = pathOf(folder.write("list", text));
        EXPECT_EQ(describe(ZKDictionary::createWithContentsOfFile(path)), "{'a'='b';}");
    }
    EXPECT_EQ(ZKDictionary::createWithContentsOfFile(pathOf(folder / "missing")), nullptr);
    EXPECT_EQ(ZKPropertyListParser::parseContentsOfFile(pathOf(folder / "missing")), nullptr);
}

TEST(ZKTextPropertyList, SurvivesDeepNesting) {
    ZKPoolScope pool;
    auto nest = [](int depth) { return std::string(depth, '(') + std::string(depth, ')'); };
    EXPECT_NE(parse(nest(500)), nullptr);
    EXPECT_EQ(parse(nest(100000)), nullptr);
    // These dictionaries are never closed and would be refused anyway; what counts is that the
    // parser returns instead of running out of stack.
    std::string dictionaries;
    for (int i = 0; i < 100000; ++i)
        dictionaries += "{a=";
    EXPECT_EQ(parse(dictionaries), nullptr);
}

} // namespace
