#include "Common/Model/Time/ZTToneScale.h"
#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

ZTToneScale* makeKey(int32_t baseNote, bool isMinor, const char* steps = "101011010101") {
    ZTToneScale* key = ZTToneScale::createWithNameAndScaleSteps("x"_zk, ZKString::createWithCString(steps));
    if (isMinor)
        key->toggleMajorMinor();
    key->setKeyFromScale(baseNote);
    return key;
}

std::vector<int32_t> transpose(ZTToneScale* from, ZTToneScale* to, int32_t mode) {
    ZKStorage* table = ZTToneScale::createTranspositionTable(from, to, mode);
    if (!table)
        return {};
    const auto* offsets = table->getElementAtIndex<int32_t>(0);
    return {offsets, offsets + table->getCount()};
}

TEST(ZTToneScaleTransposition, KnowsWhereKeysLieOnTheCircleOfFifths) {
    ZKPoolScope pool;
    const std::pair<ZTToneScale*, int32_t> cases[] = {{makeKey(0, false), 2},
                                                      {makeKey(7, false), 3},
                                                      {makeKey(5, false), 1},
                                                      {makeKey(9, true), 2},
                                                      {makeKey(0, true), 11}};
    for (const auto& [key, centre] : cases)
        EXPECT_EQ(ZTToneScale::getKeyCentreOnCircleOfFifths(key), centre);
    EXPECT_EQ(ZTToneScale::getKeyCentreOnCircleOfFifths(ZKNew<ZTToneScale>()->setNotesPerOctave(5)), -1);
}

TEST(ZTToneScaleTransposition, MovesNotesByTheSmallestSteps) {
    ZKPoolScope pool;
    const struct {
        const char* name;
        ZTToneScale* to;
        int32_t mode;
        std::vector<int32_t> offsets;
    } cases[] = {
        {"G", makeKey(7, false), 0, {0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0}},
        {"G", makeKey(7, false), 1, {0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0}},
        {"D", makeKey(2, false), 0, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0}},
        {"F", makeKey(5, false), 0, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, -1}},
        {"C#", makeKey(1, false), 1, {1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1}},
        {"C#", makeKey(1, false), 2, {1, 0, 1, 0, 1, 1, 0, 1, 0, 1, 0, 1}},
        {"A minor", makeKey(9, true), 0, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
        {"A minor", makeKey(9, true), 2, {0, 1, 0, 1, 0, 0, 1, 0, 1, 0, 1, 0}},
        {"C minor", makeKey(0, true), 0, {0, 0, 0, 0, -1, 0, 0, 0, 0, -1, 0, -1}},
        {"C minor", makeKey(0, true), 1, {0, 0, 0, 0, -1, 0, 0, 0, 0, -1, -1, -1}},
        {"C minor", makeKey(0, true), 2, {0, -1, 0, 0, -1, 0, -1, 0, 0, -1, 0, -1}},
        {"pentatonic", makeKey(0, false, "101010010100"), 0, {}},
    };
    for (const auto& [name, to, mode, offsets] : cases)
        EXPECT_EQ(transpose(makeKey(0, false), to, mode), offsets) << name << " " << mode;
    EXPECT_EQ(transpose(makeKey(0, false, "000000000000"), makeKey(0, false, "000000000000"), 0),
              std::vector<int32_t>());
    EXPECT_EQ(transpose(makeKey(0, false), nullptr, 0), std::vector<int32_t>());
}

} // namespace
