#include "Common/Application/Application/SXSonopticApplication.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXSonopticApplication);

ZKString* SXSonopticApplication::getCreatorTypeString() { return "SLDY"_zk; }
