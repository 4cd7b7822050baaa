/*
 * Turns the key equivalents of a menu tree into a flat list and runs the matching item when such a
 * key goes down. The list is a snapshot, so a changed menu needs a new build before its keys
 * count. One table serves the whole program, and suspending it leaves the list in place.
 */
#include "ZKUserInterface/Application/ZKAccelerators.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>
#include <string_view>

namespace {

struct Accelerator {
    ZKRef<ZKEvent> key;
    ZKRef<ZKMenuItem> item;
};

struct AcceleratorTable {
    std::vector<Accelerator> accelerators;
    bool isSuspended = false;
};

AcceleratorTable& getTable() {
    // Never deleted, so it can still be used while other statics are destroyed at exit.
    static auto& table = *new AcceleratorTable;
    return table;
}

void collect(ZKMenu* menu, std::vector<Accelerator>& accelerators) {
    constexpr int32_t modifiers = ZKEvent::CommandKey | ZKEvent::ControlKey | ZKEvent::AltKey;
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems())) {
        // An item with a submenu only leads on to its children; a key of its own is not entered.
        if (item->hasSubmenu()) {
            collect(item->getSubmenu(), accelerators);
            continue;
        }
        ZKString* description = item->getKeyEquivalent();
        const auto key = description ? ZKEvent::parseKeyDescription(description) : ZKEvent::KeyDescription();
        if (key.isValid && key.flags & modifiers)
            accelerators.push_back(
                {ZKEvent::createKeyEvent(ZKEvent::KeyDown, nullptr, key.flags, key.character), item});
    }
}

} // namespace

namespace {

bool worksOnText(ZKString* actionName) {
    // A null name is not in this list, so such a command takes over the typed text.
    constexpr std::string_view names[] = {"ZKCut", "ZKCopy", "ZKPaste", "ZKDelete", "ZKSelectAll", "ZKUndo", "ZKRedo"};
    return actionName && std::ranges::find(names, actionName->getCStringView()) != std::end(names);
}

} // namespace

void ZKTakeTypedText(ZKString* actionName) {
    const ZKApplication* application = ZKApplication::getApplication();
    const ZKRef<ZKWindow> window = application ? application->getKeyWindow() : nullptr;
    if (window && window->isEditing() && !worksOnText(actionName))
        window->makeFirstResponder(window->getDefaultFirstResponder());
}

void ZKBuildAcceleratorTable(ZKMenu* menu) {
    std::vector<Accelerator> accelerators;
    collect(menu, accelerators);
    getTable().accelerators = std::move(accelerators);
}

// Also ends a suspension, as the whole table is replaced.
void ZKDestroyAcceleratorTable() { getTable() = {}; }
void ZKSuspendAcceleratorTable() { getTable().isSuspended = true; }
void ZKRestoreAcceleratorTable() { getTable().isSuspended = false; }

bool ZKPerformAccelerator(ZKEvent* event) {
    if (event->getType() != ZKEvent::KeyDown || getTable().isSuspended)
        return false;
    // The first match in menu order wins when two items share a key.
    for (const Accelerator& accelerator : getTable().accelerators) {
        if (!accelerator.key->isEqual(event))
            continue;
        const ZKRef<ZKMenuItem> item = accelerator.item; // its action may build the menu anew
        // Comes before the update, so that the item is judged by the state after the text was
        // taken.
        ZKTakeTypedText(item->getActionName());
        if (!item->getMenu() || item->getMenu()->getAutoenablesItems())
            item->update();
        if (item->isEnabled())
            item->performAction();
        // A disabled item still uses up the key. Returning at once also matters because the action
        // may have replaced the list this loop walks.
        return true;
    }
    return false;
}
