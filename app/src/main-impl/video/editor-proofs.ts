/**
 * NAME     editor-proofs: has an editor show once what its import keeps
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { type GuideDefinition, type GuideEnd, runGuide } from "#main/editing/fcp/guide.ts";
import { SCRATCH_LIBRARY } from "#main/editing/fcp/proof/check-projects.ts";
import { createProof, type FinalCutProof } from "#main/editing/fcp/proof/index.ts";
import { createProofFile } from "#main/editing/fcp/proof/proof-file.ts";
import { createProofStore } from "#main/editing/fcp/proof/store.ts";
import type { OperatorWiring } from "#main/editing/operator-wiring/index.ts";
import { type ColourProof, createColourProof } from "#main/editing/premiere/colour-proof/index.ts";
import type { Readback } from "#main/editing/readback/index.ts";
import { appRoot, resourcesPath } from "#main/shared/paths.ts";
import type { Core } from "../core/contract.ts";
import type { Walkthrough } from "../walkthrough/contract.ts";
import type { Catalogs } from "./catalogs.ts";

/**
 * The parts of the walkthrough a guide borrows: `workflows` starts and ends the steps,
 * `workflowTape` draws them on the screen.
 */
interface GuideDeps {
  walkthrough: Pick<Walkthrough, "workflows" | "workflowTape">;
  say: (line: string) => { done?: Promise<unknown> | null };
}

/** Leads the user through steps in an editor, each said and pointed at. */
export function createGuide(
  { clock, screen }: Core,
  { walkthrough: { workflows, workflowTape }, say }: GuideDeps,
): (definition: GuideDefinition) => Promise<GuideEnd> {
  // Adapts the walkthrough to what `runGuide` expects. No state is kept here between guides; the
  // workflow is handed back in with each paint and at the end.
  return (definition) =>
    runGuide(definition, {
      clock,
      start: (steps) => workflows.startWorkflow(steps),
      // What a step leads to is often a text, which a walkthrough's own read leaves out.
      observe: () => screen.sceneReads.read({ force: true, options: { menus: false } }),
      paint: (workflow, directive) => workflowTape.paintWorkflowDirective(workflow, directive),
      say,
      // Both halves are needed: hiding takes the drawing off the screen, and `endWorkflow` closes
      // the workflow itself, which is known there by its id.
      end(workflow) {
        workflowTape.hide(workflow);
        workflows.endWorkflow(workflow.id);
      },
    });
}

/**
 * Taken from createGuide, so the proofs below follow along when its signature changes.
 */
type Guide = ReturnType<typeof createGuide>;

export function createFinalCutProof(
  { clock, dataFolder, settings }: Core,
  { read, guide }: { read: Readback; guide: Guide },
): FinalCutProof {
  // Records of the proof go to the app's data folder, while projects and the scratch library go
  // under the user's Movies folder.
  const folder = join(dataFolder, "editing");
  const ours = join(homedir(), "Movies", "Ottervale");
  return createProof({
    clock,
    tools: {},
    store: createProofStore({
      file: join(folder, "fcp-proof.json"),
      harvestFile: join(folder, "story-harvest.json"),
      now: () => clock.now(),
    }),
    read,
    guide,
    // Stays under Movies even if another output folder is set, unlike `proofDir` below.
    scratchLibrary: () => join(ours, SCRATCH_LIBRARY),
    // Settings are read on each call, so a newly chosen output folder counts without a restart.
    // With none set, the path is Movies/Ottervale/Final Cut check in the home folder.
    proofDir: () => join(settings.getSettings().video.outDir ?? ours, "Final Cut check"),
    samplePaths: () => ({ resourcesPath: resourcesPath(), appPath: appRoot() }),
  });
}

/**
 * Works through the operator's lane and its `readSequence`, where the Final Cut proof takes a
 * `read` from its caller. Both share the guide and the "editing" data folder.
 */
export function createPremiereProof(
  { clock, dataFolder }: Core,
  { catalogs, operator, guide }: { catalogs: Catalogs; operator: OperatorWiring; guide: Guide },
): ColourProof {
  const now = () => clock.now();
  return createColourProof({
    clock,
    operator: operator.lane,
    readSequence: operator.readSequence,
    // Asked for on demand, not at set-up, so creating the proof doesn't look for Premiere Pro.
    version: () => catalogs.others.premiereVersion(),
    store: createProofFile(join(dataFolder, "editing", "premiere-proof.json"), { now }),
    guide,
  });
}
