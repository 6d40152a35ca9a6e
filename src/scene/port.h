// Lazy geometry: a member offers each product through a named output port, which computes only when it is asked and
// when something changed. Its inputs name a source member and one of that member's ports.
//
// Every computation takes the next value of the program-wide changeCounter as its stamp. A port is out of date when it
// was marked, when its settings changed, or when a source that it read has a later stamp.
#pragma once

#include "core/array.h"
#include "core/registry.h"
#include "scene/globals.h"

#include <memory>

class InputPort;
class SceneMember;

// What a port computes with. Each port class has its own record.
class Settings
{
public:
    virtual ~Settings() = default;
    virtual bool differs(const Settings& held) const = 0; // from those of a port, which must then compute
    virtual std::unique_ptr<Settings> clone() const = 0;
};

class OutputPort
{
public:
    OutputPort(const char* name, SceneMember* owner); // the name must be a literal: it is not copied
    virtual ~OutputPort();                            // unlinks the inputs that read this port
    OutputPort(const OutputPort&) = delete;
    OutputPort& operator=(const OutputPort&) = delete;

    virtual void* get(); // the data, computed when needed; null: it failed
    virtual void* getWith(const Settings& settings);
    virtual void setSettings(const Settings& settings); // keeps a copy; a difference makes it compute
    virtual bool isUpToDate();
    virtual void* data() = 0;     // as last computed, null or stale included
    virtual void releaseData() {} // frees large data of a port that must compute
    virtual void touch();         // the data were changed: takes the next stamp

    void invalidate(); // releases the data and makes the port compute again
    int changeStamp() const { return m_changeStamp; }
    const char* name() const { return m_name; }
    SceneMember* owner() const { return m_owner; }

protected:
    // Computes the data with the settings held (null before the first setSettings), reading inputs with pull().
    virtual bool compute(Settings* settings) = 0;

    std::unique_ptr<Settings> m_settings;
    bool m_dirty = false;
    int m_changeStamp = 0;

private:
    friend class InputPort;

    const char* m_name;
    SceneMember* m_owner;
    Array<InputPort*> m_inputs;  // fields of the subclass
    Array<InputPort*> m_readers; // inputs of other ports that are linked to this one
};

// A field of the output port that it feeds.
class InputPort
{
public:
    explicit InputPort(OutputPort* owner);
    ~InputPort();
    InputPort(const InputPort&) = delete;
    InputPort& operator=(const InputPort&) = delete;

    void link(const NamedRef& member, const char* portName); // unlinks when there is no such member
    void setSettings(const Settings& settings);              // handed to the source whenever it is read
    OutputPort* port() const { return m_port; }              // null while unlinked

    // The source's data, for a computation of the owner; null when unlinked or when the source fails.
    void* pull();
    template <class T>
    T* pull()
    {
        return static_cast<T*>(pull());
    }

private:
    friend class OutputPort;
    bool isCurrent();
    void setPort(OutputPort* port);

    OutputPort* m_owner;
    OutputPort* m_port = nullptr;
    std::unique_ptr<Settings> m_settings;
    bool m_pulled = true; // the owner's last computation read it
};
