/**
 * NAME     one-shot: one child of the coding tool for one answer
 * PURPOSE  A call never waits for another one. An expected call's child can be started in advance.
 * SCOPE    createOneShots
 */
import type { Clock } from "#main/shared/clock.ts";
import { eachEvent, type StartChild, type ToolChild } from "../claude-session/child.ts";
import { type ChildKind, cliPosture, buildArgs } from "../claude-session/flags.ts";
import { exitError, ToolError } from "../claude-session/result-errors.ts";
import { isModelSwap } from "../claude-session/stop-tracker.ts";
import { createTurn, type Question, userLine } from "../claude-session/turn.ts";
import { abortError } from "../human-error.ts";
import { refusalError } from "../refusal.ts";

/** Longer than a typical dictation. */
const PREWARM_TTL_MS = 60_000;

/**
 * These fields, apart from `pinned`, decide whether a prewarmed child fits a call; see
 * `oneShotKey`.
 */
export interface OneShotKind extends ChildKind {
  cliPath: string;
  system: string;
}
interface Deps {
  start: StartChild;
  clock: Pick<Clock, "after" | "monotonic">;
  log: (line: string) => void;
}

export const cutOffError = (): ToolError =>
  new ToolError("The answer was cut short. Try again, or ask for less at once.");

export function createOneShots({ start, clock, log }: Deps) {
  // Holds at most one child. Whoever empties the slot must cancel the expiry too, since an old
  // timer would stop whichever child is in the slot when it fires.
  let prewarmed: { key: string; child: ToolChild; cancelExpiry: () => void } | null = null;

  const begin = ({ cliPath, system, ...kind }: OneShotKind): ToolChild =>
    start({
      cliPath,
      system,
      args: (systemFlags) => buildArgs(kind, systemFlags),
      posture: cliPosture(kind.model, kind.effort),
    });

  // Hands the child over without stopping it: the caller must use it or stop it.
  function detachPrewarmed(): ToolChild | null {
    const child = prewarmed?.child ?? null;
    prewarmed?.cancelExpiry();
    prewarmed = null;
    return child;
  }

  const reapPrewarmed = (): void => detachPrewarmed()?.stop();

  /** Returns true when a child is ready for that call. */
  function prewarm(kind: OneShotKind): boolean {
    const key = oneShotKey(kind);
    // A repeated request keeps the running child and does not extend its expiry. A different key
    // stops the old child first.
    if (prewarmed?.key === key && !prewarmed.child.ended) return true;
    reapPrewarmed();
    const child = begin(kind);
    prewarmed = { key, child, cancelExpiry: clock.after(PREWARM_TTL_MS, reapPrewarmed) };
    log(`[one-shot] prewarm pid=${child.pid} model=${kind.model}`);
    return true;
  }

  /** A prewarmed child is not pinned to its model and expects no image. */
  function takePrewarmed(kind: OneShotKind, image: Question["image"]): ToolChild | null {
    if (kind.pinned || image || prewarmed?.key !== oneShotKey(kind)) return null;
    const child = detachPrewarmed();
    // A child that ended while waiting is dropped, and the caller starts a new one.
    return child?.ended ? null : child;
  }

  // Settles once, through `succeed` or `fail`. A good verdict only sets `hasAnswered`; the promise
  // resolves when the child exits, or when the turn's timer finds it hanging after its answer.
  async function runOneShot(kind: OneShotKind, question: Question): Promise<string> {
    const { signal, image } = question;
    if (signal?.aborted) throw abortError();
    const startedAt = clock.monotonic();
    const child = takePrewarmed(kind, image) ?? begin(kind);
    return new Promise((resolve, reject) => {
      let isOpen = true;
      let hasAnswered = false;
      const close = (): void => {
        isOpen = false;
        turn.close();
        signal?.removeEventListener("abort", cancel);
      };
      const succeed = (): void => {
        close();
        resolve(turn.text);
      };
      const fail = (error: Error): void => {
        close();
        reject(error);
      };
      const cancel = (): void => {
        // Fails before stopping the child, so `isOpen` is already false when the exit is reported
        // and `ended` ignores it.
        fail(abortError());
        child.stop();
      };
      const hangs = (): void => {
        if (hasAnswered) succeed();
        else fail(new Error("Claude Code timed out"));
        child.stop();
      };
      const turn = createTurn(question, { clock, hangs });
      signal?.addEventListener("abort", cancel);

      child.listen({
        output: eachEvent((event) => {
          // Read before `take`, which adds the event's text; afterwards the first token could not
          // be told from later ones.
          const isFirst = turn.text === "";
          const verdict = turn.take(event);
          if (!isOpen) return;
          if (isFirst && turn.text) {
            const ms = Math.round(clock.monotonic() - startedAt);
            log(`[one-shot] first-token +${ms}ms pid=${child.pid}`);
          }
          // A pinned call must not return another model's answer, so a swap ends it as a refusal.
          if (kind.pinned && isModelSwap(event)) {
            fail(refusalError(turn.stops.refusal()?.category));
            child.stop();
          }
          if (!verdict) return;
          if (!verdict.ok) fail(verdict.error);
          else if (kind.pinned && verdict.result["stop_reason"] === "max_tokens")
            fail(cutOffError());
          else hasAnswered = true;
        }),
        ended({ code, error, stderr }) {
          if (!isOpen) return;
          // The order below matters: a finished answer wins over a bad exit code, and a start
          // error or exit code wins over a refusal. With exit code 0 and no verdict, an unpinned
          // call resolves with the text so far, such as "Half an ", while a pinned one fails as
          // cut short.
          const refused = turn.stops.refusal() ?? turn.stops.refusedAfterOutput();
          if (hasAnswered) succeed();
          else if (error) fail(error);
          else if (code !== 0) fail(exitError(code, stderr));
          else if (refused) fail(refusalError(refused.category));
          else if (kind.pinned) fail(cutOffError());
          else succeed();
        },
      });
      child.write(userLine(question));
      // The child serves one question, so its input is closed straight after it.
      child.endInput();
    });
  }

  return { prewarm, runOneShot };
}

/**
 * Uses the posture instead of the raw effort, so two efforts that give the same posture can share
 * a child. `pinned` is left out, which is why `takePrewarmed` checks it separately.
 */
function oneShotKey({ cliPath, system, model, webSearch, effort }: OneShotKind): string {
  return JSON.stringify([cliPath, system, model, webSearch, cliPosture(model, effort)]);
}
