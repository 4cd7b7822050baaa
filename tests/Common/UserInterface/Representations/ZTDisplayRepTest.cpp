#include "Common/UserInterface/Representations/ZTDisplayRep.h"

#include "ZKFoundation/ZKFoundation.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

constexpr ZTRepresentationType body = SXEditorNoteRepType;
constexpr ZTRepresentationType handle = SXEditorNoteTimeHandleRepType;

class Item : public ZTDisplayedItem {
public:
    explicit Item(char itemName = ' ') : name(itemName) {}
    char name;
};

/// A body in a column of its own, with a handle below it.
class PartRep : public ZTDisplayRep {
public:
    explicit PartRep(ZTRepresentationType type = body) : ZTDisplayRep(type) {}

protected:
    void layout() override {
        const int column = static_cast<Item*>(getDisplayedItem())->name - 'a';
        _bounds = _hitRect = {20.0F * static_cast<float>(column), getRepType() == body ? 0.0F : 20.0F, 10, 10};
    }
};

class WholeRep : public ZTDisplayRep {
public:
    ZKRef<ZKList> items = ZKNew<ZKList>();

    ZKList* getItemsForRepType(ZTRepresentationType) override { return items; }
    ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType type) override { return ZKNew<PartRep>(type); }
};

/// Four items with a body and a handle each.
struct ZTDisplayRepTest : Test {
    ZTDisplayRepTest() {
        for (const char name : std::string("abcd"))
            whole->items->addObject(ZKNew<Item>(name));
        whole->setDisplayedItem(ZKNew<Item>());
        whole->setRepTypes({body, handle});
        for (const ZTRepresentationType type : {body, handle})
            for (int32_t index = 0; index < 4; ++index)
                rep(index, type)->getBounds();
    }
    ~ZTDisplayRepTest() override { whole->removeRepresentation(); }

    ZTDisplayRep* rep(int32_t index, ZTRepresentationType type) const {
        return whole->findSubRepresentation(whole->items->getObjectAtIndex<Item>(index), type);
    }
    /// Small letters are bodies, capitals handles.
    std::string getSelection() const {
        std::string names;
        for (ZTDisplayRep* representation : whole->getSubRepresentations())
            if (representation->isSelected()) {
                const char name = static_cast<Item*>(representation->getDisplayedItem())->name;
                names += representation->getRepType() == body ? name : static_cast<char>(std::toupper(name));
            }
        EXPECT_EQ(names.size(), whole->getSelectedSubRepresentations().size());
        return names;
    }

    ZKPoolScope pool;
    ZKRef<WholeRep> whole = ZKNew<WholeRep>();
};

} // namespace

TEST_F(ZTDisplayRepTest, SelectsAnItemsOtherRepresentationsOnlyWhereItemsAreSelectedWhole) {
    whole->selectSubRepresentation(rep(1, body));
    EXPECT_EQ(getSelection(), "b");
    whole->setSelectsWholeItems(true);
    whole->synchronizeWholeItemSelection();
    whole->selectSubRepresentation(rep(2, handle));
    EXPECT_EQ(getSelection(), "bcBC");
    whole->setSelectsWholeItems(false);
    whole->deselectSubRepresentation(rep(1, handle));
    EXPECT_EQ(getSelection(), "cC") << "the others of the item go along in any case";
    whole->selectAllSubRepresentations();
    EXPECT_EQ(getSelection(), "abcdABCD");
    whole->deselectAllSubRepresentations();
    EXPECT_EQ(getSelection(), "");
}

TEST_F(ZTDisplayRepTest, PutsAKindThatComesBackWhereItWas) {
    whole->setRepTypes({handle});
    whole->setRepTypes({body, handle});
    EXPECT_EQ(whole->getSubRepresentations().front()->getRepType(), body);
    EXPECT_EQ(whole->getSubRepresentations().back()->getRepType(), handle);
}

TEST_F(ZTDisplayRepTest, SelectsWhatIsInARectangle) {
    const ZKRect bodiesOfBAndC{15, 0, 40, 5};
    const ZKRect handlesOfCAndD{35, 20, 40, 5};
    whole->selectSubRepresentation(rep(0, body));
    const ZKRef<ZKList> before = ZKList::createWithObjects(rep(0, body));

    EXPECT_TRUE(whole->selectSubRepresentationsInRect({body}, bodiesOfBAndC, before));
    EXPECT_EQ(getSelection(), "abc");
    EXPECT_FALSE(whole->selectSubRepresentationsInRect({body}, bodiesOfBAndC, before));
    EXPECT_TRUE(whole->selectSubRepresentationsInRect({body, handle}, handlesOfCAndD, before))
        << "the first kind counts";
    EXPECT_EQ(getSelection(), "a");

    whole->setSelectsWholeItems(true);
    whole->synchronizeWholeItemSelection();
    EXPECT_TRUE(whole->selectSubRepresentationsInRect({body, handle}, handlesOfCAndD, before));
    EXPECT_EQ(getSelection(), "acdACD") << "any kind counts, and what was selected before stays whole";
    EXPECT_TRUE(whole->selectSubRepresentationsInRect({body, handle}, handlesOfCAndD));
    EXPECT_EQ(getSelection(), "cdCD");
}
