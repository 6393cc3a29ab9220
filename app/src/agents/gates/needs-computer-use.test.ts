import { expect, test } from "vitest";
import { axHandover } from "./ax-handover.ts";
import { keyPlanSeen, needsComputerUse } from "./needs-computer-use.ts";
import type { LaneObservation, LaneVerdict, PlanOutcome } from "./needs-computer-use.ts";

const button = { role: "AXButton", label: "Colour", bounds: { x: 100, y: 100, w: 40, h: 20 } };
const read = (count: number, more: LaneObservation = {}): LaneObservation => ({
  granted: true,
  app: "com.apple.Notes",
  windowBounds: { x: 0, y: 0, w: 800, h: 600 },
  targets: Array.from({ length: count }, () => button),
  ...more,
});
const keyPlan = read(40);
keyPlanSeen(keyPlan.targets ?? [], true);
const plannedAfresh = read(40);
keyPlanSeen(plannedAfresh.targets ?? [], true);
keyPlanSeen(plannedAfresh.targets ?? [], false);

interface Case {
  said: string;
  on: LaneObservation;
  planOutcome?: PlanOutcome;
  ixo?: unknown;
  screenFirst?: boolean;
  lane: `${"screen" | "ax"} ${LaneVerdict["why"]}`;
}

const unseen = [
  { ...button, label: " " },
  { ...button, enabled: false },
  { ...button, role: "AXGroup" },
  { ...button, bounds: { x: 100, y: 100, w: 40, h: 1 } },
  { ...button, bounds: { x: 900, y: 100, w: 40, h: 20 } },
];

test.each<Case>([
  {
    said: "no accessibility permission",
    on: { ...keyPlan, granted: false },
    ixo: "computer",
    lane: "ax ax-ungranted",
  },
  {
    said: "a plan with a key press",
    on: keyPlan,
    planOutcome: "empty-plan",
    lane: "screen plan-needs-keys",
  },
  {
    said: "a new plan without the key press",
    on: plannedAfresh,
    planOutcome: "empty-plan",
    lane: "ax ax-sufficient",
  },
  { said: "an app that exposes no elements", on: read(3), ixo: "ax", lane: "screen ax-empty" },
  {
    said: "no actionable elements",
    on: read(0, { targets: [...unseen, ...unseen] }),
    lane: "screen ax-empty",
  },
  { said: "work from screenshots", on: read(40), screenFirst: true, lane: "screen screen-first" },
  {
    said: "the same with a plan",
    on: read(40),
    screenFirst: true,
    planOutcome: "planned",
    lane: "ax ax-sufficient",
  },
  { said: "the router's verdict", on: read(40), ixo: "computer", lane: "screen ixo-computer" },
  {
    said: "the router's verdict as a record",
    on: read(8),
    planOutcome: "ungrounded",
    ixo: { lane: "accessibility", confidence: 0.9 },
    lane: "ax ixo-accessibility",
  },
  {
    said: "a router confidence above the range",
    on: read(40),
    ixo: { lane: "computer", confidence: 1.5 },
    lane: "ax ax-sufficient",
  },
  { said: "a low router confidence", on: read(40), ixo: { use: true }, lane: "ax ax-sufficient" },
  {
    said: "a sparse read with no grounded plan",
    on: read(8),
    planOutcome: "ungrounded",
    lane: "screen ax-sparse-unplannable",
  },
  {
    said: "a web page without a plan",
    on: read(40, { app: "com.google.Chrome" }),
    planOutcome: "empty-plan",
    lane: "screen browser-unplannable",
  },
])("$said: routed to $lane", ({ on, lane, planOutcome = null, ixo, screenFirst = false }) => {
  const { use, why } = needsComputerUse({ observation: on, planOutcome, ixo, screenFirst });
  expect(`${use ? "screen" : "ax"} ${why}`).toBe(lane);
});

test.each([
  { run: { status: "failed", reason: "ax-press-failed" }, handover: true },
  { run: { status: "failed", reason: "policy-unconfirmed" }, handover: false },
  { run: { status: "vetoed", reason: "ax-press-failed" }, handover: false },
  { run: null, handover: false },
])("a run that ended with $run is handed to the screen lane: $handover", ({ run, handover }) => {
  expect(axHandover(run).handover).toBe(handover);
});
