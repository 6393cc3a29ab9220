import { afterAll, beforeAll, expect, test } from "vitest";
import { launchApp, type RunningApp } from "#dev/shell/launch.ts";

const PAGE = "index.html";
const [DRAWER, SETTINGS] = ["panel.html?panel=drawer", "panel.html?panel=settings"];
let app: RunningApp;
beforeAll(async () => {
  const env = { OTTERVALE_NATIVE_UI: "1", QRX_MOCK_PROVIDER: "1" };
  app = await launchApp({ platform: "darwin", env });
  await app.waitFor(PAGE, "ov.settingsGet().then((it) => it.onboardingDone)");
  await app.chooseFromMenuBar("Ottervale", "Settings…");
  await set({
    nativeBar: true,
    nativeDrawerShell: true,
    nativeDrawerContent: true,
    nativeDrawerButtons: true,
    nativeComposeInput: true,
    nativeSettings: true,
  });
}, 60_000);
afterAll(() => app?.quit());

const set = (patch: object) => app.evaluate(PAGE, `ov.settingsSet(${JSON.stringify(patch)})`);
const ownField = "document.querySelector('#ask').checkVisibility()";

test("a question is asked in the native field, which stands in for the page's own", async () => {
  await app.waitFor(PAGE, `!${ownField}`);
  await app.evaluate(PAGE, `ov.on("answer:done", ({ text }) => { window.answered = text; }), 0`);
  await app.clickOn(DRAWER, "#compose");
  await app.type("Why is the sky blue?\n");
  expect(await app.waitFor(PAGE, "window.answered")).toContain("offline answer");
  expect(await app.evaluate(DRAWER, "document.querySelector('#compose').value")).toBe("");
});

test("a native switch saves its setting, and follows the one in the window", async () => {
  await app.clickOn(SETTINGS, "#plainCode");
  await app.waitFor(PAGE, "ov.settingsGet().then((it) => it.plainCode)");
  await set({ plainCode: false });
  await app.waitFor(SETTINGS, "document.querySelector('#plainCode').ariaChecked === 'false'");
});

test("with the drawer switched off the page has its own field back", async () => {
  await set({ nativeDrawerShell: false });
  await app.waitFor(PAGE, ownField);
  const panels = (await app.windows()).filter(({ page }) => page.includes("panel.html"));
  expect(panels).toHaveLength(2);
  expect(await app.evaluate(PAGE, "document.querySelector('#ask').value")).toBe("");
});
