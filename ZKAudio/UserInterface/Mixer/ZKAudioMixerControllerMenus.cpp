// The menus that all strips of the mixer's window share.

#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/Processing/ZKAudioSampleFormat.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMixerController.h"
#include "ZKAudio/UserInterface/Mixer/ZKCrashedPlugInAlert.h"
#include "ZKAudio/UserInterface/Mixer/ZKMixerControllerEffectMenuItem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"

namespace {

/// The buttons that show it send actions of their own.
ZKRef<ZKMenu> createMenu(ZKList* titles) {
    // Items keep the order of the titles and share one action name. They get no responder, which
    // is why such a menu doesn't hold the controller.
    ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    for (ZKString* title : ZKEach<ZKString>(titles))
        menu->addItemWithTitle(title, "ZKAudioMixerControllerComponentAction"_zk);
    return menu;
}

ZKString* localized(const char* text) { return ZKLocalizedString(text, "AudioMixer"); }

} // namespace

// -- Channels, formats and equalizers

void ZKAudioMixerController::updateInputMenu() {
    // Without a mixer there is a single channel to choose. The menu is a new object each time, so
    // strips have to ask getInputMenu again instead of keeping the old one.
    _inputMenu = createMenu(_mixer ? _mixer->getInChannelStringValues() : ZKList::createWithObjects("1"_zk));
}

void ZKAudioMixerController::updateOutputMenus() {
    // Two menus, one from the single-channel list and one from the pairs. Without a mixer both
    // offer just "1-2".
    _outputMenu = createMenu(_mixer ? _mixer->getOutChannelStringValues() : ZKList::createWithObjects("1-2"_zk));
    _stereoOutputMenu =
        createMenu(_mixer ? _mixer->getOutChannelPairStringValues() : ZKList::createWithObjects("1-2"_zk));
}

void ZKAudioMixerController::updateEqualizerTypeMenu() {
    // The first title is a space, so the item is there to be chosen but shows no text.
    _equalizerTypeMenu = createMenu(
        ZKList::createWithObjects(" "_zk, localized("High Shelf"), localized("Peak"), localized("Low Shelf")));
}

void ZKAudioMixerController::updateFormatMenu() {
    _formatMenu = createMenu(ZKList::createWithObjects(localized("Mono"), localized("Stereo")));
}

// -- Plug-ins

bool ZKAudioMixerController::isMonoEffectPlugIn(ZKAudioPlugInDescription* description) {
    // Disabled plug-ins are refused here and in the other filters, so they don't appear in the
    // menus of the strips.
    return description->isEnabled() && description->supportsChannelFormats(ZKAudioMono, ZKAudioMono);
}

bool ZKAudioMixerController::isStereoEffectPlugIn(ZKAudioPlugInDescription* description) {
    return description->isEnabled() && description->supportsChannelFormats(ZKAudioStereo, ZKAudioStereo);
}

bool ZKAudioMixerController::isAuxEffectPlugIn(ZKAudioPlugInDescription* description) {
    // The output has to be stereo, while the input may be mono or stereo. A plug-in that supports
    // nothing but mono to mono is refused.
    return isStereoEffectPlugIn(description) ||
           (description->isEnabled() && description->supportsChannelFormats(ZKAudioMono, ZKAudioStereo));
}

bool ZKAudioMixerController::isMonoInstrumentPlugIn(ZKAudioPlugInDescription* description) {
    // An instrument may take no input at all, or have the same formats as a mono effect. One that
    // goes from no channels to mono passes by the second condition.
    return isMonoEffectPlugIn(description) ||
           (description->isEnabled() && description->supportsChannelFormats(ZKAudioNoChannels, ZKAudioMono));
}

bool ZKAudioMixerController::isStereoInstrumentPlugIn(ZKAudioPlugInDescription* description) {
    return isStereoEffectPlugIn(description) ||
           (description->isEnabled() && description->supportsChannelFormats(ZKAudioNoChannels, ZKAudioStereo));
}

ZKMenu* ZKAudioMixerController::getInsertMenu(int32_t channelFormat) const {
    // Formats other than mono get the stereo menu. The result is null until updateEffectMenus has
    // run, and again after breakResponderChain.
    return channelFormat == ZKAudioMono ? _monoInsertMenu : _stereoInsertMenu;
}

ZKMenu* ZKAudioMixerController::getInstrumentMenu(int32_t channelFormat) const {
    return channelFormat == ZKAudioMono ? _monoInstrumentMenu : _stereoInstrumentMenu;
}

void ZKAudioMixerController::updateEffectMenus() {
    // Must come before the menus are filled, since the filters ask isEnabled and would otherwise
    // still let crashed plug-ins in.
    ZKDisableCrashedPlugIns();
    // One tree serves all three menus, and the filters make the difference.
    const ZKRef<ZKDictionary> effects = ZKAudioPlugInDescription::getEffectMenuDictionary();
    ZKString* actionName = "ZKAudioMixerChoosePlugIn"_zk;
    updatePlugInMenu(_monoInsertMenu, effects, isMonoEffectPlugIn, actionName);
    updatePlugInMenu(_stereoInsertMenu, effects, isStereoEffectPlugIn, actionName);
    updatePlugInMenu(_auxEffectMenu, effects, isAuxEffectPlugIn, actionName);
}

// Crashed plug-ins aren't disabled here. openWindow and plugInsDidChange call updateEffectMenus
// first, and a new caller should keep that order.
void ZKAudioMixerController::updateInstrumentMenus() {
    const ZKRef<ZKDictionary> instruments = ZKAudioPlugInDescription::getInstrumentMenuDictionary();
    ZKString* actionName = "ZKAudioMixerChooseInstrumentPlugIn"_zk;
    updatePlugInMenu(_monoInstrumentMenu, instruments, isMonoInstrumentPlugIn, actionName);
    updatePlugInMenu(_stereoInstrumentMenu, instruments, isStereoInstrumentPlugIn, actionName);
}

// The first item stands for no plug-in. A menu that the user is looking at stays as it is.
void ZKAudioMixerController::updatePlugInMenu(ZKRef<ZKMenu>& menu, ZKDictionary* tree, PlugInFilter filter,
                                              ZKString* actionName) {
    // The reference is to a member, so this replaces the old menu instead of changing it.
    menu = ZKNew<ZKMenu>();
    menu->setAutoenablesItems(false);
    // It has no description but the same action and responder as the others, so choosing it takes
    // the same way to the slot through forwardPlugInChoice.
    const ZKRef<ZKMixerControllerEffectMenuItem> none = ZKNew<ZKMixerControllerEffectMenuItem>();
    none->setActionName(actionName);
    none->setResponder(this);
    menu->addItem(none);
    addPlugInMenuItems(menu, tree, this, filter, actionName);
    // Submenus can be judged only when everything is in place, since the filter may have refused
    // all of their plug-ins.
    removeEmptySubmenus(menu);
}

// Follows the nesting of the tree by calling itself for each dictionary, with the same responder,
// filter and action name at each depth.
void ZKAudioMixerController::addPlugInMenuItems(ZKMenu* menu, ZKDictionary* tree, ZKResponder* responder,
                                                PlugInFilter filter, ZKString* actionName) {
    for (ZKString* title : ZKEach<ZKString>(tree->getKeys())) {
        // The value under a title is either a dictionary or a description, and asking for the
        // wrong type gives null. After a dictionary the code below therefore finds no description
        // and goes on to the next title.
        if (auto* subtree = tree->getObjectForKey<ZKDictionary>(title)) {
            const ZKRef<ZKMenu> submenu = ZKNew<ZKMenu>();
            submenu->setAutoenablesItems(false);
            addPlugInMenuItems(submenu, subtree, responder, filter, actionName);
            menu->addItemWithTitle(title, nullptr)->setSubmenu(submenu);
        }
        auto* description = tree->getObjectForKey<ZKAudioPlugInDescription>(title);
        // A null filter is allowed and lets each description through.
        if (!description || (filter && !filter(description)))
            continue;
        const ZKRef<ZKMixerControllerEffectMenuItem> item = ZKNew<ZKMixerControllerEffectMenuItem>();
        item->setPlugInDescription(description);
        // The item shows the title of the description, not the key it was found under.
        item->setTitle(description->getTitle());
        item->setActionName(actionName);
        item->setResponder(responder);
        menu->addItem(item);
    }
}

void ZKAudioMixerController::removeEmptySubmenus(ZKMenu* menu) {
    // Backwards, so that removing an item doesn't move those still to be visited.
    for (int32_t index = menu->getNumberOfItems(); index-- > 0;) {
        ZKMenuItem* item = menu->getItemAtIndex(index);
        if (!item->hasSubmenu())
            continue;
        // Inner menus are cleared first, so a chain of empty ones disappears as a whole. If
        // "Effects" holds nothing but an empty "Delays", then "Delays" goes first, which leaves
        // "Effects" empty and has it removed as well.
        removeEmptySubmenus(item->getSubmenu());
        if (item->getSubmenu()->getNumberOfItems() == 0)
            menu->removeItem(item);
    }
}
