// A preset: what a swatch stands for. It names a member of a scene (a material, a style, a light) or, for lighting, has
// a scene of its own, and shows it as a small picture.
//
// A preset with a cell in its bin keeps its member alive through purges.
#pragma once

#include "core/command_io.h"
#include "managers/style_list.h"
#include "scene/globals.h"

class ImageFile;
class SceneMember;
class qvPicture;

class VolmoStyle : public CommandEnabler
{
public:
    explicit VolmoStyle(SceneX* scene = nullptr); // without a member and a cell
    ~VolmoStyle() override;                       // the swatches that show it are then empty

    virtual VolmoStyle* clone() const; // the copy's member has a free name; without a cell

    virtual SceneX* scene() const; // that holds the member
    virtual const char* name() const;
    virtual bool rename(const char* name);
    virtual const NamedRef& memberRef() const;
    virtual void setMember(const NamedRef& member, SceneX* scene); // null: in the same scene

    virtual int binRow() const; // see StyleList
    virtual int binColumn() const;
    virtual void setBinCell(int row, int column);

    enum Selection { NotSelected = 0, Selected = 1, AddedToSelection = 2 };
    virtual int selection() const;
    virtual void setSelection(int selection);

    // The picture, drawn anew when the preset has changed; with -1 and -1 as it is, or null. The preset owns it.
    virtual qvPicture* thumbnail(int width, int height);
    virtual qvPicture* renderThumbnail(int width, int height); // a new one, for the caller to delete
    virtual void setThumbnail(qvPicture* picture);             // takes it over; null: draw it when it is needed
    virtual void setThumbnailDirty(bool on);

    virtual bool hasMissingImages();
    virtual void collectMissingImages(Array<ImageFile*>& out); // replaces the list

    // The notes of object styles and lightings: at most 254 characters. Others have none.
    virtual const char* description() const;
    virtual void setDescription(const char* text);

    int write(CommandIO& io) override; // the lines of the thumbnail
    Registry& keywordTable() override;
    const char* className() const override { return "VolmoStyle"; }

private:
    SceneX* m_scene;
    NamedRef m_member;
    int m_row = StyleList::NotPlaced, m_column = StyleList::NotPlaced;
    int m_selection = NotSelected;
};
