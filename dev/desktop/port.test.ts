/*
 * Checks that the adapter keeps the app's real windows and the simulated ones in agreement, using
 * the evening scene. One test sends input through the port and reads the outcome from the desktop;
 * the other changes the desktop and asks the port what covers a point. Neither requests a picture,
 * so the painter never starts a browser.
 */
import { expect, test } from "vitest";
import { PERSISTED } from "#main/shared/persisted-constants.ts";
import { createDesktop } from "./desktop.ts";
import { createPainter } from "./picture.ts";
import { createDesktopPort } from "./port.ts";
import { scenes } from "./scenes.ts";

test("input that misses the app's own windows reaches the apps beneath", async () => {
  const desktop = createDesktop(scenes.evening, { system: "windows" });
  const port = createDesktopPort(desktop, createPainter(desktop));
  let lost = 0;
  port.onOtherAppInFront(() => (lost += 1));
  port.ownWindowFocused("Moxel");
  // The app recognises its own windows by this id.
  const own = { pid: process.pid, ids: { windows: PERSISTED.windowsAppId } };
  expect(desktop.state.front).toMatchObject(own);
  const { x, y } = desktop.find("E-mail")?.at ?? { x: 0, y: 0 };
  const click = async (taken: boolean) => {
    const at = { x: x + 20, y: y + 9 };
    for (const kind of ["down", "up"] as const)
      await port.input({ kind, at, button: "left", clicks: 1, taken });
  };
  // A taken click leaves the app in front; the same click untaken brings the form's app forward
  // and focuses its field.
  await click(true);
  expect(lost).toBe(0);
  await click(false);
  expect(lost).toBe(1);
  await port.input({ kind: "text", text: "ada@" });
  for (const phase of ["down", "up"] as const)
    await port.input({ kind: "key", phase, key: "a", modifiers: ["Control"] });
  await port.input({ kind: "key", phase: "down", key: "Backspace", modifiers: [] });
  expect(desktop.focusedField()?.text.value).toBe("");
  // Releasing "a" also released Control, so only Backspace, which gets no "up", is still held.
  expect([...desktop.held()]).toEqual(["backspace"]);
  expect(port.displays()[0]).toMatchObject({ scaleFactor: 1.5, workArea: { y: 0, height: 852 } });
});

test("an open menu and a floating window lie over the app's own windows", () => {
  // The copy keeps the floats flag set below out of the shared scene.
  const scene = structuredClone(scenes.evening);
  const desktop = createDesktop(scene, { system: "mac" });
  const port = createDesktopPort(desktop, createPainter(desktop));
  const at = { x: 600, y: 400 };
  expect(port.covers?.(at)).toBe(false);
  desktop.click(at, { button: "right" });
  const menu = desktop.find("Select All")?.at ?? { x: 0, y: 0 };
  expect(port.covers?.(menu)).toBe(true);
  // With the menu open, this press does nothing but close it.
  desktop.click({ x: 0, y: 0 }); // closes it
  expect(port.covers?.(menu)).toBe(false);
  const [window] = desktop.lay().windows;
  if (window) window.data.floats = true;
  expect(port.covers?.(menu)).toBe(true);
});
