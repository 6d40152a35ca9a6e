#include "core/poly_shape.h"
#include "core/range_sweep.h"

#include <algorithm>

LoopList::LoopList(const PolyShape2& shape)
{
    Array<char> seen;
    seen.setCount(shape.links.count());
    for (int start = 0; start < shape.links.count(); start++) {
        if (seen[start] || !shape.isLive(start) || shape.links[start].next < 0)
            continue;
        Array<Vec2> loop;
        for (int link = start; link >= 0 && !seen[link]; link = shape.links[link].next) {
            if (!shape.isLive(link))
                return;
            seen[link] = 1;
            loop.append(shape.pointOf(link));
        }
        append(std::move(loop));
    }
}

void loopVertexNormals(const Array<Vec2>& loop, Array<Vec2>& normals)
{
    const auto direction = [](const Vec2& from, const Vec2& to) {
        const Vec2 way = to - from;
        return length(way) > 0.001 ? unit(way) : way;
    };
    const int n = loop.count();
    normals.setCount(n);
    for (int i = 0; i < n; i++) {
        const Vec2 sum = unit(direction(loop[(i + n - 1) % n], loop[i]) + direction(loop[i], loop[(i + 1) % n]));
        normals[i] = {sum.y, -sum.x};
    }
}

void PolyShape2::reset()
{
    links.clear();
    points.clear();
    values.clear();
    m_notes.clear();
    m_halfRead = -1;
}

int PolyShape2::addLoop(const Array<Vec2>& loopPoints, const Array<Vec2>& loopValues)
{
    const int n = loopPoints.count(), first = links.count();
    if (n == 0)
        return -1;
    const int firstPoint = points.appendArray(loopPoints);
    values.appendArray(loopValues);
    for (int i = 0; i < n; i++)
        links.append({firstPoint + i, first + (i + 1) % n});
    return first + n - 1;
}

void PolyShape2::setLoops(const LoopList& loops)
{
    reset();
    Array<Vec2> normals;
    for (const Array<Vec2>& loop : loops) {
        loopVertexNormals(loop, normals);
        addLoop(loop, normals);
    }
}

bool PolyShape2::loopLinks(int start, Array<int>& out) const
{
    out.clear();
    return isLive(start) && walkLoop(start, [&](int link, int) { out.append(link); });
}

int PolyShape2::extractLoop(Array<int>& out, int max)
{
    out.clear();
    int link = m_halfRead;
    if (!isLive(link))
        for (link = 0; !isLive(link); link++)
            if (link >= links.count())
                return 0;
    while (isLive(link) && out.count() < max) {
        out.append(links[link].pointIndex);
        links[link].pointIndex = -1;
        link = links[link].next;
    }
    m_halfRead = link;
    return 1;
}

int PolyShape2::findPrevLink(int link) const
{
    const int noted = link < m_notes.count() ? m_notes[link].previous : -1;
    if (isLive(noted) && links[noted].next == link)
        return noted;
    for (int i = 0; i < links.count(); i++)
        if (isLive(i) && links[i].next == link)
            return i;
    return -1;
}

// The notes follow, so that nobody has to search for a link's predecessor.
void PolyShape2::setNext(int link, int next)
{
    links[link].next = next;
    if (next >= 0 && next < m_notes.count())
        m_notes[next].previous = link;
    if (link >= m_notes.count())
        return;
    m_starts.push(link); // a piece that begins here, or one before, is another one now
    if (m_notes[link].previous >= 0)
        m_starts.push(m_notes[link].previous);
}

void PolyShape2::reverseLoop(int start)
{
    Array<int> loop;
    if (!loopLinks(start, loop))
        return;
    for (int i = 0; i < loop.count(); i++)
        setNext(loop[(i + 1) % loop.count()], loop[i]);
}

void PolyShape2::splitLoop(int a, int b)
{
    const int beforeB = findPrevLink(b);
    if (beforeB < 0)
        return;
    const int twinA = links.append({links[a].pointIndex, -1}), twinB = links.append({links[b].pointIndex, -1});
    if (m_notes.count() == twinA) {
        for (int link : {a, b}) {
            const int added = m_notes.append(m_notes[link]);
            m_notes[link].twin = added;
        }
    }
    setNext(twinA, links[a].next);
    setNext(twinB, twinA);
    setNext(a, b);
    setNext(beforeB, twinB);
}

void PolyShape2::compact()
{
    const auto kept = [&](int i) { return isLive(i) && links[i].next >= 0; };
    const bool keepValues = values.count() == points.count();
    Array<int> newLink, newPoint;
    newLink.setCount(links.count());
    newPoint.setCount(points.count());
    std::fill(newPoint.begin(), newPoint.end(), -1);

    PolyShape2 result;
    for (int i = 0; i < links.count(); i++) {
        newLink[i] = kept(i) ? result.links.append(links[i]) : -1;
        if (!kept(i))
            continue;
        int& point = newPoint[links[i].pointIndex];
        if (point < 0) {
            point = result.points.append(pointOf(i));
            if (keepValues)
                result.values.append(values[links[i].pointIndex]);
        }
    }
    for (LoopLink& link : result.links)
        link = {newPoint[link.pointIndex], newLink[link.next]};
    *this = std::move(result);
}

void PolyShape2::removeCollinear(double tolerance)
{
    const auto remove = [&](int link) { links[link] = LoopLink(); };
    for (bool changed = true; changed;) {
        changed = false;
        for (int before = 0; before < links.count(); before++) {
            const int middle = isLive(before) ? links[before].next : -1;
            const int after = isLive(middle) ? links[middle].next : -1;
            if (!isLive(after) || links[after].next < 0)
                continue;
            // A spike, out and back again, counts too.
            const Segment2 line(pointOf(before), pointOf(after));
            if (pointOf(before) != pointOf(after) && std::abs(line.signedDistance(pointOf(middle))) >= tolerance)
                continue;
            links[before].next = after;
            remove(middle);
            if (links[after].next == before) {
                remove(before);
                remove(after);
            }
            changed = true;
        }
    }
}

void PolyShape2::mergeNearVertices(double tolerance)
{
    if (tolerance > 0) {
        Array<Range1> ranges;
        for (int i = 0; i < links.count(); i++)
            ranges.append(isLive(i) ? Range1{pointOf(i).x - tolerance, pointOf(i).x + tolerance} : Range1());
        RangeSweep sweep(ranges);
        for (int a, b; sweep.nextPair(&a, &b);)
            if (length(pointOf(a) - pointOf(b)) <= tolerance)
                links[a].pointIndex = links[b].pointIndex = std::min(links[a].pointIndex, links[b].pointIndex);
    }
    for (bool changed = true; changed;) {
        changed = false;
        for (int i = 0; i < links.count(); i++)
            while (isLive(i) && isLive(links[i].next) && links[links[i].next].pointIndex == links[i].pointIndex) {
                const int next = links[i].next;
                links[i].next = links[next].next;
                links[next] = LoopLink();
                changed = true;
            }
    }
}
