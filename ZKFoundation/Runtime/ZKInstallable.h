#pragma once

/// What a module asks of the program around it and can't know itself: a question to the user, a window, the view in
/// front. The module declares the operations, each with a neutral answer, and whoever knows better installs his own.
///
///     class SXPanelServices : public ZKInstallable<SXPanelServices> {
///     public:
///         virtual void openEditAssistant(SXZoroView* view) {}
///     };
///     SXPanelServices::get()->openEditAssistant(view);
template <class Services>
class ZKInstallable {
public:
    virtual ~ZKInstallable() = default;

    /// Those in use; never null.
    static Services* get() {
        static Services neutral;
        return _installed ? _installed : &neutral;
    }
    /// Null brings the neutral ones back. The caller keeps what it installs alive.
    static void install(Services* services) { _installed = services; }
    static bool isInstalled() { return _installed; }

private:
    static inline Services* _installed = nullptr;
};
