#include "render/fragment_shading.h"

#include "render/line_renderer.h"
#include "scene/material.h"
#include "scene/object.h"
#include "scene/shading.h"

#include <algorithm>

static Vec3 valueAt(const ElementTerms& terms, double u, double v)
{
    return Vec3(terms.edge1) * u + Vec3(terms.edge2) * v + Vec3(terms.origin);
}

void ElementInterpRecord::interpolate(ShadingSample& sample, double u, double v, const double cornerU[4],
                                      const double cornerV[4]) const
{
    sample.point = valueAt(position, u, v);
    sample.normal = unit(valueAt(normal, u, v));
    if (needs & MaterialX::NeedsTangents) {
        sample.tangent = valueAt(gradientU, u, v);
        sample.bitangent = valueAt(gradientV, u, v);
    }
    if (needs & MaterialX::NeedsTexture) {
        Box2 seen;
        for (int i = 0; i < 4; i++) {
            const Vec3 st = valueAt(texture, cornerU[i], cornerV[i]);
            seen.extend(st.x, st.y);
        }
        sample.uMin = seen.xmin, sample.uMax = seen.xmax;
        sample.vMin = seen.ymin, sample.vMax = seen.ymax;
    }
    if (needs & MaterialX::NeedsCorners)
        for (int i = 0; i < 4; i++) {
            sample.cornerPoints[i] = valueAt(position, cornerU[i], cornerV[i]);
            sample.cornerNormals[i] = unit(valueAt(normal, cornerU[i], cornerV[i]));
        }
}

ColorF& shadeFragments(ColorF& out, const Fragment* list, const ShadingSample& sample,
                       const std::vector<ElementInterpRecord>& records, bool middleFrame, double& matte, bool& drawn,
                       bool coverageOnly, int* firstHit)
{
    out = {};
    for (const Fragment* f = list; f; f = f->next) {
        const bool isFill = f->element < -1;
        const ElementInterpRecord& record = records[size_t(isFill ? -2 - f->element : f->element)];
        MaterialX* material = isFill ? record.material->hiddenFillMaterial() : record.material;
        if (!material)
            continue;
        if (material->style == MaterialX::MATTE) { // nothing behind it is listed
            matte += f->weight;
            continue;
        }
        drawn = true;
        ShadingSample here = sample;
        record.interpolate(here, f->u, f->v, f->cornerU, f->cornerV);
        const ColorF color = material->shade(here, middleFrame, coverageOnly) * float(record.owner->opacity);
        out = out + color * float(f->weight);
        if (coverageOnly) {
            if (firstHit && *firstHit < 0 && color.a > 0)
                *firstHit = f->element;
        } else if (f->behind && color.a < 1) {
            ColorF behind;
            double hidden = 0;
            shadeFragments(behind, f->behind, sample, records, middleFrame, hidden, drawn);
            out = out + behind * (1 - color.a); // the weights of what is behind count in the pixel
            matte += (1 - color.a) * hidden;
        }
    }
    return out;
}
