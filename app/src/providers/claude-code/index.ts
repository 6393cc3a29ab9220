/**
 * NAME     claude-code: answers through the model vendor's coding tool, using the developer's
 *          sign-in
 * PURPOSE  A development run needs neither an account nor a key, and typed questions get a warm
 *          session.
 * SCOPE    createClaudeCode, made by the composition root of a development run and handed to `createProviders`
 * NOTES    Never created in a packaged build.
 */
import { spawn } from "node:child_process";
import type { Clock } from "#main/shared/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createCliEnv } from "../claude-session/child-env.ts";
import { createChildren, type Spawn } from "../claude-session/child.ts";
import { refusalRetry } from "../claude-session/flags.ts";
import { createPrivateFolders, type PrivateFolders } from "../claude-session/private-folders.ts";
import { ClaudeSessionPool } from "../claude-session/session-pool.ts";
import type { Identity } from "../claude-session/session.ts";
import type { Question } from "../claude-session/turn.ts";
import { abortError, isAbort } from "../human-error.ts";
import type { CodingTool } from "../index.ts";
import { RefusalError } from "../refusal.ts";
import type { ProviderCall } from "../types.ts";
import { resolveCliPath } from "./find-tool.ts";
import { flattenClaudeCodeMessages, flattenSystem } from "./messages.ts";
import { createOneShots, type OneShotKind } from "./one-shot.ts";
import { askClaudeCodeJson } from "./structured-ask.ts";

export interface ClaudeCode extends CodingTool {
  /** Ends the warm sessions; an answer in flight ends as a cancel. */
  shutdown: () => void;
  /** Kills the one-shot children. Call after `shutdown`, when the app quits. */
  killAllOneShots: () => void;
}

export interface ClaudeCodeDeps {
  clock: Clock;
  log: (line: string) => void;
  env?: Readonly<Record<string, string | undefined>>;
  envForChild?: () => Readonly<Record<string, string>>;
  spawnFn?: Spawn;
  folders?: PrivateFolders;
}

/** Session errors after which another child can take the question. */
const RECOVERABLE_SESSION = /^(no live session|a turn is already in flight)$/;

export function createClaudeCode(deps: ClaudeCodeDeps): ClaudeCode {
  const { clock, log, env = process.env, envForChild = () => ({}) } = deps;
  const { spawnFn = spawn, folders = createPrivateFolders() } = deps;
  folders.sweepStaleSystemDirs();
  const cliEnvFor = createCliEnv({ env, envForChild, log });
  const { start, stopAll } = createChildren({ spawnFn, clock, folders, cliEnvFor });
  const pool = new ClaudeSessionPool({ start, clock, log });
  const oneShots = createOneShots({ start, clock, log });
  /** Sessions with an older system prompt are retired. */
  let latestSystem = "";
  let shutdownEpoch = 0;

  function retireStale(system: string): void {
    latestSystem = system;
    pool.retire((session) => session.system !== system);
  }

  async function askSession(
    identity: Identity,
    cliPath: string,
    question: Question,
  ): Promise<string> {
    retireStale(identity.system);
    const session = pool.acquire({ identity, cliPath, explicit: true });
    if (!session) throw new Error("no live session");
    try {
      return await session.ask(question);
    } finally {
      if (identity.system !== latestSystem) pool.retire((one) => one === session);
    }
  }

  async function streamClaudeCode(call: ProviderCall): Promise<string> {
    const { model, webSearch, effort, signal, schema, sessionSystem, sessionTurn } = call;
    const { prompt, image } = flattenClaudeCodeMessages(call.messages, call.image);
    const system = flattenSystem(call.system);
    const pinned = call.pinModel === true;
    const cliPath = resolveCliPath(call.cliPath);
    if (schema !== undefined && schema !== null && !image) {
      return askClaudeCodeJson(
        { start, clock },
        { kind: { cliPath, model, effort, system }, schema, prompt, signal },
      );
    }

    let isShown = false;
    const onToken = (text: string): void => {
      isShown = true;
      call.onToken?.(text);
    };
    const question = { image, signal, onToken, onUsage: call.onUsage };
    const kind: OneShotKind = { cliPath, system, model, webSearch, effort, pinned };

    /** Retries a refusal on the partner model: once, and never after text was shown. */
    async function askPartner(error: unknown, own: OneShotKind, words: string): Promise<string> {
      if (pinned || isShown || signal?.aborted || !(error instanceof RefusalError)) throw error;
      const { refusalCategory: category } = error;
      const retry = refusalRetry(model, category, effort);
      if (!retry) throw error;
      log(
        `[one-shot] refusal (${category ?? "no category"}) on ${model} — retrying on ${retry.model}`,
      );
      return oneShots.runOneShot({ ...own, ...retry }, { ...question, prompt: words });
    }

    if (sessionSystem && sessionTurn && !pinned) {
      const before = shutdownEpoch;
      const identity = { system: sessionSystem, model, webSearch, effort };
      try {
        return await askSession(identity, cliPath, { ...question, prompt: sessionTurn });
      } catch (error) {
        if (isAbort(error)) throw error;
        if (shutdownEpoch !== before) throw abortError(error);
        // reuse the original prompt: it includes the screen and the skills, which the flat form
        // lacks
        if (error instanceof RefusalError)
          return askPartner(error, { ...kind, system: sessionSystem }, sessionTurn);
        if (isShown || !RECOVERABLE_SESSION.test(errorMessage(error))) throw error;
      }
    }
    try {
      return await oneShots.runOneShot(kind, { ...question, prompt });
    } catch (error) {
      return askPartner(error, kind, prompt);
    }
  }

  return {
    stream: streamClaudeCode,
    prewarmOneShot({ cliPath: own, system, ...kind }) {
      const text = flattenSystem(system);
      if (!kind.model || !text) return false;
      return oneShots.prewarm({ ...kind, system: text, cliPath: resolveCliPath(own) });
    },
    warmUp({ cliPath: own, sessionSystem: system, ...kind }) {
      const cliPath = resolveCliPath(own);
      retireStale(system);
      if (pool.gaveUp(cliPath)) return false;
      return pool.acquire({ identity: { ...kind, system }, cliPath, explicit: false }) !== null;
    },
    shutdown() {
      shutdownEpoch += 1;
      pool.stopAll();
    },
    killAllOneShots: stopAll,
  };
}
