// Growable text: an array of characters without a terminating zero.
#pragma once

#include "core/array.h"

class String : public Array<char>
{
public:
    String() : Array(0, 128) {}
    String(const char* text); // null is empty
    String(const char* bytes, int n);

    bool isEmpty() const { return count() == 0; }
    bool equals(const String& other) const { return Array::equals(other); } // case counts
    bool operator==(const String& other) const { return equals(other); }
    int lastIndexOf(char c) const;              // -1 when it isn't there
    String substring(int start, int end) const; // both included and unchecked; empty when end is below start
    String concat(const String& other) const;   // this text followed by the other

    using Array::append;
    void append(const char* text);
    int appendBytes(const char* bytes, int n) { return appendRange(bytes, n); } // the old length
    void assign(const String& other);

    // A terminated copy. It stays good for the next seven calls anywhere.
    const char* cStr() const;
    void copyTo(char* out, int size) const; // what fits, terminated

    // The number that the first 255 characters begin with, 0 without one.
    double toDouble() const;
    int toInt() const;

    // Both answer the number of pieces.
    int splitWords(Array<String>& out) const;                      // at runs of blanks, tabs and line feeds
    int split(const String& delimiters, Array<String>& out) const; // at each delimiter; pieces may be empty
};
