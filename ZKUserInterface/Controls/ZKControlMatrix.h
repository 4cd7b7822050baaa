#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// Rows and columns of controls that are all copies of one prototype, and that act as one control. They are its
/// subviews, row by row, and are told apart by their tags.
class ZKControlMatrix : public ZKControl {
    ZK_OBJECT(ZKControlMatrix, ZKControl)
public:
    enum Mode : int32_t {
        Forward = 0, ///< each cell speaks for itself, under the matrix's action name
        Radio = 1,   ///< one cell is on; its tag is the matrix's value
        BitMask = 2, ///< the value has a bit for each cell that is on
    };

    void initObject() override;
    void awakeFromCoder(ZKCoder* coder) override;

    // -- Cells

    virtual void setPrototype(ZKControl* value);
    virtual ZKControl* getPrototype() { return _prototype; }
    virtual void setMatrixMode(int32_t mode);
    virtual int32_t getMatrixMode() { return _matrixMode; }
    /// Whole numbers from 1 on.
    virtual void setMatrixSize(float columns, float rows);
    virtual ZKSize getMatrixSize() { return _matrixSize; }
    virtual void setIntercellSpacing(float horizontal, float vertical);
    virtual ZKSize getIntercellSpacing() { return _intercellSpacing; }
    /// Null when the prototype cannot be copied.
    virtual ZKControl* makeCell();
    /// Adds or removes cells at the end, and gives tags to those that need one.
    virtual void updateCells();
    virtual void layoutCells();
    virtual ZKControl* getCellWithTag(int32_t tag);
    /// Makes all cells anew. They keep their values.
    void takeAttributesFromPrototype();
    ZKSize getCellSize() const;
    /// What that many cells need, as large as they are now.
    ZKSize getSizeForCells(float columns, float rows) const;

    // -- For the designer: the same, but they can be undone

    void _editPrototype(ZKControl* prototype);
    void _editMatrixMode(int32_t mode);
    void _editMatrixSize(ZKSize size);
    void _editIntercellSpacing(ZKSize spacing);

    // -- As a control

    void setIntValue(int32_t value) override;
    void setObjectValue(ZKObject* object) override;
    ZKObject* getObjectValue() override;
    void setIsEnabled(bool isEnabled) override;
    void performAction(ZKAction* action) override;
    void resizeSubviewsWithOldSize(ZKSize oldSize, ZKSize newSize) override;

private:
    void _editMatrixAndFrameSize(ZKSize size, ZKSize frameSize);
    int32_t getColumnCount() const;
    int32_t getRowCount() const;
    int32_t getTagOfCell(int32_t index) const;

    ZKRef<ZKControl> _prototype;
    ZKSize _matrixSize{1, 1};
    ZKSize _intercellSpacing{1, 1};
    int32_t _matrixMode = Forward;
};
