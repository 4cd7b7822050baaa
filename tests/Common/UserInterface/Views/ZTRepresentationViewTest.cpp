/*
 * Shows a list of small squares in a window, changes the items or their selection, and reads back
 * pixels, draw counts and selected items. The fixture puts three items into a ListRep, which makes
 * an ItemRep for an item, and draws once before a test begins. A test then changes an item, tells
 * its representations by invalidating them or updating the list, and calls draw() before it looks
 * at pixels.
 */
#include "Common/UserInterface/Views/ZTRepresentationView.h"

#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr platform::Color white = 0xFFFFFFFF;
constexpr platform::Color blue = 0xFF0000FF;
constexpr platform::Color red = 0xFFFF0000;

/// Something with a place, as notes have one.
class Item : public ZTDisplayedItem {
public:
    explicit Item(float itemX = 0, float itemY = 0) : x(itemX), y(itemY) {}
    float x, y;
};

class ItemRep : public ZTDisplayRep {
public:
    ItemRep() : ZTDisplayRep(SXEditorNoteRepType) {}
    int drawCount = 0;

protected:
    void layout() override {
        const Item* item = static_cast<Item*>(getDisplayedItem());
        // The place is relative to the view's origin, which moves when an item lies left of zero.
        // With an origin of 0, an item at x 40 covers 40 to 50.
        _bounds = _hitRect = {getRepresentationView()->getOriginX() + item->x, item->y, 10, 10};
        _extendedBounds = ZKGrowRect(_bounds, 2);
    }
    // Blue means unselected and red selected, which is how the tests read the selection from
    // pixels.
    void drawItem(ZKGraphicsContext* context, ZKRect) override {
        ++drawCount;
        context->setColor(isSelected() ? ZKColor::colorWithRGB(1, 0, 0) : ZKColor::colorWithRGB(0, 0, 1));
        context->fillRect(_bounds);
    }
};

/// Shows a list of items.
class ListRep : public ZTDisplayRep {
public:
    ZKRef<ZKList> items = ZKNew<ZKList>();

    ZKList* getItemsForRepType(ZTRepresentationType type) override { return items; }
    ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType type) override { return ZKNew<ItemRep>(); }
};

struct ZTRepresentationViewTest : WindowFixture, testing::Test {
    ZTRepresentationViewTest() {
        for (float x : {10, 40, 70})
            list->items->addObject(ZKNew<Item>(x, 20.0F));
        view->setFrame({0, 0, 200, 100});
        window->getRootView()->addSubview(view);
        view->addRepresentation(list);
        list->setDisplayedItem(ZKNew<Item>());
        list->setRepTypes({SXEditorNoteRepType});
        view->setCurrentRepresentation(list);
        view->updateRepresentationBounds();
        // Draws everything once, so the first test finds a count of 1 for each item.
        draw();
    }
    // Runs before the members are released, so the list leaves the view and the view leaves the
    // window while both still exist.
    ~ZTRepresentationViewTest() override {
        list->removeRepresentation();
        view->removeFromSuperview();
    }

    /// What the end of a user's action does.
    void draw() {
        // Has to come first: it marks the areas of changed representations, and the window then
        // draws only if something is marked.
        view->invalidateChangedRepresentations();
        window->displayIfNeeded();
    }
    Item* item(int32_t index) { return static_cast<Item*>(list->items->getObjectAtIndex(index)); }
    // Looks the representation up by the item now at that index, so the index follows the list
    // even after items were inserted or removed.
    ItemRep* rep(int32_t index) {
        return static_cast<ItemRep*>(list->findSubRepresentation(item(index), SXEditorNoteRepType));
    }
    std::vector<int> takeDrawCounts() {
        std::vector<int> counts;
        // Sets each count back to zero, so a later call tells only of drawing since this one.
        for (int32_t index = 0; index < list->items->getCount(); ++index)
            counts.push_back(std::exchange(rep(index)->drawCount, 0));
        return counts;
    }

    ZKRef<ZTRepresentationView> view = ZKNew<ZTRepresentationView>();
    ZKRef<ListRep> list = ZKNew<ListRep>();
};

} // namespace

TEST_F(ZTRepresentationViewTest, DrawsOnlyWhatHasChangedAndWhereItWas) {
    EXPECT_THAT(takeDrawCounts(), ElementsAre(1, 1, 1));
    item(1)->x = 110;
    item(1)->invalidateRepresentations();
    draw();
    // The moved item goes from 40 to 50 over to 110 to 120, touching neither neighbour, so their
    // counts stay 0. How often it is drawn itself is left open.
    EXPECT_THAT(takeDrawCounts(), ElementsAre(0, testing::Gt(0), 0));
    EXPECT_EQ(pixel(45, 25), white) << "where it was";
    EXPECT_EQ(pixel(115, 25), blue) << "where it is";
}

// As the frame of a selection, or the line where the song plays.
TEST_F(ZTRepresentationViewTest, DrawsAllThatHasChangedThoughAPartOfItIsDrawnBefore) {
    rep(1)->setIsSelected(true);
    rep(1)->invalidate(ZTDisplayRep::Appearance, ZTDisplayRep::All);
    // Draws a strip one unit wide through the item, without the view's own invalidation. The
    // pixels at 41 and 48 lie on either side of it, so they turn red only if that partial drawing
    // did not count as the whole.
    view->setNeedsDisplayInRect({43, 0, 1, 100});
    window->displayIfNeeded();
    draw();
    EXPECT_EQ(pixel(41, 25), red);
    EXPECT_EQ(pixel(48, 25), red);
}

TEST_F(ZTRepresentationViewTest, DrawsAnewWhereAnItemWas) {
    // Keeps the item alive after the list drops it, so that its representations can still be
    // counted.
    const ZKRef<Item> removed = item(0);
    list->items->removeObjectAtIndex(0);
    list->updateAllRepresentations();
    draw();
    EXPECT_EQ(pixel(15, 25), white);
    EXPECT_EQ(removed->getItemRepresentations()->getCount(), 0);
    EXPECT_EQ(list->getSubRepresentations().size(), 2U);
}

TEST_F(ZTRepresentationViewTest, KeepsRepresentationsInTheOrderOfTheirItems) {
    list->items->insertObjectAtIndex(ZKNew<Item>(25.0F, 20.0F), 1);
    list->updateAllRepresentations();
    std::vector<float> places;
    for (ZTDisplayRep* representation : list->getSubRepresentations())
        places.push_back(static_cast<Item*>(representation->getDisplayedItem())->x);
    EXPECT_THAT(places, ElementsAre(10, 25, 40, 70));
}

TEST_F(ZTRepresentationViewTest, HitsTheFrontmostAndSelects) {
    item(1)->x = 15;
    item(1)->invalidateRepresentations();
    draw();
    // Item 1 now covers 15 to 25 and item 0 covers 10 to 20. Both contain 17, and the later one in
    // the list wins.
    ZTDisplayRep* hit = list->hitTest({17, 25});
    EXPECT_EQ(hit, rep(1));
    EXPECT_EQ(list->hitTest({150, 25}), nullptr);

    list->selectSubRepresentation(hit);
    draw();
    EXPECT_EQ(pixel(17, 25), red);
    // The rectangle reaches from 60 to 160 and holds item 2 alone, which replaces the earlier
    // selection.
    list->selectSubRepresentationsInRect({SXEditorNoteRepType}, {60, 0, 100, 100});
    EXPECT_EQ(list->getSelectedItems()->getCount(), 1);
    EXPECT_EQ(list->getSelectedItems()->getFirstObject(), item(2));
    list->selectAllSubRepresentations();
    EXPECT_EQ(list->getSelectedItems()->getCount(), 3);
    view->setCurrentRepresentation(nullptr);
    EXPECT_EQ(list->getSelectedItems()->getCount(), 0);
}

TEST_F(ZTRepresentationViewTest, GrowsWithWhatItShows) {
    item(0)->x = -30;
    item(2)->x = 300;
    item(0)->invalidateRepresentations();
    item(2)->invalidateRepresentations();
    // The item at -30 stands at 100 in the view with this origin, and the one at 300 ends at 130 +
    // 310 = 440, which the width must reach.
    EXPECT_EQ(view->getOriginX(), 130);
    EXPECT_GE(view->getFrame().width, 130 + 310);
}

TEST_F(ZTRepresentationViewTest, ForgetsARepresentationThatGoes) {
    list->removeRepresentation();
    EXPECT_EQ(view->getCurrentRepresentation(), nullptr);
    EXPECT_EQ(view->getRepresentations().getCount(), 0);
    draw();
    EXPECT_EQ(pixel(15, 25), white);
}
