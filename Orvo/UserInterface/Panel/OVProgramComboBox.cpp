/*
 * Builds a menu from the folder trees of the registered soundbanks. createMenu opens the archive
 * of each soundbank and hands its root folder to createItem, which calls itself for each
 * subfolder. A folder without subfolders becomes a choice: its item carries the folder under
 * "path" and sends its action to this control. Soundbanks whose archive does not open are left
 * out.
 */
#include "Orvo/UserInterface/Panel/OVProgramComboBox.h"

#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"

ZK_DESCRIBE(OVProgramComboBox);

ZKFont* OVProgramComboBox::getFont() {
    ZKFont* font = Inherited::getFont();
    return font ? font : getAppearance()->getUserFont();
}

// The folders of a single soundbank need no menu of their own.
ZKMenu* OVProgramComboBox::createMenu() {
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
    registry->lookForSoundbanks(); // sessions keep only sounds of those that are mounted
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    for (OVSoundbank* soundbank : ZKEach<OVSoundbank>(registry->getSoundbanks()))
        if (ZKFileArchive* archive = soundbank->openFileArchive())
            menu->addItem(createItem(soundbank->getTitle(), archive->getRootFilePath()));
    // With one soundbank its title level is dropped and its submenu becomes the menu. That submenu
    // is null if the root has no folders, hence the null test before the return.
    if (menu->getNumberOfItems() == 1)
        menu = menu->getItemAtIndex(0)->getSubmenu();
    return menu && menu->getNumberOfItems() > 0 ? menu.autorelease() : nullptr;
}

ZKRef<ZKMenuItem> OVProgramComboBox::createItem(ZKString* title, ZKFilePath* folder) {
    ZKRef<ZKMenuItem> item = ZKNew<ZKMenuItem>();
    item->setTitle(title ? title : ""_zk);
    for (ZKFilePath* child : ZKEach<ZKFilePath>(folder->getDirectoryContent())) {
        // Files are passed over, and the submenu is made at the first folder. An item that still
        // has none after the loop is therefore an innermost folder.
        if (!child->isDirectory())
            continue;
        if (!item->getSubmenu())
            item->setSubmenu(ZKNew<ZKMenu>());
        item->getSubmenu()->addItem(createItem(child->getLastPathComponent(), child));
    }
    if (!item->getSubmenu()) {
        item->getUserInfo()->setObjectForKey(folder, "path"_zk);
        item->setActionName("chooseDefaultProgram"_zk);
        item->setResponder(this);
    }
    return item;
}
