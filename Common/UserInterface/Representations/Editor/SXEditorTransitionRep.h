#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorItemRep.h"

#include <vector>

/// The base of what shows how a note passes into the next one of the same sound: a curve from the one to the other. The
/// pointer hits a narrow strip at the border between the two.
class SXEditorTransitionRep : public SXEditorItemRep {
    ZK_OBJECT(SXEditorTransitionRep, SXEditorItemRep)
public:
    using SXEditorItemRep::SXEditorItemRep;

protected:
    struct Span {
        double start; ///< in the sound, as the next
        double end;
    };
    virtual Span getSpan(SXMelodyNote* note, SXMelodyNote* next) { return {}; }
    /// At which height a note is joined.
    virtual float getLevel(SXMelodyNote* note);
    /// Without one there is only a small square to be dragged.
    virtual bool hasTransition(SXMelodyNote* note) { return false; }
    virtual bool showsCurve(SXMelodyNote* note, SXMelodyNote* next) { return hasTransition(note); }
    /// From 0, 0 to the width and the height, which is negative when the next note is higher. With less than two points
    /// nothing is drawn.
    virtual std::vector<ZKPoint> getCurve(float width, float height) { return {}; }

    static constexpr float leastWidthOfCurve = 5; ///< narrower ones are upright lines

private:
    void placeItem() override;
    void paintItem(ZKGraphicsContext* context) override;

    bool _rises = false;
};
