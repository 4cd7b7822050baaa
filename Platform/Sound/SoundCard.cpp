/*
 * Hands out the installed set of sound cards, or the machine's own without one.
 */
#include "Platform/Sound/SoundCard.h"

namespace platform {

namespace {

SoundCards* installedCards = nullptr;

} // namespace

SoundCards& SoundCards::current() { return installedCards ? *installedCards : ofMachine(); }

void SoundCards::install(SoundCards* cards) { installedCards = cards; }

} // namespace platform
