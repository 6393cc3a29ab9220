/**
 * NAME     held-press: the left button that a run keeps down between its steps
 * PURPOSE  The helper's process is the press: when it ends, for whatever reason, the button comes up.
 * SCOPE    createHeldPress, for index.ts. At most one press at a time.
 */
import { helperDeadline } from "#main/platform/io.ts";
import type { Clock } from "#main/shared/clock.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { ABORTED, refusalOf, type HelperRun } from "./run-helper.ts";
import type { Posted, VerbRefusal, VerbResult } from "./types.ts";

/** How long the helper may take to report the button as down. */
const PRESS_DEADLINE_MS = 3000;

interface Press {
  run: HelperRun;
  /** Resolves once the button is up. */
  up: Promise<void>;
}

interface Deps {
  clock: Pick<Clock, "after">;
  readPosted: (answer: UnknownRecord, tier: string) => { ok: true } & Posted;
  /** Releases a button whose helper ended without letting it go. */
  releaseLost: () => Promise<void>;
}

export function createHeldPress({ clock, readPosted, releaseLost }: Deps) {
  let press: Press | null = null;
  /** The press that is being let go. */
  let releasing: Promise<void> | null = null;

  async function hold(start: () => HelperRun | VerbRefusal): Promise<VerbResult<Posted>> {
    if (press) return { ok: false, reason: "button-held" };
    const run = start();
    if ("reason" in run) return run;
    const up = run.ended.then(async ({ code }) => {
      if (code !== 0) await releaseLost();
      if (press === own) press = null;
    });
    const own: Press = { run, up };
    press = own;

    const cancelDeadline = clock.after(helperDeadline(PRESS_DEADLINE_MS), run.stop);
    const first = await Promise.race([firstLine(run), run.ended.then(() => null)]);
    cancelDeadline();
    const answer = first === null ? null : (parseRecord(first) ?? {});
    const isDown = answer?.["ok"] === true && answer["held"] === true;
    if (isDown && press === own && !run.isStopping()) return readPosted(answer, "hid");
    run.stop(); // also a helper that answered something else and lives on
    const end = await run.ended;
    await up;
    return isDown ? ABORTED : refusalOf({ ...end, answer: answer ?? end.answer });
  }

  async function release(): Promise<boolean> {
    const held = press;
    press = null;
    held?.run.stop();
    releasing = held?.up ?? releasing;
    await releasing; // also for a second caller, who must find the button up
    return held !== null;
  }

  return { hold, release, isHeld: () => press !== null };
}

function firstLine({ child }: HelperRun): Promise<string> {
  return new Promise((resolve) => {
    let text = "";
    child.stdout?.on("data", (part: Buffer) => {
      text += part.toString("utf8");
      const end = text.indexOf("\n");
      if (end >= 0) resolve(text.slice(0, end));
    });
  });
}
