/**
 * NAME     office: the rooms and the furniture
 * PURPOSE  A cutaway of two floors on a paper plinth: desks below, the meeting room and the lounge above.
 * SCOPE    buildOffice, buildGlass. Pure.
 * NOTES    The page draws the Moxels over the office, so no furniture may stand between the camera and a place where
 *          one stands or walks. `office.test.ts` checks it.
 */
import { FLOOR, PLATFORM_Z, STAIRS, STAIRS_END, stepHeight, UP } from "../floor-plan.ts";
import type { Point3 } from "../math.ts";
import { prng } from "../sim/prng.ts";
import { SPOTS } from "../sim/spots.ts";
import { C, mix, type Rgb } from "./colours.ts";
import { GLASS, WINDOW } from "./layout.ts";
import { Builder } from "./mesh-builder.ts";

const WALL_TOP = UP + 2.34;
/**
 * The left wall drops to this height in front of the platform, while the part behind rises to
 * `WALL_TOP`.
 */
const LOW_WALL = 1.05;
const WALL = 0.14;
/**
 * Height of the base under the lower floor. Its top ends 0.02 below y = 0, clear of the planks,
 * which would otherwise lie in the same plane and flicker.
 */
const PLINTH = 0.55;

export function buildOffice(): Builder {
  const b = new Builder();
  // The seed is fixed, so that the planks and books come out the same each time. Floors and
  // library draw from this one generator in turn: an extra draw in the floors changes what stands
  // on the library's shelves.
  const random = prng(11);
  buildFloors(b, random);
  buildWalls(b);
  buildStairs(b);
  buildBalustrade(b);
  // Just `x` comes from the spot; the desk's z is fixed in `buildDesk`, so the work spots have to
  // stand in one row.
  for (const { kind, x } of SPOTS) if (kind === "work") buildDesk(b, x);
  buildGames(b);
  buildCoffeeBar(b);
  buildPingPong(b);
  buildOutbox(b);
  buildMeetingRoom(b);
  buildLibrary(b, random);
  buildLounge(b);
  return b;
}

/**
 * The panes get a Builder of their own, so that they can be drawn apart from the solid office.
 * They end at UP + 0.84, where the balustrade's rail begins.
 */
export function buildGlass(): Builder {
  const b = new Builder();
  for (const [from, to] of GLASS)
    b.cube([from, UP + 0.04, PLATFORM_Z - 0.012], [to, UP + 0.84, PLATFORM_Z + 0.012], C.white);
  return b;
}

function buildFloors(b: Builder, random: () => number): void {
  const { left, right, back, front } = FLOOR;
  b.slab(
    [left - 0.4, back - 0.4],
    [right + 0.3, front + 0.3],
    -PLINTH,
    PLINTH - 0.02,
    0.5,
    C.paper,
    C.paperLit,
  );
  buildPlanks(b, 0, [left, right], [PLATFORM_Z, front], random);
  // Planks cover the lower floor in front of `PLATFORM_Z`. Behind it a closed block carries the
  // upper floor, and the wooden layer stops 0.004 short of UP to keep out of the planks' plane.
  b.cube([left, 0, back], [right, UP - 0.14, PLATFORM_Z], C.paperShade);
  b.cube([left, UP - 0.14, back], [right, UP - 0.004, PLATFORM_Z + 0.03], C.wood);
  buildPlanks(b, UP, [left, right], [back, PLATFORM_Z + 0.03], random);
  // Slats on the upper floor's front, behind the desks.
  for (let x = STAIRS.x1 + 0.3; x < right; x += 0.24)
    b.cube([x, 0, PLATFORM_Z], [x + 0.07, UP - 0.14, PLATFORM_Z + 0.03], C.paper);
  buildCubbies(b, random, {
    facing: "right",
    at: [right, 0.1, PLATFORM_Z - 0.25],
    columns: 8,
    rows: 2,
  });
}

function buildPlanks(
  b: Builder,
  y: number,
  [x0, x1]: readonly [number, number],
  [z0, z1]: readonly [number, number],
  random: () => number,
): void {
  // Rounds to whole rows and then fits their depth, so that no strip is left over: 4.2 gives 9
  // rows of about 0.467.
  const rows = Math.round((z1 - z0) / 0.46);
  const depth = (z1 - z0) / rows;
  for (let row = 0; row < rows; row++) {
    const z = z0 + row * depth;
    let x = x0;
    while (x < x1) {
      // A plank is 1.6 to 3.8 long, and the last one is cut at `x1`. Length and tone take one draw
      // each, in this order.
      const end = Math.min(x1, x + 1.6 + random() * 2.2);
      const tone = mix(C.woodLit, C.wood, 0.12 + random() * 0.5);
      b.quad([x, y, z + depth], [end, y, z + depth], [end, y, z], [x, y, z], tone);
      x = end;
    }
  }
}

function buildWalls(b: Builder): void {
  const { left, right, back, front } = FLOOR;
  b.cube([left - WALL, 0, back - WALL], [right, WALL_TOP, back], C.paper, C.woodDark);
  b.cube([left - WALL, 0, back], [left, WALL_TOP, PLATFORM_Z], C.paper, C.woodDark);
  b.cube([left - WALL, 0, PLATFORM_Z], [left, LOW_WALL, front], C.paper, C.woodDark);
  b.cube([left, UP, back], [right, UP + 0.12, back + 0.03], C.wood);
  b.cube([left, UP, back], [left + 0.03, UP + 0.12, PLATFORM_Z], C.wood);
  buildWindowFrame(b);
  // A string of bulbs under the top of both walls.
  const bulb = (x: number, z: number, i: number, span: number) => {
    // `span` bulbs form one arc: with a span of 6, bulbs 0 and 6 hang at full height and bulb 3
    // sags by 0.1.
    const sag = Math.sin(((i % span) / span) * Math.PI) * 0.1;
    b.sphere([x, WALL_TOP - 0.09 - sag, z], 0.045, C.lamp, 6, 4, 1, 1);
  };
  for (let i = 0; i <= 36; i++) bulb(left + 0.3 + i * 0.37, back + 0.08, i, 6);
  for (let i = 1; i <= 14; i++) bulb(left + 0.08, back + 0.3 + i * 0.37, i, 7);
}

function buildWindowFrame(b: Builder): void {
  // Takes the first and the third corner, which must be the lower left and the upper right one.
  // The wall has no hole here; the bars just frame an area of it.
  const [[x0, y0], , [x1, y1]] = WINDOW;
  const bar = (from: readonly [number, number], to: readonly [number, number], deep = 0.06) =>
    b.cube([...from, FLOOR.back], [...to, FLOOR.back + deep], C.woodDark);
  bar([x0 - 0.08, y0 - 0.08], [x1 + 0.08, y0], 0.16);
  bar([x0 - 0.08, y1], [x1 + 0.08, y1 + 0.08]);
  bar([x0 - 0.08, y0], [x0, y1]);
  bar([x1, y0], [x1 + 0.08, y1]);
  const middle = (x0 + x1) / 2;
  bar([middle - 0.025, y0], [middle + 0.025, y1], 0.04);
}

function buildStairs(b: Builder): void {
  const { x0, x1, steps, depth } = STAIRS;
  for (let i = 0; i < steps; i++) {
    const z = PLATFORM_Z + i * depth;
    // The height is taken at the middle of the tread, and the block goes down to the floor. A step
    // of no height would be a flat sheet on the planks, so it is skipped.
    const height = stepHeight(z + depth / 2);
    if (height <= 0) continue;
    b.cube([x0, 0, z], [x1, height, z + depth], C.wood, C.woodLit);
    b.cube(
      [x0, height - 0.07, z + depth],
      [x1, height - 0.03, z + depth + 0.015],
      C.lamp,
      C.lamp,
      0.9,
    );
  }
  b.cube([x1, 0, PLATFORM_Z], [x1 + 0.05, 0.1, STAIRS_END - depth], C.woodDark);
}

function buildBalustrade(b: Builder): void {
  const ends = new Set(GLASS.flat());
  for (const x of ends)
    b.cube([x - 0.02, UP, PLATFORM_Z - 0.02], [x + 0.02, UP + 0.86, PLATFORM_Z + 0.02], C.ink);
  // The rail runs in one piece from the start of the first pane to the end of the last, so `GLASS`
  // has to be ordered from left to right.
  const [first, last] = [GLASS[0]?.[0] ?? 0, GLASS.at(-1)?.[1] ?? 0];
  b.cube([first, UP + 0.84, PLATFORM_Z - 0.04], [last, UP + 0.9, PLATFORM_Z + 0.04], C.woodDark);
}

/** The desk of the Moxel who stands at `x`, with its monitor to the right. */
function buildDesk(b: Builder, x: number): void {
  // The desk reaches 0.5 to the left of the Moxel and 1.38 to the right, which gives the monitor
  // room beside the body.
  const [from, to] = [x - 0.5, x + 1.38];
  b.slab([from, 1.66], [to, 2.4], 0.7, 0.07, 0.08, C.woodDark, C.wood);
  for (const leg of [from + 0.1, to - 0.16]) b.cube([leg, 0, 1.74], [leg + 0.06, 0.7, 2.32], C.ink);
  b.cube([x + 0.78, 0.28, 1.78], [x + 1.2, 0.7, 2.3], C.paperLit);
  b.cube([x + 0.92, 0.5, 2.3], [x + 1.06, 0.53, 2.33], C.ink);
  // monitor
  b.cube([x + 0.16, 0.97, 1.78], [x + 1.14, 1.59, 1.85], C.ink, C.inkLit);
  b.cube([x + 0.6, 0.78, 1.76], [x + 0.7, 1, 1.81], C.ink);
  b.slab([x + 0.42, 1.68], [x + 0.88, 1.92], 0.77, 0.025, 0.05, C.ink);
  // lamp
  b.cyl([x - 0.3, 0.77, 1.84], 0.09, 0.03, C.ink, 10);
  b.cyl([x - 0.3, 0.8, 1.84], 0.018, 0.42, C.ink, 6);
  // The shade narrows from 0.14 to 0.07 and starts at 1.2, below the pole's end at 1.22, so no gap
  // shows. Its walls and lid both glow.
  b.cyl([x - 0.3, 1.2, 1.84], 0.14, 0.14, C.cream, 10, C.lamp, 0.07, 0.85);
  // keyboard, papers and a mug
  b.slab([x + 0.34, 2.06], [x + 0.84, 2.22], 0.77, 0.02, 0.04, C.paperLit);
  b.obox(x - 0.02, 0.77, 2.14, 0.26, 0.025, 0.2, 0.2, C.cream);
  b.cyl([x + 1.18, 0.77, 2.14], 0.05, 0.1, C.clay, 8, C.woodDark);
}

function buildGames(b: Builder): void {
  // The rug is 0.015 high: `office.test.ts` lets feet pass over things up to 0.06.
  b.slab([3.3, 2.5], [6.95, 3.85], 0, 0.015, 0.5, C.paper);
  b.slab([4.1, 1.26], [5.7, 1.74], 0.06, 0.38, 0.05, C.wood, C.woodLit);
  b.cube([4.88, 0.12, 1.74], [4.92, 0.38, 1.75], C.woodDark);
  b.cube([4.21, 0.56, 1.42], [5.59, 1.42, 1.5], C.ink, C.inkLit);
  b.cube([4.8, 0.44, 1.42], [5, 0.58, 1.48], C.ink);
  b.slab([5.12, 1.52], [5.42, 1.68], 0.44, 0.06, 0.03, C.paperLit);
  // The arcade cabinet leans back above its controls.
  b.cube([6.1, 0, 1.3], [6.86, 0.78, 2.12], C.ink, C.inkLit);
  // The upper part is 0.26 less deep, which leaves a ledge at 0.78 for the panel, the stick and
  // the buttons.
  b.cube([6.1, 0.78, 1.3], [6.86, 1.72, 1.86], C.ink, C.inkLit);
  b.cube([6.14, 1.49, 1.86], [6.82, 1.66, 1.92], C.lamp, C.cream, 0.8);
  b.cube([6.14, 0.78, 1.88], [6.82, 0.83, 2.1], C.paperShade);
  b.cyl([6.3, 0.83, 1.99], 0.016, 0.09, C.ink, 6);
  b.sphere([6.3, 0.93, 1.99], 0.035, C.clay, 8, 5);
  for (const x of [6.5, 6.6, 6.7]) b.cyl([x, 0.83, 1.99], 0.028, 0.015, C.clay, 8);
}

function buildCoffeeBar(b: Builder): void {
  const left = FLOOR.left;
  b.cube([left, 0, 4.75], [left + 0.58, 0.74, 5.8], C.wood);
  // The worktop ends at 0.74 + 0.06 = 0.8, the height at which the things on it start.
  b.slab([left, 4.71], [left + 0.64, 5.84], 0.74, 0.06, 0.05, C.ink, C.inkLit);
  for (const z of [5, 5.4])
    b.cube([left + 0.58, 0.1, z], [left + 0.59, 0.66, z + 0.02], C.woodDark);
  b.cube([left + 0.08, 0.8, 4.72], [left + 0.42, 1.2, 5.12], C.paperLit, C.paperShade);
  b.cube([left + 0.42, 0.98, 4.77], [left + 0.5, 1.14, 5.07], C.ink);
  b.cyl([left + 0.47, 0.8, 4.92], 0.045, 0.08, C.cream, 8, C.woodDark);
  for (const z of [5.28, 5.41, 5.54]) b.cyl([left + 0.22, 0.8, z], 0.05, 0.1, C.cream, 8, C.clay);
  b.cyl([left + 0.26, 0.8, 5.7], 0.08, 0.2, C.clay, 10, C.woodDark);
}

function buildPingPong(b: Builder): void {
  const [x0, x1, z0, z1] = [1.35, 3.05, 4.85, 5.72];
  b.cube([x0, 0.56, z0], [x1, 0.62, z1], C.inkLit, C.slate);
  // Lies on the table and rises 0.003 above it, since a line in the same plane would flicker.
  b.cube([x0, 0.62, (z0 + z1) / 2 - 0.012], [x1, 0.623, (z0 + z1) / 2 + 0.012], C.paperLit);
  b.cube(
    [(x0 + x1) / 2 - 0.01, 0.62, z0 - 0.04],
    [(x0 + x1) / 2 + 0.01, 0.73, z1 + 0.04],
    C.paperLit,
  );
  // The far offsets include the leg's own 0.06, so the legs stand in alike on both sides: x1 -
  // 0.26 + 0.06 is 0.2 from the edge, like x0 + 0.2.
  for (const x of [x0 + 0.2, x1 - 0.26])
    for (const z of [z0 + 0.12, z1 - 0.18])
      b.cube([x, 0, z], [x + 0.06, 0.56, z + 0.06], C.woodDark);
}

/** An open crate with the parcels that wait for the post. */
function buildOutbox(b: Builder): void {
  const [x0, x1, z0, z1, top] = [-1.6, -0.8, 4.6, 5.1, 0.46];
  b.cube([x0, 0.04, z0], [x1, 0.1, z1], C.woodDark);
  b.cube([x0, 0.04, z0], [x1, top, z0 + 0.05], C.wood);
  b.cube([x0, 0.04, z1 - 0.05], [x1, top, z1], C.wood, C.woodLit);
  for (const x of [x0, x1 - 0.05]) b.cube([x, 0.04, z0], [x + 0.05, top, z1], C.wood, C.woodLit);
  // Both parcels stand on the crate's floor at 0.1. This one reaches 0.52 and looks over the rim
  // at 0.46; the other ends at 0.4.
  b.obox(-1.38, 0.1, 4.83, 0.26, 0.42, 0.3, 0.1, C.paperShade, C.paperLit);
  b.obox(-1.04, 0.1, 4.84, 0.3, 0.3, 0.28, -0.12, C.clay, C.woodLit);
}

function buildMeetingRoom(b: Builder): void {
  const back = FLOOR.back;
  b.slab([-5.9, -3.5], [-1.95, -0.25], UP, 0.012, 0.7, C.paper);
  // round table
  b.cyl([-3.95, UP, -2.45], 0.34, 0.04, C.ink, 16);
  b.cyl([-3.95, UP + 0.04, -2.45], 0.07, 0.54, C.ink, 10);
  b.cyl([-3.95, UP + 0.58, -2.45], 0.74, 0.06, C.woodDark, 28, C.woodLit);
  b.obox(-4.2, UP + 0.64, -2.3, 0.24, 0.015, 0.3, 0.4, C.cream);
  b.obox(-3.66, UP + 0.64, -2.67, 0.24, 0.015, 0.3, -0.3, C.cream);
  b.cyl([-3.9, UP + 0.64, -2.35], 0.05, 0.1, C.clay, 8, C.woodDark);
  // whiteboard
  b.cube([-5.95, UP + 0.7, back], [-3.75, UP + 1.98, back + 0.04], C.woodDark);
  // The white face is 0.06 smaller all round and 0.01 in front, which leaves a dark frame.
  // Sketches start at its surface, back + 0.05.
  b.cube([-5.89, UP + 0.76, back + 0.04], [-3.81, UP + 1.92, back + 0.05], C.paperLit);
  b.cube([-5.5, UP + 0.66, back], [-4.2, UP + 0.7, back + 0.14], C.wood);
  const sketch = (x: number, y: number, w: number, h = 0.025, colour: Rgb = C.inkLit) =>
    b.cube([x, UP + y, back + 0.05], [x + w, UP + y + h, back + 0.055], colour);
  sketch(-5.7, 1.7, 0.7, 0.04);
  for (const [i, w] of [0.52, 0.62, 0.44].entries())
    sketch(-5.7, 1.52 - i * 0.13, w, 0.02, C.slate);
  for (const [i, h] of [0.24, 0.4, 0.33, 0.56].entries())
    sketch(-4.75 + i * 0.2, 1, 0.12, h, i === 3 ? C.inkLit : C.clay);
  buildPlant(b, -6.5, UP, -4, C.leaf, 0.95);
}

function buildLibrary(b: Builder, random: () => number): void {
  buildCubbies(b, random, { facing: "front", at: [-1.85, UP, FLOOR.back], columns: 5, rows: 3 });
  buildArmchair(b, 1.5, UP, -2.55);
  buildPlant(b, 1.55, UP, -4, C.leafDark, 0.85);
}

interface Cubbies {
  /** The side that is open. */
  facing: "front" | "right";
  /** The bottom corner from which the columns run: to the right, or to the back. */
  at: Point3;
  columns: number;
  rows: number;
}

/** Shelves of square compartments with books and boxes. */
function buildCubbies(
  b: Builder,
  random: () => number,
  { facing, at, columns, rows }: Cubbies,
): void {
  // `size` is the distance from one board to the next and includes one board, so a compartment is
  // 0.51 wide and high inside.
  const [size, deep, edge] = [0.56, facing === "front" ? 0.34 : 0.14, 0.05];
  // Places a box by its position along the shelves, its height and its depth from the back. Facing
  // right, the columns run towards -z and the depth goes to +x, so the code below serves both
  // directions.
  const box = (
    u: number,
    v: number,
    w: number,
    h: number,
    from: number,
    to: number,
    colour: Rgb,
  ) => {
    const [x, y, z] = at;
    if (facing === "front")
      b.cube([x + u, y + v, z + from], [x + u + w, y + v + h, z + to], colour);
    else b.cube([x + from, y + v, z - u], [x + to, y + v + h, z - u - w], colour);
  };
  const [wide, tall] = [columns * size + edge, rows * size + edge];
  box(0, 0, wide, tall, 0, 0.02, C.woodDark);
  for (let i = 0; i <= columns; i++) box(i * size, 0, edge, tall, 0, deep, C.wood);
  for (let j = 0; j <= rows; j++) box(0, j * size, wide, edge, 0, deep, C.woodLit);
  for (let i = 0; i < columns; i++)
    for (let j = 0; j < rows; j++) {
      const [u, v] = [i * size + edge, j * size + edge];
      // One draw settles the contents: below 0.18 nothing, below 0.36 a box with a label,
      // otherwise books.
      const kind = random();
      if (kind < 0.18) continue;
      if (kind < 0.36) {
        const colour = random() < 0.5 ? C.paperLit : C.clay;
        box(u + 0.06, v, 0.38, 0.29, 0.02, deep - 0.05, colour);
        box(u + 0.23, v + 0.12, 0.08, 0.04, 0.02, deep - 0.045, C.ink);
        continue;
      }
      let x = u + 0.03;
      // A book is at most 0.1 thick and starts before u + 0.41, so the last one ends before u +
      // 0.51, where the next board begins.
      while (x < u + 0.41) {
        const thick = 0.045 + random() * 0.055;
        const colour = BOOKS[Math.floor(random() * BOOKS.length)] ?? C.paperLit;
        box(x, v, thick, 0.27 + random() * 0.17, 0.02, deep - 0.06, colour);
        x += thick + 0.006;
      }
    }
}

/**
 * The first colour is listed twice and so comes up twice as often as another, 2 times in 8.
 */
const BOOKS: readonly Rgb[] = [
  C.paperLit,
  C.cream,
  C.clay,
  C.ink,
  C.slate,
  C.woodDark,
  C.leaf,
  C.paperLit,
];

function buildLounge(b: Builder): void {
  const back = FLOOR.back;
  b.slab([3.3, -3.45], [6.6, -1.75], UP, 0.012, 0.5, C.paper);
  // sofa
  const [x0, x1] = [4.75, 6.35];
  b.slab([x0, back + 0.1], [x1, back + 0.95], UP + 0.1, 0.26, 0.1, C.inkLit);
  b.slab([x0, back + 0.08], [x1, back + 0.34], UP + 0.1, 0.74, 0.1, C.ink, C.inkLit);
  for (const x of [x0 - 0.1, x1 - 0.12])
    b.slab([x, back + 0.1], [x + 0.22, back + 0.97], UP + 0.06, 0.5, 0.08, C.ink, C.inkLit);
  b.obox(5.15, UP + 0.36, back + 0.52, 0.36, 0.3, 0.13, 0.25, C.cream);
  b.obox(5.9, UP + 0.36, back + 0.5, 0.34, 0.28, 0.13, -0.2, C.clay);
  // floor lamp
  b.cyl([6.66, UP, back + 0.35], 0.15, 0.03, C.ink, 12);
  b.cyl([6.66, UP + 0.03, back + 0.35], 0.018, 1.3, C.ink, 6);
  b.cyl([6.66, UP + 1.3, back + 0.35], 0.23, 0.28, C.cream, 14, C.lamp, 0.14, 0.9);
  buildPlant(b, 6.5, UP, -2.35, C.leaf, 1);
  buildPlant(b, 5.4, UP, -2.75, C.leafDark, 0.62);
}

function buildArmchair(b: Builder, x: number, y: number, z: number): void {
  b.slab([x - 0.42, z - 0.4], [x + 0.42, z + 0.42], y + 0.08, 0.26, 0.12, C.woodDark, C.cream);
  b.slab([x - 0.42, z - 0.44], [x + 0.42, z - 0.2], y + 0.08, 0.78, 0.1, C.clay, C.cream);
  // The offsets are for the left edge of an arm 0.18 wide: -0.46 to -0.28 and 0.28 to 0.46 mirror
  // each other.
  for (const side of [-0.46, 0.28])
    b.slab([x + side, z - 0.4], [x + side + 0.18, z + 0.42], y + 0.06, 0.44, 0.07, C.clay, C.cream);
}

function buildPlant(b: Builder, x: number, y: number, z: number, crown: Rgb, scale = 1): void {
  // Scales the offsets from the foot. Radii and heights are multiplied at the calls instead, so a
  // new part needs both.
  const at = (dx: number, dy: number, dz: number): Point3 => [
    x + dx * scale,
    y + dy * scale,
    z + dz * scale,
  ];
  b.cyl(at(0, 0, 0), 0.18 * scale, 0.42 * scale, C.clay, 10, C.woodDark, 0.22 * scale);
  b.cyl(at(0, 0.42, 0), 0.025 * scale, 0.4 * scale, C.ink, 5);
  // The ball's lower end is at 0.95 - 0.36 × 1.1 = 0.554, so it hides the top of the stem at 0.82.
  b.sphere(at(0, 0.95, 0), 0.36 * scale, crown, 9, 6, 1.1);
  b.sphere(at(0.2, 0.78, 0.12), 0.22 * scale, crown, 8, 5);
}
