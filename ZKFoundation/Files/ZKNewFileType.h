#pragma once

#include "ZKFoundation/ZKForward.h"

#include <initializer_list>

/// A type with all that it is known by, for whoever owns the format to keep as long as the process lives.
ZKFileType* ZKNewFileType(ZKString* description, ZKString* identifier, std::initializer_list<ZKString*> extensions,
                          std::initializer_list<ZKString*> hfsTypes = {});
