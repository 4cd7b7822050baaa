/*
 * Lets an association do the work of a connection: establishing is passed on to it, and breaking
 * unbinds it. Without an association both do nothing. The association is archived along with the
 * connection.
 */
#include "ZKUserInterface/UIDocuments/ZKUIDAssocConnection.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Bindings/ZKAssociation.h"

ZK_DESCRIBE(ZKUIDAssocConnection).toOne<&ZKUIDAssocConnection::_association>("_association", "ZKAssociation");

void ZKUIDAssocConnection::initWithAssociation(ZKAssociation* association, ZKObject* object, ZKObject* target) {
    initWithObject(object, nullptr, target, true, true);
    _association = association;
}

void ZKUIDAssocConnection::establishConnection() {
    if (_association)
        _association->establishConnection();
}

void ZKUIDAssocConnection::breakConnection() {
    if (_association)
        _association->unbindAll();
}

void ZKUIDAssocConnection::encodeWithCoder(ZKCoder* coder) {
    // The base class comes first here and in initWithCoder; both must keep the same order, since
    // the association is read without a key.
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_association);
}

void ZKUIDAssocConnection::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _association = coder->decodeObjectOfKind<ZKAssociation>();
}
