/**
 * NAME     final-cut: keyboard plans for Final Cut Pro's exports, and for the dialog of an import
 * PURPOSE  Each presses only what this Final Cut's own menus have shown, and saves over nothing.
 * NOTES    The labels and menu words are English. In another language the exports are refused.
 */
import { extname, isAbsolute, normalize } from "node:path/posix";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { MOVIE_EXT } from "../postconditions.ts";
import { GO_TO_KEYS, keyPressable } from "./helper-keys.ts";
import { commandIn, liveCommand, reach, seenCommand } from "./reach.ts";
import {
  type Compiled,
  CTRL_RE,
  type FlowContext,
  type FlowStep,
  isSameFile,
  labelOf,
  MAX_DIR,
  MAX_STEPS,
  NAME_RE,
  press,
  refuse,
  type,
} from "./steps.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/**
 * Handed to `labelOf` with the context, to name what should be on screen after a step.
 */
const LABELS = {
  panel: "Save As",
  go: "Go to the folder",
  exportFile: "Export File",
  next: "Next",
  save: "Save",
} as const;
/**
 * These go out with the plan as codes. Nothing in the compile functions checks them.
 */
const EXPORT_PRECONDITIONS = [
  "frontmost-final-cut",
  "project-in-timeline",
  "no-sheet",
  "input-idle",
];
const IMPORT_PRECONDITIONS = ["frontmost-final-cut", "import-dialog", "input-idle"];
const MAX_PROJECT = 120;
/**
 * Matches the library itself and any path inside it, in any case.
 */
const LIBRARY = /\.fcpbundle(?:\/|$)/i;
/**
 * Has no case flag, so it must be given text that `folded` has put in lower case.
 */
const UNSAFE_BUTTON_RE = /\b(?:replace|delete|merge|overwrite|remove|discard|erase)\b/;
/** They only add. */
const IMPORT_BUTTONS: ReadonlySet<string> = new Set([
  "import",
  "add",
  "ok",
  "continue",
  "keep both",
]);

/**
 * Makes two labels comparable whatever their case, spacing or character forms. NFKC also turns "…"
 * into three dots. A value that isn't text becomes empty.
 */
const folded = (text: unknown): string =>
  (typeof text === "string" ? text : "")
    .normalize("NFKC")
    .replace(/\s+/g, " ")
    .trim()
    .toLowerCase();

/**
 * Judges the path's text alone; whether the folder exists isn't looked up.
 */
const isFolder = (dir: unknown): dir is string =>
  typeof dir === "string" && isAbsolute(dir) && dir.length <= MAX_DIR && !CTRL_RE.test(dir);

/** An export of XML brings no catalog, and is not refused for its language. */
function isForeign({ catalog }: FlowContext): boolean {
  const lang = isRecord(catalog) ? catalog["lang"] : null;
  // "en", "en-US" and "English" pass, and "de" is foreign. A language that wasn't read isn't held
  // against the plan.
  return typeof lang === "string" && lang !== "" && !/^(?:en|english)\b/i.test(lang);
}

/**
 * Gives null for a blank name or one with control characters, and shortens a long one to
 * `MAX_PROJECT`.
 */
function projectName(project: unknown): string | null {
  if (typeof project !== "string" || !project.trim() || CTRL_RE.test(project)) return null;
  return cutText(project.normalize("NFC").trim(), MAX_PROJECT);
}

/** The same last steps of every save panel. */
const saveInto = (dir: string, name: string, what: string): FlowStep[] => [
  type(name, `Name the ${what}`),
  press(GO_TO_KEYS, "Go to a folder", LABELS.go),
  type(dir, "The edit's folder"),
  press("return", "Open that folder"),
];

/**
 * Checks the folder, the name and what is already there before it looks at the menus, so a bad
 * request gets the same answer on any Mac. Each refusal returns at once, and no partial plan
 * leaves here.
 */
export function compileExportXml(args: UnknownRecord, ctx: FlowContext): Compiled {
  const { dir, project } = args;
  if (!isFolder(dir)) return refuse("bad-folder");
  // An accented letter can be stored as one character or as two. NFC settles on one form, so the
  // same name is typed and later expected.
  const name = typeof args["name"] === "string" ? args["name"].normalize("NFC") : "";
  if (!NAME_RE.test(name)) return refuse("bad-name");
  // Both endings count: "Trip.fcpxml" and "Trip.fcpxmld" each take the name "Trip".
  const isTaken = (ctx.existing ?? []).some((entry) =>
    isSameFile(entry.replace(/\.fcpxmld?$/i, ""), name),
  );
  if (isTaken) return refuse("name-taken");
  if (isForeign(ctx)) return refuse("language");
  const command = liveCommand(ctx.command);
  if (!command) return refuse("command-unverified");
  const words = `Choose ${command.menu.join(" > ")}`;
  // `reach` answers with the steps and the route it chose, or with nothing when the helper can't
  // open the Help menu's search.
  const reached = reach(command, ctx, { words, lands: labelOf(ctx, "panel", LABELS.panel) });
  if (!reached) return refuse("no-slash-key");
  const steps = [...reached.steps, ...saveInto(dir, name, "file"), press("return", "Save the XML")];
  // The number of steps depends on the route, so the limit is checked on the finished list.
  if (steps.length > MAX_STEPS) return refuse("too-long");
  // Used in the task's sentence only. A missing project changes the wording and doesn't refuse the
  // export.
  const said = projectName(project);
  return {
    ok: true,
    recipe: "fcp.export-xml",
    route: reached.route,
    task: `Export the XML of ${said ? `"${said}"` : "the project"} into the edit's folder so I can read your changes`,
    steps,
    post: "xmlExported",
    expect: { dir, name },
    preconditions: EXPORT_PRECONDITIONS,
  };
}

/** Final Cut's default destination must be Export File already. Changing it is never a step. */
export function compileExportFile(args: UnknownRecord, ctx: FlowContext): Compiled {
  const { dir } = args;
  // The path is normalized first, so that a library reached through ".." is still recognized.
  if (!isFolder(dir) || LIBRARY.test(normalize(dir))) return refuse("bad-folder");
  const project = projectName(args["project"]);
  // Without a name of its own, the movie takes the project's.
  const given = args["name"] ?? project;
  const name = typeof given === "string" ? given.normalize("NFC") : "";
  if (!NAME_RE.test(name)) return refuse("bad-name");
  const isTaken = (ctx.existing ?? []).some((entry) => {
    const extension = extname(entry);
    const isMovie = MOVIE_EXT.includes(extension.toLowerCase());
    // "Trip.mov" takes the name "Trip", while "Trip.txt" doesn't. `isMovie` must be tested before
    // the slice: an entry without an extension would be sliced by zero and come out empty.
    return (
      isSameFile(entry, name) || (isMovie && isSameFile(entry.slice(0, -extension.length), name))
    );
  });
  if (isTaken) return refuse("name-taken");
  if (isForeign(ctx)) return refuse("language");

  const command = seenCommand(commandIn(ctx, "ShareDefaultDestination"), ctx.now ?? 0);
  // Passes the refusal on as it is, so the caller learns whether the command was stale or switched
  // off.
  if (!command.ok) return command;
  const share = (isRecord(ctx.catalog) ? ctx.catalog["share"] : null) ?? ctx.share;
  // Destinations count only if they were read from the menus themselves.
  const destinations =
    isRecord(share) && share["from"] === "ax-menu" ? share["destinations"] : null;
  const usual = (Array.isArray(destinations) ? destinations : []).filter(
    (one): one is UnknownRecord => isRecord(one) && one["is_default"] === true,
  );
  const [destination] = usual;
  // Exactly one default is needed. With two, it isn't known which one the chord would run.
  if (!destination || usual.length > 1) return refuse("default-unseen");
  const wanted = labelOf(ctx, "exportFile", LABELS.exportFile);
  // "Export File (default)…" folds to "export file (default)...", and without the mark and the
  // dots it equals "export file". "Apple Devices 1080p" doesn't, and is refused.
  if (folded(destination["name"]).replace(/\s*\(default\)|…|\.{3}/g, "") !== folded(wanted)) {
    return refuse("default-not-export-file");
  }
  if (destination["enabled"] === false) return refuse("command-disabled");
  // A menu path would need a click, and the search can't tell this item from its twin.
  if (!command.keys) return refuse("no-key");
  if (!keyPressable(command.keys, ctx.caps)) return refuse("key-not-pressable");
  // The chord opens the export, Return goes on to the save panel, and `saveInto` fills in the name
  // and folder there. The last Return must come after the folder prompt has closed, or it would
  // not reach the Save button.
  const steps = [
    press(command.keys, `Choose ${command.menu.join(" > ")}`, labelOf(ctx, "next", LABELS.next)),
    press("return", "Next", labelOf(ctx, "save", LABELS.save)),
    ...saveInto(dir, name, "movie"),
    press("return", "Save the movie"),
  ];
  return {
    ok: true,
    recipe: "fcp.export-file",
    route: "own-key",
    task: `Export "${project ?? name}" as a movie into the edit's folder`,
    steps,
    post: "movieRendered",
    expect: { dir, name, project },
    preconditions: EXPORT_PRECONDITIONS,
  };
}

/**
 * Plans a single Return on a dialog that is already open. That key runs whatever the default
 * button is, so the button's label decides whether there is a plan.
 */
export function compileConfirmImport(args: UnknownRecord, ctx: FlowContext): Compiled {
  const { library, event } = args;
  const project = typeof args["project"] === "string" ? args["project"] : "";
  // A name that is too long is refused here and not shortened as in the exports, so the project
  // looked for afterwards has its full name.
  if (!project.trim() || CTRL_RE.test(project) || project.length > MAX_PROJECT) {
    return refuse("bad-project");
  }
  const { title, defaultButton } = isRecord(ctx.dialog) ? ctx.dialog : {};
  const isDialog = typeof title === "string" && title.trim() !== "";
  if (!isDialog || typeof defaultButton !== "string" || CTRL_RE.test(defaultButton)) {
    return refuse("no-dialog");
  }
  const button = folded(defaultButton);
  // The label must be on the list word for word: "Keep Both" folds to "keep both" and passes,
  // while "Replace" and an unlisted "Import All" are refused.
  if (UNSAFE_BUTTON_RE.test(button) || !IMPORT_BUTTONS.has(button)) return refuse("unsafe-default");
  const name = project.normalize("NFC").trim();
  // Shortened for the step's text only; the checks above used the whole label.
  const label = cutText(defaultButton.trim(), 40);
  return {
    ok: true,
    recipe: "fcp.confirm-import",
    route: "dialog",
    task: `Confirm adding "${name}" to your library`,
    steps: [press("return", `Confirm the import (${label})`, cutText(name, 80))],
    post: "projectInLibrary",
    expect: {
      project: name,
      library: typeof library === "string" ? library : null,
      event: typeof event === "string" ? event : null,
    },
    preconditions: IMPORT_PRECONDITIONS,
  };
}
