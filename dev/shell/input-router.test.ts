import { expect, test } from "vitest";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { createPainter } from "#dev/desktop/picture.ts";
import { createDesktopPort } from "#dev/desktop/port.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import type { Host } from "./electron-api/window.ts";
import { createInputRouter } from "./input-router.ts";

test("no key stays down when the modifier of a shortcut comes up first", async () => {
  const desktop = createDesktop(scenes.evening, { system: "mac" });
  const port = createDesktopPort(desktop, createPainter(desktop));
  const router = createInputRouter({ focused: null, desktop: port } as unknown as Host);
  await router.key("down", { key: "Control", modifiers: [] });
  await router.key("down", { key: "a", modifiers: ["Control"] });
  await router.key("up", { key: "Control", modifiers: [] });
  await router.key("up", { key: "a", modifiers: [] });
  expect([...desktop.held()]).toEqual([]);
});
