/*
 * Loads its view from the user interface document and writes the appearance held by the display
 * group to a folder that the user picks.
 */
#include "ZKUserInterface/Appearances/ZKVectorAppearanceEditor.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKVectorAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKVectorAppearanceEditor)
    .field<&ZKVectorAppearanceEditor::_displayGroup>("_displayGroup")
    .method<&ZKVectorAppearanceEditor::saveAs>("saveAs");

void ZKVectorAppearanceEditor::editAppearance(ZKVectorAppearance*) {
    getView();
    ZKNotImplemented();
}

void ZKVectorAppearanceEditor::loadView() { loadViewFromUserInterface("ZKVectorAppearanceEditor"_zk); }

void ZKVectorAppearanceEditor::saveAs(ZKAction*) {
    ZKList* types = ZKList::createWithObjects(ZKAppearance::getFileType());
    ZKFilePath* path = ZKApplication::getApplication()->runSavePanel(nullptr, types);
    auto* appearance = ZKCast<ZKVectorAppearance>(_displayGroup ? _displayGroup->getObject() : nullptr);
    // Needs both: without a path from the panel, or without a vector appearance in the group,
    // nothing is written.
    if (path && appearance)
        appearance->writeToFolder(path);
}
