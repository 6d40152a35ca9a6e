// A surface sample's colour is that of scene/shading.cpp, step by step: whoever changes one of them changes the other.
// There, the comments tell why. What differs here:
//  - Many samples make a pixel. Maps are read over the sample's footprint; only bumps are told from places a
//    pixel or more apart, as many as the view's pixelScale.
//  - Pictures hold premultiplied colours, so that their smaller copies take none from clear texels.
//  - Of wide shadow kernels each sample reads a part of the cells, another one in each place of the pixel.
#include "render/surface_shader.h"

#include "platform/core.h"

#include <initializer_list>
#include <map>

// ---- Sources

static const char* const sharedSource = R"(
const int POINT = 0, DIRECTIONAL = 1, SPOT = 2;
const int ABRUPT = 0, LINEAR = 1, INVERSE_SQUARE = 2, NONE = 3;
const float SAME_DEPTH = 2e-8; // depths end at 1/8, and some cards tell shaders other last bits than they store

struct Light {
    vec3 color; float strength;
    vec3 place; int falloff;
    vec3 direction; int type;
    float reach, innerCos, outerCos, darkness;
    vec2 mapSize; int mapLayer, softness;
    vec4 toMap[3];
};
struct Map { vec4 toPicture, toTexels, value; };

layout(std140) uniform Lights { Light lights[128]; };
layout(std140) uniform Surface {
    mat4 toWorld;
    mat3 normalToWorld;
    vec3 eye; float samples;
    vec3 diffuse; float opacity;
    vec3 ambient; float sharpness;
    vec3 ambientOnDiffuse; float brightness;
    float alpha, bumpDepth, reflectivity, diffuseLight;
    int lightCount; float pixelScale;
    Map maps[5];
};
)";

static const char* const vertexSource = R"(
invariant gl_Position;
uniform mat4 toClip;

#if defined(AVERAGE)
void main()
{
    gl_Position = vec4(4 * (gl_VertexID & 1) - 1, 2 * (gl_VertexID & 2) - 1, 0.0, 1.0); // three corners cover all
}
#elif defined(LINES)
layout(location = 0) in vec3 corner;
layout(location = 1) in float alongIn;
layout(location = 2) in vec2 distancesIn;
layout(location = 3) in vec3 points[2];
layout(location = 5) in vec3 normals[2];
layout(location = 7) in vec2 uvs[2];
noperspective out float along;
flat out vec2 distances;
flat out vec3 pointA, pointB, normalA, normalB;
flat out vec2 uvA, uvB;

void main()
{
    gl_Position = toClip * vec4(corner, 1.0);
    along = alongIn;
    distances = distancesIn;
    pointA = points[0], pointB = points[1];
    normalA = normals[0], normalB = normals[1];
    uvA = uvs[0], uvB = uvs[1];
}
#else
layout(location = 0) in vec2 uvIn;
layout(location = 1) in vec3 normalIn;
layout(location = 2) in vec3 place;
layout(location = 3) in vec3 gradients[2];
out vec3 point, normal, tangent, bitangent;
out vec2 uv;

void main()
{
    gl_Position = toClip * vec4(place, 1.0);
    point = (toWorld * vec4(place, 1.0)).xyz;
    normal = normalToWorld * normalIn;
    uv = uvIn;
#ifdef BUMP_MAP
    tangent = normalToWorld * gradients[0];
    bitangent = normalToWorld * gradients[1];
    tangent /= max(length(tangent), 1e-20);
    bitangent /= max(length(bitangent), 1e-20);
#endif
}
#endif
)";

// AVERAGE: the picture from its n × n samples a pixel. DEPTH: no colour; with LAYER only what lies between the layer
// before and the opaque surfaces, with HIDERS nothing that lies behind these.
static const char* const simpleSource = R"(
#if defined(AVERAGE)
uniform sampler2D colorMap;
uniform ivec2 origin; // in the target
out vec4 result;

void main()
{
    ivec2 first = (ivec2(gl_FragCoord.xy) - origin) * AVERAGE;
    result = vec4(0.0);
    for (int y = 0; y < AVERAGE; y++)
        for (int x = 0; x < AVERAGE; x++)
            result += texelFetch(colorMap, first + ivec2(x, y), 0);
    result /= float(AVERAGE * AVERAGE);
}

#elif defined(DEPTH)
uniform sampler2D layerBefore, opaqueDepths, hiderDepths;

void main()
{
    ivec2 here = ivec2(gl_FragCoord.xy);
    float depth = gl_FragCoord.z;
#ifdef LAYER
    if (depth <= texelFetch(layerBefore, here, 0).r + SAME_DEPTH ||
        depth >= texelFetch(opaqueDepths, here, 0).r - SAME_DEPTH)
        discard;
#endif
#ifdef HIDERS
    if (depth > texelFetch(hiderDepths, here, 0).r)
        discard;
#endif
}
#endif
)";

// The colour of a surface. LINES, FLAT (a mesh without normals): what is drawn. LIT, with PLACED_LIGHTS and SHADOWS
// where there are any. SHADOWS is the number of lights with a map: with one, as usual, drivers need no loop.
// LAYER: it is seen through. CARTOON, with TONES from a texture, and CATCHER: styles. COLOR_MAP, BUMP_MAP,
// SPECULAR_MAP, REFLECTION_MAP, TRANSPARENCY_MAP, and MIPMAPS for them all.
static const char* const shadingSource = R"(
#if !defined(AVERAGE) && !defined(DEPTH)
uniform sampler2D colorMap, bumpMap, specularMap, reflectionMap, transparencyMap, tones;
uniform sampler2DArray shadowDepths, shadowBlocks;
uniform sampler2D opaqueDepths;
out vec4 result;

// ---- The place

#ifdef LINES
noperspective in float along;
flat in vec2 distances;
flat in vec3 pointA, pointB, normalA, normalB;
flat in vec2 uvA, uvB;
vec3 point, normal;
vec2 uv;

void findPlace()
{
    float t = clamp(along, 0.0, 1.0), far = t * distances.x, near = (1.0 - t) * distances.y;
    float place = far / (far + near);
    point = mix(pointA, pointB, place);
    normal = normalize(mix(normalA, normalB, place));
    uv = mix(uvA, uvB, place);
}
#else
in vec3 point, normal, tangent, bitangent;
in vec2 uv;
#endif

// ---- Maps

vec4 readMap(sampler2D map, int i, vec2 at, vec2 dx, vec2 dy)
{
    vec2 place = at * maps[i].toPicture.xy + maps[i].toPicture.zw;
    place -= floor(place) * vec2(notEqual(place, clamp(place, 0.0, 1.0)));
    vec2 texel = place * maps[i].toTexels.xy + maps[i].toTexels.zw;
#ifdef MIPMAPS
    vec2 scale = maps[i].toPicture.xy * maps[i].toTexels.xy;
    return textureGrad(map, texel, dx * scale, dy * scale);
#else
    return textureLod(map, texel, 0.0);
#endif
}

float readValue(sampler2D map, int i, vec2 at, vec2 dx, vec2 dy)
{
    return dot(readMap(map, i, at, dx, dy), maps[i].value);
}

// ---- Tones

float luminance(vec3 c)
{
    return dot(c, vec3(1.12, 0.96, 0.92) / 3.0);
}

vec3 lighten(float amount, vec3 c)
{
    return 1.0 - (1.0 - amount) * (1.0 - c);
}

vec3 cartoonShadow(vec3 c)
{
    float value = max(max(c.r, c.g), c.b), low = min(min(c.r, c.g), c.b);
    float saturation = value > low ? (value - low) / value : 0.0;
    float pale = max(0.0, 1.0 - 2.0 * saturation);
    float middle = mix(0.67, 0.8, pale), bright = mix(0.75, 0.85, pale);
    vec3 part = clamp(4.0 * value - vec3(1.0, 2.0, 3.0), 0.0, 1.0);
    return c * (0.5 + dot(part, vec3(0.67 - 0.5, middle - 0.67, bright - middle)));
}

vec3 cartoonTone(vec3 color, float lit, vec4 picture)
{
    if (lit >= 0.75)
        return mix(lighten(0.5, color), color, clamp((0.76 - lit) * 100.0, 0.0, 1.0));
    if (lit >= 0.42)
        return color;
    if (picture.a > 0.0)
        return mix(cartoonShadow(color), cartoonShadow(picture.rgb / picture.a), picture.a);
    return mix(color, cartoonShadow(color), min((0.42 - lit) * 50.0, 1.0));
}

// ---- Light

#ifdef SHADOWS
// The share of the weight of all cells around a place that lies on dark ones. The slope is as in ShadowMap::litFraction.
float darkShare(int i, vec2 place, float depth, vec2 slope)
{
    float softness = float(lights[i].softness), side = 2.0 * softness, layer = float(lights[i].mapLayer);
    float n = side > 8.0 ? samples : 1.0, step = side > 16.0 ? max(2.0, floor(side / 20.0)) * n : n;
    vec2 own = floor(mod(gl_FragCoord.xy, n)) * step / n; // the same cells of the map wherever the place is: no stripes
    vec2 first = floor(place) + 1.0 - softness, end = first + side;
    vec2 start = first + floor(mod(own - first + 0.5, step));
    vec2 last = lights[i].mapSize - 1.0, texel = 1.0 / vec2(textureSize(shadowDepths, 0).xy);
    float dark = 0.0, total = 0.0;
    for (float y = start.y; y < end.y; y += step)
        for (float x = start.x; x < end.x; x += step) {
            vec2 at = vec2(x, y), nearest = clamp(at, vec2(0.0), last), weights = softness - abs(at - place);
            float found = textureLod(shadowDepths, vec3((nearest + 0.5) * texel, layer), 0.0).r; // faster than a fetch
            float weight = weights.x * weights.y, limit = depth - 0.001 + min(dot(slope, at - place), 0.0);
            dark += at == nearest && found > 0.00001 && found < limit ? weight : 0.0;
            total += weight;
        }
    return dark / total;
}

float shadowFactor(int i, vec3 n)
{
    vec4 at = vec4(point, 1.0);
    float depth = dot(lights[i].toMap[2], at);
    vec2 size = lights[i].mapSize, place = vec2(dot(lights[i].toMap[0], at), dot(lights[i].toMap[1], at));
    vec3 x = lights[i].toMap[0].xyz, y = lights[i].toMap[1].xyz, down = lights[i].toMap[2].xyz;
    if (lights[i].type == SPOT) {
        float far = depth > 0.001 ? depth : 1.0;
        place /= far;
        x = (x - place.x * down) / far;
        y = (y - place.y * down) / far;
        place += 0.5 * size;
    }
    bool isInside = all(greaterThan(place, vec2(-0.5))) && all(lessThan(place, size));
    ivec3 block = isInside ? ivec3(ivec2(max(place, 0.0)) / 8, lights[i].mapLayer) : ivec3(0);
    vec2 range = texelFetch(shadowBlocks, block, 0).rg + 0.001;
    if (!isInside || depth <= range.r)
        return 1.0;

    vec3 ray = cross(x, y);
    float facing = dot(n, ray);
    vec2 slope = vec2(0.0);
    if (abs(facing) > 1e-4 * length(ray)) // else the light runs along the surface
        slope = vec2(dot(n, cross(down, y)), dot(n, cross(x, down))) / facing;
    if (depth - float(lights[i].softness) * (abs(slope.x) + abs(slope.y)) > range.g)
        return 1.0 - lights[i].darkness;
    return 1.0 - lights[i].darkness * darkShare(i, place, depth, slope);
}
#endif

// How strong a light is at the point; and the directions to it, for the surface and for the highlight
float strengthOf(int i, out vec3 toLight, out vec3 toShine)
{
    float strength = lights[i].strength;
    toLight = toShine = lights[i].direction;
#ifdef PLACED_LIGHTS
    int type = lights[i].type, falloff = lights[i].falloff;
    vec3 way = lights[i].place - point;
    float distance = length(way);
    way /= max(distance, 1e-20);
    if (type != DIRECTIONAL)
        toLight = way;
    if (type == POINT)
        toShine = way;
    if (falloff == INVERSE_SQUARE)
        strength /= max(distance * distance, 1e-6);
    else if (falloff != NONE)
        strength *= distance > lights[i].reach ? 0.0 : falloff == LINEAR ? 1.0 - distance / lights[i].reach : 1.0;
    if (type == SPOT) {
        float cosine = dot(way, lights[i].direction);
        strength *= cosine < lights[i].outerCos ? 0.0 : smoothstep(lights[i].outerCos, lights[i].innerCos, cosine);
    }
#endif
    return max(strength, 0.0);
}

// What all lights add up to
float lit = 0.0, spot = 0.0; // the latter is the highlight of CARTOON
vec3 light = vec3(0.0), highlight = vec3(0.0);

void addLight(int i, float shadow, vec3 n, vec3 toEye, float specular)
{
    vec3 toLight, toShine;
    float strength = strengthOf(i, toLight, toShine), reached = strength * max(dot(toLight, n), 0.0) * shadow;
    lit += reached;
    light += reached * lights[i].color;

    float h = dot(normalize(toEye + toShine), n);
    float s = h > 0.0 ? strength * h / (h + sharpness - h * sharpness) : 0.0;
#ifdef CARTOON
    if (s > 0.25)
        spot = 1.0;
    else if (s >= 0.23)
        spot = mix(1.0, spot, min((0.25 - s) * 50.0, 1.0)) * specular;
#else
    highlight += lights[i].color * (s * shadow);
#endif
}

// ---- All together

void main()
{
#ifdef LINES
    findPlace();
    vec3 n = normal;
#elif defined(FLAT)
    vec3 n = normalize(cross(dFdx(point), dFdy(point)));
#else
    vec3 n = normalize(gl_FrontFacing ? normal : -normal);
#endif
    vec3 plainNormal = n; // before a bump map bends it
    vec2 dx = dFdx(uv), dy = dFdy(uv);

#ifdef BUMP_MAP
    vec2 pixel = samples * pixelScale * (abs(dx) + abs(dy));
    float here = readValue(bumpMap, 1, uv, dx, dy);
    float du = bumpDepth * (here - readValue(bumpMap, 1, uv - vec2(pixel.x, 0.0), dx, dy));
    float dv = bumpDepth * (here - readValue(bumpMap, 1, uv - vec2(0.0, pixel.y), dx, dy));
    n = normalize(n + cross(n, bitangent) * du - cross(n, tangent) * dv);
#endif
    vec3 surface = diffuse;
    vec4 picture = vec4(0.0);
#ifdef COLOR_MAP
    picture = readMap(colorMap, 0, uv, dx, dy);
    surface = surface * (1.0 - picture.a) + picture.rgb;
#endif

    vec3 toEye = normalize(eye - point);
    vec3 color = surface;
#ifdef LIT
#ifdef SPECULAR_MAP
    float specular = readValue(specularMap, 2, uv, dx, dy);
#else
    const float specular = 1.0;
#endif
    int i = 0;
#ifdef SHADOWS
    for (; i < SHADOWS; i++)
        addLight(i, shadowFactor(i, plainNormal), n, toEye, specular);
#endif
    for (; i < lightCount; i++)
        addLight(i, 1.0, n, toEye, specular);
#ifdef CARTOON
#ifdef TONES
    surface = texture(tones, vec2(clamp(lit, 0.01, 0.99), 0.5)).rgb;
#else
    surface = cartoonTone(surface * min(lightCount, 1), lit, picture);
#endif
    color = surface *= diffuseLight;
#else
    highlight *= max(specular * brightness, 0.0);
    color = surface * (light * diffuseLight + ambientOnDiffuse) + ambient;
#endif
#endif

    float shown = 1.0, a = alpha;
#ifdef CATCHER
    color = vec3(0.0);
    float caught = 0.0;
#ifdef SHADOWS
    for (int i = 0; i < SHADOWS; i++)
        caught += 1.0 - shadowFactor(i, plainNormal);
#endif
    a *= caught;
#elif defined(TRANSPARENCY_MAP)
    shown = readValue(transparencyMap, 4, uv, dx, dy);
    a *= shown;
    highlight *= shown;
#endif
    a = min(a, 1.0);
    color *= a;
#ifdef CARTOON
    if (spot * brightness > 0.0)
        color = lighten(spot * brightness, surface);
#else
    color += highlight;
    a += luminance(highlight);
#endif

#ifdef REFLECTION_MAP
    vec3 mirrored = normalize(2.0 * dot(toEye, n) * n - toEye);
    vec2 around = vec2(atan(-mirrored.x, -mirrored.z) / 2.0, asin(clamp(mirrored.y, -1.0, 1.0))) / 3.1415927;
    around.y += 0.5;
    vec2 aroundX = dFdx(around), aroundY = dFdy(around);
    aroundX.x -= round(aroundX.x); // across the seam
    aroundY.x -= round(aroundY.x);
    around.x -= floor(around.x);
    vec4 seen = readMap(reflectionMap, 3, around, aroundX, aroundY);
    seen.rgb *= shown * reflectivity / max(seen.a, 1e-3);
    color += seen.rgb;
    a += luminance(seen.rgb);
#endif
    a = min(a, 1.0);
    result = vec4(min(color, a), a) * opacity;
#ifdef LAYER
    if (gl_FragCoord.z >= texelFetch(opaqueDepths, ivec2(gl_FragCoord.xy), 0).r - SAME_DEPTH)
        result = vec4(0.0); // at one place, the opaque surface covers the other
#endif
}
#endif
)";

// ---- Programs

static std::map<std::string, SurfaceProgram>& programs()
{
    static std::map<std::string, SurfaceProgram> all;
    return all;
}

static void addShader(GLuint program, GLenum stage, std::initializer_list<const char*> sources)
{
    const GLuint shader = glCreateShader(stage);
    glShaderSource(shader, GLsizei(sources.size()), sources.begin(), nullptr);
    glCompileShader(shader);
    glAttachShader(program, shader);
    glDeleteShader(shader); // with the program
}

SurfaceProgram surfaceProgram(const std::string& defines)
{
    SurfaceProgram& program = programs()[defines];
    if (program.name)
        return program;
    const GLuint name = glCreateProgram();
    const std::string start = "#version 330\n" + defines;
    addShader(name, GL_VERTEX_SHADER, {start.c_str(), sharedSource, vertexSource});
    addShader(name, GL_FRAGMENT_SHADER, {start.c_str(), sharedSource, simpleSource, shadingSource});
    glLinkProgram(name);
    GLint isLinked = 0;
    glGetProgramiv(name, GL_LINK_STATUS, &isLinked);
    if (!isLinked) {
        char log[1000] = "";
        glGetProgramInfoLog(name, sizeof log, nullptr, log);
        glDeleteProgram(name);
        plat::logLine("OpenGL: " + defines + log);
        throw GLFailure();
    }

    glUseProgram(name);
    static const char* const textures[SurfaceTextureCount] = {
        "colorMap",     "bumpMap",      "specularMap", "reflectionMap", "transparencyMap", "tones",
        "shadowDepths", "shadowBlocks", "layerBefore", "opaqueDepths",  "hiderDepths"};
    for (int i = 0; i < SurfaceTextureCount; i++)
        glUniform1i(glGetUniformLocation(name, textures[i]), i);
    for (const auto& [block, binding] : {std::pair{"Lights", LightBinding}, {"Surface", SurfaceBinding}})
        if (const GLuint index = glGetUniformBlockIndex(name, block); index != GL_INVALID_INDEX)
            glUniformBlockBinding(name, index, binding);
    return program = {name, glGetUniformLocation(name, "toClip")};
}

void deleteSurfacePrograms()
{
    for (const auto& [defines, program] : programs())
        glDeleteProgram(program.name);
    programs().clear();
}
