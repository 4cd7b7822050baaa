/*
 * Gives each new set of parameters a play algorithm object of its own.
 */
#include "Common/Model/SourceWaves/SXProcessSoundfileParams.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(SXProcessSoundfileParams);

void SXProcessSoundfileParams::initObject() {
    Inherited::initObject();
    _playAlgorithm = ZKNew<SXPlayAlgorithmParams>();
}
