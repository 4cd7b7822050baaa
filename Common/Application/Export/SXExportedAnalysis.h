#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <memory>

class SXPitchRecorder;
class SXSourceWave;
class SXTrack;
class ZKFilePath;
class ZKString;

/// The analysis of a sound that a track is rendered into. Nobody knows better than the melody what its sound holds: it
/// needn't be detected again.
///
/// It is taken down as long as the object lives, or until it is written.
class SXExportedAnalysis {
public:
    /// Whether all is known of what the track plays.
    static bool isPossible(SXTrack* track);

    /// The times are those of the song that is rendered, in seconds.
    SXExportedAnalysis(SXTrack* track, double start, double end);
    ~SXExportedAnalysis();
    SXExportedAnalysis(const SXExportedAnalysis&) = delete;
    SXExportedAnalysis& operator=(const SXExportedAnalysis&) = delete;

    SXTrack* getTrack() const { return _track; }

    /// Puts it beside the sound, if there is anything to tell. Answers null, or why there was no room for it.
    ZKString* write(ZKFilePath* soundPath);

private:
    void stopRecording();

    ZKRef<SXTrack> _track;
    double _start;
    double _end;
    ZKRef<SXSourceWave> _sourceWave;
    std::shared_ptr<SXPitchRecorder> _recorder;
};
