#pragma once

#include "Common/Application/Export/SXExportedAnalysis.h"
#include "ZKAudio/Mixer/ZKAudioMixerDelegate.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <functional>
#include <list>
#include <optional>
#include <vector>

class SXArrangement;
class ZKAudioMixer;
class ZKAudioDevice;
class ZKAudioNullDevice;
class ZKAudioProcessor;
class ZKAudioTimeManager;
class ZKFilePath;
class ZKList;
class ZKSoundFile;

/// A file, and what it holds of the song.
struct SXAudioExportPart {
    ZKRef<ZKFilePath> path;
    double start;
    double end;
};

/// What is to be rendered, and into which files.
struct SXAudioExportRequest {
    ZKList* mixerTracks = nullptr; ///< at least one
    ZKFilePath* path = nullptr;    ///< a folder when there are several files
    int32_t fileFormat = 0;
    int32_t sampleFormat = 0;
    int32_t layout = 0;         ///< 1 writes one file a channel
    bool isMixdown = false;     ///< all tracks into one file
    bool usesOwnRanges = false; ///< each track from its first note to its last
    bool writesAnalyses = false;
    bool spotsFiles = false; ///< into the tracks of an editor that runs beside this program
    double sampleRate = 44100;
    double start = 0; ///< seconds of the song, as the end
    double end = 0;
    bool ringsOut = false; ///< what effects still play at the end is written, too
    /// Of a single track: a file for each, in place of one from start to end. The path is their folder.
    std::vector<SXAudioExportPart> parts = {};
    bool needsAllParts = false; ///< ends with the first one that can't be written
};

/// The highest levels of what was rendered. Beyond 1 it clips.
struct SXAudioExportPeaks {
    struct LoudTrack {
        ZKRef<ZKAudioMixerTrack> track;
        float peak;
    };

    void add(const LoudTrack& loud);
    void add(const SXAudioExportPeaks& others);

    float mainOutput = 0;
    std::vector<LoudTrack> loudTracks; ///< of those that are exported, beyond 1
};

/// Renders tracks of a phrase into sound files: the phrase plays, and its mixer records. Without instruments that need
/// their time it plays as fast as it can.
///
/// Whatever happens, the phrase, the transport and the devices are as before when it ends.
class SXAudioExport : public ZKAudioMixerDelegate {
public:
    /// Gets what is done, from 0 to 1, and answers false when the user has had enough.
    using Progress = std::function<bool(float done)>;

    SXAudioExport(SXArrangement* arrangement, const SXAudioExportRequest& request, bool isRealtime, Progress progress);
    ~SXAudioExport() override;

    /// False when a file could not be written whole. One that the user has stopped is as long as it got. Neither takes
    /// the place of a file that was there before.
    bool run();
    bool isCancelled() const { return _isCancelled; }
    /// Why a file could not be written; null where nobody knows.
    ZKString* getFailure() const { return _failure; }

    /// The names under which several tracks go into one folder, none of them twice.
    static ZKList* createTrackFilePaths(ZKList* mixerTracks, ZKFilePath* folder, int32_t fileFormat);
    /// A name that neither stands in the list nor in the folder: "Bass.wav", "Bass_1.wav", ...
    static ZKString* findFreeFileName(ZKString* name, ZKString* extension, ZKFilePath* folder, ZKList* takenNames);

    /// Since the beginning.
    const SXAudioExportPeaks& getPeaks() const { return _peaks; }

    void mixerTrackDidFinishRecording(ZKAudioMixer* mixer, ZKAudioMixerTrack* track, ZKSoundFile* soundFile) override;

private:
    bool renderWithoutDevice(ZKAudioDevice* device);
    bool render();
    bool renderTracksOneByOne();
    bool renderParts();
    bool renderAlone(ZKAudioMixerTrack* track);
    bool renderTracks(ZKList* mixerTracks);
    void useRangeOf(ZKAudioMixerTrack* mixerTrack);
    SXTrack* getTrack(ZKAudioMixerTrack* mixerTrack) const;
    void select(ZKList* mixerTracks);

    // -- One pass

    bool renderPass();
    ZKString* findRangeProblem(double lastTime) const;
    double countFrames(double end) const;
    bool playToTheEnd();
    std::vector<ZKSoundFile*> getWrittenFiles() const;
    void decideOnFormerFiles(bool isWhole);
    ZKAudioProcessor* findFailedProcessor() const;
    bool hasInput() const;
    float getDone() const;
    /// Answers the highest one of what is written.
    float takePeaks();

    // -- Written files

    bool isWhole(ZKSoundFile* file);
    bool takeFile(ZKAudioMixerTrack* mixerTrack, bool isPlayed);
    bool finishMixdown();
    void spot(ZKSoundFile* file);

    SXArrangement* _arrangement;
    SXAudioExportRequest _request;
    bool _isRealtime;
    Progress _progress;
    ZKAudioMixer* _mixer;
    ZKAudioTimeManager* _transport;
    ZKRef<ZKAudioNullDevice> _nullDevice; ///< null in real time
    ZKRef<ZKList> _recordedTracks;        ///< each into a file of its own; null for a mixdown
    ZKRef<ZKSoundFile> _mixdown;          ///< null where tracks are written
    ZKRef<ZKString> _failure;
    size_t _donePartCount = 0;
    double _start;
    double _end;
    bool _isCancelled = false;
    int16_t _spottedChannelCount = 0; ///< each in a track of its own
    SXAudioExportPeaks _peaks;
    std::list<SXExportedAnalysis> _analyses; ///< of what is just rendered
};
