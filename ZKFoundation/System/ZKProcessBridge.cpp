/*
 * Carries messages between a client program and its host over a ZKSharedExchange whose names all
 * begin with the bridge's key. The host makes the exchange when it is constructed; a client opens
 * it at the first call that needs it, and anew after its host has ended. A client's turn spans two
 * calls: `send` locks the mutex that the clients share, and `receive` unlocks it.
 */
#include "ZKFoundation/System/ZKProcessBridge.h"

#include <chrono>

using namespace std::chrono_literals;

namespace {

// How long one side may have to wait for the other to copy a message, or a client for another one.
constexpr platform::Milliseconds patience = 20ms;

// The key's bytes become characters, lowest byte first: 0x44434241 gives "ABCD", then the suffix.
std::string objectName(uint32_t key, const char* suffix) {
    std::string name;
    for (int shift = 0; shift < 32; shift += 8)
        name += static_cast<char>(key >> shift);
    return name + suffix;
}

std::string hostPresenceName(uint32_t key) { return objectName(key, "B_IS_RUNNING"); }

std::string clientPresenceName(uint32_t key) { return objectName(key, "A_IS_RUNNING"); }

ZKSharedExchange::Names exchangeNames(uint32_t key) {
    return {.block = objectName(key, "_TARVINOX_AUDIO_BRIDGE_MAPP"),
            .lock = objectName(key, "_TARVINOX_AUDIO_BRIDGE_LOCK"),
            .request = objectName(key, "_TARVINOX_AUDIO_BRIDGE_EXEC"),
            .reply = objectName(key, "_TARVINOX_AUDIO_BRIDGE_DONE")};
}

} // namespace

ZKProcessBridge::ZKProcessBridge(bool isHost, uint32_t key)
    : _isHost(isHost), _key(key),
      _presence(platform::SharedEvent::open(isHost ? hostPresenceName(key) : clientPresenceName(key))) {
    // A second host finds the presence event already there and makes no exchange, so it cannot
    // disturb the first one's messages.
    if (isHost && _presence && _presence.isNew())
        _exchange = ZKSharedExchange::create(exchangeNames(key), maximumLength);
}

bool ZKProcessBridge::isHostRunning(uint32_t key) { return platform::sharedNameExists(hostPresenceName(key)); }

bool ZKProcessBridge::connect() {
    // A host never looks for an exchange: what the constructor made, or did not make, is final.
    if (_isHost || _exchange)
        return bool(_exchange);
    ZKSharedExchange exchange = ZKSharedExchange::connect(exchangeNames(_key));
    // Callers' buffers have room for `maximumLength`, so a block of another size is refused.
    if (!exchange || exchange.getLongestMessage() != maximumLength)
        return false;
    _clientsTurn = platform::SharedMutex::open(objectName(_key, "_TARVINOX_AUDIO_BRIDGE_FREE"));
    // Set only once the mutex is open, so a client that has an exchange also has a mutex to lock.
    if (_clientsTurn)
        _exchange = std::move(exchange);
    return bool(_exchange);
}

void ZKProcessBridge::disconnectFromEndedHost() {
    if (isHostRunning(_key))
        return;
    // Dropping the ended host's objects lets the next `connect` look for those of a new host.
    _exchange = {};
    _clientsTurn = {};
    _hasTurn = false;
}

int32_t ZKProcessBridge::send(const void* bytes, int32_t length) {
    if (length < 0 || length > maximumLength)
        return 0;
    const auto size = static_cast<size_t>(length);
    // A client's empty message is not sent. A host's empty reply is, though the answer is 0 then,
    // as for a failure.
    const bool isSent =
        _isHost ? _exchange && _exchange.sendReply(bytes, size, patience) : length > 0 && sendRequest(bytes, size);
    return isSent ? length : 0;
}

bool ZKProcessBridge::sendRequest(const void* bytes, size_t length) {
    disconnectFromEndedHost();
    if (!connect())
        return false;
    // A turn left from an earlier `send` without `receive` is used again instead of being locked
    // twice.
    _hasTurn = _hasTurn || _clientsTurn.lock(patience);
    return _hasTurn && _exchange.sendRequest(bytes, length, patience);
}

int32_t ZKProcessBridge::receive(void* buffer, int32_t timeoutInMilliseconds) {
    if (!connect())
        return 0;
    const platform::Milliseconds timeout(timeoutInMilliseconds);
    const std::optional<size_t> length =
        _isHost ? _exchange.receiveRequest(buffer, timeout) : _exchange.receiveReply(buffer, timeout);
    // The turn ends whether or not a reply came. If unlocking fails, it stays noted and the next
    // `receive` tries again.
    if (_hasTurn)
        _hasTurn = !_clientsTurn.unlock();
    if (!_isHost && !length)
        disconnectFromEndedHost();
    return static_cast<int32_t>(length.value_or(0));
}
