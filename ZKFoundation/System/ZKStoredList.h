#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <string>
#include <vector>

/// A list in the preferences that several open programs may change. Each stores only what it has changed itself, and
/// leaves the entries of the others as they are.
///
/// The objects are of classes of their own, not texts or numbers. What is stored are copies: they go on changing.
class ZKStoredList {
public:
    /// What stays the same of an entry whatever changes of it, as its name.
    using Identify = std::string (*)(ZKObject* object);

    /// Without `identify` an entry is known by all that it was when it was stored, and there may be two alike.
    explicit ZKStoredList(ZKString* key, Identify identify = nullptr) : _key(key), _identify(identify) {}

    /// What is stored now; null where nothing is.
    ZKList* read();
    /// For who has made others of the objects that he has read: from now on these stand for what is stored.
    void setStoredObjects(ZKList* objects) { _known = describe(objects); }
    /// Stores what has been added, changed and removed since.
    void write(ZKList* objects);

private:
    struct Entry {
        ZKRef<ZKObject> object;
        std::string content;
        std::string identity;
    };
    using Entries = std::vector<Entry>;

    Entries describe(ZKList* objects) const;
    static const Entry* findObject(const Entries& entries, const ZKObject* object);
    void takeOver(const Entry& entry, Entries& stored) const;

    ZKRef<ZKString> _key;
    Identify _identify;
    Entries _known; ///< as they were when they were last read or written here
};
