/**
 * NAME     proto-once: helper protocol 1 in one run with one request
 * PURPOSE  A caller that cannot use the running helper starts one, sends a request and reads all
 *          its output.
 * SCOPE    askOnce builds the standard input, answerOnce parses the output; pure
 */
import { parseRecord } from "#main/shared/values.ts";

const ID = 1;

export type NoAnswer = "bad-reply" | "bad-hello" | "refused" | "no-answer";

export function askOnce(verb: string, args: object, deadlineMs: number): string {
  return `${JSON.stringify({ t: "req", id: ID, verb, args, deadlineMs })}\n`;
}

/** The greeting must come first, and must offer the verb. */
export function answerOnce(output: string, verb: string): { data: unknown } | { why: NoAnswer } {
  let greeted = false;
  for (const line of output.split("\n")) {
    if (!line.trim()) continue;
    const said = parseRecord(line);
    if (!said) return { why: "bad-reply" };
    if (!greeted) {
      const { t, proto, caps } = said;
      greeted = t === "hello" && proto === 1 && Array.isArray(caps) && caps.includes(verb);
      if (!greeted) return { why: "bad-hello" };
    } else if (said["t"] === "res" && said["id"] === ID) {
      return said["ok"] === true ? { data: said["data"] } : { why: "refused" };
    }
  }
  return { why: "no-answer" };
}
