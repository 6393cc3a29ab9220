import { expect, test, vi } from "vitest";
import { images } from "#dev/shell/electron-api/images.ts";
import { createSystem } from "#dev/shell/electron-api/system.ts";
import { createAppTray, TRAY_ICON } from "./tray.ts";

test.each([
  { icon: "its own", file: TRAY_ICON, width: 64, warnings: 0 },
  { icon: "the built-in one", file: "/nowhere.ico", width: 16, warnings: 1 },
])(
  "shows $icon in the tray, with working open, settings and quit actions",
  ({ file, width, warnings }) => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    const { controls, ...system } = createSystem("", "win32");
    const on = { reach: vi.fn(), open: vi.fn(), menu: vi.fn(), settings: vi.fn(), quit: vi.fn() };
    const tray = createAppTray(on, { ...system, nativeImage: images }, { iconFile: file });
    const [icon] = controls.trays;
    expect(typeof icon?.image === "object" && icon.image.getSize().width).toBe(width);
    expect(warn).toHaveBeenCalledTimes(warnings);
    icon?.emit("click");
    icon?.menu?.click("Settings…");
    icon?.menu?.click("Quit Ottervale");
    expect([on.open, on.settings, on.quit].map((fn) => fn.mock.calls.length)).toEqual([1, 1, 1]);
    expect(on.menu.mock.calls.flat()).toEqual([true, false, true, false]);
    tray.destroy();
    tray.destroy();
    expect([tray.alive(), controls.trays]).toEqual([false, []]);
  },
);
