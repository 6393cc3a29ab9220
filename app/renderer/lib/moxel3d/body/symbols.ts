/**
 * NAME     symbols: the small pictures beside Moxel's head or hand
 * PURPOSE  Shows a clip's exclamation mark, bulb, notes and the like.
 * SCOPE    Exports createSymbols.
 * NOTES    Each kind is painted once. Coordinates in the paintings are fractions of the canvas.
 */
import type { CanvasTexture, Object3D, Scene, Vector3 } from "three";
import { MOXEL_SKINS } from "../../moxel/character/index.ts";
import type { Library } from "../library.ts";
import type { Anchor, ShownSymbol, SymbolKind } from "../rig/index.ts";
import { EASE } from "../rig/sampling.ts";

/**
 * The sprites are made once and shared out again in each frame. With ten symbols to draw at once,
 * the last two do not show.
 */
const POOL = 8;
const PIXELS = 128;
const INK = "#262624";
const PAPER = "#F7F6F3";
/** Toward the viewer, in front of the head. */
const FRONT = 0.3;
/**
 * How far a symbol climbs while `u` goes from 0 to 1. At a hand it is also the step sideways, to
 * the left for `l` and to the right for `r`.
 */
const RISE = 0.14;

/** From the centre of the head. */
const PLACES = new Map<Anchor, readonly [x: number, y: number]>([
  ["headL", [-0.64, 0.42]],
  ["headR", [0.64, 0.42]],
  ["above", [0, 0.68]],
  ["chest", [0, -0.45]],
  ["feet", [0.3, -0.9]],
]);
const BESIDE_HEAD = [0.4, 0.56] as const;
const SIZES: Partial<Record<SymbolKind, number>> = { sparkle: 0.22, question: 0.38, exclaim: 0.38 };

export interface SymbolsOptions {
  scene: Scene;
  head: Object3D;
  /** Writes the palm's place in the scene into `out`. */
  palmAt: (side: "l" | "r", out: Vector3) => Vector3;
}

export type Symbols = ReturnType<typeof createSymbols>;

export function createSymbols(T: Library, { scene, head, palmAt }: SymbolsOptions) {
  // Null marks a kind that could not be painted, so that it is not tried again. A kind that is not
  // in the map has not been tried yet.
  const textures = new Map<SymbolKind, CanvasTexture | null>();
  const at = new T.Vector3();
  const sprites = Array.from({ length: POOL }, () => {
    // Without the depth test, and with a render order above the default, a symbol is drawn over
    // the figure even where a part of it is nearer.
    const material = new T.SpriteMaterial({ depthTest: false, toneMapped: false });
    const sprite = new T.Sprite(material);
    sprite.visible = false;
    sprite.renderOrder = 5;
    scene.add(sprite);
    return sprite;
  });

  function textureOf(kind: SymbolKind): CanvasTexture | null {
    const known = textures.get(kind);
    if (known !== undefined) return known;
    const texture = paintSymbol(T, kind);
    textures.set(kind, texture);
    return texture;
  }

  // Hides the whole pool, then gives one sprite to each symbol in turn. `used` rises only when a
  // sprite is taken, so a kind without a texture costs no place in the pool.
  function draw(symbols: readonly ShownSymbol[], mainHand: "l" | "r"): void {
    for (const sprite of sprites) sprite.visible = false;
    let used = 0;
    for (const { sym, at: place, u } of symbols) {
      const map = textureOf(sym);
      const sprite = map && sprites[used];
      if (!sprite) continue;
      used++;
      if (place === "hand" || place === "handL" || place === "handR") {
        const side = place === "hand" ? mainHand : place === "handL" ? "l" : "r";
        palmAt(side, at).add(
          sprite.position.set(side === "l" ? -RISE : RISE, 0.1 + RISE * u, FRONT),
        );
      } else {
        const [x, y] = PLACES.get(place) ?? BESIDE_HEAD;
        // The sprite's own position holds the offset for a moment and takes the sum further down,
        // which saves a vector. The offset is added along the scene's axes, so the symbol does not
        // swing round when the head turns. The head's world matrix is read as it stands and must
        // be up to date.
        at.setFromMatrixPosition(head.matrixWorld).add(sprite.position.set(x, y + RISE * u, FRONT));
      }
      // Opacity stays full until 0.8 and reaches nothing at 1: at `u` 0.9 it is 0.5.
      const fade = u > 0.8 ? 1 - (u - 0.8) / 0.2 : 1;
      const pop = u < 0.16 ? EASE.outBack(u / 0.16) : 1;
      sprite.position.copy(at);
      sprite.scale.setScalar((SIZES[sym] ?? 0.32) * pop);
      sprite.material.map = map;
      sprite.material.opacity = fade;
      // A symbol that has faded out is hidden, so `shown` leaves it out as well.
      sprite.visible = fade > 0.01;
    }
  }

  return {
    draw,
    /** The symbols that show now, as centres and half sizes. */
    shown: () =>
      sprites
        .filter(({ visible }) => visible)
        .map(({ position, scale }) => ({
          x: position.x,
          y: position.y,
          z: position.z,
          r: scale.x / 2,
        })),
    dispose: () => textures.forEach((texture) => texture?.dispose()),
  };
}

function paintSymbol(T: Library, kind: SymbolKind): CanvasTexture | null {
  if (typeof document === "undefined") return null;
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = PIXELS;
  const g = canvas.getContext("2d");
  if (!g) return null;
  // Scales coordinates and line widths alike, so the paintings do not depend on PIXELS.
  g.scale(PIXELS, PIXELS);
  g.lineJoin = g.lineCap = "round";
  PAINTINGS[kind](g);
  const texture = new T.CanvasTexture(canvas);
  texture.colorSpace = T.SRGBColorSpace;
  return texture;
}

type Brush = CanvasRenderingContext2D;

const PAINTINGS: Readonly<Record<SymbolKind, (g: Brush) => void>> = {
  heart(g) {
    g.moveTo(0.5, 0.8);
    g.bezierCurveTo(0.1, 0.5, 0.18, 0.16, 0.5, 0.33);
    g.bezierCurveTo(0.82, 0.16, 0.9, 0.5, 0.5, 0.8);
    outlined(g, MOXEL_SKINS.coral, 0.035);
  },
  bulb(g) {
    // Runs from the lower left over the top to the lower right. The two lines after it close the
    // gap with a neck.
    g.arc(0.5, 0.4, 0.22, 0.78 * Math.PI, 2.22 * Math.PI);
    g.lineTo(0.59, 0.7);
    g.lineTo(0.41, 0.7);
    g.closePath();
    outlined(g, MOXEL_SKINS.yellow, 0.032);
    // Without a new path, the grey of the base would also fill the glass.
    g.beginPath();
    g.rect(0.4, 0.71, 0.2, 0.12);
    outlined(g, "#C9CDD0", 0.03);
  },
  question(g) {
    g.arc(0.5, 0.33, 0.15, 1.05 * Math.PI, 2.35 * Math.PI);
    g.quadraticCurveTo(0.5, 0.5, 0.5, 0.6);
    mark(g, INK);
  },
  exclaim(g) {
    g.moveTo(0.5, 0.16);
    g.lineTo(0.5, 0.6);
    mark(g, MOXEL_SKINS.coral);
  },
  sweat(g) {
    g.moveTo(0.5, 0.16);
    g.bezierCurveTo(0.58, 0.36, 0.74, 0.5, 0.7, 0.66);
    g.arc(0.5, 0.64, 0.2, 0.1, Math.PI - 0.1);
    g.bezierCurveTo(0.26, 0.5, 0.42, 0.36, 0.5, 0.16);
    g.closePath();
    outlined(g, "#7FF3E8", 0.03);
  },
  sparkle(g) {
    // Even corners lie 0.42 from the centre and odd ones 0.1, which gives four points. The quarter
    // turn back puts the first at the top.
    for (let i = 0; i < 8; i++) {
      const angle = (i / 8) * 2 * Math.PI - Math.PI / 2;
      const r = i % 2 === 0 ? 0.42 : 0.1;
      g.lineTo(0.5 + r * Math.cos(angle), 0.5 + r * Math.sin(angle));
    }
    g.closePath();
    outlined(g, MOXEL_SKINS.yellow, 0.03);
  },
  notes(g) {
    haloed(g, 0.05);
    for (const [x, y, s] of [
      [0.36, 0.72, 0.9],
      [0.66, 0.56, 0.7],
    ] as const) {
      g.beginPath();
      g.ellipse(x, y, 0.13 * s, 0.095 * s, -0.4, 0, 2 * Math.PI);
      g.fill();
      g.beginPath();
      g.moveTo(x + 0.115 * s, y - 0.03 * s);
      g.lineTo(x + 0.115 * s, y - 0.5 * s);
      g.quadraticCurveTo(x + 0.3 * s, y - 0.42 * s, x + 0.28 * s, y - 0.26 * s);
      g.stroke();
    }
  },
  zzz(g) {
    haloed(g, 0.06);
    for (const [x, y, s] of [
      [0.3, 0.7, 0.11],
      [0.55, 0.46, 0.085],
      [0.75, 0.26, 0.065],
    ] as const) {
      g.beginPath();
      g.moveTo(x - s, y - s);
      g.lineTo(x + s, y - s);
      g.lineTo(x - s, y + s);
      g.lineTo(x + s, y + s);
      g.stroke();
    }
  },
};

/** Fills the path inside an ink line with a light halo. */
function outlined(g: Brush, fill: string, width: number): void {
  // The pale line goes down first. The fill covers its inner half and the ink line its middle, so
  // 0.6 of `width` shows outside: for the heart 0.021 of the canvas, or about 2.7 of its 128
  // pixels.
  g.lineWidth = 2.2 * width;
  g.strokeStyle = PAPER;
  g.stroke();
  g.fillStyle = fill;
  g.fill();
  g.lineWidth = width;
  g.strokeStyle = INK;
  g.stroke();
}

/** Strokes the path of a question or exclamation mark, and adds its dot. */
function mark(g: Brush, color: string): void {
  for (const [style, width, dot] of [
    [PAPER, 0.18, 0.085],
    [color, 0.115, 0.06],
  ] as const) {
    g.strokeStyle = g.fillStyle = style;
    g.lineWidth = width;
    g.stroke();
    // The dot has a path of its own, because the second, coloured pass must still find the stroke
    // as the current path.
    const point = new Path2D();
    point.arc(0.5, 0.8, dot, 0, 2 * Math.PI);
    g.fill(point);
  }
}

function haloed(g: Brush, width: number): void {
  g.fillStyle = g.strokeStyle = INK;
  g.lineWidth = width;
  g.shadowColor = PAPER;
  // The canvas scale does not act on a shadow's blur, so it is turned into pixels here: 0.05
  // becomes 6.4.
  g.shadowBlur = width * PIXELS;
}
