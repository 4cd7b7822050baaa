/*
 * Moves values between one object and the display groups that its aspects are bound to. Each
 * binding names an aspect, a key and a group; reads, writes, validation and actions look up the
 * binding first and then ask the group, for one selected object or for several. The object is set
 * and the aspects are bound before establishConnection(), since both steps assert that the
 * connection is not established. The association registers itself with the groups it is bound to,
 * and bindings hold their group as a bare pointer, so a group that goes has to call
 * forgetDisplayGroup().
 */
#include "ZKUserInterface/Bindings/ZKAssociation.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKBitmapAppearance.h"
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

ZK_DESCRIBE(ZKAssociation)
    .toOne<&ZKAssociation::_object>("_object", "ZKObject")
    .notOwned()
    .toMany<&ZKAssociation::_bindings>("_bindings", "ZKAssociationBinding")
    .field<&ZKAssociation::_isMultipleSelectionSupported>("_isMultipleSelectionSupported")
    .field<&ZKAssociation::_selector>("_selector");

void ZKAssociation::releaseObjects() {
    if (_isEstablished)
        ZKLog("Warning: releasing established assocoation %s", getObjectDescription());
    Inherited::releaseObjects();
}

// -- What it is for

ZKString* ZKAssociation::getDisplayName() { return "Association"_zk; }

// The new instance is adopted and then autoreleased, so a caller that wants to keep it must retain
// it.
ZKAssociation* ZKAssociation::createNewAssociation() {
    return ZKRef<ZKAssociation>::adopt(static_cast<ZKAssociation*>(createNewInstance())).autorelease();
}

ZKList* ZKAssociation::getAspects() { return ZKNew<ZKList>().autorelease(); }

ZKList* ZKAssociation::getAspectKinds() { return ZKNew<ZKList>().autorelease(); }

// -- Binding

void ZKAssociation::setObject(ZKObject* object) {
    // Subclasses hook into the object when they connect and unhook from it when they disconnect.
    // Exchanging it in between would leave the old object hooked.
    ZKAssertNamed(!_isEstablished, "_isEstablished == 0");
    _object = object;
}

void ZKAssociation::bindAspectToKeyOfDisplayGroup(ZKString* aspect, ZKString* key, ZKDisplayGroup* displayGroup) {
    ZKAssertNamed(!_isEstablished, "_isEstablished == 0");
    ZKAssert(aspect);
    ZKAssert(displayGroup);
    // getAspects() is virtual and empty here, so a class that doesn't override it refuses every
    // aspect with this message.
    if (!getAspects()->containsObject(aspect)) {
        ZKLog("ZKAssociation::bindAspectToKeyOfDisplayGroup(): %s does not have aspect '%s'", getObjectDescription(),
              aspect);
        return;
    }
    // Reusing the binding keeps one entry for an aspect, which getBindingForAspect() relies on
    // when it returns the first match.
    ZKRef<ZKAssociationBinding> binding = getBindingForAspect(aspect);
    if (!binding) {
        binding = ZKNew<ZKAssociationBinding>();
        _bindings.add(binding);
    }
    // Read before bind() overwrites it, to tell whether the association has to change groups.
    ZKDisplayGroup* oldDisplayGroup = binding->getDisplayGroup();
    binding->bind(aspect, key, displayGroup);
    if (oldDisplayGroup == displayGroup)
        return;
    if (oldDisplayGroup)
        oldDisplayGroup->removeAssociation(this);
    displayGroup->addAssociation(this);
}

void ZKAssociation::unbindAll() {
    const ZKRef<ZKAssociation> self = this; // the display group may hold the last reference
    for (int32_t index = _bindings.getCount(); index-- > 0;) {
        // The group has to be read before unbind() clears the pointer to it.
        ZKDisplayGroup* displayGroup = _bindings[index]->getDisplayGroup();
        _bindings[index]->unbind();
        if (displayGroup)
            displayGroup->removeAssociation(this);
    }
    _bindings.removeAll();
}

// Clears only the pointer; aspect and key stay. The binding is still found afterwards, but its
// values read as those of an unbound aspect.
void ZKAssociation::forgetDisplayGroup(ZKDisplayGroup* displayGroup) {
    for (ZKAssociationBinding* binding : _bindings)
        if (binding->getDisplayGroup() == displayGroup)
            binding->forgetDisplayGroup();
}

ZKAssociationBinding* ZKAssociation::getBindingForAspect(ZKString* aspect) const {
    ZKAssert(aspect);
    for (ZKAssociationBinding* binding : _bindings)
        if (binding->getAspect() && binding->getAspect()->isEqual(aspect))
            return binding;
    return nullptr;
}

ZKDisplayGroup* ZKAssociation::getDisplayGroupForAspect(ZKString* aspect) const {
    ZKAssociationBinding* binding = getBindingForAspect(aspect);
    return binding ? binding->getDisplayGroup() : nullptr;
}

ZKString* ZKAssociation::getKeyForAspect(ZKString* aspect) const {
    ZKAssociationBinding* binding = getBindingForAspect(aspect);
    return binding ? binding->getKey() : nullptr;
}

void ZKAssociation::breakResponderChain() {
    // The connection goes first: setObject() asserts that there is none, and a subclass still
    // needs getObject() to unhook itself.
    breakConnection();
    setObject(nullptr);
    Inherited::breakResponderChain();
}

// -- Which changes concern it

bool ZKAssociation::hasBindingForKeyPath(ZKString* keyPath) const {
    ZKAssert(keyPath);
    // The changed path has to begin with the bound key: a binding to "piece" is concerned by
    // "piece.title", but one to "piece.title" is not by "piece".
    for (ZKAssociationBinding* binding : _bindings)
        if (binding->getKey() && keyPath->hasPrefix(binding->getKey()))
            return true;
    return false;
}

bool ZKAssociation::hasComplexBinding() const {
    // A binding whose kind of key can't be told yet counts as complex too, since isSimple() is
    // true only for a known property.
    for (ZKAssociationBinding* binding : _bindings)
        if (!binding->isSimple())
            return true;
    return false;
}

// -- Values of what is selected

namespace {

// A key path of a display group's objects, as an aspect is bound to it.
struct Place {
    ZKDisplayGroup* displayGroup;
    ZKString* key;

    Place(const ZKAssociation* association, ZKString* aspect) {
        ZKAssociationBinding* binding = association->getBindingForAspect(aspect);
        displayGroup = binding ? binding->getDisplayGroup() : nullptr;
        key = binding ? binding->getKey() : nullptr;
    }

    // Needs both. An aspect bound to a group without a key is false here, which is why
    // performActionAspect() looks at the group alone.
    explicit operator bool() const { return displayGroup && key; }
};

// The number 0 and null are false; a text, even an empty one, is true.
bool isTrue(ZKObject* value) {
    auto* number = ZKCast<ZKNumber>(value);
    return number ? number->getBoolValue() : value != nullptr;
}

// Asks for each selected object, at its place among the displayed ones, until the answer is no.
template <class Question>
bool holdsForSelection(ZKDisplayGroup* displayGroup, Question&& question) {
    // An empty selection gives true, as no object has said no.
    for (int32_t index : displayGroup->getSelectionIndices())
        if (!question(index))
            return false;
    return true;
}

} // namespace

bool ZKAssociation::worksOnSeveralObjects(ZKDisplayGroup* displayGroup) const {
    return _isMultipleSelectionSupported && displayGroup->hasMultipleSelection();
}

bool ZKAssociation::isAspectTrue(ZKString* aspect) {
    // An unbound aspect has to be tested apart, because its value is null and would count as
    // false.
    return !isAspectBound(aspect) || isTrue(getValueForAspect(aspect));
}

ZKObject* ZKAssociation::getValueForAspect(ZKString* aspect) {
    const Place place(this, aspect);
    if (!place)
        return nullptr;
    if (!worksOnSeveralObjects(place.displayGroup))
        return place.displayGroup->getValueForKeyPathOfSelectedObject(place.key);
    // For several objects the group itself makes one value out of theirs. Only "enabled" is worked
    // out here: it is true when every selected object says yes, so 1, 1 and 0 give false.
    if (!aspect->isEqual("enabled"_zk))
        return place.displayGroup->getValueForKeyPathOfSelection(place.key);
    return ZKNumber::createWithBool(holdsForSelection(place.displayGroup, [&](int32_t index) {
        return isTrue(place.displayGroup->getValueForKeyPathAtIndex(place.key, index));
    }));
}

ZKObject* ZKAssociation::getValueForAspectAtIndex(ZKString* aspect, int32_t index) const {
    const Place place(this, aspect);
    return place ? place.displayGroup->getValueForKeyPathAtIndex(place.key, index) : nullptr;
}

void ZKAssociation::setValueForAspect(ZKObject* value, ZKString* aspect) {
    const Place place(this, aspect);
    if (!place)
        return;
    // The same test as in getValueForAspect(), so that a value goes back to as many objects as it
    // was read from.
    if (worksOnSeveralObjects(place.displayGroup))
        place.displayGroup->setValueForKeyPathOfSelection(value, place.key);
    else
        place.displayGroup->setValueForKeyPathOfSelectedObject(value, place.key);
}

void ZKAssociation::setValueForAspectAtIndex(ZKObject* value, ZKString* aspect, int32_t index) const {
    if (const Place place(this, aspect); place)
        place.displayGroup->setValueForKeyPathAtIndex(value, place.key, index);
}

bool ZKAssociation::validateValueForAspect(ZKObject* value, ZKString* aspect, ZKDictionary** errorInfo) {
    const Place place(this, aspect);
    if (!place)
        return true;
    if (!worksOnSeveralObjects(place.displayGroup))
        return place.displayGroup->validateValueForKeyOfSelectedObject(value, place.key, errorInfo);
    // Stops at the first object that refuses the value, so errorInfo is not passed on to the
    // objects after it.
    for (ZKObject* object : ZKEach<ZKObject>(place.displayGroup->getSelectedObjects()))
        if (!place.displayGroup->validateValueForKeyOfObject(value, object, place.key, errorInfo))
            return false;
    return true;
}

bool ZKAssociation::isAspectEditable(ZKString* aspect) const {
    const Place place(this, aspect);
    if (!place)
        return true;
    // A selected object that the group names decides alone. Without one, an association for single
    // objects answers true, and one for several asks at each selected index; with nothing selected
    // that is true as well.
    if (place.displayGroup->getSelectedObject())
        return place.displayGroup->isKeyPathEditableForSelectedObject(place.key);
    if (!_isMultipleSelectionSupported)
        return true;
    return holdsForSelection(place.displayGroup, [&](int32_t index) {
        return place.displayGroup->isKeyPathEditableAtIndex(place.key, index);
    });
}

void ZKAssociation::performActionAspect() {
    const Place place(this, "action"_zk);
    // The key may be null here and is passed on as it is; only the group and the selector are
    // required.
    if (!place.displayGroup || !_selector)
        return;
    if (_isMultipleSelectionSupported)
        place.displayGroup->performSelectorOnSelection(_selector, place.key);
    else
        place.displayGroup->performSelectorOnSelectedObject(_selector, place.key);
    // The method may have changed the objects in ways that the group wasn't told of, so it shows
    // them anew.
    place.displayGroup->redisplay();
}

bool ZKAssociation::canPerformActionAspect(ZKString* aspect) const {
    // Group and selector are those of "action", while the key comes from the aspect asked about.
    // Both aspects are thus expected to be bound to the same group.
    ZKDisplayGroup* displayGroup = getDisplayGroupForAspect("action"_zk);
    if (!displayGroup || !_selector)
        return false;
    ZKString* key = getKeyForAspect(aspect);
    return _isMultipleSelectionSupported ? displayGroup->canPerformSelectorOnSelection(_selector, key)
                                         : displayGroup->canPerformSelectorOnSelectedObject(_selector, key);
}

ZKColor* ZKAssociation::getColorForAspectAtIndex(ZKString* aspect, int32_t index) const {
    ZKDisplayGroup* displayGroup = getDisplayGroupForAspect(aspect);
    // The last argument is true for "backgroundColor" and false for every other aspect.
    ZKObject* name = displayGroup ? displayGroup->getAttributeForKeyAtIndex(getKeyForAspect(aspect), index,
                                                                            aspect->isEqual("backgroundColor"_zk))
                                  : nullptr;
    auto* appearance = ZKCast<ZKBitmapAppearance>(ZKAppearance::getCurrentAppearance());
    // The attribute's description serves as the name of a color, which only a bitmap appearance
    // can look up. Under another appearance the result is null.
    return name && appearance ? appearance->getNamedColor(name->getObjectDescription()) : nullptr;
}

// -- Archives

void ZKAssociation::_setValueForKeyDirectly(ZKObject* value, ZKString* key, bool updateInverse) {
    auto* oldBindings = ZKCast<ZKDictionary>(value);
    // The dictionary is only kept here; finishDecodingWithCoder() takes the bindings out of it
    // once it is filled.
    if (oldBindings && key->isEqual("bindings"_zk))
        _oldBindings = oldBindings; // which has no content yet while it is decoded
    else
        Inherited::_setValueForKeyDirectly(value, key, updateInverse);
}

void ZKAssociation::finishDecodingWithCoder(ZKCoder* coder) {
    Inherited::finishDecodingWithCoder(coder);
    // The exchange lets go of the old dictionary in either case. Its bindings are used only when
    // the list is empty, so a decoded list has precedence.
    if (const ZKRef<ZKDictionary> oldBindings = std::exchange(_oldBindings, nullptr);
        oldBindings && _bindings.isEmpty())
        for (auto* binding : ZKEach<ZKAssociationBinding>(oldBindings->getObjects()))
            _bindings.add(binding);
    // A display group that doesn't know of the association couldn't say when it goes.
    for (ZKAssociationBinding* binding : _bindings)
        if (ZKDisplayGroup* displayGroup = binding->getDisplayGroup())
            if (!displayGroup->getAssociations()->containsObjectIdenticalTo(this))
                displayGroup->addAssociation(this);
}

void ZKAssociation::initWithCoder(ZKCoder* coder) {
    ZKObject::initWithCoder(coder); // the archives hold nothing of the responder
    // Bindings first, then the object: the order in which encodeWithCoder() writes them.
    _bindings = coder->decodeObjectOfKind<ZKList>();
    _object = coder->decodeObject();
}

void ZKAssociation::encodeWithCoder(ZKCoder* coder) {
    ZKObject::encodeWithCoder(coder);
    coder->encodeObject(_bindings);
    coder->encodeObject(_object);
}
