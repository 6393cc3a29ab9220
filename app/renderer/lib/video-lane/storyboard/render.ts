/**
 * NAME     render: draws a film's storyboard, and the controls that change it
 */
import { creditsFor } from "../../common/credits.ts";
import { clamp } from "../../common/geometry.ts";
import { make, makeSvg } from "../../dom/make.ts";
import { thumbnail } from "../crop.ts";
import { clockText, counted } from "../text.ts";
import { canMake, cropOf, type StoryboardModel } from "./model.ts";
import { LENGTHS } from "./ops.ts";
import { ASPECTS, type Board, LOOKS, type Tile } from "./read-board.ts";

/**
 * The width of both drawings in their own units. Sharing it lets the arc and the clock run over
 * the same scale from left to right.
 */
const STRIP_W = 320;
/**
 * The line swings 20 either side of 24, so it stays between 4 and 44 of a height of 48. Feelings
 * of 2.5 or more, either way, get the full swing.
 */
const ARC = { height: 48, middle: 24, reach: 20, strongest: 2.5 };
const CLOCK_H = 20;
/**
 * readClock lets up to 5000 bars through. Above this number no bar marks are drawn at all.
 */
const MAX_BARS = 400;

type Attributes = Parameters<typeof make>[2];
type Child = Node | string | null;

/** Empty without a storyboard. */
export function render(doc: Document, m: StoryboardModel | null): HTMLElement[] {
  if (!m || m.hold) return [];
  const { board } = m;
  const el = (tag: "div" | "p" | "section" | "h3" | "small", kind: string, ...children: Child[]) =>
    make(doc, tag, { class: kind }, ...children);
  // Returns null for no lines, so that the heading goes as well. The visible heading is hidden
  // from screen readers because the list carries the same words as its label, and they would be
  // read twice.
  const list = (label: string, lines: readonly string[]) => {
    if (lines.length === 0) return null;
    const items = lines.map((line) => make(doc, "li", {}, line));
    const title = make(doc, "small", { "aria-hidden": "true" }, label);
    const rows = make(doc, "ul", { class: "sb-list", "aria-label": label }, ...items);
    return el("div", "sb-notes", title, rows);
  };
  const { footage, quotes, cameras, blocked, change } = board;
  // A ratio of null or 0 drops the whole sentence, even when the seconds are known.
  const used = footage?.ratio
    ? `Uses ${clockText(footage.used_s)} of your ${clockText(footage.raw_s)} of footage (1:${footage.ratio}).`
    : null;
  // Only null means that no change is held. A change of 0 still gets its note.
  const credits = change === null ? null : creditsFor(change);
  const chapters = board.rows.map(({ title, tiles }, index) => {
    const name = title ?? `Part ${index + 1}`;
    // The title is passed on, not the name, so a tile of an untitled chapter is called Shot 1
    // without a part number. Numbering starts again in each chapter.
    const shots = tiles.map((tile, at) => tileOf(doc, m, tile, title, at + 1));
    return el(
      "section",
      "sb-chapter",
      el("h3", "", name),
      make(doc, "ol", { class: "sb-tiles" }, ...shots),
    );
  });
  // The order here is the order on the page. A part with nothing to show is null and is taken out
  // at the end.
  const parts: (HTMLElement | null)[] = [
    el("div", "sb-head", framing(doc, board), arc(doc, board), clockStrip(doc, board)),
    storylines(doc, board),
    ...chapters,
    list(
      "Lines people said",
      quotes.map((quote) => `“${quote}”`),
    ),
    used === null ? null : el("p", "set-note", used),
    list(
      "Cameras",
      cameras.map(({ id, model, encoding }) => `${model ?? id} · ${encoding}`),
    ),
    list(
      "Not possible with these clips",
      blocked.map(({ ask, why }) => (ask ? `${ask}: ${why}` : why)),
    ),
    leftOut(doc, board),
    controls(doc, board),
    credits === null
      ? null
      : el("p", "set-note", `This change needs ${counted(credits, "more credit")}.`),
    m.shown === m.newest
      ? null
      : make(
          doc,
          "p",
          { class: "set-note", role: "status" },
          "The storyboard changed. Showing the new one.",
        ),
    make(
      doc,
      "div",
      { class: "vl-acts" },
      button(doc, "Cancel", { "data-act": "cancel" }),
      button(doc, "Make it", {
        class: "ot-btn is-primary",
        "data-act": "make",
        "aria-label": "Make it: the film from this storyboard",
        disabled: !canMake(m),
      }),
    ),
  ];
  return parts.filter((part) => part !== null);
}

/**
 * The given attributes come last and replace the defaults, so a caller that sets a class must
 * repeat ot-btn. The type keeps a button from submitting a form around it.
 */
function button(doc: Document, text: string, attributes: Attributes): HTMLElement {
  return make(doc, "button", { class: "ot-btn", type: "button", ...attributes }, text);
}

function framing(doc: Document, { label, logline }: Board): HTMLElement {
  // A label wins over the logline. With neither, the line reads Your storyboard, and the logline
  // is quoted when it is all there is.
  if (label || !logline) return make(doc, "p", { class: "sb-framing" }, label ?? "Your storyboard");
  const eyebrow = make(doc, "small", {}, "Moxel’s framing");
  return make(doc, "p", { class: "sb-framing" }, eyebrow, `“${logline}”`);
}

/**
 * The role makes the drawing one picture to a screen reader, so the label has to say what the
 * marks show.
 */
function strip(doc: Document, kind: string, height: number, label: string, marks: SVGElement[]) {
  const box = {
    class: kind,
    viewBox: `0 0 ${STRIP_W} ${height}`,
    role: "img",
    "aria-label": label,
  };
  return makeSvg(doc, "svg", box, ...marks);
}

function arc(doc: Document, { curve }: Board): SVGElement | null {
  // One point makes no line, and the division below would be by zero.
  if (curve.length < 2) return null;
  const { height, middle, reach, strongest } = ARC;
  const points = curve.map((valence, index) => {
    // Five events land at 0, 80, 160, 240 and 320.
    const x = Math.round((index / (curve.length - 1)) * STRIP_W);
    // The y axis points down, so a good feeling is subtracted: 1.25 gives 24 - 0.5 * 20 = 14,
    // while 5 is clamped and gives 4.
    const y = middle - clamp(valence / strongest, -1, 1) * reach;
    return `${x},${Math.round(y)}`;
  });
  return strip(
    doc,
    "sb-arc",
    height,
    `How the story rises and falls across ${curve.length} parts`,
    [
      makeSvg(doc, "line", { class: "sb-arc-mid", x1: 0, x2: STRIP_W, y1: middle, y2: middle }),
      makeSvg(doc, "polyline", { class: "sb-arc-line", points: points.join(" ") }),
    ],
  );
}

function clockStrip(doc: Document, { clock }: Board): HTMLElement {
  const { kind, length_s, bpm, bars, sections } = clock;
  // A length that could not be read is 0. It ends here too, before x would divide by it.
  if (kind === "phrase" || length_s <= 0) {
    return make(doc, "p", { class: "set-note" }, "Cut to its natural sound");
  }
  const tempo = bpm ? `, ${Math.round(bpm)} BPM` : "";
  const music = kind === "song" ? `Your song${tempo}` : "A music bed";
  const x = (seconds: number) => Math.round((seconds / length_s) * STRIP_W);
  const blocks = sections.map(({ label, s, e }) => {
    // One unit is taken off as a gap before the next section, and at least one is kept so that a
    // short section stays visible. In a film of 160 seconds, a section from 40 to 80 starts at 80
    // and is 79 wide.
    const place = { x: x(s), y: 0, width: Math.max(1, x(e - s) - 1), height: CLOCK_H };
    const title = makeSvg(doc, "title", {}, `${label} ${clockText(s)}`);
    return makeSvg(doc, "rect", { class: "sb-sec", ...place }, title);
  });
  // One bar would be marked just at the left edge, so marks begin with two. Four bars give marks
  // at 0, 80, 160 and 240, with none at the end.
  const ticks = Array.from({ length: bars > 1 && bars <= MAX_BARS ? bars : 0 }, (_, bar) => {
    const at = Math.round((bar / bars) * STRIP_W);
    return makeSvg(doc, "line", { class: "sb-bar", x1: at, x2: at, y1: 15, y2: CLOCK_H });
  });
  // The names go into the label of the strip, since the blocks inside it are not read out one by
  // one.
  const names = sections.map(({ label }) => label).join(", ");
  return make(
    doc,
    "div",
    {},
    strip(doc, "sb-clock", CLOCK_H, `${music}: ${names}`, [...blocks, ...ticks]),
    make(doc, "p", { class: "set-note" }, `${music} · ${clockText(length_s)}`),
  );
}

function storylines(doc: Document, { candidates, plan }: Board): HTMLElement | null {
  // With a single storyline there is nothing to choose between.
  if (candidates.length < 2) return null;
  const tabs = candidates.map((id, index) => {
    const isShown = id === plan;
    // The data attributes match the act and id that opFor takes. The Tab key reaches the shown
    // storyline, and the other tabs take focus by script or click.
    return button(doc, `Story ${index + 1}`, {
      role: "tab",
      "data-act": "story",
      "data-id": id,
      "aria-selected": String(isShown),
      tabindex: isShown ? 0 : -1,
    });
  });
  return make(
    doc,
    "div",
    { class: "sb-stories", role: "tablist", "aria-label": "Storylines" },
    ...tabs,
  );
}

function tileOf(
  doc: Document,
  m: StoryboardModel,
  { slot, shot, secs, reason, must_have, alternates }: Tile,
  chapter: string | null,
  number: number,
): HTMLElement {
  // Shot 2 of a chapter called Opening becomes "Opening, shot 2". This text starts the labels of
  // the tile and its buttons, because the same button words return on every tile.
  const where = chapter ? `${chapter}, shot ${number}` : `Shot ${number}`;
  const length = secs === null ? "" : `${secs.toFixed(1)} seconds`;
  const label = `${where}: ${[length, reason].filter(Boolean).join(", ")}`;
  const act = (text: string, more: string, data: Attributes) =>
    button(doc, text, { class: "ot-btn is-quiet", "aria-label": `${where}: ${more}`, ...data });
  // A swap sends this tile's slot with the other shot, while the remaining buttons send the shot
  // on show. Keep is not offered for a tile that is already kept.
  const buttons = [
    ...alternates.map((other, index) =>
      act(`Use option ${index + 1}`, `use option ${index + 1} instead`, {
        "data-act": "swap",
        "data-slot": slot,
        "data-shot": other,
      }),
    ),
    act("Leave out", "leave out", { "data-act": "drop", "data-shot": shot }),
    ...(must_have ? [] : [act("Keep", "keep it", { "data-act": "keep", "data-shot": shot })]),
  ];
  const secsText = secs === null ? "" : `${secs.toFixed(1)} s`;
  return make(
    doc,
    "li",
    { class: "sb-tile", "aria-label": label },
    thumbnail(doc, cropOf(m, shot)),
    make(doc, "p", { class: "sb-secs" }, `${secsText}${must_have ? " · kept" : ""}`),
    make(doc, "p", { class: "sb-reason" }, reason),
    make(doc, "div", { class: "sb-alts" }, ...buttons),
  );
}

function leftOut(doc: Document, { skipped }: Board): HTMLElement | null {
  if (skipped.length === 0) return null;
  // A named shot counts as one and a group as its count: two named shots and a group of 5 make 7.
  const total = skipped.reduce((sum, it) => sum + ("count" in it ? it.count : 1), 0);
  const rows = skipped.map((it) => {
    // A group has no shot id to send back, so it gets no button.
    if ("count" in it) return make(doc, "li", {}, `${it.count} ${it.why}`);
    const back = {
      "data-act": "restore",
      "data-shot": it.shot,
      "aria-label": `Add back shot ${it.shot}`,
    };
    return make(doc, "li", {}, it.why, " ", button(doc, "Add back", back));
  });
  const summary = make(doc, "summary", {}, `Left out (${total})`);
  return make(
    doc,
    "details",
    { class: "sb-left" },
    summary,
    make(doc, "ul", { class: "sb-list" }, ...rows),
  );
}

function controls(doc: Document, { settings, songs, music }: Board): HTMLElement {
  const { target_s, aspect, look } = settings;
  // A film may have a length that is not on offer. For 45 seconds an extra option is added at the
  // end, so the menu can show the current value.
  const own = target_s !== null && !LENGTHS.includes(target_s) ? [target_s] : [];
  // Each entry holds the label, the act that opFor switches on, the options as value and text, and
  // the value now set. opFor attests ownership for a chosen song because of the words in its
  // option, so the two must change together.
  const choices: readonly [string, string, [string, string][], string][] = [
    [
      "Length",
      "length",
      [...LENGTHS, ...own].map((seconds) => [String(seconds), clockText(seconds)]),
      String(target_s ?? ""),
    ],
    ["Shape", "aspect", [...ASPECTS], aspect],
    [
      "Music",
      "music",
      [
        ...songs.map((ref, index): [string, string] => [
          ref,
          `Your song ${index + 1} (you own or license it)`,
        ]),
        ["loops", "A music bed"],
        ["none", "No music"],
      ],
      music,
    ],
    ["Look", "look", [...LOOKS], look],
  ];
  const selects = choices.map(([label, act, options, chosen]) => {
    const items = options.map(([value, text]) =>
      make(doc, "option", { value, selected: value === chosen }, text),
    );
    const select = make(doc, "select", { class: "ot-field", "data-act": act }, ...items);
    // Wrapping the menu in its label names it without the need for an id.
    return make(doc, "label", {}, make(doc, "span", {}, label), select);
  });
  return make(
    doc,
    "div",
    { class: "sb-controls", role: "group", "aria-label": "Change the film" },
    ...selects,
  );
}
