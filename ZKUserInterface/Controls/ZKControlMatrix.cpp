/*
 * Keeps a grid of subviews in step with a size, a spacing and a prototype, and turns the actions
 * of those subviews into one integer value or one forwarded action. A setter stores its field,
 * then lets updateCells settle the number and tags of the cells, layoutCells place them by their
 * order, or both in that sequence. Actions of the cells arrive in performAction, which reads the
 * tag and acts by mode. The edit methods register the former state for undo and then call the
 * ordinary setters.
 */
#include "ZKUserInterface/Controls/ZKControlMatrix.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKTextField.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(ZKControlMatrix)
    .toOne<&ZKControlMatrix::_prototype>("_prototype", "ZKControl")
    .field<&ZKControlMatrix::_matrixSize>("_matrixSize")
    .field<&ZKControlMatrix::_intercellSpacing>("_intercellSpacing")
    .field<&ZKControlMatrix::_matrixMode>("_matrixMode")
    .method<&ZKControlMatrix::_editPrototype>("_editPrototype")
    .method<&ZKControlMatrix::_editMatrixMode>("_editMatrixMode")
    .method<&ZKControlMatrix::_editMatrixSize>("_editMatrixSize")
    .method<&ZKControlMatrix::_editIntercellSpacing>("_editIntercellSpacing")
    .method<&ZKControlMatrix::takeAttributesFromPrototype>("takeAttributesFromPrototype");

namespace {

/// What the cells send to the matrix.
ZKString* getCellActionName() { return "ZKControlMatrixAction"_zk; }

// Documents may hold any number.
int32_t getCount(float size) {
    // Both limits matter to callers: the count is used as a divisor, so 0 and -3 give 1, and 5000
    // gives 1000.
    constexpr int32_t most = 1000;
    return std::clamp(ZKTruncate(size), 1, most);
}

} // namespace

void ZKControlMatrix::initObject() {
    Inherited::initObject();
    setFrame({0, 0, 100, 100});
    // The default size is 1 by 1, so a new matrix starts with one text field.
    _prototype = ZKNew<ZKTextField>();
    updateCells();
    layoutCells();
}

// -- Cells

int32_t ZKControlMatrix::getColumnCount() const { return getCount(_matrixSize.width); }

int32_t ZKControlMatrix::getRowCount() const {
    // Rows give way to columns, so the product stays within 10000: 300 columns leave room for 33
    // rows, and 1000 columns still for 10.
    constexpr int32_t mostCells = 10000;
    return std::min(getCount(_matrixSize.height), mostCells / getColumnCount());
}

void ZKControlMatrix::setPrototype(ZKControl* value) {
    ZKAssert(value);
    // Cells that exist stay copies of the former prototype. Only those added from here on follow
    // the new one, until takeAttributesFromPrototype makes all of them anew.
    _prototype = value;
    updateCells();
    layoutCells();
}

void ZKControlMatrix::setMatrixMode(int32_t mode) {
    _matrixMode = mode;
    // The wanted tags depend on the mode, but the number and places of the cells do not, so no
    // layout is needed.
    updateCells();
}

void ZKControlMatrix::setMatrixSize(float columns, float rows) {
    if (ZKSize{columns, rows} == _matrixSize)
        return;
    _matrixSize = {columns, rows};
    updateCells();
    layoutCells();
}

void ZKControlMatrix::setIntercellSpacing(float horizontal, float vertical) {
    if (ZKSize{horizontal, vertical} == _intercellSpacing)
        return;
    _intercellSpacing = {horizontal, vertical};
    layoutCells();
}

// By way of an archive, which knows all that belongs to the prototype.
ZKControl* ZKControlMatrix::makeCell() {
    ZKAssert(_prototype);
    const ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    archiver->setOutputFormat(ZKKeyValueArchiver::BinaryGraph);
    ZKData* archive = archiver->getDataForRootObject(_prototype);
    const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    auto* cell = archive ? ZKCast<ZKControl>(unarchiver->getRootObjectForData(archive)) : nullptr;
    if (!cell)
        return nullptr;
    // The copy may bring a responder and an action name from the prototype. Without a responder
    // the action goes up to the matrix, and performAction knows it by this name.
    cell->setResponder(nullptr);
    cell->setActionName(getCellActionName());
    return cell;
}

// Documents may leave the cells to the prototype. Others name the matrix as their responder: they would keep it alive,
// and reach it anyway, since it is their superview.
void ZKControlMatrix::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // A document without cells gets the full grid here. If it has some, but not the right number,
    // all are replaced and their values carried over.
    if (getSubviews()->getCount() != getColumnCount() * getRowCount())
        takeAttributesFromPrototype();
    for (ZKControl* cell : ZKEach<ZKControl>(getSubviews()))
        if (cell->getResponder() == this)
            cell->setResponder(nullptr);
}

// The 33rd cell and those after it have no bit.
int32_t ZKControlMatrix::getTagOfCell(int32_t index) const {
    if (_matrixMode != BitMask)
        return index;
    // The shift is unsigned because index 31 reaches the sign bit, and it stops there because
    // shifting 32 bits by 32 or more is undefined.
    return index < 32 ? static_cast<int32_t>(1U << index) : 0;
}

// A cell keeps its tag as long as that is wanted.
void ZKControlMatrix::updateCells() {
    const int32_t count = getColumnCount() * getRowCount();
    // Taking cells from the end leaves the others at their index.
    while (getSubviews()->getCount() > count)
        static_cast<ZKView*>(getSubviews()->getLastObject())->removeFromSuperview();
    while (getSubviews()->getCount() < count) {
        ZKControl* cell = makeCell();
        // Without this return the loop would never end, since the count can't grow when no copy
        // can be made.
        if (!cell)
            return;
        addSubview(cell);
    }
    std::vector<ZKControl*> remainingCells;
    for (ZKControl* cell : ZKEach<ZKControl>(getSubviews()))
        remainingCells.push_back(cell);
    // Each wanted tag claims the first cell that has it, so a second cell with the same tag stays
    // free for another one. Going from Radio to BitMask with tags 0, 1 and 2, the wanted tags are
    // 1, 2 and 4: two cells keep theirs, and the one with 0 gets 4.
    std::vector<int32_t> missingTags;
    for (int32_t index = 0; index < count; ++index) {
        const int32_t tag = getTagOfCell(index);
        const auto place = std::ranges::find_if(remainingCells, [=](ZKControl* cell) { return cell->getTag() == tag; });
        if (place != remainingCells.end())
            remainingCells.erase(place);
        else
            missingTags.push_back(tag);
    }
    for (size_t index = 0; index < std::min(remainingCells.size(), missingTags.size()); ++index)
        remainingCells[index]->setTag(missingTags[index]);
}

void ZKControlMatrix::layoutCells() {
    const ZKRect bounds = getBounds();
    const auto getSize = [](float room, int32_t count, float spacing) {
        // Whole sizes keep the cells on whole positions if the spacing is whole too. A width of
        // 100 with 3 columns and a spacing of 1 gives 98 / 3, so 32: the columns start at 0, 33
        // and 66, and 2 remain at the right. Spacing that exceeds the room gives 0, not a negative
        // size.
        return std::max(0.0f, std::floor((room - static_cast<float>(count - 1) * spacing) / static_cast<float>(count)));
    };
    const int32_t columnCount = getColumnCount();
    const float width = getSize(bounds.width, columnCount, _intercellSpacing.width);
    const float height = getSize(bounds.height, getRowCount(), _intercellSpacing.height);
    int32_t index = 0;
    for (ZKView* cell : ZKEach<ZKView>(getSubviews())) {
        // With 3 columns, index 4 lies in column 1 of row 1, both counted from 0.
        const auto column = static_cast<float>(index % columnCount);
        const auto row = static_cast<float>(index / columnCount);
        cell->setFrame(
            {column * (width + _intercellSpacing.width), row * (height + _intercellSpacing.height), width, height});
        ++index;
    }
}

ZKControl* ZKControlMatrix::getCellWithTag(int32_t tag) {
    // Tags need not be unique, as with the 0 of bit mask cells past the 32nd; the first match
    // wins.
    for (ZKControl* cell : ZKEach<ZKControl>(getSubviews()))
        if (cell->getTag() == tag)
            return cell;
    return nullptr;
}

void ZKControlMatrix::takeAttributesFromPrototype() {
    // The references keep the values alive while the cells they came from are removed.
    std::vector<ZKRef<ZKObject>> values;
    for (ZKControl* cell : ZKEach<ZKControl>(getSubviews()))
        values.emplace_back(cell->getObjectValue());
    removeAllSubviews();
    updateCells();
    layoutCells();
    // Values return by position, not by tag. Cells beyond the former number keep what the
    // prototype gave them.
    size_t index = 0;
    for (ZKControl* cell : ZKEach<ZKControl>(getSubviews()))
        if (index < values.size())
            cell->setObjectValue(values[index++]);
}

ZKSize ZKControlMatrix::getCellSize() const {
    const ZKRect bounds = getBounds();
    const auto getSize = [](float room, int32_t count, float spacing) {
        // Not rounded down as in layoutCells, so that getSizeForCells gives back the present
        // bounds for the present number of cells.
        return (room - spacing * static_cast<float>(count - 1)) / static_cast<float>(count);
    };
    return {getSize(bounds.width, getColumnCount(), _intercellSpacing.width),
            getSize(bounds.height, getRowCount(), _intercellSpacing.height)};
}

ZKSize ZKControlMatrix::getSizeForCells(float columns, float rows) const {
    const ZKSize cell = getCellSize();
    // There is one gap fewer than there are cells: a single column 100 wide with a spacing of 1
    // becomes 302 for three columns.
    return {columns * cell.width + (columns - 1) * _intercellSpacing.width,
            rows * cell.height + (rows - 1) * _intercellSpacing.height};
}

// Cells are placed from the new bounds alone, so rounding doesn't add up over many resizes.
void ZKControlMatrix::resizeSubviewsWithOldSize(ZKSize, ZKSize) { layoutCells(); }

// -- Value

void ZKControlMatrix::setIntValue(int32_t value) {
    if (_matrixMode != Radio && _matrixMode != BitMask)
        return;
    storeIntValue(value);
    // In Radio mode a value that no tag matches turns all cells off. In BitMask mode 5 turns on
    // the cells with tags 1 and 4, but not the one with 2.
    for (ZKControl* cell : ZKEach<ZKControl>(getSubviews()))
        cell->setIntValue(_matrixMode == Radio ? cell->getTag() == value : (cell->getTag() & value) != 0);
}

void ZKControlMatrix::setObjectValue(ZKObject* object) {
    // Null and objects of other classes leave the value as it is.
    if (object && object->isMemberOfClassWithName("ZKNumber"_zk))
        setIntValue(static_cast<ZKNumber*>(object)->getIntValue());
}

ZKObject* ZKControlMatrix::getObjectValue() { return ZKNumber::createWithInt(getIntValue()); }

void ZKControlMatrix::setIsEnabled(bool isEnabled) {
    Inherited::setIsEnabled(isEnabled);
    for (ZKControl* cell : ZKEach<ZKControl>(getSubviews()))
        cell->setIsEnabled(isEnabled);
}

void ZKControlMatrix::performAction(ZKAction* action) {
    if (!action->getName() || !action->getName()->isEqual(getCellActionName()))
        return Inherited::performAction(action);
    const int32_t tag = action->getTag();
    switch (_matrixMode) {
    case Forward:
        if (getActionName()) {
            // The receiver sees the matrix's name, while the tag still tells which cell it was.
            action->setName(getActionName());
            ZKRef<ZKResponder>(getTargetResponder())->performAction(action);
        }
        break;
    case Radio: {
        // Compared before setIntValue replaces the old value. Choosing the cell that is already on
        // sends nothing.
        const bool isChange = tag != getIntValue();
        setIntValue(tag); // also where the cell has let go of it
        if (isChange)
            sendAction();
        break;
    }
    case BitMask:
        // From 5, switching on tag 2 gives 7, and switching off tag 1 gives 4.
        setIntValue(action->getIntValue() != 0 ? getIntValue() | tag : getIntValue() & ~tag);
        sendAction();
        break;
    default: break;
    }
}

// -- For the designer

void ZKControlMatrix::_editPrototype(ZKControl* prototype) {
    registerUndo<&ZKControlMatrix::_editPrototype>(_prototype);
    setPrototype(prototype);
}

void ZKControlMatrix::_editMatrixMode(int32_t mode) {
    registerUndo<&ZKControlMatrix::_editMatrixMode>(_matrixMode);
    setMatrixMode(mode);
}

// The cells keep their size.
void ZKControlMatrix::_editMatrixSize(ZKSize size) {
    // The frame size must be worked out before the matrix size changes, because getCellSize
    // divides the frame by the current counts.
    _editMatrixAndFrameSize(size, getSizeForCells(size.width, size.height));
}

void ZKControlMatrix::_editMatrixAndFrameSize(ZKSize size, ZKSize frameSize) {
    const ZKRect frame = getFrame();
    // Both sizes are registered together, so undo restores the exact former frame and need not
    // derive it from the cells.
    registerUndo<&ZKControlMatrix::_editMatrixAndFrameSize>(_matrixSize, ZKSize{frame.width, frame.height});
    setMatrixSize(size.width, size.height);
    setFrameSize(frameSize);
}

void ZKControlMatrix::_editIntercellSpacing(ZKSize spacing) {
    registerUndo<&ZKControlMatrix::_editIntercellSpacing>(_intercellSpacing);
    setIntercellSpacing(spacing.width, spacing.height);
}
