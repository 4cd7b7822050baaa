#pragma once

#include "Common/Application/Score/SXScoreNoteRep.h"

class SXArrangementView;

/// A note as it is written on a staff in the lower half of its track. Between the notes the staff goes on.
class SXArrangementScoreNoteRep : public SXScoreNoteRep {
    ZK_OBJECT(SXArrangementScoreNoteRep, SXScoreNoteRep)
public:
    SXArrangementScoreNoteRep() : SXScoreNoteRep(SXArrangementScoreNoteRepType) {}

protected:
    void layout() override;
    void drawItem(ZKGraphicsContext* context, ZKRect rect) override;

private:
    SXMelodyNote* getNextWrittenNote() const;
    ZKRect getStaff(const SXArrangementView* view) const;

    ZKRect _staff; ///< up to the next note
};
