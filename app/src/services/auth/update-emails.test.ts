/*
 * Checks that an opt-out is retried, marked on disk until it is delivered, and tied to one
 * account. `setUp` joins a real mark file in a test folder to a clock that moves on demand and a
 * sender that logs its calls. The fakes read the shared `state` object at call time, so a test can
 * play an outage or an account switch halfway through a delivery.
 */
import { existsSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { whileUnreadable } from "#dev/test-kit/unreadable.ts";
import { createUpdateEmails, markFile } from "./update-emails.ts";

const folder = testFolder();

function setUp() {
  const clock = createTestClock();
  const mark = markFile(folder("update-emails.json"));
  const state = { account: "ada" as string | null, reached: true, signedIn: true };
  const sent: string[] = [];
  const emails = createUpdateEmails({
    async send(on) {
      // Names the account that is current at the moment of sending, so a send after a switch would
      // show up under the wrong name.
      sent.push(`${state.account} ${on} after ${clock.monotonic() / 1000} s`);
      return { ok: state.reached };
    },
    accountKey: () => state.account,
    mark,
    signedIn: () => state.signedIn,
    clock,
  });
  vi.spyOn(console, "log").mockImplementation(() => {});
  return { emails, state, sent, mark, clock };
}

test("tries an opt-out three times and keeps it for the next start", async () => {
  const { emails, state, sent, mark, clock } = setUp();
  state.reached = false;
  // Both calls join one run for the key, so three sends are logged, not six. The waits of 2 s and
  // 5 s put them at 0, 2 and 7 s, all within the 10 s advanced.
  const chosen = Promise.all([emails.choose(false), emails.choose(false)]);
  await clock.advance(10_000);
  expect((await chosen)[0]).toEqual({ ok: false, sent: false, pending: true });
  expect(sent).toEqual(["ada false after 0 s", "ada false after 2 s", "ada false after 7 s"]);
  expect(mark.list()).toEqual(["ada"]);
  state.reached = true;
  expect(await emails.resume()).toEqual({ ok: true, sent: true });
  // Removing the last key deletes the file, so the second `resume` finds nothing to send.
  expect(existsSync(folder("update-emails.json"))).toBe(false);
  expect(await emails.resume()).toEqual({ ok: true, sent: false });
});

test("never sends an opt-out as another account", async () => {
  const { emails, state, sent, mark, clock } = setUp();
  state.reached = false;
  const chosen = emails.choose(false);
  // The first try has failed and the 2 s wait is still running. When it ends, the key is "bob"
  // instead of "ada", and the run stops with the mark kept.
  await clock.advance(1_000);
  state.account = "bob";
  await clock.advance(10_000);
  expect(await chosen).toMatchObject({ pending: true });
  expect(sent).toHaveLength(1);
  expect(await emails.resume()).toEqual({ ok: true, sent: false });
  expect(mark.list()).toEqual(["ada"]);
});

test("tries once and stores no mark for an account without a local folder", async () => {
  const { emails, state, mark } = setUp();
  state.account = null;
  expect(await emails.choose(false)).toEqual({ ok: true, sent: true });
  state.reached = false;
  expect(await emails.choose(false)).toEqual({ ok: false, sent: false, error: "no-folder" });
  state.signedIn = false;
  expect(await emails.choose(false)).toMatchObject({ error: "signed_out" });
  expect(mark.list()).toEqual([]);
});

test("opting in sends nothing and cancels a pending opt-out; at most eight accounts are pending", async () => {
  const { emails, sent, mark } = setUp();
  // The ninth key pushes out the oldest, so the list starts at account-2.
  for (let account = 1; account <= 9; account += 1) mark.add(`account-${account}`);
  expect(mark.list()).toHaveLength(8);
  expect(mark.list()[0]).toBe("account-2");
  mark.add("ada");
  expect(await emails.choose(true)).toEqual({ ok: true, sent: false });
  expect(mark.list()).not.toContain("ada");
  expect(sent).toEqual([]);
});

test("a failed read does not overwrite other accounts' opt-outs, and the new one is stored afterwards", async () => {
  const { emails, state, mark, clock } = setUp();
  mark.add("bob");
  state.reached = false;
  // The promise is wrapped in an object because awaiting it here would hang: its retries need the
  // clock, which advances only afterwards. The first attempt to mark fails, and `choose` marks
  // again after the last try.
  const { chosen } = await whileUnreadable(folder("update-emails.json"), () => ({
    chosen: emails.choose(false),
  }));
  await clock.advance(10_000);
  await chosen;
  expect(mark.list()).toEqual(["bob", "ada"]);
});
