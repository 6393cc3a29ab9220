/**
 * NAME     act-helper: presses a chord or types a run of text, each in a process of its own
 * PURPOSE  Keys go into one app only while it is in front, and a Stop ends them wherever they are.
 * SCOPE    createActHelper, for the input area
 * NOTES    The file is checked before every start; text travels on standard input.
 */
import type { ChildProcess } from "node:child_process";
import { parseRecord } from "#main/shared/values.ts";
import type { PlatformIo } from "../../io.ts";
import { type HelperRun, runHelper } from "../../run-helper.ts";
import type { Answer, PlatformEnvelope, Reason, Refusal } from "../../types.ts";
import { helperFinder } from "../helper-lookup.ts";
import { ACT_REFUSALS } from "./helper-verbs.ts";

const ACT_HELPER = "cua-click";
const KEY_TIMEOUT_MS = 3000;
const TYPE_BASE_MS = 4000;
const TYPE_MS_PER_UNIT = 50;
const MAX_DETAIL = 40;

/** The result of any action interrupted by Stop. */
export const STOPPED: Refusal = Object.freeze({ ok: false, reason: "aborted" });

const ACT_REASONS: ReadonlyMap<unknown, Reason> = new Map<unknown, Reason>([
  [ACT_REFUSALS.keysHeld, "keys-held"],
  [ACT_REFUSALS.elevated, "elevated-target"],
  [ACT_REFUSALS.secureDesktop, "secure-desktop"],
  [ACT_REFUSALS.otherAppInFront, "cannot-focus"],
]);

export interface ActHelper {
  /** Without a pid, the keys go to the frontmost app. */
  pressKeys(spec: string, pid?: number): Answer;
  typeText(
    text: string,
    pid: number,
  ): Promise<PlatformEnvelope | { ok: false; reason: "secure-field" }>;
  /** Stops all running actions. Returns how many there were. */
  stop(): number;
}

export function createActHelper(io: PlatformIo): ActHelper {
  const path = helperFinder(ACT_HELPER, io);
  const running = new Set<ChildProcess>();
  const ended = new WeakSet<ChildProcess>();

  async function act(args: string[], timeoutMs: number, input?: string): Answer {
    const bin = path();
    if (!bin) return { ok: false, reason: "binary-missing" };
    if (io.verifyHash(bin) !== true) return { ok: false, reason: "integrity" };
    let child: ChildProcess | null = null;
    const spawn: PlatformIo["spawn"] = (...start) => {
      child = io.spawn(...start);
      running.add(child);
      return child;
    };
    const run = await runHelper(spawn, bin, args, { timeoutMs, input }).catch(() => null);
    if (child) running.delete(child);
    if (child && ended.has(child)) return STOPPED;
    return run ? readAnswer(run) : { ok: false, reason: "spawn-failed" };
  }

  return {
    pressKeys: (spec, pid = 0) =>
      act(["--key", spec, ...(pid > 0 ? ["--pid", String(pid)] : [])], KEY_TIMEOUT_MS),
    async typeText(text, pid) {
      const timeoutMs = TYPE_BASE_MS + TYPE_MS_PER_UNIT * text.length;
      const typed = await act(["--type-stdin", "--hid", "--pid", String(pid)], timeoutMs, text);
      const isSecret = !typed.ok && typed.detail === ACT_REFUSALS.secureField;
      return isSecret ? { ok: false, reason: "secure-field" } : typed;
    },
    stop() {
      const count = running.size;
      for (const child of running) {
        ended.add(child);
        child.kill();
      }
      return count;
    },
  };
}

function readAnswer({ stdout, signal }: HelperRun): PlatformEnvelope {
  const answer = parseRecord(stdout.trim().split("\n").at(-1) ?? "");
  if (!answer) return { ok: false, reason: signal ? "timeout" : "bad-reply" };
  if (answer["ok"] === true) return { ok: true };
  const word = answer["reason"];
  const reason = ACT_REASONS.get(word);
  if (reason) return { ok: false, reason };
  const detail = typeof word === "string" ? word.slice(0, MAX_DETAIL) : "";
  return { ok: false, reason: "failed", ...(detail ? { detail } : {}) };
}
