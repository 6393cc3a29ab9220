import { beforeAll, expect, test } from "vitest";
import type { RunningApp } from "#dev/driver/launch.ts";
import { beginJourney } from "./journey.ts";

const PAGE = "index.html";
const [DRAWER, SETTINGS] = ["panel.html?panel=drawer", "panel.html?panel=settings"];
const { launch, newFolder } = await beginJourney();
const data = newFolder();
let app: RunningApp;
beforeAll(async () => {
  const env = { OTTERVALE_NATIVE_UI: "1", QRX_MOCK_PROVIDER: "1" };
  app = await launch({ data, platform: "darwin", env });
  await app.waitFor(PAGE, "ov.settingsGet().then((it) => it.onboardingDone)");
  await switchMode();
  await app.waitFor(PAGE, "ov.settingsGet().then((it) => it.fullNativeMode)");
  await app.quit();
  // This time the panels exist before the page has loaded.
  app = await launch({ data, platform: "darwin", env });
  await app.waitFor(PAGE, "document.readyState === 'complete'");
  await app.chooseFromMenuBar("Ottervale", "Settings…");
  await app.evaluate(PAGE, "document.querySelector('#tab-ask').click()");
});

const set = (patch: object) => app.evaluate(PAGE, `ov.settingsSet(${JSON.stringify(patch)})`);
const switchMode = () => app.evaluate(PAGE, "document.querySelector('#full-native-mode').click()");
const openPanels = async () =>
  (await app.windows()).filter(({ page }) => page.includes("panel.html")).length;
const ownField = "document.querySelector('#ask').checkVisibility()";

test("a question is asked in the native field, which replaces the page's own", async () => {
  await app.waitFor(PAGE, `!${ownField}`);
  await app.evaluate(PAGE, `ov.on("answer:done", ({ text }) => { window.answered = text; }), 0`);
  await app.clickOn(DRAWER, "#compose");
  await app.type("Why is the sky blue?\n");
  expect(await app.waitFor(PAGE, "window.answered")).toContain("offline answer");
  expect(await app.evaluate(DRAWER, "document.querySelector('#compose').value")).toBe("");
});

test("the native Send button submits the field's text and clears it", async () => {
  await app.clickOn(DRAWER, "#compose");
  await app.type("And the sea?");
  await app.waitFor(PAGE, "ask.value === 'And the sea?'");
  await app.clickOn(DRAWER, "#send");
  await app.waitFor(
    PAGE,
    "document.querySelector('.talk-turn:last-child').textContent.includes('the sea')",
  );
  await app.waitFor(DRAWER, "document.querySelector('#compose').value === ''");
});

test("the bar is visible, and its buttons reach the page", async () => {
  const bar = "panel.html?panel=bar";
  await app.waitFor(bar, "document.visibilityState === 'visible' && innerHeight === 44");
  await app.evaluate(PAGE, `ov.on("nativeBar:captureToggle", () => { window.listens = true; }), 0`);
  await app.clickOn(bar, "#listen");
  expect(await app.waitFor(PAGE, "window.listens")).toBe(true);
});

test("a native switch saves its setting, and follows the one in the window", async () => {
  await app.clickOn(SETTINGS, "#plainCode");
  await app.waitFor(PAGE, "ov.settingsGet().then((it) => it.plainCode)");
  await set({ plainCode: false });
  await app.waitFor(SETTINGS, "document.querySelector('#plainCode').ariaChecked === 'false'");
});

test("the page shows its own field while the drawer is switched off", async () => {
  await set({ nativeDrawerShell: false });
  await app.waitFor(PAGE, ownField);
  expect(await openPanels()).toBe(2);
  expect(await app.evaluate(PAGE, "document.querySelector('#ask').value")).toBe("");
  await set({ nativeDrawerShell: true });
  await app.waitFor(PAGE, `!${ownField}`);
});

test("full native mode is switched off with all its panels", async () => {
  await switchMode();
  await expect.poll(openPanels).toBe(0);
  await app.waitFor(PAGE, ownField);
});
