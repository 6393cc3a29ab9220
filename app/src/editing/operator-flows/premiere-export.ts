/**
 * NAME     premiere-export: keyboard plans for Premiere Pro's exports
 * PURPOSE  Each works on the sequence that is open, and saves over nothing.
 * NOTES    Export mode has no key for its Location, so that and the Export button are the user's.
 */
import { basename } from "node:path/posix";
import { EXPORT_MEDIA, EXPORT_XML } from "#main/editing/premiere/features.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { GO_TO_KEYS } from "./helper-keys.ts";
import { jobFile } from "./job-file.ts";
import { PROJECT_EXT } from "./premiere-import.ts";
import {
  checkPremierePlan,
  isOpenFolder,
  liveItem,
  plainLabel,
  PREMIERE_PRE,
  premiereLabels,
  premiereReach,
  premiereReady,
} from "./premiere-reach.ts";
import {
  areLabelsSeen,
  type Compiled,
  type FlowContext,
  isSameFile,
  NAME_RE,
  press,
  refuse,
  type,
} from "./steps.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/**
 * Compiles two export plans from what the caller has read of Premiere Pro. Both first refuse
 * unless Premiere Pro is ready, the folder and names are usable, and the live menus show the
 * export command enabled; premiereReach then turns that command into steps. The media plan stops
 * once Export mode is open and hands the rest to the user as text, while the XML plan goes on to
 * type a name and folder and save. The finished steps pass checkPremierePlan before a plan is
 * returned, so a caller gets a whole plan or a refusal.
 */
export function compilePremiereExport(args: UnknownRecord, ctx: FlowContext): Compiled {
  const notReady = premiereReady(ctx);
  if (notReady) return notReady;
  const { jobDir, project } = args;
  if (!isOpenFolder(jobDir)) {
    return refuse("file", "The edit's folder is not one I can export into.");
  }
  // No stem is passed, so the project file must carry the tag in its name, sit directly in jobDir
  // and end in .xml or .otio.
  const main = jobFile(project, jobDir, PROJECT_EXT);
  if (!main.ok) return refuse("file", `The project file is ${main.why}.`);
  const sequence = plainLabel(args["sequence"]);
  if (!NAME_RE.test(sequence)) return refuse("file", "The edit has no sequence name to export.");
  const command = liveItem(ctx, EXPORT_MEDIA, "ExportMedia");
  if (!command) {
    return refuse(
      "no-export-command",
      "I need to see Premiere Pro's File > Export > Media in its menus first.",
    );
  }
  // A command that is shown but off gets its own refusal, because the user can cure it by opening
  // a sequence.
  if (!command.enabled) {
    return refuse(
      "export-disabled",
      "Open the new sequence in Premiere Pro's Timeline first; Export is off until one is open.",
    );
  }
  const lands = premiereLabels(ctx).exportMode;
  const reached = premiereReach(command, ctx, { name: "Export Media", lands });
  if (!reached)
    return refuse("no-export-key", "Premiere Pro's Export Media has no key I can press.");
  const wrong = checkPremierePlan(reached.steps, "The export plan is wrong");
  if (wrong) return wrong;
  // The same words go into the card's task and into `user`, so what the card asks and what the
  // plan leaves over can't drift apart.
  const user = `set Location to the "${basename(jobDir)}" folder, keep the name "${sequence}", and click Export`;
  return {
    ok: true,
    recipe: "premiere.export-media",
    route: reached.route,
    consent: "per-run",
    task: cutText(`Open Premiere Pro's Export for "${sequence}". Then you: ${user}`, 400),
    steps: reached.steps,
    command,
    user,
    post: "renderVerified",
    expect: { file: main.file, timeline: sequence, project: sequence },
    preconditions: [...PREMIERE_PRE],
    labels: areLabelsSeen(ctx),
  };
}

/** `sequence`: null for the one that is open, whatever its name. */
export function compilePremiereExportXml(args: UnknownRecord, ctx: FlowContext): Compiled {
  const notReady = premiereReady(ctx);
  if (notReady) return notReady;
  const { dir } = args;
  if (!isOpenFolder(dir)) return refuse("bad-folder", "That folder is not one I can export into.");
  const name = typeof args["name"] === "string" ? args["name"].normalize("NFC") : "";
  if (!NAME_RE.test(name)) return refuse("bad-name", "That name is not one I can save.");
  // Names are compared without .xml, in any case: "Trip read.XML" in the folder takes the name
  // "Trip read". With no `existing` list nothing counts as taken, so the caller must gather it for
  // this check to work.
  const isTaken = (ctx.existing ?? []).some((entry) =>
    isSameFile(entry.replace(/\.xml$/i, ""), name),
  );
  if (isTaken) return refuse("name-taken", "A file of that name is already there.");
  const command = liveItem(ctx, EXPORT_XML, "ExportFinalCutProXML");
  if (!command) {
    return refuse(
      "no-export-command",
      "I need to see Premiere Pro's File > Export > Final Cut Pro XML in its menus first.",
    );
  }
  if (!command.enabled) {
    return refuse("export-disabled", "Open the sequence in Premiere Pro's Timeline first.");
  }
  const { save, go } = premiereLabels(ctx);
  const reached = premiereReach(command, ctx, { name: "Export Final Cut Pro XML", lands: save });
  if (!reached) {
    return refuse("no-export-key", "Premiere Pro's XML export has no key I can press.");
  }
  // Order matters. The name is typed while the save window has the keyboard, before Go to Folder
  // opens over it. The first return accepts the folder and the second saves, so dropping one would
  // leave the file unsaved.
  const steps = [
    ...reached.steps,
    type(name, "Name the file"),
    press(GO_TO_KEYS, "Go to a folder", go),
    type(dir, "The folder"),
    press("return", "Open that folder"),
    press("return", "Save the XML"),
  ];
  const wrong = checkPremierePlan(steps, "The export plan is wrong");
  if (wrong) return wrong;
  // This may be empty, unlike in the media export. The task then says "the sequence", `expect`
  // carries no project, and "project-in-timeline" is left out of the preconditions, since there is
  // no name to hold it against.
  const sequence = plainLabel(args["sequence"]);
  return {
    ok: true,
    recipe: "premiere.export-xml",
    route: reached.route,
    consent: "per-run",
    task: cutText(
      `Export "${sequence || "the sequence"}" from Premiere Pro as XML into the edit's folder so I can read it`,
      300,
    ),
    steps,
    command,
    post: "premiereXmlExported",
    expect: { dir, name, ...(sequence && { project: sequence }) },
    preconditions: PREMIERE_PRE.filter((one) => sequence || one !== "project-in-timeline"),
    labels: areLabelsSeen(ctx),
  };
}
