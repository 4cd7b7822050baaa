#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

TEST(ClassActionsTest, TheDesignerIsToldWhatAClassDoes) {
    const struct {
        const char* classname;
        const char* actionNames;
    } cases[] = {
        {"ZKTabView", "selectTabViewItem"},
        {"ZKPopUpButtonAssoc", "popUpButtonChanged"},
        {"ZKTextField", "ZKCut ZKCopy ZKPaste"},
        {"ZKComboBox", "ZKCut ZKCopy ZKPaste"}, // as it is a text field
        {"ZKColorWell", "ZKColorWellNullValueIndicatorAction"},
        {"ZKView", ""},
    };
    const ZKPoolScope pool;
    for (const auto& [classname, actionNames] : cases) {
        ZKClassDescription* description =
            ZKClassDescription::getClassDescriptionForClassname(ZKString::createWithCString(classname));
        EXPECT_EQ(ZKString::createByJoiningComponents(description->getAllActionNames(), " "_zk)->getUTF8String(),
                  actionNames)
            << classname;
    }
}

} // namespace
