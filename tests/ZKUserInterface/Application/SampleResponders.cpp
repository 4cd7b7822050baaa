/*
 * Describes methods of the sample responders under the names that actions use.
 */
#include "tests/ZKUserInterface/Application/SampleResponders.h"

ZK_DESCRIBE(SampleResponder).method<&SampleResponder::play>("play").method<&SampleResponder::fail>("fail");
ZK_DESCRIBE(SamplePanel).method<&SamplePanel::open>("open");
