/**
 * NAME     input-helper: the one ottervale-input.exe that all areas share
 * PURPOSE  Chords, the run-stop watch, sound and window order share one reference-counted process.
 * SCOPE    createInputHelper; kept-watch.ts, window-order.ts and the areas build on its `hold` and `request`
 */
import type { PlatformIo } from "../../io.ts";
import { type PlatformEnvelope, type Reason, REASONS, type Refusal } from "../../types.ts";
import { helperFinder } from "../helper-lookup.ts";
import {
  createProtoClient,
  type HelperRefusal,
  type RequestOptions,
  SILENT_MS,
} from "./proto-client.ts";

export const HELPER = "ottervale-input";

/** A reference that keeps the process running. */
export interface Hold {
  ok: true;
  /** Settles when the helper has sent its hello, or has failed to. */
  ready: Promise<PlatformEnvelope>;
  /**
   * Releasing the last hold closes the process. Safe to call before `ready` settles, and more than
   * once.
   */
  release(): void;
}
export interface InputHelper {
  binaryPath: () => string | null;
  /** Starts nothing. */
  ready: () => { ok: true } | { ok: false; reason: "binary-missing" | "integrity" };
  hold(): Hold | { ok: false; reason: "binary-missing" | "integrity" | "spawn-failed" };
  /** Never starts the process: call it while holding one. */
  request(
    verb: string,
    args?: object,
    options?: RequestOptions,
  ): Promise<PlatformEnvelope<{ data: unknown }>>;
  /** Holds the process for the length of one request. */
  ask(
    verb: string,
    args: object,
    options: RequestOptions,
  ): Promise<PlatformEnvelope<{ data: unknown }>>;
  /** The verbs that the running helper offers. */
  caps(): readonly string[];
  /**
   * Subscribes to an event; its data is unvalidated. Returns an unsubscribe function, as `onGone`
   * does.
   */
  on(event: string, listener: (data: unknown) => void): () => void;
  /** The process exited unexpectedly, and all holds are released. */
  onGone(listener: () => void): () => void;
}

export function createInputHelper(io: PlatformIo): InputHelper {
  const binaryPath = helperFinder(HELPER, io);
  const client = createProtoClient({
    path: binaryPath,
    verify: io.verifyHash,
    spawn: io.spawn,
    clock: io.clock,
    helper: HELPER,
    silentMs: SILENT_MS,
  });
  const holders = new Set<Hold>();
  client.onExit(() => holders.clear());

  const hold: InputHelper["hold"] = () => {
    const start = client.startNow();
    if (!start.ok) {
      const { code } = start;
      const isKnown = code === "binary-missing" || code === "integrity";
      return { ok: false, reason: isKnown ? code : "spawn-failed" };
    }
    const held: Hold = {
      ok: true,
      ready: start.ready.then((greeted) => (greeted.ok ? { ok: true } : refusalOf(greeted))),
      release() {
        if (holders.delete(held) && holders.size === 0) client.close();
      },
    };
    holders.add(held);
    return held;
  };

  const request: InputHelper["request"] = async (verb, args, options) => {
    if (!client.hello()) return { ok: false, reason: "failed", detail: "helper-exited" };
    const reply = await client.request(verb, args, options);
    return reply.ok ? { ok: true, data: reply.data ?? null } : refusalOf(reply);
  };

  return {
    binaryPath,
    ready() {
      const path = binaryPath();
      if (!path) return { ok: false, reason: "binary-missing" };
      return io.verifyHash(path) === true ? { ok: true } : { ok: false, reason: "integrity" };
    },
    hold,
    request,
    async ask(verb, args, options) {
      const held = hold();
      if (!held.ok) return held;
      try {
        const ready = await held.ready;
        return ready.ok ? await request(verb, args, options) : ready;
      } finally {
        held.release();
      }
    },
    caps: () => client.hello()?.caps ?? [],
    on: (event, listener) => client.onEvent((name, data) => name === event && listener(data)),
    onGone: (listener) => client.onExit(({ greeted }) => greeted && listener()),
  };
}

// ---- translating a helper's codes ----

/** Maps a helper's codes to platform reasons, where they differ. */
const CODE_REASON: ReadonlyMap<string, Reason> = new Map([
  ["not-granted", "not-permitted"],
  ["helper-proto-mismatch", "bad-reply"],
]);

export function codeToReason(code: string): Reason {
  return CODE_REASON.get(code) ?? REASONS.find((reason) => reason === code) ?? "failed";
}

export function refusalOf({ code }: HelperRefusal): Refusal {
  const detail = plainWord(code);
  return { ok: false, reason: codeToReason(code), ...(detail ? { detail } : {}) };
}

/** Returns a helper's code only if it cannot contain user data, so that it is safe to log. */
export function plainWord(value: unknown): string | undefined {
  return typeof value === "string" && /^[a-z][a-z0-9.-]{0,40}$/.test(value) ? value : undefined;
}
