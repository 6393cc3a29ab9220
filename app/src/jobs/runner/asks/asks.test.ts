import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { LibraryClip } from "#main/shared/video-wire.ts";
import { createFilePanels } from "#main/jobs/file-panels.ts";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";
import type { Shell } from "#main/shell/contract.ts";
import type { Backend } from "../types.ts";
import { createPickers, type PickerDeps } from "../pickers.ts";
import { type AsksDeps, createAsksResolver } from "./index.ts";

const clip = (id: string, file: string): LibraryClip => ({
  id,
  file,
  name: file,
  origin: "library",
  duration_s: 8,
  fps: "25/1",
  width: 1920,
  height: 1080,
  has_audio: false,
});

/** Resolves to the files that an edit may cut to, of a folder with one clip that the app's exporter can't decode. */
async function cutawaysFor(editor: string): Promise<string[]> {
  const resolve = createAsksResolver({
    pickers: {} as AsksDeps["pickers"],
    issuedPaths: new Set<string>(),
    canExport: async (file) => file !== "/Summer/Downloaded.mp4",
    newestStyle: async () => null,
    nativeCheck: async () => ({ planned: [], notDone: [] }),
    loops: null,
    luts: null,
    reference: null,
    footage: async () => ({
      ok: true,
      roots: ["/Summer"],
      clips: [clip("b1", "/Summer/Boat.mp4"), clip("b2", "/Summer/Downloaded.mp4")],
    }),
  });
  const params: UnknownRecord & { broll?: { clips: LibraryClip[] } } = {
    editor,
    file: "/Talk.mp4",
  };
  await resolve(params, { broll: "folders" }, {} as Backend);
  return params.broll?.clips.map(({ file }) => file) ?? [];
}

test("an edit cuts to no clip that would stop its export", async () => {
  expect(await cutawaysFor("finalcut")).toEqual(["/Summer/Boat.mp4"]);
});

test("another editor may decode what the app doesn't", async () => {
  expect(await cutawaysFor("premiere")).toEqual(["/Summer/Boat.mp4", "/Summer/Downloaded.mp4"]);
});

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
  await vi.waitFor(() => expect(panels.pickerOpen()).toBe(true));
  panels.yieldPickers(); // "Never mind"
  await new Promise(setImmediate);
  expect(showOpenDialog).toHaveBeenCalledTimes(1);
});
