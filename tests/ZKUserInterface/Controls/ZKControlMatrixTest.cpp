/*
 * Checks controls that act together as one, in a matrix of check boxes and in a controller over
 * separate radio buttons. Clicks go in through the desktop, and the results are read from the
 * cells, from the value of the whole and from the log of the target. addMatrix() sets the
 * prototype and the mode before the size, so both are known when the four cells are made.
 */
#include "ZKUserInterface/Controls/ZKControlMatrix.h"

#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKMatrixController.h"
#include "tests/ZKUserInterface/Controls/SampleTarget.h"

#include <gtest/gtest.h>

using namespace testing;

namespace {

class ZKControlMatrixTest : public Test, protected ControlFixture {
protected:
    /// Four check boxes in a row, 40 wide.
    ZKRef<ZKControlMatrix> addMatrix(int32_t mode) {
        // Four cells of 40 take 160, and the 3 left are a gap of 1 between neighbors.
        const auto matrix = add<ZKControlMatrix>({0, 0, 163, 20});
        matrix->setPrototype(ZKNew<ZKSwitchButton>());
        matrix->takeAttributesFromPrototype();
        matrix->setMatrixMode(mode);
        matrix->setMatrixSize(4, 1);
        return matrix;
    }
    static std::string getTags(ZKControlMatrix* matrix) {
        std::string tags;
        for (ZKControl* cell : ZKEach<ZKControl>(matrix->getSubviews()))
            tags += std::to_string(cell->getTag()) + " ";
        return tags;
    }
    static std::string getValues(ZKList* controls) {
        std::string values;
        for (ZKControl* control : ZKEach<ZKControl>(controls))
            values += std::to_string(control->getIntValue()) + " ";
        return values;
    }
};

TEST_F(ZKControlMatrixTest, ActsAsOneControl) {
    struct Case {
        int32_t mode;
        int32_t value;
        const char* values;
    };
    // The clicks at 50 and 90 hit the cells with the indexes 1 and 2. Forward leaves both on and
    // the matrix at 0, Radio keeps just the later one and answers with 2, and BitMask adds up 2 +
    // 4 = 6.
    for (const Case& expected :
         {Case{ZKControlMatrix::Forward, 0, "0 1 1 0 "}, Case{ZKControlMatrix::Radio, 2, "0 0 1 0 "},
          Case{ZKControlMatrix::BitMask, 6, "0 1 1 0 "}}) {
        const auto matrix = addMatrix(expected.mode);
        desktop.click({300 + 50, 210});
        desktop.click({300 + 90, 210});
        EXPECT_EQ(getValues(matrix->getSubviews()), expected.values) << expected.mode;
        EXPECT_EQ(matrix->getIntValue(), expected.value);
        EXPECT_NE(target->takeLog(), "");
        // The next round puts its matrix in the same place, so this one must not be left to catch
        // the clicks.
        matrix->breakResponderChain();
        matrix->removeFromSuperview();
    }
}

TEST_F(ZKControlMatrixTest, CellsKeepTheirTagsAsLongAsTheyAreWanted) {
    const auto matrix = addMatrix(ZKControlMatrix::Forward);
    EXPECT_EQ(getTags(matrix), "0 1 2 3 ");
    matrix->setMatrixMode(ZKControlMatrix::BitMask);
    // As bits, 1 and 2 can stay; 0 and 3 are no single bits and get the free ones, 4 and 8.
    EXPECT_EQ(getTags(matrix), "4 1 2 8 ");
    matrix->setMatrixMode(ZKControlMatrix::Forward);
    matrix->setMatrixSize(2, 1);
    EXPECT_EQ(getTags(matrix), "0 1 ");
    // Zero, a negative size and one that is not a number still leave one cell, and 1.5 is cut to
    // 1.
    for (const float size : {0.0f, -3.0f, std::numeric_limits<float>::quiet_NaN(), 1.5f}) {
        matrix->setMatrixSize(size, size);
        EXPECT_EQ(matrix->getSubviews()->getCount(), 1) << size;
    }
}

TEST_F(ZKControlMatrixTest, HearsItsCellsAfterTheyWereStored) {
    const ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    const auto matrix = addMatrix(ZKControlMatrix::Radio);
    for (ZKControl* cell : ZKEach<ZKControl>(matrix->getSubviews()))
        cell->setResponder(matrix); // as in many documents
    // Taken while the cells still point at the matrix. The original is then removed, so that the
    // click reaches the restored one.
    ZKData* archive = archiver->getDataForRootObject(matrix);
    matrix->breakResponderChain();
    matrix->removeFromSuperview();
    auto* stored = ZKCast<ZKControlMatrix>(unarchiver->getRootObjectForData(archive));
    ASSERT_TRUE(stored);
    window->addSubview(stored);
    desktop.click({300 + 90, 210});
    EXPECT_EQ(stored->getIntValue(), 2);
    stored->removeFromSuperview();
}

TEST_F(ZKControlMatrixTest, AControllerMakesOneChoiceOfManyControls) {
    const ZKRef<ZKMatrixController> controller = ZKNew<ZKMatrixController>();
    controller->setActionName("change"_zk);
    controller->setResponder(target);
    for (float x : {0.0f, 50.0f, 100.0f})
        controller->addControl(add<ZKRadioButton>({x, 0, 40, 20}));
    // No value at all shows as -1 in each button, until the click at 120 turns the third one on
    // and the others to 0.
    controller->setObjectValue(nullptr);
    EXPECT_EQ(getValues(controller->getControls()), "-1 -1 -1 ");
    desktop.click({300 + 120, 210});
    EXPECT_EQ(getValues(controller->getControls()), "0 0 1 ");
    EXPECT_EQ(controller->getSelectedIndex(), 2);
    EXPECT_NE(target->takeLog(), "");
    controller->breakResponderChain();
}

} // namespace
