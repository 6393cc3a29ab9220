/**
 * NAME     marked-pages: pages of real kinds, with what he would mark and write on them
 * PURPOSE  marks are judged by eye on the sheet and measured in a test, both from the same pages
 * SCOPE    markedPages, markPage, inkOnWords
 * NOTES    lengths of a marked page are native pixels of its display
 */
import { roleOf } from "#dev/helpers/ax-tree.ts";
import type { Desktop } from "#dev/desktop/contract.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { account } from "#dev/desktop/apps/account.ts";
import { browser } from "#dev/desktop/apps/browser.ts";
import { budget } from "#dev/desktop/apps/budget.ts";
import { charts } from "#dev/desktop/apps/charts.ts";
import { code } from "#dev/desktop/apps/code.ts";
import { journal } from "#dev/desktop/apps/journal.ts";
import { mail } from "#dev/desktop/apps/mail.ts";
import { notes } from "#dev/desktop/apps/notes.ts";
import { studio } from "#dev/desktop/apps/studio.ts";
import { timetable } from "#dev/desktop/apps/timetable.ts";
import { writer } from "#dev/desktop/apps/writer.ts";
import type { AppData, Rect } from "#dev/desktop/scene.ts";
import type { ElementKind } from "#dev/desktop/sheet.ts";
import type { Point } from "#page/lib/moxel/beats/beat.ts";
import { type Box, boxOf, grown, middleOf, overlap, unionOf } from "#page/lib/moxel/boxes.ts";
import { layout, type Note, sizeFor } from "#page/lib/moxel/handwriting/index.ts";
import { fitMark, type PageInk, placeNote } from "#page/lib/moxel/ink-fit/index.ts";
import { type MarkBeat, markFor, type MarkKind, markInk } from "#page/lib/moxel/mark-kit/index.ts";

/**
 * The three forms are told apart by their key: `on` is looked for first, then `through`, and what
 * remains is `around`.
 */
type Ask =
  /** A control, by its name, as a lesson or a guide marks it. */
  | { on: string; kind?: MarkKind; intent?: string; step?: number; edge?: string }
  /** Words on the page, ringed or boxed about as roughly as a model does it. */
  | { around: string; to?: string; as?: "circle" | "ellipse" | "rect" }
  /** A line drawn across words; with `strike`, because they are to go. */
  | { through: string; strike?: true };

export interface PageToMark {
  name: string;
  /**
   * In points; `scale` turns them into native pixels, so the laptop's 1440 by 900 becomes 2880 by
   * 1800.
   */
  screen: { width: number; height: number; scale: number };
  app: (screen: Rect) => AppData;
  asks: Ask[];
  /** Written beside the first mark. */
  note?: string;
  /**
   * Handed on to fitMark for every mark of the page.
   */
  clean?: true;
}

const laptop = { width: 1440, height: 900, scale: 2 };
const desk = { width: 1920, height: 1080, scale: 1 };
const wide = { width: 3440, height: 1440, scale: 1 };
const narrow = { width: 900, height: 1180, scale: 2 };
const small = { width: 1280, height: 720, scale: 1.25 };
/**
 * Gives 2560.5 native pixels across, so lengths here need not be whole numbers.
 */
const odd = { width: 1707, height: 960, scale: 1.5 };

/**
 * Leaves `by` points at the left, top and right, and 60 below whatever `by` is: on the laptop, 50
 * gives a window of 1340 by 790.
 */
const inset = ({ width, height }: Rect, by: number): Rect => ({
  x: by,
  y: by,
  width: width - 2 * by,
  height: height - by - 60,
});
/**
 * Centres the window across and puts a third of the spare height above it, at least 34 points. On
 * the laptop, 788 by 600 lands at 326, 100.
 */
const sized = (width: number, height: number) => (screen: Rect) => ({
  x: Math.round((screen.width - width) / 2),
  y: Math.max(34, Math.round((screen.height - height) / 3)),
  width,
  height,
});

/**
 * Quoted words must match the page's own word for word, punctuation included, as placeOf compares
 * whole words. The order of asks counts too: each mark is fitted with the earlier ones known, and
 * the note goes to the first.
 */
export const markedPages: PageToMark[] = [
  {
    name: "chart",
    screen: laptop,
    app: (screen) => charts(sized(788, 600)(screen)),
    asks: [{ on: "Share" }, { on: "Jun, 286" }, { on: "Colour" }],
    note: "share it here",
  },
  {
    name: "chart-wide",
    screen: wide,
    app: (screen) => charts(sized(788, 600)(screen)),
    asks: [{ around: "Visitors this year", as: "ellipse" }, { on: "Feb, 140" }, { on: "Labels" }],
    note: "a quiet spring",
  },
  {
    name: "letter",
    screen: laptop,
    app: (screen) => writer(inset(screen, 50)),
    asks: [
      { around: "plum tree", as: "circle" },
      { around: "If you would", to: "courtyard too.", as: "rect" },
      { through: "build the beds," },
      { on: "Bold" },
    ],
    note: "the heart of it",
  },
  {
    name: "letter-narrow",
    screen: narrow,
    app: (screen) => writer(inset(screen, 40)),
    asks: [
      { around: "A garden for the courtyard", as: "ellipse" },
      { through: "nobody looks at twice.", strike: true },
      { around: "Tom has offered", to: "end of the month.", as: "ellipse" },
    ],
    note: "say it shorter",
  },
  {
    name: "journal",
    screen: desk,
    app: (screen) => journal(sized(900, 760)(screen)),
    asks: [
      { around: "forty-one dots", as: "circle" },
      { around: "When the gates", to: "archives are.", as: "rect" },
      { through: "trusted his eyes for the gate" },
    ],
    note: "wind, not mistakes",
  },
  {
    name: "journal-small",
    screen: small,
    app: (screen) => journal(inset(screen, 30)),
    asks: [{ around: "two clocks.", as: "ellipse" }, { through: "the tide, which nobody winds" }],
    note: "two clocks",
  },
  {
    name: "journal-clean",
    screen: laptop,
    app: (screen) => journal(sized(900, 760)(screen)),
    asks: [
      { around: "The lesson is", to: "being kept.", as: "ellipse" },
      { around: "The ledgers", to: "survive,", as: "circle" },
      { through: "A table is a promise" },
      { through: "Please bring a pencil.", strike: true },
    ],
    note: "the point of the piece",
    clean: true,
  },
  {
    name: "code",
    screen: laptop,
    app: (screen) => code(inset(screen, 60)),
    asks: [
      { around: "harbour.sill;", as: "circle" },
      { around: "const needed", to: "SAFE_DEPTH;", as: "rect" },
      { on: "Run" },
      { on: "tables.ts", step: 2 },
    ],
    note: "the wind is missing",
  },
  {
    name: "code-odd",
    screen: odd,
    app: (screen) => code(inset(screen, 80)),
    asks: [{ through: "return Infinity;" }, { around: "for (let minute", to: "return null;" }],
    note: "a day, minute by minute",
  },
  {
    name: "table",
    screen: desk,
    app: (screen) => timetable(sized(820, 540)(screen)),
    asks: [{ on: "Halcyon" }, { around: "Juno", to: "Silo" }, { around: "7.9", as: "circle" }],
    note: "waits for the tide",
  },
  {
    name: "table-laptop",
    screen: laptop,
    app: (screen) => timetable(inset(screen, 40)),
    asks: [{ around: "05:35", as: "circle" }, { on: "Marit", step: 1 }, { through: "cattle" }],
    note: "gate opens at 5",
  },
  {
    name: "budget",
    screen: small,
    app: (screen) => budget(sized(572, 432)(screen)),
    asks: [{ on: "Sum" }, { around: "467", as: "circle" }, { around: "Plum", to: "tree" }],
    note: "348 left",
  },
  {
    name: "form",
    screen: laptop,
    app: (screen) => account(sized(460, 472)(screen)),
    asks: [
      { on: "E-mail", step: 1 },
      { on: "Family", step: 2 },
      { on: "Save", step: 3 },
    ],
    note: "your post comes here",
  },
  {
    name: "form-narrow",
    screen: narrow,
    app: (screen) => account(sized(460, 472)(screen)),
    asks: [{ on: "Branch" }, { on: "Cancel", intent: "warn" }, { on: "Save", kind: "arrow" }],
    note: "pick the near one",
  },
  {
    name: "mail",
    screen: odd,
    app: (screen) => mail(sized(860, 560)(screen)),
    asks: [
      { on: "Reply" },
      { around: "by noon.", as: "circle" },
      { on: "City Library, Two books are due" },
    ],
    note: "before lunch",
  },
  {
    name: "mail-clean",
    screen: desk,
    app: (screen) => mail(sized(860, 560)(screen)),
    asks: [
      { around: "from two to four,", as: "ellipse" },
      { on: "Reply" },
      { through: "with the good screen." },
    ],
    note: "two hours only",
    clean: true,
  },
  {
    name: "web",
    screen: laptop,
    app: (screen) => browser(inset(screen, 50)),
    asks: [
      { on: "Buy tickets" },
      { on: "Reload" },
      { around: "Ten minutes on foot", as: "ellipse" },
    ],
    note: "two adults, one child",
  },
  {
    name: "web-wide",
    screen: wide,
    app: (screen) => browser(sized(1500, 1100)(screen)),
    asks: [
      { on: "The harbour, told by the people who worked it", intent: "read" },
      { on: "Opening hours" },
      { on: "New Tab" },
    ],
    note: "closed on Mondays",
  },
  {
    name: "drafts",
    screen: odd,
    app: (screen) => notes(sized(980, 640)(screen)),
    asks: [
      { around: "Cut the second", to: "a minute." },
      { around: "“every”.", as: "circle" },
      { on: "New Draft" },
    ],
    note: "leave the pause",
  },
  {
    name: "photo",
    screen: laptop,
    app: (screen) => studio(inset(screen, 60)),
    asks: [{ around: "Warmth", as: "ellipse" }, { on: "Crop" }, { on: "Compare" }],
    note: "a little warmer",
  },
];

export interface Marked {
  desktop: Desktop;
  /** Native pixels per point. */
  k: number;
  size: { w: number; h: number };
  /**
   * Runs parallel to `texts`: the same index means the same word in both, so neither may be
   * filtered or sorted alone.
   */
  words: Box[];
  /** What each word says. */
  texts: string[];
  marks: MarkBeat[];
  note: Note | null;
}

/**
 * The one display starts at 0, 0, so a window's place on the screen and on the desktop are the
 * same. All of it is in points; markPage does the scaling.
 */
export function desktopOf({ name, screen, app }: PageToMark): Desktop {
  const at = { x: 0, y: 0, width: screen.width, height: screen.height };
  return createDesktop({
    name,
    clock: "Tue 09:41",
    displays: [{ id: 1, label: "Built-in", at, scale: screen.scale }],
    apps: [app(at)],
  });
}

/** With `seen`, the page as a capture tells it; ink is measured against the true words all the same. */
export function markPage(page: PageToMark, seen?: PageInk): Marked {
  // Finds each ask's target, makes a raw mark for it, fits that to the words, and writes the note
  // last, when all marks are known.
  const desktop = desktopOf(page);
  const k = page.screen.scale;
  const size = { w: page.screen.width * k, h: page.screen.height * k };
  const native = ({ x, y, width, height }: Rect): Box => ({
    x: x * k,
    y: y * k,
    w: width * k,
    h: height * k,
  });
  const written = desktop.words();
  const words = written.map(({ at }) => native(at));
  const texts = written.map(({ text }) => text);
  // Finds a box around a run of words. For "If you would" to "courtyard too.", it runs from "If"
  // to two words past the start of "courtyard too.". Without `to`, the phrase is found again at
  // its own start, so the box covers just that phrase. Over several lines it is one box around
  // them all.
  const phrase = (said: string, to = said): Box => {
    const [from, until] = [said, to].map((part) => part.split(" "));
    // Searching for the end from here on keeps an earlier mention of the closing words from being
    // taken.
    const start = placeOf(texts, from ?? [], 0);
    const end = placeOf(texts, until ?? [], start) + (until?.length ?? 1);
    const around = unionOf(words.slice(start, end));
    if (!around) throw new Error(`"${said}" is not on the page ${page.name}.`);
    return around;
  };

  const marks: MarkBeat[] = [];
  // `placed` is the very list that grows in this loop, so each mark is fitted with those before it
  // in view.
  for (const ask of page.asks) {
    const options = {
      k,
      viewBox: size,
      placed: marks,
      skin: "coral" as const,
      ...(page.clean ? { clean: true } : {}),
      ...("strike" in ask ? { asked: "strike" } : {}),
    };
    const beat = beatFor(ask);
    // With `seen`, the fitting knows just the captured words, while the target was still found
    // among the true ones.
    marks.push(fitMark(beat, seen?.words ?? words, options));
  }

  // Turns an ask into a mark before fitting: a control goes through the kit's own choice, while
  // quoted words get a free shape in native pixels.
  function beatFor(ask: Ask): MarkBeat {
    if ("on" in ask) {
      const element = desktop.find(ask.on);
      if (!element) throw new Error(`Nothing on the page ${page.name} is named "${ask.on}".`);
      const target = { box: native(element.at), role: roleOf(element).role, label: ask.on };
      // `edge` belongs to the target and the rest, such as kind, intent and step, to the context;
      // `on` has already served as the label.
      const { on: _, edge, ...context } = ask;
      const mark = markFor(edge ? { ...target, edge } : target, {
        ...context,
        k,
        viewBox: size,
        color: "coral",
      });
      if (!mark) throw new Error(`"${ask.on}" got no mark.`);
      return mark;
    }
    if ("through" in ask) {
      // The line starts 3 points inside the left end and stops 4 short of the right, rising from
      // 55% to 45% of the height, so it is not perfectly level.
      const { x, y, w, h } = phrase(ask.through);
      return free("line", [
        [x + 3 * k, y + 0.55 * h],
        [x + w - 4 * k, y + 0.45 * h],
      ]);
    }
    // a model's outline lies a few points off
    const { x, y, w, h } = grown(phrase(ask.around, ask.to), 4 * k, 3 * k);
    // Off centre by 2 points across and 1 down, on top of the looser box: at a scale of 2, that is
    // 4 and 2 pixels.
    const [cx, cy] = [x + w / 2 + 2 * k, y + h / 2 + k];
    // A centre and a point on the rim. The radius is half the width, so around a long phrase the
    // circle reaches far above and below the line.
    if (ask.as === "circle")
      return free("circle", [
        [cx, cy],
        [cx + w / 2, cy],
      ]);
    // Here the second pair is two radii and not a point. Both are over half the box, so the
    // outline passes outside its sides.
    if (ask.as === "ellipse")
      return free("ellipse", [
        [cx, cy],
        [0.56 * w, 0.66 * h],
      ]);
    // Two opposite corners; an ask without `as` ends here as well.
    return free("rect", [
      [x, y],
      [x + w, y + h],
    ]);
  }
  // Controls are gathered as clutter for the note. Words need no place in this list, since the
  // note gets them separately.
  const controls = desktop
    .lay()
    .windows.flatMap(({ sheet }) =>
      sheet.elements.filter(({ kind }) => CONTROLS.has(kind)).map(({ at }) => native(at)),
    );
  const clutter = [...controls, ...(seen?.lines ?? [])];
  const note = noteFor(page, { k, size, words: seen?.words ?? words, marks, clutter });
  return { desktop, k, size, words, texts, marks, note };
}

/**
 * Kinds of element that a note should treat as things to keep clear of; others, such as a window,
 * would cover most of the page.
 */
const CONTROLS: ReadonlySet<ElementKind> = new Set([
  "button",
  "field",
  "pick",
  "check",
  "radio",
  "switch",
  "tab",
]);

function free(shape: "circle" | "ellipse" | "rect" | "line", coords: Point[]): MarkBeat {
  return { kind: "shape", shape, coords, label: "" };
}

/**
 * Returns where the words first stand in a row at or after `from`. In a, b, a, c, looking for a, c
 * from 0 gives 2. Near the end of the page the comparison meets undefined, which equals no word,
 * so a phrase cannot run over the end.
 */
function placeOf(texts: readonly string[], said: readonly string[], from: number): number {
  const at = texts.findIndex((_, i) => i >= from && said.every((word, j) => texts[i + j] === word));
  if (at < 0) throw new Error(`"${said.join(" ")}" is not on the page.`);
  return at;
}

interface Around extends Pick<Marked, "k" | "size" | "words" | "marks"> {
  clutter: Box[];
}

/**
 * Lays the text out three times: at 0, 0 for its width, at the wished place for its box, and at
 * the place that placeNote found.
 */
function noteFor(
  { note: text }: PageToMark,
  { k, size, words, marks, clutter }: Around,
): Note | null {
  const subject = marks[0]?.box;
  // A page without text or marks, or whose first mark has no box, goes without a note.
  if (!text || !subject) return null;
  const em = sizeFor({ k, vbW: size.w });
  const write = (x: number, y: number): Note => {
    // Size, width and seed are the same in each call, so the box measured in a trial holds for the
    // note finally written.
    const laid = layout(text, { x, y, size: em, maxWidth: 16 * em, seed: 5 });
    if (!laid.ok) throw new Error(`His hand has no ${laid.missing.join(" ")}.`);
    return laid;
  };
  // asked for on the thing itself, it comes to stand as near to it as there is room
  const [x, y] = [middleOf(subject).x - write(0, 0).box.w / 2, subject.y + subject.h];
  // A negative growth shrinks the page, keeping the note 8 points off its edges: 16 pixels at a
  // scale of 2.
  const bounds = grown({ x: 0, y: 0, ...size }, -8 * k);
  // Both the drawn ink and the thing it marks are to be kept clear, as an arrow, say, may lie
  // apart from its target. Missing boxes are dropped.
  const blocks = marks.flatMap((mark) => [inkBox(mark, k, size), mark.box].filter((box) => !!box));
  const { dx, dy } = placeNote(write(x, y).box, { bounds, k, words, blocks, clutter });
  // Written anew and not moved, because the strokes carry their own positions.
  return write(x + dx, y + dy);
}

const LOOK = { color: "#FF7A63", isLight: () => true };

function inkBox(mark: MarkBeat, k: number, viewBox: { w: number; h: number }): Box | null {
  return boxOf(inkOf(mark, k, viewBox).flat());
}

/** Where the painter's lines run. */
function inkOf(mark: MarkBeat, k: number, viewBox: { w: number; h: number }): Point[][] {
  // A fixed seed makes the ink the same on every call, so placing the note and measuring the hits
  // see the same lines.
  return markInk(mark, { ...LOOK, seed: 1, k, viewBox }).runs;
}

/** The words that ink lies on although it is not about them. */
export function inkOnWords({ k, size, words, texts, marks, note }: Marked): string[] {
  const found: string[] = [];
  // Tests one piece of ink against all words. `half` is half the width of its line, and `own` is
  // the box it is about, or null if every word counts as foreign.
  const look = (ink: readonly Point[][], half: number, own: Box | null, what: string) => {
    const around = boxOf(ink.flat());
    if (!around) return;
    words.forEach((word, i) => {
      // A word belongs to the mark if at least half its area lies in the box, widened by 2 points:
      // of a word of 40 by 20, that is 400 square pixels.
      const isOwn = own && overlap(word, grown(own, 2 * k)) >= 0.5 * word.w * word.h;
      // The box around all the ink rules out distant words cheaply, before the lines are followed
      // point by point.
      if (isOwn || overlap(word, grown(around, half)) === 0) return;
      // Growing the word by half the line's width lets the ink be tested as a thin line along its
      // middle.
      const at = grown(word, half);
      // The first point has none before it and is paired with itself, so a run of a single point
      // is tested too.
      const isHit = ink.some((run) =>
        run.some((point, j) => crosses(run[j - 1] ?? point, point, at)),
      );
      if (isHit) found.push(`${what} on "${texts[i] ?? ""}"`);
    });
  };
  for (const mark of marks) {
    if (mark.style === "marker" || mark.clean === "highlight") continue; // words show through it
    const what = `${mark.__pageFit ?? "kit"} ${mark.mark ?? mark.shape}`;
    // Half a line is taken as 1.3 points, 2.6 pixels at a scale of 2. The label tells which
    // fitting and which mark made the hit.
    look(inkOf(mark, k, size), 1.3 * k, mark.box ?? null, what);
  }
  // The note has no words of its own, so each word it touches is a hit, and its real pen width is
  // used.
  if (note)
    look(
      note.strokes.map(({ pts }) => [...pts]),
      note.pen / 2,
      null,
      "the note",
    );
  return found;
}

function crosses([x0, y0]: Point, [x1, y1]: Point, { x, y, w, h }: Box): boolean {
  // Steps are at most a pixel long: from 0, 0 to 3, 4 there are five, with six points looked at.
  // At least one step avoids dividing by zero when both ends are the same.
  const steps = Math.max(1, Math.ceil(Math.hypot(x1 - x0, y1 - y0)));
  for (let i = 0; i <= steps; i++) {
    const [px, py] = [x0 + ((x1 - x0) * i) / steps, y0 + ((y1 - y0) * i) / steps];
    // Strictly inside: ink that merely touches the border is no hit.
    if (px > x && px < x + w && py > y && py < y + h) return true;
  }
  return false;
}
