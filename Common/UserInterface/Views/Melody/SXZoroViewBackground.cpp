#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/SXTimeTrackClient.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Melody/SXSoundFileDrop.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXSecondaryView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <cmath>

// What lies behind the notes, and the frames over them.

namespace {

constexpr float smallestGridSpacing = 10;
constexpr int32_t noteGridQuanta = SXQuantaPerWholeNote / 128;

int32_t roundToMultiple(int32_t quanta, int32_t grid) {
    return ZKTruncate(std::floor(double(quanta) / grid + 0.5) * grid);
}

void drawVerticalLine(ZKGraphicsContext* context, float x, ZKRect rect) {
    context->setLineWidth(1);
    context->drawLine(x, rect.y, x, ZKGetEndY(rect));
}

/// The time track forgets it at the end.
class ClientScope {
public:
    explicit ClientScope(SXTimeTrack* timeTrack) : _timeTrack(timeTrack), _client(timeTrack->createTimeTrackClient()) {}
    ~ClientScope() { _timeTrack->removeTimeTrackClient(_client); }
    ClientScope(const ClientScope&) = delete;
    ClientScope& operator=(const ClientScope&) = delete;

    operator SXTimeTrackClient*() const { return _client; }

private:
    const ZKRef<SXTimeTrack> _timeTrack;
    const ZKRef<SXTimeTrackClient> _client;
};

} // namespace

void SXZoroView::drawRect(ZKRect rect) {
    Inherited::drawRect(rect);
    if (_selectionRect != ZKRect())
        drawFrameRect(_selectionRect);
    _soundFileDrop->draw(rect);
}

// -- Columns of time

void SXZoroView::drawBackground(ZKRect rect) {
    Inherited::drawBackground(rect);
    drawTimeColumns(rect);
}

void SXZoroView::drawTimeColumns(ZKRect rect) {
    _timeGridInSeconds = isClockTimeBackground();
    SXArrangement* arrangement = getArrangement();
    if (!arrangement || _backgroundImages.isEmpty())
        return;
    const ClientScope client(arrangement->getTimeTrack());
    const int32_t gridQuanta = isBeatSnapActive() || hasBeatSnapSwitch() ? getQuantizeQuanta() : 0;
    for (float x = std::trunc(rect.x); x < ZKGetEndX(rect);) {
        const TimeColumn column = getTimeColumnAtX(client, x);
        drawColumn(column, rect);
        if (gridQuanta != 0 && column.quanta > 0)
            drawSubdivisions(client, column, gridQuanta, rect);
        x = column.endX;
    }
    if (_editsTimeTrack || _tool == SXEditScoreTimeTool || _tool == SXDefineScoreTimeTool)
        drawTimeTrackMarks(client, rect);
}

// It reaches beyond that pixel, however short its beat is.
SXZoroView::TimeColumn SXZoroView::getTimeColumnAtX(SXTimeTrackClient* client, float x) const {
    constexpr float almostHalf = 0.49F; // a beat in the pixel's second half belongs to the next one
    const double time = getTimeAtX(x + almostHalf);
    const auto getPixel = [this](double seconds) { return std::floor(getXForTime(seconds) + 0.5F); };
    if (_timeGridInSeconds) {
        const double origin = client->getTimeTrack()->getFirstBarPosition()->getExternalTime();
        const double start = origin + std::floor(time - origin);
        return {getPixel(start), std::max(getPixel(start + 1), x + 1), start, 1, 0};
    }
    const SXClick click = client->getFirstClickAtTime(time);
    return {getPixel(click.time), std::max(getPixel(client->getNextClick().time), x + 1), click.time, click.beatInBar,
            click.quantaPerBeat};
}

float SXZoroView::getTileTop(float y) const {
    const float height = _backgroundTileSize.height;
    const float top = std::trunc(_backgroundTileOffset + _originY);
    return top + std::floor((y - top) / height) * height;
}

/// Where beats are narrow, bars alone tell more.
bool SXZoroView::showsBeatLine(const TimeColumn& column) const {
    return column.beatInBar == 0 || _timeGridInSeconds || column.endX - column.x >= smallestGridSpacing ||
           !SXAppearance::getSharedAppearance()->isFlat();
}

void SXZoroView::drawColumn(const TimeColumn& column, ZKRect rect) {
    if (_backgroundImages.getCount() < 2 || _backgroundTileSize.height < 1)
        return;
    ZKImage* tile = _backgroundImages[column.beatInBar == 0 ? 0 : 1];
    const float width = std::min(column.endX - column.x, _backgroundTileSize.width);
    const float line = showsBeatLine(column) ? 0 : 1; // the tile's first pixels
    for (float y = getTileTop(rect.y); y < ZKGetEndY(rect); y += _backgroundTileSize.height) {
        const ZKRect part = ZKIntersectionRect({column.x, y, width, _backgroundTileSize.height}, rect);
        if (part.width > 0 && part.height > 0)
            tile->compositeRectToPoint({part.x - column.x + line, part.y - y, part.width, part.height},
                                       {part.x, part.y});
    }
}

// -- What divides them

void SXZoroView::drawSubdivisions(SXTimeTrackClient* client, const TimeColumn& column, int32_t gridQuanta,
                                  ZKRect rect) {
    const float width = column.endX - column.x;
    int32_t count = 1;
    float spacing = width;
    float firstX = column.x;
    if (gridQuanta < 0) {
        if (column.beatInBar != 0)
            return;
    } else if (column.quanta % gridQuanta == 0) {
        count = column.quanta / gridQuanta;
        spacing = width / static_cast<float>(count);
        for (; spacing < smallestGridSpacing && count > 0; count /= 2)
            spacing *= 2;
    } else {
        spacing = width * static_cast<float>(gridQuanta) / static_cast<float>(column.quanta);
        const int32_t quanta = client->getQuantaForTime(column.time);
        const int32_t start = roundToMultiple(quanta, noteGridQuanta);
        int32_t first = roundToMultiple(quanta, gridQuanta);
        if (first < start)
            first += gridQuanta;
        if (spacing < smallestGridSpacing || first >= start + column.quanta)
            return;
        count = 1 + (start + column.quanta - 1 - first) / gridQuanta;
        firstX += width * static_cast<float>(first - start) / static_cast<float>(column.quanta);
    }
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    for (int32_t index = 0; index < count; ++index) {
        const float x = std::floor(firstX + static_cast<float>(index) * spacing + 0.5F);
        const bool isBarLine = x == column.x && column.beatInBar == 0;
        if (!isBarLine || !appearance->isFlat()) // there its own line stands out
            appearance->drawEtchedLine(x, rect.y, x, ZKGetEndY(rect));
    }
}

void SXZoroView::setGridColor(ZKGraphicsContext* context, float level) {
    context->setColor(SXAppearance::getSharedAppearance()->getPencilColor(level));
}

/// Beats that somebody has placed one by one, and the starts of bar positions.
void SXZoroView::drawTimeTrackMarks(SXTimeTrackClient* client, ZKRect rect) {
    constexpr float markWidth = 3;
    ZKGraphicsContext* context = getGraphicsContext();
    const SXTimeTrack* timeTrack = client->getTimeTrack();
    SXAppearance* appearance = SXAppearance::getSharedAppearance();
    for (float x = std::trunc(rect.x); x < ZKGetEndX(rect);) {
        const TimeColumn column = getTimeColumnAtX(client, x);
        client->setTime(column.time);
        if (client->getBarDefinition()->hasIndividualBeats()) {
            if (ZKColor* color = appearance->getMarkColor(SXAppearance::BeatMark))
                context->setColor(color);
            else
                setGridColor(context, 0.5F);
            drawVerticalLine(context, column.x, rect);
        }
        x = column.endX;
    }
    for (const SXBarTimeDefinition* barPosition : ZKEach<SXBarTimeDefinition>(timeTrack->getBarPositions())) {
        const float x = std::floor(getXForTime(barPosition->getExternalTime()) + 0.5F);
        if (x < rect.x - markWidth || x >= ZKGetEndX(rect) + markWidth)
            continue;
        if (ZKColor* color = appearance->getMarkColor(SXAppearance::BarMark)) {
            context->setColor(color);
            drawVerticalLine(context, x, rect);
            continue;
        }
        for (int32_t line = 0; line < 3; ++line) {
            setGridColor(context, 0.2F * static_cast<float>(line));
            drawVerticalLine(context, x + static_cast<float>(line), rect);
        }
    }
}

// -- Frames over the notes

void SXZoroView::drawFrameRect(ZKRect rect) {
    ZKGraphicsContext* context = getGraphicsContext();
    ZKAssert(context);
    context->setLineWidth(1);
    context->setColor(getAppearance()->getShadowColor());
    context->strokeRect(rect);
}

void SXZoroView::invalidateFrameRect(ZKRect rect) {
    constexpr float thickness = 3;
    const ZKRect outside{rect.x - 1, rect.y - 1, rect.width + 1, rect.height + 1};
    setNeedsDisplayInRect({outside.x, outside.y, thickness, outside.height});
    setNeedsDisplayInRect({ZKGetEndX(rect) - thickness, outside.y, thickness, outside.height});
    setNeedsDisplayInRect({outside.x, outside.y, outside.width, thickness});
    setNeedsDisplayInRect({outside.x, ZKGetEndY(rect) - 2, outside.width, thickness});
}

void SXZoroView::setSelectionFrame(ZKRect rect) {
    if (rect == _selectionRect)
        return;
    const ZKRect oldRect = std::exchange(_selectionRect, rect);
    if (oldRect != ZKRect())
        invalidateFrameRect(oldRect);
    if (rect != ZKRect())
        invalidateFrameRect(rect);
}

void SXZoroView::updateNoteGroupDisplay() {
    if (!_secondaryView)
        return;
    _secondaryView->showMelody(getCurrentMelody());
    _secondaryView->setNeedsDisplay();
}
