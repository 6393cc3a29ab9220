/**
 * NAME     paint: turns the laid-out desktop into HTML
 * PURPOSE  The browser only draws boxes and text at given positions. It does no layout.
 * SCOPE    pageHtml (once per display), paintDisplay (on every change).
 */
import type { LaidDesktop } from "./frame.ts";
import type { Rect } from "../scene.ts";
import { intersect, type Paint } from "./layout-result.ts";
import { hasKnownWidths, textStyles } from "./text-metrics.ts";

/** `fonts` are data URLs, so the page makes no requests. */
export function pageHtml(fonts: { latin: string; more: string; terminal: string }): string {
  // Each text style becomes a class that markup refers to by the same name: `small` gives
  // `.t-small` with the font 600 12px/16px in Desk. A style renamed in textStyles is thereby
  // renamed in both places.
  const types = Object.entries(textStyles).map(
    ([name, { size, line, weight }]) =>
      `.t-${name}{font:${weight} ${size}px/${line}px ${name === "terminal" ? "Terminal,monospace" : "Desk,sans-serif"}}`,
  );
  // The short tags each have one role in markup: `i` is a plain box, `b` clips its content, `u` is
  // a line of text and `s` a coloured run within it. The absolute position is what makes the left
  // and top values count.
  return `<!doctype html><meta charset="utf-8"><style>
@font-face{font-family:Desk;font-weight:100 900;src:url(${fonts.latin});unicode-range:U+0000-00FF,U+2000-206F,U+20AC,U+2122}
@font-face{font-family:Desk;font-weight:100 900;src:url(${fonts.more});unicode-range:U+0100-02BA,U+1E00-1E9F}
@font-face{font-family:Terminal;src:url(${fonts.terminal})}
html,body{margin:0;overflow:hidden}
i,b,u{position:absolute;display:block;font-style:normal;text-decoration:none}
s{text-decoration:none}
u{white-space:pre;text-rendering:geometricPrecision;font-variant-ligatures:none;-webkit-font-smoothing:antialiased;transform-origin:0 0}
b{overflow:hidden}
${types.join("\n")}
</style><body><script>
// Letters that the typeface lacks come from another one; they are fitted into the room the layout gave them.
window.draw = async (html) => {
  document.body.innerHTML = html;
  await document.fonts.ready;
  for (const text of document.querySelectorAll("[data-fit]"))
    text.style.transform = "scaleX(" + text.dataset.fit / text.getBoundingClientRect().width + ")";
};
// A page that shows the desktop in a frame posts the HTML.
addEventListener("message", ({ data, origin }) => origin === location.origin && draw(data));
</script>`;
}

/** No shadow and no line of text reaches farther out of its box, in points. */
const REACH = 120;

/** Leaves out what lies on other displays, so that a change there does not count as one here. */
export function paintDisplay(desk: LaidDesktop, display: Rect): string {
  // The notch is recognised only as the first window. It is taken out here so that it can be
  // painted after the bar; without it, the null fills its place and the whole list stays in
  // `others`.
  const [notch, ...others] =
    desk.windows[0]?.data.id === "notch" ? desk.windows : [null, ...desk.windows];
  // Later entries cover earlier ones, since nothing sets a z-index. The windows are reversed
  // because the first in the list has to end up on top, and an open menu comes last to cover
  // everything.
  const all: Paint[] = [
    ...desk.wallpaper,
    ...others.toReversed().flatMap((window) => window?.layout.paint ?? []),
    ...desk.bar.paint,
    ...(notch?.layout.paint ?? []),
    ...(desk.menu?.paint ?? []),
  ];
  const near = {
    x: display.x - REACH,
    y: display.y - REACH,
    width: display.width + 2 * REACH,
    height: display.height + 2 * REACH,
  };
  // A text paint has no height of its own. One point is enough for the test, because `near` is
  // already widened by REACH on each side.
  const boxOf = (paint: Paint) =>
    paint.is === "text" ? { ...paint.at, width: paint.width, height: 1 } : paint.at;
  return all
    .filter((paint) => intersect(boxOf(paint), near))
    .map((paint) => markup(paint, display))
    .join("");
}

const round = (n: number) => Math.round(n * 100) / 100;

/**
 * Positions are relative to `from`, which is the display at the top level and the clip's own box
 * inside a clip. With the display at 0, a clip at x 100 gets left 100, and a child at x 130 gets
 * left 30.
 */
function markup(paint: Paint, from: { x: number; y: number }): string {
  const left = round(paint.at.x - from.x);
  const top = round(paint.at.y - from.y);
  if (paint.is === "text") {
    // Only text with a character missing from the width table is marked for scaling. If the layout
    // gave it 62 and the browser draws it 50 wide, `draw` stretches it by 1.24.
    const fit = hasKnownWidths(paint.text) ? "" : ` data-fit="${round(paint.width)}"`;
    return `<u class="t-${paint.type}" style="left:${left}px;top:${top}px;color:${paint.ink}"${fit}>${coloured(paint)}</u>`;
  }
  const { width, height } = paint.at;
  const radius = paint.radius ? `;border-radius:${paint.radius}px` : "";
  const place = `left:${left}px;top:${top}px;width:${round(width)}px;height:${round(height)}px${radius}`;
  if (paint.is === "clip")
    return `<b style="${place}">${paint.paint.map((inner) => markup(inner, paint.at)).join("")}</b>`;
  if (paint.is === "svg") {
    const svg = paint.svg.startsWith("<svg")
      ? paint.svg
      : `<svg width="${width}" height="${height}">${paint.svg}</svg>`;
    return `<b style="${place}">${svg}</b>`;
  }
  // The edge is an inset shadow instead of a border, so it adds nothing to the laid-out width and
  // height.
  const edge = paint.edge ? `inset 0 0 0 1px ${paint.edge}` : "";
  const shadows = [edge, paint.shadow].filter(Boolean).join(",");
  return `<i style="${place}${paint.fill ? `;background:${paint.fill}` : ""}${shadows ? `;box-shadow:${shadows}` : ""}"></i>`;
}

/**
 * The inks must be in ascending order and must not overlap, because `done` marks how far the text
 * has been written. For "let x" with one ink from 0 to 3, "let" is coloured and " x" follows
 * plain.
 */
function coloured({ text, inks = [] }: Extract<Paint, { is: "text" }>): string {
  let done = 0;
  const parts = inks.map(({ start, end, ink }) => {
    const before = escape(text.slice(done, start));
    done = end;
    return `${before}<s style="color:${ink}">${escape(text.slice(start, end))}</s>`;
  });
  return parts.join("") + escape(text.slice(done));
}

function escape(text: string): string {
  // The ampersand goes first; otherwise the one in a freshly written `&lt;` would be escaped
  // again.
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
}
