/*
 * Draws either the tools or the subtools of one tool box, depending on a flag, and moves the
 * selection in that box as the pointer moves. Selection is stored in the box, not here, so that
 * views sharing the box agree on it. A changed selection is drawn at once, and then the tool tip
 * follows it.
 */
#include "ZKUserInterface/Controls/ZKToolBoxWorkerView.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKToolBoxWorkerView);

void ZKToolBoxWorkerView::setToolBox(ZKToolBox* toolBox, bool showsSubtools) {
    _toolBox = toolBox;
    _showsSubtools = showsSubtools;
}

void ZKToolBoxWorkerView::drawRect(ZKRect) {
    ZKAssert(_toolBox);
    if (!_showsSubtools)
        _toolBox->drawTools();
    else if (_toolBox->getSelectedTool())
        _toolBox->drawSubtools(_toolBox->getSelectedToolIndex());
}

bool ZKToolBoxWorkerView::selectToolAtPoint(ZKPoint pointOnScreen) {
    ZKAssert(_toolBox);
    const ZKPoint point = convertPointFromScreen(pointOnScreen);
    const int32_t index =
        _showsSubtools ? _toolBox->getSubtoolIndexAtPoint(point) : _toolBox->getToolIndexAtPoint(point);
    // A subtool index of -1 is passed on and clears the selection, while beside the tools the last
    // one stays selected.
    if (_showsSubtools)
        selectSubtool(index);
    else if (index != -1)
        selectTool(index);
    // Also true over a disabled tool, though that isn't selected.
    return index != -1;
}

// Over a disabled tool the selected one stays.
void ZKToolBoxWorkerView::selectTool(int32_t index) {
    if (index != _toolBox->getSelectedToolIndex() && _toolBox->getToolAtIndex(index)->isEnabled()) {
        // The subtool index counts within the former tool and would mean nothing for the new one.
        _toolBox->setSelectedSubtoolIndex(-1);
        _toolBox->setSelectedToolIndex(index);
        setNeedsDisplay();
        displayIfNeeded();
    }
    // Asks for the selected tool and not for the one at the index, so that over a disabled tool
    // the tip still belongs to the selected one.
    if (const ZKToolBoxTool* selected = _toolBox->getSelectedTool())
        showToolTipOfTool(selected, _toolBox->getToolRect(_toolBox->getSelectedToolIndex()));
}

void ZKToolBoxWorkerView::selectSubtool(int32_t index) {
    if (index != _toolBox->getSelectedSubtoolIndex()) {
        _toolBox->setSelectedSubtoolIndex(index);
        setNeedsDisplay();
        displayIfNeeded();
    }
    if (const ZKToolBoxTool* selected = _toolBox->getSelectedSubtool())
        showToolTipOfTool(selected, _toolBox->getSubtoolRect(index));
}

void ZKToolBoxWorkerView::showToolTipOfTool(const ZKToolBoxTool* tool, ZKRect cell) {
    if (!showsToolTips())
        return;
    // Without a text the tip of the former tool has to go, or it would seem to describe this one.
    if (tool->getToolTip())
        showToolTip(tool->getToolTip(), AtBottomRight, cell);
    else
        hideToolTip();
}
