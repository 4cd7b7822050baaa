/*
 * Checks how URLs are completed from short text, written with parameters and read back. The texts
 * go through ZKURL and come out as UTF-8 for comparison. Escapes are written with one byte per
 * accent, but are read in either of two encodings.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gtest/gtest.h>

namespace {

// An empty result stands for a null URL, so a refused text can be compared like the others.
std::string completed(const char* text) {
    ZKURL* url = ZKURL::createWithString(stringOf(text));
    return url ? textOf(url->getString()) : "";
}

TEST(ZKURL, CompletesShortForms) {
    ZKPoolScope pool;
    EXPECT_EQ(completed("/Users/me/a b.html"), "file://localhost/Users/me/a b.html");
    EXPECT_EQ(completed("//server/share"), "file://server/share");
    EXPECT_EQ(completed("gopher://WWW"), "gopher://WWW");
    EXPECT_EQ(completed("WWW.Example.com"), "http://WWW.Example.com");
    EXPECT_EQ(completed("C:\\Help\\a.htm"), "file://localhost/C:\\Help\\a.htm");
    for (const char* text : {"C:", "ww", "example.com"})
        EXPECT_EQ(completed(text), "") << text;
    EXPECT_THROW(completed("/"), ZKException*);
}

TEST(ZKURL, WritesAndReadsParameters) {
    ZKPoolScope pool;
    // The & and = inside the value must be escaped, or reading would split it into a second
    // parameter. The ä becomes the single byte E4, and a space becomes a plus sign.
    ZKDictionary* parameters =
        ZKDictionary::createWithObjectsAndKeys("two words"_zk, "q"_zk, stringOf("ä&b=c"), "x"_zk);
    ZKURL* url = ZKURL::createWithStringAndParameters("www.a.de/s"_zk, parameters);
    EXPECT_EQ(textOf(url->getString()), "http://www.a.de/s?q=two+words&x=%E4%26b%3Dc");
    EXPECT_EQ(textOf(url->getStringWithoutScheme()), "www.a.de/s?q=two+words&x=%E4%26b%3Dc");
    EXPECT_EQ(textOf(ZKURL::createWithStringAndParameters("www.a.de"_zk, ZKNew<ZKDictionary>())->getString()),
              "http://www.a.de");

    // Of two values for k the later one wins, and "rest", which has no equals sign, is dropped. An
    // incomplete escape stays as it is in the path, while a lone % in a value comes out as %25.
    for (auto [text, expected] : {
             std::pair{"http://a/%7Eb?k=1&l=%E4&k=2&rest", "http://a/~b?k=2&l=%E4"},
             {"http://a/100%", "http://a/100%"},
             {"http://a/%4?b=%", "http://a/%4?b=%25"},
             {"http://a?", "http://a"},
         })
        EXPECT_EQ(textOf(ZKURL::createWithCString(text)->getString()), expected);
}

TEST(ZKURL, ReadsAccentsInTheEncodingsOfOldAndNewPages) {
    ZKPoolScope pool;
    // É is C3 89 in UTF-8 and C9 in Latin-1. The "%201" at the end is an escaped space followed by
    // the digit 1.
    for (const char* text : {"a://b?k=%C3%89t%C3%A9%201", "a://b?k=%C9t%E9%201", "a://b?k=Été 1"})
        EXPECT_EQ(textOf(ZKURL::createWithCString(text)->getParameters()->getObjectForKey<ZKString>("k"_zk)), "Été 1")
            << text;
}

} // namespace
