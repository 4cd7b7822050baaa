/*
 * Works out a Tab order from where the editable fields stand on the screen. The view tree is
 * searched, nearly equal heights are made equal, and the fields are sorted by row and then from
 * left to right. Both public functions build the list anew on each call, so it follows the current
 * layout and its plain pointers are not kept.
 */
#include "ZKUserInterface/Controls/ZKTextFieldOrder.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <algorithm>
#include <vector>

namespace {

struct Place {
    ZKTextField* field;
    float row;
    float x;
};

void collectFields(ZKView* view, std::vector<Place>& places) {
    for (ZKView* subview : ZKEach<ZKView>(view->getSubviews())) {
        if (auto* field = ZKCast<ZKTextField>(subview); field && field->isEditable() && field->canBecomeKeyView()) {
            // Screen coordinates make fields with different superviews comparable.
            const ZKPoint corner = field->convertPointToScreen({0, 0});
            places.push_back({field, corner.y, corner.x});
        } else {
            collectFields(subview, places);
        }
    }
}

/// Fields that stand beside each other need not do so to the pixel.
void alignRows(std::vector<Place>& places) {
    constexpr float sameRow = 8;
    std::ranges::stable_sort(places, {}, &Place::row);
    // Compares with the row already aligned, so small offsets do not add up: 100, 105, 109 become
    // 100, 100, 109.
    for (size_t i = 1; i < places.size(); ++i)
        if (places[i].row - places[i - 1].row < sameRow)
            places[i].row = places[i - 1].row;
}

std::vector<Place> findFields(ZKRootView* rootView) {
    std::vector<Place> places;
    if (rootView)
        collectFields(rootView, places);
    alignRows(places);
    std::ranges::stable_sort(places, {}, [](const Place& place) { return std::pair(place.row, place.x); });
    return places;
}

} // namespace

ZKTextField* ZKFindFirstFieldInReadingOrder(ZKRootView* rootView) {
    const std::vector<Place> places = findFields(rootView);
    return places.empty() ? nullptr : places.front().field;
}

ZKTextField* ZKFindFieldInReadingOrder(ZKTextField* field, int direction) {
    const std::vector<Place> places = findFields(field->getRootView());
    const auto present = std::ranges::find(places, field, &Place::field);
    const auto next = present - places.begin() + direction;
    // A field that is not listed stands at the end, where a direction of -1 would yield a valid
    // index, hence the first test.
    const bool exists = present != places.end() && next >= 0 && next < std::ssize(places);
    return exists ? places[static_cast<size_t>(next)].field : nullptr;
}
