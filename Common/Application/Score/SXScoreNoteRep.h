#pragma once

#include "Common/UserInterface/Representations/SXNoteDisplayRep.h"
#include "Common/UserInterface/Score/SXScoreNoteImages.h"

/// A note as it is written on a staff.
class SXScoreNoteRep : public SXNoteDisplayRep {
    ZK_OBJECT(SXScoreNoteRep, SXNoteDisplayRep)
public:
    explicit SXScoreNoteRep(ZTRepresentationType type = SXScoreNoteRepType) : SXNoteDisplayRep(type) {}

    const SXScoreNote& getScoreNote() const { return _scoreNote; }

protected:
    void layout() override;
    void drawItem(ZKGraphicsContext* context, ZKRect rect) override;

    /// Where a staff's time begins, and how wide it is.
    struct TimeAxis {
        float originX;
        float pixelsPerSecond;
        bool groupsNotes;
    };
    /// Writes the note on a staff whose middle line, or only line, is at that height. False without a melody.
    bool writeNote(const TimeAxis& axis, float middleLineY);

    SXScoreNote _scoreNote;
};
