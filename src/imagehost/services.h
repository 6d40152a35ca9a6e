// The routines that a plug-in finds in the host, apart from those that serve pictures: memory blocks, buffers, records
// and the suites that hold them. The host keeps account of all that it lends.
#pragma once

#include "host/filter_api.h"

#include <cstdio>
#include <string>

extern HandleProcs handleProcs;
extern BasicSuite basicSuite;

// ---- The selection, which the channel suite reads: one byte a pixel, 0 outside

struct Selection {
    int width = 0, height = 0;
    const uint8_t* bytes = nullptr;
};

// ---- The scripting record: a record with one item, the stored scene

HostHandle makeRecord(const std::string& scene);
bool readRecord(HostHandle, std::string& scene); // false when it isn't one, or holds no scene
void disposeBlock(HostHandle);

// ---- Account

int countLent();    // blocks, buffers, records and suites that were not given back
int takeBreaches(); // writes outside a block or buffer, and dead handles handed in, since the last call
void reportBreach(const char* what);

// ---- Failures on demand, for tests

// "NAME", "NAME:N" or "NAME:N=CODE": lets the N-th call of a routine fail. False for an unknown name.
bool planFailure(const std::string& text);
// To be asked first by every routine: the error to answer, or 0.
int32_t plannedFailure(const char* routine);

// ---- Log

void openLog(const std::string& path);
void logLine(const char* format, ...) __attribute__((format(printf, 1, 2)));
