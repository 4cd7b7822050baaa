/*
 * Gives each of the three record classes its ZK_DESCRIBE, in one translation unit.
 */
#include "tests/ZKFoundation/Archives/SampleRecord.h"

ZK_DESCRIBE(SampleRecord);
ZK_DESCRIBE(SampleOtherRecord);
ZK_DESCRIBE(SampleAbstractRecord);
