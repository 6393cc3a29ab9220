/*
 * Holds all the pages to the rules they share, across several editors and contexts. Choices are
 * checked against the fields and option sets of the main process, so neither side can gain or lose
 * a value alone. A simulated user then presses random live rows, and after each press that sets
 * something every page is asked again for its rows, summary and phrase. Paths that start with
 * `kit.` are left out of the field checks, as they aren't set on the edit's spec.
 */
import { expect, test } from "vitest";
import {
  captionOverridesOf,
  defaultSpec,
  type EditSpec,
  FIELDS,
  setField,
} from "#main/jobs/edit-spec/index.ts";
import { OPTION_SETS } from "#main/jobs/video-options/option-sets.ts";
import { EditStudioSections, type Row, type Section, type StudioContext } from "./index.ts";

const { list, ORDER, brand, captions, colour, cuts, titles } = EditStudioSections;

const KIT: NonNullable<StudioContext["kit"]> = {
  logo: { name: "mark.png", corner: "top-right", size: "small", opacity: 1 },
  intro: null,
  outro: null,
  fonts: { title: null, caption: null },
  colours: ["#FF6A00", "#1D1D1F"],
  captionLook: { style: "bold-pop", position: null, sizePct: null },
  defaults: { aspect: null, level: null, mood: null },
  carries: ["captionLook.style", "defaults.aspect"],
};
const SOURCE = { width: 1280, height: 720, duration_s: 90, fps: "25" };
/**
 * Each context opens or holds other rows, so a choice that only one editor or ability brings up is
 * still reached. Only the first has a brand kit.
 */
const CONTEXTS: StudioContext[] = [
  { editor: "finalcut", source: SOURCE, kit: KIT },
  {
    editor: "finalcut",
    source: { ...SOURCE, encoding: "s-log3" },
    caps: {
      captionTitle: { subtitle: "seen", pack: "found" },
      lutKeys: true,
      voiceIsolation: true,
      soundEffects: { whoosh: true, hit: false },
      skinProof: { ran: true, masks: "proven", proven: ["Noise Reduction"], held: [] },
    },
  },
  { editor: "premiere", source: SOURCE },
  { editor: "resolve", picked: { broll: ["A", "B"], cameras: ["cam 2.mov"] } },
  { editor: "finalcut", editorOnly: true, made: true },
];

test("lists the pages in order, without those that are missing or misplaced", () => {
  expect(list().map(({ id }) => id)).toEqual(ORDER);
  // The titles are given first but come out second, as in `ORDER`. The cuts page under `brand` is
  // dropped because its own id is "cuts".
  expect(list({ titles, captions, brand: cuts }).map(({ id }) => id)).toEqual([
    "captions",
    "titles",
  ]);
});

test("every choice that a page offers is one that an edit takes", () => {
  const spec = everythingOn();
  for (const ctx of CONTEXTS) {
    for (const page of list()) {
      for (const row of page.rows(spec, ctx)) {
        if (!row.path.startsWith("kit.")) expectTaken(spec, row, `${page.id}.${row.id}`);
      }
      for (const { path = page.galleryPath ?? "", value } of page.gallery?.(spec, ctx) ?? [])
        expect(() => setField(spec, path, value), `${path} ${JSON.stringify(value)}`).not.toThrow();
    }
  }
});

/**
 * Every value offered must be one that `setField` accepts. Where the field lists its values, the
 * named ones must match in both directions, so a choice missing from the page fails too.
 */
function expectTaken(spec: EditSpec, row: Row, name: string): void {
  const field = FIELDS.get(row.path);
  if (!field) throw new Error(`${name} sets ${row.path}, which is not a field`);
  const given = (row.options ?? []).map(({ value }) => value);
  const values = row.values ? [row.values.on, row.values.off] : given;
  for (const value of values)
    expect(() => setField(spec, row.path, value), `${name} ${JSON.stringify(value)}`).not.toThrow();
  if (field.values && given.length > 0) {
    // Null and whole numbers are left out of the comparison by name; the loop above has already
    // tried them on the spec.
    const named = given.filter((value) => value !== null && !Number.isInteger(value));
    const taken = field.values.filter((value) => !Number.isInteger(value));
    expect(new Set(named), name).toEqual(new Set(taken));
  }
  if (row.item || row.kind === "range" || row.kind === "choose") return;
  for (const bound of ["min", "max", "chars"] as const)
    if (row[bound] !== undefined) expect(row[bound], `${name}: ${bound}`).toBe(field[bound]);
}

/**
 * Turns on what other rows depend on, such as three clips for a reel, so that more choices show up
 * to be checked.
 */
function everythingOn(): EditSpec {
  const spec = defaultSpec();
  spec.outputs.clips.count = 3;
  spec.captions.languages = ["en", "fr"];
  spec.captions.title = "pack";
  spec.sound.music.on = true;
  spec.sound.muteWords = ["damn"];
  spec.motion.rhythm = { everyS: 8, scale: 1.1 };
  spec.colour.grade = "lut";
  spec.shape.aspect = "9:16";
  return spec;
}

test("the brand kit offers what its fields of an edit take", () => {
  // A null choice becomes an empty array, which `flatMap` drops, so "Any" and its like don't
  // count.
  const valuesOf = (options: readonly { value: unknown }[]) =>
    options.flatMap(({ value }) => value ?? []);
  expect([...valuesOf(brand.LOOKS), "none"]).toEqual(OPTION_SETS.captionLooks);
  expect(valuesOf(brand.POSITIONS)).toEqual(OPTION_SETS.captionPositions);
  expect(new Set(valuesOf(brand.SHAPES))).toEqual(new Set(OPTION_SETS.aspects));
  expect([...valuesOf(brand.LEVELS), "off"]).toEqual(OPTION_SETS.levels);
  expect(valuesOf(brand.MOODS)).toEqual(OPTION_SETS.moods);
  expect(valuesOf(colour.LOOKS)).toEqual(OPTION_SETS.looks);
});

test("whatever is pressed, each page still answers as the window needs it", () => {
  // A fixed seed gives the same presses on every run, so a failure can be repeated. The contexts
  // share one sequence, and adding one shifts the presses of those after it.
  const random = seeded(7);
  const pick = <T>(items: readonly T[]): T | undefined =>
    items[Math.floor(random() * items.length)];
  for (const ctx of CONTEXTS) {
    let spec = defaultSpec();
    for (let press = 0; press < 80; press++) {
      const page = pick(list());
      const row = page && pick(page.rows(spec, ctx).filter(({ held }) => !held));
      const option = row?.options && pick(row.options.filter(({ held }) => !held));
      if (!row || row.path.startsWith("kit.")) continue;
      if (option) spec = setField(spec, row.path, option.value);
      else if (row.kind === "switch")
        spec = setField(spec, row.path, row.values ? row.values.on : !row.value);
      else if (row.kind === "stepper") spec = setField(spec, row.path, pick([row.min, row.max]));
      expect(list().flatMap((each) => faultsOf(each, spec, ctx))).toEqual([]);
      expect(captions.overridesOf(spec.captions)).toEqual(captionOverridesOf(spec.captions));
    }
  }
});

function faultsOf(page: Section, spec: EditSpec, ctx: StudioContext): string[] {
  const rows = page.rows(spec, ctx);
  // Values are compared as JSON because some are objects, such as a zoom rhythm, which would never
  // be equal by identity.
  const isUnclear = rows.some(({ options, value, path }) => {
    const chosen = options?.filter((it) => JSON.stringify(it.value) === JSON.stringify(value));
    return chosen && chosen.length !== 1 && !path.startsWith("kit.");
  });
  // A summary has 2 to 40 characters and doesn't start with a small letter or a space. A phrase is
  // empty or ends without a full stop or space.
  const faults = [
    !/^[^a-z\s].{1,39}$/u.test(page.summary(spec, ctx)) && "summary",
    !/^$|[^.\s]$/.test(page.phrase(spec, ctx)) && "phrase",
    new Set(rows.map(({ id }) => id)).size !== rows.length && "two rows with one id",
    isUnclear && "a row without one chosen option",
  ];
  return faults.flatMap((fault) => (fault ? [`${page.id}: ${fault}`] : []));
}

/**
 * The seed must lie between 1 and 2,147,483,646, because a state of 0 would stay 0. The product
 * stays below 2^53, so it is exact, and each result is below 1, which keeps `pick` inside its
 * list. Seed 7 gives 337,897 as its first state.
 */
function seeded(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
