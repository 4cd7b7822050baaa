/*
 * Reads a pipe either directly, when `readData` waits in the caller's thread, or through a thread
 * that gathers the bytes in a shared channel for `readData` to fetch. `startReadingInBackground`
 * chooses the second way and may be called no more than once. `releaseObjects` tells the thread to
 * end and waits for it.
 */
#include "ZKFoundation/System/ZKPipe.h"

#include "Platform/Errors.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKThread.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <array>
#include <atomic>
#include <mutex>
#include <string>
#include <utility>

ZK_DESCRIBE(ZKPipe);

namespace {

constexpr size_t mostBytesAtOnce = 256;

ZKData* createData(const std::string& bytes) {
    return bytes.empty() ? nullptr : ZKData::createWithBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
}

} // namespace

struct ZKPipe::Channel {
    platform::Pipe pipe;
    bool postsNotifications = false;
    std::atomic<bool> isReleased{false};

    // Waits for the next bytes; empty when no more can come.
    std::string read() {
        std::array<char, mostBytesAtOnce> buffer;
        const std::optional<size_t> length = pipe.read(buffer.data(), buffer.size());
        // A failed read is logged and then looks like the end: both give an empty string.
        if (!length)
            ZKLog("ZKPipe::readData failed! (LastError %d)", platform::lastError());
        return {buffer.data(), length.value_or(0)};
    }

    void collect(const std::string& bytes) {
        const std::lock_guard lock(_lock);
        _collected += bytes;
    }

    std::string takeCollected() {
        const std::lock_guard lock(_lock);
        return std::exchange(_collected, {});
    }

private:
    std::mutex _lock;
    std::string _collected;
};

ZKPipe::ZKPipe() : _channel(std::make_shared<Channel>()) {}

platform::Pipe* ZKPipe::getPlatformPipe() { return &_channel->pipe; }

void ZKPipe::startReadingInBackground(bool postsNotifications) {
    ZKAssertNamed(!_reader, "_reader == 0");
    // Set before the thread exists, since this flag has no lock and is not atomic.
    _channel->postsNotifications = postsNotifications;
    _reader = ZKRef<ZKThread>::adopt(ZKThread::createThread(collect, this));
}

void ZKPipe::collect(void* argument) {
    auto* pipe = static_cast<ZKPipe*>(argument);
    const std::shared_ptr<Channel> channel = pipe->_channel;
    while (!channel->isReleased) {
        const std::string bytes = channel->read();
        if (bytes.empty())
            return;
        // Gathered before the post, so that an observer finds the bytes. One `readData` takes all
        // there is: after reads of 256 and 44 bytes it gives 300, and the next gives null if
        // nothing has come since.
        channel->collect(bytes);
        if (channel->postsNotifications) {
            const ZKPoolScope pool;
            ZKNotificationCenter::getDistributedCenter()->postNotification("ZKPipeReceivedDataNotification"_zk, pipe);
        }
    }
}

ZKData* ZKPipe::readData() { return createData(_reader ? _channel->takeCollected() : _channel->read()); }

void ZKPipe::releaseObjects() {
    // The flag comes first: a reader that still returns with bytes then leaves at the head of its
    // loop, and the join does not wait for further reads.
    _channel->isReleased = true;
    _channel->pipe.stopReading();
    if (_reader)
        _reader->join();
}
