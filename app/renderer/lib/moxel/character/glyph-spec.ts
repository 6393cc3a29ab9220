/**
 * NAME     glyph-spec: Moxel's drawing as data
 * PURPOSE  Every surface draws the same Moxel, part by part, so that any part can be moved on its
 *          own.
 * SCOPE    glyphSpec; gripOf names the groups that hold what Moxel has in its hands
 * NOTES    Parts are drawn at their rest position. Only grips and pencils have a transform, and
 *          those groups are never animated, which would detach what the hand holds.
 */
import { solvePencil } from "./pencil.ts";
import { MOXEL_RIG, MOXEL_WRITE_RIG } from "./rig.ts";
import { type ClayPalette, moxelSkinPalette } from "./skins.ts";

export interface GroupNode {
  /** The part's name; its class is this after "moxel-". */
  g: string;
  /** More names, each a class of its own. */
  cls?: readonly string[];
  /**
   * The applier's selector skips nodes with this attribute, so a part that has to take a pose must
   * not have one.
   */
  transform?: string;
  children: readonly GlyphNode[];
}
/**
 * Flat on purpose of drawing: a path uses d, a rect uses x, y, w, h and rx, and both share the
 * paint fields.
 */
export interface LeafNode {
  tag: "rect" | "path";
  d?: string;
  x?: number;
  y?: number;
  w?: number;
  h?: number;
  rx?: number;
  fill?: string;
  stroke?: string;
  /** The stroke's width and opacity, and the whole shape's opacity. */
  sw?: number;
  cap?: string;
  so?: number;
  o?: number;
  transform?: string;
}
export type GlyphNode = GroupNode | LeafNode;

type Stop = readonly [offset: number, color: string, opacity?: number];
/**
 * A spec without a type is linear, so code that reads it should test for "radial".
 */
export type GradientSpec = { id: string; stops: readonly Stop[] } & (
  | { type: "radial"; c: readonly [number, number]; r: number }
  | {
      type?: "linear";
      from: readonly [number, number];
      to: readonly [number, number];
      /** In glyph units; else in fractions of the painted box. */
      units?: "user";
    }
);

export interface GlyphSpec {
  defs: readonly GradientSpec[];
  /** From back to front. */
  body: readonly GroupNode[];
}

export type Side = "l" | "r";
/** Behind the mitten, gripped in the fist; or before it. */
export type GripLayer = "front" | "back";

/**
 * Gives "grip-r" for the front and "grip-r-back" for the back. Code that puts something into a
 * hand must use the same names as arm.
 */
export function gripOf(side: Side, layer: GripLayer): string {
  return `grip-${side}${layer === "back" ? "-back" : ""}`;
}

/**
 * Symmetric about x = 62: the edges 41.05 and 82.95 add up to 124, the sum that every mirroring
 * here uses.
 */
const TORSO =
  "M 41.05 103 C 41.05 99.8 43.2 97.84 46.3 97.84 L 77.7 97.84 C 80.8 97.84 82.95 99.8 82.95 103 " +
  "L 82.95 126.64 C 82.95 128.6 81.4 130.14 79.45 130.14 L 44.55 130.14 C 42.6 130.14 41.05 128.6 41.05 126.64 Z";
/**
 * Begins at y = 121, above the torso's lower edge at 130.14. The legs are drawn before the trunk,
 * so the torso hides the joint.
 */
const FOOT_L =
  "M 41.05 121 L 60.25 121 L 60.25 133.4 C 60.25 136.1 58.4 138 55.7 138 L 47.6 138 C 43.7 138 41.05 135.3 41.05 131.4 Z";
/**
 * The inner edge at 82.98 lies just outside the torso's right edge at 82.95. The left flipper is
 * this path mirrored, so a change here changes both.
 */
const FLIPPER_R =
  "M 82.98 105.2 C 82.98 104.8 83.2 104.6 83.6 104.58 L 85.6 104.5 C 88.7 104.4 90.5 106.8 90.66 110.2 " +
  "L 90.78 123.8 C 90.78 127.1 89.2 128.7 86.4 128.7 L 85.2 128.7 C 83.4 128.7 82.98 128.5 82.98 126.6 Z";
const CROWN_LIGHT =
  "M 20.2 53.4 C 22.2 41.6 31.6 33.2 44.2 32.6 L 63 32.4 C 64.4 32.4 65.4 33.2 65.4 34.3 C 65.4 35.4 64.4 36.2 63 36.2 " +
  "L 46 36.5 C 35 37 26.6 43.4 23.6 53.9 C 23.2 55.2 22.3 55.9 21.3 55.7 C 20.4 55.5 20 54.6 20.2 53.4 Z";
const GLASS_LIGHT =
  "M 31 66.6 C 30.2 52.6 38.6 43.6 51 43.5 L 66.5 43.5 C 68.6 43.5 68.8 45.4 66.8 45.7 " +
  "C 57.5 46.7 49.2 47.9 43.4 51.9 C 37.6 55.9 34.3 61 33.3 67 C 33 69 31.1 68.6 31 66.6 Z";
const INK = "#1D2426";

export function glyphSpec(uid: string | number, skin?: unknown): GlyphSpec {
  // The uid keeps the gradients of several drawings in one document apart. With uid 3,
  // paint("glass") gives url(#mox-glass-3), which must match the id built in defs below.
  const paint = (name: string) => `url(#mox-${name}-${uid})`;
  const palette = moxelSkinPalette(skin);
  // The order is the depth. Arms come after the head and so pass in front of it, and the rig
  // stands between the two floor groups. The floor groups and prop-front are empty here and only
  // keep a place at their depth.
  return {
    defs: gradients(palette).map((spec) => ({ ...spec, id: `mox-${spec.id}-${uid}` })),
    body: [
      part("shadow", [rect(18.35, 134.95, 87.3, 9.6, 43.65, paint("shadow"))]),
      part("floor-back"),
      part("rig", [
        part("legs", [
          part("leg-l", [path(FOOT_L, paint("shell-lo"))]),
          part("leg-r", [path(mirrored(FOOT_L), paint("shell-lo"))]),
        ]),
        part("trunk", [
          part("torso", [
            socket("l", paint("limb-l")),
            socket("r", paint("limb-r")),
            path(TORSO, paint("shell-lo")),
            rect(41.05, 103, 41.9, 9, 0, paint("chin")),
          ]),
          head(palette, paint),
          part("arms", [arm("l", paint), arm("r", paint)]),
          part("prop-front"),
        ]),
      ]),
      part("floor-front"),
    ],
  };
}

/**
 * The name must be the id of an entry in gradients, or the fill points to nothing.
 */
type Paint = (name: string) => string;

function head(palette: ClayPalette, paint: Paint): GroupNode {
  // Drawn three times with the same outline: the base colour first, then the light and the shade
  // as translucent layers over it.
  const shell = (fill: string) => rect(13.99, 28, 96.03, 76.82, 28.81, fill);
  const glass = (fill: string) => rect(27.08, 40.22, 69.84, 52.38, 21.83, fill);
  // The two calls mirror each other: 15 on the left, and 124 - 15 - 5.2 = 103.8 on the right.
  const seam = (x: number): LeafNode => ({ ...rect(x, 57.86, 5.2, 23.4, 4.8, INK), o: 0.08 });
  return part("head", [
    shell(paint("shell")),
    shell(paint("light")),
    shell(paint("shade")),
    { ...rect(14.29, 28.3, 95.43, 76.22, 28.51, "none"), stroke: INK, sw: 0.6, so: 0.09 },
    path(CROWN_LIGHT, paint("crown")),
    { ...rect(24.5, 38.6, 75, 57.6, 24.4, "#FFFFFF"), o: 0.28 },
    rect(24.5, 37.64, 75, 57.54, 24.4, "#0A1413"),
    glass(paint("glass")),
    glass(paint("sheen")),
    path(GLASS_LIGHT, paint("gloss")),
    rect(31, 51, 62, 41, 20.5, paint("glow")),
    seam(15),
    seam(103.8),
    part("nub-l", [rect(8.75, 58.56, 10.48, 21.83, 4.5, palette.nubL)]),
    part("nub-r", [rect(104.78, 58.56, 10.48, 21.83, 4.5, palette.nubR)]),
    part("face", [part("eyes", [eye("l", MOXEL_RIG.eyeL), eye("r", MOXEL_RIG.eyeR)])]),
  ]);
}

function eye(side: Side, { x, y }: { x: number; y: number }): GroupNode {
  // The rig gives the eye's centre, and a rect needs its corner: 7.42 and 8.295 are half of 14.84
  // and 16.59.
  const [left, top] = [x - 7.42, y - 8.295].map((value) => Math.round(value * 100) / 100);
  const white = rect(left ?? x, top ?? y, 14.84, 16.59, 5.24, "#F4F6F6");
  // The rect must stay a direct child of the blink group, because the applier clips the lids
  // through the selector "blink > rect".
  return part(`eye-${side}`, [part(`blink-${side}`, [white])]);
}

/** Behind torso and head: covered at rest, it fills the shoulder once the arm swings. */
function socket(side: Side, fill: string): GroupNode {
  // Both sides are measured from the right shoulder, and the left one is mirrored below.
  const { x, y } = MOXEL_RIG.shoulderR;
  // Takes coordinates of the right side. A mirrored rect also needs its width subtracted, because
  // x is its left edge: 82 with a width of 1.2 becomes 124 - 82 - 1.2 = 40.8.
  const at = (left: number, top: number, w: number, h: number, rx: number) =>
    rect(side === "r" ? left : 124 - left - w, top, w, h, rx, fill);
  return part(`socket-${side}`, [
    at(80, 99, 5.53, y - 99, 0),
    at(82, 99, 1.2, 29, 0),
    at(x - 2.7, y - 2.7, 5.4, 5.4, 2.7),
  ]);
}

function arm(side: Side, paint: Paint): GroupNode {
  const grip = side === "l" ? MOXEL_RIG.gripL : MOXEL_RIG.gripR;
  // Moves the origin of the group to the grip, so whatever the hand holds is drawn around 0, 0.
  const transform = `translate(${grip.x} ${grip.y})`;
  const pencil = side === "r" ? drawingPencil(paint) : writingPencil(paint);
  // Two groups share this name, because the flipper lies between them and covers what the fist
  // grips. Whatever moves the hand has to move both.
  const hand = `hand-${side}`;
  return part(`arm-${side}`, [
    part(`reach-${side}`, [
      part(hand, [part(gripOf(side, "back"), [pencil], { transform })], { cls: ["back"] }),
      path(side === "r" ? FLIPPER_R : mirrored(FLIPPER_R), paint(`limb-${side}`)),
      part(hand, [part(gripOf(side, "front"), [], { transform })]),
    ]),
  ]);
}

function drawingPencil(paint: Paint): GroupNode {
  const { rot, len } = solvePencil();
  return part("pencil", [part("pencil-rig", pencil(len, paint), { transform: held(rot) })]);
}
/**
 * Angle and length come straight from the writing rig, whereas the drawing pencil's are solved.
 * The extra class tells the two pencils apart, since both groups are named "pencil".
 */
function writingPencil(paint: Paint): GroupNode {
  const { rot0, pencil: len } = MOXEL_WRITE_RIG;
  const rig = part("pencil-w-rig", pencil(len, paint), { transform: held(rot0) });
  return part("pencil", [rig], { cls: ["pencil-w"] });
}
/** Centred on the arm's line, and gripped a little below the eraser. */
function held(degrees: number): string {
  // The shift applies first and the rotation second. The point 3, 10 of the pencil, which is 6
  // wide, lands on the origin, so the pencil turns about the grip and not about its corner.
  return `rotate(${degrees}) translate(-3 -10)`;
}

/**
 * The length counts from the grip at y = 10, not from the eraser's top. A length of 30 puts the
 * tip at 40 and the start of the cone at 32, which leaves a painted shaft of 22.
 */
function pencil(length: number, paint: Paint): LeafNode[] {
  const tip = tidy(10 + length);
  const cone = tidy(tip - 8);
  // Later shapes cover earlier ones. The lead keeps to the cone's slope: 3.2 above the tip, the
  // half width is 3 × 3.2 / 8 = 1.2, hence 1.8 to 4.2.
  return [
    rect(0, 0, 6, 6, 2, "#D76F6E"),
    rect(0, 0.8, 6, 1.6, 0.8, "#E39492"),
    rect(0, 5, 6, 5, 0, "#C8CDD1"),
    rect(0, 6.3, 6, 0.8, 0, "#AAB1B6"),
    rect(0, 8, 6, 0.8, 0, "#AAB1B6"),
    rect(0, 10, 6, tidy(cone - 10), 0, paint("pencil")),
    path(`M 0 ${cone} L 6 ${cone} L 3 ${tip} Z`, "#E5A272"),
    path(`M 1.8 ${tidy(tip - 3.2)} L 4.2 ${tidy(tip - 3.2)} L 3 ${tip} Z`, "#2A2A2A"),
  ];
}

function part(
  g: string,
  children: readonly GlyphNode[] = [],
  more: Pick<GroupNode, "cls" | "transform"> = {},
): GroupNode {
  return { g, ...more, children };
}
function rect(x: number, y: number, w: number, h: number, rx: number, fill: string): LeafNode {
  // A square corner leaves rx out altogether.
  const corner = rx > 0 ? { rx: tidy(rx) } : {};
  return { tag: "rect", x: tidy(x), y: tidy(y), w: tidy(w), h: tidy(h), ...corner, fill };
}
function path(d: string, fill: string): LeafNode {
  return { tag: "path", d, fill };
}

/** Mirrors path data about the character's centre line. */
function mirrored(d: string): string {
  // Every "x y" pair has its x replaced, so 82.98 105.2 becomes 41.02 105.2. This needs absolute
  // commands whose numbers all come in such pairs. H, V, A or relative commands would come out
  // wrong.
  return d.replaceAll(/(-?[\d.]+) (-?[\d.]+)/g, (_, x: string, y: string) => {
    return `${tidy(124 - Number(x))} ${y}`;
  });
}
function tidy(value: number): number {
  // Four decimals are enough for the drawing and keep floating point noise out of the path text.
  return Math.round(value * 10_000) / 10_000;
}

/** Light falls on Moxel from the upper left. */
function gradients(palette: ClayPalette): GradientSpec[] {
  const { shell, shellLo, limbL, limbR } = palette;
  const white = "#FFFFFF";
  // The ids are bare, and glyphSpec adds the prefix and the uid. Torso and feet share "shell-lo"
  // in glyph units, so its colours run on from one to the other. Fractions of the box would start
  // the gradient anew in each shape. The same holds for a socket and its flipper.
  return [
    {
      id: "crown",
      from: [0, 0.4],
      to: [1, 0.1],
      stops: [
        [0, white, 0.5],
        [0.35, white, 0.82],
        [1, white, 0.06],
      ],
    },
    {
      id: "shell",
      from: [0.12, 0],
      to: [0.86, 1],
      stops: [
        [0, shell[0]],
        [0.42, shell[1]],
        [1, shell[2]],
      ],
    },
    {
      id: "shell-lo",
      units: "user",
      from: [44, 100],
      to: [80, 138],
      stops: [
        [0, shellLo[0]],
        [0.5, shellLo[1]],
        [1, shellLo[2]],
      ],
    },
    { id: "limb-l", units: "user", from: [34, 105], to: [41, 129], stops: ends(limbL) },
    { id: "limb-r", units: "user", from: [83, 105], to: [90, 129], stops: ends(limbR) },
    {
      id: "pencil",
      from: [0, 0],
      to: [1, 0],
      stops: [
        [0, "#FFD768"],
        [0.42, "#FFC334"],
        [1, "#E9A512"],
      ],
    },
    {
      id: "glass",
      from: [0.1, 0],
      to: [0.8, 1],
      stops: [
        [0, "#2E3A38"],
        [0.5, "#182726"],
        [1, "#0A1413"],
      ],
    },
    {
      id: "gloss",
      from: [0, 0.7],
      to: [1, 0],
      stops: [
        [0, white, 0.06],
        [0.4, white, 0.26],
        [1, white, 0.03],
      ],
    },
    glow("light", [0.27, 0.1], 0.62, [
      [0, white, 0.34],
      [1, white, 0],
    ]),
    glow("shade", [0.42, 0.34], 0.82, [
      [0.62, INK, 0],
      [1, INK, 0.2],
    ]),
    glow("sheen", [0.3, 0.08], 0.7, [
      [0, "#7FB2B0", 0.3],
      [1, "#7FB2B0", 0],
    ]),
    glow("glow", [0.5, 0.5], 0.5, [
      [0, "#BFEFEA", 0.2],
      [0.5, "#BFEFEA", 0.08],
      [1, "#BFEFEA", 0],
    ]),
    {
      id: "chin",
      units: "user",
      from: [62, 104],
      to: [62, 112],
      stops: [
        [0, INK, 0.2],
        [1, INK, 0],
      ],
    },
    glow("shadow", [0.5, 0.5], 0.5, [
      [0, INK, 0.32],
      [0.6, INK, 0.13],
      [1, INK, 0],
    ]),
  ];
}
function ends([lit, shaded]: readonly [string, string]): Stop[] {
  return [
    [0, lit],
    [1, shaded],
  ];
}
/**
 * Without units, centre and radius are fractions of the painted box. In "shade" the first stop at
 * 0.62 is fully transparent, so the ink darkens only the outer part of the radius.
 */
function glow(id: string, c: readonly [number, number], r: number, stops: Stop[]): GradientSpec {
  return { type: "radial", id, c, r, stops };
}
