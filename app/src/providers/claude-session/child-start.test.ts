/*
 * Checks the parts around a child of the coding tool without starting one: posture and flags,
 * environment, private files, stream parsing, refusal tracking and the turn timer. Each test calls
 * the real function with plain values and reads back what it returns or which mock it called. Time
 * in the turn test moves only through the test clock, while the folder test writes to disk and
 * compares real modification times.
 */
import { existsSync, mkdirSync, readFileSync, statSync, utimesSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { FABLE_5, HAIKU_5_5, OPUS_4_7, OPUS_5_5, SONNET_5 } from "../models/catalogue.ts";
import { createCliEnv } from "./child-env.ts";
import { eachEvent } from "./child.ts";
import { buildJsonArgs, cliPosture, buildArgs } from "./flags.ts";
import { createPrivateFolders } from "./private-folders.ts";
import { cliStopTracker } from "./stop-tracker.ts";
import { createTurn } from "./turn.ts";

// A given effort is trimmed before it is matched, so " medium " counts as medium. "max" matches no
// known level and falls back to the model's default, yet it still counts as given, so thinking
// stays on. A null effort, as for "claude-3", makes the flag builders leave out --effort.
test.each([
  { model: SONNET_5, effort: undefined, is: { effort: "low", thinkingOff: true } },
  { model: SONNET_5, effort: " medium ", is: { effort: "medium", thinkingOff: false } },
  { model: HAIKU_5_5, effort: "max", is: { effort: "low", thinkingOff: false } },
  { model: OPUS_5_5, effort: null, is: { effort: "low", thinkingOff: false } },
  { model: FABLE_5, effort: "high", is: { effort: "high", thinkingOff: false } },
  { model: OPUS_4_7, effort: "", is: { effort: "low", thinkingOff: false } },
  { model: "claude-3", effort: "", is: { effort: null, thinkingOff: false } },
])("$model asked for $effort runs as $is", ({ model, effort, is }) => {
  expect(cliPosture(model, effort)).toEqual(is);
});

test("a child has only the lookup tools, and no fallback model when pinned", () => {
  const plain = buildArgs({ model: OPUS_5_5, webSearch: true });
  // Holds because the control flags come last when no system flags are passed, and --tools is the
  // last of them.
  expect(plain.slice(-2)).toEqual(["--tools", "WebSearch,WebFetch"]);
  expect(plain).toContain("--fallback-model");
  const pinned = buildArgs({ model: OPUS_5_5, webSearch: false, pinned: true });
  expect(pinned.slice(-2)).toEqual(["--tools", ""]);
  expect(pinned.join(" ")).not.toMatch(/fallback|sonnet/);
  // Neither option is passed here: buildJsonArgs itself forces pinned on and web search off.
  expect(buildJsonArgs({ model: OPUS_5_5 }, "{}").join(" ")).not.toMatch(/fallback|sonnet|Web/);
});

test("a child inherits its basic environment but none of the app's keys and switches", () => {
  const log = vi.fn();
  const env = { PATH: "/bin", HOME: "/home/ada", VELTRIN_API_KEY: "secret", QRX_X: "1" };
  const envForChild = () => ({ HTTPS_PROXY: "http://127.0.0.1:9" });
  const quick = { effort: "low", thinkingOff: true } as const;
  const given = createCliEnv({ env, envForChild, log })(quick);
  expect(given).toMatchObject({
    PATH: "/bin",
    HTTPS_PROXY: "http://127.0.0.1:9",
    MAX_THINKING_TOKENS: "0",
  });
  // Searching the serialised result covers values as well as names, so a key copied under another
  // name would fail too.
  expect(JSON.stringify(given)).not.toMatch(/secret|QRX/);

  // Both calls must go through one createCliEnv result, since the flag that limits the notice to
  // one line lives in its closure.
  const open = createCliEnv({ env: { QRX_DISABLE_CLI_PROXY: "1" }, envForChild, log });
  expect([open(quick), open(quick)].map((one) => one["HTTPS_PROXY"])).toEqual([
    undefined,
    undefined,
  ]);
  expect(log).toHaveBeenCalledOnce();
});

const folder = testFolder();

test("only the user can read a system prompt file, and leftovers of a crash are removed", () => {
  const folders = createPrivateFolders(folder());
  const held = folders.writeSystemPromptFile("What I know");
  expect(readFileSync(held?.file ?? "", "utf8")).toBe("What I know");
  // The mask keeps the group and other permission bits; 0 means that neither has any access to the
  // file or its folder.
  expect([held?.file, held?.dir].map((path) => statSync(path ?? "").mode & 0o077)).toEqual([0, 0]);
  expect(createPrivateFolders(folder("gone")).writeSystemPromptFile("x")).toBeNull();

  const GONE = 2 ** 30; // above any real process id
  // One name per rule of the sweep: an old folder without a process id, a running owner, a dead
  // owner, a fresh folder without an id, and an old one without the prefix. Only the first and
  // third go.
  const old = ["ov-sys-abc", "ov-sys-1-aaaaaa", `ov-sys-${GONE}-aaaaaa`, "ov-sys-new", "other"];
  for (const name of old) mkdirSync(folder(name));
  // utimesSync takes seconds; 3700 is just past the limit of 3600.
  const anHourAgo = Date.now() / 1000 - 3700;
  for (const name of ["ov-sys-abc", "other"]) utimesSync(folder(name), anHourAgo, anHourAgo);
  folders.sweepStaleSystemDirs();
  expect(old.filter((name) => existsSync(folder(name)))).toEqual([
    "ov-sys-1-aaaaaa",
    "ov-sys-new",
    "other",
  ]);
  // This folder's name carries the test's own process id, which is running, so the sweep must
  // spare it.
  expect(existsSync(held?.dir ?? "")).toBe(true);
});

test("parses an event split across two chunks", () => {
  const take = vi.fn();
  const said = eachEvent(take);
  // The tail `{"ty` is held back until its line is complete, so the second event arrives only with
  // the final newline. The unparsable line and the empty one yield nothing.
  for (const part of ['{"type":"a"}\nnonsense\n\n{"ty', 'pe":"b"}', "\n"]) said(part);
  expect(take.mock.calls).toEqual([[{ type: "a" }], [{ type: "b" }]]);
});

const text = { type: "stream_event", event: { type: "content_block_delta", delta: { text: "A" } } };
const stop = (stop_reason: string, category?: string) => ({
  type: "stream_event",
  event: { type: "message_delta", delta: { stop_reason, stop_details: { category } } },
});
const whole = (stop_reason: string) => ({ type: "assistant", message: { stop_reason } });

test.each([
  { said: "a refusal", events: [stop("refusal", "bio")], refusal: { category: "bio" }, late: null },
  {
    said: "a refusal that a later message replaced",
    events: [stop("refusal", "bio"), whole("end_turn")],
    refusal: null,
    late: null,
  },
  {
    said: "a refusal after words, whatever follows",
    events: [text, stop("refusal", "bio"), text, whole("end_turn")],
    refusal: null,
    late: { category: "bio" },
  },
])("$said", ({ events, refusal, late }) => {
  const stops = cliStopTracker();
  for (const event of events) stops.observe(event);
  // The result passed in has a null stop reason, so a reported refusal can only come from the
  // observed events.
  expect([stops.refusal({ stop_reason: null }), stops.refusedAfterOutput()]).toEqual([
    refusal,
    late,
  ]);
});

test("a model swap for one message does not count as a swap of the conversation", () => {
  const swap = (scope?: string) => {
    const stops = cliStopTracker();
    // Without a scope the key is left out entirely, and such a swap counts as one of the
    // conversation.
    stops.observe({ type: "system", subtype: "model_refusal_fallback", ...(scope && { scope }) });
    return stops.swappedModel();
  };
  expect([swap("local"), swap("session"), swap()]).toEqual([false, true, true]);
});

test("a tool waiting for its vendor counts as active, and reports the subscription state to the end", async () => {
  const [clock, hangs, onUsage] = [createTestClock(), vi.fn(), vi.fn()];
  const turn = createTurn({ onUsage }, { clock, hangs });
  await clock.advance(50_000);
  // The retry event restarts the wait: nothing is reported 100 s after the start, which is 50 s
  // after the event, but by 60 s after it the hang is.
  turn.take({ type: "system", subtype: "api_retry" });
  await clock.advance(50_000);
  expect(hangs).not.toHaveBeenCalled();
  await clock.advance(10_000);
  expect(hangs).toHaveBeenCalledOnce();
  turn.close();
  const limit = { rateLimitType: "five_hour", status: "allowed", resetsAt: 1_760_000_000 };
  // Sent after close on purpose: usage must still be reported once the turn is over.
  turn.take({ type: "rate_limit_event", rate_limit_info: limit });
  const { status: rateLimitStatus, ...rest } = limit;
  expect(onUsage.mock.calls).toEqual([[{ ...rest, rateLimitStatus }]]);
});
