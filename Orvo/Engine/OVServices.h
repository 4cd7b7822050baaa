#pragma once

#include "Common/Model/SXModelServices.h"

/// What phrases ask the user. Where nobody can be asked, the last answer holds: it goes on with what there is.
class OVServices : public SXModelServices {
public:
    int32_t ask(ZKString* title, ZKString* message, ZKList* buttonTitles) override;
    int32_t askToOpenNewerSXDFile(ZKFilePath* path) override;
    void lookForFileArchives() override;
};
