/*
 * Runs the proof store against real files in a test folder. The store() helper builds a new store
 * on each call, so whatever a test checks has to outlast the object that recorded it. The clock is
 * the test's own, which lets entries be given different ages without waiting.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { type ColourMask } from "./read-back/index.ts";
import { createProofStore } from "./store.ts";

const folder = testFolder();
const VERSION = "11.1 (430100)";
const NOISE = {
  uid: "nr-1",
  uidState: "round-trip" as const,
  params: { amount: { name: "Amount", key: "5", state: "round-trip" as const } },
};

function openStore() {
  const clock = createTestClock();
  const store = () =>
    createProofStore({
      file: folder("fcp-proof.json"),
      harvestFile: folder("story-harvest.json"),
      now: () => clock.now(),
    });
  return { clock, store };
}
const mask = (data: string): ColourMask => ({ state: "used", type: "HSL", data, params: [] });

test("proofs are kept for each version, and later ones add to them", () => {
  const { store } = openStore();
  const found = {
    effects: { "noise-reduction": NOISE },
    maskKeys: true,
    held: [],
    project: "Check",
  };
  expect(store().provenFor(VERSION)).toBeNull();
  store().record(VERSION, found);
  const sharpness = { name: "Sharpness", key: "6", state: "used" as const };
  // A state that the types forbid, forced in by the cast. Were it accepted, key 8 would replace
  // the proven key 5; the expectation below still has key 5, with only Sharpness added.
  const guessed = { name: "Amount", key: "8", state: "candidate" as "used" };
  store().hand(VERSION, "noise-reduction", {
    ok: true,
    effects: { "noise-reduction": { params: { sharpness, amount: guessed } } },
  });
  store().look(VERSION, true);
  // A colour mask belongs to one recording: it comes back for /Trip.mov and not for /Other.mov.
  store().keepColourMask(VERSION, "/Trip.mov", mask("picked"));
  expect(store().provenFor(VERSION, { media: "/Trip.mov" })).toEqual({
    effects: { "noise-reduction": { ...NOISE, params: { ...NOISE.params, sharpness } } },
    maskShape: { state: "round-trip" },
    skinColourMask: mask("picked"),
  });
  expect(store().provenFor(VERSION, { media: "/Other.mov" })).not.toHaveProperty("skinColourMask");
  expect(store().provenFor("12.0")).toBeNull();

  // The look was already answered with yes, so there is nothing to ask again.
  expect(store().retry(VERSION, "look")).toBeNull();
  // Asking for a new round trip clears ran and the look, but the proven effects stay usable; the
  // exact match below shows that maskShape has gone.
  expect(store().retry(VERSION, "round-trip")).toMatchObject({ ran: false, maskLook: null });
  expect(store().provenFor(VERSION)).toEqual({
    effects: { "noise-reduction": expect.anything() },
  });
  // A line break in the version is refused with an exception, not stored under a cleaned-up key.
  expect(() => store().record("bad\nversion", found)).toThrow("a Final Cut version is required");
});

test("large masks push out older masks, never a proof", async () => {
  const { clock, store } = openStore();
  const found = { effects: { "noise-reduction": NOISE }, maskKeys: false, held: [] };
  // Nine versions, 11.0 to 11.8, one second apart. The oldest drops out and 11.1 stays, so eight
  // are kept.
  for (let at = 0; at < 9; at += 1) {
    store().record(`11.${at}`, found);
    await clock.advance(1000);
  }
  expect([store().ran("11.0"), store().ran("11.1")]).toEqual([false, true]);
  // Five masks of a million characters each go to one version. The first is pushed out and the
  // last remains, while the version's proof is untouched.
  for (const name of ["a", "b", "c", "d", "e"]) {
    store().keepColourMask("11.8", `/${name}.mov`, mask(name.repeat(1_000_000)));
    await clock.advance(1000);
  }
  expect(store().ran("11.8")).toBe(true);
  const media = ["/a.mov", "/e.mov"].map((file) =>
    Boolean(store().provenFor("11.8", { media: file })?.skinColourMask),
  );
  expect(media).toEqual([false, true]);
});

test("a proof file that can't be read is moved aside before the next write", () => {
  const { store } = openStore();
  // Valid JSON, but with v 2, which the store treats as unreadable.
  const later = '{"v":2,"versions":{}}';
  writeFileSync(folder("fcp-proof.json"), later);
  expect(store().get(VERSION)).toBeNull();
  // Reading gave null; it is this write that needs the old file out of the way. Its text must
  // survive unchanged under the .corrupt- name.
  store().declineHand(VERSION);
  const aside = readdirSync(folder()).find((name) => name.includes(".corrupt-")) ?? "";
  expect(readFileSync(folder(aside), "utf8")).toBe(later);
  expect(store().get(VERSION)?.handDeclined).toBeTruthy();
});

test("a Custom LUT that was proven is not replaced by one that was seen", () => {
  const { store } = openStore();
  // The harvest file holds a field that isn't the store's own, and writing the LUT must leave it
  // there.
  writeFileSync(folder("story-harvest.json"), '{"v":1,"lenses":["kept"]}');
  const seen = store().keepCustomLutSeen(null, { uid: "lut-1", key: "1", name: "LUT" });
  expect(seen).toMatchObject({ lenses: ["kept"], observed: { effectKeys: ["lut-1#1"] } });
  // A proven LUT takes the place of the seen lut-1; the seen lut-3 that follows must not take its
  // place. The entry's key joins uid and parameter key, as in lut-2#2.
  store().keepCustomLut(VERSION, { uid: "lut-2", key: "2", name: "LUT" });
  store().keepCustomLutSeen(null, { uid: "lut-3", key: "3", name: "LUT" });
  expect(store().harvest()).toMatchObject({
    custom_lut: { uid: "lut-2" },
    final_cut: VERSION,
    entries: { "effect-key:lut-2#2": { status: "round-trip" } },
  });
});
