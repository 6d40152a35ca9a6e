// Settings of a port that are a plain record: the port computes again when any field differs.
#pragma once

#include "scene/port.h"

template <class Record>
class RecordSettings : public Settings
{
public:
    explicit RecordSettings(const Record& values) : record(values) {}

    bool differs(const Settings& held) const override
    {
        return !(record == static_cast<const RecordSettings&>(held).record);
    }
    std::unique_ptr<Settings> clone() const override { return std::make_unique<RecordSettings>(*this); }

    Record record;
};
