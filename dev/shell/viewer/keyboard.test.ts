import { expect, test } from "vitest";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { createPainter } from "#dev/desktop/picture.ts";
import { createDesktopPort } from "#dev/desktop/port.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import type { DevShell } from "../index.ts";
import { createInputRouter } from "../input-router.ts";
import { createKeyboard } from "./keyboard.ts";

test("Command is up after a shortcut, also when it comes up before the letter", async () => {
  const desktop = createDesktop(scenes.evening, { system: "mac" });
  const host = { focused: null, desktop: createDesktopPort(desktop, createPainter(desktop)) };
  const dev = { host, controls: { press: () => false } } as unknown as DevShell;
  const keyboard = createKeyboard(dev, createInputRouter(dev.host), "mac");
  await keyboard.key({ is: "key", phase: "down", key: "Meta", modifiers: ["Meta"] });
  await keyboard.key({ is: "key", phase: "down", key: "n", modifiers: ["Meta"] });
  expect([...desktop.held()]).toEqual(["cmd", "n"]);
  await keyboard.key({ is: "key", phase: "up", key: "Meta", modifiers: [] });
  await keyboard.key({ is: "key", phase: "up", key: "n", modifiers: [] });
  expect([...desktop.held()]).toEqual([]);
});
