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

namespace {

using Representations = std::vector<ZKRef<ZTDisplayRep>>;

/// The places of those that the others lack.
std::vector<size_t> findMissing(const Representations& representations, const Representations& others) {
    const std::unordered_set<const ZTDisplayRep*> known(others.begin(), others.end());
    std::vector<size_t> places;
    for (size_t place = 0; place < representations.size(); ++place)
        if (!known.contains(representations[place]))
            places.push_back(place);
    return places;
}

void addNeighbours(const Representations& representations, const std::vector<size_t>& places,
                   Representations& neighbours) {
    for (size_t place : places) {
        if (place > 0)
            neighbours.push_back(representations[place - 1]);
        if (place + 1 < representations.size())
            neighbours.push_back(representations[place + 1]);
    }
}

} // namespace

ZKRef<ZTDisplayRep> ZTDisplayRep::findOrMakeSubRepresentation(ZTDisplayedItem* item, ZTRepresentationType type) {
    if (ZTDisplayRep* present = findSubRepresentation(item, type))
        return present;
    const ZKRef<ZTDisplayRep> representation = createRepresentationOfType(type);
    if (representation) {
        representation->_parentRep = this;
        representation->setDisplayedItem(item);
    }
    return representation;
}

void ZTDisplayRep::updateRepresentationsOfType(ZTRepresentationType type) {
    if (!contains(_repTypes, type))
        return;
    const ZKRef<ZKList> items = getItemsForRepType(type);
    if (!items)
        return;
    const auto isOfType = [type](ZTDisplayRep* representation) { return representation->_repType == type; };
    Representations previous;
    std::ranges::copy_if(_subReps, std::back_inserter(previous), isOfType);
    Representations current;
    for (ZKObject* item : *items)
        if (ZKRef<ZTDisplayRep> representation = findOrMakeSubRepresentation(ZKCast<ZTDisplayedItem>(item), type))
            current.push_back(std::move(representation));

    const std::vector<size_t> gone = findMissing(previous, current);
    const std::vector<size_t> added = findMissing(current, previous);
    for (size_t place : gone)
        previous[place]->removeRepresentation();
    std::erase_if(_subReps, isOfType);
    _subReps.insert(_subReps.end(), current.begin(), current.end());

    Representations neighbours;
    if (updatesNeighbourRepresentations()) {
        addNeighbours(previous, gone, neighbours);
        addNeighbours(current, added, neighbours);
    }
    for (size_t place : added)
        current[place]->invalidate(Everything, All);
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
