/*
 * Keeps a row of tools with their subtools, remembers which is selected, and reports a choice by
 * notification and by an action to the responder. Selection is held as two indices, from which the
 * tool and subtool are looked up when needed. The geometry methods lay out cells of equal size
 * from the upper left corner, tools across and subtools down, and drawing and hit testing share
 * that layout. While the box is popped up, selecting another tool also renews the list of subtools
 * on the screen.
 */
#include "ZKUserInterface/Controls/ZKToolBox.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKResponder.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <cmath>

ZK_DESCRIBE(ZKToolBox);

ZKToolBoxTool* ZKToolBox::addTool(ZKImage* image, ZKString* toolTip, ZKDictionary* userInfo) {
    ZKAssertNamed(image, "image != 0");
    const ZKRef<ZKToolBoxTool> tool = ZKNew<ZKToolBoxTool>();
    tool->setImage(image);
    tool->setToolTip(toolTip);
    tool->setUserInfo(userInfo);
    _tools.add(tool);
    if (_tools.getCount() == 1)
        setSelectedToolIndex(0);
    return tool;
}

ZKToolBoxTool* ZKToolBox::getToolAtIndex(int32_t i) const {
    ZKAssert(i >= 0);
    ZKAssert(i < _tools->getCount());
    return _tools[i];
}

// -- Selection

void ZKToolBox::setSelectedSubtoolIndex(int32_t index) {
    // Only the lower limit is checked here, because the upper one depends on the selected tool.
    // getSelectedSubtool() checks it on reading and returns null for an index beyond the end.
    ZKAssert(index >= -1);
    _selectedSubtoolIndex = index;
}

ZKToolBoxTool* ZKToolBox::getSelectedTool() const {
    return _selectedToolIndex == -1 ? nullptr : getToolAtIndex(_selectedToolIndex);
}

// Another tool may have fewer subtools.
ZKToolBoxTool* ZKToolBox::getSelectedSubtool() const {
    const ZKToolBoxTool* tool = getSelectedTool();
    const bool isThere = tool && _selectedSubtoolIndex >= 0 && _selectedSubtoolIndex < tool->getSubtoolCount();
    return isThere ? tool->getSubtoolAtIndex(_selectedSubtoolIndex) : nullptr;
}

// Selecting a tool leaves the subtool index as it was, so both are set before observers are told.
void ZKToolBox::select(int32_t toolIndex, int32_t subtoolIndex) {
    setSelectedToolIndex(toolIndex);
    setSelectedSubtoolIndex(subtoolIndex);
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKToolBoxDidChooseToolNotification"_zk, this);
}

void ZKToolBox::selectToolWithActionName(ZKString* name) {
    // Tools without an action, or whose action has no name, never match.
    const auto sends = [=](const ZKToolBoxTool* tool) {
        ZKAction* action = tool->getAction();
        return action && action->getName() && action->getName()->isEqual(name);
    };
    // The first match wins, and a tool comes before its own subtools, which in turn come before
    // the next tool.
    for (int32_t index = 0; index < _tools.getCount(); ++index) {
        const ZKToolBoxTool* tool = _tools[index];
        if (sends(tool))
            return select(index, -1);
        for (int32_t subtool = 0; subtool < tool->getSubtoolCount(); ++subtool)
            if (sends(tool->getSubtoolAtIndex(subtool)))
                return select(index, subtool);
    }
}

void ZKToolBox::chooseSelectedTool() {
    // An observer or the responder may drop the last reference to the tool box while it is still
    // at work here.
    const ZKRef<ZKToolBox> self = this;
    // Posted before the tool is looked up, so an observer that changes the selection also changes
    // which action is sent.
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKToolBoxDidChooseToolNotification"_zk, this);
    const ZKRef<ZKToolBoxTool> tool = getSelectedSubtool() ? getSelectedSubtool() : getSelectedTool();
    // A subtool takes the place of its tool. If the one in question is disabled, the notification
    // has gone out but no action follows.
    const ZKRef<ZKAction> action = tool && tool->isEnabled() ? tool->getAction() : nullptr;
    if (const ZKRef<ZKResponder> responder = _responder; responder && action)
        responder->performAction(action);
}

void ZKToolBox::sendActionNamed(ZKString* name) {
    if (const ZKRef<ZKResponder> responder = _responder)
        responder->performAction(ZKAction::actionWithName(name));
}

// -- Places

ZKSize ZKToolBox::getRowSize() const {
    // Three tools in cells of 20 by 20 make a row of 60 by 20.
    return {_cellSize.width * static_cast<float>(_tools.getCount()), _cellSize.height};
}

ZKSize ZKToolBox::getColumnSize() const {
    const ZKToolBoxTool* tool = getSelectedTool();
    // The height is 0 without a selected tool or without subtools.
    return {_cellSize.width, _cellSize.height * static_cast<float>(tool ? tool->getSubtoolCount() : 0)};
}

ZKRect ZKToolBox::getToolRect(int32_t index) const {
    return {static_cast<float>(index) * _cellSize.width, 0, _cellSize.width, _cellSize.height};
}

ZKRect ZKToolBox::getSubtoolRect(int32_t index) const {
    return {0, static_cast<float>(index) * _cellSize.height, _cellSize.width, _cellSize.height};
}

int32_t ZKToolBox::getToolIndexAtPoint(ZKPoint point) const {
    const ZKSize row = getRowSize();
    // The test against the row keeps the division within the tools: with three cells of 20, x = 45
    // gives 2.25, truncated to index 2.
    return ZKPointInRect(point, {0, 0, row.width, row.height}) ? ZKTruncate(point.x / _cellSize.width) : -1;
}

int32_t ZKToolBox::getSubtoolIndexAtPoint(ZKPoint point) const {
    const ZKSize column = getColumnSize();
    // The same downwards, against the subtools of the selected tool only.
    return ZKPointInRect(point, {0, 0, column.width, column.height}) ? ZKTruncate(point.y / _cellSize.height) : -1;
}

// -- Drawing

namespace {

void drawTool(const ZKToolBoxTool* tool, ZKRect cell, bool isSelected) {
    constexpr int32_t borderStyle = 4;
    ZKAssert(tool->getImage());
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    appearance->drawControl(context, ZKAppearance::PushButton, cell, borderStyle, isSelected, tool->isEnabled(), false,
                            false);
    // Drawn after the button, which would otherwise cover the image. The last argument tells
    // whether the tool has subtools.
    appearance->drawToolImage(context, cell, tool->getImage(), tool->isEnabled(), isSelected,
                              tool->getSubtoolCount() > 0);
}

} // namespace

void ZKToolBox::drawTools() {
    for (int32_t index = 0; index < _tools.getCount(); ++index)
        drawTool(_tools[index], getToolRect(index), index == _selectedToolIndex);
}

void ZKToolBox::drawSubtools(int32_t toolIndex) {
    // Needs the index of an existing tool, as getToolAtIndex() asserts the range and -1 is not
    // accepted. The highlight follows _selectedSubtoolIndex, whichever tool is passed.
    const ZKToolBoxTool* tool = getToolAtIndex(toolIndex);
    for (int32_t index = 0; index < tool->getSubtoolCount(); ++index)
        drawTool(tool->getSubtoolAtIndex(index), getSubtoolRect(index), index == _selectedSubtoolIndex);
    // Flat buttons have no edge that would part the list from what lies below it.
    if (ZKAppearance* appearance = ZKAppearance::getCurrentAppearance(); appearance->isFlat())
        appearance->drawBorder(ZKGraphicsContext::getCurrentContext(), ZKAppearance::BlackBorder,
                               {0, 0, _cellSize.width, _cellSize.height * static_cast<float>(tool->getSubtoolCount())});
}
