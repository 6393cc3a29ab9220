import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { RunningApp } from "#dev/driver/launch.ts";
import { writeMark } from "#main/services/auth/account-delete/mark.ts";
import { beginJourney, HARBOUR } from "./journey.ts";

const AGAIN = 75;
const READING_MS = 2_500;
/** The app reads a locked session file again by then. */
const UNLOCKED_MS = 600_000;
/** Work that failed for lack of a network is tried again by then. */
const CATCH_UP_MS = 120_000;
const PAINTED = "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))";
const { gateway, launch, newFolder } = await beginJourney();
const data = newFolder();
beforeEach(() => gateway.faults.clear());

const isMarked = () => existsSync(join(data, "Ottervale", "account-deleted.json"));
const ask = (running: RunningApp, member: string) => running.evaluate("index.html", `ov.${member}`);

async function start(): Promise<RunningApp> {
  const started = await launch({ data, platform: "darwin" });
  // Cards need the home surface. Finishing setup returns "busy" until it is up.
  await started.waitFor("index.html", "ov.onboardingFinish().then(({ home }) => home === 'notch')");
  return started;
}

/** The signed-out app that the last test has left, if any. */
let app: RunningApp | null = null;
async function anApp(): Promise<RunningApp> {
  const left = app ?? (await start());
  app = null;
  return left;
}

async function signIn(running: RunningApp, address: string): Promise<void> {
  await ask(running, `authEmailStart("${address}")`);
  const code = gateway.accounts.mails.at(-1)?.code ?? "";
  expect(await ask(running, `authEmailVerify("${address}", "${code}")`)).toMatchObject({
    ok: true,
  });
}

/** Signs in, reads the confirmation card and confirms it. */
async function confirm(running: RunningApp, address: string): Promise<void> {
  await signIn(running, address);
  const account = gateway.accounts.accountOf(address); // after deletion, the address would create a new account
  expect(await ask(running, "authStatus()")).toMatchObject({ canDelete: true });
  expect(await ask(running, "authDeleteAccount()")).toEqual({ ok: true, started: true });
  const button = '[data-action="acct-delete-confirm"]';
  await running.waitFor("overlay.html", `document.querySelector('${button}')?.checkVisibility()`);
  // a click before the card could be read does not count, so click again
  const isTaken = () => isMarked() || account.state !== "open";
  do {
    await running.moveTo({ x: 40, y: 40 });
    await running.evaluate("overlay.html", PAINTED);
    await running.skipTime(READING_MS);
    await running.clickOn("overlay.html", button);
  } while (!(await vi.waitUntil(isTaken, { timeout: 10_000 }).catch(() => false)));
}

test("a deletion that another account confirmed does not affect the signed-in account", async () => {
  const first = await anApp();
  await signIn(first, "cleo@ottervale.example");
  await first.quit();
  writeMark(join(data, "Ottervale"), "d".repeat(32), 0);
  expect(isMarked()).toBe(true);

  app = await start();
  expect(isMarked()).toBe(false);
  expect(await ask(app, "authUsage()")).toMatchObject({ ok: true });
  expect(await app.evaluate("overlay.html", "document.body.textContent")).not.toMatch(/delet/i);
  expect(gateway.accounts.accountOf("cleo@ottervale.example").state).toBe("open");
  await ask(app, "authSignOut()");
});

test("deleting the account restarts the app signed out, with its tool servers disconnected", async () => {
  const first = await anApp();
  await first.evaluate("index.html", `connectors.add(${JSON.stringify(HARBOUR)})`);
  const ada = gateway.accounts.accountOf("ada@ottervale.example");
  await confirm(first, ada.email);
  expect(await first.ended).toBe(AGAIN);
  expect(ada.state).toBe("closed");
  expect(isMarked()).toBe(false);
  app = await start();
  expect(await ask(app, "authStatus()")).toEqual({ signedIn: false, email: null });
  expect(await app.evaluate("index.html", "connectors.list()")).toMatchObject({
    connectors: [{ url: HARBOUR.url, disconnected: true }],
  });
});

test.each([
  { name: "bob", arrived: false },
  { name: "dora", arrived: true }, // the gateway has ended the session since
  { name: "eve", arrived: false, isLocked: true }, // the session file cannot be read at first, and then there is no network
  { name: "finn", arrived: false, isLocked: true, startsAgain: true }, // it can be read only at the start after that
])("a deletion interrupted by a quit is finished at the next start ($name)", async (one) => {
  const first = await anApp();
  await first.evaluate("index.html", `connectors.add(${JSON.stringify(HARBOUR)})`);
  const account = gateway.accounts.accountOf(`${one.name}@ottervale.example`);
  gateway.faults.arrange({ route: "/v1/me/delete", delayMs: 60_000, cut: true });
  await confirm(first, account.email);
  await first.quit();
  expect(account.state).toBe("open");
  if (one.arrived) account.state = "closed";
  gateway.faults.clear();
  const session = join(data, "Ottervale", "session.bin");
  const sealed = readFileSync(session);
  if (one.isLocked) writeFileSync(session, "");

  let next = await launch({ data, platform: "darwin" });
  if (one.isLocked) expect(await ask(next, "authStatus()")).toMatchObject({ signedIn: false });
  if (one.startsAgain) {
    await next.quit();
    writeFileSync(session, sealed);
    next = await launch({ data, platform: "darwin" });
  } else if (one.isLocked) {
    writeFileSync(session, sealed);
    gateway.faults.arrange({ route: "/v1/auth/refresh", cut: true, times: 1000 });
    await next.skipTime(UNLOCKED_MS);
    await next.waitFor("index.html", "ov.authStatus().then(({ signedIn }) => signedIn)");
    expect(isMarked()).toBe(true);
    gateway.faults.clear();
    await next.skipTime(CATCH_UP_MS);
  }
  expect(await next.ended).toBe(AGAIN);
  expect(account.state).toBe("closed");
  expect(isMarked()).toBe(false);
  const records = readFileSync(join(data, "Ottervale", "connectors.json"), "utf8");
  expect(records.match(/"disconnectedAt"/g)).toHaveLength(records.match(/"url"/g)?.length ?? 0);
});
