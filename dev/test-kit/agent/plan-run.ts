/**
 * NAME     plan-run: runs a plan in an app of the simulated desktop, without other processes
 * PURPOSE  Tests see what the steps do to the app, what the user is asked, and what is refused.
 * SCOPE    preparePlanRun
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { createTestSecrets } from "../secrets.ts";
import { type AppReading, readApp } from "#dev/desktop/accessibility.ts";
import type { Desktop } from "#dev/desktop/contract.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { type SceneName, scenes } from "#dev/desktop/scenes.ts";
import {
  frontDocument,
  frontmostDocument,
  sceneDocument,
} from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { makeEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import type { InputHelper } from "#main/agents/cua/input-helper/index.ts";
import { createLauncher } from "#main/agents/cua/launcher.ts";
import {
  createPlanRunner,
  type PlanRunner,
  type PlanRunOptions,
  type PlanRunResult,
} from "#main/agents/cua/plan-runner/index.ts";
import type { PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import {
  type CheckedVerbs,
  needsYouVerbs,
} from "#main/agents/cua/screen-checks/needs-you-verbs.ts";
import { type AxReader, createAxReader } from "#main/screen/ax/reader/index.ts";
import { createTestClock, type TestClock } from "../clock.ts";
import { helperOver } from "./screen-run.ts";

/**
 * launch_app is not among these. `run` names it under requireConfirmation instead.
 */
const TOOLS = ["click", "type_text", "press_key", "hotkey", "scroll"];

export interface PlanRun {
  desktop: Desktop;
  clock: TestClock;
  ax: AxReader;
  runner: PlanRunner;
  verbs: CheckedVerbs<InputHelper>;
  /** Every input that was sent and every question that was asked, in order. */
  events: string[];
  /**
   * Shared by all runs of this rig: once aborted, later runs start with an aborted signal.
   */
  stop: AbortController;
  /** Time passes until the run has ended. */
  run: (plan: readonly PlanStep[]) => Promise<PlanRunResult>;
}

/**
 * Whatever is given besides `app` and `scene` goes to the runner, spread last in `run`, so a test
 * can replace a default such as `consent: true`.
 */
export function preparePlanRun(
  setup: { app: string; scene?: SceneName } & Partial<PlanRunOptions>,
): PlanRun {
  const { app: name, scene = "evening", ...options } = setup;
  const desktop = createDesktop(scenes[scene], { system: "mac" });
  const front = desktop.state.scene.apps.find((app) => app.name === name);
  if (!front) throw new Error(`${scene} shows no ${name}`);
  // The reader below reads the desktop without naming an app, so the wanted one has to be in front
  // before the first step.
  desktop.bringToFront(front.pid);

  const clock = createTestClock();
  const events: string[] = [];
  const stop = new AbortController();
  // Answers from the simulated desktop in place of a reader process; the path is only a name.
  const ax = createAxReader({
    hasReader: () => true,
    readerPath: () => "ax-reader",
    now: () => clock.monotonic(),
    async run(argv) {
      // Read anew on each call, so a step sees what the steps before it did to the app.
      const app = readApp(desktop);
      const how = { menus: false, allRoles: argv.includes("--all-roles"), woken: true };
      const read = (of: AppReading) => {
        // `includes` on an array compares whole arguments, so "--frontmost" doesn't match here.
        if (argv.includes("--front")) return frontDocument(of);
        return argv.includes("--frontmost") ? frontmostDocument(of, true) : sceneDocument(of, how);
      };
      const parsed = app && read(app);
      // Without an app to read, the result looks like a reader that exited with code 1 and printed
      // no document.
      return { code: app ? 0 : 1, signal: null, parsed, stderr: "" };
    },
  });
  const isArmed = () => true;
  const launcher = createLauncher({
    isArmed,
    async open(target) {
      // Nothing is launched. The target is noted and reported as opened.
      events.push(`open ${JSON.stringify(target)}`);
      return { ok: true };
    },
  });
  const runner = createPlanRunner({ clock, ax, isArmed, launcher });

  // Writes to the same `events` as the launcher and confirmStep, which gives a test one list in
  // the order things happened.
  const helper = helperOver(desktop, events);
  const verbs = needsYouVerbs(helper, {
    ax,
    async holdsSecureInput() {
      const entry = await helper.secureInput();
      // A failed query counts as no secure input.
      return entry.ok && entry.secure;
    },
    secrets: createTestSecrets(),
    ownPids: () => [99],
  });

  return {
    desktop,
    clock,
    ax,
    runner,
    verbs,
    events,
    stop,
    async run(plan) {
      let hasEnded = false;
      // Not awaited here: the test clock moves only when advanced, so a run that waits on it would
      // never end without the loop below. A wait of 120 is over after three rounds of 50.
      const run = runner
        .run(plan, {
          consent: true,
          verbs,
          policy: makeEvaluator({ allowTools: TOOLS, requireConfirmation: ["launch_app"] }),
          signal: stop.signal,
          // Agrees to each question and notes it with its reason, or with "policy" when the step
          // brings none.
          async confirmStep(step, { ask }) {
            events.push(`asks ${step.verb} ${ask?.why ?? "policy"}`);
            return true;
          },
          ...options,
        })
        .finally(() => (hasEnded = true));
      while (!hasEnded) {
        await nextTurn();
        await clock.advance(50);
      }
      // Passes on the result, or the error if the run failed, since `finally` ends the loop in
      // both cases.
      return run;
    },
  };
}
