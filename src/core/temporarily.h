// Gives a variable another value for as long as this exists: the old one comes back on every way out.
#pragma once

template <class T>
class Temporarily
{
public:
    Temporarily(T& variable, T value) : m_variable(variable), m_before(variable) { variable = value; }
    ~Temporarily() { m_variable = m_before; }
    Temporarily(const Temporarily&) = delete;
    Temporarily& operator=(const Temporarily&) = delete;

private:
    T& m_variable;
    const T m_before;
};
