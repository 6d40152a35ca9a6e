#include "ui/picture_chooser.h"

#include "ui/device.h"
#include "ui/file_spec.h"

qvPictureChooser::qvPictureChooser(const qvRect& frame, qvWindow* parent, int id, bool movies, const char* prompt)
    : qvDragCtl(frame, parent, "", id, DragKind), m_movies(movies), m_prompt(prompt ? prompt : "")
{
    create();
}

// The resource for a well of this size
static int wellPicture(const qvControl& well, int large, int small)
{
    return well.clientRect().width() > 34 ? large : small;
}

void qvPictureChooser::setImage(const char* path, const qvPicture* picture)
{
    const std::string newPath = path ? path : ""; // both may be this well's own
    std::unique_ptr<qvPicture> newPicture;
    const qvRect area = clientRect();
    if (picture)
        newPicture = std::make_unique<qvPicture>(picture);
    else if (newPath[0] == '|')
        newPicture = std::make_unique<qvPicture>(wellPicture(*this, 358, 360));
    else if (!newPath.empty())
        newPicture = std::make_unique<qvPicture>(newPath.c_str(), area.width(), area.height());
    m_path = newPath;
    m_picture = std::move(newPicture);
    redrawControl();
}

void qvPictureChooser::setHighlighted(bool on)
{
    m_highlighted = on && m_picture;
    redrawControl();
}

void qvPictureChooser::onPaint()
{
    qvPaintDevice screen(this);
    qvOffscreenDevice image(this);
    qvRect area = clientRect();
    image.fillRect(area, qvColor(isDisabled() ? 15 : 29));
    if (m_picture && !isDisabled())
        m_picture->draw(image, 0, 0);
    else if (!isDisabled())
        qvPicture(wellPicture(*this, 28100, 28103)).draw(image, 0, 0);
    image.frameRect(area, qvColor(isDisabled() ? 21 : 6));
    for (int i = 0; i < 2 && isHighlighted() && !isDisabled(); i++) {
        area.inset(1, 1);
        image.frameRect(area, qvColor(25));
    }
    image.copyTo(screen);
}

// ---- Choosing and dropping

void qvPictureChooser::reportImage()
{
    if (parent() && !isDisabled())
        parent()->sendCommand(ImageChosen, childId());
}

bool qvPictureChooser::onMouseUp(qvEvent& event)
{
    const bool clicked = isMouseDown() && containsPoint(event.point);
    const WindowWatch watch(*this);
    qvDragCtl::onMouseUp(event);
    if (!watch || !clicked || isDisabled() || m_chooseDisabled)
        return false;
    static constexpr int types[] = {qvFileSpec::ImageFiles, qvFileSpec::PhotoshopFiles, qvFileSpec::TargaFiles,
                                    qvFileSpec::JpegFiles},
                         moreTypes[] = {qvFileSpec::ImageAndMovieFiles, qvFileSpec::PhotoshopFiles,
                                        qvFileSpec::TargaFiles, qvFileSpec::JpegFiles, qvFileSpec::MovieFiles};
    const std::string prompt = m_prompt + qvFileSpec(imagePath()).name();
    qvFileSpec file;
    if (file.chooseOpen(m_movies ? 5 : 4, m_movies ? moreTypes : types, prompt.c_str()) && watch) {
        setImage(file.path(), nullptr);
        reportImage();
    }
    return false;
}

bool qvPictureChooser::dragEnter(qvDragCtl& source, const qvEvent&)
{
    return !isDisabled() && !m_chooseDisabled && source.dragKind() == DragKind;
}

void qvPictureChooser::drop(qvDragCtl& source, const qvEvent&)
{
    const auto* well = dynamic_cast<qvPictureChooser*>(&source);
    if (!well)
        return;
    setImage(well->imagePath(), well->picture());
    reportImage();
}
