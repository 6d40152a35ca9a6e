// All that the toolkit asks of the application. Without a host nothing of this happens, as in the functions here.
#pragma once

#include <exception>

class qvFrameTree;
class qvPanel;
class qvWindow;

struct FrameHost {
    virtual ~FrameHost() = default;

    virtual qvPanel* panelFrame(int /*id*/) { return nullptr; } // null: no such panel

    // ---- Workspaces
    enum WorkspaceType { System = 1, User, Button };

    virtual void refreshWorkspaces() {}       // another window may have saved some
    virtual void takeTree(qvFrameTree* tree); // one that was read: filed by its type, and owned
    virtual qvFrameTree* workspace(int /*type*/, int /*i*/) { return nullptr; } // null: past the end, or an empty slot
    virtual void setButtonWorkspace(int i, qvFrameTree* tree); // deletes the old one; null empties the slot
    virtual void applyWorkspace(qvFrameTree* /*tree*/) {}
    virtual int saveWorkspace(const char* /*name*/, bool /*asSystem*/) { return 0; } // the present layout
    virtual void deleteWorkspace(int /*i*/) {}                                       // one of the user's
    virtual int writeWorkspaces(int /*type*/) { return 0; }                          // to their file

    // ---- The window
    virtual void endSetup(bool /*ok*/) {} // drops or restores the snapshot of the scene, then ends the run
    // Of the menus 1000 to 6000: File, Edit, Object, Panels, Window, Help
    virtual void menuCommand(int /*menu*/, int /*value*/) {}
    virtual void reportError(std::exception_ptr /*error*/) {} // a command has failed; the window goes on
    // A dialog for one line of text; false on Cancel.
    virtual bool askText(qvWindow* /*parent*/, const char* /*title*/, const char* /*prompt*/, int /*fieldWidth*/,
                         char* /*text*/, int /*size*/)
    {
        return false;
    }
};

FrameHost* frameHost(); // null without one
void setFrameHost(FrameHost* host);
