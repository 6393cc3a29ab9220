import { spawn } from "node:child_process";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { connectDesktop } from "#dev/desktop/connect.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { DESKTOP_ADDRESS_ENV, readLines } from "#dev/desktop/protocol.ts";
import { createPainter } from "#dev/desktop/picture.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { serveDesktop } from "#dev/desktop/serve.ts";
import { installHelpers } from "#dev/stand-ins/native-helpers/install.ts";
import { sitDown } from "./at-desk.ts";

test("a chord, a click and typed words reach the helpers, and the screen shows what they did", async () => {
  const folder = await mkdtemp(join(tmpdir(), "at-desk-"));
  const desktop = createDesktop(scenes.charts);
  const painter = createPainter(desktop);
  const server = await serveDesktop(desktop, painter);
  const env = { ...process.env, [DESKTOP_ADDRESS_ENV]: server.address };
  const tap = spawn(join(await installHelpers(folder), "ottervale-input"), { env });
  onTestFinished(async () => {
    tap.kill();
    await server.close();
    await painter.close();
    await rm(folder, { recursive: true });
  });
  const heard: string[] = [];
  readLines(tap.stdout, (line) => heard.push(line));
  await expect.poll(() => heard).toContain("caps:hold");

  const person = await sitDown(await connectDesktop(server.address));
  const look = async (name: string) => {
    await person.look(join(folder, name));
    return readFile(join(folder, name));
  };
  const before = await look("before.png");
  await person.hold("talk", 120);
  await person.clickOn("Share");
  await person.type("Priya");
  const typed = await look("typed.png");
  await person.press("return");
  await person.see("Thousands a month · shared");
  const after = await look("after.png");

  await expect.poll(() => heard.join(" ")).toMatch(/talk:hold talk:release:\d+ click:\d+,\d+$/);
  expect(new Set([before, typed, after].map((png) => png.toString("base64"))).size).toBe(3);
});
