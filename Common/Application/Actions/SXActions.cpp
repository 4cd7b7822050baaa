/*
 * Fills the shared action pool from the command tables that SXGetCommandGroups gives out. Each new
 * group goes in first and its commands follow, every one with the parameters and key events that
 * its traits ask for. The short cuts are loaded last, once the pool knows all the actions they can
 * refer to.
 */
#include "Common/Application/Actions/SXActions.h"

#include "Common/Application/Actions/SXCommand.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKEvent.h"

namespace {

// Null stays null, so a group without a parent and a command without a key reach the pool as such.
ZKString* nameOf(const char* text) { return text ? ZKString::createStaticWithConstCString(text) : nullptr; }

// The traits decide what goes in. Panorama, with Value and Channel from -1 to 1, gets value 1,
// channel 0, minValue -1 and maxValue 1, but no index.
ZKDictionary* getParameters(const SXCommand& command) {
    ZKRef<ZKDictionary> parameters = ZKNew<ZKDictionary>();
    if (command.traits & SXCommand::Value)
        parameters->setObjectForKey(ZKNumber::createWithFloat(1), "value"_zk);
    if (command.traits & SXCommand::Channel)
        parameters->setObjectForKey(ZKNumber::createWithInt(0), "channel"_zk);
    if (command.traits & SXCommand::Index)
        parameters->setObjectForKey(ZKNumber::createWithInt(0), "index"_zk);
    // Traits such as DoesNotRepeat alone add no parameter, and the pool then gets null in place of
    // an empty dictionary.
    if (parameters->getCount() == 0)
        return nullptr;
    if (command.traits & SXCommand::Value) {
        parameters->setObjectForKey(ZKNumber::createWithFloat(command.minimum), "minValue"_zk);
        parameters->setObjectForKey(ZKNumber::createWithFloat(command.maximum), "maxValue"_zk);
        parameters->setObjectForKey(ZKNumber::createWithFloat(command.wheelMaximum), "maxWheelValue"_zk);
    }
    // The local reference ends here; autorelease keeps the dictionary alive for the caller, who
    // has to retain it to keep it longer.
    return parameters.autorelease();
}

/// Null for presses and their repetitions.
ZKList* getEventTypes(const SXCommand& command) {
    ZKNumber* const press = ZKNumber::createWithInt(ZKEvent::KeyDown);
    // Tested first, so a command with both traits still hears the key go up.
    if (command.traits & SXCommand::HearsRelease)
        return ZKList::createWithObjects(press, ZKNumber::createWithInt(ZKEvent::KeyUp));
    return command.traits & SXCommand::DoesNotRepeat ? ZKList::createWithObjects(press) : nullptr;
}

} // namespace

void SXRegisterActions() {
    ZKActionPool* pool = ZKActionPool::getSharedActionPool();
    for (const SXCommandGroup& group : SXGetCommandGroups()) {
        // A known group is skipped with all its commands, so a second call adds nothing twice.
        if (!group.identifier || pool->getGroupWithIdentifier(nameOf(group.identifier)))
            continue; // in the menu bar alone, or here since an earlier launch
        // The calls below name no group, so this one has to come right before the actions that
        // belong to it.
        pool->addGroup(nameOf(group.identifier), ZKLocalizedString(group.title, "Preferences"), nameOf(group.parent));
        for (const SXCommand& command : group.commands)
            pool->addActionWithInfoAndEventTypes(nameOf(command.name), ZKLocalizedString(command.title, "Preferences"),
                                                 nameOf(command.key), getParameters(command), getEventTypes(command));
    }
    ZKShortCutHandler::getSharedShortCutHandler()->loadActionPoolShortCuts(pool);
}
