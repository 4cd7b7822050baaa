/*
 * Draws shifts from one generator with its default seed, so each start of the program repeats the
 * same sequence.
 */
#include "Common/Model/Melody/Edits/SXRandom.h"

#include <random>

double SXGetRandomNumber() {
    static std::minstd_rand generator;
    static std::uniform_int_distribution<int> distribution(0, 32767);
    return distribution(generator) / 32767.0;
}

double SXGetRandomShift(double amount) {
    const double direction = SXGetRandomNumber() < 0.5 ? -1 : 1;
    return direction * amount * (0.5 + 0.5 * SXGetRandomNumber());
}
