#pragma once

#include "ZKFoundation/Runtime/ZKException.h"

/// Whatever has been thrown, which may be anything where foreign code runs. Called inside a catch block.
ZKException* ZKGetCaughtException();
