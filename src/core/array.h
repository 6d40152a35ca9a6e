// The growable array behind nearly every list of the system.
//
// Storage grows in steps, and the step is taken anew from the capacity after every growth. New elements are zero, or
// what their default constructor makes; elements that leave the count are reset at once, so that a cleared list holds
// on to nothing. Pointer elements own nothing.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

template <class T>
class Array
{
public:
    explicit Array(int capacity = 0, int growBy = 10)
        : m_data(allocate(capacity)), m_capacity(std::max(capacity, 0)), m_growBy(stepFrom(growBy))
    {
    }
    Array(const Array& other) : Array(other.m_count, other.m_growBy)
    {
        m_count = other.m_count;
        std::copy(other.begin(), other.end(), begin());
    }
    Array(Array&& other) noexcept
        : m_data(std::move(other.m_data)), m_count(std::exchange(other.m_count, 0)),
          m_capacity(std::exchange(other.m_capacity, 0)), m_growBy(other.m_growBy)
    {
    }
    Array& operator=(const Array& other)
    {
        assign(other);
        return *this;
    }
    Array& operator=(Array&& other) noexcept
    {
        m_data = std::move(other.m_data);
        m_count = std::exchange(other.m_count, 0);
        m_capacity = std::exchange(other.m_capacity, 0);
        m_growBy = other.m_growBy;
        return *this;
    }

    int count() const { return m_count; }
    int capacity() const { return m_capacity; }
    int growBy() const { return m_growBy; }
    void setGrowBy(int step) { m_growBy = stepFrom(step); }

    // Indexes aren't checked.
    T* at(int i) { return m_data.get() + i; }
    const T* at(int i) const { return m_data.get() + i; }
    T& operator[](int i) { return m_data[i]; }
    const T& operator[](int i) const { return m_data[i]; }
    T* begin() { return m_data.get(); }
    const T* begin() const { return m_data.get(); }
    T* end() { return m_data.get() + m_count; }
    const T* end() const { return m_data.get() + m_count; }

    // 0 is the last element. Of an empty array, the start of the storage (null without one).
    T* fromEnd(int i) { return m_count ? at(m_count - 1 - i) : begin(); }
    const T* fromEnd(int i) const { return m_count ? at(m_count - 1 - i) : begin(); }

    // A smaller count keeps the storage.
    void setCount(int n)
    {
        const int old = m_count;
        changeCount(n);
        if constexpr (std::is_trivially_destructible_v<T>)
            for (int i = old; i < n; i++)
                m_data[i] = T();
    }
    void grow(int n) { setCount(sum(n)); }
    int addOne()
    {
        grow(1);
        return m_count - 1;
    }

    // Reallocates to exactly n elements: more, or fewer down to the count. Sets the growth step anew.
    void reserve(int n)
    {
        if (n < m_count || n == m_capacity)
            return;
        std::unique_ptr<T[]> data = allocate(n);
        std::move(begin(), end(), data.get());
        m_data = std::move(data);
        m_capacity = n;
        m_growBy = n >= 40 ? n / 4 : 10;
    }

    // These answer the index of the first new element. What is added may lie in this array.
    int append(T x)
    {
        changeCount(sum(1));
        m_data[m_count - 1] = std::move(x);
        return m_count - 1;
    }
    int appendRange(const T* items, int n)
    {
        const int first = m_count;
        const bool own = std::less_equal<const T*>()(begin(), items) && std::less<const T*>()(items, end());
        const ptrdiff_t offset = own ? items - begin() : 0;
        changeCount(sum(n));
        std::copy_n(own ? begin() + offset : items, n, m_data.get() + first);
        return first;
    }
    int appendArray(const Array& other) { return appendRange(other.begin(), other.count()); }

    // Stores x behind element i; -1 is the front.
    void insertAfter(T x, int i)
    {
        changeCount(sum(1));
        std::move_backward(begin() + i + 1, end() - 1, end());
        m_data[i + 1] = std::move(x);
    }

    // With `trim`, the storage shrinks to the new count.
    void removeRange(int i, int n, bool trim = false)
    {
        std::move(begin() + i + n, end(), begin() + i);
        changeCount(m_count - n);
        if (trim)
            reserve(m_count);
    }
    void clear() { changeCount(0); }
    void release()
    {
        m_data.reset();
        m_count = m_capacity = 0;
    }

    void assign(const Array& other)
    {
        if (this == &other)
            return;
        if (other.m_count >= m_capacity) {
            *this = Array(other);
            return;
        }
        changeCount(other.m_count);
        std::copy(other.begin(), other.end(), begin());
    }

    // compare(a, b) answers below 0, 0 or above 0. Equal elements keep their order.
    template <class Compare>
    void sort(Compare compare)
    {
        std::stable_sort(begin(), end(), [&](const T& a, const T& b) { return compare(a, b) < 0; });
    }

    bool equals(const Array& other) const { return std::equal(begin(), end(), other.begin(), other.end()); }
    int indexOf(const T& x) const // -1 when it isn't there
    {
        const T* found = std::find(begin(), end(), x);
        return found == end() ? -1 : int(found - begin());
    }

private:
    static int stepFrom(int step) { return step > 0 ? step : 10; }

    int sum(int n) const
    {
        if (n < 0 || n > INT32_MAX - m_count)
            throw std::bad_alloc();
        return m_count + n;
    }

    static std::unique_ptr<T[]> allocate(int n) { return std::unique_ptr<T[]>(n > 0 ? new T[size_t(n)] : nullptr); }

    // New elements that need no destructor hold anything.
    void changeCount(int n)
    {
        if (n < 0)
            throw std::bad_alloc();
        if (n > m_capacity) {
            const int64_t step = m_capacity > 0 ? int64_t(m_growBy) * 2 : m_growBy;
            reserve(int(std::min<int64_t>(step * (n / step + 1), INT32_MAX)));
        }
        if constexpr (!std::is_trivially_destructible_v<T>)
            for (int i = n; i < m_count; i++)
                m_data[i] = T();
        m_count = n;
    }

    std::unique_ptr<T[]> m_data;
    int m_count = 0;
    int m_capacity = 0;
    int m_growBy;
};
