#include "Platform/ComposedText.h"

#include <glib.h>
#include <memory>

namespace platform {

std::string composedText(const std::string& text) {
    const std::unique_ptr<char, decltype(&g_free)> composed(
        g_utf8_normalize(text.data(), static_cast<gssize>(text.size()), G_NORMALIZE_NFC), g_free);
    return composed ? composed.get() : text; // which isn't well-formed
}

} // namespace platform
