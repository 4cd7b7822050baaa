#pragma once

#include "ZKFoundation/Runtime/ZKObjectMemory.h"
#include "ZKFoundation/ZKForward.h"

#include <atomic>
#include <cstdint>
#include <limits>
#include <new>

struct ZKInstanceVariable;

/// The root of every class: counted references, a class that can be asked about, values by key, methods by name,
/// archiving and the recording of changes.
///
/// Objects live on the heap. `new` gives the first reference, `init` sets the object up, the last `release` destroys
/// it. ZKNew and ZKRef do all three.
class ZKObject {
public:
    ZKObject() = default;
    ZKObject(const ZKObject&) = delete;
    ZKObject& operator=(const ZKObject&) = delete;
    virtual ~ZKObject();

    // -- Life

    static void* operator new(size_t size) { return ZKAllocateObject(size); }
    static void operator delete(void* block, size_t size) { ZKFreeObject(block, size); }
    static void* operator new(size_t size, std::align_val_t alignment) { return ::operator new(size, alignment); }
    static void operator delete(void* block, size_t size, std::align_val_t alignment) {
        ::operator delete(block, alignment);
    }

    ZKObject* init() {
        initInstance();
        return this;
    }
    /// Subclasses create their members here, after calling the inherited one.
    virtual void initObject();
    virtual void initInstance();
    virtual void initWithContext(ZKObject* context);
    /// Sets up an object that a coder is about to fill.
    virtual void initForDecoding(ZKCoder* coder = nullptr);

    virtual ZKObject* retain();
    /// Never raises: what leaves `releaseObjects` is reported like any exception that nobody caught.
    virtual void release();
    virtual ZKObject* autorelease();
    int32_t getRetainCount() const { return _retainCount.load(std::memory_order_relaxed); }
    /// True once the last reference has gone. Retaining the object does not keep it any more.
    bool isBeingDestroyed() const { return getRetainCount() > countWhileDestroyed / 2; }
    /// Called once, when the last reference has gone and before the destructor. Members held by ZKRef go by
    /// themselves: override this to break a circle or to keep an order that others see.
    virtual void releaseObjects();

    /// A new object of the same class; it belongs to the caller.
    virtual ZKObject* createNewInstance();
    ZKObject* createNewInstance(ZKObject* context);

    // -- Class

    /// The description of the object's own class.
    virtual ZKClassDescription* getClassDescription();
    virtual const ZKClassTable& getClassTable() const;
    static ZKClassDescription* classDescription();
    bool isMemberOfClassWithName(ZKString* classname);
    bool isKindOfClassWithName(ZKString* classname);
    bool isKindOfClassOfObject(ZKObject* object);
    bool isMemberOfClassOfObject(ZKObject* object);

    /// What "%@" prints.
    virtual ZKString* getObjectDescription();
    virtual ZKString* getShortDescription();
    virtual ZKString* getDebuggerDescription();
    virtual ZKString* getPointerDescription();

    // -- Owned objects

    virtual ZKList* getOwnedObjects();
    virtual ZKList* getDirectlyOwnedObjects();
    virtual ZKList* addOwnedObjectsToList(ZKList* list);
    virtual void addToDirectlyOwnedObjects(ZKObject* object);
    virtual void removeFromDirectlyOwnedObjects(ZKObject* object);
    virtual bool ownsDestinationOfRelationship(ZKRelationship* relationship);

    // -- Archiving

    virtual void initWithCoder(ZKCoder* coder);
    virtual void encodeWithCoder(ZKCoder* coder);
    virtual ZKClassDescription* getClassDescriptionForArchiving();
    /// Called on every decoded object once the whole graph is there, before any `awakeFromCoder`.
    virtual void finishDecodingWithCoder(ZKCoder* coder);
    virtual void awakeFromCoder(ZKCoder* coder);
    virtual void decodeAttributesWithCoder(ZKCoder* coder);
    virtual void encodeAttributesWithCoder(ZKCoder* coder);
    virtual ZKList* getAttributeKeys();

    // -- Comparison

    virtual bool isMutable();
    virtual bool isEqual(ZKObject* object);
    virtual uint32_t getHash();
    /// -1, 0 or 1 as this object stands before, with or after the other.
    virtual int32_t compare(ZKObject* object);
    virtual bool isLess(ZKObject* object);
    virtual bool isLessOrEqual(ZKObject* object);
    virtual bool isGreaterOrEqual(ZKObject* object);
    virtual bool isGreater(ZKObject* object);
    virtual bool isNotEqual(ZKObject* object);
    virtual bool containsObject(ZKObject* object);
    virtual bool isLike(ZKObject* pattern);
    virtual bool isCaseInsensitiveLike(ZKObject* pattern);
    virtual bool isCaseInsensitiveEqualTo(ZKObject* object);

    // -- Notifications

    virtual void handleNotification(ZKNotification* notification);

    // -- Methods by name

    /// Calls the method of that name; slot 0 of the arguments takes the result, which is also answered when it is an
    /// object. Raises ZKKeyValueCodingException when the object has no such method.
    virtual ZKObject* performSelector(const char* methodName, ZKMethodArguments& arguments);
    virtual bool respondsToSelector(const char* methodName);

    // -- Values by key

    virtual void setValueForKey(ZKObject* value, ZKString* key);
    virtual ZKObject* getValueForKey(ZKString* key);
    virtual void setValueForKeyPath(ZKObject* value, ZKString* keyPath);
    virtual ZKObject* getValueForKeyPath(ZKString* keyPath);
    virtual ZKObject* getValueForKeyInList(ZKString* key, ZKList* list);
    virtual ZKDictionary* getValuesForKeys(ZKList* keys);
    virtual void setValuesForKeysWithDictionary(ZKDictionary* values);
    virtual void addObjectToRelationshipWithKey(ZKObject* object, ZKString* key);
    virtual void insertObjectIntoRelationshipWithKeyAtIndex(ZKObject* object, ZKString* key, int32_t index);
    virtual void removeObjectFromRelationshipWithKey(ZKObject* object, ZKString* key);
    virtual ZKString* getSetterName(ZKString* key);
    virtual ZKString* getGetterName(ZKString* key);
    virtual ZKList* getGetterNames(ZKString* key);
    virtual ZKString* getAdderName(ZKString* key);
    virtual ZKString* getRemoverName(ZKString* key);
    virtual ZKString* getPrivateSetterName(ZKString* key);
    virtual ZKString* getPrivateGetterName(ZKString* key);
    virtual void setStoredValueForKey(ZKObject* value, ZKString* key);
    virtual ZKObject* getStoredValueForKey(ZKString* key);
    virtual void setScalarForKey(const void* value, const char* typeName, ZKString* key);
    virtual void* getScalarPointerForKey(const char* typeName, ZKString* key);
    virtual ZKObject* getDisplayColorForKey(ZKString* key, bool isBackgroundColor);
    virtual ZKObject* getGlobalID();

    // -- Stored fields

    virtual bool hasStoredValueForKey(ZKString* key);
    virtual bool hasStoredFields();
    virtual bool hasInstanceVariables();
    virtual void _setValueForKeyDirectly(ZKObject* value, ZKString* key, bool updateInverse);
    virtual ZKObject* _getValueForKeyDirectly(ZKString* key);
    virtual ZKObject* _getValueForKeyPathDirectly(ZKString* keyPath);
    virtual ZKObject* _getStoredValue(const ZKInstanceVariable* variable, ZKAttribute* attribute,
                                      ZKRelationship* relationship);
    virtual void _addObjectToRelationshipWithKeyDirectly(ZKObject* object, ZKString* key, bool updateInverse);
    virtual void _insertObjectIntoRelationshipWithKeyAtIndexDirectly(ZKObject* object, ZKString* key, int32_t index,
                                                                     bool updateInverse);
    virtual void _removeObjectFromRelationshipWithKeyDirectly(ZKObject* object, ZKString* key, bool updateInverse);
    virtual void _setScalarForKeyDirectly(const void* value, const char* typeName, ZKString* key);
    virtual void* _getScalarPointerForKeyDirectly(const char* typeName, ZKString* key);

    // -- Changes

    /// Records the call that takes a change back, made on this object by `registerUndo` (see ZK_OBJECT) or on another
    /// one:
    ///
    ///     registerUndo<&SXTrack::setTitle>(_title);
    ///     registerUndoOn<&SXNote::setPitch>(note, note->getPitch());
    ///
    /// Callers include ZKMethodInvocation.h.
    template <auto Method, class Target, class... Arguments>
    void registerUndoOn(const Target& target, const Arguments&... arguments);
    /// Records only the first call of that method on that target within a user action, as while a slider is dragged.
    template <auto Method, class Target, class... Arguments>
    void registerUndoOnceOn(const Target& target, const Arguments&... arguments);
    /// The same for callers that have only a name and a signature.
    template <class... Arguments>
    void registerUndoWithTarget(ZKObject* target, const char* methodName, const char* signature,
                                Arguments... arguments);
    template <class... Arguments>
    void registerUndoOnceWithTarget(ZKObject* target, const char* methodName, const char* signature,
                                    Arguments... arguments);
    virtual void registerUndoInvocation(ZKMethodInvocation* invocation);
    virtual void registerUndoInvocationOnce(ZKMethodInvocation* invocation);
    virtual void recordScalarEdit(const void* newValue, const char* typeName, ZKString* key);
    virtual void recordValueEdit(ZKObject* newValue, ZKString* key);
    virtual void recordAddition(ZKObject* object, ZKString* key);
    virtual void recordInsertion(ZKObject* object, ZKString* key, int32_t index);
    virtual void recordRemoval(ZKObject* object, ZKString* key);
    virtual void recordChange();
    /// Answers false for an object in a state that must not be saved, and may say why in errorInfo.
    virtual bool validateObject(ZKDictionary** errorInfo);
    /// Answers false for a value that the key cannot have. Its "description" in errorInfo is for the user.
    virtual bool validateValueForKey(ZKObject* value, ZKString* key, ZKDictionary** errorInfo);
    virtual bool shouldRecordChangeForKey(ZKString* key);
    virtual bool shouldRecordChanges();
    virtual bool shouldRegisterUndoForKey(ZKString* key);
    virtual bool shouldRegisterUndo();
    /// The editing context that the object belongs to, or null.
    virtual ZKEditingContext* getEditingContext();
    /// For a class whose objects keep their editing context: the member, which the context itself fills.
    virtual ZKEditingContext** getEditingContextField();
    virtual bool isFault();
    virtual void resolveFault(ZKObject* fault);

    /// While this is on, class descriptions count their instances.
    static bool isAllocationMonitorEnabled();
    static void setAllocationMonitorEnabled(bool enabled);

private:
    friend bool ZKIsValidObject(const ZKObject* object);
    friend class ZKClassTable;
    friend class ZKNotificationCenter;

    enum LifeState : int16_t { Live = -256, LiveAndCounted = -255, Released = -16 };

    /// An object that is being destroyed may still retain and release itself: its count never reaches zero again.
    static constexpr int32_t countWhileDestroyed = std::numeric_limits<int32_t>::max() / 2;

    void destroy();
    void destroyNow();

    static const ZKClassTable _classTable;

    std::atomic<int32_t> _retainCount{1};
    LifeState _lifeState = Live;
    /// Notification centres hold the object's address, and are told when it goes.
    std::atomic<bool> _isKnownToCenters{false};
};

/// The table of a class that may be only declared here. Every class sets its own before the program starts.
template <class Class>
inline constinit const ZKClassTable* ZKTableOfClass = nullptr;

/// False, with a line in the log, for an object that is just being destroyed. Null is valid.
bool ZKIsValidObject(const ZKObject* object);

/// Stands first in every class: what the class is called and what it derives from. Its source tells the rest with
/// ZK_DESCRIBE (see ZKClassTable.h).
#define ZK_OBJECT(Class, Superclass)                                \
public:                                                             \
    using Inherited = Superclass;                                   \
    const ZKClassTable& getClassTable() const override;             \
    [[maybe_unused]] static ZKClassDescription* classDescription(); \
    Class* init() {                                                 \
        ZKObject::init();                                           \
        return this;                                                \
    }                                                               \
    template <auto Method, class... Arguments>                      \
    void registerUndo(const Arguments&... arguments) {              \
        ZKObject::registerUndoOn<Method>(this, arguments...);       \
    }                                                               \
    template <auto Method, class... Arguments>                      \
    void registerUndoOnce(const Arguments&... arguments) {          \
        ZKObject::registerUndoOnceOn<Method>(this, arguments...);   \
    }                                                               \
                                                                    \
private:                                                            \
    friend ::ZKClassTable;                                          \
    static const ZKClassTable _classTable;
