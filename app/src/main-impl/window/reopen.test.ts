import { expect, test, vi } from "vitest";
import { reopen } from "./reopen.ts";
import type { Core } from "../core/contract.ts";
import { createState } from "../state.ts";

test("ignores the activate event of a macOS launch, so that start-up builds the only window", () => {
  const BrowserWindow = Object.assign(vi.fn(), { getAllWindows: () => [] });
  const root = {
    shell: { BrowserWindow, app: { getName: () => "Ottervale" } },
    state: createState(),
    quitting: () => false,
  } as unknown as Core;
  reopen(root);
  reopen(root, { menu: true });
  expect(BrowserWindow).not.toHaveBeenCalled();
});
