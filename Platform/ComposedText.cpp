/*
 * Converts UTF-8 text between composed and decomposed accents through GLib: "é" is the two bytes
 * C3 A9 in NFC and the three bytes 65 CC 81 in NFD.
 */
#include "Platform/ComposedText.h"

#include <glib.h>
#include <memory>

namespace platform {

namespace {

std::string normalize(const std::string& text, GNormalizeMode form) {
    // GLib allocates the result, so g_free has to release it.
    const std::unique_ptr<char, decltype(&g_free)> result(
        g_utf8_normalize(text.data(), static_cast<gssize>(text.size()), form), g_free);
    return result ? result.get() : text; // which isn't well-formed
}

} // namespace

std::string composedText(const std::string& text) { return normalize(text, G_NORMALIZE_NFC); }

std::string decomposedText(const std::string& text) { return normalize(text, G_NORMALIZE_NFD); }

} // namespace platform
