/**
 * NAME     markup: Moxel's drawing as the text of one SVG element
 * PURPOSE  A page can place Moxel anywhere by inserting the markup.
 * SCOPE    markup; attributesOf and gradientElement for a page that builds the SVG element by
 *          element
 */
import { type GlyphNode, glyphSpec, type GradientSpec, type LeafNode } from "./glyph-spec.ts";
import { MOXEL_GLYPH_VB, MOXEL_SHELL_W } from "./rig.ts";

export interface MarkupOptions {
  /** Must be unique per drawing in a page, or drawings share their gradients. */
  uid?: string | number | null;
  skin?: unknown;
  /** Its width in pixels. */
  size?: number | null;
  /** The accessible name. */
  title?: string | null;
  /** Keeps the pencils, stowed until a cursor's class brings one out. */
  pencil?: boolean;
}

/**
 * Shared by all calls in this module and raised only when a call brings no uid, which gives m1, m2
 * and so on.
 */
let unnamed = 0;

/**
 * Builds the whole drawing as a string and touches no page. The uid goes to glyphSpec.
 */
export function markup(options: MarkupOptions = {}): string {
  const uid = String(options.uid ?? `m${++unnamed}`);
  const { defs, body } = glyphSpec(uid, options.skin);
  const { x, y, w, h } = MOXEL_GLYPH_VB;
  // The height follows from the width by the view box's proportions, so a size never distorts the
  // drawing. In a box twice as wide as tall, a size of 100 gives a height of 50.
  const width = options.size ?? MOXEL_SHELL_W;
  const label = quoted(options.title ?? "Moxel");
  const keep = options.pencil === true;
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${x} ${y} ${w} ${h}" width="${width}" height="${(width * h) / w}" ` +
    `role="img" aria-label="${label}"><defs>${defs.map(gradient).join("")}</defs>` +
    `${body.map((node) => element(node, keep)).join("")}</svg>`
  );
}

/**
 * Calls itself for the children of a group. A leaf is known by having no g field.
 */
function element(node: GlyphNode, keepPencils: boolean): string {
  if (!("g" in node)) return `<${node.tag}${written(attributesOf(node))}/>`;
  // Drops the group with everything inside it.
  if (node.g === "pencil" && !keepPencils) return "";
  const attributes: Attribute[] = [["class", classesOf(node)]];
  if (node.transform) attributes.push(["transform", node.transform]);
  const inside = node.children.map((child) => element(child, keepPencils)).join("");
  return `<g${written(attributes)}>${inside}</g>`;
}

export type Attribute = readonly [name: string, value: string];

export function classesOf({ g, cls = [] }: { g: string; cls?: readonly string[] }): string {
  return [g, ...cls].map((name) => `moxel-${name}`).join(" ");
}

/**
 * The left name is the field of a leaf, the right one the SVG attribute. A field missing from this
 * table is never written, and the order here is the order in the output.
 */
const ATTRIBUTES = [
  ["d", "d"],
  ["x", "x"],
  ["y", "y"],
  ["w", "width"],
  ["h", "height"],
  ["rx", "rx"],
  ["fill", "fill"],
  ["stroke", "stroke"],
  ["sw", "stroke-width"],
  ["cap", "stroke-linecap"],
  ["so", "stroke-opacity"],
  ["o", "opacity"],
  ["transform", "transform"],
] as const;

export function attributesOf(leaf: LeafNode): Attribute[] {
  return ATTRIBUTES.flatMap(([field, name]) => {
    // Only undefined is left out. A zero is a real value: an o of 0 becomes an opacity of 0.
    const value = leaf[field];
    return value === undefined ? [] : [[name, String(value)] as const];
  });
}

export interface GradientElement {
  tag: "radialGradient" | "linearGradient";
  attributes: Attribute[];
  stops: Attribute[][];
}

/**
 * Returns plain data, which gradient below turns into text and a page can turn into elements, so
 * both ways draw the same gradient.
 */
export function gradientElement(spec: GradientSpec): GradientElement {
  const stops = spec.stops.map(([offset, color, opacity]): Attribute[] => [
    ["offset", String(offset)],
    ["stop-color", color],
    ...(opacity === undefined ? [] : [["stop-opacity", String(opacity)] as const]),
  ]);
  if (spec.type === "radial") {
    const [cx, cy] = spec.c.map(percent);
    return {
      tag: "radialGradient",
      attributes: [
        ["id", spec.id],
        ["cx", cx ?? ""],
        ["cy", cy ?? ""],
        ["r", percent(spec.r)],
      ],
      stops,
    };
  }
  // User units keep the numbers as they are and must be declared, because SVG otherwise measures a
  // gradient against the box of the shape that it fills.
  const inUnits = spec.units === "user";
  // map also passes an index, so percent must keep ignoring a second argument.
  const [x1, y1, x2, y2] = [...spec.from, ...spec.to].map(inUnits ? String : percent);
  return {
    tag: "linearGradient",
    attributes: [
      ["id", spec.id],
      ...(inUnits ? [["gradientUnits", "userSpaceOnUse"] as const] : []),
      ["x1", x1 ?? ""],
      ["y1", y1 ?? ""],
      ["x2", x2 ?? ""],
      ["y2", y2 ?? ""],
    ],
    stops,
  };
}

function gradient(spec: GradientSpec): string {
  const { tag, attributes, stops } = gradientElement(spec);
  const inside = stops.map((stop) => `<stop${written(stop)}/>`).join("");
  return `<${tag}${written(attributes)}>${inside}</${tag}>`;
}

/**
 * Each attribute brings its own leading space, so the result can directly follow a tag name, and
 * an empty list adds nothing.
 */
function written(attributes: readonly Attribute[]): string {
  return attributes.map(([name, value]) => ` ${name}="${quoted(value)}"`).join("");
}
function quoted(value: string): string {
  return value.replaceAll('"', "&quot;");
}
/**
 * Keeps two decimals: 0.125 gives 12.5% and 0.33333 gives 33.33%.
 */
function percent(fraction: number): string {
  return `${Math.round(fraction * 10_000) / 100}%`;
}
