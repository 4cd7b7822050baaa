#pragma once

#include "ZKFoundation/Runtime/ZKNumeric.h" // where it has moved
