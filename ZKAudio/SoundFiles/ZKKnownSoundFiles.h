#pragma once

class ZKFilePath;
class ZKSoundFile;

/// The sound files that somebody holds, open or closed. What he plays may no longer be on the disk, or not at the
/// moment; undo may bring a closed one back. A new sound under its name would take its place.
class ZKKnownSoundFiles {
public:
    /// Also where links lead to the same folder.
    static bool contains(ZKFilePath* path);

private:
    friend class ZKSoundFile;

    static void add(ZKSoundFile* soundFile);
    static void remove(ZKSoundFile* soundFile);
};
