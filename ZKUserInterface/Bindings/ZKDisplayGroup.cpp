/*
 * Keeps the list of associations that show a group's objects and tells them when to read their
 * values anew. Change notifications lead to redisplay, which calls subjectChanged on each
 * established association and then informs the delegate; a change at one key path reaches only
 * those it affects. The associations point back without retaining, so they are made to forget the
 * group both when it is released and when its responder chain is broken. Actions for adding,
 * removing and selecting are answered here as well, and so is the reading and writing of archives.
 */
#include "ZKUserInterface/Bindings/ZKDisplayGroup.h"

#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <unordered_set>

// Covers more than the coder methods below: _autofetchEnabled, _filterQualifier and the revert
// flags, for example, are described here but neither encoded nor decoded there.
ZK_DESCRIBE(ZKDisplayGroup)
    .toOne<&ZKDisplayGroup::_delegate>("_delegate", "ZKObject")
    .notOwned()
    .toOne<&ZKDisplayGroup::_objectClassDescripton>("_objectClassDescripton", "ZKClassDescription")
    .notOwned()
    .toMany<&ZKDisplayGroup::_associations>("_associations", "ZKAssociation")
    .field<&ZKDisplayGroup::_emtpySelectionAllowed>("_emtpySelectionAllowed")
    .field<&ZKDisplayGroup::_autoselectNewObjects>("_autoselectNewObjects")
    .field<&ZKDisplayGroup::_autoselectObjects>("_autoselectObjects")
    .toOne<&ZKDisplayGroup::_displayQualifier>("_displayQualifier", "ZKQualifier")
    .toOne<&ZKDisplayGroup::_fetchQualifier>("_fetchQualifier", "ZKQualifier")
    .toOne<&ZKDisplayGroup::_filterQualifier>("_filterQualifier", "ZKQualifier")
    .field<&ZKDisplayGroup::_autofetchEnabled>("_autofetchEnabled")
    .toOne<&ZKDisplayGroup::_newObjectFirstResponder>("_newObjectFirstResponder", "ZKView")
    .notOwned()
    .toMany<&ZKDisplayGroup::_recommendedKeysForAttributeFaulting>("_recommendedKeysForAttributeFaulting", "ZKString")
    .field<&ZKDisplayGroup::_isAddingObjectsEnabled>("_isAddingObjectsEnabled")
    .field<&ZKDisplayGroup::_isRemovingObjectsEnabled>("_isRemovingObjectsEnabled")
    .field<&ZKDisplayGroup::_revertsObjectsByKeepingGlobalIDs>("_revertsObjectsByKeepingGlobalIDs")
    .field<&ZKDisplayGroup::_revertsObjectsByRefetching>("_revertsObjectsByRefetching")
    .method<&ZKDisplayGroup::_editAttributeFaultingEnabled>("_editAttributeFaultingEnabled")
    .method<&ZKDisplayGroup::isAttributeFaultingEnabled>("isAttributeFaultingEnabled");

// -- Life

namespace {

const ZKNotificationTable<ZKDisplayGroup>& getNotifications() {
    using Group = ZKDisplayGroup;
    // One table serves all groups and is built at first use, so it does not depend on the order in
    // which other files set up their statics. The revert entries pass on the sender as the
    // document concerned; the other two need nothing from the notification.
    static const ZKNotificationTable<Group> notifications = {
        {"ZKEditingContextObjectsChangedNotification"_zk, &Group::redisplay},
        {"ZKObjectProviderSharedObjectsChangedNotification"_zk, &Group::redisplay},
        {"ZKDocumentWillRevertNotification"_zk,
         [](Group& group, ZKNotification* notification) { group.willRevert(notification->getSender()); }},
        {"ZKDocumentDidRevertNotification"_zk,
         [](Group& group, ZKNotification* notification) { group.didRevert(notification->getSender()); }},
    };
    return notifications;
}

} // namespace

void ZKDisplayGroup::initObject() {
    Inherited::initObject();
    // Replaces the false that the member starts with. An archive brings its own value in
    // initWithCoder.
    _autoselectNewObjects = true;
    getNotifications().observe(this);
}

void ZKDisplayGroup::releaseObjects() {
    // Without this, an association that outlives the group would be left with a pointer to freed
    // memory.
    forgetAssociations();
    Inherited::releaseObjects();
}

void ZKDisplayGroup::breakResponderChain() {
    // Comes first, so that no notification can start a redisplay while the group is being taken
    // apart.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    _delegate = nullptr;
    // A copy, because an association may take itself out of _associations while its own chain is
    // broken.
    const ZKRef<ZKList> associations = ZKList::createWithList(_associations);
    for (ZKAssociation* association : ZKEach<ZKAssociation>(associations))
        association->breakResponderChain();
    forgetAssociations();
    // Empty lists rather than null, since null from getAllObjects means that there have been no
    // objects yet.
    _allObjects = ZKNew<ZKList>();
    _displayedObjects = ZKNew<ZKList>();
    _selectedObjects = ZKNew<ZKList>();
    Inherited::breakResponderChain();
}

void ZKDisplayGroup::handleNotification(ZKNotification* notification) { getNotifications().answer(this, notification); }

ZKString* ZKDisplayGroup::getObjectDescription() {
    if (!_objectClassDescripton)
        return Inherited::getObjectDescription();
    return ZKString::createWithFormat("DisplayGroup (%@)", _objectClassDescripton->getClassname());
}

// -- Those that show its objects

void ZKDisplayGroup::addAssociation(ZKAssociation* association) { _associations.add(association); }

void ZKDisplayGroup::removeAssociation(ZKAssociation* association) { _associations.remove(association); }

// Their bindings point here without retaining.
void ZKDisplayGroup::forgetAssociations() {
    // An association bound with three aspects is in the list three times and is told three times,
    // so forgetDisplayGroup must bear repeated calls. It must also leave _associations alone,
    // because this loop runs over the list itself and not over a copy.
    for (ZKAssociation* association : _associations)
        association->forgetDisplayGroup(this);
    _associations.removeAll();
}

// Null finds nothing and gives an empty list. Repeats stay in: an association bound here for
// "value" and "enabled" comes twice, unlike in getEstablishedAssociations.
ZKList* ZKDisplayGroup::getAssociationsWithObject(ZKObject* object) const {
    ZKRef<ZKList> associations = ZKNew<ZKList>();
    for (ZKAssociation* association : _associations)
        if (object && association->getObject() == object)
            associations->addObject(association);
    return associations.autorelease();
}

// Each once, however many of its aspects are bound here. What one of them shows may bring others or let them go.
std::vector<ZKRef<ZKAssociation>> ZKDisplayGroup::getEstablishedAssociations() const {
    std::vector<ZKRef<ZKAssociation>> associations;
    // Entries A, B, A give A, B: the set recognises the repeat, while the vector keeps the order
    // and holds the references.
    std::unordered_set<ZKAssociation*> known;
    for (ZKAssociation* association : _associations)
        if (association->isEstablished() && known.insert(association).second)
            associations.emplace_back(association);
    return associations;
}

void ZKDisplayGroup::redisplay() {
    // Something called below may release the last other reference to the group, which is still
    // needed for the delegate afterwards.
    const ZKRef<ZKDisplayGroup> self = this;
    for (const ZKRef<ZKAssociation>& association : getEstablishedAssociations())
        if (association->isEstablished())
            association->subjectChanged();
    if (ZKDisplayGroupDelegate* delegate = getDelegate())
        delegate->displayGroupDidRedisplay(this);
}

void ZKDisplayGroup::redisplayForKeyPath(ZKString* keyPath) {
    const ZKRef<ZKDisplayGroup> self = this;
    for (const ZKRef<ZKAssociation>& association : getEstablishedAssociations())
        if (association->isEstablished() && association->isAffectedByKeyPath(keyPath))
            association->subjectChanged();
    // The delegate hears of the key path even when no association was affected by it.
    if (ZKDisplayGroupDelegate* delegate = getDelegate())
        delegate->displayGroupDidRedisplayForKeyPath(this, keyPath);
}

// The cast leads from the delegate interface to the object behind it, which is what can be
// retained. A delegate that is no ZKObject ends up as null and is not told of anything.
void ZKDisplayGroup::setDelegate(ZKDisplayGroupDelegate* delegate) { _delegate = dynamic_cast<ZKObject*>(delegate); }

ZKDisplayGroupDelegate* ZKDisplayGroup::getDelegate() const {
    return dynamic_cast<ZKDisplayGroupDelegate*>(_delegate.get());
}

// -- Actions

ZKList* ZKDisplayGroup::getActionNames() {
    // Made once and handed to every caller, so nobody may change it. The two selection actions are
    // missing from the list, though performAction answers them.
    static ZKList* const names = ZKList::newWithObjects("ZKAdd"_zk, "ZKRemove"_zk);
    return names;
}

void ZKDisplayGroup::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    // An action without a name cannot be compared below, so it goes the same way as an unknown
    // one.
    if (!name)
        return Inherited::performAction(action);
    if (name->isEqual("ZKAdd"_zk))
        insertNewObject();
    else if (name->isEqual("ZKRemove"_zk))
        removeSelectedObjects();
    else if (name->isEqual("ZKSelectNextAction"_zk))
        selectNext();
    else if (name->isEqual("ZKSelectPreviousAction"_zk))
        selectPrevious();
    else
        Inherited::performAction(action);
}

bool ZKDisplayGroup::validateAction(ZKString* actionName) {
    const bool isNext = actionName->isEqual("ZKSelectNextAction"_zk);
    // Only the two selection actions are decided here; "ZKAdd" and "ZKRemove" are left to the
    // inherited check.
    if (!isNext && !actionName->isEqual("ZKSelectPreviousAction"_zk))
        return Inherited::validateAction(actionName);
    ZKList* objects = getDisplayedObjects();
    if (!objects || objects->getCount() == 0)
        return false;
    // With A, B and C displayed, "next" is refused when C alone is selected, and "previous" when A
    // alone is. If B and C are both selected, "next" remains possible.
    return !isSelectedAlone(isNext ? objects->getLastObject() : objects->getFirstObject());
}

// -- Archives

void ZKDisplayGroup::initWithCoder(ZKCoder* coder) {
    ZKObject::initWithCoder(coder); // the archives hold nothing of the responder
    // The seven values have no keys and are told apart by their order alone, which must be the
    // same as in encodeWithCoder. A change to one method needs the same change in the other.
    _associations = coder->decodeObjectOfKind<ZKList>();
    _objectClassDescripton = coder->decodeObjectOfKind<ZKClassDescription>();
    _emtpySelectionAllowed = coder->decodeBool();
    _autoselectNewObjects = coder->decodeBool();
    _autoselectObjects = coder->decodeBool();
    _displayQualifier = coder->decodeObjectOfKind<ZKQualifier>();
    _fetchQualifier = coder->decodeObjectOfKind<ZKQualifier>();
}

void ZKDisplayGroup::encodeWithCoder(ZKCoder* coder) {
    // Passes over ZKResponder just as initWithCoder does; otherwise the values that follow would
    // be read from the wrong places.
    ZKObject::encodeWithCoder(coder);
    coder->encodeObject(_associations);
    coder->encodeObject(_objectClassDescripton);
    coder->encodeBool(_emtpySelectionAllowed);
    coder->encodeBool(_autoselectNewObjects);
    coder->encodeBool(_autoselectObjects);
    coder->encodeObject(_displayQualifier);
    coder->encodeObject(_fetchQualifier);
}

void ZKDisplayGroup::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // Loading only notes that a fetch is due and does not carry it out here.
    _needsFetch = _autofetchEnabled;
    if (!_autofetchEnabled || _revertsObjectsByRefetching)
        return;
    // The rest only gathers names for the log. The user info, the loader and the class description
    // may each be missing, and a fixed text then takes the place of the name.
    ZKDictionary* userInfo = coder->getUserInfo();
    auto* loader = userInfo ? userInfo->getObjectForKey<ZKUIDLoader>("ZKCoderLoadingZKUIDLoader"_zk) : nullptr;
    ZKLog("Warning: %s ZKDisplayGroup (%s) does autofetch, but does not refetch on revert.",
          loader ? loader->getDocumentName() : "Unkonwn UI"_zk,
          _objectClassDescripton ? _objectClassDescripton->getClassname() : ""_zk);
}
