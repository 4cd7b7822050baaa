#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"

class ZKBetaChecklistState;

/// Offers the verdicts to UI documents, which can only ask an object for them.
class ZKBetaChecklistObjectPool : public ZKObject {
    ZK_OBJECT(ZKBetaChecklistObjectPool, ZKObject)
public:
    ZKList* getStates();

private:
    ZKListOf<ZKBetaChecklistState> _states; ///< kept for documents
};
