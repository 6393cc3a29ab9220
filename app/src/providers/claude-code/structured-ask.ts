/**
 * NAME     structured-ask: asks the coding tool for JSON that matches a schema
 * PURPOSE  The tool enforces the schema, so the result always parses.
 * SCOPE    askClaudeCodeJson; readJsonResult
 */
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { StartChild } from "../claude-session/child.ts";
import { buildJsonArgs, cliPosture } from "../claude-session/flags.ts";
import { exitError, isErrorResult, cliResultError } from "../claude-session/result-errors.ts";
import { abortError } from "../human-error.ts";
import { REFUSAL, refusalError } from "../refusal.ts";
import { cutOffError, type OneShotKind } from "./one-shot.ts";

/** The tool prints nothing until it is done. */
const ANSWER_MS = 180_000;

interface Ask {
  kind: Omit<OneShotKind, "webSearch" | "pinned">;
  schema: unknown;
  prompt: string;
  signal?: AbortSignal | undefined;
}

export async function askClaudeCodeJson(
  { start, clock }: { start: StartChild; clock: Pick<Clock, "after"> },
  { kind: { cliPath, system, ...kind }, schema, prompt, signal }: Ask,
): Promise<string> {
  if (signal?.aborted) throw abortError();
  const text = typeof schema === "string" ? schema : JSON.stringify(schema);
  const posture = cliPosture(kind.model, kind.effort);
  const child = start({
    cliPath,
    system,
    posture,
    args: (systemFlags) => buildJsonArgs(kind, text, systemFlags),
  });
  return new Promise((resolve, reject) => {
    let output = "";
    const giveUp = (error: Error): void => {
      reject(error); // reject first, so that the child's exit result is ignored
      child.stop();
    };
    const cancel = (): void => giveUp(abortError());
    const cancelTimer = clock.after(ANSWER_MS, () => giveUp(new Error("Claude Code timed out")));
    signal?.addEventListener("abort", cancel);
    child.listen({
      output: (piece) => void (output += piece),
      ended({ code, error, stderr }) {
        cancelTimer();
        signal?.removeEventListener("abort", cancel);
        const result = readJsonResult(output);
        if (result) settle(result);
        else reject(error ?? (code === 0 ? cutOffError() : exitError(code, stderr)));
      },
    });
    child.write(prompt);
    child.endInput();

    function settle(result: UnknownRecord): void {
      const { stop_reason: reason, stop_details: details, structured_output: value } = result;
      const said = result["result"];
      if (reason === REFUSAL) reject(refusalError(isRecord(details) ? details["category"] : null));
      else if (isErrorResult(result)) reject(cliResultError(result));
      else if (reason === "max_tokens") reject(cutOffError());
      else if (value !== undefined) resolve(JSON.stringify(value));
      else resolve(typeof said === "string" ? said : "");
    }
  });
}

/**
 * Accepts a record, the last result in a list of events, or the last line when other output
 * precedes it.
 */
export function readJsonResult(output: string): UnknownRecord | null {
  const text = output.trim();
  const value = parse(text) ?? parse(text.split("\n").at(-1) ?? "");
  const isResult = (one: unknown): boolean => isRecord(one) && one["type"] === "result";
  const result: unknown = Array.isArray(value) ? value.findLast(isResult) : value;
  return isRecord(result) ? result : null;
}

const parse = (text: string): unknown => attempt((): unknown => JSON.parse(text));
