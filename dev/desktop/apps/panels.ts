/**
 * NAME     panels: the dialogs and file panels of a simulated editor
 * SCOPE    panel, cancel, confirm and hint for any app; filePanels and helpPanel for the editors
 */
import {
  button,
  column,
  type Effect,
  field,
  type Node,
  type Rect,
  row,
  text,
  type WindowData,
} from "../scene.ts";

/** Over the middle of its app's window. Return presses the last button. */
export function panel(
  id: string,
  title: string,
  { x, y, width }: Rect,
  content: Node[],
  buttons: Node[],
  height = 240,
): WindowData {
  return {
    id,
    title,
    at: { x: x + width / 2 - 220, y: y + 130, width: 440, height },
    dark: true,
    closed: true,
    modal: true,
    content: column(
      { pad: [20, 22], gap: 14 },
      ...content,
      column({ grow: 1 }),
      row({ gap: 10, pack: "end" }, ...buttons),
    ),
  };
}

export const cancel = (): Node => button("Cancel", { key: "escape" });
export const hint = (words: string, id?: string): Node =>
  text(words, { type: "hint", ink: "quiet", ...(id && { id }) });

/** The button that Return presses. `call` is for the app's own code. */
export const confirm = (name: string, call: string, ...then: Effect[]): Node =>
  button(name, { key: "return", look: "main", does: [{ call }, ...then] });

/** The system's panels for files. `app` begins the ids of the windows, and the app's code reads the nodes with the other ids. */
export function filePanels(
  app: string,
  at: Rect,
  { path, name, folder }: { path: string; name: string; folder: string },
) {
  const goTo = {
    name: "Go to Folder",
    keys: "cmd+shift+g",
    does: [{ set: path, to: "" }, { open: `${app}-go` }],
  };
  return {
    /** Also Go to Folder, which comes first because it opens over the others. */
    save: [
      panel(
        `${app}-go`,
        "Go to Folder",
        at,
        [hint("Go to the folder:"), field("Go to the folder", "", { id: path, focused: true })],
        [cancel(), confirm("Go", "go")],
      ),
      {
        ...panel(
          `${app}-save`,
          "Save",
          at,
          [
            hint("Save As:"),
            field("Save As", "", { id: name, focused: true }),
            row({ gap: 8 }, hint("Where:"), text("Movies", { id: folder, type: "hint" })),
          ],
          [cancel(), confirm("Save", "save")],
        ),
        keys: [goTo],
      },
    ],
    /** `file` is the id of the chosen path. `kinds` lists what the app takes. */
    open: (
      id: string,
      title: string,
      { file, kinds, ok }: { file: string; kinds?: string; ok: Node },
    ): WindowData => ({
      ...panel(
        id,
        title,
        at,
        [
          hint("Selected:"),
          text("Nothing yet", { id: file, type: "label" }),
          ...(kinds ? [hint(kinds)] : []),
        ],
        [cancel(), ok],
        kinds ? 240 : 190,
      ),
      keys: [goTo],
    }),
  };
}

/** Searches the menus for an item. */
export const helpPanel = (id: string, at: Rect, search: string): WindowData =>
  panel(
    id,
    "Help",
    at,
    [field("Search", "", { id: search, search: true, focused: true })],
    [button("Choose", { key: "return", look: "main", does: [{ choose: search }] })],
  );
