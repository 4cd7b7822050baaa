#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

enum ZKSortDirection : int32_t {
    ZKSortAscending,
    ZKSortDescending,
    ZKSortCaseInsensitiveAscending,
    ZKSortCaseInsensitiveDescending,
};

/// One criterion by which objects are sorted: the value for a key, and a direction.
class ZKSortOrdering : public ZKObject {
    ZK_OBJECT(ZKSortOrdering, ZKObject)
public:
    /// Negative, 0 or positive as value `a` belongs before, with or after `b`.
    using CompareFunction = int32_t (*)(ZKObject* a, ZKObject* b, ZKSortOrdering* ordering);

    static ZKSortOrdering* createWithKey(ZKString* key, int32_t direction);

    virtual void setKey(ZKString* key);
    virtual ZKString* getKey();
    virtual void setDirection(int32_t direction);
    virtual int32_t getDirection();
    /// With a formatter the values are compared as they are shown.
    virtual void setFormatter(ZKFormatter* formatter);
    virtual ZKFormatter* getFormatter();
    virtual void setCompareFunction(CompareFunction function);
    virtual CompareFunction getCompareFunction();

    ZKString* getObjectDescription() override;

private:
    ZKRef<ZKString> _key;
    int32_t _direction = ZKSortAscending;
    ZKRef<ZKFormatter> _formatter;
    CompareFunction _compareFunction = nullptr;
};

/// Sorts objects by their values in ZKList::sortUsingFunction. The context is one ordering or a ZKList of them, of
/// which each decides where those before it saw no difference.
int32_t ZKSortOrderingCompare(ZKObject* a, ZKObject* b, void* orderings);

/// Sorts a list in the same way, but asks each object for its values only once. Takes one ordering or a list of them.
void ZKSortUsingOrderings(ZKList* objects, ZKObject* orderings);
