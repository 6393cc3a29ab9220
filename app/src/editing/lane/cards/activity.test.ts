/*
 * Runs refreshActivity on a lane with a single edit and checks the words about who is at work,
 * which depend on the run's state, its import step and its editor.
 */
import { expect, test } from "vitest";
import type { Lane } from "../context.ts";
import type { WorkInfo } from "../deps.ts";
import type { EditRun } from "../run/run-record.ts";
import { refreshActivity } from "./activity.ts";

/**
 * The 30 seconds appear as "under a minute left" while the job runs. Both importing rows carry
 * them too, and must lose them because the job has ended.
 */
const EXPORTING = { stage: { id: "export", role: null }, progress: { eta_s: 30 } };

test.each<{ run: Partial<EditRun>; team: string }>([
  {
    run: { state: "running", ...EXPORTING },
    team: "Your editor is building the Final Cut project · under a minute left",
  },
  {
    run: { state: "running", importStep: "editor", ...EXPORTING },
    team: "Your editor is building the project · under a minute left",
  },
  {
    run: { state: "importing", editor: "premiere", ...EXPORTING },
    team: "Your finishing editor is adding the project to Premiere Pro",
  },
  {
    run: { state: "importing", importStep: "editor", ...EXPORTING },
    team: "Your finishing editor is adding the project to Final Cut",
  },
])("says who is at work: $team", ({ run, team }) => {
  const shown: (WorkInfo | null)[] = [];
  const runs = new Map([["edit-1", { id: "edit-1", name: "Talk", ...run }]]);
  const deps = { showWork: (_line: string, info: WorkInfo) => shown.push(info) };
  // The lane needs no looking set here, because that is read only for a run in intake.
  refreshActivity({ runs, deps } as unknown as Lane);
  expect(shown).toMatchObject([{ team }]);
});
