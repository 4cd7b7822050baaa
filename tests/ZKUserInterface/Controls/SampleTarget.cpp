/*
 * Makes change() reachable under the name that ControlFixture gives its controls.
 */
#include "tests/ZKUserInterface/Controls/SampleTarget.h"

ZK_DESCRIBE(SampleTarget).method<&SampleTarget::change>("change");
