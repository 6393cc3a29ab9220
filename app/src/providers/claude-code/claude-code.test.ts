import { mkdirSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { installCodingTool } from "#dev/stand-ins/coding-tool/install.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { buildChild } from "#dev/test-kit/run-child.ts";
import { systemClock } from "#main/shared/clock.ts";
import { createPrivateFolders } from "../claude-session/private-folders.ts";
import { OPUS_5_5, SONNET_5 } from "../models/catalogue.ts";
import type { ProviderCall, UsageReport } from "../types.ts";
import { createClaudeCode, type ClaudeCodeDeps } from "./index.ts";
import { readJsonResult } from "./structured-ask.ts";

vi.setConfig({ testTimeout: 60_000 });

const root = mkdtempSync(join(tmpdir(), "coding-tool-"));
const cliPath = join(root, "claude");
/** The folder that holds system prompt files while a child needs them. */
const held = join(root, "held");
let log: string[];

beforeAll(async () => {
  installCodingTool(cliPath, await buildChild("dev/stand-ins/coding-tool/run.ts", root));
});
afterAll(() => rmSync(root, { recursive: true, force: true }));
beforeEach(() => {
  log = [];
  rmSync(held, { recursive: true, force: true });
  mkdirSync(held);
});

function tool(deps: Partial<ClaudeCodeDeps> = {}) {
  const folders = createPrivateFolders(held);
  const made = createClaudeCode({
    clock: systemClock,
    log: (line) => log.push(line),
    folders,
    ...deps,
  });
  // Also runs when the test fails, so a hanging child is not left behind. Sessions end before
  // one-shots, the order that `ClaudeCode` asks for.
  onTestFinished(() => {
    made.shutdown();
    made.killAllOneShots();
  });
  return made;
}

function call(words: string, over: Partial<ProviderCall> = {}): ProviderCall {
  return {
    apiKey: "",
    model: OPUS_5_5,
    tier: "fast",
    webSearch: false,
    maxTokens: 100,
    cliPath,
    fetch,
    gateway: () => null,
    system: [{ text: "Be brief.", cacheable: true }],
    messages: [{ role: "user", text: words }],
    ...over,
  };
}
/**
 * Having both `sessionSystem` and `sessionTurn` sends the call to a warm session. A one-shot that
 * takes over gets the message "flat" instead, so "heard: flat" in an answer proves that the
 * session was bypassed.
 */
const warm = (words: string, over: Partial<ProviderCall> = {}) =>
  call("flat", { sessionSystem: "What I know", sessionTurn: words, ...over });
/** Parses which process answered, and that process's answer count. */
const answerer = (answer: string) =>
  /process (\d+), .*answer (\d+)/.exec(answer)?.slice(1).map(Number) ?? [];

/**
 * Signal 0 only tests whether the process exists, and throws when it does not. On POSIX, pid 0
 * means the caller's own process group, so a pid that could not be parsed counts as running and
 * fails the checks that expect `false`.
 */
function isRunning(pid = 0): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

test("streams an answer from a one-shot child, which leaves no files behind", async () => {
  const pieces: string[] = [];
  const onToken = (piece: string) => void pieces.push(piece);
  const answer = await tool().stream(call("[tool:system]", { onToken }));
  expect(answer).toMatch(/model claude-opus-5-5, answer 1\) heard: Be brief\.$/);
  expect(pieces.length).toBeGreaterThan(3);
  expect(pieces.join("")).toBe(answer);
  expect(readdirSync(held)).toHaveLength(1); // the empty folder it worked in
  expect(isRunning(answerer(answer)[0])).toBe(false);
});

// `toThrow` matches part of the message. `refuse-late:cyber` still rejects, although the next test
// gets a retry for the same category: `askPartner` does not retry once text was shown.
test.each([
  { mark: "die", says: "Claude Code failed: killed by a mark" },
  {
    mark: "die:unauthorized",
    says: "Claude Code is not logged in. Run `claude` in a terminal and sign in.",
  },
  { mark: "error:429", says: "rate limit reached" },
  { mark: "error:401", says: "Claude Code isn't logged in" },
  { mark: "error:500", says: "Claude Code error: API Error" },
  { mark: "refuse:weapons", says: "I can’t help with that one." },
  { mark: "refuse-late:cyber", says: "I can’t help with that one." },
])("reports [tool:$mark] as “$says”", async ({ mark, says }) => {
  await expect(tool().stream(call(`[tool:${mark}]`))).rejects.toThrow(says);
});

test("retries a refusal on another model, unless the model is pinned", async () => {
  const asked = "[tool:refuse:cyber]";
  expect(await tool().stream(call(asked))).toContain(`model ${SONNET_5}`);
  expect(log).toContain(`[one-shot] refusal (cyber) on ${OPUS_5_5} — retrying on ${SONNET_5}`);
  for (const words of [asked, "[tool:swap]"])
    await expect(tool().stream(call(words, { pinModel: true }))).rejects.toThrow("I can’t help");
  // A refusal inside a warm session also moves to the partner model, as a one-shot that gets the
  // session's system prompt and turn.
  expect(await tool().stream(warm(asked))).toContain(`model ${SONNET_5}`);
});

test("accepts a partial answer, except from a pinned model", async () => {
  expect(await tool().stream(call("[tool:half]"))).toBe("Half an ");
  await expect(tool().stream(call("[tool:half]", { pinModel: true }))).rejects.toThrow("cut short");
});

test("a look-up is reported once", async () => {
  const reports: UsageReport[] = [];
  await tool().stream(call("[tool:look-up:otters]", { onUsage: (it) => void reports.push(it) }));
  // Compares the whole list, so a repeated or an empty report would fail too.
  expect(reports).toEqual([{ searches: [{ tool: "WebSearch", query: "otters" }] }]);
});

test("a prewarmed child serves the call that it was started for", async () => {
  const { prewarmOneShot, stream } = tool();
  const kind = { cliPath, model: OPUS_5_5, webSearch: false, effort: undefined };
  const ahead = (text: string) => prewarmOneShot({ ...kind, system: [{ text, cacheable: true }] });
  // "Other." starts a child, the first "Be brief." replaces it, and the second finds that child
  // ready. Three calls return true but only two pids are logged.
  expect([ahead("Other."), ahead("Be brief."), ahead("Be brief.")]).toEqual([true, true, true]);
  const started = log.map((line) => Number(/pid=(\d+)/.exec(line)?.[1]));
  expect(started).toHaveLength(2);
  // A pinned call starts its own child and leaves the prewarmed one in place, so the unpinned call
  // after it can still take it.
  expect(answerer(await stream(call("Hi", { pinModel: true })))[0]).not.toBe(started[1]);
  expect(answerer(await stream(call("Hi")))[0]).toBe(started[1]);
  await expect.poll(() => isRunning(started[0])).toBe(false);
});

test("sends questions to one warm session, and bypasses it while it is busy", async () => {
  const { stream, warmUp } = tool();
  const kind = { cliPath, model: OPUS_5_5, webSearch: false, effort: undefined };
  expect(warmUp({ ...kind, sessionSystem: "What I know" })).toBe(true);
  const [pid, first] = answerer(await stream(warm("One")));
  expect([first, log.some((line) => line.includes(`spawned child pid=${pid}`))]).toEqual([1, true]);
  // Both questions start together, but a session takes one turn at a time. "Two" becomes answer 2
  // of the warm process, and "Three" falls through to a one-shot.
  const [second, beside] = await Promise.all([stream(warm("Two")), stream(warm("Three"))]);
  expect(answerer(second)).toEqual([pid, 2]);
  expect(answerer(beside)[0]).not.toBe(pid);
  expect(beside).toContain("heard: flat");
  // newer knowledge needs a session of its own
  const [fresh] = answerer(await stream(warm("Four", { sessionSystem: "What I know now" })));
  expect(fresh).not.toBe(pid);
  await expect.poll(() => isRunning(pid)).toBe(false);
});

test("a cancel ends the answer at once, and the next question gets another child", async () => {
  const { stream } = tool();
  const [pid] = answerer(await stream(warm("One")));
  for (const ask of [warm, call]) {
    const stop = new AbortController();
    const asked = stream(ask("[tool:hang]", { signal: stop.signal }));
    // The abort comes after `stream` has run its synchronous part, so this cancels a running
    // answer rather than a call that was aborted before it began.
    setImmediate(() => stop.abort());
    await expect(asked).rejects.toMatchObject({ name: "AbortError" });
  }
  expect(answerer(await stream(warm("Two")))).toEqual([expect.not.toBeOneOf([pid]), 1]);
});

test("times out a silent tool after a minute", async () => {
  for (const ask of [warm, call]) {
    const clock = createTestClock();
    const asked = tool({ clock }).stream(ask("[tool:hang]"));
    // Not awaited, because `asked` could then reject before the next line attaches a handler,
    // which Node reports as an unhandled rejection.
    void clock.advance(60_000);
    await expect(asked).rejects.toThrow("Claude Code timed out");
  }
});

test("no child outlives the app, and a running answer ends as a cancel", async () => {
  const { stream, shutdown, killAllOneShots } = tool();
  const [pid] = answerer(await stream(warm("One")));
  const asked = stream(warm("[tool:hang]"));
  // The answer in flight must end as a cancel: without the shutdown count in `createClaudeCode`,
  // its error could pass for a session failure and start a one-shot while the app quits.
  shutdown();
  await expect(asked).rejects.toMatchObject({ name: "AbortError" });
  const lone = stream(call("[tool:hang]")).catch(() => "gone");
  killAllOneShots();
  await lone;
  await expect.poll(() => isRunning(pid)).toBe(false);
  // Only the empty working folder remains, so the system prompt files are gone even though their
  // children were killed.
  expect(readdirSync(held)).toHaveLength(1);
});

test("tries a missing tool three times, then only when the user asks", async () => {
  const clock = createTestClock();
  const { stream, warmUp } = tool({ clock });
  const missing = join(root, "nowhere");
  const kind = { cliPath: missing, model: OPUS_5_5, webSearch: false, effort: undefined };
  const warmed = () => warmUp({ ...kind, sessionSystem: "What I know" });
  expect(warmed()).toBe(true);
  for (const [tries, wait] of [
    [1, 250],
    [2, 2000],
  ] as const) {
    // Waits until the failed start has set its retry timer; advancing the clock earlier would miss
    // it. The log has 2 lines after the 250 ms wait and 3 after the 2000 ms one.
    await expect.poll(() => clock.waiting).toBe(1);
    await clock.advance(wait);
    expect(log).toHaveLength(tries + 1);
  }
  // Polled because the third failure arrives asynchronously. The log then still has 3 lines, so
  // the polling itself started nothing.
  await expect.poll(warmed).toBe(false);
  expect(log).toHaveLength(3);
  const asked = stream(warm("Hi", { cliPath: missing }));
  await expect(asked).rejects.toMatchObject({ code: "ENOENT" });
  // Giving up applies to the missing path alone: the same provider still answers with the working
  // one.
  expect(await stream(warm("Hi"))).toContain("answer 1");
});

test("returns a structured answer as JSON", async () => {
  const schema = { type: "object" };
  const answer = await tool().stream(call("Fill it in", { schema }));
  expect(JSON.parse(answer)).toEqual({ model: OPUS_5_5, question: "Fill it in", schema });
  const image = "data:image/png;base64,AAAA";
  // With an image, a call skips the JSON route despite its schema, and the one-shot's plain text
  // comes back.
  expect(await tool().stream(call("Look", { schema, image }))).toContain("heard: (image) Look");
});

test.each([
  { output: '{"type":"result","result":"a"}\n', is: "a" },
  {
    output: '[{"type":"result","result":"a"},{"type":"result","result":"b"},{"type":"x"}]',
    is: "b",
  },
  { output: 'Warning: old\n{"type":"result","result":"a"}', is: "a" },
  { output: "", is: undefined },
  { output: "7", is: undefined },
])("$output holds $is", ({ output, is }) => {
  // In the list, the last entry of type "result" wins, so "b" is found before the trailing "x".
  // "7" is valid JSON but not a record, which gives null.
  expect(readJsonResult(output)?.["result"]).toBe(is);
});
