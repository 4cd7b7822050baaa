/*
 * Creates the shared parameters object on the first call; later calls return that one.
 */
#include "Common/Model/Detection/SXParameters.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKRef.h"

ZK_DESCRIBE(SXParameters);

SXParameters* SXParameters::getSharedParameters() {
    static SXParameters* const parameters = ZKNew<SXParameters>().detach();
    return parameters;
}
