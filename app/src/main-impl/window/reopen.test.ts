import { expect, test, vi } from "vitest";
import { _reopen } from "./reopen.ts";
import type { Root } from "../root.ts";
import { createState } from "../state.ts";

test("macOS tells of the launch as if the user had clicked the Dock: start-up still builds the one window", () => {
  const BrowserWindow = Object.assign(vi.fn(), { getAllWindows: () => [] });
  const root = {
    shell: { BrowserWindow, app: { getName: () => "Ottervale" } },
    state: createState(),
    services: {},
    quitting: () => false,
  } as unknown as Root;
  _reopen(root);
  _reopen(root, { menu: true });
  expect(BrowserWindow).not.toHaveBeenCalled();
});
