/*
 * Times the program's note detection against that of aubio on the same wave file. SampleMinute
 * makes the file with sox and deletes it at its end, so it has to outlive both measured functions.
 * Each round starts afresh on either side, with a new source wave or new aubio objects.
 */
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <aubio/aubio.h>

#include <cstdlib>
#include <filesystem>
#include <string>

namespace {

/// A minute of a bass, a piano, a guitar and a tabla, which goes with the process.
class SampleMinute {
public:
    SampleMinute() {
        const std::string samples = " /usr/share/sonic-pi/samples/";
        // sox joins the four samples, plays the result ten times in all and cuts it at 60 s. That
        // gives a full minute only if the four last at least 6 s together.
        const std::string command = "sox -V1" + samples + "bass_voxy_c.flac" + samples + "ambi_piano.flac" + samples +
                                    "guit_e_fifths.flac" + samples + "loop_tabla.flac -c 1 -r 44100 -b 16 " + _path +
                                    " repeat 9 trim 0 60";
        if (std::system(command.c_str()) != 0)
            std::abort();
    }
    ~SampleMinute() { std::filesystem::remove(_path); }

    const std::string& getPath() const { return _path; }

private:
    std::string _path = std::filesystem::temp_directory_path() / "detection-benchmark.wav";
};

/// The peer as its own program runs it.
int countNotesOfPeer(const std::string& path) {
    constexpr uint_t hop = 256;
    // A sample rate of 0 makes aubio keep the rate of the file.
    aubio_source_t* source = new_aubio_source(path.c_str(), 0, hop);
    aubio_notes_t* notes = new_aubio_notes("default", 2 * hop, hop, aubio_source_get_samplerate(source));
    fvec_t* samples = new_fvec(hop);
    fvec_t* note = new_fvec(3);
    int count = 0;
    // A read shorter than a hop marks the end, and its samples are still analysed. 2,646,000
    // samples would take 10,336 turns, the last one with 240.
    for (uint_t read = hop; read == hop;) {
        aubio_source_do(source, samples, &read);
        aubio_notes_do(notes, samples, note);
        // The first element is the pitch of a note that starts in this hop, or 0 if none does.
        count += note->data[0] != 0;
    }
    del_fvec(note);
    del_fvec(samples);
    del_aubio_notes(notes);
    del_aubio_source(source);
    return count;
}

ZK_COMPARE("find the notes of a minute of sound", 3) {
    const SampleMinute minute;
    compare(
        [&] {
            ZKPoolScope pool;
            const ZKRef<SXSourceWave> wave = ZKNew<SXSourceWave>();
            wave->setShouldWriteSXDFile(false);
            ZKString* path = ZKString::createWithUTF8String(minute.getPath());
            SXSourceWave::detect(ZKFilePath::createWithPosixPath(path), wave, nullptr, nullptr);
            SXSourceWavePool::getSharedPool()->removeSourceWave(wave);
        },
        [&] { return countNotesOfPeer(minute.getPath()); });
}

} // namespace
