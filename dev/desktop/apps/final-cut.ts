/**
 * NAME     final-cut: a simulated Final Cut Pro
 * PURPOSE  An edit can be imported, opened, changed by hand and exported with the keys and panels of the real one.
 * SCOPE    finalCut, used by the scenes. `dev/editors/final-cut-desk.ts` is its own code.
 */
import { button, column, row, text, type AppData, type MenuData, type Rect } from "../scene.ts";
import { usualMenus } from "./menus.ts";
import { cancel, confirm, filePanels, helpPanel, hint, panel } from "./panels.ts";

/**
 * The app's id on the Mac, exported so that other code can name the same app without a second copy
 * of the string.
 */
export const FINAL_CUT_ID = "com.apple.FinalCut";
/**
 * The rows are built once, hidden and empty, and are then filled through their ids. This number is
 * therefore also the limit: with 6, the ids run from fcp-project-1 to fcp-project-6, and a seventh
 * project would have no row to go in.
 */
export const PROJECT_ROWS = 6;
/**
 * The timeline's clips share one row and grow equally, so a higher limit also means narrower clips
 * when all are shown.
 */
export const CLIP_ROWS = 10;
export const CONTROL_ROWS = 11;
/**
 * Each name is both a button's label and the end of its call, as in "add:Color Curves". A new
 * spelling here therefore changes what the app's own code receives.
 */
const EFFECTS = ["Noise Reduction", "Color Curves", "Hue/Saturation Curves", "Custom LUT"];
/** The ids of what its code reads and changes. */
export const FCP = {
  // Numbers count from 1, in the id and in the call of the same row: project(1) is
  // "fcp-project-1", and a click on it calls "open:1".
  project: (at: number) => `fcp-project-${at}`,
  // The text inside the row has an id of its own, because the row is shown or hidden while the
  // text is what gets the name.
  projectName: (at: number) => `fcp-project-name-${at}`,
  // A click on clip(3) calls "select:3", so the id and the call must go on using the same number.
  clip: (at: number) => `fcp-clip-${at}`,
  clipName: (at: number) => `fcp-clip-name-${at}`,
  timeline: "fcp-timeline",
  length: "fcp-length",
  status: "fcp-status",
  name: "fcp-save-name",
  folder: "fcp-save-folder",
  path: "fcp-go-path",
  search: "fcp-help-text",
  inspector: "fcp-inspector",
  // The rows of the inspector, which is itself hidden at first. A control is seen only when both
  // the inspector and its own row are shown.
  control: (at: number) => `fcp-control-${at}`,
  controlName: (at: number) => `fcp-control-name-${at}`,
  chooseLut: "fcp-lut",
  lutFile: "fcp-lut-file",
} as const;

/**
 * Empties the name before the panel opens, so that an earlier name does not come back. "fcp-save"
 * is the id that filePanels forms from "fcp". Both ways of exporting end with these effects and
 * differ in the call before them: "xml" from the menu, "movie" from the share panel.
 */
const save = [{ set: FCP.name, to: "" }, { open: "fcp-save" }] as const;

function menus(): MenuData[] {
  // Relies on usualMenus returning File, Edit and View in this order. The items passed in go to
  // the top of File, above Close Window.
  const [file, edit, view] = usualMenus(
    { name: "Import", items: [{ name: "Media…", keys: "cmd+i" }, { name: "XML…" }] },
    { name: "Export XML…", does: [{ call: "xml" }, ...save] },
    {
      name: "Share",
      items: [
        { name: "Export File (default)…", keys: "cmd+e", does: [{ open: "fcp-share" }] },
        { name: "Apple Devices 1080p…" },
        { name: "Add Destination…" },
      ],
    },
  );
  // View is kept apart from File and Edit because Trim and Modify stand between them. A menu that
  // is undefined is left out and does not become a hole in the list. The order is Final Cut Pro,
  // File, Edit, Trim, Modify, View, Help.
  return [
    { name: "Final Cut Pro", items: [{ name: "Command Sets" }, { name: "Settings…" }] },
    ...[file, edit].flatMap((menu) => menu ?? []),
    {
      name: "Trim",
      items: [
        { name: "Blade", keys: "cmd+b" },
        { name: "Delete Clip", does: [{ call: "delete" }] },
      ],
    },
    {
      name: "Modify",
      items: [{ name: "Auto Enhance Audio" }, { name: "Match Color…", keys: "cmd+alt+m" }],
    },
    ...(view ? [view] : []),
    {
      name: "Help",
      items: [
        {
          name: "Search",
          keys: "cmd+shift+slash",
          does: [{ set: FCP.search, to: "" }, { open: "fcp-help" }],
        },
      ],
    },
  ];
}

/**
 * Builds the whole app as data. Every panel is closed at first and is opened by its id from a
 * menu, a button or a shortcut, so an id in an `open` effect must match a window in this list.
 * What can't be done with effects alone goes out as a `call` for the app's own code.
 */
export function finalCut(at: Rect): AppData {
  // Used for the library's column and again for the room left to the viewer, so that the two
  // agree.
  const browserWidth = 250;
  // The 300 is left for the dividing line and the timeline. In a window of 1400 by 900 this gives
  // 600, so the picture is 552 high and 981 wide at 16:9, below the limit of 1400 - 250 - 60 =
  // 1090. At a width of 1200 the limit of 890 applies instead.
  const viewerHeight = at.height - 300;
  // Takes the ids for path, name and folder from FCP. `save` holds two finished windows, fcp-go
  // and fcp-save, while `open` is a function that makes one more panel for choosing a file.
  const files = filePanels("fcp", at, FCP);
  return {
    name: "Final Cut Pro",
    ids: { mac: FINAL_CUT_ID, windows: "FinalCut.exe" },
    pid: 5_000_842,
    menus: menus(),
    windows: [
      ...files.save,
      panel(
        "fcp-share",
        "Export File",
        at,
        [
          text("Video and audio, as it is in the timeline", { type: "label" }),
          hint("H.264, better quality"),
        ],
        [cancel(), confirm("Next", "movie", ...save)],
      ),
      panel(
        "fcp-effects",
        "Effects",
        at,
        [
          hint("Drag an effect onto the selected clip:"),
          ...EFFECTS.map((name) =>
            button(name, { does: [{ call: `add:${name}` }, { close: "fcp-effects" }] }),
          ),
          button("Basic Title", { does: [{ call: "title" }, { close: "fcp-effects" }] }),
        ],
        [cancel()],
        320,
      ),
      files.open("fcp-choose-lut", "Choose Custom LUT", {
        file: FCP.lutFile,
        ok: confirm("Open", "lut"),
      }),
      helpPanel("fcp-help", at, FCP.search),
      {
        id: "fcp",
        title: "Final Cut Pro",
        at,
        dark: true,
        content: column(
          {},
          row(
            { align: "stretch", height: viewerHeight },
            column(
              {
                width: browserWidth,
                fill: "side",
                pad: [14, 12],
                gap: 4,
                as: "list",
                name: "Libraries",
              },
              text("Films", { type: "lead", as: "heading" }),
              ...Array.from({ length: PROJECT_ROWS }, (_, i) =>
                row(
                  {
                    id: FCP.project(i + 1),
                    hidden: true,
                    as: "row",
                    pad: [7, 10],
                    does: [{ call: `open:${i + 1}` }],
                  },
                  text("", { id: FCP.projectName(i + 1), type: "label" }),
                ),
              ),
              column({ grow: 1 }),
              text("", { id: FCP.status, type: "hint", ink: "quiet" }),
            ),
            column(
              { grow: 1, fill: "#121214", align: "center", pack: "center" },
              {
                is: "drawing",
                name: "Viewer",
                width: Math.min(at.width - browserWidth - 60, ((viewerHeight - 48) * 16) / 9),
                height: viewerHeight - 48,
                radius: 3,
                svg: BOAT,
              },
            ),
            column(
              {
                id: FCP.inspector,
                hidden: true,
                width: 230,
                fill: "side",
                pad: [14, 12],
                gap: 2,
                as: "group",
                name: "Inspector",
              },
              ...Array.from({ length: CONTROL_ROWS }, (_, i) =>
                row(
                  {
                    id: FCP.control(i + 1),
                    hidden: true,
                    as: "row",
                    pad: [6, 8],
                    does: [{ call: `control:${i + 1}` }],
                  },
                  text("", { id: FCP.controlName(i + 1), type: "hint" }),
                ),
              ),
              column({ grow: 1 }),
              button("Choose Custom LUT…", {
                id: FCP.chooseLut,
                hidden: true,
                does: [{ set: FCP.lutFile, to: "Nothing yet" }, { open: "fcp-choose-lut" }],
              }),
            ),
          ),
          { is: "line" },
          column(
            { grow: 1, pad: [12, 16], gap: 12, as: "group", name: "Timeline" },
            row(
              { pack: "apart", align: "center" },
              text("No project is open", { id: FCP.timeline, type: "label" }),
              row(
                { gap: 14, align: "center" },
                text("", { id: FCP.length, type: "hint", ink: "quiet" }),
                button("Effects", { look: "quiet", does: [{ open: "fcp-effects" }] }),
              ),
            ),
            row(
              { gap: 2, height: 74, align: "stretch" },
              ...Array.from({ length: CLIP_ROWS }, (_, i) =>
                row(
                  {
                    id: FCP.clip(i + 1),
                    hidden: true,
                    as: "row",
                    grow: 1,
                    fill: "#3C5B74",
                    radius: 4,
                    pad: [8, 10],
                    does: [{ call: `select:${i + 1}` }],
                  },
                  text("", { id: FCP.clipName(i + 1), type: "hint" }),
                ),
              ),
            ),
          ),
        ),
      },
    ],
  };
}

/**
 * It may stand below finalCut because it is read only when that function is called, after the
 * module has loaded. The picture has the shape 16:9, and "slice" fills the drawing completely:
 * where the viewer is narrower than that, the sides are cut off and no empty bars appear.
 */
const BOAT = `<svg width="100%" height="100%" viewBox="0 0 640 360" preserveAspectRatio="xMidYMid slice"><path fill="#7F9BA6" d="M0 0h640v360H0z"/><path fill="#5C7680" d="M0 214c140-26 260 12 400-6s180-10 240 0v152H0z"/><path fill="#E9DDC7" d="M318 84v120h-86zM330 70v134h96z"/><path fill="#3A2B23" d="M220 212h220l-26 40H248z"/><circle cx="520" cy="84" r="30" fill="#F3E2BE"/></svg>`;
