#pragma once

#include "Common/UserInterface/Views/Melody/SXZoroView.h"

#include <string_view>

/// What a note view does when somebody sends an action of that name.
struct SXZoroView::NamedAction {
    std::string_view name;
    void (*perform)(SXZoroView& view, ZKAction& action);
    /// Null leaves the answer to the responders behind this one.
    bool (*isEnabled)(SXZoroView& view) = nullptr;
    /// Whether the action, too, goes on to those while it is not enabled.
    bool isPassedOn = false;

    static bool always(SXZoroView&) { return true; }
};
