#pragma once

#include "ZKFoundation/ZKForward.h"

/// A kind of file of the instrument; the caller keeps it for good.
ZKFileType* OVNewFileType(ZKString* description, ZKString* identifier, ZKString* extension);
