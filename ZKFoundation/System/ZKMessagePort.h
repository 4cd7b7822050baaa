#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <memory>

/// Requests and replies between programs of one user. A server gives the port its name; any number of clients connect
/// to that name and ask in turns.
class ZKMessagePort : public ZKObject {
    ZK_OBJECT(ZKMessagePort, ZKObject)
public:
    /// Answers the reply, or null for an empty one. Called on the server's own thread; a request that is empty or
    /// longer than the port can carry comes as null.
    using Handler = ZKData* (*)(ZKMessagePort* port, ZKData* request);

    /// Null when the port cannot be made or another server has the name. The thread has one of the levels of
    /// ZKThread::setPriority.
    static ZKMessagePort* createServerPort(ZKString* name, Handler handler, int32_t maximumMessageSize,
                                           int32_t threadPriority, ZKObject* context);
    /// Null when no server has that name.
    static ZKMessagePort* connectToPort(ZKString* name);

    /// The reply, or null when it is empty. Raises ZKMessagePortTimeoutException when the server does not answer in
    /// time, and ZKMessagePortDisconnectException when it has gone.
    ZKData* sendMessage(ZKData* request, double timeoutInSeconds);

    /// What the server was created with.
    ZKObject* getContext() const { return _context; }

    void releaseObjects() override;

private:
    struct Channel;

    static void serve(void* port);

    // Shared with the server's thread, which may be the one that lets go of the port.
    std::shared_ptr<Channel> _channel;
    ZKRef<ZKThread> _serverThread;
    ZKRef<ZKObject> _context;
};
