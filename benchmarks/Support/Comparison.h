#pragma once

#include <benchmark/benchmark.h>

#include <functional>
#include <type_traits>

// Times one job done by us and by a peer, in turns within one process, and prints how they compare:
//
//     ZK_COMPARE("walk a list of 10,000", 1.2) {
//         ... what both need ...
//         compare([&] { ... ours ... }, [&] { ... the peer's ... });
//     }
//
// The number is the greatest ratio of our time to the peer's that we accept. What a job returns counts as used.
class Comparison {
public:
    using Body = void (*)(const Comparison& compare);

    Comparison(const char* what, double atMost, Body body);

    const char* getWhat() const { return _what; }
    void measure() const { _body(*this); }

    template <typename Ours, typename Peer>
    void operator()(Ours ours, Peer peer) const {
        run([&](benchmark::State& state) { repeat(state, ours); },
            [&](benchmark::State& state) { repeat(state, peer); });
    }

private:
    using Timing = std::function<void(benchmark::State&)>;

    template <typename Job>
    static void repeat(benchmark::State& state, Job& job) {
        for (auto _ : state) {
            if constexpr (std::is_void_v<std::invoke_result_t<Job&>>) {
                job();
            } else {
                const auto& result = job();
                benchmark::DoNotOptimize(result);
            }
            benchmark::ClobberMemory(); // the next turn reads everything anew
        }
    }

    void run(const Timing& ours, const Timing& peer) const;

    const char* _what;
    double _atMost;
    Body _body;
};

#define ZK_COMPARE(what, atMost) ZK_COMPARE_ON_LINE(what, atMost, __LINE__)
#define ZK_COMPARE_ON_LINE(what, atMost, line) ZK_COMPARE_NAMED(what, atMost, line)
#define ZK_COMPARE_NAMED(what, atMost, line)                                           \
    static void compareOnLine##line(const Comparison& compare);                        \
    static const Comparison comparisonOnLine##line(what, atMost, compareOnLine##line); \
    static void compareOnLine##line(const Comparison& compare)
