/*
 * Builds the same small tree of groups and actions for both tests and checks what a pool makes of
 * it. One test turns the generated menus into text, so that order, nesting and separators are
 * compared at once; the other looks up titles and info values and has a group refused. Actions
 * name no group when they are added: they go to the group added last.
 */
#include "ZKUserInterface/Actions/ZKActionPool.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

/// "Edit" with "Cut" and "Level" (which has no key), and "Marks" within it, without keys.
class ZKActionPoolTest : public Test {
protected:
    ZKActionPoolTest() {
        pool->addGroup("Edit"_zk, "Edit"_zk, nullptr);
        pool->addAction("ZKCut"_zk, "Cut"_zk, "Command-x"_zk);
        pool->addActionWithInfo("setLevel"_zk, "Level"_zk, nullptr,
                                ZKDictionary::createWithObjectsAndKeys(ZKNumber::createWithFloat(0), "minValue"_zk));
        // The third argument names the parent. The next action goes to "Marks" and no longer to
        // "Edit".
        pool->addGroup("Marks"_zk, "Marks"_zk, "Edit"_zk);
        pool->addAction("addMark"_zk, "Add Mark"_zk, nullptr);
    }

    static std::string describe(ZKMenu* menu) {
        std::string text;
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems())) {
            text += item->getTitle()->getUTF8String();
            if (item->hasSubmenu())
                text += "(" + describe(item->getSubmenu()) + ")";
            text += "|";
        }
        return text;
    }

    ZKPoolScope poolScope;
    ZKRef<ZKActionPool> pool = ZKNew<ZKActionPool>();
};

TEST_F(ZKActionPoolTest, MakesMenusOfItsGroups) {
    EXPECT_EQ(describe(pool->getActionMenuForGroup(nullptr)), " |Edit(Cut|Level|-|Marks(Add Mark|)|)|");
    // "Level" and "Add Mark" have no key and drop out. "Marks", left empty, goes with them, but
    // the separator stays.
    EXPECT_EQ(describe(pool->getKeyActionMenuForGroup(nullptr)), " |Edit(Cut|-|)|");
    ZKMenu* menu = pool->getActionMenuForGroup("Edit"_zk);
    // Compares pointers: asking twice has to give the same menu.
    EXPECT_EQ(menu, pool->getActionMenuForGroup("Edit"_zk));
    EXPECT_TRUE(menu->getItemAtIndex(0)->getTagObject()->isEqual("ZKCut"_zk));
    EXPECT_FALSE(pool->getActionMenuForGroup("Nothing"_zk));
}

TEST_F(ZKActionPoolTest, KnowsItsActions) {
    EXPECT_TRUE(pool->getTitleForAction("addMark"_zk)->isEqual("Add Mark"_zk));
    EXPECT_FALSE(pool->getTitleForAction("unknown"_zk));
    EXPECT_TRUE(pool->actionHasInfoForKey("setLevel"_zk, "minValue"_zk));
    EXPECT_FALSE(pool->actionHasInfoForKey("setLevel"_zk, "maxValue"_zk));
    // The parent is unknown. The pool raises and, as the next line checks, keeps nothing of the
    // group.
    EXPECT_EQ(nameRaisedBy([&] { pool->addGroup("Lost"_zk, "Lost"_zk, "Nothing"_zk); }), "ZKAssertionException");
    EXPECT_FALSE(pool->getGroupWithIdentifier("Lost"_zk));
}

} // namespace
