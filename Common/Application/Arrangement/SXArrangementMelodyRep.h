#pragma once

#include "Common/UserInterface/Representations/SXMelodyDisplayRep.h"

class SXArrangementView;
class SXTrack;

/// Shows the melody of a track in a phrase: its notes, and above them the same notes on a staff, where the view wants
/// that.
class SXArrangementMelodyRep : public SXMelodyDisplayRep {
    ZK_OBJECT(SXArrangementMelodyRep, SXMelodyDisplayRep)
public:
    SXArrangementMelodyRep() : SXMelodyDisplayRep(SXArrangementMelodyRepType) {}

    SXArrangementView* getArrangementView() const;
    /// Null while the melody is in none.
    SXTrack* getTrack() const;

    // -- Its lane, in pixels

    int32_t getTrackHeight() const;
    /// While the track is dragged, where it is seen.
    int32_t getTrackTop() const;
    /// Never lower than the view allows.
    void resizeTrackBy(float distance);
    /// Of the view's usual height.
    float getHeightFactor() const { return _heightFactor; }

    /// The highest and the lowest note fill the lane: when they change, all others get new places.
    void followPitchRange();

    void setShowsScoreNotes(bool shows) { _showsScoreNotes = shows; }
    bool showsScoreNotes() const { return _showsScoreNotes; }

    ZKList* getItemsForRepType(ZTRepresentationType type) override;
    ZKRef<ZTDisplayRep> createRepresentationOfType(ZTRepresentationType type) override;
    void didAddRepresentations() override;
    bool updatesNeighbourRepresentations() override { return true; }

private:
    struct PitchRange {
        int32_t lowest = 0;
        int32_t highest = 0;
        bool isKnown = false;
        bool operator==(const PitchRange&) const = default;
    };

    PitchRange _pitchRange;
    float _heightFactor = 1;
    bool _showsScoreNotes = false;
};
