#pragma once

#include "Common/Model/Playing/SXPlaySegment.h"

class SXPitchRecorder;
class SXSegmentPlayer;
struct SXVocoderWork;
class ZKAudioTimeManager;

/// A whole track as the audio thread sees it for one buffer. An edit makes the next version.
struct SXPlayChain {
    struct Link {
        std::shared_ptr<const SXPlaySegment> segment;
        std::shared_ptr<SXSegmentPlayer> player;
    };

    std::vector<Link> links;
    ZKRef<ZKAudioTimeManager> timeManager; ///< null for the shared one
    std::shared_ptr<const SXPlayParameters> parameters;
    std::shared_ptr<SXPitchRecorder> recorder;
    std::shared_ptr<SXVocoderWork> vocoderWork; ///< while a segment needs it
};
