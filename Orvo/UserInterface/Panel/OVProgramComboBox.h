#pragma once

#include "ZKUserInterface/Controls/ZKComboBox.h"

/// The name of the program. Its menu shows the folders of all soundbanks; each of the innermost makes a new program of
/// its phrases, by "chooseDefaultProgram" and the "path" in the item's user information.
class OVProgramComboBox : public ZKComboBox {
    ZK_OBJECT(OVProgramComboBox, ZKComboBox)
public:
    /// Null when there is nothing to choose from.
    ZKMenu* createMenu() override;
    /// That of content, and not of controls.
    ZKFont* getFont() override;

private:
    ZKRef<ZKMenuItem> createItem(ZKString* title, ZKFilePath* folder);
};
