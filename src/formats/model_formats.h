// The model files of other 3D programs.
//
// Each writer replaces the file only when all of it could be written; else the old one stays as it was. Each reader
// makes objects with meshes of their own, and their materials, in the scene of `parent`.
#pragma once

#include "core/array.h"
#include "scene/globals.h"

class DAGNode;
class GeometryInterface;
class SceneMember;

using Members = Array<SceneMember*>;

struct ModelOptions {
    int quality = FinalQuality;
    bool bake = true;             // points take the object's place in the world, where the format allows both
    double hardShadingAngle = 40; // degrees
};

// 0, or -1 when no file could be written
int write_3ds(const char* path, const Members& objects, const ModelOptions& options);
int write_lwo(const char* path, const Members& objects, const ModelOptions& options);
int write_c4d(const char* path, const Members& objects, const ModelOptions& options);
int write_fact(const char* path, const Members& objects, const ModelOptions& options);
int write_obj(const char* path, const Members& objects, const ModelOptions& options);
int write_dxf(const char* path, const Members& objects, const ModelOptions& options);

// 0, or -1 when the file can't be opened or isn't of this format. The new objects are added to `created`.
int read_3ds(const char* path, DAGNode& parent, Members& created);
int read_lwo(const char* path, DAGNode& parent, Members& created);
int read_c4d(const char* path, DAGNode& parent, Members& created);
int read_fact(const char* path, DAGNode& parent, Members& created);
int read_obj(const char* path, DAGNode& parent, Members& created);
int read_dxf(const char* path, DAGNode& parent, Members& created);

// Adds what an OBJ file holds to a mesh of any kind. 0, or -1 when it can't be opened.
int read_obj_materials(GeometryInterface& mesh, const char* path);
