#pragma once

#include "ZKFoundation/System/ZKMessagePort.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <mutex>
#include <utility>
#include <vector>

/// An editor of sound that runs beside the program, and writes down what it is asked for. One at a time.
class SampleHostEditor {
public:
    SampleHostEditor() {
        constexpr int32_t longestMessage = 65536;
        constexpr int32_t usualPriority = 5;
        takeMessages();
        _port = ZKMessagePort::createServerPort("ptOpenWindow"_zk, receive, longestMessage, usualPriority, nullptr);
    }

    std::vector<std::string> takeMessages() const {
        const std::lock_guard guard(lock);
        return std::exchange(messages, {});
    }
    /// The only one, or nothing.
    std::string takeMessage() const {
        const std::vector<std::string> taken = takeMessages();
        return taken.size() == 1 ? taken.front() : std::string();
    }

private:
    static ZKData* receive(ZKMessagePort*, ZKData* request) {
        const std::lock_guard guard(lock);
        messages.push_back(bytesOf(request));
        return nullptr;
    }

    static inline std::mutex lock;
    static inline std::vector<std::string> messages;
    ZKRef<ZKMessagePort> _port;
};
