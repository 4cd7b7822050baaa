/*
 * Compares the list of volumes with the former one at a fixed interval and posts a notification
 * for each path that only one of them has.
 */
#include "Common/Application/Depot/SXVolumeWatch.h"

#include "ZKFoundation/ZKFoundation.h"

namespace {

void post(ZKString* name, ZKList* volumes, ZKList* otherVolumes) {
    for (ZKFilePath* volume : ZKEach<ZKFilePath>(volumes))
        if (!otherVolumes->containsObject(volume))
            ZKNotificationCenter::getDefaultCenter()->postNotification(name, volume);
}

} // namespace

ZKList* SXVolumeWatch::getVolumes() {
    constexpr int32_t kinds = 0x4F;
    return ZKFilePath::getVolumes(kinds);
}

void SXVolumeWatch::start() {
    constexpr double interval = 2;
    // Taken before the timer starts, so that volumes already there are not announced as mounted.
    _volumes = getVolumes();
    _timer.start(interval, [this] { look(); });
}

void SXVolumeWatch::look() {
    // Both lists are held locally, as an observer might cause _volumes to be replaced meanwhile.
    const ZKRef<ZKList> former = std::exchange(_volumes, getVolumes());
    const ZKRef<ZKList> present = _volumes;
    post("ZKApplicationVolumeMountedNotification"_zk, present, former);
    post("ZKApplicationVolumeUnmountedNotification"_zk, former, present);
}
