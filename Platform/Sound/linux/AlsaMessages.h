#pragma once

#include <alsa/asoundlib.h>

namespace platform {

inline void ignoreAlsaMessage(const char*, int, const char*, int, const char*, ...) {}

/// Otherwise the library writes to the user's screen.
inline void silenceAlsaMessages() { snd_lib_error_set_handler(ignoreAlsaMessage); }

} // namespace platform
