/**
 * NAME     final-cut-desk: what the simulated desktop's Final Cut Pro does
 * PURPOSE  It imports a file, opens a project, loses a clip by hand, and exports XML or a movie.
 * SCOPE    runFinalCut on a desktop that has the app. Its libraries are kept in `folder`.
 * NOTES    An import doesn't open the project, as in the real one.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { Desktop } from "#dev/desktop/contract.ts";
import {
  CLIP_ROWS,
  CONTROL_ROWS,
  FCP,
  FINAL_CUT_ID,
  PROJECT_ROWS,
} from "#dev/desktop/apps/final-cut.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { writeFinalCutApp } from "./final-cut-app.ts";
import { addEffect, addTitle, controlsOf, press } from "./final-cut-effects.ts";
import { type FinalCutState, importFile, installed } from "./final-cut.ts";
import {
  checkMedia,
  type HeldProject,
  lengthOf,
  renderMovie,
  writeProject,
} from "./timeline-file.ts";

/** Where the tools that act as the system's find what is installed. */
export const EDITORS_ENV = "OTTERVALE_EDITORS";
const STATE = "final-cut.json";

export const appPathIn = (folder: string): string =>
  join(folder, "Applications", "Final Cut Pro.app");

/** Null where no Final Cut is installed. */
export function readFinalCut(folder: string | undefined): FinalCutState | null {
  // An undefined folder, a folder without the state file and an empty state file all count as not
  // installed.
  const text = folder ? readTextIfExists(join(folder, STATE)) : null;
  const state: FinalCutState | null = text ? JSON.parse(text) : null;
  return state;
}

/** Returns false for a desktop without a Final Cut. */
export function runFinalCut(desktop: Desktop, folder: string): boolean {
  const app = desktop.state.scene.apps.find(({ ids }) => ids.mac === FINAL_CUT_ID);
  if (!app) return false;
  writeFinalCutApp(appPathIn(folder));
  // A state saved earlier is taken up again, so the libraries outlast a restart of the desktop.
  const state = readFinalCut(folder) ?? installed(folder, { emptyReads: 0 });
  state.running = true;
  // The same object as in `state.libraries`, not a copy. That is why changes to its clips reach
  // the disk with the next save.
  let open: HeldProject | null = null;
  // Counts from 1, as the rows do. 0 means that no clip is selected.
  let selected = 0;
  // Set when an export is chosen, and read later when the save panel is confirmed.
  let exporting: "xml" | "movie" = "xml";

  // The order across all libraries and events is also the row order: "open:2" opens the second
  // project of this list.
  const projects = (): HeldProject[] =>
    state.libraries.flatMap(({ events }) => events.flatMap((event) => event.projects));
  const say = (status: string) => desktop.change(FCP.status, status);
  const save = () => {
    mkdirSync(folder, { recursive: true });
    writeFileAtomicSync(join(folder, STATE), JSON.stringify(state));
  };
  /** The effects of the selected clip. */
  const inspected = () => {
    // With nothing selected the index is -1, which finds no clip, so the inspector stays empty.
    const clip = open?.clips[selected - 1];
    return open && clip ? controlsOf({ inside: clip.inside ?? "", assets: open.assets }) : [];
  };
  // Minutes and two-digit seconds: 75 becomes "1:15" and 4 becomes "0:04".
  const clock = (time: number) =>
    `${Math.floor(time / 60)}:${String(Math.round(time % 60)).padStart(2, "0")}`;
  // Goes through every row, not just the filled ones, so that rows left over from a longer list
  // are emptied and hidden. Whatever exceeds the number of rows is not shown.
  const draw = () => {
    const listed = projects();
    for (let at = 1; at <= PROJECT_ROWS; at += 1) {
      desktop.change(FCP.projectName(at), listed[at - 1]?.name ?? "");
      desktop.show(FCP.project(at), at <= listed.length);
    }
    const clips = open?.clips ?? [];
    for (let at = 1; at <= CLIP_ROWS; at += 1) {
      const clip = clips[at - 1];
      const length = clip ? clock(clip.duration.num / clip.duration.den) : "";
      desktop.change(FCP.clipName(at), `${at === selected ? "● " : ""}${length}`);
      desktop.show(FCP.clip(at), clip !== undefined);
    }
    const controls = inspected();
    desktop.show(FCP.inspector, controls.length > 0);
    desktop.show(
      FCP.chooseLut,
      controls.some(({ value }) => value === "LUT"),
    );
    for (let at = 1; at <= CONTROL_ROWS; at += 1) {
      desktop.change(FCP.controlName(at), controls[at - 1]?.label ?? "");
      desktop.show(FCP.control(at), at <= controls.length);
    }
    // Without an open project the timeline's texts stay as they were.
    if (!open) return;
    const { num, den } = lengthOf(open);
    desktop.change(FCP.timeline, open.name);
    desktop.change(FCP.length, `Total ${clock(num / den)}`);
  };

  function take(path: string): void {
    try {
      const imported = importFile(state, readFileSync(path, "utf8"));
      // importFile has already put the projects into the state, so a failed media check has to
      // take them out again. All of them go: if one of two projects lacks its media, neither is
      // imported.
      try {
        imported.forEach(checkMedia);
      } catch (error) {
        // Compared as objects, not by name, so an earlier project with the same name stays.
        for (const { events } of state.libraries)
          for (const event of events)
            event.projects = event.projects.filter((one) => !imported.includes(one));
        // Passed on to the outer catch, which shows the reason in the status.
        throw error;
      }
      say(`Imported ${imported.map(({ name }) => name).join(", ")}`);
    } catch (error) {
      say(`The file was not imported: ${errorMessage(error)}`);
    }
    save();
    draw();
  }

  // Failures while writing or rendering end in the status text. The caller does not wait for the
  // result.
  async function write(): Promise<void> {
    if (!open) return say("No project is open");
    const name = desktop.read(FCP.name).trim() || open.name;
    // Only an absolute path is used as it stands. Any other text in the field means the Movies
    // folder in the user's home.
    const shown = desktop.read(FCP.folder);
    const file = join(shown.startsWith("/") ? shown : join(homedir(), "Movies"), name);
    try {
      if (exporting === "xml") writeFileSync(`${file}.fcpxml`, writeProject(open));
      else {
        say(`Exporting ${name}`);
        await renderMovie(open, `${file}.mov`);
      }
      say(`Exported ${name}`);
    } catch (error) {
      say(`The export failed: ${errorMessage(error).slice(0, 80)}`);
    }
  }

  /** On the selected clip. */
  function changeEffects(verb: string, name: string): void {
    // Effects belong to one clip, so without a selected clip the call does nothing.
    const clip = open?.clips[selected - 1];
    if (!open || !clip) return;
    const effected = { inside: clip.inside ?? "", assets: open.assets };
    const controls = inspected();
    if (verb === "add" || verb === "title") {
      const { inside, assets } =
        verb === "add" ? addEffect(effected, name) : addTitle(effected, clip.start);
      clip.inside = inside;
      open.assets = assets;
    } else {
      const isLut = verb === "lut";
      // The LUT file goes to the last control that shows "LUT". Other controls are found by their
      // row, counted from 1.
      const control = isLut
        ? controls.findLast(({ value }) => value === "LUT")
        : controls[Number(name) - 1];
      const lut = isLut ? desktop.read(FCP.lutFile) : "";
      if (control) clip.inside = press(effected, control, lut);
    }
    save();
    draw();
  }

  // Takes a verb with an optional argument after a colon: "select:2" gives "select" and "2", while
  // "save" leaves the argument empty.
  function act(what: string): void {
    const [verb = "", number = ""] = what.split(":");
    if (verb === "xml" || verb === "movie") exporting = verb;
    else if (verb === "go") {
      // Both panels share one path field. Whether the LUT panel is on the screen decides where the
      // path goes.
      const isLut = desktop.state.order.includes("fcp-choose-lut");
      desktop.change(isLut ? FCP.lutFile : FCP.folder, desktop.read(FCP.path).trim());
    } else if (["add", "title", "control", "lut"].includes(verb)) changeEffects(verb, number);
    else if (verb === "save") void write();
    else {
      // A row without a project keeps the current one open.
      if (verb === "open") open = projects()[Number(number) - 1] ?? open;
      if (verb === "delete" && open && selected > 0) {
        open.clips.splice(selected - 1, 1);
        save();
      }
      // Every verb that gets here, other than "select", clears the selection. After a deletion the
      // old number would point at the next clip.
      selected = verb === "select" ? Number(number) : 0;
      draw();
    }
  }

  // Saved before any event arrives, so that readers of the folder already find the app marked as
  // running.
  save();
  draw();
  desktop.on((event) => {
    if (event.is === "file" && event.pid === app.pid) take(event.path);
    if (event.is === "called" && event.pid === app.pid) act(event.what);
  });
  return true;
}
