#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Rulers/SXZoroRulerView.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "tests/ZKUserInterface/Application/SampleProduct.h"
#include "tests/ZKUserInterface/Pictures.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

/// A note view over a phrase of its own, whose scales a test may set.
template <class View>
class SampleNoteView : public View {
public:
    SXArrangement* getArrangement() override { return arrangement; }
    bool isBeatSnapActive() override { return true; }
    bool isBeatSnapActiveForModifiers(int32_t keyFlags) override { return !(keyFlags & ZKEvent::AltKey); }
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
    explicit SampleRuler(ZKSize size) {
        ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
            ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(RESOURCE_PACKET))));
        window->setContentSize(size);
        scrollView->setFrame({0, 0, size.width, size.height});
        window->addSubview(scrollView);
        view->setFrame({0, 0, 4000, 3000});
        scrollView->setDocumentView(view);
        arrangement->createUndoManager();
        view->arrangement = arrangement;
    }
    ~SampleRuler() {
        scrollView->removeFromSuperview();
        view->arrangement = nullptr;
        arrangement->releaseResources();
        ZKImage::releaseCaches();
        ZKApplication::setResourcePacket(nullptr);
    }

    /// Bar positions in the order of their starts.
    struct Bars {
        double start = 0;
        int32_t numerator = 4;
        double tempo = 120;
    };
    void setMap(const std::vector<Bars>& map) {
        SXTimeTrack* timeTrack = arrangement->getTimeTrack();
        const ZKRef<ZKList> barPositions = ZKNew<ZKList>();
        for (const Bars& bars : map) {
            const ZKRef<SXBarTimeDefinition> barPosition = ZKNew<SXBarTimeDefinition>();
            barPosition->setSignatureTempoAndTime(bars.numerator, 4, bars.tempo, bars.start);
            barPositions->addObject(barPosition);
        }
        timeTrack->_setBarPositions(barPositions);
        timeTrack->rebuildClickTable();
    }

    const platform::Surface& getPicture() const { return window->getRootView()->getPlatformWindow()->picture(); }
    /// Of the window.
    void drawRuler(SXZoroRulerView* ruler) {
        ruler->discardTiles();
        window->displayIfNeeded();
    }
    /// Whether an area looks the same when it is drawn piece by piece.
    bool looksTheSameInPieces(SXZoroRulerView* ruler, platform::PixelRect area) {
        drawRuler(ruler);
        const auto readPixels = [&] {
            std::vector<platform::Color> pixels;
            for (int y = area.y; y < area.y + area.height; ++y)
                for (int x = area.x; x < area.x + area.width; ++x)
                    pixels.push_back(getPicture().pixel(x, y));
            return pixels;
        };
        const std::vector<platform::Color> whole = readPixels();
        constexpr float pieceSize = 37;
        const ZKRect visible = ruler->getVisibleRect();
        for (float y = 0; y < visible.height; y += pieceSize)
            for (float x = 0; x < visible.width; x += pieceSize) {
                ruler->setNeedsDisplayInRect({visible.x + x, visible.y + y, pieceSize, pieceSize});
                window->displayIfNeeded();
            }
        return readPixels() == whole;
    }

    SampleProductFolder product;
    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    ZKRef<SampleNoteView<View>> view = ZKNew<SampleNoteView<View>>();
    ZKRef<SXArrangement> arrangement = ZKNew<SXArrangement>();
};
