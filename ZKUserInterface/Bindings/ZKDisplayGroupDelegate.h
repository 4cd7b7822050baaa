#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>

/// Stands beside a display group, and may do in its place what it does with its objects. Each operation has an answer
/// that leaves it to the group.
class ZKDisplayGroupDelegate {
public:
    virtual ~ZKDisplayGroupDelegate() = default;

    // -- Values. What is answered here is used in place of the object's own.

    virtual ZKObject* displayGroupValueForKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object, ZKString* keyPath) {
        return nullptr;
    }
    /// True when the value has been written.
    virtual bool displayGroupSetValueForKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object, ZKString* keyPath,
                                                        ZKObject* value) {
        return false;
    }
    virtual void displayGroupDidSetValueForKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object, ZKString* keyPath,
                                                           ZKObject* value) {}
    /// False refuses the value. Its "description" in errorInfo is for the user.
    virtual bool displayGroupValidateValue(ZKDisplayGroup* group, ZKObject* object, ZKString* key, ZKObject* value,
                                           ZKDictionary** errorInfo) {
        return true;
    }
    /// What several selected objects have: all their values, and the one that they share or null.
    virtual ZKObject* displayGroupValueForKeyPathOfSelection(ZKDisplayGroup* group, ZKList* objects, ZKString* keyPath,
                                                             ZKList* values, ZKObject* commonValue) {
        return commonValue;
    }
    virtual bool displayGroupShouldEditKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object, ZKString* keyPath) {
        return true;
    }
    /// The name of a colour, for the cell that shows the key.
    virtual ZKObject* displayGroupAttributeForKeyOfObject(ZKDisplayGroup* group, ZKObject* object, ZKString* key,
                                                          bool isBackgroundColor) {
        return nullptr;
    }

    // -- Methods that controls call on the selected objects

    /// True when that has been done.
    virtual bool displayGroupPerformSelectorOnObject(ZKDisplayGroup* group, ZKObject* object, ZKString* methodName) {
        return false;
    }
    virtual bool displayGroupShouldPerformSelectorOnObject(ZKDisplayGroup* group, ZKObject* object,
                                                           ZKString* methodName) {
        return true;
    }

    // -- Objects that come, go and move

    virtual void displayGroupDidInsertObject(ZKDisplayGroup* group, ZKObject* object) {}
    virtual bool displayGroupShouldRemoveObjects(ZKDisplayGroup* group, ZKList* objects) { return true; }
    virtual void displayGroupDidRemoveObjects(ZKDisplayGroup* group, ZKList* objects) {}
    virtual void displayGroupDidMoveObjects(ZKDisplayGroup* group, ZKList* objects, int32_t index) {}
    virtual ZKList* displayGroupSortOrderings(ZKDisplayGroup* group, ZKList* orderings) { return orderings; }

    // -- Drops on a table that shows the group; the operations are those of ZKDraggingInfo, 0 for none

    virtual int32_t displayGroupValidateDrop(ZKDisplayGroup* group, ZKPasteboard* pasteboard, int32_t row,
                                             ZKTableView* tableView) {
        return 0;
    }
    /// True when the drop is done with.
    virtual bool displayGroupAcceptDrop(ZKDisplayGroup* group, ZKPasteboard* pasteboard, int32_t row,
                                        ZKTableView* tableView) {
        return false;
    }

    // -- What happened to what is shown

    virtual void displayGroupDidChangeDisplayedObjects(ZKDisplayGroup* group) {}
    virtual void displayGroupDidChangeSelection(ZKDisplayGroup* group) {}
    virtual void displayGroupDidRedisplay(ZKDisplayGroup* group) {}
    virtual void displayGroupDidRedisplayForKeyPath(ZKDisplayGroup* group, ZKString* keyPath) {}
};
