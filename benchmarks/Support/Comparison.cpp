#include "benchmarks/Support/Comparison.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <map>
#include <string>
#include <thread>
#include <vector>

namespace {

struct Entry {
    const char* what;
    const Comparison* comparison;
    Comparison::Body body;
};

std::vector<Entry>& entries() {
    static std::vector<Entry> all;
    return all;
}

int widthOfWhat = 0;
bool allWithinLimits = true;

// Keeps the median of each benchmark's repetitions, in nanoseconds.
class MedianReporter : public benchmark::BenchmarkReporter {
public:
    bool ReportContext(const Context&) override { return true; }

    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            if (run.aggregate_name == "median") {
                medians[run.run_name.function_name] = run.GetAdjustedCPUTime();
            }
        }
    }

    std::map<std::string, double> medians;
};

std::string formatTime(double nanoseconds) {
    const char* unit = "ns";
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

Comparison::Comparison(const char* what, double atMost, Body body) : _what(what), _atMost(atMost) {
    entries().push_back({what, this, body});
}

void Comparison::run(const Timing& ours, const Timing& peer) const {
    benchmark::RegisterBenchmark("ours", ours);
    benchmark::RegisterBenchmark("peer", peer);
    MedianReporter reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter, "all");
    benchmark::ClearRegisteredBenchmarks();

    const double ourTime = reporter.medians.at("ours");
    const double peerTime = reporter.medians.at("peer");
    const double ratio = ourTime / peerTime;
    const bool withinLimit = ratio <= _atMost;
    allWithinLimits = allWithinLimits && withinLimit;
    std::printf("| %-*s | %9s | %9s | %5.2f | %7.2f |%s\n", widthOfWhat, _what, formatTime(ourTime).c_str(),
                formatTime(peerTime).c_str(), ratio, _atMost, withinLimit ? "" : " too slow");
    std::fflush(stdout);
}

// Takes part of a comparison's name, and Google Benchmark's own options.
int main(int argc, char** argv) {
    std::vector<char*> arguments(argv, argv + argc);
    static char interleaved[] = "--benchmark_enable_random_interleaving=true";
    static char repetitions[] = "--benchmark_repetitions=15";
    static char seconds[] = "--benchmark_min_time=0.05";
    arguments.insert(arguments.begin() + 1, {interleaved, repetitions, seconds});
    int count = static_cast<int>(arguments.size());
    benchmark::Initialize(&count, arguments.data());
    const char* filter = count > 1 ? arguments[1] : "";

    std::erase_if(entries(), [&](const Entry& entry) { return !std::strstr(entry.what, filter); });
    if (entries().empty()) {
        return 0;
    }
    for (const Entry& entry : entries()) {
        widthOfWhat = std::max(widthOfWhat, static_cast<int>(std::strlen(entry.what)));
    }

    // The product has several threads. In a program with only one, std::shared_ptr would count without atomics.
    std::jthread secondThread([](std::stop_token stop) {
        while (!stop.stop_requested()) {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
    });

    printHeader();
    for (const Entry& entry : entries()) {
        entry.body(*entry.comparison);
    }
    return allWithinLimits ? 0 : 1;
}
