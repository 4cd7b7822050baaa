#pragma once

#include "ZKFoundation/Text/ZKFormatter.h"

class SXTimeTrack;

/// Shows seconds as hours, minutes and seconds, counted from the first bar on: "00:01:12.500".
class SXSecondsFormatter : public ZKFormatter {
    ZK_OBJECT(SXSecondsFormatter, ZKFormatter)
public:
    /// Not retained.
    void setTimeTrack(SXTimeTrack* timeTrack) { _timeTrack = timeTrack; }

    ZKString* getStringForFloatValue(float seconds) override;
    float getFloatValueForString(ZKString* string) override;

private:
    SXTimeTrack* _timeTrack = nullptr;
};
