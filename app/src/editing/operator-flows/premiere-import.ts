/**
 * NAME     premiere-import: brings an edit's files into the Premiere Pro project that is open
 * PURPOSE  They come in as new items. Nothing is saved, replaced or removed.
 * SCOPE    The plan, whether it can be offered now, and whether the import landed. Pure.
 * NOTES    More than two files take several runs, each on a card of its own.
 */
import { basename, extname, join } from "node:path/posix";
import type { Judged } from "#main/editing/postconditions.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { GO_TO_KEYS, keyPressable } from "./helper-keys.ts";
import { jobFile, TAG } from "./job-file.ts";
import {
  isOpenFolder,
  labelsIn,
  liveImport,
  notInFront,
  plainLabel,
  premiereCatalog,
  premiereLabels,
  premiereReady,
} from "./premiere-reach.ts";
import {
  checkPlanShape,
  type Compiled,
  CTRL_RE,
  type FlowContext,
  type FlowRefusal,
  type FlowRun,
  type FlowStep,
  press,
  refuse,
  type,
  wait,
} from "./steps.ts";

/** The project files that Premiere Pro imports, by the name of their format. */
export const PROJECT_EXT: ReadonlyMap<string, string> = new Map([
  [".xml", "xmeml"],
  [".otio", "otio"],
]);
/**
 * Keys are lower case with their dot, because both lookups lower-case the extension first.
 */
export const CAPTION_EXT: ReadonlyMap<string, string> = new Map([[".srt", "srt"]]);
/** A button of the Import window. */
const IMPORT_PANEL_LABEL = "Cancel";
/**
 * Each file takes five steps, and a second one adds a wait, so a full run has 5 + 1 + 5 = 11.
 * Raising this lengthens the plan that checkPlanShape must accept.
 */
export const FILES_PER_RUN = 2;
/**
 * Waited between two files of one run, before the Import key is pressed again.
 */
const IMPORT_SETTLE_MS = 3000;
const MAX_SEQUENCE = 200;

/**
 * The nulls are meant to reach the compiler: a null `sequence` or `project` is refused there with
 * code "file", not thrown.
 */
export interface ImportArgs {
  jobDir: string;
  project: string | null;
  captions: string[];
  sequence: string | null;
}

/** From what an export stage wrote. */
export function premiereImportArgs(exported: unknown, jobDir: string): ImportArgs {
  const { files, project } = isRecord(exported) ? exported : {};
  // Collects the paths of one role. Entries that are no record, have another role, or have an
  // empty name or one with a slash are dropped without an error.
  const written = (role: string) =>
    (Array.isArray(files) ? files : []).flatMap((file) => {
      const name = isRecord(file) && file["role"] === role ? file["name"] : null;
      return typeof name === "string" && name && !name.includes("/") ? [join(jobDir, name)] : [];
    });
  // Exactly one project file is accepted. With two, `others` holds one and `project` becomes null,
  // rather than the first being picked by chance.
  const [main = null, ...others] = written("project");
  return {
    jobDir,
    project: others.length > 0 ? null : main,
    captions: written("captions").filter((file) => CAPTION_EXT.has(extname(file).toLowerCase())),
    sequence: typeof project === "string" ? project : null,
  };
}

/**
 * Checks run from the edit's own files to the live menu, and the first failure is returned. The
 * files are then split into runs, each checked for shape. The first run's task and steps also
 * stand at the top of the plan, while `runs` holds the first and later ones together.
 */
export function compilePremiereImport(args: UnknownRecord, ctx: FlowContext): Compiled {
  const notReady = premiereReady(ctx);
  if (notReady) return notReady;
  const { jobDir, project, captions } = args;
  if (!isOpenFolder(jobDir)) {
    return refuse("file", "The edit's folder is not one I can deliver from.");
  }
  const sequence = plainLabel(args["sequence"]);
  if (!sequence || sequence.length > MAX_SEQUENCE || CTRL_RE.test(sequence)) {
    return refuse("file", "The edit has no sequence name to look for.");
  }
  const main = jobFile(project, jobDir, PROJECT_EXT);
  if (!main.ok) return refuse("file", `The project file is ${main.why}.`);
  const catalog = premiereCatalog(ctx);
  // The catalog must list the format itself: ".xml" needs "xmeml" in delivery.project. A missing
  // or malformed list reads as empty and refuses.
  const delivery = isRecord(catalog["delivery"]) ? catalog["delivery"] : {};
  const formats = Array.isArray(delivery["project"]) ? delivery["project"] : [];
  const format = PROJECT_EXT.get(main.ext);
  if (!formats.includes(format)) {
    const what = format === "otio" ? "OTIO timelines" : "this project format";
    return refuse("format", `This Premiere Pro doesn't say it opens ${what}.`);
  }
  // "Trip (Ottervale 2).xml" gives the stem "Trip", so "Trip.en.srt" is accepted beside it
  // although it has no tag.
  const [stem = ""] = basename(main.file).split(` ${TAG}`);
  // A set keeps insertion order, so the project file goes into the first run, and a subtitle file
  // given twice is imported once.
  const files = new Set([main.file]);
  for (const given of Array.isArray(captions) ? captions : []) {
    const subtitles = jobFile(given, jobDir, CAPTION_EXT, stem);
    if (!subtitles.ok) return refuse("file", `A subtitle file is ${subtitles.why}.`);
    files.add(subtitles.file);
  }

  const command = liveImport(ctx);
  if (!command?.keys) {
    return refuse(
      "no-import-key",
      "I need to see Premiere Pro's File menu with its Import shortcut first.",
    );
  }
  if (!command.enabled) return importIsOff();
  if (!keyPressable(command.keys, ctx.caps)) {
    return refuse("no-import-key", "Premiere Pro's Import shortcut is not one I can press.");
  }
  const { keys } = command;
  const [first, ...later] = runsOf([...files], keys, ctx);
  // The full list of chords an import may press. A new press in runsOf must be added here, or the
  // plan is refused as misshapen.
  const chords = new Set([keys, GO_TO_KEYS, "return"]);
  const misshapen = [first, ...later]
    .map((run) => checkPlanShape(run?.steps, chords))
    .find((shape) => !shape.ok);
  if (!first || misshapen) {
    const why = misshapen && !misshapen.ok ? misshapen.why : "no steps";
    return refuse("bad-plan", `The import plan is wrong: ${why}.`);
  }
  // `expect` is what premiereImportReady and judgePremiereImport read back later. It names both
  // the sequence and the project file without its extension, as either may show up as a label.
  return {
    ok: true,
    recipe: "premiere.import-files",
    route: "own-key",
    consent: "per-run",
    ...first,
    runs: [first, ...later],
    command,
    post: "premiereImported",
    expect: {
      bundle: catalog["bundle"],
      keys,
      names: [...new Set([sequence, plainLabel(basename(main.file, extname(main.file)))])],
      files: [...files],
    },
    preconditions: [
      "frontmost-premiere",
      "same-import-key",
      "import-enabled",
      "no-dialog",
      "name-free",
    ],
  };
}

const importIsOff = () =>
  refuse(
    "import-disabled",
    "Open a project in Premiere Pro first; Import is off until one is open.",
  );

/**
 * Three files make two runs: files 0 and 1, then file 2. Runs after the first are optional, which
 * holds because the project file comes first.
 */
function runsOf(files: readonly string[], keys: string, ctx: FlowContext): FlowRun[] {
  // Beside a progress panel's own "Cancel All Renders" the Import window's button proves nothing.
  const isOther = labelsIn(ctx.scene).some((label) =>
    label.toLowerCase().includes(IMPORT_PANEL_LABEL.toLowerCase()),
  );
  const { go } = premiereLabels(ctx);
  // When another "Cancel" is on screen, the opening press carries no label and the Go to step
  // carries one instead.
  const steps = (file: string): FlowStep[] => [
    press(keys, "Open Premiere Pro's Import window", isOther ? undefined : IMPORT_PANEL_LABEL),
    press(GO_TO_KEYS, "Go to the file", isOther ? go : undefined),
    type(file, "Name the file Ottervale wrote"),
    press("return", "Go to it"),
    press("return", "Import it"),
  ];
  const runs: FlowRun[] = [];
  for (let at = 0; at < files.length; at += FILES_PER_RUN) {
    const some = files.slice(at, at + FILES_PER_RUN);
    const names = some.map((file) => `"${basename(file)}"`).join(" and ");
    runs.push({
      task: `Import ${names} into your open Premiere Pro project as new items`,
      steps: some.flatMap((file, index) =>
        index > 0
          ? [wait(IMPORT_SETTLE_MS, "Let Premiere Pro take the file in"), ...steps(file)]
          : steps(file),
      ),
      ...(at > 0 && { optional: true as const }), // subtitles, without which the edit is still in
    });
  }
  return runs;
}

interface Expected {
  bundle: unknown;
  keys: unknown;
  names: string[];
}

/**
 * Gives null for a plan with any other postcondition. Names pass through plainLabel, as labels do
 * in labelsIn, so that the two can be compared with plain equality.
 */
function expectedOf(plan: unknown): Expected | null {
  const { post, expect } = isRecord(plan) ? plan : {};
  if (post !== "premiereImported" || !isRecord(expect)) return null;
  const { bundle, keys, names } = expect;
  const plain = (Array.isArray(names) ? names : []).map(plainLabel).filter(Boolean);
  return { bundle, keys, names: plain };
}

/** `isLater`: an earlier run of the same import has brought its names in. */
export function premiereImportReady(
  plan: unknown,
  catalog: unknown,
  scene: unknown,
  { now, isLater = false }: { now: number; isLater?: boolean },
): { ok: true } | FlowRefusal {
  const expected = isRecord(plan) && plan["ok"] === true ? expectedOf(plan) : null;
  if (!expected) return refuse("not-compiled", "There is nothing ready to import.");
  if (!isRecord(scene) || scene["app"] !== expected.bundle) {
    return notInFront();
  }
  // The menus are read afresh, not taken from the plan: a shortcut changed since compiling would
  // make the planned chord do something else.
  const command = liveImport({ catalog, scene, now });
  if (!command || command.keys !== expected.keys) {
    return refuse("menu-changed", "Premiere Pro's Import shortcut changed; I'll look again.");
  }
  if (!command.enabled) return importIsOff();
  const labels = labelsIn(scene);
  // An exact match here, apart from case, so "Cancel All Renders" doesn't block the import, though
  // runsOf does take note of it.
  if (labels.some((label) => label.toLowerCase() === IMPORT_PANEL_LABEL.toLowerCase())) {
    return refuse("dialog-open", "A window is already open in Premiere Pro; close it first.");
  }
  // Skipped for later runs, whose names are there because the first run worked.
  if (!isLater && labels.some((label) => expected.names.includes(label))) {
    return refuse(
      "name-taken",
      "Your project already has an edit with that name; I'll make the next revision.",
    );
  }
  return { ok: true };
}

/** Verified only by a name that the project lists now and did not list before. */
export function judgePremiereImport(given: unknown): Judged {
  // The order of checks sets the verdict: a changed original fails even a run that reported done,
  // while a run with no clear ending is merely unverified.
  const { expect, ended, scene, before, originals } = isRecord(given) ? given : {};
  const answer = (verdict: Judged["verdict"], why: string | null, seen?: string): Judged => ({
    verdict,
    why,
    evidence: seen ? { seen } : {},
  });
  const expected = expectedOf({ post: "premiereImported", expect });
  if (!expected) return answer("failed", "not an import postcondition");
  if (ended === "vetoed") return answer("failed", "the run was stopped");
  if (ended === "failed") return answer("failed", "the run failed");
  if (isRecord(originals) && hasChanged(originals)) {
    return answer("failed", "an original file changed");
  }
  if (ended !== "done") return answer("unverified", "the run did not report done");
  if (!isRecord(scene) || scene["app"] !== expected.bundle) {
    return answer("unverified", "Premiere Pro was not read after the run");
  }
  const known = new Set(labelsIn(before));
  // If "Trip" was listed before the run, it proves nothing now; another expected name must appear.
  const names = expected.names.filter((name) => !known.has(name));
  const seen = labelsIn(scene).find((label) => names.includes(label));
  return seen
    ? answer("verified", null, seen)
    : answer("unverified", "the new sequence was not seen; ask the user");
}

/**
 * Files are matched by path. One that is gone afterwards counts as changed, as does a new size or
 * modification time; files that appear only in `after` are ignored.
 */
function hasChanged({ before, after }: UnknownRecord): boolean {
  const filesIn = (list: unknown) => (Array.isArray(list) ? list : []).filter(isRecord);
  const now = new Map(filesIn(after).map((file) => [file["path"], file]));
  return filesIn(before).some(({ path, size, mtimeMs }) => {
    const same = now.get(path);
    return !same || same["size"] !== size || same["mtimeMs"] !== mtimeMs;
  });
}
