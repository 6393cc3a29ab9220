/**
 * NAME     shapes: the colours and primitives that Moxel's props are drawn with
 * PURPOSE  Every prop gets the same vinyl surface as the character, lit from the upper left.
 * SCOPE    Functions from numbers to SVG markup, in glyph units. Pure.
 * NOTES    `box`, `ball`, `oval` and `shape` are lit solids. `flat`, `dot`, `patch` and `line` are
 *          details on them.
 */
export const INK = "#262B2D";
export const SLATE = "#566168";
export const STEEL = "#B9C2C8";
export const CREAM = "#FFF9EC";
export const CORAL = "#FF7A63";
export const RED = "#E5483D";
export const ORANGE = "#FF9F2E";
export const YELLOW = "#FCD13C";
export const GREEN = "#57B85A";
export const PINE = "#2F8A57";
export const TEAL = "#3DDFCF";
export const SKY = "#9CD8F7";
export const BLUE = "#3F93E8";
export const PURPLE = "#8466C6";
export const PINK = "#FFA9C0";
export const WOOD = "#DDA566";
export const BROWN = "#8D5A36";

/** Identical wherever it is repeated, so it does not matter which copy a page resolves. */
export const LIGHT_DEFS =
  '<defs><linearGradient id="mw-light" x1=".2" y1="0" x2=".75" y2="1">' +
  '<stop stop-color="#fff" stop-opacity=".36"/><stop offset=".42" stop-color="#fff" stop-opacity="0"/>' +
  `<stop offset=".55" stop-color="${INK}" stop-opacity="0"/><stop offset="1" stop-color="${INK}" stop-opacity=".17"/>` +
  "</linearGradient></defs>";

export function box(x: number, y: number, w: number, h: number, r: number, fill: string): string {
  return solid(`rect x="${x}" y="${y}" width="${w}" height="${h}" rx="${r}"`, fill);
}
export function ball(cx: number, cy: number, r: number, fill: string): string {
  return solid(`circle cx="${cx}" cy="${cy}" r="${r}"`, fill);
}
export function oval(cx: number, cy: number, rx: number, ry: number, fill: string): string {
  return solid(`ellipse cx="${cx}" cy="${cy}" rx="${rx}" ry="${ry}"`, fill);
}
export function shape(d: string, fill: string): string {
  return solid(`path d="${d}" stroke-linejoin="round"`, fill);
}

export function flat(x: number, y: number, w: number, h: number, r: number, fill: string): string {
  return `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="${r}" fill="${fill}"/>`;
}
export function dot(cx: number, cy: number, r: number, fill: string): string {
  return `<circle cx="${fixed(cx)}" cy="${fixed(cy)}" r="${fixed(r)}" fill="${fill}"/>`;
}
export function ring(cx: number, cy: number, r: number, colour: string, width: number): string {
  return `<circle cx="${cx}" cy="${cy}" r="${fixed(r)}" fill="none" stroke="${colour}" stroke-width="${width}"/>`;
}
export function patch(d: string, fill: string): string {
  return `<path d="${d}" fill="${fill}"/>`;
}
export function line(d: string, colour: string, width: number): string {
  return `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
}

/** Puts a drawing made around the origin at a point, turned and scaled. */
export function place(x: number, y: number, inner: string, degrees = 0, scale = 1): string {
  return `<g transform="translate(${x} ${y}) rotate(${degrees}) scale(${scale})">${inner}</g>`;
}

/** A node that the track of the same name moves, turning about (x, y). */
export function part(name: string, x: number, y: number, ...inner: string[]): string {
  return pivoted(`mw-${name}`, x, y, inner.join(""));
}

/** The moving group has no transform attribute, which an animation would replace. */
export function pivoted(className: string, x: number, y: number, inner: string): string {
  return place(x, y, `<g class="mw-part ${className}">${place(-x, -y, inner)}</g>`);
}

export function sparkle(x: number, y: number, r: number, fill = YELLOW): string {
  return place(x, y, patch("M0-1Q.2-.2 1 0Q.2 .2 0 1Q-.2 .2-1 0Q-.2-.2 0-1Z", fill), 0, r);
}

export function note(x: number, y: number, colour: string): string {
  return place(x, y, dot(0, 0, 4.2, colour) + line("M3.1 0V-14q2 4 6.5 5", colour, 2.4));
}

/** Two wisps that the track `steam` lifts. */
export function steam(x: number, y: number): string {
  return part(
    "steam",
    x,
    y,
    place(x, y, line("M-4 0q-3-3 0-6t0-6M4 0q-3-3 0-6t0-6", "#D5DCE0", 2)),
  );
}

export function headphones(colour: string): string {
  return (
    line("M9 62C6 8 118 8 115 62", SLATE, 6) +
    line("M38 26.5Q62 17 86 26.5", colour, 8) +
    [0, 106].map((x) => box(x, 52, 18, 35, 8.5, colour)).join("") +
    [14, 104].map((x) => box(x, 54, 6, 31, 3, SLATE)).join("")
  );
}

export function fixed(value: number): string {
  return String(Number(value.toFixed(2)));
}

/** The faint edge keeps a pale prop visible on a pale page. */
function solid(element: string, fill: string): string {
  return (
    `<${element} fill="${fill}"/>` +
    `<${element} fill="url(#mw-light) none" stroke="${INK}" stroke-opacity="${fill === CREAM ? 0.42 : 0.2}" stroke-width=".7"/>`
  );
}
