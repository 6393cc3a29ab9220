/**
 * NAME     session: one long-lived child of the coding tool, answering turn after turn
 * PURPOSE  The tool's start-up and the long system prompt are paid for once, not with every
 *          question.
 * SCOPE    ClaudeSession, held by the pool; fingerprint, which identifies the calls that a session
 *          can serve
 * NOTES    The tool cannot cancel a turn, so a cancel kills the child and starts a new one.
 */
import { createHash } from "node:crypto";
import type { Clock } from "#main/shared/clock.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { toText, type UnknownRecord } from "#main/shared/values.ts";
import { parseDataUrl } from "../dataurl.ts";
import { abortError } from "../human-error.ts";
import { isRefusalError } from "../refusal.ts";
import { eachEvent, type StartChild, type ToolChild } from "./child.ts";
import { type ChildKind, cliPosture, buildSessionArgs } from "./flags.ts";
import { createTurn, type Question, type Turn, userLine } from "./turn.ts";

/**
 * The tool resends its whole conversation with every turn, so the child is replaced after this
 * many.
 */
const MAX_SESSION_TURNS = 10;
const MAX_SESSION_PROMPT_BYTES = 8 * 1024 * 1024;
/** Children in a row that ended before they answered anything. */
const MAX_SPAWN_FAILURES = 3;
const RESPAWN_BACKOFF_MS = [250, 2_000, 10_000] as const;
/** Length of the output preview in the development log. */
const PREVIEW_LENGTH = 140;

export interface Identity extends Omit<ChildKind, "pinned"> {
  system: string;
}
export interface SessionDeps {
  start: StartChild;
  clock: Pick<Clock, "after">;
  log: (line: string) => void;
}

interface RunningTurn {
  turn: Turn;
  settle(how: { text: string } | { error: unknown }): void;
}

/** Equal for two calls that the same child can answer. */
export function fingerprint({ system, model, webSearch, effort }: Identity): string {
  const parts = [system, model, webSearch, cliPosture(model, effort)];
  return createHash("sha256").update(JSON.stringify(parts)).digest("hex").slice(0, 16);
}

export class ClaudeSession {
  cliPath = "claude";
  readonly #deps: SessionDeps;
  #identity: Identity | null = null;
  #child: ToolChild | null = null;
  #current: RunningTurn | null = null;
  /** Cancels the pending respawn. */
  #retryTimer: (() => void) | null = null;
  /** The error that stopped respawning. Nothing starts until the next `start`. */
  #fatal: unknown = null;
  #spawnFailures = 0;
  /** Counters of the current child. */
  #life = { turnCount: 0, promptBytes: 0, servedTurn: false, stale: false };

  constructor(deps: SessionDeps) {
    this.#deps = deps;
  }

  /** Kept while there is no child. */
  get target(): string | null {
    return this.#identity && fingerprint(this.#identity);
  }
  get system(): string | null {
    return this.#identity?.system ?? null;
  }
  get model(): string {
    return this.#identity?.model ?? "-";
  }
  get pid(): number | undefined {
    return this.#child?.pid;
  }
  get busy(): boolean {
    return this.#current !== null;
  }
  /** True if it has a child or a respawn is scheduled. */
  get live(): boolean {
    return this.#child !== null || this.#retryTimer !== null;
  }
  get fatalReason(): unknown {
    return this.#fatal;
  }
  /** Clears the failure state when the user retries, which also re-enables warm-ups. */
  resetFailures(): void {
    this.#fatal = null;
  }

  /** Returns true if it started a child, false if the current one can be reused. */
  start(identity: Identity): boolean {
    if (this.#child && !this.#life.stale && this.target === fingerprint(identity)) return false;
    this.stop();
    this.#fatal = null;
    this.#spawnFailures = 0;
    this.#identity = identity;
    this.#spawn(identity);
    return true;
  }

  async ask({ signal, ...question }: Question): Promise<string> {
    const child = this.#child;
    if (this.#fatal !== null) throw this.#fatal;
    if (!child) throw new Error("no live session");
    if (this.#current) throw new Error("a turn is already in flight");
    if (signal?.aborted) throw abortError();
    this.#count(question);
    return new Promise((resolve, reject) => {
      const cancel = (): void => this.#recycle(abortError());
      const hangs = (): void => this.#recycle(new Error("Claude Code timed out"));
      const turn = createTurn(question, { clock: this.#deps.clock, hangs });
      this.#current = {
        turn,
        settle: (how) => {
          this.#current = null;
          turn.close();
          signal?.removeEventListener("abort", cancel);
          if ("text" in how) resolve(how.text);
          else reject(how.error);
        },
      };
      signal?.addEventListener("abort", cancel);
      this.#write(child, userLine(question));
    });
  }

  stop(): void {
    this.#retryTimer?.();
    this.#retryTimer = null;
    this.#teardown();
    this.#current?.settle({ error: new Error("session stopped") });
  }

  #write(child: ToolChild, line: string): void {
    const { log } = this.#deps;
    try {
      const isFlushed = child.write(line);
      log(
        `[claude-session] stdin.write bytes=${Buffer.byteLength(line)} okReturn=${isFlushed} childPid=${child.pid}`,
      );
    } catch (error) {
      log(`[claude-session] stdin.write threw: ${errorMessage(error)}`);
      this.#recycle(error);
    }
  }

  /** Counts the turn, which still runs on the current child. */
  #count({ prompt, image }: Question): void {
    const life = this.#life;
    life.turnCount += 1;
    life.promptBytes += Buffer.byteLength(prompt) + (parseDataUrl(image)?.data.length ?? 0);
    if (life.turnCount >= MAX_SESSION_TURNS || life.promptBytes >= MAX_SESSION_PROMPT_BYTES)
      life.stale = true;
  }

  #spawn(identity: Identity): void {
    const { start, log } = this.#deps;
    const { model, system, effort } = identity;
    const posture = cliPosture(model, effort);
    const { cliPath } = this;
    const child = start({
      cliPath,
      args: (systemFlags) => buildSessionArgs(identity, systemFlags),
      posture,
      system,
    });
    const { pid, env } = child;
    log(
      `[claude-session] spawned child pid=${pid} model=${model} posture=${JSON.stringify(posture)} cliPath=${cliPath} hasBaseUrl=${"ANTHROPIC_BASE_URL" in env} hasProxy=${"HTTPS_PROXY" in env}`,
    );
    this.#life = { turnCount: 0, promptBytes: 0, servedTurn: false, stale: false };
    this.#child = child;
    // a dropped child may keep writing output for a moment
    const isCurrent = (): boolean => this.#child === child;
    const consume = eachEvent((event) => isCurrent() && this.#take(event));
    child.listen({
      output(text) {
        if (!isCurrent()) return;
        const preview = cutText(text, PREVIEW_LENGTH).replaceAll("\n", "\\n");
        log(`[claude-session] stdout chunk bytes=${Buffer.byteLength(text)} preview=${preview}`);
        consume(text);
      },
      ended: ({ error }) =>
        isCurrent() && this.#onExit(error ?? new Error("Claude Code session ended")),
    });
  }

  #take(event: UnknownRecord): void {
    const running = this.#current;
    const [type, subtype] = [toText(event["type"]), toText(event["subtype"])];
    this.#deps.log(
      `[claude-session] event type=${type}${subtype && ` subtype=${subtype}`} hasTurn=${running !== null}`,
    );
    const verdict = running?.turn.take(event);
    if (!running || !verdict) return;
    if (!verdict.ok) {
      // the refused content would be resent with every later turn
      if (isRefusalError(verdict.error)) this.#life.stale = true;
      return running.settle({ error: verdict.error });
    }
    if (running.turn.stops.swappedModel()) this.#life.stale = true;
    this.#life.servedTurn = true;
    this.#spawnFailures = 0;
    running.settle({ text: running.turn.text });
  }

  /** Handles an unexpected exit, the only kind that counts as a failure. */
  #onExit(error: Error): void {
    this.#spawnFailures = this.#life.servedTurn ? 0 : this.#spawnFailures + 1;
    this.#recycle(error);
  }

  #recycle(reason: unknown): void {
    this.#teardown();
    this.#current?.settle({ error: reason });
    this.#scheduleRespawn(reason);
  }

  #teardown(): void {
    const child = this.#child;
    this.#child = null;
    child?.stop();
  }

  /** Always delayed: otherwise a missing tool would be respawned in a tight loop. */
  #scheduleRespawn(reason: unknown): void {
    this.#retryTimer?.();
    this.#retryTimer = null;
    const identity = this.#identity;
    if (!identity) return;
    if (this.#spawnFailures >= MAX_SPAWN_FAILURES) {
      this.#fatal = reason;
      return;
    }
    const wait = RESPAWN_BACKOFF_MS[Math.max(0, this.#spawnFailures - 1)] ?? RESPAWN_BACKOFF_MS[0];
    this.#retryTimer = this.#deps.clock.after(wait, () => {
      this.#retryTimer = null;
      try {
        this.#spawn(identity);
      } catch (error) {
        this.#spawnFailures += 1;
        this.#scheduleRespawn(error);
      }
    });
  }
}
