/*
 * Draws a melody as bars around a middle line, one for each column of pixels, as high as the notes
 * are loud there. Notes with a wave segment are sorted into two sets of columns, by whether their
 * pitch lies in the visible part of the editor. Both sets are scaled by one common peak and drawn
 * in two colours. The base class calls getExtent first, and drawMelody then relies on the times
 * and the size in that extent.
 */
#include "Common/Application/Overviews/SXHorizScrollerOverview.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>
#include <cmath>

ZK_DESCRIBE(SXHorizScrollerOverview);

namespace {

/// How loud the notes are in each column of pixels. A later note covers an earlier one.
class Columns {
public:
    // The width must be above 0, as the length is divided by it. A fraction of a pixel gets no
    // column of its own.
    Columns(double start, double length, float width)
        : _loudness(static_cast<size_t>(width)), _start(start), _secondsPerColumn(length / width) {}

    void addNote(SXMelodyNote* note) {
        SXWaveSegment* segment = note->getWaveSegment();
        const double start = note->getStartTime();
        const size_t first = getColumn(start);
        // A note shorter than a column still gets one, so it doesn't vanish.
        const size_t end = std::max(getColumn(note->getEndTime()), first + 1);
        for (size_t column = first; column < std::min(end, _loudness.size()); ++column) {
            // The end of this column, counted from the note's start. At 0.5 seconds per column, a
            // note that starts at 10 asks for 10.5 first, then for 11.
            const double time = start + static_cast<double>(column - first + 1) * _secondsPerColumn;
            _loudness[column] = segment->getAverageCurveValue(column > first, true, start, time);
        }
    }
    float getPeak() const { return _loudness.empty() ? 0 : std::ranges::max(_loudness); }
    void draw(ZKGraphicsContext* context, float middle, float pixelsPerEnergy) const {
        for (size_t column = 0; column < _loudness.size(); ++column)
            if (const float half = std::round(_loudness[column] * pixelsPerEnergy); _loudness[column] > 0)
                context->fillRect({static_cast<float>(column), middle - half, 1, 2 * half + 1});
    }

private:
    size_t getColumn(double time) const {
        // Times before the start fall into column 0, since a negative number can't become an
        // index. The other end is limited in addNote.
        return static_cast<size_t>(std::max(ZKTruncate((time - _start) / _secondsPerColumn), 0));
    }

    std::vector<float> _loudness;
    double _start;
    double _secondsPerColumn;
};

} // namespace

SXScrollerOverview::Extent SXHorizScrollerOverview::getExtent(SXZoroView* view) {
    const ZKRect visibleRect = view->getVisibleRect();
    // Without an editor both visible limits stay 0, so scrolling up or down doesn't make the
    // picture outdated.
    const bool hasPitchAxis = ZKCast<SXEditorView>(view);
    return {.start = view->getTimeAtX(0),
            .length = view->getTimeAtX(view->getBounds().width) - view->getTimeAtX(0),
            .firstVisible = hasPitchAxis ? visibleRect.y : 0,
            .lastVisible = hasPitchAxis ? visibleRect.y + visibleRect.height - 1 : 0};
}

void SXHorizScrollerOverview::drawMelody(ZKGraphicsContext* context, SXZoroView* view, SXMelody* melody,
                                         const Extent& extent) {
    constexpr float usedPart = 0.8F;
    const auto* editor = ZKCast<SXEditorView>(view);
    const auto isSeen = [&](SXMelodyNote* note) {
        // Pitch grows upwards from the origin, and y downwards. Only the note's own pitch is
        // compared, not the height at which it is drawn.
        const float y = editor ? editor->getOriginY() - note->getDisplayPitch() * editor->getPixelsPerCent() : 0;
        return !editor || (y >= extent.firstVisible && y <= extent.lastVisible);
    };
    Columns seen(extent.start, extent.length, extent.size.width);
    // Copied while still empty, so both sets have the same columns and times.
    Columns unseen = seen;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(melody->getMelodyNotes()))
        if (note->getWaveSegment())
            (isSeen(note) ? seen : unseen).addNote(note);

    const float middle = std::floor(extent.size.height / 2);
    const float peak = std::max(seen.getPeak(), unseen.getPeak());
    // The loudest column takes 0.8 of the half height: at a height of 21 the middle is 10, and its
    // bar reaches 8 pixels up and down. Without any sound the factor is 0, which avoids dividing
    // by 0.
    const float pixelsPerEnergy = peak > 0 ? usedPart * middle / peak : 0;
    context->setColor(SXAppearance::getSharedAppearance()->getOverviewColor(false));
    unseen.draw(context, middle, pixelsPerEnergy);
    context->setColor(SXAppearance::getSharedAppearance()->getOverviewColor(true));
    // Drawn last, so that seen notes cover unseen ones in the same column.
    seen.draw(context, middle, pixelsPerEnergy);
}
