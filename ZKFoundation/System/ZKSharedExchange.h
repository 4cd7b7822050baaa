#pragma once

#include "Platform/SharedObjects.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

/// Memory that two programs see, through which one sends requests and the other answers them.
///
/// Each request has a number, so that an answer which comes too late is not taken for that of the next request. Clients
/// take turns: who asks does so alone until the answer is there.
///
/// Buffers have room for the longest message; a message that is longer arrives as an empty one.
class ZKSharedExchange {
public:
    struct Names {
        std::string block;
        std::string lock;
        std::string request;
        std::string reply;
    };

    /// For the server. Empty when it cannot be made.
    static ZKSharedExchange create(const Names& names, size_t longestMessage);
    /// For a client. Empty when no server has made it.
    static ZKSharedExchange connect(const Names& names);

    explicit operator bool() const { return _block && _lock && _request && _reply; }
    size_t getLongestMessage() const { return _longestMessage; }

    // -- The client's side; false or nothing when the time is up

    bool sendRequest(const void* bytes, size_t length, platform::Milliseconds timeout);
    /// The length of the reply to the last request.
    std::optional<size_t> receiveReply(void* buffer, platform::Milliseconds timeout);

    // -- The server's side

    /// The length of the next request.
    std::optional<size_t> receiveRequest(void* buffer, platform::Milliseconds timeout);
    /// False also when the client has given up and another request has come.
    bool sendReply(const void* bytes, size_t length, platform::Milliseconds timeout);
    /// Ends the wait for a request, which answers nothing then.
    void interruptWaitForRequest() { _request.signal(); }

private:
    struct Header;

    static ZKSharedExchange open(const Names& names, size_t blockSize, platform::Sharing sharing);
    Header& header() const { return *static_cast<Header*>(_block.bytes()); }
    void withdrawRequest();
    void write(const void* bytes, size_t length);
    size_t read(void* buffer) const;

    platform::SharedBlock _block;
    platform::SharedMutex _lock; ///< held while the block is read or written, and no longer
    platform::SharedEvent _request;
    platform::SharedEvent _reply;
    size_t _longestMessage = 0;
    uint32_t _number = 0; ///< of the last request that was sent or received here
};
