/**
 * NAME     editor-proofs: has an editor show once what its import keeps
 */
import { join } from "node:path";
import { runGuide } from "#main/editing/fcp/guide.ts";
import { createProofFile } from "#main/editing/fcp/proof/proof-file.ts";
import type { OperatorWiring } from "#main/editing/operator-wiring/index.ts";
import { type ColourProof, createColourProof } from "#main/editing/premiere/colour-proof/index.ts";
import type { Core } from "../core/contract.ts";
import type { Walkthrough } from "../walkthrough/contract.ts";
import type { Catalogs } from "./catalogs.ts";

interface Deps {
  catalogs: Catalogs;
  operator: OperatorWiring;
  walkthrough: Pick<Walkthrough, "workflows" | "workflowTape">;
  say: (line: string) => { done?: Promise<unknown> | null };
}

export function createPremiereProof(
  { clock, dataFolder, screen }: Core,
  { catalogs, operator, walkthrough, say }: Deps,
): ColourProof {
  const { workflows, workflowTape } = walkthrough;
  const now = () => clock.now();
  return createColourProof({
    clock,
    operator: operator.lane,
    readSequence: operator.readSequence,
    version: async () => (await catalogs.others.catalog("premiere"))?.app?.version ?? null,
    store: createProofFile(join(dataFolder, "editing", "premiere-proof.json"), { now }),
    guide: (definition) =>
      runGuide(definition, {
        clock,
        start: (steps) => workflows.startWorkflow(steps),
        // What a step leads to is often a text, which a walkthrough's own read leaves out.
        observe: () => screen.sceneReads.read({ force: true, options: { menus: false } }),
        paint: (workflow, directive) => workflowTape.paintWorkflowDirective(workflow, directive),
        say,
        end(workflow) {
          workflowTape.hide(workflow);
          workflows.endWorkflow(workflow.id);
        },
      }),
  });
}
