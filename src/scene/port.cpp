#include "scene/port.h"

#include "scene/member.h"

#include <cstdio>

template <class T>
static void removeFrom(Array<T*>& list, T* item)
{
    const int i = list.indexOf(item);
    if (i >= 0)
        list.removeRange(i, 1);
}

OutputPort::OutputPort(const char* name, SceneMember* owner) : m_name(name), m_owner(owner)
{
    owner->registerPort(this);
}

OutputPort::~OutputPort()
{
    while (m_readers.count())
        (*m_readers.fromEnd(0))->setPort(nullptr);
    m_owner->unregisterPort(this);
}

void* OutputPort::get()
{
    if (!isUpToDate()) {
        for (InputPort* input : m_inputs)
            input->m_pulled = false;
        m_dirty = true;
        if (!compute(m_settings.get()))
            return nullptr;
        m_dirty = false;
        m_changeStamp = nextChangeStamp();
    }
    return data();
}

void* OutputPort::getWith(const Settings& settings)
{
    setSettings(settings);
    return get();
}

void OutputPort::setSettings(const Settings& settings)
{
    if (m_settings && !settings.differs(*m_settings))
        return;
    m_settings = settings.clone();
    m_dirty = true;
}

bool OutputPort::isUpToDate()
{
    for (int i = 0; i < m_inputs.count() && !m_dirty; i++)
        if (m_inputs[i]->m_pulled && !m_inputs[i]->isCurrent())
            m_dirty = true;
    return !m_dirty;
}

void OutputPort::touch()
{
    m_changeStamp = nextChangeStamp();
}

void OutputPort::invalidate()
{
    m_dirty = true;
    releaseData();
}

InputPort::InputPort(OutputPort* owner) : m_owner(owner)
{
    owner->m_inputs.append(this);
}

InputPort::~InputPort()
{
    if (m_port)
        removeFrom(m_port->m_readers, this);
    removeFrom(m_owner->m_inputs, this);
}

void InputPort::setPort(OutputPort* port)
{
    if (m_port)
        removeFrom(m_port->m_readers, this);
    m_port = port;
    if (port)
        port->m_readers.append(this);
    m_owner->invalidate();
}

void InputPort::link(const NamedRef& member, const char* portName)
{
    SceneMember* source = memberAs<SceneMember>(member);
    OutputPort* port = source ? source->findPort(portName) : nullptr;
    if (source && !port)
        std::puts("bad link");
    else if (port != m_port)
        setPort(port);
}

void InputPort::setSettings(const Settings& settings)
{
    if (!m_settings || settings.differs(*m_settings))
        m_settings = settings.clone();
}

void* InputPort::pull()
{
    m_pulled = true;
    if (!m_port)
        return nullptr;
    if (m_settings)
        m_port->setSettings(*m_settings);
    return m_port->get();
}

bool InputPort::isCurrent()
{
    if (!m_port)
        return false;
    if (m_settings) // the source may hold results for several settings
        m_port->setSettings(*m_settings);
    const bool upToDate = m_port->isUpToDate(); // may take over a later stamp
    return upToDate && static_cast<unsigned>(m_owner->m_changeStamp) > static_cast<unsigned>(m_port->m_changeStamp);
}
