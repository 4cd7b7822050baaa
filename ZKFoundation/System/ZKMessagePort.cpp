/*
 * Carries requests and replies between processes through a shared exchange that both sides find by
 * names built from the port's name. The server claims the name, then a thread of its own receives
 * a request, calls the handler and sends the reply, over and over. A client waits for its turn
 * among the clients, sends, and waits for the reply. Each port keeps its state in a Channel, which
 * the server's thread also holds so that it can outlast the port.
 */
#include "ZKFoundation/System/ZKMessagePort.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKEntry.h"
#include "ZKFoundation/Runtime/ZKNumeric.h"
#include "ZKFoundation/Runtime/ZKThread.h"
#include "ZKFoundation/System/ZKSharedExchange.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"

#include <atomic>
#include <mutex>
#include <vector>

ZK_DESCRIBE(ZKMessagePort);

using namespace std::chrono_literals;

namespace {

// Server and clients must build the same names: port "abc" gives "MFabc", "MWabc", "RQabc" and
// "REabc".
ZKSharedExchange::Names exchangeNames(const std::string& portName) {
    return {.block = "MF" + portName, .lock = "MW" + portName, .request = "RQ" + portName, .reply = "RE" + portName};
}

std::string presenceName(const std::string& portName) { return "BR" + portName; }

// Null data goes out as a message of length 0, which createData turns back into null on the other
// side.
template <class Send>
bool sendBytes(ZKData* data, Send send) {
    if (!data)
        return send(nullptr, 0);
    const ZKLockedBytes bytes(data);
    return send(bytes.data(), bytes.size());
}

} // namespace

struct ZKMessagePort::Channel {
    std::string name;
    ZKSharedExchange exchange;
    // One buffer for what comes in: requests on the server, replies on a client. Its size is fixed
    // before the first message.
    std::vector<std::byte> message;
    platform::SharedMutex clientsTurn; // clients only
    platform::SharedEvent presence;    // the server only; the others look whether it exists
    Handler handler = nullptr;
    // Set by the thread that releases the port and read by the server's thread.
    std::atomic<bool> isReleased{false};

    ZKData* createData(size_t length) const {
        return length > 0 ? ZKData::createWithBytes(message.data(), static_cast<int32_t>(length)) : nullptr;
    }

    // Nothing when the time is up.
    std::optional<ZKData*> ask(ZKData* request, platform::Milliseconds timeout) {
        // The timeout counts for each of the three waits anew, for the turn, the request and the
        // reply: with 2 s a call can take about 6 s.
        if (!clientsTurn.lock(timeout))
            return std::nullopt;
        // The lock is already held, so the guard only adopts it. The turn lasts until the reply
        // has been read, or another client could take it.
        const std::lock_guard unlocksAtEnd(clientsTurn, std::adopt_lock);
        const bool isSent = sendBytes(
            request, [&](const void* bytes, size_t length) { return exchange.sendRequest(bytes, length, timeout); });
        const std::optional<size_t> length = isSent ? exchange.receiveReply(message.data(), timeout) : std::nullopt;
        // An empty reply is an optional that holds null; an empty optional means failure. Callers
        // must keep the two apart.
        return length ? std::optional(createData(*length)) : std::nullopt;
    }
};

// -- The server

ZKMessagePort* ZKMessagePort::createServerPort(ZKString* name, Handler handler, int32_t maximumMessageSize,
                                               int32_t threadPriority, ZKObject* context) {
    // Checked before the cast to size_t, which would make a huge size of a negative number.
    if (maximumMessageSize <= 0)
        return nullptr;
    const auto channel = std::make_shared<Channel>();
    channel->name = name->getUTF8String();
    channel->handler = handler;
    channel->message.resize(static_cast<size_t>(maximumMessageSize));
    // Claims the name before anything else is made: if the event exists already, another server
    // has it.
    channel->presence = platform::SharedEvent::open(presenceName(channel->name));
    if (!channel->presence || !channel->presence.isNew())
        return nullptr;
    channel->exchange = ZKSharedExchange::create(exchangeNames(channel->name), channel->message.size());
    if (!channel->exchange)
        return nullptr;

    ZKRef<ZKMessagePort> port = ZKNew<ZKMessagePort>();
    // The channel and the context must be set before the thread starts, because serve reads the
    // channel at once and the handler may ask for the context.
    port->_channel = channel;
    port->_context = context;
    port->_serverThread = ZKRef<ZKThread>::adopt(ZKThread::createThread(serve, port.get()));
    if (!port->_serverThread)
        return nullptr;
    port->_serverThread->setPriority(threadPriority);
    return port.autorelease();
}

void ZKMessagePort::serve(void* argument) {
    auto* port = static_cast<ZKMessagePort*>(argument);
    // Its own hold on the channel: if the handler's thread drops the last reference to the port,
    // the port goes while this loop still needs the channel. After the handler the port is not
    // touched again.
    const std::shared_ptr<Channel> channel = port->_channel;
    while (!channel->isReleased) {
        // Waits at most 2 s at a time, so that the loop looks at isReleased again even when
        // nothing arrives.
        const std::optional<size_t> length = channel->exchange.receiveRequest(channel->message.data(), 2s);
        if (!length)
            continue;
        // One pool for each request, or the objects of all requests would pile up until the thread
        // ends.
        const ZKPoolScope pool;
        ZKData* request = channel->createData(*length);
        // A handler that raises gives an empty answer.
        const auto reply = ZKEnter([&] { return ZKRef<ZKData>(channel->handler(port, request)); });
        // A reply that cannot be delivered within 10 s is dropped, and the loop goes on with the
        // next request.
        sendBytes(reply, [&](const void* bytes, size_t size) { return channel->exchange.sendReply(bytes, size, 10s); });
    }
}

void ZKMessagePort::releaseObjects() {
    if (!_serverThread)
        return;
    // The flag comes before the interruption, so that the woken loop finds it set. The join then
    // waits for a running handler, since the thread works with a plain pointer to the port; on the
    // server's own thread it returns at once.
    _channel->isReleased = true;
    _channel->exchange.interruptWaitForRequest();
    _serverThread->join();
}

// -- Clients

ZKMessagePort* ZKMessagePort::connectToPort(ZKString* name) {
    const auto channel = std::make_shared<Channel>();
    channel->name = name->getUTF8String();
    if (!platform::sharedNameExists(presenceName(channel->name)))
        return nullptr;
    channel->exchange = ZKSharedExchange::connect(exchangeNames(channel->name));
    channel->clientsTurn = platform::SharedMutex::open("MS" + channel->name);
    if (!channel->exchange || !channel->clientsTurn)
        return nullptr;
    // As long as the longest message of the exchange, so that the replies it carries fit.
    channel->message.resize(channel->exchange.getLongestMessage());

    ZKRef<ZKMessagePort> port = ZKNew<ZKMessagePort>();
    port->_channel = channel;
    return port.autorelease();
}

ZKData* ZKMessagePort::sendMessage(ZKData* request, double timeoutInSeconds) {
    ZKAssert(!_serverThread);
    // Seconds become whole milliseconds: 1.5 gives 1500.
    const platform::Milliseconds timeout(ZKTruncate<int64_t>(timeoutInSeconds * 1000));
    if (const std::optional<ZKData*> reply = _channel->ask(request, timeout))
        return *reply;
    // Looked up only after a failure: if the name still exists the server was too slow, otherwise
    // it has gone.
    const bool hasServer = platform::sharedNameExists(presenceName(_channel->name));
    ZKRaiseExceptionWithName(hasServer ? "ZKMessagePortTimeoutException" : "ZKMessagePortDisconnectException");
}
