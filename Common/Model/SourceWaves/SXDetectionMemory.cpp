/*
 * Estimates from the length of a sound what its detection will take, and raises an exception if
 * less memory is free. An allocation that fails during the detection becomes the same kind of
 * exception.
 */
#include "Common/Model/SourceWaves/SXDetectionMemory.h"

#include "Common/Model/SXModelServices.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

#include <new>

namespace {

constexpr double bytesPerSample = 4.75;  // measured: 0.75 GB for an hour of 44100 Hz
constexpr double bytesPerSecond = 12000; // measured: what belongs to frames, however few samples they have
constexpr double megabyte = 1e6;

// The reason is an argument and not the format, as a file name in it may contain a percent sign.
[[noreturn]] void raise(ZKString* reason) { ZKRaiseException("ZKOutOfMemoryException", "%@", reason); }

} // namespace

void SXRequireMemoryForDetection(ZKSoundFile* soundFile) {
    // An hour at 44100 Hz has 158.76 million samples: 754.1 MB for them and 43.2 MB for the frames
    // make 797.3 MB.
    const double needed =
        bytesPerSample * static_cast<double>(soundFile->getSampleCount()) + bytesPerSecond * soundFile->getDuration();
    const auto free = static_cast<double>(SXModelServices::get()->getFreeMemory());
    if (needed <= free)
        return;
    ZKString* format = ZKLocalizedString("The sound file %@ is too long: its detection needs %i MB of memory, and only "
                                         "%i MB are free.",
                                         "SourceWave");
    raise(ZKString::createWithFormatString(format, soundFile->getFilePath()->getLastPathComponent(),
                                           ZKTruncate(needed / megabyte), ZKTruncate(free / megabyte)));
}

void SXRethrowFromDetection(ZKFilePath* soundFilePath) {
    try {
        // Needs an exception that is being handled, or the program terminates. What is no
        // bad_alloc leaves here with its own type.
        throw;
    } catch (const std::bad_alloc&) {
        raise(ZKString::createWithFormatString(
            ZKLocalizedString("There is not enough memory for the detection of %@.", "SourceWave"),
            soundFilePath->getLastPathComponent()));
    }
}
