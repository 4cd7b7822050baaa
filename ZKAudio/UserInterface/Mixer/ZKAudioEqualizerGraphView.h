#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Controls/ZKControl.h"

#include <vector>

class ZKParametricEqualizer;

/// Shows what some equalizers together make of each frequency. Each has a handle, which the user drags to another
/// frequency and gain.
///
/// It asks the equalizers for changes by itself, and sends its action while a handle is dragged.
class ZKAudioEqualizerGraphView : public ZKControl {
    ZK_OBJECT(ZKAudioEqualizerGraphView, ZKControl)
public:
    void initObject() override;
    void releaseObjects() override;

    void addProcessor(ZKParametricEqualizer* processor);
    void removeAllProcessors();
    ZKList* getProcessors() const { return _processors; }
    /// Highlighted if it is one of those that are shown.
    void setCurrentProcessor(ZKParametricEqualizer* processor);
    ZKParametricEqualizer* getCurrentProcessor() const { return _currentProcessor; }

    virtual bool isGridVisible() { return true; }
    // Those of the appearance, if it has some.
    virtual ZKColor* getBackgroundColor();
    virtual ZKColor* getResponseAreaColor();
    virtual ZKColor* getGridColor();
    virtual ZKColor* getGridTextColor();
    virtual ZKColor* getCurveColor();
    virtual ZKColor* getHighlightColor();

    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;

private:
    static void checkChanges(void* view);

    float getPositionOfFrequency(float frequency);
    float getFrequencyAtPosition(float x);
    float getPositionOfGain(float decibels);
    float getGainAtPosition(float y);
    /// Of all equalizers together, in decibels.
    float getGainAtFrequency(float frequency);
    ZKPoint getHandle(ZKParametricEqualizer* processor);

    /// A point for each column. Null stands for all equalizers together.
    std::vector<ZKPoint> getCurve(ZKParametricEqualizer* processor);
    void drawResponseArea(const std::vector<ZKPoint>& curve);
    void drawGrid();
    void drawFrequencyLine(float x);
    void drawGainLines(int32_t decibels);

    void dragHandle(ZKPoint point);
    void moveProcessor(ZKParametricEqualizer* processor, ZKPoint target);

    ZKListOf<ZKParametricEqualizer> _processors;
    ZKListOf<ZKStorage> _changeFlags; ///< one for each of them
    ZKRef<ZKTimer> _timer;
    ZKRef<ZKParametricEqualizer> _currentProcessor;
};
