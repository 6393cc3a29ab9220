/*
 * Checks that the asks resolver drops a cutaway clip that canExport turns down when the editor is
 * finalcut, and keeps it for premiere. cutawaysFor builds a resolver on stubs, has it resolve a
 * broll ask of "folders", and returns the files of the clips it found. The tests differ only in
 * the editor's name, so that alone decides the result.
 */
import { expect, test } from "vitest";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { LibraryClip } from "#main/shared/video-wire.ts";
import { type AsksDeps, createAsksResolver } from "./asks/index.ts";
import type { Backend } from "./types.ts";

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
  // The resolver puts the clips on this object, so they are read from here and not from a return
  // value.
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
