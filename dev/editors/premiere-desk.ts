/**
 * NAME     premiere-desk: what the simulated desktop's Premiere Pro does
 * PURPOSE  It imports files as new items, opens a sequence, runs a feature of its own, and exports XML or a movie.
 * SCOPE    runPremiere on a desktop that has the app. Its project is kept in `folder`.
 * NOTES    An import opens nothing. Commands work on whatever sequence is open, and on the panel last clicked.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { basename, extname, join } from "node:path";
import type { Desktop } from "#dev/desktop/contract.ts";
import { itemsOf } from "#dev/desktop/apps/menus.ts";
import { CLIP_COLUMNS, ITEM_ROWS, PR, PREMIERE_ID } from "#dev/desktop/apps/premiere.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { writePremiere } from "./installs/premiere.ts";
import {
  checkClips,
  type HeldSequence,
  readSequences,
  renderSequence,
  secondsIn,
  writeSequence,
} from "./premiere-sequence.ts";

const STATE = "premiere.json";
const ENHANCE = `<filter>
<enabled>TRUE</enabled>
<effect>
<name>Enhance Speech</name>
<effectid>EnhanceSpeech</effectid>
<mediatype>audio</mediatype>
</effect>
</filter>`;

/**
 * draw and setLut know the effect by this name, so it must stay the same as the one that lumetri
 * writes.
 */
const LUMETRI = /<name>Lumetri Color<\/name>/;
const lumetri = (lut: string | null) => `<filter>
<enabled>TRUE</enabled>
<effect>
<name>Lumetri Color</name>
<effectid>Lumetri</effectid>
<mediatype>video</mediatype>
<parameter authoringApp="PremierePro">
<parameterid>2</parameterid>
<name>Input LUT</name>
<value>${lut ? encodeURI(`file://localhost${lut}`).replace(/&/g, "&amp;") : ""}</value>
</parameter>
</effect>
</filter>`;

/**
 * An item that can be opened is known by its sequence, not by its kind.
 */
export interface PremiereItem {
  name: string;
  kind: "Sequence" | "Clip" | "Captions";
  sequence?: HeldSequence;
}
export interface PremiereState {
  items: PremiereItem[];
}

/** The user's own work, which nothing may change. */
function usersProject(): PremiereState {
  const clip = (name: string, from: number, to: number) => ({
    name,
    file: join(homedir(), "Movies", name),
    from,
    to,
    filters: [],
  });
  // The clips last 240 and 310 frames, so the film has 550 frames, or 22 seconds at 25 a second.
  const clips = [clip("Harbour 1.mov", 0, 240), clip("Harbour 2.mov", 90, 400)];
  return {
    items: [
      {
        name: "Harbour film",
        kind: "Sequence",
        sequence: { name: "Harbour film", timebase: 25, ntsc: false, clips },
      },
      ...clips.map(({ name }) => ({ name, kind: "Clip" as const })),
    ],
  };
}

export function readPremiere(folder: string): PremiereState | null {
  const text = readTextIfExists(join(folder, STATE));
  // A missing file and an empty one both give null, and runPremiere then starts with the user's
  // project.
  const state: PremiereState | null = text ? JSON.parse(text) : null;
  return state;
}

/** Returns false for a desktop without a Premiere Pro. */
export function runPremiere(
  desktop: Desktop,
  folder: string,
  { dropsEffects = false }: { dropsEffects?: boolean } = {},
): boolean {
  const app = desktop.state.scene.apps.find(({ ids }) => ids.mac === PREMIERE_ID);
  if (!app) return false;
  writePremiere(folder);
  // A saved project wins, so a second run on the same folder goes on where the last one ended.
  const state = readPremiere(folder) ?? usersProject();
  // The open sequence is the same object as the one in the items, not a copy. Filters added
  // through it are therefore saved with the state, and copying it here would lose them.
  let open = state.items.find(({ sequence }) => sequence)?.sequence ?? null;
  let panel: "project" | "timeline" = "timeline";
  // Numbers count from 1, as the rows on the screen do. They mean items while the panel is
  // "project" and clips while it is "timeline", so the two must change together.
  let selected = new Set<number>();
  // Both exports use one save panel. The command that opens it sets this, and saveAs reads it
  // later.
  let saving: "xml" | "movie" = "xml";
  let movie = { folder: join(homedir(), "Movies"), name: "" };

  const say = (status: string) => desktop.change(PR.status, status);
  const save = () => {
    mkdirSync(folder, { recursive: true });
    writeFileAtomicSync(join(folder, STATE), JSON.stringify(state));
  };
  const clock = (seconds: number) =>
    `${Math.floor(seconds / 60)}:${String(Math.round(seconds % 60)).padStart(2, "0")}`;

  function draw(): void {
    // Rows without an item are emptied and hidden too, or old texts would stay. Items beyond the
    // last row are kept in the state but not shown.
    for (let at = 1; at <= ITEM_ROWS; at += 1) {
      const item = state.items[at - 1];
      desktop.change(PR.itemName(at), item?.name ?? "");
      desktop.change(PR.itemKind(at), item?.kind ?? "");
      desktop.show(PR.item(at), item !== undefined);
    }
    for (let at = 1; at <= CLIP_COLUMNS; at += 1) {
      const clip = open?.clips[at - 1];
      desktop.change(PR.clipName(at), clip ? `${selected.has(at) ? "● " : ""}${clip.name}` : "");
      desktop.show(PR.clip(at), clip !== undefined);
      desktop.show(PR.sound(at), clip !== undefined);
    }
    // The panel shows the first colour effect found on any clip, or hides when there is none.
    const [effect] =
      open?.clips.flatMap(({ filters }) => filters.filter((one) => LUMETRI.test(one))) ?? [];
    // The pattern wants at least one character, so an effect with an empty value gives no match
    // and the label says "None".
    const lut = /<value>([^<]+)<\/value>/.exec(effect ?? "")?.[1];
    desktop.show(PR.effects, effect !== undefined);
    desktop.change(PR.lut, `Input LUT: ${lut ? decodeURI(basename(lut, ".cube")) : "None"}`);
    desktop.change(PR.sequence, open?.name ?? "Timeline: (no sequences)");
    desktop.change(PR.program, `Program: ${open?.name ?? "(no sequences)"}`);
    desktop.change(PR.length, open ? clock(secondsIn(open)) : "");
    for (const name of ["Media…", "Final Cut Pro XML…", "Enhance Speech"]) {
      const item = itemsOf(app?.menus ?? []).find((one) => one.name === name);
      // Commands that work on a sequence can't be used until one is open.
      if (item) item.disabled = open === null;
    }
  }

  function importFile(): void {
    const path = desktop.read(PR.importFile);
    // The field holds other text until a file was chosen, and nothing is imported then.
    if (!path.startsWith("/")) return;
    try {
      const name = basename(path, extname(path));
      if (extname(path) === ".srt") {
        // The text isn't used. Reading it makes a missing file fail here, before an item is added.
        readFileSync(path);
        state.items.push({ name: basename(path), kind: "Captions" });
      } else {
        const sequences = readSequences(readFileSync(path, "utf8"));
        // All sequences are checked before the first is added, so one with a bad clip leaves the
        // project as it was.
        sequences.forEach(checkClips);
        for (const sequence of sequences) {
          if (dropsEffects) for (const clip of sequence.clips) clip.filters = [];
          state.items.push({ name: sequence.name, kind: "Sequence", sequence });
        }
      }
      say(`Imported ${name}`);
    } catch (error) {
      say(`The file was not imported: ${errorMessage(error).slice(0, 80)}`);
    }
    save();
    draw();
  }

  /** Into the panel that is open. */
  function goTo(): void {
    const path = desktop.read(PR.path).trim();
    const isOpen = (panelId: string) => desktop.state.order.includes(panelId);
    // The open panel decides which field gets the path, with the import panel before the LUT one.
    // With neither open, it becomes the save panel's folder. A path that doesn't exist changes
    // nothing.
    const into = isOpen("pr-import") ? PR.importFile : isOpen("pr-choose-lut") ? PR.lutFile : null;
    if (existsSync(path)) desktop.change(into ?? PR.folder, path);
  }

  function saveAs(): void {
    const shown = desktop.read(PR.folder);
    const into = shown.startsWith("/") ? shown : join(homedir(), "Movies");
    const name = desktop.read(PR.name).trim() || (open?.name ?? "Sequence");
    if (saving === "movie") {
      movie = { folder: into, name };
      desktop.change(PR.location, `Location: ${basename(into)}`);
      // For a movie, the save panel just sets the place and the name. The file is written later,
      // by the export command.
      return desktop.change(PR.movieName, name);
    }
    const file = join(into, `${name}.xml`);
    if (!open || existsSync(file)) return say(`“${name}.xml” is there already`);
    writeFileSync(file, writeSequence(open));
    say(`Exported ${name}`);
  }

  async function exportMovie(): Promise<void> {
    if (!open) return;
    const file = join(movie.folder, `${movie.name}.mp4`);
    say(`Exporting ${movie.name}`);
    try {
      // An existing movie is not overwritten. Throwing here sends the reason to the same status
      // line as a failed render.
      if (existsSync(file)) throw new Error("that file is there already");
      await renderSequence(open, file);
      say(`Exported ${movie.name}`);
    } catch (error) {
      say(`The export failed: ${errorMessage(error).slice(0, 80)}`);
    }
  }

  /** On the clips of the timeline, or on the project's own clips while that panel has the focus. */
  function enhance(): void {
    if (panel === "project") {
      for (const at of selected) {
        const item = state.items[at - 1];
        if (item) item.name = `${item.name} - Enhanced`;
      }
    } else {
      // The index counts from 0 and the selection from 1. Running the feature twice adds a second
      // filter to the clip.
      for (const [index, clip] of (open?.clips ?? []).entries())
        if (selected.has(index + 1)) clip.filters.push(ENHANCE);
    }
    save();
  }

  /** On the first clip. */
  function setLut(lut: string | null): void {
    const [clip] = open?.clips ?? [];
    if (!clip) return;
    // The old colour effect goes before the new one is added, so the clip has one at most, and its
    // other filters stay.
    clip.filters = [...clip.filters.filter((one) => !LUMETRI.test(one)), lumetri(lut)];
    save();
  }

  function act(what: string): void {
    // A command may carry a row: "open:3" gives the verb open and the number 3. Without one, the
    // number is NaN, which the verbs that have no row don't use.
    const [verb, number] = what.split(":");
    const at = Number(number);
    if (verb === "import") return importFile();
    if (verb === "go") return goTo();
    if (verb === "save") return saveAs();
    // An export takes a while and tells its end through the status line, so nothing waits for it
    // here.
    if (verb === "export") return void exportMovie();
    if (verb === "xml" || verb === "place") saving = verb === "xml" ? "xml" : "movie";
    if (verb === "media") {
      movie.name = open?.name ?? "";
      desktop.change(PR.movieName, movie.name);
    }
    if (verb === "enhance") enhance();
    if (verb === "lumetri") setLut(null);
    if (verb === "lut") setLut(desktop.read(PR.lutFile));
    if (verb === "select-all") {
      const all = panel === "project" ? state.items : (open?.clips ?? []);
      selected = new Set(all.map((_, index) => index + 1));
    }
    if (verb === "open" || verb === "select") {
      // Opening a row without a sequence, such as a clip, moves the focus to the project panel and
      // selects that row, while the open sequence stays. Opening one with a sequence shows it with
      // nothing selected, so a feature needs a selection first.
      const sequence = verb === "open" ? state.items[at - 1]?.sequence : null;
      panel = verb === "open" && !sequence ? "project" : "timeline";
      selected = new Set(sequence ? [] : [at]);
      open = sequence ?? open;
    }
    draw();
  }

  // The first state is saved and drawn before any command comes, so readPremiere and the screen
  // agree from the start.
  save();
  draw();
  desktop.on((event) => {
    // Commands called in other apps on the desktop arrive here too, and are passed over.
    if (event.is === "called" && event.pid === app.pid) act(event.what);
  });
  return true;
}
