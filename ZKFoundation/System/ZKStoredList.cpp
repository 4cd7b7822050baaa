/*
 * Keeps a list of objects in the preferences that several programs may change. `write` compares
 * three states: `_known`, the objects as last seen here, the present ones, and the stored ones.
 * Only what was added, changed or removed here is carried into the stored list, so the other
 * programs' entries survive.
 */
#include "ZKFoundation/System/ZKStoredList.h"

#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <algorithm>

namespace {

// The archived bytes serve for comparing: an object counts as changed when they differ.
std::string getContent(ZKObject* object) {
    const ZKLockedBytes bytes(ZKNew<ZKArchiver>()->getDataForRootObject(object));
    return {bytes.begin(), bytes.end()};
}

ZKObject* createObject(const std::string& content) {
    return ZKNew<ZKUnarchiver>()->getRootObjectForData(
        ZKData::createWithBytes(content.data(), static_cast<int32_t>(content.size())));
}

} // namespace

ZKStoredList::Entries ZKStoredList::describe(ZKList* objects) const {
    Entries entries;
    for (ZKObject* object : ZKEach<ZKObject>(objects)) {
        std::string content = getContent(object);
        // Without `_identify` the content is the identity, so an edited object gets a new one.
        std::string identity = _identify ? _identify(object) : content;
        entries.push_back({object, std::move(content), std::move(identity)});
    }
    return entries;
}

// Compares addresses, not contents, so an object edited in place is still recognised. Callers must
// therefore pass the same objects again, not copies.
const ZKStoredList::Entry* ZKStoredList::findObject(const Entries& entries, const ZKObject* object) {
    const auto found = std::ranges::find(entries, object, [](const Entry& entry) { return entry.object.get(); });
    return found == entries.end() ? nullptr : &*found;
}

ZKList* ZKStoredList::read() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* stored = preferences ? ZKCast<ZKList>(preferences->getStoredObjectForKey(_key)) : nullptr;
    _known.clear();
    if (!stored)
        return nullptr;
    ZKRef<ZKList> objects = ZKNew<ZKList>();
    // The caller gets copies, so editing them leaves the objects in the preferences alone. What
    // cannot be unarchived is left out.
    for (const Entry& entry : describe(stored))
        if (ZKObject* object = createObject(entry.content))
            objects->addObject(object);
    setStoredObjects(objects);
    return objects.autorelease();
}

void ZKStoredList::write(ZKList* objects) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    auto* list = ZKCast<ZKList>(preferences->getStoredObjectForKey(_key));
    if (!list)
        _known.clear(); // somebody has reset the settings: all is new
    Entries stored = describe(list);
    Entries present = describe(objects);
    // Known before but no longer present means removed here. With A and B known, A present, and A,
    // B and C stored, B goes and C stays. One stored entry goes for each removed object.
    for (const Entry& former : _known)
        if (!findObject(present, former.object))
            if (const auto place = std::ranges::find(stored, former.identity, &Entry::identity); place != stored.end())
                stored.erase(place);
    for (const Entry& entry : present)
        takeOver(entry, stored);
    // Only now, because `takeOver` compares with the former state.
    _known = std::move(present);

    const ZKRef<ZKList> changed = ZKNew<ZKList>();
    for (const Entry& entry : stored)
        changed->addObject(entry.object);
    preferences->setObjectForKey(changed, _key);
}

void ZKStoredList::takeOver(const Entry& entry, Entries& stored) const {
    const Entry* former = findObject(_known, entry.object);
    // Not changed here, so the stored list holds as it is, even if another program has changed or
    // removed the entry.
    if (former && former->content == entry.content)
        return;
    const Entry copy = {createObject(entry.content), entry.content, entry.identity};
    // A new object without `_identify` is always appended, so equal entries can stand side by
    // side.
    const bool mayBeThere = former || _identify;
    // The stored entry still has the identity from before the edit: an object changed from "x" to
    // "y" is looked up under "x".
    const auto place =
        mayBeThere ? std::ranges::find(stored, (former ? former : &entry)->identity, &Entry::identity) : stored.end();
    // Also reached when another program has removed the entry meanwhile: the change made here
    // brings it back, at the end.
    if (place == stored.end())
        stored.push_back(copy);
    else
        *place = copy;
}
