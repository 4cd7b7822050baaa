#pragma once

#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKFoundation/ZKFoundation.h"

#include <ostream>
#include <vector>

/// A bar position as tests write it. The members stand in the order of "4/4 at 120 from 0 s".
struct SampleBars {
    int32_t signatureNum = 4;
    int32_t signatureDenom = 4;
    double tempo = 120;
    double start = 0;
};

bool operator==(const SampleBars& a, const SampleBars& b);
std::ostream& operator<<(std::ostream& stream, const SampleBars& bars);

/// The top of a time track's tree: its edits can be undone.
class SampleTimeTrackOwner : public ZKModelObject {
    ZK_OBJECT(SampleTimeTrackOwner, ZKModelObject)
public:
    ZKUndoManager* getUndoManager() override { return _undoManager; }

    ZKRef<ZKUndoManager> _undoManager = ZKNew<ZKUndoManager>();
};

/// A time track in a phrase.
class SampleTimeTrack {
public:
    explicit SampleTimeTrack(const std::vector<SampleBars>& map = {{}});

    SXTimeTrack* operator->() const { return _timeTrack; }
    operator SXTimeTrack*() const { return _timeTrack; }
    SXBarTimeDefinition* operator[](int32_t index) const;

    std::vector<SampleBars> getMap() const { return readMap(_timeTrack->getBarPositions()); }
    /// What an edit has answered.
    static std::vector<SampleBars> readMap(ZKList* barPositions);

    ZKUndoManager* getUndoManager() const { return _owner->_undoManager; }

private:
    ZKRef<SampleTimeTrackOwner> _owner = ZKNew<SampleTimeTrackOwner>();
    ZKRef<SXTimeTrack> _timeTrack = ZKNew<SXTimeTrack>();
};
