// Names that count their references.
//
// A registry maps names to data: keywords to their handlers, names of a scene to its members. Members never point at
// each other: they hold a NamedRef, which reads as null once the member is gone and follows it through renames.
#pragma once

#include "core/array.h"

#include <memory>

struct RegistryEntry {
    char name[256]; // longer names are cut
    void* data;     // read it as the pointer type that was stored
    int refs;
    RegistryEntry* next;  // in the same bucket
    RegistryEntry* alias; // after a rename, the entry that took this one's place
};

class Registry
{
public:
    explicit Registry(int bucketCount = 4093);
    ~Registry(); // frees every entry, whoever still holds it
    Registry(const Registry&) = delete;
    Registry& operator=(const Registry&) = delete;

    int bucketOf(const char* name) const;

    // Finds or makes the entry and counts one more reference. Data other than null replaces the entry's.
    RegistryEntry* acquire(const char* name, void* data = nullptr);
    void release(RegistryEntry* entry); // the last one frees the entry

    // Moves the entry's data to the new name. Holders of the old entry reach it through the alias.
    int rename(RegistryEntry* entry, const char* newName); // 0

    RegistryEntry* find(const char* name) const; // counts no reference; null when there is none
    bool contains(const char* name, bool caseSensitive = true) const;

    // All entries, once each; null at the end. There is one place for the walk: no second walk inside it, and
    // neither new names nor a release during it.
    RegistryEntry* first();
    RegistryEntry* next();

private:
    bool unlink(RegistryEntry* entry);
    void growBuckets(); // so that they hold about one entry each

    Array<RegistryEntry*> m_buckets;
    int m_count = 0; // of entries
    int m_cursorBucket = -1;
    RegistryEntry* m_cursor = nullptr;
};

// Holds the name "unnamed", which a NamedRef () refers to.
const std::shared_ptr<Registry>& defaultRegistry();

class NamedRef
{
public:
    NamedRef();
    NamedRef(const std::shared_ptr<Registry>& registry, const char* name, void* data = nullptr);
    NamedRef(const NamedRef& other);
    ~NamedRef();
    NamedRef& operator=(const NamedRef& other)
    {
        assign(other);
        return *this;
    }

    void assign(const NamedRef& other);
    bool equals(const NamedRef& other) const; // the same entry of the same registry
    bool operator==(const NamedRef& other) const { return equals(other); }

    void resolve() const; // follows renames; all operations do so by themselves
    RegistryEntry* entry() const
    {
        resolve();
        return m_entry;
    }
    void* get() const { return entry()->data; } // null when the name stands for nothing
    const char* name() const { return entry()->name; }
    const std::shared_ptr<Registry>& registry() const { return m_registry; }

private:
    std::shared_ptr<Registry> m_registry;
    mutable RegistryEntry* m_entry; // holds one of its references
};
