#pragma once

#include "Common/UserInterface/Formatters/SXSongTimeFormatter.h"

class SXTimeTrack;
class SXTimeTrackClient;

/// Shows seconds as bar, beat, sixteenth and tick: "0002.01.03.000". While the transport plays, ticks are too fast to
/// be read, and stay 0.
class SXBeatPosFormatter : public SXSongTimeFormatter {
    ZK_OBJECT(SXBeatPosFormatter, SXSongTimeFormatter)
public:
    /// Null shows the first beat always.
    void setTimeTrack(SXTimeTrack* timeTrack);

    ZKString* getStringForFloatValue(float seconds) override;
    double getTimeForString(ZKString* string) override;
    void releaseObjects() override;

private:
    ZKRef<SXTimeTrack> _timeTrack;
    ZKRef<SXTimeTrackClient> _timeTrackClient;
};
