#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class ZKAudioTimeStamp;
class ZKFilePath;
class ZKList;
class ZKSoundFile;

/// What the mixer tells of a recording to whoever puts it into the song. It travels with the sound file.
struct ZKTakeInfo {
    ZKRef<ZKAudioTimeStamp> start; ///< null where nothing was recorded
    double leadIn = 0;             ///< how much, in seconds, had come in before the transport began
    ZKRef<ZKList> beats;     ///< as `ZKAudioRecordedBeats` tells them; null where no other machine has led the song
    ZKRef<ZKFilePath> path;  ///< which another program may have changed while it was recorded
    bool isLost = false;     ///< another program has deleted it, and it could not be written again
    bool isReplaced = false; ///< another file has its name, and it could not be found under another one

    void putInto(ZKSoundFile* soundFile) const;
    static ZKTakeInfo of(const ZKSoundFile* soundFile);
};
