// Benchmarks as ratios: the times of two pieces of work, measured in one run, and the limit of their quotient.
//
// A ratio holds on every machine, however fast or busy it is; a bare time would not. All times are processor time, so
// that what else the machine does counts for neither. A file registers its ratios with
// objects at namespace scope:
//
//     static RatioBenchmark union8000("union of 8,000 corners / 2,000", 8,
//                                     [] { return ring(8000); }, [] { return ring(2000); });
//
// Each function makes the work when its benchmark starts, so set-up is neither timed nor done for benchmarks that don't
// run.
#pragma once

#include <ctime>
#include <functional>
#include <string>

#include <sys/resource.h>

struct BenchWork {
    std::function<void()> work;
    std::function<void()> prepare = nullptr; // before every single run of the work, untimed
};

struct RatioBenchmark {
    RatioBenchmark(const char* name, double limit, std::function<BenchWork()> top, std::function<BenchWork()> bottom);
};

// A plain figure that is printed besides: `measure` answers it, in the unit given; `aim` is what we want it to stay
// below.
struct FigureBenchmark {
    FigureBenchmark(const char* name, const char* unit, double aim, std::function<double()> measure);
};

// Of the programs that this one has started and waited for
inline double secondsOfChildren()
{
    rusage used{};
    getrusage(RUSAGE_CHILDREN, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) +
           double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
}

// The processor time that a piece of work takes, that of other threads and programs with it
template <class Work>
double secondsOf(const Work& work)
{
    const std::clock_t start = std::clock();
    const double children = secondsOfChildren();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC + secondsOfChildren() - children;
}

// Keeps the compiler from leaving out work whose result nobody reads.
template <class T>
inline void keep(const T& value)
{
    asm volatile("" : : "g"(&value) : "memory");
}
