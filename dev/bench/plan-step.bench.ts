/**
 * NAME     plan-step.bench: what one step of an approved plan costs the app itself
 * PURPOSE  The user watches, so the runner's own share of a step must not be felt.
 * SCOPE    npm run bench -- plan-step
 * NOTES    The window holds 1500 elements. The reader, the input helper and the clock answer at once.
 */
import { bench, describe } from "vitest";
import { createTestSecrets } from "#dev/test-kit/secrets.ts";
import { appScene } from "#dev/test-kit/agent/app-scene.ts";
import { makeEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import { createPlanRunner } from "#main/agents/cua/plan-runner/index.ts";
import { needsYouVerbs } from "#main/agents/cua/screen-checks/needs-you-verbs.ts";
import { systemClock } from "#main/shared/clock.ts";

const ELEMENTS = 1500;

const mail = appScene("Mail");
const targets = Array.from({ length: Math.ceil(ELEMENTS / mail.targets.length) }, (_, copy) =>
  mail.targets.map((target) => ({
    ...target,
    label: copy ? `${target.label} ${copy}` : target.label,
  })),
).flat();
const scene = { ...mail, targets, available: true, ms: 1, menusSource: "none" } as const;
const read = async () => scene;
const ax = { readFront: read, readFrontmost: read, readFrontmostScene: read };
const done = async () => ({ ok: true }) as const;
const verbs = needsYouVerbs(
  {
    click: done,
    type: done,
    press: done,
    scroll: done,
    drag: done,
    move: done,
    down: done,
    up: done,
    windows: async () => ({ ok: true, windows: [] }) as const,
  },
  { ax, secrets: createTestSecrets(), ownPids: () => [], holdsSecureInput: async () => false },
);
const clock = {
  ...systemClock,
  after(_ms: number, task: () => void) {
    const soon = setImmediate(task);
    return () => clearImmediate(soon);
  },
};
const isArmed = () => true;
const launcher = { open: done };
const runner = createPlanRunner({ clock, ax, isArmed, launcher });
const policy = makeEvaluator({ allowTools: ["click", "type_text"] });
const options = {
  consent: true,
  verbs,
  policy,
  signal: new AbortController().signal,
  confirmStep: async () => true,
};

describe("one step, within 30 ms", () => {
  const steps = [
    { verb: "click", target: "Reply" },
    { verb: "type", text: "See you on Friday" },
  ] as const;
  for (const step of steps) {
    bench(step.verb, async () => {
      const { ok, results } = await runner.run([step], options);
      if (!ok) throw new Error(JSON.stringify(results));
    });
  }
});
