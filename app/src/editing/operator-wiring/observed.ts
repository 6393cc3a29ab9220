/**
 * NAME     observed: what one read of the screen says of an editor
 * SCOPE    observedFrom for the Operator's preconditions. Pure.
 */
import { namesProject } from "#main/editing/gates/run/revision-target.ts";
import { singleSpaced } from "#main/shared/patterns.ts";
import { isRecord, recordsIn, toText, type UnknownRecord } from "#main/shared/values.ts";
import { comparedName } from "../operator-flows/steps.ts";

export interface Observed {
  running: boolean;
  frontmost: boolean;
  /** A sheet is open on the front window. */
  sheet: boolean;
  /** Nothing else drives the input. */
  idle: boolean;
  /** The wanted project, when the screen names it. */
  project: string | null;
  dialog: null;
  projectOpen: boolean;
  scene?: UnknownRecord;
}
export interface ObserveOptions {
  project?: string | null;
  /** What the editor's timeline shows, where the read tells. Otherwise any text on the screen counts. */
  open?: string | null;
  /** The editor lists projects that aren't open, so a row that names the project doesn't count. */
  listsProjects?: boolean;
  bundles: readonly string[];
  inputBusy?: boolean;
  keepScene?: boolean;
}

const LIST_ROLES: ReadonlySet<unknown> = new Set(
  "AXList AXOutline AXTable AXBrowser AXRow AXOutlineRow AXCell".split(" "),
);

export function observedFrom(
  given: unknown,
  { project, open, listsProjects, bundles, inputBusy, keepScene }: ObserveOptions,
): Observed {
  const scene = isRecord(given) ? given : {};
  const { app, windowTitle, docTitle } = scene;
  const windows = recordsIn(scene["windows"]);
  const frontmost = typeof app === "string" && bundles.includes(app);
  const wanted = comparedName(project);
  const targets = recordsIn(scene["targets"]);
  const shown = [
    windowTitle,
    docTitle,
    ...windows.map(({ title }) => title),
    ...(listsProjects ? outsideLists(targets) : targets).map(({ label, value }) => label || value),
  ];
  const isShown =
    open === undefined
      ? shown.some((text) => namesProject(comparedName(text), wanted))
      : singleSpaced(comparedName(open)) === singleSpaced(wanted);
  const isNamed = wanted !== "" && isShown;
  const title = comparedName(windowTitle);
  return {
    running: frontmost,
    frontmost,
    sheet:
      frontmost &&
      windows.some(({ role, subrole }) => /sheet/i.test(`${toText(role)} ${toText(subrole)}`)),
    idle: inputBusy !== true,
    project: frontmost && isNamed ? wanted : null,
    dialog: null,
    projectOpen: frontmost && title !== "" && !/project manager/i.test(title),
    ...(keepScene && frontmost && { scene }),
  };
}

/** Returns every target if the read has no text outside a list: the name above the timeline can't be told then. */
function outsideLists(targets: readonly UnknownRecord[]): readonly UnknownRecord[] {
  const listed = new Set<unknown>(); // an element comes before those inside it
  const others: UnknownRecord[] = [];
  for (const target of targets) {
    if (LIST_ROLES.has(target["role"]) || listed.has(target["parent"])) listed.add(target["token"]);
    else others.push(target);
  }
  return others.some(({ role }) => role === "AXStaticText") ? others : targets;
}
