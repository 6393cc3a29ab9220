/**
 * NAME     shaders: the GPU programs that draw the office
 * PURPOSE  Soft daylight on paper and wood, and warm lamps after dark.
 * SCOPE    Text only.
 * NOTES    Light is added up in squared colours, which is close enough to linear.
 */
import { FLOOR, PLATFORM_Z, UP } from "../floor-plan.ts";

/**
 * GLSL ES does not turn integers into floats by itself, so the decimal point must be there: 2
 * becomes `2.0000`. A negative number after a minus gives `at.x - -7.0000`, where the space keeps
 * the signs apart.
 */
const real = (value: number) => value.toFixed(4);

/**
 * `#version` has to be the very first thing in a shader, so the sources begin with this text and
 * not even a line break may come before it.
 */
const HEAD = `#version 300 es
precision highp float;
`;

/** Shared by everything that is a textured quad. */
const PANEL = `${HEAD}
layout(location = 0) in vec3 position;
layout(location = 1) in vec2 corner;
uniform mat4 viewProj;
out vec2 uv;
void main() {
  uv = corner;
  gl_Position = viewProj * vec4(position, 1.0);
}`;

/**
 * Puts helpers in front of the `main` of a flat picture. `box` is 1 inside a rectangle and 0
 * outside. `rounded` is the distance to the edge of a rounded rectangle, negative inside; its
 * `size` is half the width and height, corners included. With a size of (0.075, 0.02) and a radius
 * of 0.02 the middle gives -0.02. `noise` is repeatable: the same point gives the same number from
 * 0 to 1.
 */
const panel = (body: string) => `${HEAD}
in vec2 uv;
out vec4 colour;
uniform float night;
uniform float time;
float box(vec2 at, vec2 from, vec2 to) {
  vec2 inside = step(from, at) * step(at, to);
  return inside.x * inside.y;
}
float rounded(vec2 at, vec2 middle, vec2 size, float radius) {
  vec2 d = abs(at - middle) - size + radius;
  return length(max(d, 0.0)) + min(max(d.x, d.y), 0.0) - radius;
}
float noise(vec2 at) { return fract(sin(dot(at, vec2(12.9898, 78.233))) * 43758.5453); }
${body}`;

/**
 * Sets the length of `lamps` in the shader and of the loop over it. The caller has to fill the
 * whole array: a uniform left unset is zero, and would shine as a lamp at the origin.
 */
export const LAMP_COUNT = 14;

/**
 * Reads ten numbers per vertex, as the Builder writes them: 3 for position, 3 for the normal, and
 * colour with glow as the 4 of `paint`. `lit` is the place in the shadow map, moved from the range
 * -1 to 1 into 0 to 1. It is not divided by w, so `lightProj` has to be a parallel projection. The
 * shift of 0.035 along the normal keeps a face from shading itself.
 */
const MESH_VERTEX = `${HEAD}
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec4 paint;
uniform mat4 viewProj;
uniform mat4 lightProj;
out vec3 at;
out vec3 face;
out vec4 clay;
out vec3 lit;
void main() {
  at = position;
  face = normal;
  clay = paint;
  vec4 shade = lightProj * vec4(position + normal * 0.035, 1.0);
  lit = shade.xyz * 0.5 + 0.5;
  gl_Position = viewProj * vec4(position, 1.0);
}`;

/**
 * Squares the paint, adds up the light and takes the root at the end. `sunlight` averages nine
 * shadow lookups, which softens the edges. `room` darkens surfaces near walls and floor: a wall's
 * foot in the corner gets 0.82 × 0.8 = 0.656. Its 0.01 of slack counts planks at exactly UP as
 * upper floor. Lamps are skipped while `night` is 0 and fade with distance: at 1, a face turned to
 * the lamp gets 1 / 2.1, about 0.48. Glow counts 0.12 by day and 1.25 at night.
 */
const MESH_FRAGMENT = `${HEAD}
precision highp sampler2DShadow;
in vec3 at;
in vec3 face;
in vec4 clay;
in vec3 lit;
out vec4 colour;
uniform sampler2DShadow shadows;
uniform vec3 sun;
uniform float night;
uniform float dusk;
uniform float opacity;
uniform vec3 lamps[${LAMP_COUNT}];

float sunlight() {
  float sum = 0.0;
  for (int i = -1; i <= 1; i++)
    for (int j = -1; j <= 1; j++)
      sum += texture(shadows, vec3(lit.xy + vec2(i, j) * 0.0011, lit.z - 0.0012));
  return sum / 9.0;
}

/** Corners and the feet of furniture get less light from the room. */
float room() {
  bool up = at.y > ${real(UP)} - 0.01;
  float height = up ? at.y - ${real(UP)} : at.y;
  float wall = up
    ? min(at.x - ${real(FLOOR.left)}, at.z - ${real(FLOOR.back)})
    : min(at.x - ${real(FLOOR.left)}, at.z - ${real(PLATFORM_Z)});
  float corner = mix(0.82, 1.0, smoothstep(0.0, 0.9, max(wall, height * 0.8)));
  return face.y > 0.5 ? corner : corner * mix(0.8, 1.0, smoothstep(0.0, 0.45, height));
}

void main() {
  vec3 base = clay.rgb * clay.rgb;
  float facing = max(dot(face, sun), 0.0);
  vec3 day = mix(vec3(1.0, 0.975, 0.93), vec3(1.0, 0.8, 0.6), dusk);
  vec3 sky = mix(vec3(0.74, 0.735, 0.72), vec3(0.64, 0.585, 0.575), dusk);
  vec3 warmth = vec3(0.0);
  for (int i = 0; night > 0.0 && i < ${LAMP_COUNT}; i++) {
    vec3 to = lamps[i] - at;
    float far = dot(to, to);
    warmth += (0.35 + 0.65 * max(dot(face, to * inversesqrt(far)), 0.0)) / (1.0 + 1.1 * far);
  }
  vec3 ambient = mix(sky, vec3(0.06, 0.064, 0.09), night) * (0.9 + 0.1 * face.y) * room();
  vec3 direct = mix(day * 0.42, vec3(0.04, 0.045, 0.075), night) * facing * sunlight();
  vec3 light = ambient + direct + vec3(1.0, 0.7, 0.4) * warmth * 0.8 * sqrt(night);
  vec3 glow = base * clay.a * mix(0.12, 1.25, night);
  colour = vec4(sqrt(min(base * light + glow, 1.0)), opacity);
}`;

/**
 * Draws the scene as the sun sees it; just the depth is kept, so the fragment stage is empty.
 * `lightProj` must be the matrix that the mesh program gets, or the shadows shift.
 */
const DEPTH_VERTEX = `${HEAD}
layout(location = 0) in vec3 position;
uniform mat4 lightProj;
void main() { gl_Position = lightProj * vec4(position, 1.0); }`;

/**
 * Needs no vertex buffer: vertices 0, 1 and 2 give uv (0, 0), (2, 0) and (0, 2), one triangle that
 * reaches past the screen and covers it, with uv from 0 to 1 on the visible part. A z of 1.0 puts
 * it on the far plane.
 */
const SKY_VERTEX = `${HEAD}
out vec2 uv;
void main() {
  uv = vec2((gl_VertexID << 1) & 2, gl_VertexID & 2);
  gl_Position = vec4(uv * 2.0 - 1.0, 1.0, 1.0);
}`;

/**
 * Takes the eight numbers that `Particles.write` puts out for a particle: 3, 4 and 1. The size
 * does not shrink with distance; `ratio` scales it.
 */
const PART_VERTEX = `${HEAD}
layout(location = 0) in vec3 position;
layout(location = 1) in vec4 paint;
layout(location = 2) in float size;
uniform mat4 viewProj;
uniform float ratio;
out vec4 clay;
void main() {
  clay = paint;
  gl_Position = viewProj * vec4(position, 1.0);
  gl_PointSize = size * ratio;
}`;

/** A vertex and a fragment stage each. */
export const PROGRAMS = {
  mesh: [MESH_VERTEX, MESH_FRAGMENT],
  depth: [DEPTH_VERTEX, `${HEAD} void main() {}`],
  sky: [
    SKY_VERTEX,
    panel(`
uniform vec3 top;
uniform vec3 bottom;
void main() { colour = vec4(mix(bottom, top, uv.y) + (noise(gl_FragCoord.xy) - 0.5) / 255.0, 1.0); }`),
  ],
  ground: [
    PANEL,
    panel(`
void main() {
  vec2 at = (uv - 0.5) * vec2(30.0, 20.0);
  float far = rounded(at, vec2(0.5, 0.6), vec2(7.6, 5.4), 1.2);
  colour = vec4(vec3(0.1, 0.09, 0.08), 0.2 * (1.0 - smoothstep(-3.2, 2.2, far)));
}`),
  ],
  screen: [
    PANEL,
    panel(`
uniform vec3 skin;
uniform float busy;
uniform float progress;
void main() {
  vec2 at = uv * vec2(1.7, 1.0);
  float eyes = min(rounded(at, vec2(0.74, 0.5), vec2(0.075, 0.02), 0.02), rounded(at, vec2(0.96, 0.5), vec2(0.075, 0.02), 0.02));
  vec3 idle = mix(vec3(0.13, 0.14, 0.14), vec3(0.62, 0.62, 0.6), smoothstep(0.012, 0.0, eyes));
  vec3 page = vec3(0.95, 0.94, 0.91);
  float row = at.y * 9.0 + floor(time * 1.4) ;
  float long_ = 0.35 + 0.85 * noise(vec2(floor(row), 3.0));
  float text = step(0.3, fract(row)) * step(fract(row), 0.68) * box(at, vec2(0.12, 0.34), vec2(0.12 + long_, 0.9));
  page = mix(page, vec3(0.68, 0.66, 0.62), text);
  float bar = smoothstep(0.012, 0.0, rounded(at, vec2(0.85, 0.17), vec2(0.73, 0.055), 0.055));
  float end = 0.12 + 1.46 * progress;
  float run = 0.12 + 1.9 * fract(time * 0.4) - 0.4;
  float full = progress < 0.0 ? box(at, vec2(run, 0.0), vec2(run + 0.45, 1.0)) : step(at.x, end);
  page = mix(page, mix(vec3(0.84, 0.82, 0.78), skin, full), bar);
  colour = vec4(mix(idle, page * mix(1.0, 0.9, night), busy), 1.0);
}`),
  ],
  sign: [
    PANEL,
    panel(`
uniform sampler2D picture;
void main() {
  vec4 ink = texture(picture, vec2(uv.x, 1.0 - uv.y));
  if (ink.a < 0.5) discard;
  colour = vec4(ink.rgb * mix(vec3(1.0), vec3(0.5, 0.46, 0.42), night), 1.0);
}`),
  ],
  game: [
    PANEL,
    panel(`
uniform float arcade;
uniform float playing;
void main() {
  vec2 at = uv * vec2(mix(1.72, 1.27, arcade), 1.0);
  vec3 off = mix(vec3(0.12, 0.13, 0.13), vec3(0.2, 0.21, 0.21), smoothstep(0.3, 1.3, uv.y + uv.x * 0.6));
  vec3 pale = vec3(0.79, 0.81, 0.71);
  vec3 dark = vec3(0.27, 0.3, 0.26);
  vec3 lcd = pale;
  if (arcade < 0.5) {
    float x = at.x + time * 0.35;
    float hill = 0.2 + 0.08 * floor(2.5 + 2.0 * sin(floor(x * 5.0) * 1.7));
    lcd = mix(lcd, dark, step(at.y, hill));
    float hop = 0.36 + 0.3 * abs(sin(time * 3.1));
    lcd = mix(lcd, dark, box(at, vec2(0.42, hop), vec2(0.56, hop + 0.14)));
    float coin = fract(1.8 - time * 0.35) * 1.9;
    lcd = mix(lcd, dark, smoothstep(0.06, 0.05, length(at - vec2(coin, 0.78))));
  } else {
    vec2 cell = floor((at + vec2(0.12 * sin(time * 1.2), time * 0.03)) * vec2(9.0, 9.0));
    float rows = step(5.0, mod(cell.y, 9.0)) * mod(cell.x + cell.y, 2.0);
    lcd = mix(lcd, dark, rows);
    float ship = 0.63 + 0.4 * sin(time * 1.7);
    lcd = mix(lcd, dark, box(at, vec2(ship - 0.09, 0.08), vec2(ship + 0.09, 0.16)));
    lcd = mix(lcd, dark, box(at, vec2(ship - 0.015, 0.16), vec2(ship + 0.015, 0.2 + 0.4 * fract(time * 2.0))));
  }
  colour = vec4(mix(off, lcd, playing), 1.0);
}`),
  ],
  window: [
    PANEL,
    panel(`
uniform float dusk;
uniform float hour;
void main() {
  vec3 day = mix(vec3(0.95, 0.95, 0.92), vec3(0.77, 0.85, 0.88), uv.y);
  vec3 glow = mix(vec3(0.98, 0.83, 0.68), vec3(0.8, 0.78, 0.82), uv.y);
  vec3 dark = mix(vec3(0.22, 0.24, 0.3), vec3(0.11, 0.12, 0.17), uv.y);
  vec3 sky = mix(mix(day, glow, dusk), dark, night);
  vec2 at = uv * vec2(1.58, 1.0);
  vec2 cell = floor(at * 22.0);
  float twinkle = 0.6 + 0.4 * sin(time * 1.3 + cell.x * 7.0);
  float star = step(0.965, noise(cell)) * smoothstep(0.32, 0.1, length(fract(at * 22.0) - 0.5));
  sky += star * twinkle * night * 0.8;
  float path = night > 0.5 ? fract((hour + 6.0) / 12.0) : clamp((hour - 6.0) / 14.0, 0.0, 1.0);
  vec2 disc = vec2(0.2 + 1.2 * path, 0.42 + 0.36 * sin(path * 3.1416));
  float edge = smoothstep(0.1, 0.085, length(at - disc));
  edge *= 1.0 - night * smoothstep(0.1, 0.085, length(at - disc - vec2(0.05, 0.03)));
  sky = mix(sky, mix(vec3(1.0, 0.97, 0.88), vec3(0.93, 0.92, 0.86), night), edge);
  for (int i = 0; i < 3; i++) {
    float f = float(i);
    vec2 middle = vec2(mod(f * 0.7 + time * 0.012 * (1.0 + f * 0.4), 2.2) - 0.3, 0.34 + f * 0.2);
    float cloud = min(rounded(at, middle, vec2(0.19, 0.035), 0.035), rounded(at, middle + vec2(0.03, 0.04), vec2(0.09, 0.05), 0.05));
    sky = mix(sky, mix(vec3(1.0), vec3(0.25, 0.26, 0.31), night), smoothstep(0.01, 0.0, cloud) * 0.85);
  }
  float hills = 0.13 + 0.05 * sin(at.x * 4.0 + 1.0) + 0.03 * sin(at.x * 9.0);
  sky = mix(sky, mix(vec3(0.72, 0.74, 0.66), vec3(0.12, 0.13, 0.14), night), smoothstep(0.008, 0.0, at.y - hills));
  colour = vec4(sky, 1.0);
}`),
  ],
  part: [
    PART_VERTEX,
    `${HEAD}
in vec4 clay;
out vec4 colour;
uniform float soft;
void main() {
  float far = length(gl_PointCoord - 0.5) * 2.0;
  colour = vec4(clay.rgb, clay.a * mix(1.0, 1.0 - smoothstep(0.2, 1.0, far), soft));
}`,
  ],
} as const satisfies Readonly<Record<string, readonly [vertex: string, fragment: string]>>;
/**
 * `satisfies` checks the pairs and still keeps the names, so this is a union of the keys; with a
 * type annotation in its place it would widen to plain strings.
 */
export type ProgramName = keyof typeof PROGRAMS;
