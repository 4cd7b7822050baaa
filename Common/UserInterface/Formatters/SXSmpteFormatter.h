#pragma once

#include "Common/UserInterface/Formatters/SXSongTimeFormatter.h"
#include "ZKAudio/Processing/ZKSmpteTime.h"

class SXTimeTrack;

/// Shows seconds as hours, minutes, seconds and frames, counted from the first bar on: "00:01:12:05".
class SXSmpteFormatter : public SXSongTimeFormatter {
    ZK_OBJECT(SXSmpteFormatter, SXSongTimeFormatter)
public:
    void setSmpteFormat(int32_t rateCode) { _smpteFormat = rateCode; }
    /// Not retained.
    void setTimeTrack(SXTimeTrack* timeTrack) { _timeTrack = timeTrack; }

    ZKString* getStringForFloatValue(float seconds) override;
    /// One number is seconds, two are minutes and seconds; a third one is frames, and with four hours come first.
    double getTimeForString(ZKString* string) override;

private:
    int32_t _smpteFormat = ZKSmpte24;
    SXTimeTrack* _timeTrack = nullptr;
};
