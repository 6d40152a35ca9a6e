#include "scene/member.h"

#include "scene/keywords.h"
#include "scene/port.h"
#include "scene/scene.h"

#include <cstdio>
#include <cstring>

static int lastNumber = 0;

SceneMember::SceneMember(SceneX* scene, int type, const char* name) : number(++lastNumber), m_scene(scene), m_type(type)
{
    bindName(name);
    scene->addMember(this, type);
}

SceneMember::SceneMember(SceneX* scene, const SceneMember& other) : SceneMember(scene, other.m_type, other.name())
{
    saveFlag = other.saveFlag;
}

SceneMember::~SceneMember()
{
    m_scene->dropFromSelection(this);
    m_scene->removeMember(this, m_type);
    m_name.entry()->data = nullptr;
}

const char* SceneMember::name() const
{
    return m_name.name();
}

// The one place where a member gets a name. "" and "unnamed" stand for no member at all.
void SceneMember::bindName(const char* wanted)
{
    char name[256];
    std::snprintf(name, sizeof name, "%s", wanted);
    if (!name[0] || !std::strcmp(name, "unnamed") || m_scene->findMember(name))
        m_scene->uniqueName(name);
    if (m_name.get() == this)
        m_scene->nameRegistry()->rename(m_name.entry(), name);
    else
        m_name = NamedRef(m_scene->nameRegistry(), name, this);
}

void SceneMember::rename(const char* name)
{
    char clean[256];
    std::snprintf(clean, sizeof clean, "%s", name);
    sanitizeName(clean);
    if (std::strcmp(clean, this->name()))
        bindName(clean);
}

void SceneMember::sanitizeName(char* name)
{
    for (; *name; name++) {
        const unsigned char c = static_cast<unsigned char>(*name);
        if (c < 32 || c == 127 || c == '\\' || c == '"')
            *name = '_';
    }
}

bool SceneMember::isDagMember() const
{
    return m_type == ObjectMember || m_type == LightMember || m_type == CameraMember || m_type == GroupMember;
}

bool SceneMember::isSelected() const
{
    return m_scene->isInSelection(this);
}

bool SceneMember::isPrimarySelected() const
{
    return m_scene->primarySelection() == this;
}

int SceneMember::write(CommandIO& io)
{
    return io.print("name \"%s\"\n", Escaped(name()).text);
}

void SceneMember::mark()
{
    if (marked)
        return;
    marked = 1;
    markReferences();
}

OutputPort* SceneMember::findPort(const char* portName) const
{
    for (OutputPort* port : m_ports)
        if (!std::strcmp(port->name(), portName))
            return port;
    return nullptr;
}

void SceneMember::registerPort(OutputPort* port)
{
    for (OutputPort*& held : m_ports)
        if (!std::strcmp(held->name(), port->name())) {
            held = port;
            return;
        }
    m_ports.append(port);
}

void SceneMember::unregisterPort(OutputPort* port)
{
    const int i = m_ports.indexOf(port);
    if (i >= 0)
        m_ports.removeRange(i, 1);
}
