import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type Browser, chromium } from "playwright";
import { beforeAll, expect, test } from "vitest";
import { findChromium } from "#dev/shell/browser.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { beginJourney } from "./journey.ts";

// A user with two computers and one account.
const ADDRESS = "ada@ottervale.example";
const { gateway, launch, newFolder } = await beginJourney();
const [home, work] = [newFolder(), newFolder()];
/** The home computer. */
let app: RunningApp;
let browser: Browser;

beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() ?? "" });
  return () => browser.close();
});

const start = (data: string) => launch({ data, platform: "darwin" });
const ask = (one: RunningApp, member: string) => one.evaluate("index.html", `ov.${member}`);
const QUESTION_BOX = "document.querySelector('#ask').value";
const DOCUMENT = "document.querySelector('.drop-chip-label')?.textContent";
const SEND = "document.querySelector('#ask').form.requestSubmit()";
const preferences = () => gateway.accounts.accountOf(ADDRESS).preferences;

test("a refused question leads to a browser sign-in, which survives a restart", async () => {
  app = await start(home);
  expect(await ask(app, "authStatus()")).toEqual({ signedIn: false, email: null });
  await app.waitFor("index.html", "ov.onboardingFinish().then(({ ok }) => ok)"); // returns "busy" until the home surface is up
  await app.chooseFromMenuBar("Ottervale", "Settings…");
  const settings = { page: expect.stringContaining("index.html"), visible: true };
  await expect.poll(() => app.windows()).toContainEqual(expect.objectContaining(settings));
  await app.evaluate("index.html", `${QUESTION_BOX} = "Why is the sky blue?", ${SEND}`);
  await app.clickOn("index.html", "#notice .ot-btn");
  const shown = await app.waitFor("index.html", "document.querySelector('#auth-code').textContent");
  const [address = ""] = await app.opened();

  const page = await browser.newPage();
  await page.goto(address);
  expect((await page.locator("kbd").allTextContents()).join("")).toBe(shown);
  await page.getByLabel("Email address").fill(ADDRESS);
  await page.getByRole("button").click();
  await page.getByLabel("Code").fill(gateway.accounts.mails.at(-1)?.code ?? "");
  await page.getByRole("button").click();
  await page.getByText("You can close this tab and return to Ottervale.").waitFor();

  await app.waitFor("index.html", `document.querySelector("#pf-email").value === "${ADDRESS}"`);
  expect(await app.evaluate("index.html", QUESTION_BOX)).toBe("Why is the sky blue?");
  await app.quit();
  app = await start(home);
  expect(await ask(app, "authStatus()")).toMatchObject({ signedIn: true, email: ADDRESS });
  expect(await ask(app, "authUsage()")).toMatchObject({ ok: true, credits: {} });
});

test("settings changed on one computer take effect there and reach the other", async () => {
  await ask(app, 'settingsSet({ moxelSkin: "coral", account: { firstName: "Ada" } })');
  await expect.poll(preferences).toEqual({ moxelSkin: "coral", account: { firstName: "Ada" } });

  const other = await start(work);
  expect(await ask(other, `authEmailStart("${ADDRESS}")`)).toEqual({ ok: true });
  const code = gateway.accounts.mails.at(-1)?.code ?? "";
  expect(await ask(other, `authEmailVerify("${ADDRESS}", "${code}")`)).toMatchObject({ ok: true });
  expect(await ask(other, "settingsGet()")).toMatchObject({
    moxelSkin: "coral",
    account: { firstName: "Ada" },
  });
  expect(await ask(other, "authStatus()")).toMatchObject({ signedIn: true, name: "Ada" });

  // A computer that keeps running takes later changes when its Settings opens, before the user adds to an old text.
  await ask(app, 'settingsSet({ vocabulary: "Zwickau" })');
  await expect.poll(preferences).toMatchObject({ vocabulary: "Zwickau" });
  await ask(other, "authUsage()");
  await expect.poll(() => ask(other, "settingsGet()")).toMatchObject({ vocabulary: "Zwickau" });

  // After a sign-out, none of the account's data shows on that computer.
  expect(await ask(other, "authSignOut()")).toEqual({ ok: true });
  expect(await ask(other, "settingsGet()")).toMatchObject({ account: {} });
  expect(await ask(other, "authStatus()")).toEqual({ signedIn: false, email: null });
});

test("settings files removed while the app runs are restored from the account", async () => {
  const names = readdirSync(home, { recursive: true, encoding: "utf8" });
  for (const name of names.filter((it) => /\b(?:settings|profile)\.json$/.test(it)))
    rmSync(join(home, name));
  await ask(app, "settingsSet({ smart: true })");
  const synced = { moxelSkin: "coral", account: { firstName: "Ada" }, vocabulary: "Zwickau" };
  await expect.poll(() => ask(app, "settingsGet()")).toMatchObject(synced);
  expect(preferences()).toEqual(synced);
});

test("neither computer stores a token in readable form", () => {
  const files = [home, work].flatMap((folder) =>
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name)),
  );
  expect(files.some((file) => file.endsWith("session.bin"))).toBe(true);
  expect(files.filter((file) => /otr_|eyJhbGci/.test(readFileSync(file, "latin1")))).toEqual([]);
});

test.each([
  "why is the sky blue?",
  "what is in my letters folder?", // is only sent once the folder has been read
])("“%s” finds the session ended, and is back in its box after the next sign-in", async (text) => {
  const { dir } = Object(await ask(app, "knowledgeStatus()"));
  mkdirSync(join(dir, "Letters"), { recursive: true });
  writeFileSync(join(dir, "Letters", "ada.md"), "Ada stays at home.");
  const dropped = join(newFolder(), "bo.md");
  writeFileSync(dropped, "Bo comes in May.");
  await app.chooseFromMenuBar("Ottervale", "Settings…");
  await app.clickOn("index.html", "#tab-ask");
  await app.dropFiles("index.html", "#ask-box", [dropped]);
  await app.waitFor("index.html", `${DOCUMENT} === "bo.md"`);
  await app.evaluate(
    "index.html",
    `window.refusal = "", ov.on("answer:error", ({ message }) => (window.refusal = message)), 0`,
  );
  gateway.faults.arrange({ route: "/v1/chat", refuse: "token_expired" });
  gateway.faults.arrange({ route: "/v1/auth/refresh", refuse: "session_revoked" });
  await app.evaluate("index.html", `${QUESTION_BOX} = "@moxel ${text}", ${SEND}`);
  expect(await app.waitFor("index.html", "window.refusal")).toContain("Sign in again.");
  expect(await ask(app, "authStatus()")).toEqual({ signedIn: false, email: null });
  expect(await app.evaluate("index.html", `${DOCUMENT} === undefined`)).toBe(true);

  await ask(app, `authEmailStart("${ADDRESS}")`);
  const { code } = gateway.accounts.mails.at(-1) ?? expect.fail("no mail");
  await ask(app, `authEmailVerify("${ADDRESS}", "${code}")`);
  await app.waitFor(
    "index.html",
    `${QUESTION_BOX} === "@moxel ${text}" && ${DOCUMENT} === "bo.md"`,
  );
  await app.evaluate("index.html", `${QUESTION_BOX} = "When does Bo come?", ${SEND}`);
  const answer = "document.querySelector('.talk-turn:last-child').textContent";
  await app.waitFor("index.html", `${answer}.includes("Bo comes in May.")`);
});
