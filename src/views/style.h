// A preset: what a swatch stands for. It names a member of a scene (a material, a style, a light) or, for lighting, has
// a scene of its own, and shows it as a small picture.
//
// A preset with a cell in its bin keeps its member alive through purges.
#pragma once

#include "core/command_io.h"
#include "scene/globals.h"

class ImageFile;
class SceneMember;
class qvPicture;

class VolmoStyle : public CommandEnabler
{
public:
    virtual VolmoStyle* clone() const = 0; // the copy's member has a free name; without a cell

    virtual SceneX* scene() const = 0; // that holds the member
    virtual const char* name() const = 0;
    virtual bool rename(const char* name) = 0;
    virtual const NamedRef& memberRef() const = 0;
    virtual void setMember(const NamedRef& member, SceneX* scene) = 0; // null: in the same scene

    virtual int binRow() const = 0; // see StyleList
    virtual int binColumn() const = 0;
    virtual void setBinCell(int row, int column) = 0;

    enum Selection { NotSelected = 0, Selected = 1, AddedToSelection = 2 };
    virtual int selection() const = 0;
    virtual void setSelection(int selection) = 0;

    // The picture, drawn anew when the preset has changed; with -1 and -1 as it is, or null. The preset owns it.
    virtual qvPicture* thumbnail(int width, int height) = 0;
    virtual qvPicture* renderThumbnail(int width, int height) = 0; // a new one, for the caller to delete
    virtual void setThumbnail(qvPicture* picture) = 0;             // takes it over; null: draw it when it is needed
    virtual void setThumbnailDirty(bool on) = 0;

    virtual bool hasMissingImages() = 0;
    virtual void collectMissingImages(Array<ImageFile*>& out) = 0; // replaces the list
};
