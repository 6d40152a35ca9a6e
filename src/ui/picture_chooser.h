// A well that shows an image. A click asks for an image file; another well's image can be dropped on it.
//
// After such a change the parent hears ImageChosen, with the well's id as the value.
#pragma once

#include "ui/drag_source.h"
#include "ui/picture.h"

class qvPictureChooser : public qvDragCtl
{
public:
    enum { DragKind = 7, ImageChosen = 9000 };

    // The file dialog shows `prompt`, followed by the name of the present file.
    qvPictureChooser(const qvRect& frame, qvWindow* parent, int id, bool movies, const char* prompt);

    // Shows a copy of the picture, or without one the file. A path that begins with '|' names an image of the host,
    // which has no file. Both null: empty. Redraws and doesn't report.
    void setImage(const char* path, const qvPicture* picture);
    const char* imagePath() const { return m_path.c_str(); } // empty without an image
    qvPicture* picture() const { return m_picture.get(); }   // null without an image

    // A red frame around the image. An empty well has none.
    bool isHighlighted() const { return m_highlighted && m_picture; }
    void setHighlighted(bool on);

    void setChooseDisabled(bool on) { m_chooseDisabled = on; } // clicks only send Clicked, and drops are refused
    bool chooseDisabled() const { return m_chooseDisabled; }

    bool canDrag() const override { return m_picture != nullptr; }
    void onPaint() override;
    bool onMouseUp(qvEvent& event) override;
    bool dragEnter(qvDragCtl& source, const qvEvent& event) override;
    void drop(qvDragCtl& source, const qvEvent& event) override;

private:
    void reportImage();

    bool m_movies, m_chooseDisabled = false, m_highlighted = false;
    std::string m_prompt, m_path;
    std::unique_ptr<qvPicture> m_picture;
};
