/**
 * Shader sources for the passes of the scene renderer, put together from shared pieces of text.
 * The layer and G-buffer shaders colour a surface alike, but the latter also keeps normal, depth
 * and material. It splits the depth to stay exact in half floats: 1000 becomes 15 and 40, read
 * back as 15 * 64 + 40. The reflection shader rebuilds places from these depths and follows rays
 * through the picture until one passes behind a surface, then halves that step six times to find
 * the spot. This limit sizes the light arrays and also bounds the renderer's loop.
 */
export const MOST_LIGHTS = 4

/** Places a corner in the scene, for the viewer and for the lamp that casts the shadows. */
export const LAYER_VERTEX = `#version 300 es
precision highp float;
layout(location = 0) in vec3 a_position;
layout(location = 1) in vec3 a_normal;
layout(location = 2) in vec2 a_texCoord;
uniform mat4 u_modelMatrix;
uniform mat4 u_viewMatrix;
uniform mat4 u_projMatrix;
uniform mat4 u_shadowMatrix;
uniform mat3 u_normalMatrix;
out vec3 v_world;
out vec3 v_normal;
out vec2 v_texCoord;
out vec4 v_shadow;
out float v_depth;
void main() {
  vec4 world = u_modelMatrix * vec4(a_position, 1.0);
  vec4 seen = u_viewMatrix * world;
  v_world = world.xyz;
  v_normal = u_normalMatrix * a_normal;
  v_texCoord = a_texCoord;
  v_shadow = u_shadowMatrix * world;
  v_depth = -seen.z;
  gl_Position = u_projMatrix * seen;
}`

/**
 * Needs v_world and v_shadow, so it can only be inserted after their declarations. The shadow is
 * the mean of 25 comparisons, 1.5 texels apart; places outside the map count as lit, and the 0.003
 * keeps a surface from shading itself. Only the light at index 0 is dimmed by it. Lamps fade with
 * distance measured in their own unit: at 1000 units the divisor is 1 + 1 + 1, which leaves a
 * third. Parallel light doesn't fade, and ambient light is added without regard to the normal.
 */
const LIGHT = `
uniform vec3 u_cameraPos;
uniform int u_numLights;
uniform vec3 u_lightPositions[${MOST_LIGHTS}];
uniform vec3 u_lightColors[${MOST_LIGHTS}];
uniform float u_lightIntensities[${MOST_LIGHTS}];
uniform int u_lightTypes[${MOST_LIGHTS}];
uniform float u_lightUnits[${MOST_LIGHTS}];
uniform float u_ambient;
uniform float u_specular;
uniform float u_shininess;
uniform highp sampler2DShadow u_shadowMap;
uniform bool u_hasShadows;

/** 1 where the lamp shines, 0 in the shadow; softened over a few neighbours. */
float lit(vec3 normal) {
  if (!u_hasShadows) return 1.0;
  vec3 at = v_shadow.xyz / v_shadow.w * 0.5 + 0.5;
  if (at != clamp(at, 0.0, 1.0)) return 1.0;
  float sum = 0.0;
  for (int y = -2; y <= 2; y++)
    for (int x = -2; x <= 2; x++)
      sum += texture(u_shadowMap, vec3(at.xy + vec2(x, y) * 1.5 / vec2(textureSize(u_shadowMap, 0)), at.z - 0.003));
  return sum / 25.0;
}

/** Codes: 0 point, 1 spot, 2 ambient, 3 parallel. */
vec3 lightAt(vec3 normal, vec3 view, float shade) {
  vec3 sum = vec3(u_ambient);
  for (int i = 0; i < ${MOST_LIGHTS}; i++) {
    if (i >= u_numLights) break;
    vec3 light = u_lightColors[i] * u_lightIntensities[i];
    if (u_lightTypes[i] == 2) {
      sum += light;
      continue;
    }
    vec3 way = u_lightTypes[i] == 3 ? u_lightPositions[i] : u_lightPositions[i] - v_world;
    float d = length(way);
    way /= max(d, 0.0001);
    d /= u_lightUnits[i];
    float fade = u_lightTypes[i] == 3 ? 1.0 : 1.0 / (1.0 + 0.001 * d + 0.000001 * d * d);
    float glance = pow(max(dot(normal, normalize(way + view)), 0.0), u_shininess) * u_specular;
    sum += light * (max(dot(normal, way), 0.0) + glance) * fade * (i == 0 ? shade : 1.0);
  }
  return sum;
}
`

/**
 * Gives the colour multiplied by alpha and hands out the normal, turned towards the viewer so that
 * backs are lit as well. Discarding clear places also keeps them from writing depth. A surface
 * that takes no light still shows shadows: full shade leaves 0.45 of its colour, half shade 0.725.
 * Colours are capped at alpha, or strong light would break the multiplied form: 0.3 under a light
 * of 3 at alpha 0.5 gives 0.5, not 0.9. Opacity scales colour and alpha together at the end.
 */
const SURFACE = `
in vec3 v_world;
in vec3 v_normal;
in vec2 v_texCoord;
in vec4 v_shadow;
in float v_depth;
uniform sampler2D u_texture;
uniform bool u_hasPicture;
uniform vec3 u_color;
uniform float u_opacity;
uniform bool u_takesLight;
uniform bool u_receivesShadows;
${LIGHT}
/** How dark a shadow is on what shows no light of its own. */
const float SHADE = 0.55;

vec4 surface(out vec3 normal) {
  vec4 c = u_hasPicture ? texture(u_texture, v_texCoord) : vec4(u_color, 1.0);
  // Clear places neither cover nor hide what lies behind them.
  if (c.a < 0.01) discard;
  vec3 view = normalize(u_cameraPos - v_world);
  normal = normalize(v_normal);
  if (dot(normal, view) < 0.0) normal = -normal;
  float shade = u_receivesShadows ? lit(normal) : 1.0;
  // Pictures come with their colours multiplied by alpha.
  vec3 light = u_takesLight ? lightAt(normal, view, shade) : vec3(mix(1.0 - SHADE, 1.0, shade));
  return vec4(min(c.rgb * light, vec3(c.a)), c.a) * u_opacity;
}
`

/**
 * For scenes drawn straight to the canvas. The normal is needed only by the G-buffer and is
 * dropped here.
 */
export const LAYER_FRAGMENT = `#version 300 es
precision highp float;
${SURFACE}
out vec4 fragColor;
void main() {
  vec3 normal;
  fragColor = surface(normal);
}`

/** The same surface, with everything that mirrors need to know of it. */
export const GBUFFER_FRAGMENT = `#version 300 es
precision highp float;
${SURFACE}
uniform float u_reflectivity;
uniform float u_roughness;
uniform float u_refractionIndex;
uniform mat4 u_viewTurn;
layout(location = 0) out vec4 gColor;
layout(location = 1) out vec4 gNormal;
layout(location = 2) out vec4 gDepth;
layout(location = 3) out vec4 gMaterial;
void main() {
  vec3 normal;
  gColor = surface(normal);
  gNormal = vec4(mat3(u_viewTurn) * normal * 0.5 + 0.5, 1.0);
  // Half a number is too coarse for a whole depth.
  float steps = floor(v_depth / 64.0);
  gDepth = vec4(steps, v_depth - steps * 64.0, 0.0, 1.0);
  gMaterial = vec4(u_reflectivity, u_roughness, u_refractionIndex / 3.0, 1.0);
}`

/**
 * Has no colour output, as the map stores only depth. A discarded pixel leaves no depth, so a
 * picture throws the shadow of its outline: places with alpha below 0.5 let the light through.
 * Layers without a picture throw their whole shape.
 */
export const SHADOW_FRAGMENT = `#version 300 es
precision highp float;
in vec2 v_texCoord;
uniform sampler2D u_texture;
uniform bool u_hasPicture;
void main() {
  if (u_hasPicture && texture(u_texture, v_texCoord).a < 0.5) discard;
}`

/**
 * Corners 0, 1 and 2 get the coordinates (0, 0), (2, 0) and (0, 2), which lie at (-1, -1), (3, -1)
 * and (-1, 3) on the screen. This one triangle covers the whole view; what sticks out is clipped,
 * and inside it the coordinates run from 0 to 1.
 */
export const SCREEN_VERTEX = `#version 300 es
out vec2 v_texCoord;
void main() {
  v_texCoord = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
  gl_Position = vec4(v_texCoord * 2.0 - 1.0, 0.0, 1.0);
}`

/** Looks for what a surface mirrors among the things that are in the picture themselves. */
export const REFLECTION_FRAGMENT = `#version 300 es
precision highp float;
in vec2 v_texCoord;
out vec4 fragColor;
uniform sampler2D u_colorTex;
uniform sampler2D u_normalTex;
uniform sampler2D u_depthTex;
uniform sampler2D u_materialTex;
uniform mat4 u_projMatrix;
/** The longest way that a ray is followed. */
uniform float u_reach;

const int REFINEMENTS = 6;

float depthAt(vec2 uv) {
  ivec2 size = textureSize(u_depthTex, 0);
  vec2 parts = texelFetch(u_depthTex, clamp(ivec2(uv * vec2(size)), ivec2(0), size - 1), 0).rg;
  return dot(parts, vec2(64.0, 1.0));
}
vec3 placeAt(vec2 uv, float depth) {
  vec2 screen = uv * 2.0 - 1.0;
  return vec3(screen.x * depth / u_projMatrix[0][0], screen.y * depth / u_projMatrix[1][1], -depth);
}
vec2 screenOf(vec3 place) {
  vec4 clip = u_projMatrix * vec4(place, 1.0);
  return clip.xy / clip.w * 0.5 + 0.5;
}

/**
 * The colour that a ray meets; clear when it meets nothing. Goes by pixels, as each may hold something else. Rays that
 * spread see the softer, the further they go, or each would leave a picture of its own.
 */
vec4 seenFrom(vec3 place, vec3 way, float start, int steps, float spread) {
  // Not past the viewer.
  float reach = way.z > 0.0 ? min(u_reach, (-place.z - 1.0) / way.z) : u_reach;
  vec3 end = place + way * max(reach, 0.0);
  vec2 from = screenOf(place);
  vec2 to = screenOf(end) - from;
  // Inverse depths, unlike depths, are even along a line of the picture.
  vec2 inverse = vec2(-1.0 / place.z, -1.0 / end.z);
  vec2 leaves = max(-from / to, (1.0 - from) / to);
  float last = min(1.0, min(to.x == 0.0 ? 1.0 : leaves.x, to.y == 0.0 ? 1.0 : leaves.y));
  float before = 0.0;
  bool wasBehind = false;
  for (int i = 1; i <= steps; i++) {
    float part = last * (float(i) - 1.0 + start) / float(steps);
    float depth = depthAt(from + to * part);
    bool isBehind = depth > 0.0 && 1.0 / mix(inverse.x, inverse.y, part) > depth;
    if (isBehind && !wasBehind) {
      float near = before;
      float far = part;
      for (int k = 0; k < REFINEMENTS; k++) {
        float middle = (near + far) * 0.5;
        float there = depthAt(from + to * middle);
        if (there > 0.0 && 1.0 / mix(inverse.x, inverse.y, middle) > there) far = middle;
        else near = middle;
      }
      vec2 uv = from + to * far;
      float met = depthAt(uv);
      // Otherwise it only passes behind an edge.
      if (1.0 / mix(inverse.x, inverse.y, far) - met < met * 0.01 + 1.0) {
        vec2 edge = smoothstep(vec2(0.0), vec2(0.08), uv) * smoothstep(vec2(0.0), vec2(0.08), 1.0 - uv);
        float width = length((uv - from) * vec2(textureSize(u_colorTex, 0))) * spread;
        return textureLod(u_colorTex, uv, log2(1.0 + width)) * edge.x * edge.y;
      }
    }
    wasBehind = isBehind;
    before = part;
  }
  return vec4(0.0);
}

void main() {
  vec4 c = textureLod(u_colorTex, v_texCoord, 0.0);
  vec3 material = texture(u_materialTex, v_texCoord).rgb;
  float index = material.b * 3.0;
  fragColor = c;
  float depth = depthAt(v_texCoord);
  if (depth <= 0.0 || (material.r < 0.001 && abs(index - 1.0) < 0.001)) return;
  vec3 place = placeAt(v_texCoord, depth);
  vec3 normal = normalize(texture(u_normalTex, v_texCoord).xyz * 2.0 - 1.0);
  vec3 view = normalize(place);
  if (abs(index - 1.0) > 0.001) {
    vec3 bent = refract(view, normal, 1.0 / max(index, 0.01));
    vec2 uv = clamp(v_texCoord + bent.xy * 0.1 * abs(index - 1.0), 0.0, 1.0);
    float share = clamp(0.5 * abs(index - 1.0), 0.0, 0.8) * (1.0 - material.r);
    c = mix(c, textureLod(u_colorTex, uv, 0.0), share);
  }
  if (material.r > 0.001) {
    float facing = clamp(dot(-view, normal), 0.0, 1.0);
    float strength = material.r + (1.0 - material.r) * pow(1.0 - facing, 5.0);
    vec4 sum = vec4(0.0);
    bool isRough = material.g > 0.01;
    int rays = isRough ? 16 : 1;
    int steps = isRough ? 48 : 96;
    for (int i = 0; i < rays; i++) {
      // Alike for all pixels: by chance they would cover the mirror with sand.
      float a = float(i) * 2.39996;
      float b = (float(i) + 0.5) / float(rays);
      vec3 scatter = vec3(cos(a), sin(a), b - 0.5) * material.g * b * 0.5;
      vec3 way = normalize(reflect(view, normal) + scatter);
      sum += seenFrom(place + normal * 1.0, way, isRough ? b : 1.0, steps, isRough ? material.g * 0.5 : 0.0);
    }
    vec4 mirrored = sum / float(rays);
    c.rgb = c.rgb * (1.0 - strength * mirrored.a) + mirrored.rgb * strength * c.a;
  }
  fragColor = c;
}`
