#include "Common/Model/Melody/Edits/SXRandom.h"

#include <random>

double SXGetRandomNumber() {
    static std::minstd_rand generator;
    static std::uniform_int_distribution<int> distribution(0, 32767);
    return distribution(generator) / 32767.0;
}
