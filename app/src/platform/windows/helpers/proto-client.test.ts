/*
 * Runs the protocol client against a scripted helper process and a hand-driven clock. The tests
 * build their client through `start`, play the helper's side with `greet`, `answer` or `say`, and
 * then compare the replies, the lines the helper heard and the exit notices. Time moves only when
 * a test calls `clock.advance`, so deadlines and silence checks can be hit to the millisecond.
 * `settle` has to run before a test looks at anything that crosses a stream, because that output
 * arrives asynchronously.
 */
import { expect, test } from "vitest";
import { scriptedHelper } from "#dev/test-kit/scripted-helper.ts";
import {
  createProtoClient,
  HELLO_TIMEOUT_MS,
  type ProtoClientDeps,
  SILENT_MS,
} from "./proto-client.ts";

/**
 * `options` is spread last, so a test can replace a single dependency and keep the scripted rest.
 */
function start(options: Partial<ProtoClientDeps> = {}) {
  const system = scriptedHelper();
  const client = createProtoClient({
    ...system.io,
    verify: system.io.verifyHash,
    path: () => "/helper",
    helper: "reader",
    silentMs: SILENT_MS,
    ...options,
  });
  const ends: object[] = [];
  client.onExit((end) => ends.push(end));
  // `startNow` spawns synchronously, so `last()` is already the new process. Settling afterwards
  // lets the client read the hello, and later requests are then written without waiting.
  const greeted = async () => {
    const { settle } = system;
    client.startNow();
    system.last().greet(["read"], "reader");
    await settle();
    return system.last();
  };
  return { ...system, client, ends, greeted };
}

test("requests during the greeting share one start, and an aborted one does not affect the others", async () => {
  const { client, last, started, settle } = start();
  const stopped = new AbortController();
  const first = client.request("read", {}, { signal: stopped.signal });
  const second = client.request("read", { pid: 3 });
  stopped.abort();
  expect(await first).toEqual({ ok: false, code: "aborted" });
  last().greet(["read"], "reader");
  await settle();
  // The aborted request gave up before an id was drawn, so the second one gets id 1 and no
  // `cancel` was written. 5000 is the default deadline.
  expect(last().heard).toEqual([
    { t: "req", id: 1, verb: "read", args: { pid: 3 }, deadlineMs: 5000 },
  ]);
  last().answer("read", "words");
  expect(await second).toEqual({ ok: true, data: "words" });
  expect(await client.request("write")).toEqual({ ok: false, code: "unsupported" });
  expect(started).toHaveLength(1);
});

test.each([
  { said: "is not there", deps: { path: () => null }, code: "binary-missing" },
  { said: "was changed", deps: { verify: () => false }, code: "integrity" },
  {
    said: "does not start",
    deps: {
      spawn: () => {
        throw new Error("refused");
      },
    },
    code: "spawn-failed",
  },
])("a helper that $said gives an error code immediately", async ({ deps, code }) => {
  // The checks run in the order path, hash, spawn, and a failure leaves no process recorded. The
  // request below therefore tries a start of its own and meets the same code.
  const { client } = start(deps);
  expect(client.startNow()).toEqual({ ok: false, code });
  expect(await client.request("read")).toEqual({ ok: false, code });
});

test.each([
  { hello: { proto: 2, helper: "reader", caps: [] } },
  { hello: { proto: 1, helper: "another", caps: [] } },
  { hello: { proto: 1, helper: "reader" } },
])("a greeting of $hello is refused", async ({ hello }) => {
  const { client, last, ends } = start();
  const asked = client.request("read");
  last().say({ t: "hello", ...hello });
  expect(await asked).toEqual({ ok: false, code: "helper-proto-mismatch" });
  expect(last().stopped).toBe(true);
  // `greeted` is false although a hello arrived: a refused hello is not stored.
  expect(ends).toEqual([{ code: "helper-proto-mismatch", greeted: false }]);
});

test("stops a helper that never greets, and starts another for the next request", async () => {
  const { client, clock, last, started, ends } = start();
  const asked = [client.request("read"), client.request("read")];
  await clock.advance(HELLO_TIMEOUT_MS);
  const refused = { ok: false, code: "spawn-failed" };
  expect(await Promise.all(asked)).toEqual([refused, refused]);
  expect(last().stopped).toBe(true);
  expect(ends).toHaveLength(1);
  // `request` reaches the spawn before its first await, so the second start can be counted without
  // waiting for a reply.
  void client.request("read");
  expect(started).toHaveLength(2);
});

// Zero and negative values fall back to the default, 1e9 is capped at ten minutes, and fractions
// are rounded.
test.each([
  [undefined, 5000],
  [0, 5000],
  [-5, 5000],
  [1e9, 600_000],
  [1234.6, 1235],
])("a deadline of %s is %i ms, plus 250 ms of grace", async (deadlineMs, sent) => {
  const { client, clock, greeted } = start();
  const helper = await greeted();
  let answer: unknown = null;
  void client.request("read", {}, { deadlineMs }).then((reply) => (answer = reply));
  await clock.advance(sent + 249);
  expect([helper.heard[0]?.deadlineMs, answer]).toEqual([sent, null]);
  await clock.advance(1);
  expect(answer).toEqual({ ok: false, code: "timeout" });
  expect(helper.heard.at(-1)).toEqual({ t: "cancel", id: 1 });
});

// The answer in between changes the reply count, so the first check finds a sign of life. The
// second check, 3000 ms into `other`, finds silence but spares the helper because `other` is
// pending. That request times out at 5250 and starts a last check, which finds nothing pending at
// 8250 and stops the helper.
test("stops a late shared helper only when it is silent and has no other pending request", async () => {
  const { client, clock, greeted, ends } = start();
  const helper = await greeted();
  const late = async () => {
    const asked = client.request("read", {}, { deadlineMs: 1000 });
    await clock.advance(1250);
    expect(await asked).toEqual({ ok: false, code: "timeout" });
  };
  await late();
  helper.answer("read"); // too late to be read, but a sign of life
  await clock.advance(SILENT_MS);
  await late();
  const other = client.request("read", {}, { deadlineMs: 5000 });
  await clock.advance(SILENT_MS);
  expect(helper.stopped).toBe(false);
  await clock.advance(2250 + SILENT_MS);
  expect(await other).toEqual({ ok: false, code: "timeout" });
  expect(ends).toEqual([{ code: "exit", greeted: true }]);
  expect(helper.stopped).toBe(true);
});

// `long` has id 1 and the polls have ids from 2, the first of which becomes the first late
// request. While id 1 is pending it is older than that, so the helper is spared. It times out at
// 20,250 ms, and the check 3000 ms later finds only a newer poll pending and stops the helper at
// 23,250.
test("stops a hung shared helper although a caller keeps asking, but not one with a long request at work", async () => {
  const { client, clock, greeted } = start();
  const hung = await greeted();
  const long = client.request("read", {}, { deadlineMs: 20_000 });
  const poll = async (times: number) => {
    for (let count = 0; count < times; count += 1) {
      const asked = client.request("read", {}, { deadlineMs: 5000 });
      await clock.advance(5250);
      // Only `ok` is compared, since the last poll ends with the stop and not with its own
      // timeout.
      expect(await asked).toMatchObject({ ok: false });
    }
  };
  await poll(3);
  expect(hung.stopped).toBe(false);
  await poll(2);
  expect(await long).toEqual({ ok: false, code: "timeout" });
  expect(hung.stopped).toBe(true);
});

// With `silentMs` 0 there is no silence check: the timeout at 1250 ms stops the process at once,
// long before the other request's 9000 ms are up.
test("stops a late unshared helper, failing its other requests", async () => {
  const { client, clock, greeted } = start({ silentMs: 0 });
  await greeted();
  const other = client.request("read", {}, { deadlineMs: 9000 });
  void client.request("read", {}, { deadlineMs: 1000 });
  await clock.advance(1250);
  expect(await other).toEqual({ ok: false, code: "exit" });
});

test("closing settles pending requests without notifying exit listeners", async () => {
  const { client, greeted, settle, ends } = start();
  const helper = await greeted();
  const asked = client.request("read");
  client.close();
  expect(await asked).toEqual({ ok: false, code: "exit" });
  await settle();
  expect(helper.heard.at(-1)).toEqual({ t: "bye" });
  expect(helper.stdin.writableEnded).toBe(true);
  // The client has already let go of this process, so its end finds nothing to stop and notifies
  // nobody.
  helper.end();
  expect(ends).toEqual([]);
});

test("parses the helper's output robustly, whatever it prints", async () => {
  const { client, greeted, settle, ends } = start();
  const helper = await greeted();
  const events: unknown[] = [];
  client.onEvent((...event) => {
    events.push(event);
    throw new Error("a listener's own fault");
  });
  const line = Buffer.from(`${JSON.stringify({ t: "evt", name: "fg", data: "नमस्ते" })}\n`);
  // `indexOf` on a buffer counts bytes, and this letter takes three in UTF-8. The first chunk thus
  // ends inside a character, which would be garbled if chunks were decoded separately.
  const half = line.indexOf("स्") + 1;
  helper.stdout.write("Segmentation fault {]\n\n[1]\n");
  helper.stdout.write(line.subarray(0, half));
  await settle();
  helper.stdout.write(line.subarray(half));
  await settle();
  expect(events).toEqual([["fg", "नमस्ते", undefined]]);

  const refusals = [
    { error: { code: "elevated-target", message: 5, detail: "uac" } },
    { ok: "yes" },
  ].map(async (reply, i) => {
    // Both calls draw their ids synchronously, in array order, so `i + 1` matches each reply to
    // its own request.
    const asked = client.request("read");
    await settle();
    helper.say({ t: "res", id: i + 1, ok: false, ...reply });
    return asked;
  });
  expect(await Promise.all(refusals)).toEqual([
    { ok: false, code: "elevated-target", detail: "uac" },
    { ok: false, code: "internal" },
  ]);
  // One character over the line limit, with no line break.
  helper.stdout.write("x".repeat(4 * 1024 * 1024 + 1));
  await settle();
  expect(ends).toEqual([{ code: "exit", greeted: true }]);
});
