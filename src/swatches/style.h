// A preset: what a swatch stands for. It names a member of a scene (a material, a style, a light) or, for lighting, has
// a scene of its own, and shows it as a small picture.
//
// A preset with a cell in its bin keeps its member alive through purges. Its text carries the member along, in a scene
// block, so that one file is one swatch.
#pragma once

#include "core/command_io.h"
#include "scene/member.h"
#include "swatches/style_list.h"

#include <memory>
#include <string>

class ImageFile;
class RasterImage;
class qvPicture;
struct RenderContext;

class VolmoStyle : public CommandEnabler
{
public:
    // Without a member and a cell. The type is that of its members; -1: it has none.
    explicit VolmoStyle(SceneX* scene = nullptr, int memberType = -1);
    ~VolmoStyle() override; // the swatches that show it are then empty

    // A new preset without a cell, with a copy of the member. In the modes that use what is there, a member of that
    // name is it; else the name is made free. Throws std::bad_alloc when there is nothing to copy.
    virtual VolmoStyle* copyTo(SceneX* scene, const char* name, CopyMode copyMode);
    VolmoStyle* clone() { return copyTo(scene(), name(), CopyShared); }

    virtual bool hasContent() const; // a member, or lights of its own

    SceneX* scene() const { return m_scene; } // that holds the member
    const char* name() const { return m_member.name(); }
    virtual bool rename(const char* name); // false when the name is taken
    const NamedRef& memberRef() const { return m_member; }
    void setMember(const NamedRef& member, SceneX* scene); // null: in the same scene

    int binRow() const { return m_row; } // see StyleList
    int binColumn() const { return m_column; }
    void setBinCell(int row, int column);

    enum Selection { NotSelected = 0, Selected = 1, AddedToSelection = 2 };
    int selection() const { return m_selection; }
    void setSelection(int selection) { m_selection = selection; }

    // The picture, drawn anew when the preset has changed; with -1 and -1 as it is, or null. The preset owns it.
    virtual qvPicture* thumbnail(int width, int height);
    // A new one, for the caller to delete. Null without a member.
    virtual qvPicture* renderThumbnail(int width, int height);
    void setThumbnail(qvPicture* picture); // takes it over; null: draw it when it is needed
    void setThumbnailDirty(bool on) { m_thumbnailDirty = on; }

    bool isEdited = false; // by an edit of the scene: its file waits until the scene is stored

    // Steps before it, undone or redone, leave the swatch as it is (see preset_undo.h).
    struct SavePoint {
        int step = 0;          // the newest one when the user has saved it
        int partingStep = 0;   // the one that has parted it from the title; 0: they are one
        int other = 0;         // the number of the member that it has on the other side of that step,
        bool wasShown = false; // and whether the editor has shown that
    };
    SavePoint savePoint;
    void noteSaving();

    virtual bool hasMissingImages() { return false; }
    virtual void collectMissingImages(Array<ImageFile*>& out) { out.clear(); } // replaces the list

    // The notes of object styles and lightings: at most 254 characters, longer ones change nothing. Others have none.
    const char* description() const { return m_description.c_str(); }
    void setDescription(const char* text);

    int write(CommandIO& io) override; // the lines of the thumbnail
    Registry& keywordTable() override;
    const char* className() const override { return "VolmoStyle"; }

protected:
    friend struct StyleText; // the handlers of the lines

    // For the constructors. The first reserves the name, or a free one like it: the member comes later. The others
    // throw std::bad_alloc when there is nothing to copy.
    void reserveName(const char* name);
    void takeCopy(VolmoStyle& source, const char* name, CopyMode copyMode); // with the picture
    void takeMember(SceneMember& member, CopyMode copyMode); // itself, or a copy when it is from another scene

    // The member in a scene block of that name, and the way back.
    int writeMember(CommandIO& io, const char* sceneName);
    virtual bool readScene(CommandIO& io);

    void writeDescription(CommandIO& io);
    void setPictureFrom(VolmoStyle& source);
    // The scene as a new picture, over the backdrop if there is one. Null when nothing could be rendered.
    static qvPicture* renderPicture(SceneX& scene, const RenderContext& context, const RasterImage* backdrop = nullptr);

    NamedRef m_member;
    std::unique_ptr<qvPicture> m_thumbnail;

private:
    void bind(SceneMember& member);
    void keepMember(bool on);

    SceneX* m_scene;
    const int m_memberType;
    bool m_thumbnailDirty = true;
    int m_row = StyleList::NextFreeCell, m_column = StyleList::NextFreeCell;
    int m_selection = NotSelected;
    std::string m_description;
};

void addStyleKeywords(Registry& table); // what all presets read
int readDescription(CommandIO& io, CommandEnabler& style);
