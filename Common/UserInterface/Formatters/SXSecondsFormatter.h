#pragma once

#include "Common/UserInterface/Formatters/SXSongTimeFormatter.h"

class SXTimeTrack;

/// Shows seconds as hours, minutes and seconds, counted from the first bar on: "00:01:12.500".
class SXSecondsFormatter : public SXSongTimeFormatter {
    ZK_OBJECT(SXSecondsFormatter, SXSongTimeFormatter)
public:
    /// Not retained.
    void setTimeTrack(SXTimeTrack* timeTrack) { _timeTrack = timeTrack; }

    ZKString* getStringForFloatValue(float seconds) override;
    double getTimeForString(ZKString* string) override;

private:
    SXTimeTrack* _timeTrack = nullptr;
};
