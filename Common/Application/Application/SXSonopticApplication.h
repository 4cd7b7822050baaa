#pragma once

#include "ZKUserInterface/Application/ZKApplication.h"

/// The editing application: documents of phrases on tracks, in windows of their own.
class SXSonopticApplication : public ZKApplication {
    ZK_OBJECT(SXSonopticApplication, ZKApplication)
public:
    ZKString* getCreatorTypeString() override;
};
