#pragma once

#include "Platform/Processes.h"
#include "ZKFoundation/Runtime/ZKRef.h"

#include <memory>

/// Bytes from or to a child process (see ZKTask).
class ZKPipe : public ZKObject {
    ZK_OBJECT(ZKPipe, ZKObject)
public:
    ZKPipe();

    /// Collects what arrives on a thread of its own until no more can come. With notifications,
    /// "ZKPipeReceivedDataNotification" tells all threads of each arrival.
    void startReadingInBackground(bool postsNotifications);
    /// What was collected since the last call, or null. Without reading in the background, waits for the next bytes,
    /// at most 256; null when no more can come.
    ZKData* readData();

    platform::Pipe* getPlatformPipe();

    void releaseObjects() override;

private:
    struct Channel;

    static void collect(void* pipe);

    // Shared with the reading thread, which may be the one that lets go of the pipe.
    std::shared_ptr<Channel> _channel;
    ZKRef<ZKThread> _reader;
};
