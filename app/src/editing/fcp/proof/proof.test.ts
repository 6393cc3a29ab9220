import { mkdirSync, readdirSync, readFileSync, rmdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { checkFcpxml } from "../check-fcpxml.ts";
import { lutClipFits, lutName, lutProjectXml, scratchXml } from "./check-projects.ts";
import {
  checkFacts,
  type ColourMask,
  compareProof,
  checkCube,
  readHandColourMask,
  readHandCurve,
  readHandCustomLut,
  readHandNoiseReduction,
  readSeenCustomLut,
} from "./read-back/index.ts";
import { createProofFile } from "./proof-file.ts";
import { PLACEHOLDER, PLACEHOLDER_URL, sampleCheck } from "./sample-check.ts";
import { createProofStore } from "./store.ts";

const folder = testFolder();
const LIBRARY = "/Users/ana/Movies/Ottervale/Ottervale Scratch.fcpbundle";

interface Step {
  name: string;
  ref?: string;
  params?: string;
  mask?: string;
}
const SHAPE = '<mask-shape><param name="Radius" key="160" value="3"/></mask-shape>';
const step = ({ name, ref = "r3", params = "", mask = SHAPE }: Step) =>
  `<filter-video-mask><filter-video name="${name}" ref="${ref}">${params}</filter-video>${mask}</filter-video-mask>`;
const amount = (value: string, key = "5") => `<param name="Amount" key="${key}" value="${value}"/>`;

function project(
  steps: readonly string[],
  { uid = "nr-1", event = "Ottervale Scratch" } = {},
): string {
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE fcpxml>
<fcpxml version="1.11"><resources>
<format id="r1" frameDuration="1001/30000s" width="1920" height="1080"/>
<asset id="r2" name="Trip" start="3600s" duration="300300/30000s" hasVideo="1" format="r1"><media-rep kind="original-media" src="${PLACEHOLDER_URL}"/></asset>
<effect id="r3" name="Noise Reduction" uid="${uid}"/><effect id="r4" name="Color Curves" uid="cc-1"/>
<effect id="r5" name="Custom LUT" uid="lut-1"/>
</resources><library><event name="${event}"><project name="Skin check"><sequence format="r1" duration="60060/30000s"><spine><asset-clip ref="r2" duration="60060/30000s">${steps.join("")}</asset-clip></spine></sequence></project></event></library></fcpxml>`;
}
const facts = (text: string) => {
  const read = checkFacts(text);
  if (!read.ok) throw new Error(read.why);
  return read;
};
const compared = (written: string, exported: string) =>
  compareProof(facts(written), facts(exported));

test("only what Final Cut gave back as written is proven, on every step", () => {
  const written = project([
    step({ name: "Skin even", params: amount("0.5") }),
    step({ name: "Skin smooth", params: amount("4") }),
    step({
      name: "Skin shine",
      ref: "r4",
      params: '<param name="Luma" value="0,0 0.5,0.45 1,1"/>',
      mask: "",
    }),
  ]);
  const kept = written.replace('"0.5"', '"0.5000"').replace('name="Luma"', 'name="Luma" key="7/1"');
  const whole = compared(written, kept);
  expect(whole).toMatchObject({ maskKeys: true, held: [], found: ["even", "smooth", "shine"] });
  expect(whole.proven.effects).toEqual({
    "noise-reduction": {
      uid: "nr-1",
      uidState: "round-trip",
      params: { amount: { name: "Amount", key: "5", state: "round-trip" } },
    },
    "color-curves": {
      uid: "cc-1",
      uidState: "round-trip",
      params: { luma: { name: "Luma", key: "7/1", state: "round-trip" } },
    },
  });

  const changed = compared(written, kept.replace('value="4"', 'value="High"'));
  expect(changed.proven.effects["noise-reduction"]).toMatchObject({ uid: "nr-1", params: {} });
  expect(changed.held).toEqual([
    {
      what: "Noise Reduction Amount",
      why: 'Final Cut read the value back as "High", not as written',
      hand: "noise-reduction",
    },
  ]);
  const noMask = compared(written, kept.replace(SHAPE, ""));
  expect(noMask).toMatchObject({ maskKeys: false, held: [{ what: "shape mask keys" }] });
  const otherId = compared(written, kept.replace('uid="nr-1"', 'uid="nr-2"'));
  expect(otherId.held[0]?.why).toContain("as another effect");
  expect(Object.keys(otherId.proven.effects)).toEqual(["color-curves"]);
  expect(checkFacts("<fcpxml")).toMatchObject({ ok: false });
});

test("what the user added by hand is read from their own export", () => {
  const filter = (name: string, ref: string, params: string) =>
    `<filter-video name="${name}" ref="${ref}">${params}</filter-video>`;
  const noise = (level: string) =>
    project([
      filter(
        "Noise Reduction",
        "r3",
        `${amount(level)}<param name="Sharpness" key="6" value="3"/>`,
      ),
    ]);
  expect(readHandNoiseReduction(noise("4"))).toMatchObject({
    ok: true,
    held: [],
    effect: { params: { amount: { key: "5", state: "used" }, sharpness: { key: "6" } } },
  });
  expect(readHandNoiseReduction(noise("High"))).toMatchObject({
    held: [{ what: "Noise Reduction Amount" }],
    effect: { params: { sharpness: { state: "used" } } },
  });
  expect(readHandNoiseReduction(project([]))).toMatchObject({ ok: false });

  const curve = (points: string) =>
    project([filter("Color Curves", "r4", `<param name="Luma" key="7" value="${points}"/>`)]);
  const values = ["0,0 0.5,0.45 1,1", "0,0;1,1", "1".repeat(200_000)].map((points) => {
    const read = readHandCurve(curve(points), "color-curves");
    return read.ok && [Object.keys(read.effect.params), read.held.length];
  });
  expect(values).toEqual([
    [["luma"], 0],
    [[], 1],
    [[], 1],
  ]);

  const isolation = (data: string) =>
    `<mask-isolation type="HSL"><data key="9">${data}</data></mask-isolation>`;
  const picked = (data: string) =>
    readHandColourMask(project([step({ name: "Skin smooth", mask: isolation(data) })]));
  expect(picked("a\tb")).toMatchObject({
    ok: true,
    entry: { type: "HSL", data: "a\tb", dataKey: "9" },
  });
  expect(picked(" ")).toMatchObject({ ok: false });
  expect(picked("a".repeat(1_048_577))).toMatchObject({ ok: false });

  const cube = "/Movies/Final Cut check/Ottervale check.cube";
  const lut = (value: string, ref = "r5") =>
    project([filter("Grade", ref, `<param name="LUT" key="1/2" value="${value}"/>`)]);
  const url = "file:///Movies/Final%20Cut%20check/Ottervale%20check.cube";
  const copy = "file:///Luts%20d%27%C3%A9t%C3%A9/Ottervale%20check.cube";
  for (const value of [url, url.replaceAll("%20", " "), "/elsewhere/Ottervale check.cube", copy])
    expect(readHandCustomLut(lut(value, "r4"), cube)).toEqual({
      ok: true,
      entry: { uid: "cc-1", key: "1/2", name: "LUT" },
    });
  expect(readSeenCustomLut(lut("/Luts/Sea.CUBE"))).toMatchObject({ ok: true });
  expect(readSeenCustomLut(lut("/Luts/Sea.cube", "r4"))).toMatchObject({ ok: false });
  expect(checkCube().split("\n").slice(2, 4)).toEqual([
    "0.000000 0.000000 0.000000",
    "1.000000 0.000000 0.000000",
  ]);
});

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
  const guessed = { name: "Amount", key: "8", state: "candidate" as "used" };
  store().hand(VERSION, "noise-reduction", {
    ok: true,
    effects: { "noise-reduction": { params: { sharpness, amount: guessed } } },
  });
  store().look(VERSION, true);
  store().keepColourMask(VERSION, "/Trip.mov", mask("picked"));
  expect(store().provenFor(VERSION, { media: "/Trip.mov" })).toEqual({
    effects: { "noise-reduction": { ...NOISE, params: { ...NOISE.params, sharpness } } },
    maskShape: { state: "round-trip" },
    skinColourMask: mask("picked"),
  });
  expect(store().provenFor(VERSION, { media: "/Other.mov" })).not.toHaveProperty("skinColourMask");
  expect(store().provenFor("12.0")).toBeNull();

  expect(store().retry(VERSION, "look")).toBeNull();
  expect(store().retry(VERSION, "round-trip")).toMatchObject({ ran: false, maskLook: null });
  expect(store().provenFor(VERSION)).toEqual({
    effects: { "noise-reduction": expect.anything() },
  });
  expect(() => store().record("bad\nversion", found)).toThrow("a Final Cut version is required");
});

test("large masks push out older masks, never a proof", async () => {
  const { clock, store } = openStore();
  const found = { effects: { "noise-reduction": NOISE }, maskKeys: false, held: [] };
  for (let at = 0; at < 9; at += 1) {
    store().record(`11.${at}`, found);
    await clock.advance(1000);
  }
  expect([store().ran("11.0"), store().ran("11.1")]).toEqual([false, true]);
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
  const later = '{"v":2,"versions":{}}';
  writeFileSync(folder("fcp-proof.json"), later);
  expect(store().get(VERSION)).toBeNull();
  store().declineHand(VERSION);
  const aside = readdirSync(folder()).find((name) => name.includes(".corrupt-")) ?? "";
  expect(readFileSync(folder(aside), "utf8")).toBe(later);
  expect(store().get(VERSION)?.handDeclined).toBeTruthy();
});

test("a record made while the file could not be read does not replace it", () => {
  const path = folder("once.json");
  const file = createProofFile(path, { now: () => 7 });
  mkdirSync(path);
  expect(file.read()).toBeNull();
  rmdirSync(path);
  writeFileSync(path, '{"proofs":12}'); // it can be read again
  file.write({ proofs: 1 });
  expect(readFileSync(`${path}.corrupt-7`, "utf8")).toBe('{"proofs":12}');
  file.write({ proofs: 2 });
  expect(file.read()).toEqual({ proofs: 2 });
});

test("a Custom LUT that was proven is not replaced by one that was seen", () => {
  const { store } = openStore();
  writeFileSync(folder("story-harvest.json"), '{"v":1,"lenses":["kept"]}');
  const seen = store().keepCustomLutSeen(null, { uid: "lut-1", key: "1", name: "LUT" });
  expect(seen).toMatchObject({ lenses: ["kept"], observed: { effectKeys: ["lut-1#1"] } });
  store().keepCustomLut(VERSION, { uid: "lut-2", key: "2", name: "LUT" });
  store().keepCustomLutSeen(null, { uid: "lut-3", key: "3", name: "LUT" });
  expect(store().harvest()).toMatchObject({
    custom_lut: { uid: "lut-2" },
    final_cut: VERSION,
    entries: { "effect-key:lut-2#2": { status: "round-trip" } },
  });
});

test("a check project goes into the Scratch library and no other", () => {
  const text = project([step({ name: "Skin even" })]);
  const made = scratchXml(text, {
    library: LIBRARY,
    lut: true,
    lutName: "Ottervale colour check 2",
    projectName: "Skin check (proof 2)",
  });
  if (!made.ok) throw new Error(made.why);
  expect(made).toMatchObject({
    project: "Skin check (proof 2)",
    lutProject: "Ottervale colour check 2",
  });
  expect(made.xml).toContain(
    'value="file:///Users/ana/Movies/Ottervale/Ottervale%20Scratch.fcpbundle/"',
  );
  expect(made.xml).toContain('start="3600/1s" duration="60060/30000s"');
  const why = (given: string, library = LIBRARY) => {
    const answer = scratchXml(given, { library });
    return answer.ok || answer.why;
  };
  const second = text.replace("</event>", '</event><event name="Two"></event>');
  expect([
    why(text, "/Movies/Films.fcpbundle"),
    why(text, `/Movies/Films.fcpbundle/Ottervale Scratch.fcpbundle`),
    why(made.xml),
    why(text.replace("<library>", '<library location="file:///Movies/Films.fcpbundle/">')),
    why(text.replace('version="1.11"', 'version="1.11" x="1"')),
    why(second),
    why(project([])),
    why("<fcpxml>"),
  ]).toEqual([
    "not-scratch-library",
    "not-scratch-library",
    "names-a-library",
    "names-a-library",
    "not-a-check-project",
    "not-a-check-project",
    "not-a-check-project",
    "unreadable",
  ]);
  expect([lutName("Ottervale colour check"), lutName("Ottervale colour check <")]).toEqual([
    "Ottervale colour check",
    "Ottervale colour check",
  ]);
});

test("a Custom LUT check on a clip passes Final Cut's own DTD", async () => {
  const media = {
    file: "/Ana & Bo/Trip.mov",
    width: 1920,
    height: 1080,
    fps: 23.98,
    duration_s: 9,
  };
  expect([lutClipFits(media), lutClipFits({ ...media, fps: 23.99 })]).toEqual([true, false]);
  expect(lutClipFits({ ...media, duration_s: 2 })).toBe(false);
  const made = lutProjectXml(media, { library: LIBRARY });
  if (!made.ok) throw new Error(made.why);
  expect(made).toMatchObject({ frameDuration: "1001/24000s", duration: "48048/24000s" });
  const { apps, appPath } = createFinalCut(folder());
  const file = folder("check.fcpxml");
  writeFileSync(file, made.xml.replace('version="1.10"', 'version="1.11"'));
  expect(await checkFcpxml(file, { apps, appPath })).toMatchObject({ ok: true });
});

test("the sample's check project names the clip inside the app", () => {
  const appPath = folder("Ana's & Bo's");
  const sample = `${appPath}/build/retouch-sample`;
  mkdirSync(sample, { recursive: true });
  const media = { width: 1920, height: 1080, fps: 25, duration_s: 4 };
  writeFileSync(`${sample}/Ottervale skin check.mp4`, "");
  writeFileSync(`${sample}/check.fcpxml`, project([step({ name: "Skin even" })]));
  writeFileSync(`${sample}/check.json`, JSON.stringify({ placeholder: PLACEHOLDER, media }));
  const made = sampleCheck({ appPath, dir: folder("proof") });
  expect(made?.media).toMatchObject(media);
  const text = readFileSync(made?.check ?? "", "utf8");
  expect(text).not.toContain(PLACEHOLDER_URL);
  expect(facts(text).steps).toHaveLength(1);
  writeFileSync(`${sample}/check.fcpxml`, PLACEHOLDER_URL.repeat(2));
  expect(sampleCheck({ appPath, dir: folder("proof") })).toBeNull();
});
