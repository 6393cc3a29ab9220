import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { deferred } from "#main/shared/async.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { Core } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import { createState } from "../state.ts";
import { firstShow } from "./main-window.ts";
import { createWindowSurface } from "./window-surface.ts";

const folder = testFolder();

function startUp() {
  const clock = createTestClock();
  const notch = { isUp: false, ready: deferred<void>() };
  let isVisible = false;
  const own = {
    isDestroyed: () => false,
    isVisible: () => isVisible,
    show: () => (isVisible = true),
    hide: () => (isVisible = false),
    webContents: {
      isCrashed: () => false,
      once: (_event: string, listener: () => void) => listener(),
    },
  };
  /** Everything else about a window is left to the shell. */
  const win = new Proxy(own, {
    get: (target, name) => Reflect.get(target, name) ?? (() => undefined),
  }) as unknown as ShellWindow;
  const root = {
    clock,
    dataFolder: folder("data"),
    quitting: () => false,
    send() {},
    shell: {},
    state: { ...createState(), win },
    status: { nativeOnlyActive: () => false },
    cards: {},
  } as unknown as Core;
  const surface = createWindowSurface(root, {
    firstRunShown: () => false,
    settingsShown: createEvent("settingsShown"),
    pageRestored: createEvent("pageRestored"),
    parts: {
      async enterHome() {
        notch.isUp = true;
        await notch.ready.promise;
        return true;
      },
      leaveHome: () => void (notch.isUp = false),
      homeGaveUp: () => false,
      contribute() {},
    },
  });
  const shown = firstShow({ ...root, window: surface } as unknown as Core);
  const sees = () => ({ notch: notch.isUp, settings: isVisible });
  return { clock, notch, surface, shown, sees };
}

test.each([
  { name: "before the notch is ready", closesMs: 10_000 },
  { name: "just as the notch is ready", closesMs: 100 },
])("Settings, opened while the notch starts and closed $name, stays closed", async (given) => {
  const { clock, notch, surface, shown, sees } = startUp();
  surface.present();
  expect(sees()).toEqual({ notch: false, settings: true });
  surface.closeSettings();
  await clock.advance(given.closesMs);
  notch.ready.resolve();
  await shown;
  await clock.advance(10_000);
  expect(sees()).toEqual({ notch: true, settings: false });
});

test("Settings that is open when the notch is ready stays", async () => {
  const { notch, surface, shown, sees } = startUp();
  surface.present();
  notch.ready.resolve();
  await shown;
  expect(sees()).toEqual({ notch: false, settings: true });
});
