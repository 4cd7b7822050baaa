/*
 * Runs the comparisons of the program and prints them as a table. The constructor of Comparison
 * enters each object in one shared list; main filters that list, measures what is left and returns
 * 1 if a ratio is above its limit. For each comparison, run lets Google Benchmark time both jobs
 * in 25 turns and judges the median of the ratios. The column width must be known before the
 * header is printed, since header and rows share it.
 */
#include "benchmarks/Support/Comparison.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <functional>
#include <iterator>
#include <map>
#include <string>
#include <thread>
#include <vector>

namespace {

std::vector<const Comparison*>& allComparisons() {
    // Made at the first call. Static objects of different files are constructed in no fixed order,
    // so a plain global list might not exist yet when a comparison registers itself.
    static std::vector<const Comparison*> all;
    return all;
}

constexpr int numberOfTurns = 25;
int widthOfWhat = 0;
bool allWithinLimits = true;

// Keeps how long each run took, in nanoseconds.
class TimeCollector : public benchmark::BenchmarkReporter {
public:
    bool ReportContext(const Context&) override { return true; }

    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            // The function name is "ours" or "peer" without added options, so each job has one
            // list, in the order of the turns.
            times[run.run_name.function_name].push_back(run.GetAdjustedCPUTime());
        }
    }

    std::map<std::string, std::vector<double>> times;
};

// Takes a copy because nth_element reorders the values. They must not be empty. Of 25 values it
// returns the one at index 12; of an even number, the upper of the two in the middle.
double medianOf(std::vector<double> values) {
    const auto middle = values.begin() + values.size() / 2;
    std::nth_element(values.begin(), middle, values.end());
    return *middle;
}

std::string formatTime(double nanoseconds) {
    const char* unit = "ns";
    // Divides by 1000 until the number is below 1000 or the unit is ms: 1500 becomes "1.50 us",
    // while two seconds stay "2000.00 ms".
    for (const char* next : {"us", "ms"}) {
        if (nanoseconds < 1000) {
            break;
        }
        nanoseconds /= 1000;
        unit = next;
    }
    char text[32];
    std::snprintf(text, sizeof text, "%.2f %s", nanoseconds, unit);
    return text;
}

void printHeader() {
    std::printf("| %-*s | %9s | %9s | %5s | %7s |\n", widthOfWhat, "what", "ours", "peer", "ratio", "at most");
    std::printf("|-%s-|----------:|----------:|------:|--------:|\n", std::string(widthOfWhat, '-').c_str());
}

} // namespace

Comparison::Comparison(const char* what, double atMost, Body body) : _what(what), _atMost(atMost), _body(body) {
    allComparisons().push_back(this);
}

void Comparison::run(const Timing& ours, const Timing& peer) const {
    benchmark::RegisterBenchmark("ours", ours);
    benchmark::RegisterBenchmark("peer", peer);
    TimeCollector collector;
    for (int turn = 0; turn < numberOfTurns; ++turn) {
        benchmark::RunSpecifiedBenchmarks(&collector, "all");
    }
    // The registered functions refer to jobs that live in the caller, so they must go before run
    // returns. The next comparison also uses the same two names.
    benchmark::ClearRegisteredBenchmarks();

    // The machine's speed changes while we measure. Only two times taken one after the other can be compared.
    const std::vector<double>& ourTimes = collector.times.at("ours");
    const std::vector<double>& peerTimes = collector.times.at("peer");
    std::vector<double> ratios;
    std::transform(ourTimes.begin(), ourTimes.end(), peerTimes.begin(), std::back_inserter(ratios), std::divides());

    // Rounded as it is printed, so table and verdict agree: with a limit of 1.2, a ratio of 1.204
    // passes and 1.206 does not.
    const double ratio = std::round(medianOf(ratios) * 100) / 100;
    const bool withinLimit = ratio <= _atMost;
    allWithinLimits = allWithinLimits && withinLimit;
    std::printf("| %-*s | %9s | %9s | %5.2f | %7.2f |%s\n", widthOfWhat, _what, formatTime(medianOf(ourTimes)).c_str(),
                formatTime(medianOf(peerTimes)).c_str(), ratio, _atMost, withinLimit ? "" : " too slow");
    std::fflush(stdout);
}

// Takes part of a comparison's name, and Google Benchmark's own options.
int main(int argc, char** argv) {
    std::vector<char*> arguments(argv, argv + argc);
    static char secondsOfTurn[] = "--benchmark_min_time=0.02";
    // Stands before the user's arguments, so that a minimum time given on the command line comes
    // later and wins.
    arguments.insert(arguments.begin() + 1, secondsOfTurn);
    int count = static_cast<int>(arguments.size());
    benchmark::Initialize(&count, arguments.data());
    // Initialize has removed the options it knows and lowered the count, so the first argument
    // left is the part of a name.
    const char* filter = count > 1 ? arguments[1] : "";

    std::vector<const Comparison*> chosen = allComparisons();
    std::erase_if(chosen, [&](const Comparison* comparison) { return !std::strstr(comparison->getWhat(), filter); });
    if (chosen.empty()) {
        return 0;
    }
    for (const Comparison* comparison : chosen) {
        widthOfWhat = std::max(widthOfWhat, static_cast<int>(std::strlen(comparison->getWhat())));
    }

    // The product has several threads. In a program with only one, std::shared_ptr would count without atomics.
    std::jthread secondThread([](std::stop_token stop) {
        while (!stop.stop_requested()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    });

    printHeader();
    for (const Comparison* comparison : chosen) {
        comparison->measure();
    }
    return allWithinLimits ? 0 : 1;
}
