import { expect, test, vi } from "vitest";
import { _reopen } from "./reopen.ts";
import type { Core } from "../core/contract.ts";
import { createState } from "../state.ts";

test("macOS tells of the launch as if the user had clicked the Dock: start-up still builds the one window", () => {
  const BrowserWindow = Object.assign(vi.fn(), { getAllWindows: () => [] });
  const root = {
    shell: { BrowserWindow, app: { getName: () => "Ottervale" } },
    state: createState(),
    quitting: () => false,
  } as unknown as Core;
  _reopen(root);
  _reopen(root, { menu: true });
  expect(BrowserWindow).not.toHaveBeenCalled();
});
