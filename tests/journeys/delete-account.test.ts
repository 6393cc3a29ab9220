import { existsSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { RunningApp } from "#dev/driver/launch.ts";
import { writeMark } from "#main/services/auth/account-delete/mark.ts";
import { beginJourney } from "./journey.ts";

const AGAIN = 75;
const READING_MS = 2_500;
const PAINTED = "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))";
const { gateway, launch, newFolder } = await beginJourney();
const data = newFolder();
beforeEach(() => gateway.faults.clear());

const isMarked = () => existsSync(join(data, "Ottervale", "account-deleted.json"));
const ask = (running: RunningApp, member: string) => running.evaluate("index.html", `ov.${member}`);

async function start(): Promise<RunningApp> {
  const app = await launch({ data, platform: "darwin" });
  // Cards come once he is at home; setup's end answers "busy" until then.
  await app.waitFor("index.html", "ov.onboardingFinish().then(({ home }) => home === 'notch')");
  return app;
}

async function signIn(running: RunningApp, address: string): Promise<void> {
  await ask(running, `authEmailStart("${address}")`);
  const code = gateway.accounts.mails.at(-1)?.code ?? "";
  expect(await ask(running, `authEmailVerify("${address}", "${code}")`)).toMatchObject({
    ok: true,
  });
}

/** Signs in, and answers the card as a person does who has read it. */
async function confirm(running: RunningApp, address: string): Promise<void> {
  await signIn(running, address);
  const account = gateway.accounts.accountOf(address); // once it is closed, the address names a new one
  expect(await ask(running, "authStatus()")).toMatchObject({ canDelete: true });
  expect(await ask(running, "authDeleteAccount()")).toEqual({ ok: true, started: true });
  const button = '[data-action="acct-delete-confirm"]';
  await running.waitFor("overlay.html", `document.querySelector('${button}')?.checkVisibility()`);
  // a click that comes before the card could be read does not count: like a person, click again
  const isTaken = () => isMarked() || account.state !== "open";
  do {
    await running.moveTo({ x: 40, y: 40 });
    await running.evaluate("overlay.html", PAINTED);
    await running.skipTime(READING_MS);
    await running.clickOn("overlay.html", button);
  } while (!(await vi.waitUntil(isTaken, { timeout: 10_000 }).catch(() => false)));
}

test("she deletes her account, and the app starts anew without her", async () => {
  const first = await start();
  const ada = gateway.accounts.accountOf("ada@ottervale.example");
  await confirm(first, ada.email);
  expect(await first.ended).toBe(AGAIN);
  expect(ada.state).toBe("closed");
  expect(isMarked()).toBe(false);
  const next = await start();
  expect(await ask(next, "authStatus()")).toEqual({ signedIn: false, email: null });
  await next.quit();
});

test("a deletion that a quit cut short is finished at the next start", async () => {
  const first = await start();
  const bob = gateway.accounts.accountOf("bob@ottervale.example");
  gateway.faults.arrange({ route: "/v1/me/delete", delayMs: 60_000, cut: true });
  await confirm(first, bob.email);
  await first.quit();
  expect(bob.state).toBe("open");
  gateway.faults.clear();

  const next = await launch({ data, platform: "darwin" });
  expect(await next.ended).toBe(AGAIN);
  expect(bob.state).toBe("closed");
  expect(isMarked()).toBe(false);
});

test("what somebody else confirmed before a quit is nothing to the account that is signed in", async () => {
  const first = await start();
  await signIn(first, "cleo@ottervale.example");
  await first.quit();
  writeMark(join(data, "Ottervale"), "d".repeat(32), 0);
  expect(isMarked()).toBe(true);

  const next = await start();
  expect(isMarked()).toBe(false);
  expect(await ask(next, "authUsage()")).toMatchObject({ ok: true });
  expect(await next.evaluate("overlay.html", "document.body.textContent")).not.toMatch(/delet/i);
  expect(gateway.accounts.accountOf("cleo@ottervale.example").state).toBe("open");
});
