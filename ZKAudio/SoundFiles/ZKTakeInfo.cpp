/*
 * Stores what is known of a recording in the info dictionary of its sound file and reads it back.
 * Both directions use the same keys and types, so a change to one has to be made in the other.
 * Reading also works for a file that never had such entries, because each one has a value to fall
 * back on.
 */
#include "ZKAudio/SoundFiles/ZKTakeInfo.h"

#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

void ZKTakeInfo::putInto(ZKSoundFile* soundFile) const {
    ZKDictionary* info = soundFile->getInfoDictionary();
    const auto put = [info](ZKObject* object, ZKString* key) {
        // A null field is left out, and an entry already under the key stays.
        if (object)
            info->setObjectForKey(object, key);
    };
    put(start, "recordingTime"_zk);
    put(ZKNumber::createWithDouble(leadIn), "recordingLeadIn"_zk);
    put(beats, "recordingBeats"_zk);
    put(path, "recordingPath"_zk);
    put(ZKNumber::createWithBool(isLost), "isRecordingLost"_zk);
    put(ZKNumber::createWithBool(isReplaced), "isRecordingReplaced"_zk);
}

ZKTakeInfo ZKTakeInfo::of(const ZKSoundFile* soundFile) {
    ZKDictionary* info = soundFile->getInfoDictionary();
    const auto* leadIn = info->getObjectForKey<ZKNumber>("recordingLeadIn"_zk);
    auto* path = info->getObjectForKey<ZKFilePath>("recordingPath"_zk);
    const auto isNoted = [info](ZKString* key) {
        // A missing entry counts as false.
        const auto* number = info->getObjectForKey<ZKNumber>(key);
        return number && number->getBoolValue();
    };
    return {.start = info->getObjectForKey<ZKAudioTimeStamp>("recordingTime"_zk),
            .leadIn = leadIn ? leadIn->getDoubleValue() : 0,
            .beats = info->getObjectForKey<ZKList>("recordingBeats"_zk),
            .path = path ? path : soundFile->getFilePath(),
            .isLost = isNoted("isRecordingLost"_zk),
            .isReplaced = isNoted("isRecordingReplaced"_zk)};
}
