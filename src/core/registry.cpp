#include "core/registry.h"

#include <cstdio>
#include <cstring>
#include <strings.h>

// Entries hold this many bytes of a name. All comparing and hashing stops there, too.
static const int nameLength = sizeof RegistryEntry::name - 1;

Registry::Registry(int bucketCount)
{
    m_buckets.setCount(bucketCount);
}

Registry::~Registry()
{
    for (RegistryEntry* entry : m_buckets)
        while (entry)
            delete std::exchange(entry, entry->next);
}

int Registry::bucketOf(const char* name) const
{
    uint32_t hash = 2166136261; // numbered names differ in few bits: each must reach the whole hash
    for (int i = 0; i < nameLength && name[i]; i++)
        hash = (hash ^ uint8_t(name[i])) * 16777619;
    return int(hash % uint32_t(m_buckets.count()));
}

RegistryEntry* Registry::find(const char* name) const
{
    RegistryEntry* entry = m_buckets[bucketOf(name)];
    while (entry && strncmp(entry->name, name, nameLength))
        entry = entry->next;
    return entry;
}

RegistryEntry* Registry::acquire(const char* name, void* data)
{
    if (RegistryEntry* entry = find(name)) {
        if (data)
            entry->data = data;
        entry->refs++;
        return entry;
    }
    if (m_count >= m_buckets.count())
        growBuckets();
    RegistryEntry*& head = m_buckets[bucketOf(name)];
    head = new RegistryEntry{{}, data, 1, head, nullptr};
    strncpy(head->name, name, nameLength);
    m_count++;
    return head;
}

void Registry::growBuckets()
{
    Array<RegistryEntry*> old(m_buckets.count() * 4);
    old.setCount(m_buckets.count() * 4);
    std::swap(old, m_buckets);
    for (RegistryEntry* entry : old)
        while (entry) {
            RegistryEntry*& head = m_buckets[bucketOf(entry->name)];
            RegistryEntry* following = std::exchange(entry->next, head);
            head = std::exchange(entry, following);
        }
}

// Takes the entry out of its bucket; false when it isn't there.
bool Registry::unlink(RegistryEntry* entry)
{
    RegistryEntry** link = &m_buckets[bucketOf(entry->name)];
    while (*link && *link != entry)
        link = &(*link)->next;
    if (!*link)
        return false;
    *link = entry->next;
    m_count--;
    return true;
}

void Registry::release(RegistryEntry* entry)
{
    if (--entry->refs != 0)
        return;
    if (unlink(entry))
        delete entry;
    else
        printf("ASSERTION in Registry:  trying to unregister a lost (not in hash) name.\n");
}

int Registry::rename(RegistryEntry* entry, const char* newName)
{
    while (entry->alias)
        entry = entry->alias;
    if (strncmp(entry->name, newName, nameLength)) {
        RegistryEntry* successor = acquire(newName, entry->data); // its reference stands for the alias
        unlink(entry);
        entry->alias = successor;
    }
    return 0;
}

bool Registry::contains(const char* name, bool caseSensitive) const
{
    if (caseSensitive)
        return find(name);
    for (const RegistryEntry* entry : m_buckets)
        for (; entry; entry = entry->next)
            if (!strncasecmp(entry->name, name, nameLength))
                return true;
    return false;
}

RegistryEntry* Registry::first()
{
    m_cursorBucket = -1;
    m_cursor = nullptr;
    return next();
}

RegistryEntry* Registry::next()
{
    if (m_cursor)
        m_cursor = m_cursor->next;
    while (!m_cursor && ++m_cursorBucket < m_buckets.count())
        m_cursor = m_buckets[m_cursorBucket];
    return m_cursor;
}

const std::shared_ptr<Registry>& defaultRegistry()
{
    static const auto& registry = []() -> auto&
    { // never destroyed
        auto& made = *new auto(std::make_shared<Registry>());
        made->acquire("unnamed"); // for good: destructors make such references, and must not need memory
        return made;
    }
    ();
    return registry;
}

NamedRef::NamedRef() : NamedRef(defaultRegistry(), "unnamed") {}

NamedRef::NamedRef(const std::shared_ptr<Registry>& registry, const char* name, void* data)
    : m_registry(registry), m_entry(registry->acquire(name, data))
{
}

NamedRef::NamedRef(const NamedRef& other) : m_registry(other.m_registry), m_entry(other.entry())
{
    m_entry->refs++;
}

NamedRef::~NamedRef()
{
    m_registry->release(entry());
}

void NamedRef::assign(const NamedRef& other)
{
    other.entry()->refs++;
    m_registry->release(entry());
    m_registry = other.m_registry;
    m_entry = other.m_entry;
}

bool NamedRef::equals(const NamedRef& other) const
{
    return entry() == other.entry();
}

void NamedRef::resolve() const
{
    while (RegistryEntry* successor = m_entry->alias) {
        // The last handle takes over the reference that stood for the alias.
        if (--m_entry->refs > 0)
            successor->refs++;
        else
            delete m_entry;
        m_entry = successor;
    }
}
