/**
 * NAME     resolve: a simulated DaVinci Resolve Studio
 * PURPOSE  An edit can be imported and rendered with the keys and panels of the real one.
 * SCOPE    resolve, used by the scenes. `dev/editors/resolve-desk.ts` is its own code.
 * NOTES    The user's own film is open at first, as it usually would be.
 */
import { RESOLVE_ID } from "#dev/editors/installs/resolve.ts";
import {
  type AppData,
  column,
  type MenuData,
  type Node,
  type Rect,
  row,
  text,
  type WindowData,
} from "../scene.ts";
import { usualMenus } from "./menus.ts";
import { cancel, confirm, filePanels, hint, panel } from "./panels.ts";

/**
 * resolve builds this many rows in the Media Pool up front, numbered from 1 and all hidden. A
 * seventh timeline would have no row to appear in until this number is raised.
 */
export const TIMELINE_ROWS = 6;
/**
 * Both tracks build this many slots, so clip n on V1 and sound n on A1 stand for the same
 * position. The count is fixed when the window is made.
 */
export const CLIP_COLUMNS = 10;
/** The ids of what its code reads and changes. */
export const RS = {
  // Positions count from 1, because resolve passes i + 1. The first row is "rs-timeline-1", and
  // clicking it calls "open:1" with the same number.
  timeline: (at: number) => `rs-timeline-${at}`,
  // The text inside the row has an id of its own, so a name can be filled in separately from
  // showing or hiding the row.
  timelineName: (at: number) => `rs-timeline-name-${at}`,
  // A block on V1. Its number is also the one in its "select" call, so the two must keep counting
  // alike.
  clip: (at: number) => `rs-clip-${at}`,
  clipName: (at: number) => `rs-clip-name-${at}`,
  // The matching block on A1. It has no text and no call of its own, so a clip is selected through
  // V1.
  sound: (at: number) => `rs-sound-${at}`,
  open: "rs-open",
  length: "rs-length",
  status: "rs-status",
  lut: "rs-lut",
  tools: "rs-tools",
  render: "rs-render",
  file: "rs-import-file",
  newName: "rs-new-name",
  path: "rs-go-path",
  name: "rs-save-name",
  folder: "rs-save-folder",
} as const;

/**
 * These are only drawn along the bottom of the window. "Edit" gets the stronger ink by comparing
 * its text, so renaming it here alone would leave no page marked.
 */
const PAGES = ["Media", "Cut", "Edit", "Fusion", "Color", "Fairlight", "Deliver"];
/**
 * The first one is drawn as selected in the Quick Export panel, so the order decides which preset
 * looks chosen.
 */
const PRESETS = ["H.264 Master", "H.265 Master", "ProRes 422 HQ"];

/**
 * Builds the menu bar by handing the import and export items to usualMenus and then fitting a
 * Timeline menu into what comes back. Import clears the file label before its panel opens, so a
 * file chosen earlier isn't still shown.
 */
function menus(): MenuData[] {
  // The menus are taken by position, so this relies on File, Edit and View being the first three.
  // A fourth would be left out.
  const [file, edit, view] = usualMenus(
    {
      name: "Import",
      items: [
        { name: "Media…", keys: "cmd+i" },
        {
          name: "Timeline…",
          keys: "cmd+shift+i",
          does: [{ set: RS.file, to: "Nothing yet" }, { open: "rs-import" }],
        },
      ],
    },
    {
      name: "Export",
      items: [
        { name: "Timeline…", does: [{ call: "timeline" }, { open: "rs-save" }] },
        { name: "Project…", keys: "cmd+e" },
      ],
    },
    { name: "Quick Export…", keys: "cmd+alt+e", does: [{ open: "rs-quick" }] },
  );
  // Timeline goes between Edit and View. A menu that is undefined adds nothing to the list, so the
  // others close up and no gap is left.
  return [
    ...[file, edit].flatMap((menu) => menu ?? []),
    {
      name: "Timeline",
      items: [
        { name: "Razor", keys: "cmd+b" },
        { name: "Delete Clip", does: [{ call: "delete" }] },
      ],
    },
    ...(view ? [view] : []),
  ];
}

/**
 * The panels form two paths. Importing goes from "rs-import" through the call "load" to "rs-load",
 * whose OK calls "import". Quick Export calls "movie" and then opens "rs-save", the panel that the
 * Export menu opens after calling "timeline". The call made beforehand is thus what tells the two
 * kinds of saving apart.
 */
function panels(at: Rect): WindowData[] {
  // The prefix matters: "rs-save" is opened by that id here and in menus, yet no panel written out
  // below has it. RS supplies the ids of the fields in these panels.
  const files = filePanels("rs", at, RS);
  return [
    ...files.save,
    files.open("rs-import", "Import Timeline", {
      file: RS.file,
      kinds: "FCPXML, FCP7 XML, AAF, EDL, OTIO",
      ok: confirm("Open", "load", { open: "rs-load" }),
    }),
    panel(
      "rs-load",
      "Load XML",
      at,
      [
        row(
          { gap: 10, align: "center" },
          hint("Timeline name"),
          text("", { id: RS.newName, type: "label" }),
        ),
        { is: "check", name: "Automatically set project settings", on: false },
        { is: "check", name: "Automatically import source clips into media pool", on: true },
      ],
      [cancel(), confirm("OK", "import")],
    ),
    panel(
      "rs-quick",
      "Quick Export",
      at,
      [
        hint("The timeline that is open, as one movie"),
        row(
          { gap: 8 },
          ...PRESETS.map((name, i) =>
            column(
              {
                as: "row",
                name,
                selected: i === 0,
                fill: i === 0 ? "select" : "control",
                radius: 6,
                pad: [16, 12],
                grow: 1,
                align: "center",
              },
              text(name, { type: "hint" }),
            ),
          ),
        ),
      ],
      [cancel(), confirm("Export", "movie", { open: "rs-save" })],
    ),
  ];
}

/**
 * The id sits on the value and not on the pair, so a change replaces "None" and leaves the label
 * above it alone.
 */
const fact = (name: string, id: string): Node =>
  column({ gap: 3 }, hint(name), text("None", { id, type: "label" }));

/**
 * Lays out one track and leaves the look of each slot to the callback, which gets positions 1 to
 * CLIP_COLUMNS. The label column has the same width for both kinds, so that the slots of V1 and A1
 * start at the same place.
 */
function track(kind: "V1" | "A1", clip: (at: number) => Node): Node {
  return row(
    { gap: 8, height: kind === "V1" ? 52 : 34, align: "stretch" },
    column({ width: 30, pack: "center" }, hint(kind)),
    row(
      { gap: 2, grow: 1, align: "stretch" },
      ...Array.from({ length: CLIP_COLUMNS }, (_, i) => clip(i + 1)),
    ),
  );
}

/**
 * Describes the program as it is before anything is imported: timelines and clips are present but
 * hidden, and the label says that none is open. Later changes reach these nodes through the ids in
 * RS, so a node without its id could no longer be updated. The rectangle must be more than 512
 * wide and 348 high, or the viewer's size falls to zero or below.
 */
export function resolve(at: Rect): AppData {
  // Used for the Media Pool and the Inspector, and twice in the viewer's width, so the picture
  // still fits between them if this changes.
  const side = 236;
  // Keeps 300 for the timeline, the lines and the page names. The viewer takes 48 less than the
  // rest in height, and the smaller of the free width and a 16:9 width. At 1440 by 900, upper is
  // 600 and the height 552; the free width of 928 is below the 981 that 16:9 asks for, so 928 is
  // used.
  const upper = at.height - 300;
  return {
    name: "DaVinci Resolve",
    ids: { mac: RESOLVE_ID, windows: "Resolve.exe" },
    pid: 5_000_861,
    menus: menus(),
    windows: [
      ...panels(at),
      {
        id: "rs",
        title: "DaVinci Resolve Studio - Harbour film",
        at,
        dark: true,
        content: column(
          {},
          row(
            { height: upper, align: "stretch" },
            column(
              { width: side, fill: "side", pad: [14, 12], gap: 4, as: "list", name: "Media Pool" },
              text("Timelines", { type: "lead", as: "heading" }),
              ...Array.from({ length: TIMELINE_ROWS }, (_, i) =>
                row(
                  {
                    id: RS.timeline(i + 1),
                    hidden: true,
                    as: "row",
                    radius: 5,
                    pad: [7, 10],
                    does: [{ call: `open:${i + 1}` }],
                  },
                  text("", { id: RS.timelineName(i + 1), type: "label" }),
                ),
              ),
              column({ grow: 1 }),
              text("", { id: RS.status, type: "hint", ink: "quiet" }),
            ),
            column(
              { grow: 1, fill: "#101013", align: "center", pack: "center" },
              {
                is: "drawing",
                name: "Timeline viewer",
                width: Math.min(at.width - 2 * side - 40, ((upper - 48) * 16) / 9),
                height: upper - 48,
                radius: 3,
                svg: HARBOUR,
              },
            ),
            column(
              { width: side, fill: "side", pad: [14, 16], gap: 16, as: "group", name: "Inspector" },
              text("Inspector", { type: "lead", as: "heading" }),
              fact("LUT", RS.lut),
              fact("Resolve’s own tools", RS.tools),
              fact("Render queue", RS.render),
            ),
          ),
          { is: "line" },
          column(
            { grow: 1, pad: [12, 16], gap: 10, as: "group", name: "Timeline" },
            row(
              { pack: "apart", align: "center" },
              text("No timeline is open", { id: RS.open, type: "label" }),
              text("", { id: RS.length, type: "hint", ink: "quiet" }),
            ),
            track("V1", (clip) =>
              row(
                {
                  id: RS.clip(clip),
                  as: "row",
                  does: [{ call: `select:${clip}` }],
                  hidden: true,
                  grow: 1,
                  fill: "#4A5F8A",
                  radius: 3,
                  pad: [8, 10],
                },
                text("", { id: RS.clipName(clip), type: "hint" }),
              ),
            ),
            track("A1", (clip) =>
              row({ id: RS.sound(clip), hidden: true, grow: 1, fill: "#3F6E5B", radius: 3 }),
            ),
          ),
          { is: "line" },
          row(
            { pack: "center", gap: 22, pad: [9, 0] },
            ...PAGES.map((page) =>
              text(page, { type: "hint", ink: page === "Edit" ? "words" : "faint" }),
            ),
          ),
        ),
      },
    ],
  };
}

/**
 * "slice" fills the viewer and crops what doesn't fit, so a box narrower than 16:9 loses the sides
 * of the picture and isn't left with empty bands. It can stand below resolve because it is read
 * only when resolve is called, after the module has loaded.
 */
const HARBOUR = `<svg width="100%" height="100%" viewBox="0 0 640 360" preserveAspectRatio="xMidYMid slice"><path fill="#C98B5E" d="M0 0h640v360H0z"/><circle cx="214" cy="150" r="46" fill="#F6D9A8"/><path fill="#54476B" d="M0 206h640v154H0z"/><path fill="#6B5A80" d="M0 232c120-14 220 10 360-4s200-6 280 0v18H0z"/><path fill="#2A2238" d="M420 120h6v96h-6zM486 96h6v120h-6zM400 210h130l-18 34h-96z"/><path fill="#E8C9A2" d="M430 126l44 78h-44zM496 104l40 96h-40z"/><path fill="#3A2F4C" d="M0 196l70-18 60 14 34-6 44 30H0z"/></svg>`;
