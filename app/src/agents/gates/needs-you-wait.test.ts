import { describe, expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import { createNeedsYouWait, QUIET_MS, SETTLE_MS } from "./needs-you-wait.ts";

const isStop = (words: string) => words === "stop";
const STOPPED = "I stopped. Want me to change anything?";

/** Creates a running job with a card that waits for the user. */
function job({ kind = "computer", status = "running" } = {}) {
  const clock = createTestClock();
  const run = deferred<void>();
  const card = deferred<string>();
  const vetoed: string[] = [];
  const wait = createNeedsYouWait({
    clock,
    sessions: {
      listSessions: () => [{ id: "job", kind, status, done: () => run.promise }],
      canVeto: (now) => now === "running",
      vetoSession: (id) => vetoed.push(id) > 0,
    },
  });
  return { clock, run, card, vetoed, wait, answer: wait.watch("needs-you", card.promise) };
}

test("a new request closes the waiting card and stops its job, once", async () => {
  const { clock, run, card, vetoed, wait, answer } = job();
  expect(wait.closesFor("find me a tent", isStop)).toBe(true);
  expect(wait.closesFor("stop", isStop)).toBe(false);
  const closed = wait.close();
  expect(wait.close()).toBe(closed);
  expect(vetoed).toEqual(["job"]);
  run.reject(new Error("stopped"));
  expect(await closed).toBe(true);
  expect(clock.waiting).toBe(0);
  card.resolve("gone");
  expect(await answer).toBe("gone");
  expect(wait.waiting()).toBe(false);
  expect(wait.closesFor("find me a tent", isStop)).toBe(false);
});

test("stops waiting for a job that never settles", async () => {
  const { clock, wait } = job();
  let closed: boolean | null = null;
  void wait.close().then((done) => (closed = done));
  await clock.advance(SETTLE_MS - 1);
  expect(closed).toBeNull();
  await clock.advance(1);
  expect(closed).toBe(true);
});

test.each([{ kind: "plan" }, { status: "stopping" }])("%o is not stopped", async (session) => {
  const { vetoed, wait } = job(session);
  expect(await wait.close()).toBe(false);
  expect(vetoed).toEqual([]);
  expect(wait.quietLine(STOPPED, STOPPED)).toBe(STOPPED);
});

describe("cards", () => {
  test("a late answer does not clear the next card, and a rejected one clears its own", async () => {
    const { card, wait, answer } = job();
    const next = deferred<string>();
    const second = wait.watch("pause", next.promise);
    card.resolve("yes");
    await answer;
    expect(wait.waiting()).toBe(true);
    next.reject(new Error("taken down"));
    await expect(second).rejects.toThrow("taken down");
    expect(wait.waiting()).toBe(false);
  });

  test("ignores a card that does not wait for the user", () => {
    const asked = Promise.resolve("yes");
    const wait = createNeedsYouWait({});
    expect(wait.watch("app", asked)).toBe(asked);
    expect(wait.waiting()).toBe(false);
  });
});

test("drops the note of the closed job only", () => {
  const { wait } = job();
  void wait.close();
  expect([wait.keepsNote(), wait.keepsNote()]).toEqual([false, true]);
});

test("the closed job ends silently, and the next job reports its end", async () => {
  const { clock, wait } = job();
  void wait.close();
  await clock.advance(QUIET_MS);
  expect(wait.quietLine("Done in Notes.", STOPPED)).toBe("Done in Notes.");
  expect(wait.quietLine(STOPPED, STOPPED)).toBe("");
  expect(wait.quietLine(STOPPED, STOPPED)).toBe(STOPPED);
  expect(wait.quietNotice("Done in Notes.", STOPPED)).toBe("Done in Notes.");
  expect(wait.quietNotice(`${STOPPED} Two files were moved.`, STOPPED)).toBe("");
  expect(wait.quietNotice(null, STOPPED)).toBe("");
  await clock.advance(1);
  expect(wait.keepsNote()).toBe(true);
});
