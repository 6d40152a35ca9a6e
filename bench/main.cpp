// Runs the registered ratios and prints a line for each: name, ratio, limit, and "over" where it is exceeded.
#include "platform/own.h"
#include "ratio.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <map>
#include <vector>

namespace
{

struct Ratio {
    std::string name;
    double limit;
    std::function<BenchWork()> side[2]; // top, bottom
};
struct Figure {
    std::string name, unit;
    double aim;
    std::function<double()> measure;
};

std::vector<Ratio>& ratios()
{
    static std::vector<Ratio> all;
    return all;
}
std::vector<Figure>& figures()
{
    static std::vector<Figure> all;
    return all;
}

constexpr int repetitions = 5;

void run(benchmark::State& state, const std::function<BenchWork()>& make)
{
    const BenchWork bench = make();
    if (bench.prepare)
        bench.prepare();
    bench.work(); // the first time also makes what the next ones find ready
    for (auto _ : state) {
        if (bench.prepare)
            bench.prepare();
        state.SetIterationTime(secondsOf(bench.work));
    }
}

// Collects the medians; the lines are printed when both sides of a ratio are known.
class Medians : public benchmark::BenchmarkReporter
{
public:
    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override
    {
        for (const Run& run : runs)
            if (run.aggregate_name == "median")
                times[run.run_name.function_name] = run.GetAdjustedRealTime();
    }
    std::map<std::string, double> times;
};

std::string sideName(size_t ratio, int side)
{
    return std::to_string(ratio) + (side ? "b" : "a");
}

}

RatioBenchmark::RatioBenchmark(const char* name, double limit, std::function<BenchWork()> top,
                               std::function<BenchWork()> bottom)
{
    ratios().push_back({name, limit, {std::move(top), std::move(bottom)}});
}

FigureBenchmark::FigureBenchmark(const char* name, const char* unit, double aim, std::function<double()> measure)
{
    figures().push_back({name, unit, aim, std::move(measure)});
}

int main(int argc, char** argv)
{
    plat::useLargePages(); // as the program does

    const std::string wanted = argc > 1 ? argv[1] : ""; // only benchmarks whose name holds this text
    // The two sides take turns: what slows the machine down for a while slows down both.
    char takeTurns[] = "--benchmark_enable_random_interleaving=true";
    char* engineArguments[] = {argv[0], takeTurns, nullptr};
    int engineArgumentCount = 2;
    benchmark::Initialize(&engineArgumentCount, engineArguments);

    for (size_t i = 0; i < ratios().size(); i++) {
        if (ratios()[i].name.find(wanted) == std::string::npos)
            continue;
        Medians medians;
        benchmark::ClearRegisteredBenchmarks();
        for (int side = 0; side < 2; side++)
            benchmark::RegisterBenchmark(sideName(i, side).c_str(), run, ratios()[i].side[side])
                ->UseManualTime()
                ->MinTime(0.1)
                ->Repetitions(repetitions)
                ->ReportAggregatesOnly(true)
                ->Unit(benchmark::kSecond);
        benchmark::RunSpecifiedBenchmarks(&medians);
        const double ratio = medians.times[sideName(i, 0)] / medians.times[sideName(i, 1)];
        std::printf("%-72s %9.3f  at most %g%s\n", ratios()[i].name.c_str(), ratio, ratios()[i].limit,
                    ratio <= ratios()[i].limit ? "" : "  over");
        std::fflush(stdout);
    }
    for (const Figure& figure : figures())
        if (figure.name.find(wanted) != std::string::npos) {
            const double value = figure.measure();
            std::printf("%-72s %9.3f %s  aim %g%s\n", figure.name.c_str(), value, figure.unit.c_str(), figure.aim,
                        value <= figure.aim ? "" : "  over");
        }
}
