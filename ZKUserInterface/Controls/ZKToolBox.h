#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Controls/ZKToolBoxTool.h"

/// A row of tools, one of which is in use. It is shown by a ZKToolBoxView, or pops up at the pointer.
///
/// Whoever uses the tools is told with "ZKToolBoxDidChooseToolNotification", and by the action of the tool.
class ZKToolBox : public ZKObject {
    ZK_OBJECT(ZKToolBox, ZKObject)
public:
    /// The first one is selected at once.
    ZKToolBoxTool* addTool(ZKImage* image, ZKString* toolTip, ZKDictionary* userInfo);
    ZKList* getTools() const { return _tools; }
    ZKToolBoxTool* getToolAtIndex(int32_t index) const;
    /// Gets the actions.
    void setResponder(ZKResponder* responder) { _responder = responder; }

    // -- Selection; -1 and null for none

    void setSelectedToolIndex(int32_t index);
    int32_t getSelectedToolIndex() const { return _selectedToolIndex; }
    void setSelectedSubtoolIndex(int32_t index);
    int32_t getSelectedSubtoolIndex() const { return _selectedSubtoolIndex; }
    ZKToolBoxTool* getSelectedTool() const;
    ZKToolBoxTool* getSelectedSubtool() const;
    /// Tells that the tool was chosen, but sends no action. Does nothing when no tool has that one.
    void selectToolWithActionName(ZKString* name);
    void chooseSelectedTool();

    /// Lets the user choose while the button is held: over the view, or at the event's place without one.
    void popUp(ZKView* view, ZKEvent* event);

    // -- Places and drawing, from the upper left corner on. An index of -1 stands for no tool.

    ZKSize getCellSize() const { return _cellSize; }
    ZKSize getRowSize() const;
    ZKSize getColumnSize() const;
    ZKRect getToolRect(int32_t index) const;
    ZKRect getSubtoolRect(int32_t index) const;
    int32_t getToolIndexAtPoint(ZKPoint point) const;
    int32_t getSubtoolIndexAtPoint(ZKPoint point) const;
    void drawTools();
    void drawSubtools(int32_t toolIndex);

private:
    class Palette;

    void select(int32_t toolIndex, int32_t subtoolIndex);
    void sendActionNamed(ZKString* name);

    ZKListOf<ZKToolBoxTool> _tools;
    ZKRef<ZKResponder> _responder;
    int32_t _selectedToolIndex = -1;
    int32_t _selectedSubtoolIndex = -1;
    ZKSize _cellSize{20, 20};
    Palette* _palette = nullptr; ///< while it is popped up
};
