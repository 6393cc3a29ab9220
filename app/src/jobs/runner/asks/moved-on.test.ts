/*
 * Checks that giving up on one file panel also gives up on those that would follow it. One request
 * needs two picks, a music file and then other cameras, and the dialog mock never settles. Only
 * yieldPickers can therefore let the resolver go on after the first panel.
 */
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createFilePanels } from "#main/jobs/file-panels.ts";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";
import type { Shell } from "#main/shell/contract.ts";
import { createPickers, type PickerDeps } from "../pickers.ts";
import type { Backend } from "../types.ts";
import { createAsksResolver } from "./index.ts";

test("no other file panel comes up once the user has moved on", async () => {
  const showOpenDialog = vi.fn(() => new Promise(() => {})); // nobody answers
  const shell = { app: { focus() {} }, dialog: { showOpenDialog } } as unknown as Shell;
  const panels = createFilePanels({ shell, clock: createTestClock() });
  const issuedPaths = createIssuedPaths();
  const resolveAsks = createAsksResolver({
    pickers: createPickers({ panels, issuedPaths } as unknown as PickerDeps),
    issuedPaths,
    canExport: async () => true,
    newestStyle: async () => null,
    nativeCheck: async () => ({ planned: [], notDone: [] }),
    loops: null,
    luts: null,
    reference: null,
    footage: null,
  });

  // "Edit this with my own music and the other cameras"
  void resolveAsks({}, { music: { from: "file" }, cameras: true }, {} as Backend);
  // The call above isn't awaited, so wait until its first panel is really up; yielding earlier
  // would test nothing.
  await vi.waitFor(() => expect(panels.pickerOpen()).toBe(true));
  panels.yieldPickers(); // "Never mind"
  // Promise callbacks already queued run before setImmediate fires, which gives a second dialog
  // its chance to open.
  await new Promise(setImmediate);
  expect(showOpenDialog).toHaveBeenCalledTimes(1);
});
