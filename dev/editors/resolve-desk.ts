/**
 * NAME     resolve-desk: what the simulated desktop's DaVinci Resolve does
 * PURPOSE  It imports and exports timelines, takes scripts, and renders movies. Its window shows each of these.
 * SCOPE    runResolve on a desktop that has the app. Its project is kept in `folder`.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { basename, join } from "node:path";
import { CLIP_COLUMNS, RS, TIMELINE_ROWS } from "#dev/desktop/apps/resolve.ts";
import type { Desktop } from "#dev/desktop/contract.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { RESOLVE_ID, writePython, writeResolve } from "./installs/resolve.ts";
import { serveScripting, writeScriptingModule } from "./resolve-scripting.ts";
import { createResolve, type ResolveState, type ResolveTimeline } from "./resolve.ts";
import { lengthOf, writeProject } from "./timeline-file.ts";

const STATE = "resolve.json";

/** The user's own work, which nothing may change. */
function usersProject(): Partial<ResolveState> {
  const clip = (name: string, seconds: number) => ({
    asset: "",
    name,
    start: { num: 0, den: 1 },
    duration: { num: seconds, den: 1 },
  });
  // The length is the sum of the three clips, 38 + 21 + 36 = 95 seconds, which the window shows as
  // 1:35.
  const film: ResolveTimeline = {
    name: "Harbour film v3",
    event: "",
    frame: { num: 1, den: 25 },
    length: { num: 95, den: 1 },
    format: "",
    assets: [],
    clips: [clip("Harbour 1.mov", 38), clip("Harbour 2.mov", 21), clip("Ferry.mov", 36)],
    tools: [],
  };
  return { timelines: [film], open: film.name };
}

/**
 * Returns null when there is no saved text, which makes runResolve begin with the user's project.
 * Text that isn't JSON throws.
 */
export function readResolve(folder: string): ResolveState | null {
  const text = readTextIfExists(join(folder, STATE));
  const state: ResolveState | null = text ? JSON.parse(text) : null;
  return state;
}

/** Returns false for a desktop without a Resolve. */
export function runResolve(desktop: Desktop, folder: string): boolean {
  const app = desktop.state.scene.apps.find(({ ids }) => ids.mac === RESOLVE_ID);
  if (!app) return false;
  const appPath = writeResolve(folder);
  writeScriptingModule(folder);
  writePython(folder);
  // Saved state wins over the user's project, so earlier imports survive a new start. The callback
  // may name `save` and `draw` before they appear, since function declarations are hoisted, but it
  // must not run before `state` is set below.
  const resolve = createResolve(folder, readResolve(folder) ?? usersProject(), () => {
    save();
    draw();
  });
  // This is the object that `resolve` itself works on, not a copy, so what `act` changes here is
  // seen there too.
  const { state } = resolve;
  // Not awaited, so runResolve stays synchronous and the server begins to listen only after this
  // call.
  void serveScripting(resolve, appPath);
  let file = "";
  let saving: "timeline" | "movie" = "movie";
  // Counts from 1, as the clip columns do. 0 means that no clip is selected.
  let selected = 0;

  const say = (status: string) => desktop.change(RS.status, status);
  const clock = (seconds: number) =>
    `${Math.floor(seconds / 60)}:${String(Math.round(seconds % 60)).padStart(2, "0")}`;
  function save(): void {
    mkdirSync(folder, { recursive: true });
    writeFileAtomicSync(join(folder, STATE), JSON.stringify(state));
  }

  // The window has a fixed number of rows and columns. Those without a timeline or clip are
  // hidden, and timelines past the last row are not shown.
  function draw(): void {
    for (let at = 1; at <= TIMELINE_ROWS; at += 1) {
      const timeline = state.timelines[at - 1];
      desktop.change(RS.timelineName(at), timeline?.name ?? "");
      desktop.show(RS.timeline(at), timeline !== undefined);
    }
    const open = resolve.open();
    for (let at = 1; at <= CLIP_COLUMNS; at += 1) {
      const clip = open?.clips[at - 1];
      const length = clip ? clock(clip.duration.num / clip.duration.den) : "";
      desktop.change(RS.clipName(at), `${at === selected ? "● " : ""}${length}`);
      desktop.show(RS.clip(at), clip !== undefined);
      desktop.show(RS.sound(at), clip !== undefined);
    }
    if (!open) return;
    // Added up from the clips as they are now, so a deleted clip shortens it. The timeline's own
    // `length` stays as the file gave it.
    const { num, den } = lengthOf(open);
    desktop.change(RS.open, open.name);
    desktop.change(RS.length, clock(num / den));
    desktop.change(RS.lut, open.lut ? basename(open.lut, ".cube") : "None");
    desktop.change(RS.tools, open.tools.join(", ") || "None");
    desktop.change(RS.render, resolve.renderStatus());
  }

  // A refusal is thrown before the timeline is added, so it changes nothing but the status line. A
  // second import of the same name ends here with "exists already".
  function importTimeline(): void {
    try {
      say(`Imported ${resolve.importTimeline(file)}`);
    } catch (error) {
      say(`Nothing was imported: ${errorMessage(error).slice(0, 120)}`);
    }
  }

  async function saveAs(): Promise<void> {
    // The timeline, folder and name are all read before the first wait, so keys pressed during a
    // render can't redirect it.
    const open = resolve.open();
    const shown = desktop.read(RS.folder);
    if (!open) return;
    const name = desktop.read(RS.name).trim() || open.name;
    // Only an absolute path counts as a chosen folder. Anything else falls back to Movies in the
    // home folder.
    const target = join(shown.startsWith("/") ? shown : join(homedir(), "Movies"), name);
    try {
      if (saving === "movie") await resolve.render(open, `${target}.mov`);
      else writeFileSync(`${target}.fcpxml`, writeProject(open));
    } catch (error) {
      say(`The export failed: ${errorMessage(error).slice(0, 80)}`);
    }
  }

  /** A file panel selects the file whose path was typed, and a save panel opens the folder. */
  function goTo(path: string): void {
    // A path that doesn't exist leaves the earlier choice in place.
    if (!existsSync(path)) return;
    file = path;
    desktop.change(RS.file, basename(path));
    desktop.change(RS.folder, path);
  }

  // Takes "verb" or "verb:number": "select:2" splits into "select" and "2". A verb that no branch
  // names still ends in the last one, which clears the selection, saves and draws.
  function act(what: string): void {
    const [verb, number] = what.split(":");
    if (verb === "go") goTo(desktop.read(RS.path).trim());
    else if (verb === "load") desktop.change(RS.newName, basename(file).replace(/\.\w+$/, ""));
    else if (verb === "import") importTimeline();
    else if (verb === "movie" || verb === "timeline") {
      saving = verb;
      desktop.change(RS.name, resolve.open()?.name ?? "");
    } else if (verb === "save") void saveAs();
    else {
      if (verb === "open") state.open = state.timelines[Number(number) - 1]?.name ?? state.open;
      if (verb === "delete" && selected > 0) resolve.open()?.clips.splice(selected - 1, 1);
      // Must come after the delete, which needs the old number. Other verbs than "select" drop the
      // selection.
      selected = verb === "select" ? Number(number) : 0;
      // These edits bypass the methods of `resolve` and so its callback, which is why they save
      // and draw themselves.
      save();
      draw();
    }
  }

  save();
  draw();
  desktop.on((event) => {
    if (event.is === "called" && event.pid === app.pid) act(event.what);
  });
  return true;
}
