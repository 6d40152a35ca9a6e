// The cloth flag: a compound of the cloth, up to four poles and their caps.
//
// All nine parts always exist, as primitives named after the flag; those that a flag doesn't need have no mesh. They
// are made at the first use, since a scene text brings its own. The cloth is a plane whose vertices are moved to where
// the simulation has them.
#pragma once

#include "anim/cloth_sim.h"
#include "scene/compound_object.h"

#include <memory>
#include <optional>

class ObjectP;

class FlagCluster : public ObjectC
{
public:
    // What to tell setChange after a change of the unit.
    enum FlagChange {
        RestartCloth = 0x400,  // SimulateAgain brings it along
        ClothChanged = 0x800,  // size, mesh or cloth
        PolesChanged = 0x1000, // poles, caps or pivot
        AnyFlagChange = SimulateAgain | RestartCloth | ClothChanged | PolesChanged
    };

    FlagCluster(SceneX* scene, const char* name);
    FlagCluster(SceneX* scene, const char* name, FlagCluster& source);
    FlagCluster(SceneX* scene, FlagCluster& source, CopyMode copyMode);
    void copyFrom(Object& other) override;
    int copyDefaultMaterials(ObjectC& source); // settings, unit and materials, these by name; 0

    FlagUnit& flagUnit() { return m_unit; }
    void setChange(int bits) override;

    // Shows the cloth at a frame. Without `simulate`, or while the application has the simulation off, it stays.
    void setTime(double frame, bool simulate) override;

    int write(CommandIO& io) override;
    Registry& keywordTable() override;
    const char* className() const override { return "ObjectC-FlagCluster"; }
    void connectPorts() override { adoptParts(); }
    void pushPortSettings() override { setChange(PolesChanged); } // smoothness and hard angle go to the parts

    bool needsRebuild(int quality) override;
    int rebuild(int quality) override;
    void updateCompoundBounds(int) override { updateParts(); }

    // The slots of its materials: 0 the cloth, 1 the poles, 2 the caps.
    int partOf(Object* child, int part) override;
    void setMaterialByName(int slot, const char* name, bool front) override;
    void resetMaterials() override;

private:
    enum Part { Cloth = 0, FirstPole = 1, FirstCap = 5, PartCount = 9 };

    ObjectP* part(int i) const; // null before adoptParts
    void adoptParts();
    void updateParts();
    void placeParts();
    void dressParts();
    void movePivot();
    void simulate();
    void showCloth();
    Matrix4 clothMatrix(int frame);
    ClothForces forcesAt(int frame);

    FlagUnit m_unit;
    NamedRef m_partNames[PartCount];
    std::optional<double> m_frame; // the last one given to setTime
    std::unique_ptr<ClothSim> m_sim;
    int m_shownStamp = 0; // of the cloth's mesh when it was last written
};
