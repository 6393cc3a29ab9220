/**
 * NAME     final-cut: a stand-in for an installed Final Cut Pro
 * PURPOSE  Runs the app's own osascript programs against objects that answer like the real ones.
 * SCOPE    createFinalCut. Its `apps` takes the place of the platform's.
 * NOTES    Its objects know only what Final Cut's dictionary knows, so that a wrong term fails. Other
 *          tools, xmllint among them, are the real ones.
 */
import { readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { fileURLToPath } from "node:url";
import { runInNewContext } from "node:vm";
import type { Rational } from "#main/editing/fcp/media-time.ts";
import { systemIo } from "#main/platform/io.ts";
import { pickAdapter } from "#main/platform/index.ts";
import type { AppsArea, Runner } from "#main/platform/types.ts";
import { writeFinalCutApp } from "./final-cut-app.ts";
import { keepEffects } from "./final-cut-effects.ts";
import { eventsIn, type HeldProject, readProjects } from "./timeline-file.ts";

const BUNDLE_ID = "com.apple.FinalCut";

/**
 * One mutable object, shared by the runner and the scripting objects. A caller may change a field
 * between two calls, and the next script or import sees it.
 */
export interface FinalCutState {
  installed: boolean;
  running: boolean;
  /** The user lets the app ask Final Cut. */
  automation: boolean;
  /** Reads of a new project's length until its sequence is filled. */
  emptyReads: number;
  /** Frames that an import gains or loses. */
  framesOff: number;
  /**
   * The first one counts as the open library. Order therefore matters, and new ones go to the end.
   */
  libraries: Library[];
}
interface Library {
  name: string;
  /** Null for a library whose place the dictionary does not tell. */
  file: string | null;
  events: { name: string; projects: Project[] }[];
}
/**
 * Each project has its own countdown, copied from the state on import. A later change of the
 * state's number affects later imports, not projects already held.
 */
type Project = HeldProject & { emptyReads: number };

/**
 * A given field replaces the default whole: passing `libraries` drops "Films" instead of adding to
 * it.
 */
export function installed(folder: string, given: Partial<FinalCutState> = {}): FinalCutState {
  return {
    installed: true,
    running: false,
    automation: true,
    emptyReads: 1,
    framesOff: 0,
    libraries: [{ name: "Films", file: join(folder, "Movies", "Films.fcpbundle"), events: [] }],
    ...given,
  };
}

/**
 * The returned state is the very object that the runner works on, so it serves both to inspect
 * imports and to steer what comes next.
 */
export function createFinalCut(
  folder: string,
  given: Partial<FinalCutState> = {},
): { apps: AppsArea; state: FinalCutState; bundleId: string; appPath: string } {
  const appPath = join(folder, "Applications", "Final Cut Pro.app");
  writeFinalCutApp(appPath);
  const state = installed(folder, given);
  const system = systemIo();
  const run: Runner = async (program, args, options) => {
    const tool = program.split("/").at(-1);
    if (tool === "osascript") return { stdout: runScript(state, appPath, args), stderr: "" };
    // Everything but osascript and open goes to the real system.
    if (tool !== "open") return system.run(program, args, options);
    // Expects a flag, the bundle id and the file, in that order; the flag itself is not looked at.
    const [, bundleId, file = ""] = args;
    if (!state.installed || bundleId !== BUNDLE_ID)
      throw new Error(`Unable to find application with bundle identifier ${bundleId}`);
    // Set before the file is read, so the app counts as running even if reading or importing then
    // throws.
    state.running = true;
    importFile(state, readFileSync(file, "utf8"));
    return { stdout: "", stderr: "" };
  };
  return { apps: pickAdapter("darwin", { run }).apps, state, bundleId: BUNDLE_ID, appPath };
}

/** Into the library that the file names. One that isn't there yet is made. */
function libraryFor({ libraries }: FinalCutState, text: string): Library | undefined {
  const [, url] = /<option key="library location" value="([^"]*)"/.exec(text) ?? [];
  const file = url?.startsWith("file:") ? fileURLToPath(url).replace(/\/$/, "") : null;
  const [open] = libraries;
  // No location, one that isn't a file URL, and a path that isn't a library bundle all fall back
  // to the open library. That is undefined if the list is empty.
  if (!file?.endsWith(".fcpbundle") || file === open?.file) return open;
  const known = libraries.find((one) => one.file === file);
  const library = known ?? { name: basename(file, ".fcpbundle"), file, events: [] };
  if (!known) libraries.push(library);
  return library;
}

/** Into the first library, which is the one that is open, unless the file names another. */
export function importFile(state: FinalCutState, text: string): Project[] {
  const library = libraryFor(state, text);
  // Finds an event by name or makes it, so importing twice into "Day 1" fills one event. Without a
  // library the event is made but kept nowhere, and the projects are still returned.
  const eventNamed = (name: string) => {
    const event = library?.events.find((one) => one.name === name) ?? { name, projects: [] };
    if (!library?.events.includes(event)) library?.events.push(event);
    return event;
  };
  // Done before the projects are read, so that an event without any project exists afterwards too.
  for (const { name } of eventsIn(text)) eventNamed(name);
  return readProjects(text).map((read) => {
    // The sum below adds `framesOff` frames over a common denominator. With a length of 10/1, a
    // frame of 1001/30000 and one frame off, it gives 10 × 30000 + 1 × 1001 × 1 = 301001 over
    // 30000. The fraction is not reduced, so compare by value.
    const { length, frame } = read;
    const { assets } = read;
    const project = {
      ...read,
      clips: read.clips.map((clip) =>
        clip.inside ? { ...clip, inside: keepEffects({ inside: clip.inside, assets }) } : clip,
      ),
      length: {
        num: length.num * frame.den + state.framesOff * frame.num * length.den,
        den: length.den * frame.den,
      },
      emptyReads: state.emptyReads,
    };
    // Appended even if the event already holds a project of that name; a repeated import leaves
    // two.
    eventNamed(read.event).projects.push(project);
    return project;
  });
}

/**
 * Scripts ask `isNil()` instead of comparing with null, so every object handed to them needs this
 * method, the absent one included.
 */
const NIL = { isNil: () => true };
const native = <Fields extends object>(fields: Fields) => ({ isNil: () => false, ...fields });
const text = (js: string) => native({ js });
const list = (items: readonly unknown[]) =>
  native({ count: items.length, objectAtIndex: (at: number) => items[at] });

/**
 * Throws whatever the script throws, so a term that the objects below lack surfaces as an error of
 * the runner.
 */
export function runScript(state: FinalCutState, appPath: string, args: readonly string[]): string {
  // The program follows `-e`, and what comes after it is passed to the program. For `-l JavaScript
  // -e CODE a b` the index is 3 and argv is a and b.
  const source = args.indexOf("-e") + 1;
  const url = native({ path: text(appPath) });
  const app = native({ bundleIdentifier: text(BUNDLE_ID), bundleURL: url });
  const isInstalled = (id: string) => state.installed && id === BUNDLE_ID;
  // Finder is in front, so Final Cut is not the frontmost app even while it runs.
  const workspace = {
    frontmostApplication: native({ bundleIdentifier: text("com.apple.finder"), bundleURL: NIL }),
    URLsForApplicationsToOpenURL: () => list(state.installed ? [url] : []),
    URLForApplicationWithBundleIdentifier: (id: string) => (isInstalled(id) ? url : NIL),
  };
  const globals = {
    ObjC: { import: () => undefined, deepUnwrap: (value: unknown) => value },
    $: {
      NSWorkspace: { sharedWorkspace: workspace },
      NSURL: { fileURLWithPath: (path: string) => native({ path: text(path) }) },
      NSBundle: {
        // Ignores the URL it is given: each one leads to Final Cut's bundle.
        bundleWithURL: () => app,
        bundleWithPath: () => native({ localizations: list([text("en")]) }),
        preferredLocalizationsFromArrayForPreferences: (localizations: unknown) => localizations,
      },
      NSFontManager: { sharedFontManager: { availableFonts: ["Avenir Next"] } },
      NSUserDefaults: {
        alloc: { initWithSuiteName: () => ({ stringArrayForKey: () => list([text("en-GB")]) }) },
      },
      NSRunningApplication: {
        runningApplicationsWithBundleIdentifier: (id: string) =>
          list(isInstalled(id) && state.running ? [app] : []),
      },
    },
    Application: () => dictionary(state),
    argv: args.slice(source + 1),
  };
  // osascript calls the script's `run` by itself, while a bare context does not, hence the added
  // call. It stands on a new line so that a comment at the end of the program can't swallow it.
  // Like osascript, the result is printed with a line end.
  const printed: unknown = runInNewContext(`${args[source]}\nrun(argv)`, globals);
  return `${String(printed)}\n`;
}

/** Final Cut's scripting dictionary, as far as it concerns projects. */
function dictionary(state: FinalCutState) {
  const time = ({ num, den }: Rational) => ({ value: num, timescale: den, epoch: 0, flags: 1 });
  const sequenceOf = (project: Project) => ({
    frameDuration: () => time(project.frame),
    duration: () => {
      // Reading has a side effect: with a count of 1 the first read gives 0/1 and the second the
      // true length. A caller has to ask again before it judges the length.
      if (project.emptyReads > 0) {
        project.emptyReads -= 1;
        return time({ num: 0, den: 1 });
      }
      return time(project.length);
    },
    startTime: () => time({ num: 0, den: 1 }),
    timecodeFormat: () => "nondrop frame",
  });
  return {
    running: () => state.running,
    libraries: () => {
      // Thrown when the libraries are read, not by `running`, so a script can still learn whether
      // the app runs when permission is lacking.
      if (!state.automation)
        throw Object.assign(new Error("Command failed: osascript"), {
          code: 1,
          stderr: "execution error: Error: Not authorized to send Apple events. (-1743)\n",
        });
      // Properties are functions, as in JavaScript for Automation, and the lists are built anew on
      // each call, so a later import shows up.
      return state.libraries.map((library) => ({
        name: () => library.name,
        file: () => library.file,
        events: () =>
          library.events.map((event) => ({
            name: () => event.name,
            projects: () =>
              event.projects.map((project, at) => ({
                name: () => project.name,
                // Counts within its event, so the first project of each event is project-1. An id
                // is unique only together with the event.
                id: () => `project-${at + 1}`,
                sequence: () => sequenceOf(project),
              })),
          })),
      }));
    },
  };
}
