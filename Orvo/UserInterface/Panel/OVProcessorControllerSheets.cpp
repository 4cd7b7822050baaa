#include "Orvo/UserInterface/Panel/OVProcessorController.h"

void OVProcessorController::sheetDidEnd() {
    if (_tabView && _tabView->getSelectedItemIndex() == EditorTab)
        tabViewDidSelectItem(_tabView, _tabView->getSelectedItem());
}
