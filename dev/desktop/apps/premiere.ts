/**
 * NAME     premiere: a simulated Premiere Pro
 * PURPOSE  An edit can be imported, opened, changed and exported with the keys and panels of the real one.
 * SCOPE    premiere, used by the scenes. `dev/editors/premiere-desk.ts` is its own code.
 * NOTES    The user's own sequence is open at first, as it usually would be.
 */
import { premiereId } from "#dev/editors/installs/premiere.ts";
import {
  type AppData,
  button,
  column,
  type MenuData,
  type Node,
  type Rect,
  row,
  text,
  type WindowData,
} from "../scene.ts";
import { usualMenus } from "./menus.ts";
import { cancel, confirm, filePanels, helpPanel, hint, panel } from "./panels.ts";

/**
 * Worked out once, when the module loads, so the exported id and the one in the app's data are the
 * same value.
 */
export const PREMIERE_ID = premiereId();
/**
 * The limit of the project list: rows pr-item-1 to pr-item-9 are built hidden and wait to be
 * filled, so a tenth item would have no row.
 */
export const ITEM_ROWS = 9;
/**
 * Used by both tracks, so that each clip has a sound with the same number.
 */
export const CLIP_COLUMNS = 10;
/** The ids of what its code reads and changes. */
export const PR = {
  // Numbers count from 1, as in the calls: a click on the row item(2) sends "open:2".
  item: (at: number) => `pr-item-${at}`,
  // Name and kind are separate texts in one row, so either can be changed without touching the
  // other.
  itemName: (at: number) => `pr-item-name-${at}`,
  itemKind: (at: number) => `pr-item-kind-${at}`,
  // clip(3) and sound(3) take the same place in their tracks. They are shown and hidden
  // separately, so code that changes one has to think of the other.
  clip: (at: number) => `pr-clip-${at}`,
  clipName: (at: number) => `pr-clip-name-${at}`,
  sound: (at: number) => `pr-sound-${at}`,
  program: "pr-program",
  sequence: "pr-sequence",
  length: "pr-length",
  status: "pr-status",
  importFile: "pr-import-file",
  path: "pr-go-path",
  name: "pr-save-name",
  folder: "pr-save-folder",
  location: "pr-location",
  movieName: "pr-movie-name",
  effects: "pr-effects",
  lutFile: "pr-lut-file",
  lut: "pr-lut",
  search: "pr-help-text",
} as const;

/**
 * Empties the name field, then opens the panel that filePanels makes for "pr". It is spread after
 * a call, "xml" from the menu or "place" from the export panel, because the same panel serves
 * both.
 */
const save = [{ set: PR.name, to: "" }, { open: "pr-save" }] as const;

function menus(): MenuData[] {
  // Relies on the order File, Edit, View in what usualMenus returns. Import and Export go to the
  // top of File.
  const [file, edit, view] = usualMenus(
    {
      name: "Import…",
      keys: "cmd+i",
      does: [{ set: PR.importFile, to: "" }, { open: "pr-import" }],
    },
    {
      name: "Export",
      items: [
        { name: "Media…", keys: "cmd+m", does: [{ call: "media" }, { open: "pr-export" }] },
        { name: "Final Cut Pro XML…", does: [{ call: "xml" }, ...save] },
      ],
    },
  );
  // Found by its name, so a new name in usualMenus would end the search with undefined, and the
  // next line would then do nothing, without an error.
  const selectAll = edit?.items.find(({ name }) => name === "Select All");
  // Adds to the effects that are already there: the item runs "select-all" for text and then calls
  // the app's code for clips. Changing the list in place is possible because usualMenus builds new
  // objects on each call, so the menus of other apps keep their single effect.
  selectAll?.does?.push({ call: "select-all" });
  // Clip and Sequence stand between Edit and View, which is why View is added separately.
  return [
    { name: "Premiere Pro", items: [{ name: "Keyboard Shortcuts…" }, { name: "Settings" }] },
    ...[file, edit].flatMap((menu) => menu ?? []),
    {
      name: "Clip",
      items: [
        { name: "Speed/Duration…", keys: "cmd+r" },
        { name: "Enhance Speech", keys: "cmd+alt+e", does: [{ call: "enhance" }] },
        { name: "Scene Edit Detection…" },
      ],
    },
    {
      name: "Sequence",
      items: [{ name: "Add Edit", keys: "cmd+k" }, { name: "Auto Reframe Sequence…" }],
    },
    ...(view ? [view] : []),
    {
      name: "Help",
      items: [
        {
          name: "Search",
          keys: "cmd+shift+slash",
          does: [{ set: PR.search, to: "" }, { open: "pr-help" }],
        },
      ],
    },
  ];
}

/**
 * Everything that can open over the main window. The ids here are the ones that the menus and
 * buttons name in their `open` effects.
 */
function panels(at: Rect): WindowData[] {
  // PR is passed whole, and filePanels takes only `path`, `name` and `folder` from it.
  const files = filePanels("pr", at, PR);
  // The import panel lists the kinds it takes and is therefore 240 high, while the LUT panel has
  // no such line and gets 190. The export panel asks for 278, more than the default of 240,
  // because it holds four rows. Its location button opens the save panel while the export panel is
  // still open.
  return [
    ...files.save,
    files.open("pr-import", "Import", {
      file: PR.importFile,
      kinds: "Premiere Pro Project, Final Cut Pro XML, SubRip, QuickTime …",
      ok: confirm("Import", "import"),
    }),
    panel(
      "pr-export",
      "Export",
      at,
      [
        row(
          { gap: 12, align: "center" },
          column({ width: 90 }, hint("File Name")),
          text("", { id: PR.movieName, type: "label" }),
        ),
        row(
          { gap: 12, align: "center" },
          column({ width: 90 }, hint("Saved in")),
          button("Location: Movies", {
            id: PR.location,
            look: "quiet",
            does: [{ call: "place" }, ...save],
          }),
        ),
        row(
          { gap: 12, align: "center" },
          column({ width: 90 }, hint("Preset")),
          text("Match Source, Adaptive High Bitrate", { type: "hint" }),
        ),
        row(
          { gap: 12, align: "center" },
          column({ width: 90 }, hint("Format")),
          text("H.264", { type: "hint" }),
        ),
      ],
      [cancel(), confirm("Export", "export")],
      278,
    ),
    panel(
      "pr-find-effect",
      "Effects",
      at,
      [hint("Video Effects, Color Correction"), text("Lumetri Color", { type: "label" })],
      [cancel(), confirm("Apply to Clip", "lumetri")],
      190,
    ),
    files.open("pr-choose-lut", "Select a LUT", { file: PR.lutFile, ok: confirm("Open", "lut") }),
    helpPanel("pr-help", at, PR.search),
  ];
}

/**
 * Looks like a tab but is plain text without an effect. The ink alone shows whether it is on.
 */
const tab = (words: string, isOn = false): Node =>
  text(words, { type: "hint", ink: isOn ? "words" : "faint" });

/**
 * The list's rows are hidden until they have something to show. The empty column that grows takes
 * up the free height, so the effect controls and the status stay at the bottom however many rows
 * are visible.
 */
function projectPanel(): Node {
  return column(
    { width: 330, fill: "side", pad: [12, 12], gap: 2, as: "list", name: "Project" },
    row(
      { gap: 14, pad: [0, 8], align: "center" },
      tab("Project: Harbour film", true),
      button("Effects", { look: "quiet", does: [{ open: "pr-find-effect" }] }),
    ),
    column({ height: 8 }),
    ...Array.from({ length: ITEM_ROWS }, (_, i) =>
      row(
        {
          id: PR.item(i + 1),
          hidden: true,
          as: "row",
          pad: [6, 8],
          pack: "apart",
          align: "center",
          does: [{ call: `open:${i + 1}` }],
        },
        text("", { id: PR.itemName(i + 1), type: "label" }),
        text("", { id: PR.itemKind(i + 1), type: "hint", ink: "faint" }),
      ),
    ),
    column({ grow: 1 }),
    column(
      { id: PR.effects, hidden: true, pad: [10, 8], gap: 8, as: "group", name: "Effect Controls" },
      text("Lumetri Color", { type: "label" }),
      button("Input LUT: None", {
        id: PR.lut,
        does: [{ set: PR.lutFile, to: "Nothing yet" }, { open: "pr-choose-lut" }],
      }),
    ),
    row({ pad: [0, 8] }, text("", { id: PR.status, type: "hint", ink: "quiet" })),
  );
}

/**
 * Owns what the tracks have in common: the height, the name at the left and the number of places.
 * `node` decides what stands in a place and gets its number from 1, with the tone to fill it. The
 * type of `tone` demands a leading "#", so a colour's name does not compile.
 */
function track(
  name: string,
  tone: `#${string}`,
  node: (at: number, fill: `#${string}`) => Node,
): Node {
  // The name's column has a fixed width of 34, so the clips of both tracks begin at the same
  // distance from the left.
  return row(
    { gap: 10, align: "stretch", height: 46 },
    column({ width: 34, pack: "center" }, text(name, { type: "hint", ink: "faint" })),
    row(
      { grow: 1, gap: 2, align: "stretch" },
      ...Array.from({ length: CLIP_COLUMNS }, (_, i) => node(i + 1, tone)),
    ),
  );
}

/**
 * Clips are rows with a name and can be selected, so a click on the fourth calls "select:4".
 * Sounds are bare blocks without text or effect and can only be shown or hidden.
 */
const timeline = (): Node =>
  column(
    { grow: 1, pad: [12, 14], gap: 8, as: "group", name: "Timeline" },
    row(
      { pack: "apart", align: "center" },
      text("", { id: PR.sequence, type: "label" }),
      text("", { id: PR.length, type: "hint", ink: "quiet" }),
    ),
    track("V1", "#56589A", (at, fill) =>
      row(
        {
          id: PR.clip(at),
          hidden: true,
          as: "row",
          grow: 1,
          fill,
          radius: 2,
          pad: [7, 9],
          does: [{ call: `select:${at}` }],
        },
        text("", { id: PR.clipName(at), type: "hint" }),
      ),
    ),
    track("A1", "#2F6B57", (at, fill) =>
      column({ id: PR.sound(at), hidden: true, grow: 1, fill, radius: 2 }),
    ),
  );

/**
 * The panels are separate windows before the main one, and all of them start closed. The main
 * window's parts are hidden or empty until the app's code reaches them through the ids in PR.
 */
export function premiere(at: Rect): AppData {
  // The height above the dividing line, with 232 left for the timeline. A window 900 high gives
  // 668. The picture then gets 668 - 84 = 584, where the 84 makes room for the program's name and
  // the margins, and a width of 584 * 16 / 9, about 1038. Since the width follows from the height,
  // a higher window also has to be wider, with the 330 of the project panel beside the picture.
  const upper = at.height - 232;
  return {
    name: "Adobe Premiere Pro 2025",
    ids: { mac: PREMIERE_ID, windows: "Adobe Premiere Pro.exe" },
    pid: 5_000_846,
    menus: menus(),
    windows: [
      ...panels(at),
      {
        id: "pr",
        title: "Adobe Premiere Pro 2025 - Harbour film.prproj",
        at,
        dark: true,
        content: column(
          {},
          row(
            { align: "stretch", height: upper },
            projectPanel(),
            column(
              { grow: 1, fill: "#17171A", pad: [12, 14], gap: 10 },
              text("", { id: PR.program, type: "hint" }),
              column(
                { grow: 1, align: "center", pack: "center" },
                {
                  is: "drawing",
                  name: "Picture",
                  width: ((upper - 84) * 16) / 9,
                  height: upper - 84,
                  radius: 2,
                  svg: HARBOUR,
                },
              ),
            ),
          ),
          { is: "line" },
          timeline(),
        ),
      },
    ],
  };
}

/**
 * Read only when premiere() runs, so it can be declared after it. Its 640 by 360 have the same
 * 16:9 shape as the drawing, so "slice" has nothing to cut off. The sky comes first and the sea
 * later, because each shape covers the ones before it.
 */
const HARBOUR = `<svg width="100%" height="100%" viewBox="0 0 640 360" preserveAspectRatio="xMidYMid slice"><path fill="#E7B48A" d="M0 0h640v360H0z"/><circle cx="196" cy="168" r="54" fill="#F8E3C2"/><path fill="#B9766A" d="M0 196c90-30 150-34 230-10s190 8 410-18v192H0z"/><path fill="#3C4A63" d="M0 232h640v128H0z"/><path fill="#F8E3C2" opacity=".5" d="M150 244h92v5h-92zm16 16h60v5h-60zm10 16h40v4h-40z"/><path fill="#F3EDE2" d="M470 92h34l8 140h-50z"/><path fill="#A8433A" d="M467 140h40l2 26h-44zm-3 50h46l2 26h-50zM466 78h42v14h-42z"/><path fill="#2B2430" d="M476 60h22v18h-22zM440 232c20-12 80-14 108 0v14H440z"/></svg>`;
