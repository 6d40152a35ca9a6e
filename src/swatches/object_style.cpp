#include "swatches/object_style.h"

#include "document/app.h"
#include "document/camera_manager.h"
#include "document/member_copy.h"
#include "document/prefs.h"
#include "document/scene_manager.h"
#include "modeling/extruded_object.h"
#include "render/scene_renderer.h"
#include "scene/keywords.h"
#include "scene/scene.h"
#include "swatches/object_style_manager.h"
#include "ui/picture.h"

#include <cstring>

static constexpr char newName[] = "New Object Style.";
static constexpr int pictureWidth = 64, pictureHeight = 73;
static constexpr int olderPictureWidth = 110;

VolmoObjectStyle::VolmoObjectStyle(SceneX* scene) : VolmoStyle(scene, ObjectXStyleMember)
{
    reserveName(newName);
}

VolmoObjectStyle::VolmoObjectStyle(SceneX* scene, VolmoObjectStyle& source, const char* name, CopyMode copyMode)
    : VolmoStyle(scene, ObjectXStyleMember), useDefaultScene(source.useDefaultScene)
{
    takeCopy(source, *name ? name : newName, copyMode);
    setDescription(source.description());
}

VolmoObjectStyle::VolmoObjectStyle(SceneX* scene, ObjectXStyle& style, bool useDefaultScene, CopyMode copyMode)
    : VolmoStyle(scene, ObjectXStyleMember), useDefaultScene(useDefaultScene)
{
    StyleList& bin = getApp()->objectStyleManager->styles;
    bin.remove(bin.findByName(style.ref()));
    takeMember(style, copyMode);
    thumbnail(pictureWidth, pictureHeight);
}

VolmoStyle* VolmoObjectStyle::copyTo(SceneX* scene, const char* name, CopyMode copyMode)
{
    return new VolmoObjectStyle(scene, *this, name, copyMode);
}

ObjectXStyle* VolmoObjectStyle::extrusionStyle() const
{
    return memberAs<ObjectXStyle>(m_member);
}

bool VolmoObjectStyle::hasMissingImages()
{
    return extrusionStyle() && extrusionStyle()->hasMissingImage();
}

void VolmoObjectStyle::collectMissingImages(Array<ImageFile*>& out)
{
    out.clear();
    if (extrusionStyle())
        extrusionStyle()->collectMissingImageFiles(out);
}

// ---- Picture

static bool isSelectedObjectOf(const ObjectXStyle& style)
{
    const SceneX* scene = style.scene();
    for (int i = 0; scene == currentScene() && i < scene->selectionCount(); i++)
        if (auto* object = dynamic_cast<ObjectX*>(scene->selectionAt(i)); object && object->style() == &style)
            return true;
    return false;
}

qvPicture* VolmoObjectStyle::thumbnail(int width, int height)
{
    if (width != -1 && std::exchange(needsUpdate, false))
        setThumbnailDirty(true);
    return VolmoStyle::thumbnail(width, height);
}

qvPicture* VolmoObjectStyle::renderThumbnail(int width, int height)
{
    ObjectXStyle* style = extrusionStyle();
    if (!style)
        return nullptr;
    SceneX& sample = *getApp()->prefs->objectStylePreviewScene;
    RenderContext context;
    sceneRenderer().prepareSwatchRender(context, &sample, width, height);
    context.background = {0.8f, 0.8f, 0.8f, 1};
    context.noAlphaMask = true;
    if (!useDefaultScene && isSelectedObjectOf(*style)) {
        CameraX camera(currentScene(), "swatchCamera");
        if (const CameraX* shown = currentCamera())
            camera.copyAllSettings(*shown);
        camera.setAspect(double(width) / height);
        camera.frameSelection(0.1, false);
        context.camera = camera.ref();
        context.selectedOnly = true;
        return renderPicture(*currentScene(), context);
    }
    sample.deleteUnusedMembers(); // the materials of the last picture, with their textures
    const std::unique_ptr<SceneMember> copy(newMemberCopy(&sample, *style, CopyWithinScene));
    copy->rename("tempStyle");
    sample.findObject<ObjectX>("oStyleObject")->setStyle(copy->name());
    return renderPicture(sample, context);
}

// ---- Text

int VolmoObjectStyle::write(CommandIO& io)
{
    if (!extrusionStyle())
        return -1;
    if (m_thumbnail && needsUpdate)
        thumbnail(m_thumbnail->width(), m_thumbnail->height());
    VolmoStyle::write(io);
    writeDescription(io);
    io.print("UseDefaultScene %d\n", useDefaultScene);
    io.print("NeedsUpdate %d\n", needsUpdate);
    return writeMember(io, "Object Style Swatch");
}

// Older pictures are wider.
bool VolmoObjectStyle::readScene(CommandIO& io)
{
    if (!VolmoStyle::readScene(io))
        return false;
    if (m_thumbnail && m_thumbnail->width() == olderPictureWidth)
        m_thumbnail = std::make_unique<qvPicture>(m_thumbnail.get(), pictureWidth, pictureHeight);
    return true;
}

Registry& VolmoObjectStyle::keywordTable()
{
    static Registry& table =
        newKeywordTable(addStyleKeywords, {{"Description", readDescription},
                                           {"UseDefaultScene", setting<&VolmoObjectStyle::useDefaultScene>},
                                           {"NeedsUpdate", setting<&VolmoObjectStyle::needsUpdate>}});
    return table;
}
