#include "Common/UserInterface/Representations/ZTDisplayRep.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <unordered_set>

// Which representations there are below one: a kind each for what the tool shows, and one of that kind for each item.

namespace {

bool contains(const ZTRepresentationTypes& types, ZTRepresentationType type) {
    return std::ranges::find(types, type) != types.end();
}

} // namespace

void ZTDisplayRep::setRepTypes(const ZTRepresentationTypes& types) {
    const ZTRepresentationTypes shownTypes = _repTypes;
    for (ZTRepresentationType type : shownTypes)
        if (!contains(types, type))
            removeRepType(type);
    for (ZTRepresentationType type : types)
        if (!contains(_repTypes, type))
            addRepType(type);
    if (_repTypes != types) // one that has come back lies in front of those that stayed
        for (ZTRepresentationType type : types)
            bringRepTypeToFront(type);
}

void ZTDisplayRep::addRepType(ZTRepresentationType type) {
    if (contains(_repTypes, type))
        return;
    _repTypes.push_back(type);
    updateRepresentationsOfType(type);
}

void ZTDisplayRep::removeRepType(ZTRepresentationType type) {
    if (!contains(_repTypes, type))
        return;
    const std::vector<ZKRef<ZTDisplayRep>> representations = _subReps;
    for (ZTDisplayRep* representation : representations)
        if (representation->_repType == type)
            representation->removeRepresentation();
    std::erase(_repTypes, type);
}

void ZTDisplayRep::moveRepType(ZTRepresentationType type, bool toFront) {
    if (!contains(_repTypes, type))
        return;
    std::ranges::stable_partition(_repTypes, [&](ZTRepresentationType other) { return (other == type) != toFront; });
    std::ranges::stable_partition(
        _subReps, [&](ZTDisplayRep* representation) { return (representation->_repType == type) != toFront; });
}

void ZTDisplayRep::bringRepTypeToFront(ZTRepresentationType type) { moveRepType(type, true); }

void ZTDisplayRep::sendRepTypeToBack(ZTRepresentationType type) { moveRepType(type, false); }

void ZTDisplayRep::updateRepresentationsOfType(ZTRepresentationType type) {
    if (!contains(_repTypes, type))
        return;
    const ZKRef<ZKList> items = getItemsForRepType(type);
    if (!items)
        return;
    std::unordered_set<const ZKObject*> wanted;
    for (ZKObject* item : *items)
        wanted.insert(item);

    // Those of this kind, in their order: what stands beside one that comes or goes is drawn anew.
    std::vector<ZKRef<ZTDisplayRep>> previous;
    std::ranges::copy_if(_subReps, std::back_inserter(previous),
                         [&](ZTDisplayRep* representation) { return representation->_repType == type; });
    std::vector<ZKRef<ZTDisplayRep>> neighbours;
    const auto addNeighbour = [&](const std::vector<ZKRef<ZTDisplayRep>>& representations, size_t index) {
        if (updatesNeighbourRepresentations() && index < representations.size())
            neighbours.push_back(representations[index]);
    };
    for (size_t index = 0; index < previous.size(); ++index)
        if (!wanted.contains(previous[index]->getDisplayedItem())) {
            addNeighbour(previous, index - 1);
            addNeighbour(previous, index + 1);
        }
    for (ZTDisplayRep* representation : previous)
        if (!wanted.contains(representation->getDisplayedItem()))
            representation->removeRepresentation();

    std::vector<ZKRef<ZTDisplayRep>> current;
    std::vector<size_t> added;
    for (ZKObject* object : *items) {
        ZTDisplayedItem* item = ZKCast<ZTDisplayedItem>(object);
        ZKRef<ZTDisplayRep> representation = findSubRepresentation(item, type);
        if (!representation) {
            representation = createRepresentationOfType(type);
            if (!representation)
                continue;
            representation->_parentRep = this;
            representation->setDisplayedItem(item);
            added.push_back(current.size());
        }
        current.push_back(std::move(representation));
    }
    std::erase_if(_subReps, [&](ZTDisplayRep* representation) { return representation->_repType == type; });
    _subReps.insert(_subReps.end(), current.begin(), current.end());

    for (size_t index : added) {
        addNeighbour(current, index - 1);
        addNeighbour(current, index + 1);
        current[index]->invalidate(Everything, All);
    }
    for (ZTDisplayRep* neighbour : neighbours)
        if (neighbour->_parentRep)
            neighbour->invalidate(Everything, All);
    if (neighbours.empty() && !_vacatedRects.empty())
        invalidate(Appearance, OnlyThis);
    if (!added.empty())
        didAddRepresentations();
}

void ZTDisplayRep::updateAllRepresentations() {
    if (_repTypes.empty()) {
        invalidate(Everything, OnlyThis);
        return;
    }
    const ZTRepresentationTypes types = _repTypes;
    for (ZTRepresentationType type : types)
        updateRepresentationsOfType(type);
}
