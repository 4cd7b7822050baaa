/*
 * Acts as the installed transport for as long as it lives: calls that play, stop, set a range or
 * close edits are added to one log in the order they come, while a test sets the state and time it
 * reports through its public fields.
 */
#pragma once

#include "Common/UserInterface/Views/SXTransportServices.h"

#include <cstdio>
#include <string>
#include <utility>

/// Writes down what it is asked for, and is where the test says.
class SampleTransport : public SXTransportServices {
public:
    SampleTransport() { install(this); }
    ~SampleTransport() override { install(nullptr); }

    bool isPlaying() override { return plays; }
    double getTransportTime() override { return time; }
    void startPlaying() override {
        plays = true;
        log += "play; ";
    }
    void stopPlaying() override {
        plays = false;
        log += "stop; ";
    }
    void setPlayRange(double startTime, double endTime) override {
        char text[64];
        std::snprintf(text, sizeof text, "range %.1f %.1f; ", startTime, endTime);
        log += text;
    }
    void setPlaysOriginal(bool) override { log += "original; "; }
    void closePendingEdits() override { log += "close; "; }

    void refreshToneScaleControls() override { ++toneScaleRefreshes; }

    // Empties the log as it returns it, so the next call gives just what was added since.
    std::string takeLog() { return std::exchange(log, {}); }

    bool plays = false;
    double time = 0;
    int32_t toneScaleRefreshes = 0;
    std::string log;
};
