#pragma once

#include "ZKFoundation/ZKForward.h"

/// Writes the five characters that mean something in XML as entities.
ZKString* ZKEscapeXMLText(ZKString* string);
