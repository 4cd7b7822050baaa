#pragma once

#include "ZKUserInterface/Views/ZKView.h"

class SXArrangement;
class SXMelody;
class SXSourceWave;

/// The samples of the current melody as they lie in its sound file, sample by sample if need be, with the tracks below
/// it. The middle of what is seen is the position, which follows the transport's start.
class SXTestWaveView : public ZKView {
    ZK_OBJECT(SXTestWaveView, ZKView)
public:
    struct Options {
        int32_t trackCount = 1;
        bool syncsPhase = false; ///< the position moves by whole periods of the tone
        bool isStereo = false;
    };

    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    void setOptions(const Options& options) { _options = options; }
    double getPosition() const { return _position; }

    /// Shows the current arrangement from its beginning.
    void attachArrangement();
    void followPlayStart();
    void followPosition(double time);
    void moveToPosition(double time);
    void centreOnPosition();
    void zoomBy(float horizontalFactor, float verticalFactor);

    void drawRect(ZKRect rect) override;
    void editorHookOne() override;
    void editorHookTwo(ZKScroller* scroller) override;
    bool tracksMouse() override { return true; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void zoomInVertically() override;
    void zoomOutVertically() override;
    void zoomInHorizontally() override;
    void zoomOutHorizontally() override;

private:
    /// What is seen of the sounds: from a column on, which shows this time of the sound files.
    struct Columns {
        int32_t x;
        int32_t count;
        double sourceTime;
    };

    bool hasArrangement();
    double getTimeAtX(float x) const { return (x - margin) / _pixelsPerSecond; }
    float getXOfTime(double time) const;
    void scrollToX(float x);
    void setPixelsPerSecond(double pixelsPerSecond);
    void resize(float height);
    void takePositionFromScrolling();
    void updatePeriod();
    ZKList* getMelodiesToDraw() const;
    void drawBackground(ZKGraphicsContext* context, ZKRect rect);
    void drawMelody(ZKGraphicsContext* context, SXSourceWave* wave, const Columns& columns, bool isFirst);
    void drawChannel(ZKGraphicsContext* context, SXSourceWave* wave, const Columns& columns, int32_t channel);

    static constexpr float margin = 1000; ///< before the time 0, and after the end

    Options _options;
    SXArrangement* _arrangement = nullptr; ///< that the view has the size for
    double _pixelsPerSecond = 1600;
    double _duration = 1;
    double _position = 0;
    double _periodLength = 1;  ///< of the tone at the position, in seconds
    double _lastClickTime = 0; ///< in the sound file
    bool _userScrolled = false;
};
