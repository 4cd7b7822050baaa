/*
 * Checks how property lists are written as XML, read back and refused. Small helpers wrap entries
 * or a single element in a plist with one dictionary, so that most cases name only the part that
 * matters. Broken markup gives null and a line on standard output, which is captured and compared,
 * while well-formed XML with the wrong structure raises an exception. The last tests try deep
 * nesting and a document damaged at each of its bytes.
 */
#include "ZKFoundation/Archives/ZKPropertyListText.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Archives/PropertyLists.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gtest/gtest.h>

namespace {

// The entries of a dictionary, as the text between its outer tags.
ZKDictionary* read(const std::string& entries) {
    return ZKDictionary::createWithPropertyListData(dataOf("<plist><dict>" + entries + "</dict></plist>"));
}

// The dictionary is used without a check, so the element must leave the document readable.
ZKObject* readValue(const std::string& element) { return read("<key>k</key>" + element)->getObjectForKey("k"_zk); }

std::string readString(const std::string& element) { return textOf(ZKCast<ZKString>(readValue(element))); }

std::string logOf(const std::string& text) {
    // The check in between must not leave the function early, because the capture has to be ended
    // by the call that returns the text.
    testing::internal::CaptureStdout();
    EXPECT_EQ(ZKDictionary::createWithPropertyListData(dataOf(text)), nullptr);
    return testing::internal::GetCapturedStdout();
}

TEST(ZKXMLPropertyList, IsWrittenInOneFixedLayout) {
    ZKPoolScope pool;
    // One value of each kind in a list, ending with an empty dictionary, which is still written
    // with separate start and end tags.
    ZKList* list = ZKList::createWithObjects(ZKNumber::createWithBool(true), ZKNumber::createWithInt(-5),
                                             ZKNumber::createWithInt64(1LL << 40), ZKNumber::createWithFloat(1.5f),
                                             ZKNumber::createWithDouble(0.1), ZKValue::createWithPoint(1, 2),
                                             ZKDate::createWithYearMonthDayHourMinuteSecond(2006, 12, 24, 18, 30, 15),
                                             dataOf("abcd"), ZKNew<ZKDictionary>().autorelease());
    ZKDictionary* dictionary =
        ZKDictionary::createWithObjectsAndKeys(stringOf("<ü>\"'&amp;"), "a&b"_zk, list, ZKNumber::createWithInt(7));
    // The layout is compared byte by byte, including the missing line break after the data
    // element. A bool is written as the string YES, a numeric key as its digits, and an ampersand
    // in the text is escaped even if it already begins an entity.
    EXPECT_EQ(bytesOf(dictionary->getXMLPropertyListData()), R"(<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0">
<dict>
	<key>a&amp;b</key>
	<string>&lt;ü&gt;&quot;&apos;&amp;amp;</string>
	<key>7</key>
	<array>
		<string>YES</string>
		<integer>-5</integer>
		<integer>1099511627776</integer>
		<real>1.500000</real>
		<real>0.100000</real>
		<string>(ZKPoint)1.000000,2.000000</string>
		<date>24.12.2006 18:30:15</date>
		<data>YWJjZA==</data>		<dict>
		</dict>
	</array>
</dict>
</plist>
)");
}

TEST(ZKXMLPropertyList, ComesBackAsItWas) {
    ZKPoolScope pool;
    ZKDictionary* inner =
        ZKDictionary::createWithObjectsAndKeys(dataOf(std::string(1000, '\xFF')), "data"_zk, ""_zk, "empty"_zk);
    // The text with blanks and line breaks only comes back if it is written in a form that the
    // reader's condensing leaves alone, since plain runs of white space shrink to one blank. The
    // fractions -0.25 and 3.5 are exact in binary and fit into six decimals.
    ZKDictionary* dictionary = ZKDictionary::createWithObjectsAndKeys(
        stringOf("a & b <c> \"d\" 'e' 日本 🎵"), stringOf("Schlüssel & <x>"), inner, "inner"_zk,
        " two\r\n  lines\t\n "_zk, "  "_zk, ZKNumber::createWithInt64(-3000000000), "long"_zk,
        ZKNumber::createWithFloat(-0.25f), "float"_zk, ZKValue::createWithRect(1, 2, 3.5f, 4), "rect"_zk,
        ZKList::createWithObjects("1"_zk, "1"_zk), "list"_zk,
        ZKDate::createWithYearMonthDayHourMinuteSecond(2006, 7, 24, 18, 30, 15), "date"_zk);
    ZKDictionary* copy = ZKDictionary::createWithPropertyListData(dictionary->getXMLPropertyListData());
    EXPECT_EQ(describe(copy), describe(dictionary));
}

TEST(ZKXMLPropertyList, IsReadAsDeepAsItIsWritten) {
    ZKPoolScope pool;
    ZKList* innermost = ZKNew<ZKList>().autorelease();
    ZKObject* list = innermost;
    // Together with the dictionary this makes exactly as many levels as allowed: with a maximum of
    // 5, depth runs through 2, 3 and 4, which gives four lists and one dictionary.
    for (int depth = 2; depth < ZKPropertyListMaximumDepth; ++depth)
        list = ZKList::createWithObjects(list);
    ZKDictionary* dictionary = ZKDictionary::createWithObjectsAndKeys(list, "k"_zk);
    for (ZKData* data : {dictionary->getXMLPropertyListData(), dictionary->getTextPropertyListData()})
        EXPECT_EQ(describe(ZKDictionary::createWithPropertyListData(data)), describe(dictionary));
    // One more list with a text in it goes past the limit, and both writers must raise. The
    // innermost list can be changed from here because the outer ones hold the same object.
    innermost->addObject(ZKNew<ZKList>());
    innermost->getObjectAtIndex<ZKList>(0)->addObject("too deep"_zk);
    EXPECT_THROW(dictionary->getXMLPropertyListData(), ZKException*);
    EXPECT_THROW(dictionary->getTextPropertyListData(), ZKException*);
}

TEST(ZKXMLPropertyList, RefusesToWriteWhatIsNone) {
    ZKPoolScope pool;
    ZKDictionary* dictionary = ZKDictionary::createWithObjectsAndKeys(ZKNull::getNull(), "k"_zk);
    EXPECT_THROW(dictionary->getXMLPropertyListData(), ZKException*);
    // Such a dictionary has no last level, so the writer has to raise instead of following it
    // without an end.
    dictionary->setObjectForKey(dictionary, "k"_zk);
    EXPECT_THROW(dictionary->getXMLPropertyListData(), ZKException*) << "it holds itself";
    // Takes the dictionary out of itself, so that it can be released.
    dictionary->removeAllObjects();
}

TEST(ZKXMLPropertyList, ReadsEveryKindOfValue) {
    ZKPoolScope pool;
    // Text after a number is ignored, and what is no number gives 0. Integers outside the 32-bit
    // range become l, and so does -2147483648. Reals are kept as floats, which is why 0.1 is
    // compared with double(0.1f).
    for (auto [element, type, expected] : {
             std::tuple{"<integer>42</integer>", 'i', 42.0},
             {"<integer> -7 px</integer>", 'i', -7.0},
             {"<integer>-2147483648</integer>", 'l', -2147483648.0},
             {"<integer>4294967296</integer>", 'l', 4294967296.0},
             {"<integer/>", 'i', 0.0},
             {"<real>1.500000</real>", 'f', 1.5},
             {"<real>0.1</real>", 'f', double(0.1f)},
             {"<real> +1.5e1 Hz</real>", 'f', 15.0},
             {"<real>nan</real>", 'f', 0.0},
             {"<real></real>", 'f', 0.0},
             {"<true/>", 'b', 1.0},
             {"<false></false>", 'b', 0.0},
         }) {
        auto* number = ZKCast<ZKNumber>(readValue(element));
        // Stops here on null, since the next lines use the number.
        ASSERT_NE(number, nullptr) << element;
        EXPECT_EQ(number->getType(), type) << element;
        EXPECT_EQ(number->getDoubleValue(), expected) << element;
    }
    auto readDate = [](const char* element) {
        return textOf(ZKCast<ZKDate>(readValue(element))->getStringWithFormat("%Y%m%d %H%M%S"_zk));
    };
    EXPECT_EQ(readDate("<date>24.12.2006 18:30:15</date>"), "20061224 183015");
    EXPECT_EQ(readDate("<date>1.2.2006</date>"), "20060201 000000");
    // An empty date stands for the present moment, so the check allows two seconds for the time
    // the test takes.
    EXPECT_NEAR(ZKCast<ZKDate>(readValue("<date/>"))->getTimeIntervalSinceNow(), 0, 2);
    // Line breaks and tabs within the encoded data are skipped.
    EXPECT_EQ(bytesOf(ZKCast<ZKData>(readValue("<data>\n\tYWJj\r\n\tZA==\n</data>"))), "abcd");
    EXPECT_EQ(ZKCast<ZKData>(readValue("<data/>"))->getLength(), 0);
    EXPECT_EQ(ZKCast<ZKValue>(readValue("<string>(ZKSize)3,4</string>"))->getSize(), (ZKSize{3, 4}));
}

TEST(ZKXMLPropertyList, ReadsTextsAsTinyXMLDoes) {
    ZKPoolScope pool;
    // White space is trimmed at the ends and condensed inside, but a blank given as &#32; stays. A
    // comment is dropped together with the end tag inside it, and a CDATA section is taken
    // literally. The text ends at the first child element, so a<b>c gives a.
    for (auto [element, expected] : {
             std::pair{"<string>plain text</string>", "plain text"},
             {"<string> a \n\t b  </string>", "a b"},
             {"<string>a&lt;b&#x20AC;&#228;&#32;</string>", "a<b€ä "},
             {"<string>a<!-- </string> -->b<![CDATA[<c> &amp;]]></string>", "ab<c> &amp;"},
             {"<string class='x>\"' id=\"<\" n = 1>a</string>", "a"},
             {"<string>a<b>c<d/></b></string\n>", "a"},
             {"<string/>", ""},
             {"<string>  </string>", ""},
         })
        EXPECT_EQ(readString(element), expected) << element;

    // The setting holds for the whole class and not for one call, so it must be set back below, or
    // later tests would read white space differently. Entities are still decoded while it is on.
    ZKDictionary::setKeepsXMLWhiteSpace(true);
    EXPECT_EQ(readString("<string> a \n b&amp; </string>"), " a \n b& ");
    EXPECT_EQ(readString("<string>  </string>"), "  ");
    ZKDictionary::setKeepsXMLWhiteSpace(false);
}

TEST(ZKXMLPropertyList, TakesOldFilesForCodePage1252) {
    ZKPoolScope pool;
    // The literal is split because the e would otherwise be taken as another digit of the escape
    // \xDF. The bytes F6, DF and 80 are no valid UTF-8 here and become ö, ß and €.
    EXPECT_EQ(readString("<string>Gr\xF6\xDF"
                         "e \x80</string>"),
              "Größe €");
    // Only the broken character is taken for code page 1252: the ö and ß before it are still read
    // as UTF-8, while the first two of the three bytes of a € become single characters.
    EXPECT_EQ(readString("<string>Größe \xE2\x82</string>"), "Größe â‚") << "a cut character";
    // UTF-16 in the byte order of the machine, recognised by its byte order mark. The exclamation
    // mark after the end of the plist does no harm.
    const std::u16string text = u"\uFEFF<plist><dict><key>ä</key><true/></dict></plist>!";
    ZKDictionary* dictionary = ZKDictionary::createWithPropertyListData(
        dataOf({reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t)}));
    EXPECT_TRUE(dictionary->containsKey(stringOf("ä")));
}

TEST(ZKXMLPropertyList, KeepsTheLastValueOfARepeatedKey) {
    ZKPoolScope pool;
    std::string entries;
    // Keys run from 0 to 49 twice. Key 7 first gets the value 7 and then 57, but stays at its
    // first place in the order of keys.
    for (int i = 0; i < 100; ++i)
        entries += "<key>" + std::to_string(i % 50) + "</key><integer>" + std::to_string(i) + "</integer>";
    // The last key has no value and is dropped, so the count stays 50.
    ZKDictionary* dictionary = read(entries + "<key>without value</key>");
    EXPECT_EQ(dictionary->getCount(), 50);
    EXPECT_EQ(textOf(dictionary->getKeys()->getObjectAtIndex<ZKString>(7)), "7");
    EXPECT_EQ(dictionary->getObjectForKey<ZKNumber>("7"_zk)->getIntValue(), 57);
}

TEST(ZKXMLPropertyList, IsTheFirstDictionaryOfTheFirstPlist) {
    ZKPoolScope pool;
    // Gives -1 if there is no dictionary, which keeps that case apart from an empty one.
    auto countEntries = [](const std::string& text) {
        ZKDictionary* dictionary = ZKDictionary::createWithPropertyListData(dataOf(text));
        return dictionary ? dictionary->getCount() : -1;
    };
    // The head holds a plist tag inside a comment, which must not be taken for the real one.
    const std::string head = "\xEF\xBB\xBF <?xml version='1.0'?><!DOCTYPE plist PUBLIC \"-//\"><!-- <plist> -->";
    // The CDATA section contains an end tag and stands between the entries; it neither ends the
    // dictionary nor counts as an entry.
    const std::string one = "<dict><![CDATA[ > </dict> ]]><key>a</key><true/></dict>";
    // The plist inside x is passed over because it is not at the top level. Of the next one only
    // the first dictionary counts, and the second plist is ignored.
    EXPECT_EQ(countEntries(head + "<x><plist/></x><plist>" + one + "<dict/></plist><plist/>"), 1);
    // The dictionary must be the first element of the plist; an array before it is not skipped.
    EXPECT_EQ(countEntries(head + "<plist><array/>" + one + "</plist>"), -1);
    EXPECT_EQ(countEntries(head + one), -1);
    EXPECT_EQ(countEntries(head + "<plist/>"), -1);
}

TEST(ZKXMLPropertyList, TellsTheLogWhatIsNoXML) {
    ZKPoolScope pool;
    // The row tells where reading stopped: the wrong end tag of the third case stands in row 3. An
    // attribute whose quote is never closed takes in the rest of the text, so it is reported as an
    // attribute error.
    for (auto [text, expected] : {
             std::pair{"", "XML Parser Error ID 12 Row 1 - Error document empty.\n"},
             {"no XML", "XML Parser Error ID 12 Row 1 - Error document empty.\n"},
             {"<plist>\n<dict>\n</plist>", "XML Parser Error ID 8 Row 3 - Error reading end tag.\n"},
             {"<plist>\n<dict><key>a</key>", "XML Parser Error ID 5 Row 2 - Error reading Element value.\n"},
             {"<plist><dict><key>&#x;</key>", "XML Parser Error ID 5 Row 1 - Error reading Element value.\n"},
             {"<plist a><dict/></plist>", "XML Parser Error ID 6 Row 1 - Error reading Attributes.\n"},
             {"<plist a='><dict/></plist>", "XML Parser Error ID 6 Row 1 - Error reading Attributes.\n"},
             {"<plist><!-- </plist>", "XML Parser Error ID 10 Row 1 - Error parsing Comment.\n"},
             {"<plist><![CDATA[</plist>", "XML Parser Error ID 14 Row 1 - Error parsing CDATA.\n"},
             {"<plist><dict><foo/>", "XML Parser Error ID 5 Row 1 - Error reading Element value.\n"},
         })
        EXPECT_EQ(logOf(text), expected) << text;
}

TEST(ZKXMLPropertyList, RaisesForXMLThatIsNone) {
    ZKPoolScope pool;
    for (auto [entries, name, reason] : {
             // In turn these are a key without text, an entry that begins with something other
             // than a key, and an unknown element as a value.
             std::tuple{"<key/><true/>", "ZKAssertionException", "node != 0."},
             {"<string>a</string><key>b</key>", "ZKAssertionException", "::strcmp(\"key\", key->Value()) == 0."},
             {"<key>a</key><array><foo/></array>", "ZKNotImplementedException", ""},
         }) {
        const std::string raised = raisedBy([&] { read(entries); });
        // The third reason is empty and matches any ending, so only the name of the exception is
        // checked there.
        EXPECT_TRUE(raised.starts_with(name) && raised.ends_with(reason)) << entries << " raises " << raised;
    }
}

TEST(ZKXMLPropertyList, SurvivesDeepNesting) {
    ZKPoolScope pool;
    auto nest = [](const std::string& tag, int depth) {
        std::string text = "<plist><dict><key>a</key>";
        for (int i = 0; i < depth; ++i)
            text += "<" + tag + ">";
        for (int i = 0; i < depth; ++i)
            text += "</" + tag + ">";
        return text + "</dict></plist>";
    };
    // 500 levels are fine; the much deeper texts below must be refused with a message before they
    // use up the stack.
    EXPECT_NE(ZKDictionary::createWithPropertyListData(dataOf(nest("array", 500))), nullptr);
    // The limit holds for each kind of element, whether it is a container, a text or unknown.
    for (const char* tag : {"array", "string", "foo"})
        EXPECT_EQ(logOf(nest(tag, 100000)), "XML Parser Error ID 1 Row 1 - Elements are nested too deeply.\n");
}

// Good files, cut at every byte and with every byte changed, are read or refused.
TEST(ZKXMLPropertyList, SurvivesDamage) {
    ZKPoolScope pool;
    const std::string good = "<?xml version='1.0'?><plist a='b'><dict><key>ä</key><array><string>a&amp;&#228;</string>"
                             "<data>YQ==</data><date>1.2.3</date><!-- --><![CDATA[x]]></array></dict></plist>";
    // Many of the damaged texts print an error, which is captured here to keep it out of the test
    // output.
    testing::internal::CaptureStdout();
    int failures = 0;
    auto tryToRead = [&](const std::string& text) {
        // A pool for each attempt releases its objects at once, instead of gathering those of all
        // attempts until the test ends.
        ZKPoolScope innerPool;
        try {
            // Both ways of refusing count: null adds one here, and an exception adds one below.
            // Anything else that goes wrong, such as a crash, ends the test.
            failures += !ZKDictionary::createWithPropertyListData(dataOf(text));
        } catch (ZKException*) {
            ++failures;
        }
    };
    // Each position gives nine attempts: the text cut before this byte, and the whole text with
    // this byte replaced by each of eight characters that matter to a parser.
    for (size_t i = 0; i < good.size(); ++i) {
        tryToRead(good.substr(0, i));
        for (char damage : {'\0', '<', '>', '&', '/', '"', '\xF0', ' '})
            tryToRead(good.substr(0, i) + damage + good.substr(i + 1));
    }
    testing::internal::GetCapturedStdout();
    // The cut texts alone can give at most one failure for each byte, so a higher number proves
    // that some of the changed texts were refused as well.
    EXPECT_GT(failures, static_cast<int>(good.size()));
}

} // namespace
