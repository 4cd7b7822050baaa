#include "Common/Model/SXModelServices.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// Reads down what the user is told.
class Services : public SXModelServices {
public:
    Services() { install(this); }
    ~Services() override { install(nullptr); }
    int32_t ask(ZKString* title, ZKString* text, ZKList* buttonTitles) override {
        EXPECT_EQ(textOf(title), "Read Scala Format Scale");
        message = textOf(text);
        return 0;
    }
    std::string message;
};

class ZTToneScaleFiles : public Test {
protected:
    ZTToneScale* read(const std::string& text) {
        return ZTToneScale::readScalaFile(pathOf(folder.write("Scale.scl", text)));
    }

    /// The used notes with their cents.
    static std::vector<std::pair<int32_t, float>> getNotes(const ZTToneScale* toneScale) {
        std::vector<std::pair<int32_t, float>> notes;
        for (int32_t i = 0; toneScale && i < 12; ++i)
            if (toneScale->isKeyNoteUsedAtIndex(i))
                notes.push_back({i, std::round(toneScale->getKeyNoteCentAtIndex(i) * 10) / 10});
        return notes;
    }

    ZKPoolScope pool;
    Services services;
    TestFolder folder;
};

TEST_F(ZTToneScaleFiles, HoldTunings) {
    // Quarter-comma meantone, as such files are published.
    const ZTToneScale* meantone = read("! meanquar.scl\r\n!\r\n1/4-comma meantone scale. Pietro Aaron (1523)\r\n 12\r\n"
                                       "!\r\n 76.04900\r\n 193.15686\r\n 310.26471\r\n 5/4\r\n 503.42157\r\n"
                                       " 579.47057\r\n 696.57843\r\n 25/16\r\n 889.73529\r\n 1006.84314\r\n"
                                       " 1082.89214\r\n 2/1\r\n");
    ASSERT_TRUE(meantone) << services.message;
    EXPECT_EQ(textOf(meantone->getScaleName()), "Scale");
    EXPECT_THAT(getNotes(meantone), ElementsAre(Pair(0, 0), Pair(2, 193.2f), Pair(4, 386.3f), Pair(5, 503.4f),
                                                Pair(7, 696.6f), Pair(9, 889.7f), Pair(11, 1082.9f)));
    EXPECT_NEAR(meantone->getKeyNoteCentAtIndex(8), 772.63, 0.01);
}

TEST_F(ZTToneScaleFiles, GiveFewerNotesTheNearestPlaces) {
    const std::pair<const char*, std::vector<std::pair<int32_t, float>>> cases[] = {
        {"fifth\n2\n3/2\n2/1\n", {{0, 0}, {7, 702}}},
        {"\n2\n3/2 no. 5\n2 or 4/2\n", {{0, 0}, {7, 702}}},
        {"pentatonic\n5\n200.0\n400.0\n700.\n900.0\n1200.0\n", {{0, 0}, {2, 200}, {4, 400}, {7, 700}, {9, 900}}},
        {"near\n4\n170.0\n150.0\n\n! comment\n700.0\n2\n", {{0, 0}, {2, 150}, {3, 170}, {7, 700}}},
        {"high\n4\n1120.\n1130.\n1140.\n2", {{0, 0}, {9, 1120}, {10, 1130}, {11, 1140}}},
        {"octave\n1\n2/1\n", {{0, 0}}},
    };
    for (const auto& [text, notes] : cases)
        EXPECT_EQ(getNotes(read(text)), notes) << text << services.message;
}

TEST_F(ZTToneScaleFiles, AreReadInTheEncodingsOfTheirTime) {
    const std::string notes = "\n2\n3/2\n2/1\n";
    const std::pair<const char*, std::string> cases[] = {
        {"UTF-8", "! fifth.scl\nR\xC3\xA9gl\xC3\xA9" + notes},
        {"UTF-8 with a mark", "\xEF\xBB\xBF! fifth.scl\nR\xC3\xA9gl\xC3\xA9" + notes},
        {"Latin 1", "! fifth.scl\nR\xE9gl\xE9" + notes},
    };
    for (const auto& [encoding, text] : cases)
        EXPECT_THAT(getNotes(read(text)), ElementsAre(Pair(0, 0), Pair(7, 702))) << encoding << services.message;
}

TEST_F(ZTToneScaleFiles, AreRefusedWithAReason) {
    const std::pair<std::string, const char*> cases[] = {
        {"only a description", "Cannot Read  File Scale.scl!"},
        {"missing\n5\n3/2\n2/1\n", "Cannot Read File Scale.scl!"},
        {"negative\n2\n-3/2\n2/1\n", "Cannot Read File Scale.scl!"},
        {"no number\n2\nnan\n2/1\n", "Cannot Read File Scale.scl!"},
        {"no octave\n2\n3/2\n1199.0\n", "Scala File Scale.scl is not 2/1 Octave-Periodic!"},
        {"many\n13\n1.\n2.\n3.\n4.\n5.\n6.\n7.\n8.\n9.\n10.\n11.\n12.\n2\n",
         "Scala File Scale.scl has more than 12 Steps per Octave!"},
    };
    for (const auto& [text, message] : cases) {
        EXPECT_FALSE(read(text)) << text;
        EXPECT_EQ(services.message, message);
    }
    EXPECT_FALSE(ZTToneScale::readScalaFile(pathOf(folder / "None.scl")));
    EXPECT_EQ(services.message, "Cannot Read  File None.scl!");
}

TEST_F(ZTToneScaleFiles, HaveTypes) {
    ZKList* types = ZTToneScale::getToneScaleFileTypes();
    EXPECT_EQ(types->getFirstObject(), ZTToneScale::getToneScaleFileType());
    EXPECT_EQ(textOf(types->getObjectAtIndex<ZKFileType>(0)->getExtension()), "sts");
    EXPECT_EQ(textOf(types->getObjectAtIndex<ZKFileType>(1)->getExtension()), "scl");
}

} // namespace
