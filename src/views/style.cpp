#include "views/style.h"

#include "scene/scene.h"
#include "views/swatch_control.h"

VolmoStyle::VolmoStyle(SceneX* scene) : m_scene(scene) {}

VolmoStyle::~VolmoStyle()
{
    VolmoSwatchControl::forget(*this);
}

VolmoStyle* VolmoStyle::clone() const
{
    return nullptr;
}

SceneX* VolmoStyle::scene() const
{
    return m_scene;
}

const char* VolmoStyle::name() const
{
    return m_member.name();
}

bool VolmoStyle::rename(const char*)
{
    return false;
}

const NamedRef& VolmoStyle::memberRef() const
{
    return m_member;
}

void VolmoStyle::setMember(const NamedRef& member, SceneX* scene)
{
    m_member = member;
    if (scene)
        m_scene = scene;
}

int VolmoStyle::binRow() const
{
    return m_row;
}

int VolmoStyle::binColumn() const
{
    return m_column;
}

void VolmoStyle::setBinCell(int row, int column)
{
    m_row = row, m_column = column;
}

int VolmoStyle::selection() const
{
    return m_selection;
}

void VolmoStyle::setSelection(int selection)
{
    m_selection = selection;
}

qvPicture* VolmoStyle::thumbnail(int, int)
{
    return nullptr;
}

qvPicture* VolmoStyle::renderThumbnail(int, int)
{
    return nullptr;
}

void VolmoStyle::setThumbnail(qvPicture*) {}
void VolmoStyle::setThumbnailDirty(bool) {}

bool VolmoStyle::hasMissingImages()
{
    return false;
}

void VolmoStyle::collectMissingImages(Array<ImageFile*>&) {}

const char* VolmoStyle::description() const
{
    return "";
}

void VolmoStyle::setDescription(const char*) {}

int VolmoStyle::write(CommandIO&)
{
    return 0;
}

Registry& VolmoStyle::keywordTable()
{
    static Registry& table = newKeywordTable({});
    return table;
}
