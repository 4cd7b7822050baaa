#pragma once

#include "ZKFoundation/Model/ZKProperty.h"
#include "ZKFoundation/Values/ZKGeometry.h"

/// A property that leads from a source class to one or to many objects of a destination class. Its key is the name to
/// the destination.
class ZKRelationship : public ZKProperty {
    ZK_OBJECT(ZKRelationship, ZKProperty)
public:
    static ZKRelationship* createToOneRelationship(ZKString* key, ZKString* destinationClassname);
    static ZKRelationship* createToManyRelationship(ZKString* key, ZKString* destinationClassname);
    /// A copy that no class description owns yet. The order of the destination list is not copied.
    static ZKRelationship* createWithRelationship(ZKRelationship* relationship);

    ZKString* getNameToDestination() const { return getKey(); }
    void setNameToDestination(ZKString* name);
    /// The key under which the destination points back, or null.
    ZKString* getNameToSource() const { return _nameToSource; }
    void setNameToSource(ZKString* name) { _nameToSource = name; }
    ZKString* getSourceClassname() const { return _sourceClassname; }
    void setSourceClassname(ZKString* classname) { _sourceClassname = classname; }
    ZKString* getDestinationClassname() const { return _destinationClassname; }
    void setDestinationClassname(ZKString* classname) { _destinationClassname = classname; }
    ZKCardinality getSourceCardinality() const { return _sourceCardinality; }
    void setSourceCardinality(ZKCardinality cardinality) { _sourceCardinality = cardinality; }
    ZKCardinality getDestinationCardinality() const { return _destinationCardinality; }
    void setDestinationCardinality(ZKCardinality cardinality) { _destinationCardinality = cardinality; }
    bool isToMany() const { return _destinationCardinality.maximum > 1; }

    bool sourceOwnsDestination() const { return _sourceOwnsDestination; }
    void setSourceOwnsDestination(bool owns) { _sourceOwnsDestination = owns; }
    bool sourceRetainsDestination() const { return _sourceRetainsDestination; }
    void setSourceRetainsDestination(bool retains) { _sourceRetainsDestination = retains; }
    bool isDestinationListOrdered() const { return _isDestinationListOrdered; }

    // What lies at the other end; null while no class description owns the relationship.

    ZKClassDescription* getDestinationClassDescription();
    /// The keys of the destination's relationships that lead back to the owner's class.
    ZKList* getPossibleInverseRelationshipKeys();
    ZKRelationship* getInverseRelationship();
    ZKString* getInverseRelationshipKey();

    // -- Undoable setters

    void _editNameToSource(ZKString* name);
    void _editSourceClassname(ZKString* classname);
    /// Tells the owner's class model too, so that names which point back follow.
    void _editNameToDestination(ZKString* name);
    void _editDestinationClassname(ZKString* classname);
    void _editSourceCardinality(ZKCardinality cardinality);
    void _editDestinationCardinality(ZKCardinality cardinality);
    void _editSourceOwnsDestination(bool owns);
    void _editSourceRetainsDestination(bool retains);
    void _editIsDestinationListOrdered(bool isOrdered);

private:
    ZKRef<ZKString> _nameToSource;
    ZKRef<ZKString> _sourceClassname;
    ZKRef<ZKString> _destinationClassname;
    ZKCardinality _sourceCardinality;
    ZKCardinality _destinationCardinality;
    bool _isSourceNavigable = false;
    bool _isDestinationNavigable = true;
    bool _sourceOwnsDestination = true;
    bool _destinationOwnsSource = false;
    bool _sourceRetainsDestination = true;
    bool _isDestinationListOrdered = false;
};
