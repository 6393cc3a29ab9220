import { expect, test } from "vitest";
import { preparePlanRun } from "#dev/test-kit/agent/plan-run.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { planPreview, type PlanPreviewDeps } from "./plan-preview.ts";

test("a task for another app is not refused because Chrome is in front", async () => {
  const { clock, ax, verbs } = preparePlanRun({ app: "Chrome", scene: "morning" });
  const reply = await planPreview("write a letter to Priya in Pages", {
    clock,
    settings: () => ({ cua: { enabled: true, computerUse: true, pointer: false } }),
    readFront: () => ax.readFrontmost(),
    axReader: ax,
    helper: verbs,
    ownPids: () => [99],
    isSelfApp: () => false,
    holdsSecureInput: async () => false,
    accessibilityOff: () => false,
    openPermitFor: (task: string, front: string) => openPermit(task, { front }),
    displayOf: () => ({ id: 1 }),
    readiness: async () => ({ available: true }),
    readCaps: async () => [],
    pointerReady: () => false,
    planMeter: () => createRunMeter(null, { kind: "plan_only", clock }),
    planAsks() {},
  } as unknown as PlanPreviewDeps);
  expect(reply).toMatchObject({ reason: "needs-computer-use" });
});
