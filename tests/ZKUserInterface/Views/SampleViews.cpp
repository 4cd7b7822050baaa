#include "tests/ZKUserInterface/Views/SampleViews.h"

ZK_DESCRIBE(SampleView);
