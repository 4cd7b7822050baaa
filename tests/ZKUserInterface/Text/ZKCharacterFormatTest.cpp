/*
 * Sends a character format through an archive and back, and checks that font and rendering style
 * survive and what counts as equal.
 */
#include "ZKUserInterface/Text/ZKCharacterFormat.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKFont.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKCharacterFormat, FindsItsFontAgainInAnArchive) {
    ZKPoolScope pool;
    const auto format = ZKNew<ZKCharacterFormat>();
    format->initWithFont(ZKFont::fontWithNameStyleHeight("Not Installed"_zk, ZKFont::Italic, 13));
    format->setRenderingStyle(2);
    ZKData* data = ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(format);
    const auto unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    auto* copy = ZKCast<ZKCharacterFormat>(unarchiver->getRootObjectForData(data));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getFont(), format->getFont());
    EXPECT_EQ(copy->getRenderingStyle(), 2);
    // The original still has style 2, so equality must leave the rendering style out.
    copy->setRenderingStyle(0);
    EXPECT_TRUE(copy->isEqual(format));
    // The font does count: a height of 14 instead of 13 is enough to differ.
    copy->setFont(format->getFont()->fontWithHeight(14));
    EXPECT_FALSE(copy->isEqual(format));
}

} // namespace
