// The colour of a lit surface, against the arithmetic that it can't do without.
#include "ratio.h"
#include "scene/light.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "scene/shading.h"

#include <memory>

// A default material under three directional lights, and a sample of it that can be seen and lit.
struct LitSurface {
    LitSurface()
    {
        for (LightX* light : lights) {
            light->setType(LightX::DIRECTIONAL);
            light->updateDirection();
        }
    }

    SceneX scene;
    MaterialX* material = new MaterialX(&scene, "material");
    LightX* lights[3] = {new LightX(&scene, "a"), new LightX(&scene, "b"), new LightX(&scene, "c")};
    ShadingSample sample{.eye = {3, 2, 10},
                         .point = {},
                         .normal = {0, 0, 1},
                         .tangent = {},
                         .bitangent = {},
                         .cornerPoints = {},
                         .cornerNormals = {}};
};

static constexpr int samples = 100000;

static RatioBenchmark shading(
    "shade under three lights / the light operations alone", 2,
    []() -> BenchWork {
        return {[surface = std::make_shared<LitSurface>()] {
            for (int i = 0; i < samples; i++)
                keep(surface->material->shade(surface->sample, false, false));
        }};
    },
    []() -> BenchWork {
        return {[surface = std::make_shared<LitSurface>()] {
            const ShadingSample& s = surface->sample;
            for (int i = 0; i < samples; i++)
                for (LightX* light : surface->lights) {
                    keep(light->shadowFactor(s.point, s.normal));
                    keep(light->attenuatedIntensity(s.point, s.normal));
                    keep(light->illuminate(s.eye, s.point, s.normal, 80));
                }
        }};
    });
