/*
 * Describes a parameter mapping to the runtime, resets it and stores it, with the values going
 * through the atomic accessors.
 */
#include "Orvo/Engine/OVParameterMapping.h"

#include "Orvo/Engine/OVProgram.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(OVParameterMapping)
    .field<&OVParameterMapping::_target>("_target")
    .field<&OVParameterMapping::_minKey>("_minKey")
    .field<&OVParameterMapping::_maxKey>("_maxKey")
    .toOne<&OVParameterMapping::_program>("_program", "OVProgram")
    .method<&OVParameterMapping::setTarget>("setTarget")
    .method<&OVParameterMapping::setMinKey>("setMinKey")
    .method<&OVParameterMapping::setMaxKey>("setMaxKey");

// `NoTarget` alone ends its effect, whatever the keys are; these go back to 36 to 72.
void OVParameterMapping::reset() {
    setTarget(NoTarget);
    setMinKey(firstMinKey);
    setMaxKey(firstMaxKey);
}

void OVParameterMapping::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeInt(getTarget());
    coder->encodeInt(getMinKey());
    coder->encodeInt(getMaxKey());
    coder->encodeObjectReference(_program);
}

// There is no version, so the four values are expected in just this order. The program's reference
// is read and dropped, which leaves `_program` as it was.
void OVParameterMapping::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    setTarget(coder->decodeInt());
    setMinKey(coder->decodeInt());
    setMaxKey(coder->decodeInt());
    coder->decodeObject(); // the program knows its mappings, and tells them
}
