// How a tool box pops up: a row of tools in a window of its own, and the subtools of the selected one in another below.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKResponder.h"
#include "ZKUserInterface/Controls/ZKToolBox.h"
#include "ZKUserInterface/Controls/ZKToolBoxWorkerView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

// Lives on the stack of popUp(), and its windows are on the screen no longer than that. The
// constructor shows them, followPointer() runs the choice, and the destructor closes them.
class ZKToolBox::Palette {
public:
    Palette(ZKToolBox* toolBox, ZKPoint origin);
    ~Palette();
    Palette(const Palette&) = delete;
    Palette& operator=(const Palette&) = delete;

    void showSubtools();
    /// Until the button is released. False when the user has pressed Escape instead, or gone to another workspace.
    bool followPointer();

private:
    struct Pane {
        Pane(ZKToolBox* toolBox, bool showsSubtools);
        void setFrame(ZKPoint origin, ZKSize size);

        ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
        ZKRef<ZKToolBoxWorkerView> view = ZKNew<ZKToolBoxWorkerView>();
    };

    // Not retained: popUp() holds a reference to the tool box for as long as the palette exists.
    ZKToolBox* _toolBox;
    Pane _row;
    Pane _column;
};

ZKToolBox::Palette::Pane::Pane(ZKToolBox* toolBox, bool showsSubtools) {
    window->initWithStyleMask(ZKWindow::Menu);
    view->setToolBox(toolBox, showsSubtools);
    window->addSubview(view);
}

void ZKToolBox::Palette::Pane::setFrame(ZKPoint origin, ZKSize size) {
    view->setFrame({0, 0, size.width, size.height});
    view->setNeedsDisplay();
    window->setContentRect({origin.x, origin.y, size.width, size.height});
}

ZKToolBox::Palette::Palette(ZKToolBox* toolBox, ZKPoint origin)
    : _toolBox(toolBox), _row(toolBox, false), _column(toolBox, true) {
    // The row has to be placed before showSubtools(), which reads the frame of its window.
    _row.setFrame(origin, toolBox->getRowSize());
    _row.window->makeKeyAndOrderFront();
    showSubtools();
}

ZKToolBox::Palette::~Palette() {
    for (const Pane* pane : {&_column, &_row}) {
        pane->view->hideToolTip();
        pane->window->close();
        pane->view->removeFromSuperview();
    }
}

void ZKToolBox::Palette::showSubtools() {
    const ZKToolBoxTool* tool = _toolBox->getSelectedTool();
    if (!tool)
        return;
    // Closed before anything else, so that a tool without subtools does not leave the former
    // tool's list standing.
    if (_column.window->isVisible())
        _column.window->close();
    if (tool->getSubtoolCount() == 0)
        return;
    const ZKRect row = _row.window->getFrame();
    // The list hangs below its tool: with the row at (100, 50), cells of 20 and tool 2 selected,
    // it starts at (140, 70).
    _column.setFrame({row.x + _toolBox->getToolRect(_toolBox->getSelectedToolIndex()).x, row.y + row.height},
                     _toolBox->getColumnSize());
    _column.window->makeKeyAndOrderFront();
}

bool ZKToolBox::Palette::followPointer() {
    while (const ZKRef<ZKEvent> event = _row.view->waitForNextEvent()) {
        if (event->getType() == ZKEvent::MouseUp)
            return true;
        if (event->getType() == ZKEvent::KeyDown && event->getKeySequence() &&
            event->getKeySequence()->isEqual("\x1B"_zk))
            return false;
        if (event->getType() != ZKEvent::MouseMoved)
            continue;
        const ZKPoint point = event->getMouseLocation();
        // The list of subtools has the first claim on the point, and the row is asked only if the
        // list is hidden or did not take it.
        if (!_column.window->isVisible() || !_column.view->selectToolAtPoint(point))
            _row.view->selectToolAtPoint(point);
    }
    return false;
}

void ZKToolBox::setSelectedToolIndex(int32_t index) {
    ZKAssert(index >= 0);
    ZKAssert(index < _tools->getCount());
    // Set before the palette is called, as showSubtools() reads the selection from the tool box.
    _selectedToolIndex = index;
    if (_palette)
        _palette->showSubtools();
}

void ZKToolBox::popUp(ZKView* view, ZKEvent* event) {
    const ZKRef<ZKToolBox> self = this;
    // Also stops a second call while the first is still following the pointer.
    if (_palette || _tools.isEmpty())
        return;
    sendActionNamed("ZKToolBoxWillOpen"_zk);
    ZKPoint origin = event->getMouseLocation();
    if (view) {
        origin = view->convertPointToScreen({0, 0});
    } else { // the selected tool comes to lie under the pointer
        const float left = _selectedToolIndex == -1 ? 0 : getToolRect(_selectedToolIndex).x;
        // With tool 2 selected, cells of 20 and the pointer at (200, 100), the origin is (150,
        // 90), so that tool spans x from 190 to 210.
        origin = {origin.x - left - _cellSize.width / 2, origin.y - _cellSize.height / 2};
    }
    const int32_t formerTool = _selectedToolIndex;
    const int32_t formerSubtool = _selectedSubtoolIndex;
    // Releasing the button without touching a subtool thus chooses the tool itself.
    setSelectedSubtoolIndex(-1);
    bool isChosen = false;
    {
        Palette palette(this, origin);
        _palette = &palette;
        // Runs before the palette is destroyed, so setSelectedToolIndex() cannot reach it while
        // its windows are closing.
        const ZKScopeExit end([this] { _palette = nullptr; });
        isChosen = palette.followPointer();
    }
    if (!isChosen) {
        // Assigned directly because the former index may be -1, which setSelectedToolIndex() does
        // not accept.
        _selectedToolIndex = formerTool;
        _selectedSubtoolIndex = formerSubtool;
    }
    sendActionNamed("ZKToolBoxDidClose"_zk);
    // The action comes last, when the windows are closed and the responder has been told so.
    if (isChosen)
        chooseSelectedTool();
}
