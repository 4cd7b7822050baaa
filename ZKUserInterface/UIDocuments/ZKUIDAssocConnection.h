#pragma once

#include "ZKUserInterface/UIDocuments/ZKUIDObjectConnection.h"

/// Keeps a control of a UI document in step with what a display group selects.
class ZKUIDAssocConnection : public ZKUIDObjectConnection {
    ZK_OBJECT(ZKUIDAssocConnection, ZKUIDObjectConnection)
public:
    /// The object is the display group, the target the control.
    virtual void initWithAssociation(ZKAssociation* association, ZKObject* object, ZKObject* target);
    void establishConnection() override;
    /// Nothing is bound afterwards.
    void breakConnection() override;

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    ZKRef<ZKAssociation> _association;
};
