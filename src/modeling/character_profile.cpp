#include "modeling/character_profile.h"

#include "modeling/extruded_object.h"
#include "scene/keywords.h"
#include "scene/scene.h"

ProfileT::ProfileT(SceneX* scene, const char* name, TextBlock* block, int charIndex)
    : OutlineProfile(scene, name), m_charIndex(charIndex)
{
    setTextBlock(block);
}

ProfileT::ProfileT(SceneX* scene, const char* name, ProfileT& other)
    : OutlineProfile(scene, name, other), m_block(other.m_block), m_charIndex(other.m_charIndex)
{
}

ProfileT::ProfileT(SceneX* scene, ProfileT& other, CopyMode) : ProfileT(scene, other.name(), other)
{
    m_block = scene->reference(other.m_block.name());
}

void ProfileT::setTextBlock(TextBlock* block)
{
    m_block = block ? block->ref() : NamedRef();
}

TextChar* ProfileT::textChar() const
{
    TextBlock* block = textBlock();
    return block && m_charIndex >= 0 && m_charIndex < block->charCount() ? block->chars.at(m_charIndex) : nullptr;
}

ProfileT* characterProfile(SceneMember* member)
{
    auto* object = dynamic_cast<ObjectX*>(member);
    return object ? dynamic_cast<ProfileT*>(object->profile()) : nullptr;
}

// ---- Text

int ProfileT::write(CommandIO& io)
{
    Profile::write(io);
    io.print("textBlock \"%s\"\n", Escaped(m_block.name()).text);
    io.print("charIndex %d\n", m_charIndex);
    const Array<CompositeCurve2>& contours = inputOutline()->contours;
    io.print("ip %d\n", contours.count());
    for (const CompositeCurve2& contour : contours) {
        io.print("cc %d %d\n", contour.closed, contour.curves.count());
        for (const Curve2& curve : contour.curves) {
            io.print("c %d %d %d\n", curve.flags, curve.type, curve.pointCount());
            for (int i = 0; i < curve.pointCount(); i++)
                io.print("p %d %s\n", i, exactNumbers(curve.points[i].x, curve.points[i].y).c_str());
        }
    }
    return 0;
}

// An outline in short: counts first, then what is counted. They are only trusted as far as the lines follow.
static int readContour(CommandIO& io, CommandEnabler& object)
{
    int closed = 0, curves;
    io.readInt(closed);
    io.readInt(curves);
    auto& contours = static_cast<ProfileT&>(object).inputOutline()->contours;
    contours[contours.addOne()].closed = closed == 1;
    return 0;
}

static int readCurve(CommandIO& io, CommandEnabler& object)
{
    int flags = 0, type = Curve2::Linear, points = 0;
    io.readInt(flags);
    io.readInt(type);
    io.readInt(points);
    auto& contours = static_cast<ProfileT&>(object).inputOutline()->contours;
    if (contours.count() == 0)
        return 0;
    Array<Curve2>& curves = contours.fromEnd(0)->curves;
    Curve2& curve = curves[curves.addOne()];
    curve.flags = static_cast<short>(flags);
    curve.type = static_cast<short>(type);
    return 0;
}

static int readPoint(CommandIO& io, CommandEnabler& object)
{
    int i = -1;
    double x = 0, y = 0;
    io.readInt(i);
    io.readDouble(x);
    io.readDouble(y);
    auto& contours = static_cast<ProfileT&>(object).inputOutline()->contours;
    Curve2* curve = contours.count() ? contours.fromEnd(0)->curves.fromEnd(0) : nullptr;
    if (!curve || i < 0 || i > curve->pointCount())
        return 0;
    if (i == curve->pointCount())
        curve->appendPoint(x, y);
    else
        curve->setPoint(i, x, y);
    return 0;
}

static int endCharacter(CommandIO& io, CommandEnabler& object)
{
    auto& profile = static_cast<ProfileT&>(object);
    for (CompositeCurve2& contour : profile.inputOutline()->contours)
        for (Curve2& curve : contour.curves)
            curve.updateLength();
    profile.touch();
    return endBlock(io, object);
}

Registry& ProfileT::keywordTable()
{
    static Registry& table = newKeywordTable({
        {"name", readName},
        {"textBlock",
         [](CommandIO& io, CommandEnabler& object) {
             char name[256];
             if (readMemberName(io, name))
                 return -1;
             auto& profile = static_cast<ProfileT&>(object);
             profile.setTextBlock(profile.scene()->findTextBlock(name));
             return 0;
         }},
        {"charIndex", setting<&ProfileT::setCharIndex>},
        {"ip", [](CommandIO& io, CommandEnabler&) { return readValue<int>(io, [](int) {}); }},
        {"cc", readContour},
        {"c", readCurve},
        {"p", readPoint},
        {"end", endCharacter},
    });
    return table;
}
