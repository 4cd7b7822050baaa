#pragma once

#include "ZKFoundation/System/ZKSharedExchange.h"

#include <cstdint>

/// A block of 64 KiB through which one client program talks with one host program: a request, its answer, and so on.
/// Both name the bridge by the same four-character key.
class ZKProcessBridge {
public:
    static constexpr int32_t maximumLength = 65532;

    /// A second host of the same key only counts as running.
    ZKProcessBridge(bool isHost, uint32_t key);
    virtual ~ZKProcessBridge() = default;

    static bool isHostRunning(uint32_t key);

    /// Whether there is a way to the other side. A client that has none looks for its host; `send` and `receive` do
    /// that too.
    bool connect();
    /// How many bytes were handed over: all or none. A client goes on with `receive`, and keeps others waiting until
    /// then.
    int32_t send(const void* bytes, int32_t length);
    /// How many bytes were put into the buffer, which has room for `maximumLength`.
    int32_t receive(void* buffer, int32_t timeoutInMilliseconds);

private:
    bool sendRequest(const void* bytes, size_t length);
    void disconnectFromEndedHost();

    bool _isHost;
    uint32_t _key;
    platform::SharedEvent _presence; ///< the others look whether it exists
    ZKSharedExchange _exchange;
    platform::SharedMutex _clientsTurn;
    bool _hasTurn = false;
};
