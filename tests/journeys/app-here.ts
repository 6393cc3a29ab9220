/**
 * NAME     app-here: the built app in the test's own process
 * PURPOSE  a journey can play any part of the app, and take its helpers, pages and displays away
 * SCOPE    startHere, at the top of a test file; one system to a file, since a process has one platform
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterAll, beforeAll, vi } from "vitest";
import type * as Connections from "#dev/desktop/connect.ts";
import type * as Desktops from "#dev/desktop/port.ts";
import type { System } from "#dev/desktop/scene.ts";
import type { SceneName } from "#dev/desktop/scenes.ts";
import type * as AtDesks from "#dev/people/at-desk.ts";
import type * as DevShells from "#dev/shell/index.ts";
import type * as People from "#dev/shell/person.ts";
import type * as Main from "#main/main-impl/index.ts";
import type { Root } from "#main/main-impl/root.ts";
import type {} from "#main/main-impl/wire-input.ts";

export interface AppHere {
  root: Root;
  dev: DevShells.DevShell;
  desk: Desktops.OpenDesktop;
  /** For the helpers' faults. */
  remote: Connections.RemoteDesktop;
  person: People.Person;
  /** The same person's hands on the keyboard that the helpers watch. */
  hands: AtDesks.AtDesk;
}

const built = new URL("../../dist/", import.meta.url);
export const load = (path: string): Promise<unknown> => import(new URL(path, built).href);

/** `prepare`: what the test plays of the app, before the user sees anything. Answers what is there once tests run. */
export function startHere(
  system: System,
  prepare: (root: Root) => void = () => {},
  scene: SceneName = "charts",
): () => AppHere {
  const platform = system === "mac" ? "darwin" : "win32";
  const helpers = fileURLToPath(new URL("native/bin", built));
  const data = mkdtempSync(join(tmpdir(), "ottervale-here-"));
  let here: AppHere | null = null;

  beforeAll(async () => {
    process.env["OTTERVALE_PLATFORM"] = platform;
    process.env["OTTERVALE_TOOLS"] = join(helpers, "tools");
    const { openDesktop } = (await load("dev/desktop/port.js")) as typeof Desktops;
    const { connectDesktop } = (await load("dev/desktop/connect.js")) as typeof Connections;
    const { sitDown } = (await load("dev/people/at-desk.js")) as typeof AtDesks;
    const { createShell } = (await load("dev/shell/index.js")) as typeof DevShells;
    const { createPerson } = (await load("dev/shell/person.js")) as typeof People;
    const { boot } = (await load("src/main-impl/index.js")) as typeof Main;

    const desk = await openDesktop({ scene, system, helpers });
    const dev = await createShell({ data, desktop: desk.port, platform, log: () => {} });
    const booted = await boot(dev.shell);
    if (!booted) throw new Error("The app took itself for a second launch.");
    const { root, home } = booted;
    prepare(root);
    await home;
    const { state } = root;
    const isAtHome = () => !state.firstRunPending && (state.notchMode || state.win?.isVisible());
    await vi.waitUntil(isAtHome, { timeout: 20_000 }); // a new user's setup comes first
    state.win?.hide();
    const person = createPerson(dev);
    const remote = await connectDesktop(desk.address);
    here = { root, dev, desk, remote, person, hands: await sitDown(remote, { app: person }) };
    const hearsKeys = () => root.services.inputTap?.open()?.canWatch();
    await vi.waitUntil(hearsKeys, { timeout: 20_000 });
  }, 60_000);
  afterAll(async () => {
    here?.remote.close();
    await here?.dev.stop();
    await here?.desk.close();
    rmSync(data, { recursive: true, force: true });
  });
  return () => {
    if (!here) throw new Error("The app starts with the first test.");
    return here;
  };
}
