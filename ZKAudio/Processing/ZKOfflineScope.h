#pragma once

/// While it lives, its thread renders into a file: what it plays sounds at its best, and waits for the disk. Other
/// threads, which may play live meanwhile, do neither.
class ZKOfflineScope {
public:
    /// Leaves the thread as it is when the answer is no.
    explicit ZKOfflineScope(bool isOffline) noexcept;
    ~ZKOfflineScope();
    ZKOfflineScope(const ZKOfflineScope&) = delete;
    ZKOfflineScope& operator=(const ZKOfflineScope&) = delete;

    static bool isThreadOffline() noexcept;

private:
    const bool _wasOffline;
};
