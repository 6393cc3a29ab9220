/**
 * NAME     run: a stand-in for the coding tool `claude`
 * PURPOSE  The app starts it and talks to it like the real tool, where that is not installed or not
 *          signed in.
 * SCOPE    node run.js FLAGS…. install.ts makes it executable; set its path in `claudeCliPath`.
 * NOTES    Each reply names the process and counts its replies. A tag in the question, such as
 *          `[tool:die]`, triggers a fault.
 */
import { readFileSync, statSync } from "node:fs";
import { createInterface } from "node:readline";
import { text } from "node:stream/consumers";
import { parseArgs } from "node:util";

const { values: flags } = parseArgs({
  options: {
    print: { type: "boolean", short: "p" },
    "input-format": { type: "string" },
    "output-format": { type: "string" },
    "include-partial-messages": { type: "boolean" },
    verbose: { type: "boolean" },
    model: { type: "string" },
    "fallback-model": { type: "string" },
    effort: { type: "string" },
    "no-session-persistence": { type: "boolean" },
    "strict-mcp-config": { type: "boolean" },
    "setting-sources": { type: "string" },
    "disable-slash-commands": { type: "boolean" },
    tools: { type: "string" },
    "json-schema": { type: "string" },
    "append-system-prompt": { type: "string" },
    "append-system-prompt-file": { type: "string" },
  },
});

const system = readSystem();
let answered = 0;
function readSystem(): string {
  const file = flags["append-system-prompt-file"];
  if (!file) return flags["append-system-prompt"] ?? "";
  if (statSync(file).mode & 0o077) fail("others can read the system prompt");
  return readFileSync(file, "utf8");
}

function fail(complaint: string): never {
  console.error(complaint);
  process.exit(1);
}

function say(event: object): void {
  process.stdout.write(`${JSON.stringify(event)}\n`);
}
const stream = (event: object): void => say({ type: "stream_event", event });
const piece = (words: string): void =>
  stream({ type: "content_block_delta", delta: { type: "text_delta", text: words } });

function stop(reason: string, category?: string): void {
  const details = category ? { category } : null;
  stream({ type: "message_delta", delta: { stop_reason: reason, stop_details: details } });
}

function result(more: object = {}): void {
  say({ type: "result", subtype: "success", is_error: false, stop_reason: "end_turn", ...more });
}

async function answer(question: string): Promise<void> {
  answered += 1;
  const [, fault = "", detail = ""] = /\[tool:([\w-]+):?([\w-]*)\]/.exec(question) ?? [];
  switch (fault) {
    case "die":
      return fail(detail || "killed by a mark");
    case "hang":
      return new Promise(() => undefined);
    case "half":
      piece("Half an ");
      return process.exit(0);
    case "error":
      return result({ is_error: true, api_error_status: Number(detail), result: "API Error" });
    case "refuse":
      if (flags.model !== "claude-sonnet-5") {
        stop("refusal", detail);
        return result({ stop_reason: "refusal", stop_details: { category: detail } });
      }
      break;
    case "refuse-late":
      piece("Well, ");
      stop("refusal", detail);
      piece("on second thoughts…");
      return result();
    case "swap":
      say({ type: "system", subtype: "model_refusal_fallback", scope: "session" });
      break;
    case "look-up":
      for (let i = 0; i < 2; i += 1) {
        const block = { type: "tool_use", id: "a", name: "WebSearch", input: { query: detail } };
        say({ type: "assistant", message: { content: [block], stop_reason: "tool_use" } });
      }
  }
  const about = fault === "system" ? system : question.replace(/\s+/g, " ").slice(0, 200);
  const words = `The coding tool (process ${process.pid}, model ${flags.model}, answer ${answered}) heard: ${about}`;
  for (const part of words.match(/.{1,12}/gsu) ?? []) piece(part);
  stop("end_turn");
  say({ type: "assistant", message: { content: [], stop_reason: "end_turn" } });
  result({ result: words });
}

/** A structured reply is filled with the question itself. */
function answerOnce(question: string): void {
  const schema: unknown = JSON.parse(flags["json-schema"] ?? "null");
  const value = { model: flags.model, question, schema };
  console.log(JSON.stringify([{ type: "system" }, resultWith(value)]));
}

function resultWith(value: object): object {
  return { type: "result", subtype: "success", is_error: false, structured_output: value };
}

interface UserLine {
  message: { content: { type: string; text?: string }[] };
}

/** Extracts the typed question from the data that the app sends. */
function questionIn(line: string): string {
  const { message }: UserLine = JSON.parse(line);
  const words = message.content.map((block) => block.text ?? `(${block.type})`).join(" ");
  const data = /<data>(.*)<\/data>/s.exec(words)?.[1];
  const asked: unknown = data ? Object(JSON.parse(data)).request : words;
  return String(asked);
}

if (flags["output-format"] === "json") answerOnce(await text(process.stdin));
else {
  if (!flags.verbose) fail("--output-format=stream-json requires --verbose");
  for await (const line of createInterface({ input: process.stdin }))
    await answer(questionIn(line));
}
