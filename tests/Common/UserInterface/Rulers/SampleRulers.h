/*
 * Puts a note view with its own arrangement into a scrolling window, so that a ruler over it can
 * be drawn and compared pixel by pixel. A test makes a SampleRuler, writes bars into a time track
 * with setSampleMap, sets the scale with setTimeScale and hands a ruler to looksTheSameInPieces.
 * The fixture and its view share one arrangement, which the view has to give up before it releases
 * its resources.
 */
#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Rulers/SXZoroRulerView.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

/// A bar position as tests write it. The members stand in the order of "3/4 from 2 s on at 120".
struct SampleBarsFrom {
    double start = 0;
    int32_t numerator = 4;
    double tempo = 120;
};

// Replaces the track's bar positions, in the order given and with quarters as the beat. The click
// table is rebuilt last, since it has to follow the new positions.
inline void setSampleMap(SXTimeTrack* timeTrack, const std::vector<SampleBarsFrom>& map) {
    const ZKRef<ZKList> barPositions = ZKNew<ZKList>();
    for (const SampleBarsFrom& bars : map) {
        const ZKRef<SXBarTimeDefinition> barPosition = ZKNew<SXBarTimeDefinition>();
        barPosition->setSignatureTempoAndTime(bars.numerator, 4, bars.tempo, bars.start);
        barPositions->addObject(barPosition);
    }
    timeTrack->_setBarPositions(barPositions);
    timeTrack->rebuildClickTable();
}

/// Whether a ruler shows the same when it is drawn piece by piece.
inline bool looksTheSameInPieces(SXZoroRulerView* ruler) {
    // The ruler has to be in a window by now: the pixels are read from the window's picture, at
    // the ruler's place in the root view.
    ZKWindow* window = ruler->getWindow();
    const ZKRect visible = ruler->getVisibleRect();
    const ZKPoint origin = ruler->convertPointToRootView({visible.x, visible.y});
    const auto draw = [&](ZKRect rect) {
        ruler->setNeedsDisplayInRect(rect);
        window->displayIfNeeded();
        // The whole visible part is read, however small the piece, so a piece that spoils its
        // neighbours is noticed too.
        std::vector<platform::Color> pixels;
        for (float y = 0; y < visible.height; ++y)
            for (float x = 0; x < visible.width; ++x)
                pixels.push_back(window->getRootView()->getPlatformWindow()->picture().pixel(
                    static_cast<int>(origin.x + x), static_cast<int>(origin.y + y)));
        return pixels;
    };
    ruler->discardTiles();
    const std::vector<platform::Color> whole = draw(visible);
    constexpr float pieceSize = 37;
    // With 100 visible pixels the pieces begin at 0, 37 and 74, and the last one reaches to 111,
    // past the edge.
    for (float y = 0; y < visible.height; y += pieceSize)
        for (float x = 0; x < visible.width; x += pieceSize)
            if (draw({visible.x + x, visible.y + y, pieceSize, pieceSize}) != whole)
                return false;
    return true;
}

/// A note view over a phrase of its own, whose scales a test may set.
template <class View>
class SampleMeasuredView : public View {
public:
    using View::scrollToNewContent;

    SXArrangement* getArrangement() override { return arrangement; }
    // Writes the base's members directly and asks for no redrawing.
    void setTimeScale(float pixelsPerSecond, float originX) {
        View::_pixelsPerSecond = pixelsPerSecond;
        View::_originX = originX;
    }

    ZKRef<SXArrangement> arrangement;
};

/// A note view in a window, with a ruler.
template <class View>
class SampleRuler : public WindowFixture {
public:
    // The views are members and so exist before the resource packet is set. Until the last line,
    // the view's getArrangement returns null.
    explicit SampleRuler(ZKSize size) {
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
        window->setContentSize(size);
        scrollView->setFrame({0, 0, size.width, size.height});
        window->addSubview(scrollView);
        view->setFrame({0, 0, 4000, 3000});
        scrollView->setDocumentView(view);
        arrangement->createUndoManager();
        view->arrangement = arrangement;
    }
    // The cached images go before the resource packet is taken away.
    ~SampleRuler() {
        scrollView->removeFromSuperview();
        view->arrangement = nullptr;
        arrangement->releaseResources();
        ZKImage::releaseCaches();
        ZKApplication::setResourcePacket(nullptr);
    }

    const platform::Surface& getPicture() const { return window->getRootView()->getPlatformWindow()->picture(); }

    SampleProductFolder product;
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    ZKRef<SampleMeasuredView<View>> view = ZKNew<SampleMeasuredView<View>>();
    ZKRef<SXArrangement> arrangement = ZKNew<SXArrangement>();
};
