#include "Common/Model/Time/ZTToneScaleCatalogue.h"

#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Text/Texts.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class ZTToneScaleCatalogueTest : public Test {
protected:
    static std::vector<float> getScaleCents(const ZTToneScale* toneScale) {
        std::vector<float> cents;
        for (int32_t step = 0; step < toneScale->getNotesPerOctave(); ++step)
            cents.push_back(toneScale->getScaleNoteCentAtIndex(step));
        return cents;
    }
    static std::vector<float> getKeyCents(const ZTToneScale* toneScale) {
        std::vector<float> cents;
        for (int32_t step = 0; step < toneScale->getNotesPerOctave(); ++step)
            cents.push_back(toneScale->getKeyNoteCentAtIndex(step));
        return cents;
    }
    ZTToneScale* getTuning(int32_t index) const {
        return catalogue->getTunings()->getObjectAtIndex<ZTToneScale>(index);
    }
    static ZKRef<ZTToneScale> makeToneScale(int32_t notesPerOctave = 12) {
        return ZKNew<ZTToneScale>()->setNotesPerOctave(notesPerOctave);
    }

    ZKPoolScope pool;
    const ZKRef<ZTToneScaleCatalogue> catalogue = ZKNew<ZTToneScaleCatalogue>();
};

TEST_F(ZTToneScaleCatalogueTest, TunesAsItAlwaysWasDone) {
    const struct {
        int32_t index;
        std::string name;
        int32_t baseNote;
        std::vector<float> keyCents;
    } cases[] = {
        {0, "Equal Temperament", 0, {0, 100, 200, 300, 400, 500, 600, 700, 800, 900, 1000, 1100}},
        {1,
         "Pythagorean",
         6,
         {0, 90.22f, 203.91f, 294.13f, 407.82f, 498.04f, 588.27f, 701.95f, 792.18f, 905.86f, 996.09f, 1109.77f}},
        {2,
         "Meantone",
         6,
         {0, 117.11f, 193.16f, 310.26f, 386.31f, 503.42f, 620.53f, 696.58f, 813.69f, 889.74f, 1006.84f, 1082.89f}},
        {3,
         "Pure Ratios",
         0,
         {0, 111.73f, 203.91f, 315.64f, 386.31f, 498.05f, 590.22f, 701.95f, 813.69f, 884.36f, 996.09f, 1088.27f}},
    };
    EXPECT_EQ(catalogue->getTunings()->getCount(), 4);
    for (const auto& [index, name, baseNote, keyCents] : cases) {
        SCOPED_TRACE(name);
        EXPECT_EQ(textOf(getTuning(index)->getScaleName()), name);
        EXPECT_EQ(getTuning(index)->getScaleBaseNote(), baseNote);
        EXPECT_THAT(getKeyCents(getTuning(index)), Pointwise(FloatNear(0.02f), keyCents));
    }
    EXPECT_NEAR(getTuning(1)->getScaleNoteCentAtIndex(5), 521.51f, 0.01f);
}

TEST_F(ZTToneScaleCatalogueTest, FindsTheFirstScaleWithTheSameSteps) {
    EXPECT_EQ(catalogue->getScaleTemplates()->getCount(), 28);
    const struct {
        const char* steps;
        std::string name;
        int32_t chosenIndex;
        int32_t index;
    } cases[] = {
        {"101011010101", "Major", -1, 0},          {"101011010101", "Major", 4, 4}, // "Ionian (Major)" stays
        {"101101011010", "Minor (natural)", 0, 1}, {"110001011000", "Japanese", 99, 27},
        {"111111111111", "(none)", 3, -1},
    };
    for (const auto& [steps, name, chosenIndex, index] : cases) {
        ZTToneScale* toneScale = ZTToneScale::createWithNameAndScaleSteps("Any"_zk, ZKString::createWithCString(steps));
        ZTToneScale* match = catalogue->findMatchingTemplate(toneScale);
        EXPECT_EQ(textOf(match ? match->getScaleName() : nullptr), name);
        EXPECT_EQ(catalogue->findTemplateIndex(toneScale, chosenIndex), index) << steps;
    }
    EXPECT_EQ(catalogue->findMatchingTemplate(makeToneScale(7)), nullptr);
}

TEST_F(ZTToneScaleCatalogueTest, CarriesScalesAndTuningsOver) {
    const ZKRef<ZTToneScale> toneScale = makeToneScale();
    toneScale->_setTuningOffset(20);
    toneScale->setKeyFromScale(2);
    catalogue->applyScaleTemplate(catalogue->getScaleTemplates()->getObjectAtIndex<ZTToneScale>(1), toneScale);
    EXPECT_TRUE(toneScale->isMinorPattern());
    EXPECT_TRUE(toneScale->isNoteInKey(5)); // D minor has an F
    catalogue->applyTuning(getTuning(2), toneScale, false);
    EXPECT_EQ(textOf(toneScale->getScaleName()), "Meantone");
    EXPECT_EQ(getKeyCents(toneScale), getKeyCents(getTuning(2)));
    EXPECT_TRUE(toneScale->isMinorPattern());
    EXPECT_EQ(toneScale->getKeyBaseNote(), 2);
    EXPECT_EQ(toneScale->getTuningOffset(), 20);
    catalogue->applyTuning(getTuning(2), toneScale, true);
    EXPECT_FALSE(toneScale->isMinorPattern());
    EXPECT_EQ(toneScale->getKeyBaseNote(), 0);
    EXPECT_EQ(toneScale->getTuningOffset(), 0);

    const ZKRef<ZTToneScale> other = makeToneScale(7);
    catalogue->applyScaleTemplate(catalogue->getScaleTemplates()->getObjectAtIndex<ZTToneScale>(1), other);
    EXPECT_TRUE(other->hasSameScaleUsedNotes(makeToneScale(7)));
    catalogue->applyTuning(other, toneScale, true);
    EXPECT_EQ(getKeyCents(toneScale), getKeyCents(getTuning(2)));
}

TEST_F(ZTToneScaleCatalogueTest, GivesNewTuningsNamesOfTheirOwn) {
    EXPECT_EQ(catalogue->addTuning(getTuning(1)->copy()), nullptr); // it is there already
    const ZKRef<ZTToneScale> own = getTuning(1)->copy();
    for (const std::string name : {"Pythagorean_1", "Pythagorean_2"}) {
        own->_setScaleNoteCentAtIndex(own->getScaleNoteCentAtIndex(3) + 5, 3);
        ZTToneScale* added = catalogue->addTuning(own);
        ASSERT_TRUE(added);
        EXPECT_EQ(textOf(added->getScaleName()), name);
        EXPECT_EQ(catalogue->getTunings()->getLastObject(), added);
        EXPECT_FALSE(added->shouldChangeKeyNotes());
        EXPECT_EQ(textOf(own->getScaleName()), "Pythagorean");
    }
}

TEST_F(ZTToneScaleCatalogueTest, KeepsStepsApart) {
    const ZKRef<ZTToneScale> toneScale = makeToneScale();
    const struct {
        int32_t step;
        float cents;
        bool isTaken;
    } cases[] = {{0, -95, false}, {0, -90, true}, {11, 1101, false}, {11, 1100, true},
                 {5, 411, true},  {5, 590, true}, {5, 591, false},   {5, NAN, false}};
    for (const auto& [step, cents, isTaken] : cases) {
        catalogue->setScaleStepCents(toneScale, step, cents);
        EXPECT_EQ(toneScale->getScaleNoteCentAtIndex(step) == cents, isTaken) << step << " " << cents;
    }
}

} // namespace
