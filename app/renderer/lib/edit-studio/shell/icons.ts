/**
 * NAME     icons: the Studio's line drawings, by name
 */
import { makeSvg } from "#page/lib/dom/make.ts";

/** Lines on a 16 × 16 grid. Those after the "|" are filled too. */
const ICONS: ReadonlyMap<string, string> = new Map([
  [
    "film",
    "M4 2.5h8a2.2 2.2 0 0 1 2.2 2.2v6.6a2.2 2.2 0 0 1-2.2 2.2H4a2.2 2.2 0 0 1-2.2-2.2V4.7A2.2 2.2 0 0 1 4 2.5zM5 2.5v11M11 2.5v11M1.8 8H5M11 8h3.2",
  ],
  [
    "cut",
    "M2.1 11.8a2.1 2.1 0 1 0 4.2 0a2.1 2.1 0 1 0-4.2 0M9.7 11.8a2.1 2.1 0 1 0 4.2 0a2.1 2.1 0 1 0-4.2 0M5.5 10L11.5 2M10.5 10L4.5 2",
  ],
  [
    "captions",
    "M3.7 3h8.6a2.2 2.2 0 0 1 2.2 2.2v5.6a2.2 2.2 0 0 1-2.2 2.2H3.7a2.2 2.2 0 0 1-2.2-2.2V5.2A2.2 2.2 0 0 1 3.7 3zM4.5 10h4M11 10h.5M4.5 7.3h.5M7.5 7.3h4",
  ],
  ["titles", "M3 4.8V3h10v1.8M8 3v10M6 13h4"],
  ["zoom", "M2.2 7a4.8 4.8 0 1 0 9.6 0a4.8 4.8 0 1 0-9.6 0M10.6 10.6L14 14M5.2 7h3.6M7 5.2v3.6"],
  ["sound", "M2 7v2M5 4.5v7M8 2.2v11.6M11 5.5v5M14 7v2"],
  [
    "music",
    "M2.3 12a1.9 1.9 0 1 0 3.8 0a1.9 1.9 0 1 0-3.8 0M9.7 10.6a1.9 1.9 0 1 0 3.8 0a1.9 1.9 0 1 0-3.8 0M6.1 12V3.8l7.4-1.6v8.4",
  ],
  ["colour", "M8 1.8c2.6 2.9 4.4 5.2 4.4 7.8a4.4 4.4 0 0 1-8.8 0C3.6 7 5.4 4.7 8 1.8z"],
  ["skin", "M2 8a6 6 0 1 0 12 0a6 6 0 1 0-12 0M6 6.5v.3M10 6.5v.3M5.8 9.8c1.2 1.3 3.2 1.3 4.4 0"],
  [
    "broll",
    "M3.8 5.5h5.5a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2H3.8a2 2 0 0 1-2-2v-4a2 2 0 0 1 2-2zM5 2.5h7.2a2 2 0 0 1 2 2v6",
  ],
  [
    "clips",
    "M6.2 1.8h3.6A2.2 2.2 0 0 1 12 4v8a2.2 2.2 0 0 1-2.2 2.2H6.2A2.2 2.2 0 0 1 4 12V4a2.2 2.2 0 0 1 2.2-2.2zM7.2 6.5v3L9.4 8z",
  ],
  ["brand", "M3.8 3.8a2 2 0 0 1 2-2h4.4a2 2 0 0 1 2 2V14L8 11l-4.2 3z"],
  ["info", "M2 8a6 6 0 1 0 12 0a6 6 0 1 0-12 0M8 7.5V11M8 5v.1"],
  ["close", "M4.5 4.5l7 7M11.5 4.5l-7 7"],
  ["chevron", "M4.5 6.5L8 10l3.5-3.5"],
  ["undo", "M5.5 3L2.5 6l3 3M2.5 6h7.3a3.6 3.6 0 0 1 0 7.2H7"],
  ["redo", "M10.5 3l3 3-3 3M13.5 6H6.2a3.6 3.6 0 0 0 0 7.2H9"],
  ["prev", "M3.5 3.5v9|M12.5 3.8v8.4L6.2 8z"],
  ["next", "M12.5 3.5v9|M3.5 3.8v8.4L9.8 8z"],
  ["play", "|M5 2.8v10.4L13.4 8z"],
  ["pause", "|M4.5 3h1.5v10H4.5zM10 3h1.5v10H10z"],
  ["send", "M8 13V3.5M4 7.3l4-4 4 4"],
  [
    "mic",
    "M8 1.8A2.2 2.2 0 0 1 10.2 4v3.6a2.2 2.2 0 0 1-4.4 0V4A2.2 2.2 0 0 1 8 1.8zM3.3 7.8a4.7 4.7 0 0 0 9.4 0M8 12.5v1.8",
  ],
]);

/** A name without a drawing gives the info icon. */
export function icon(doc: Document, name: string, size = 16): SVGSVGElement {
  const [lines = "", filled = ""] = (ICONS.get(name) ?? ICONS.get("info") ?? "").split("|");
  return makeSvg(
    doc,
    "svg",
    {
      width: size,
      height: size,
      viewBox: "0 0 16 16",
      fill: "none",
      stroke: "currentColor",
      "stroke-width": 1.5,
      "stroke-linecap": "round",
      "stroke-linejoin": "round",
      "aria-hidden": "true",
    },
    makeSvg(doc, "path", { d: lines }),
    filled ? makeSvg(doc, "path", { d: filled, fill: "currentColor" }) : null,
  );
}
