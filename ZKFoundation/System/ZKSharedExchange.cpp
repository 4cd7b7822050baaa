/*
 * Passes one message at a time through a shared block, a header with the bytes behind it. The
 * client calls `sendRequest` and then `receiveReply`, the server `receiveRequest` and then
 * `sendReply`. Two events wake the waiting side, the lock guards the block, and the request's
 * number, which both sides remember in `_number`, ties a reply to its request.
 */
#include "ZKFoundation/System/ZKSharedExchange.h"

#include <algorithm>
#include <cstring>
#include <mutex>

// Stands first in the block; the message follows.
struct ZKSharedExchange::Header {
    uint32_t requestNumber; // counts the requests
    uint32_t replyNumber;   // of the request that the message answers; 0 while it is the request itself
    uint32_t isWaiting;     // the server has not taken the request yet, and its client has not given up
    uint32_t length;
};

ZKSharedExchange ZKSharedExchange::open(const Names& names, size_t blockSize, platform::Sharing sharing) {
    ZKSharedExchange exchange;
    exchange._block = platform::SharedBlock::open(names.block, blockSize, sharing);
    // Without the block the other names are not opened, and the empty exchange tests as false.
    if (!exchange._block)
        return exchange;
    exchange._lock = platform::SharedMutex::open(names.lock);
    exchange._request = platform::SharedEvent::open(names.request);
    exchange._reply = platform::SharedEvent::open(names.reply);
    return exchange;
}

ZKSharedExchange ZKSharedExchange::create(const Names& names, size_t longestMessage) {
    ZKSharedExchange exchange = open(names, sizeof(Header) + longestMessage, platform::Sharing::createOrOpen);
    if (!exchange)
        return {};
    exchange._longestMessage = longestMessage;
    return exchange;
}

ZKSharedExchange ZKSharedExchange::connect(const Names& names) {
    ZKSharedExchange exchange = open(names, sizeof(Header), platform::Sharing::openExisting);
    if (!exchange)
        return {};
    // A client asks only for the header's size and learns the limit from the real one: a block of
    // 1016 bytes less the 16 of the header leaves 1000.
    exchange._longestMessage = exchange._block.size() - sizeof(Header);
    return exchange;
}

void ZKSharedExchange::write(const void* bytes, size_t length) {
    const size_t writtenLength = length <= _longestMessage ? length : 0;
    header().length = static_cast<uint32_t>(writtenLength);
    if (writtenLength > 0)
        std::memcpy(&header() + 1, bytes, writtenLength);
}

size_t ZKSharedExchange::read(void* buffer) const {
    const size_t length = header().length;
    // The length was written by another program, so it is checked before it decides how much goes
    // into the buffer.
    if (length == 0 || length > _longestMessage)
        return 0;
    std::memcpy(buffer, &header() + 1, length);
    return length;
}

bool ZKSharedExchange::sendRequest(const void* bytes, size_t length, platform::Milliseconds timeout) {
    if (!_lock.lock(timeout))
        return false;
    const std::lock_guard unlocksAtEnd(_lock, std::adopt_lock);
    // After 0xFFFFFFFF the sum wraps to 0, which `max` turns into 1: a `replyNumber` of 0 must not
    // match any request.
    _number = std::max(header().requestNumber + 1, 1U);
    header().requestNumber = _number;
    header().replyNumber = 0;
    header().isWaiting = true;
    write(bytes, length);
    // Clears the signal of an earlier reply. The lock is still held, so the answer to this request
    // cannot have been signalled yet and get lost.
    _reply.reset();
    _request.signal();
    return true;
}

std::optional<size_t> ZKSharedExchange::receiveReply(void* buffer, platform::Milliseconds timeout) {
    const double start = platform::monotonicSeconds();
    // All waits share one timeout: of 100 ms, 30 spent waiting for the event leave 70 for the
    // lock.
    const auto timeLeft = [=] {
        const std::chrono::duration<double> passed(platform::monotonicSeconds() - start);
        return timeout == platform::forever ? timeout
                                            : timeout - std::chrono::duration_cast<platform::Milliseconds>(passed);
    };
    while (_reply.wait(timeLeft()) && _lock.lock(timeLeft())) {
        const std::lock_guard unlocksAtEnd(_lock, std::adopt_lock);
        // The signal alone proves nothing. If the number is not ours, the wait goes on with the
        // time that is left.
        if (header().replyNumber == _number)
            return read(buffer);
    }
    withdrawRequest();
    return std::nullopt;
}

void ZKSharedExchange::withdrawRequest() {
    // Does not wait, as the caller's time is already up; if the lock is busy, the request stays
    // marked as waiting.
    if (!_lock.lock(platform::Milliseconds(0)))
        return;
    const std::lock_guard unlocksAtEnd(_lock, std::adopt_lock);
    // Another client may have sent a request since, and that one must stay.
    if (header().requestNumber == _number)
        header().isWaiting = false;
}

std::optional<size_t> ZKSharedExchange::receiveRequest(void* buffer, platform::Milliseconds timeout) {
    if (!_request.wait(timeout))
        return std::nullopt;
    if (!_lock.lock(timeout)) {
        _request.signal(); // it is still there the next time
        return std::nullopt;
    }
    const std::lock_guard unlocksAtEnd(_lock, std::adopt_lock);
    _request.reset(); // the block holds the last request that was signalled until now
    // Also the case after `interruptWaitForRequest`, when there is a signal but no new request.
    if (!header().isWaiting)
        return std::nullopt;
    header().isWaiting = false;
    _number = header().requestNumber;
    return read(buffer);
}

bool ZKSharedExchange::sendReply(const void* bytes, size_t length, platform::Milliseconds timeout) {
    if (!_lock.lock(timeout))
        return false;
    const std::lock_guard unlocksAtEnd(_lock, std::adopt_lock);
    // If request 7 was given up and 8 has come, a reply to 7 would overwrite the message of 8 in
    // the block.
    if (header().requestNumber != _number)
        return false;
    header().replyNumber = _number;
    write(bytes, length);
    _reply.signal();
    return true;
}
