#pragma once

#include "ZKUserInterface/Views/ZKView.h"

#include <array>

/// Shows how loud each channel is: a bar that falls slowly, a mark at the highest level of the last moments, and
/// whether it was too loud, until the user clicks it.
///
/// How fast bars and marks fall goes by how often somebody feeds the levels.
class ZKAudioMeterView : public ZKView {
    ZK_OBJECT(ZKAudioMeterView, ZKView)
public:
    static constexpr int32_t mostChannels = 255;

    void setNumberOfChannels(int32_t count);
    /// Shows this one alone; -1 shows all of them.
    void setSingleChannel(int32_t channel);

    /// 1 is full level.
    void setLevels(const float* levels, int32_t firstChannel, int32_t count);
    void setLevel(float level, int32_t channel) { setLevels(&level, channel, 1); }
    void setOverloaded(bool isOverloaded);
    bool isOverloaded() const { return _isOverloaded; }
    /// Whether silence would leave all bars and marks where they are.
    bool isAtRest() const;

    /// In the view's coordinates.
    ZKRect getChannelRect(int32_t channel);

    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;

private:
    struct Channel {
        float level = 0;
        int32_t length = 0; ///< of the bar, in pixels
        int32_t peak = 0;   ///< where the mark stands, in pixels
        int32_t peakAge = 0;

        void follow(float newLevel);
        void followPeak();
        bool showsTheSameAs(const Channel& other) const { return length == other.length && peak == other.peak; }
        bool isAtRest() const { return level == 0 && peak == 0; }
    };

    void drawChannel(int32_t channel);

    std::array<Channel, mostChannels> _channels;
    int32_t _channelCount = 1;
    int32_t _singleChannel = -1;
    bool _isOverloaded = false;
};
