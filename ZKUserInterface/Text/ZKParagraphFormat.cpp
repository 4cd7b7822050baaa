/*
 * Lists by name the four fields that describe a paragraph format, with the classes of the objects
 * behind the default character format and the tabs.
 */
#include "ZKUserInterface/Text/ZKParagraphFormat.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Text/ZKCharacterFormat.h"

ZK_DESCRIBE(ZKParagraphTab);

ZK_DESCRIBE(ZKParagraphFormat)
    .field<&ZKParagraphFormat::_textAlignment>("_textAlignment")
    .toOne<&ZKParagraphFormat::_defaultCharacterFormat>("_defaultCharacterFormat", "ZKCharacterFormat")
    .field<&ZKParagraphFormat::_lineSpacing>("_lineSpacing")
    .toMany<&ZKParagraphFormat::_tabs>("_tabs", "ZKParagraphTab");
