/*
 * Holds the one settings object, ready before any code runs, so get() needs no lock.
 */
#include "Common/Model/Playing/SXPlaySettings.h"

SXPlaySettings& SXPlaySettings::get() {
    static constinit SXPlaySettings settings;
    return settings;
}
