/*
 * Takes the proof from first offer to last step against a simulated Final Cut, with its files in a
 * test folder. A rig holds the app, the clock and what the user does. Each start() makes a fresh
 * proof over the same record files, which is how a restart is played. Control runs over cards: an
 * offer gives a hash, the answer must bring that hash back, and one answer may put up the next
 * card, from the round trip to the look at the masks to the steps by hand.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { addEffect, controlsOf, press } from "#dev/editors/final-cut-effects.ts";
import { type HeldProject, writeProject } from "#dev/editors/timeline-file.ts";
import { checkProject } from "#dev/gateway/video/projects/skin-check.ts";
import { createHastyClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { packTimeline } from "#main/editing/readback/pack-timeline.ts";
import type { EditParams } from "#main/shared/video-wire.ts";
import type { GuideDefinition } from "../guide.ts";
import { createProof } from "./index.ts";
import { createProofStore } from "./store.ts";

const folder = testFolder();
const via = "click";

/** A Final Cut with a user who does what each guide says, and exports the project. */
function setUp() {
  const { apps, state, appPath, bundleId } = createFinalCut(folder());
  const clock = createHastyClock();
  const media = {
    file: folder("Ana's talk.mov"),
    width: 640,
    height: 360,
    fps: 25,
    duration_s: 9,
  };
  // The same recording as the edit's parameters describe it, with the rate as a fraction. Its 9 s
  // at 25 frames a second make the 225 frames passed to checkProject.
  const source = { ...media, fps: "25/1", audio_rate: 48_000, audio_channels: 2, assumed: [] };
  const check = folder("Ana's talk (Ottervale r1) skin check.fcpxml");
  const face = { cx: 430, cy: 150, rx: 52, ry: 70, rot: 0 };
  const text = checkProject({
    params: { file: media.file, source, retouch: "natural" } as unknown as EditParams,
    touchUp: {
      smooth: 4,
      lift: 0.02,
      redness: 0.04,
      shine: 0,
      hue: 0.05,
      isNoisy: false,
      faces: [{ t: 3, shapes: { face } }],
    },
    project: "Ana's talk (Ottervale r1)",
    rate: { num: 25, den: 1 },
    kept: [],
    frames: 225,
    cutaways: [],
  });
  // Stops here, because offers made without a check project would fail far from the cause.
  if (!text) throw new Error("no effect waits for a check");
  writeFileSync(check, text);
  // Looked up anew at each call, because an import during the test can add the library.
  const scratch = () => state.libraries.find(({ name }) => name === "Ottervale Scratch");
  const projects = () => scratch()?.events.flatMap((event) => event.projects) ?? [];
  // Tests change this object after start(). That works because the read and the guide look its
  // members up at the moment they are called.
  const user = {
    /** By the guide's goal. */
    does: new Map<string, (project: HeldProject) => void>(),
    exports: (project: HeldProject) => writeProject(project),
  };
  const guides: GuideDefinition[] = [];
  const read = async ({ project = "" }: { project?: string | null }) => {
    const found = projects().find(({ name }) => name === project);
    // The export is written at the time of the read, so it holds what the user has changed by
    // then. A project that isn't found gives empty bytes.
    const bytes = Buffer.from(found ? user.exports(found) : "");
    const about = {
      file: "Timeline.fcpxml",
      version: "1.11",
      route: "walkthrough",
      at: 0,
    } as const;
    const fact = packTimeline(bytes, about);
    return { ok: true, route: null, line: "", ...(fact && { fact }) };
  };
  // Only the two JSON files carry knowledge from one call to the next. A pending card lives in the
  // proof's memory and is gone after a second call.
  const start = () =>
    createProof({
      clock,
      tools: { apps },
      store: createProofStore({
        file: folder("fcp-proof.json"),
        harvestFile: folder("story-harvest.json"),
        now: () => clock.now(),
      }),
      read,
      async guide(definition) {
        guides.push(definition);
        // Relies on the first step of a guide being the one that opens the project, since its
        // label is the project's name.
        const target = definition.phases[0]?.targetLabel;
        const project = projects().find(({ name }) => name === target);
        // A goal without an entry in the map leaves the project as it was imported, so the export
        // then shows no work by hand.
        if (project) user.does.get(definition.goal)?.(project);
        return { status: project ? "shown" : "failed", end: () => {} };
      },
      scratchLibrary: () => folder("Movies", "Ottervale", "Ottervale Scratch.fcpbundle"),
      proofDir: () => folder("Final Cut check"),
      samplePaths: () => ({}),
    });
  const finalCut = { appPath, bundleId };
  return { start, state, scratch, user, guides, check, text, media, finalCut };
}
type Rig = ReturnType<typeof setUp>;

const hashOf = (offer: { hash: string } | null): string => offer?.hash ?? "none";
const offered = (proof: ReturnType<Rig["start"]>, { finalCut, check, media }: Rig) =>
  proof.offer({ finalCut, check, media });
/**
 * Changes the first clip in place, so that the next export of the same project holds the change. A
 * project without clips stays as it is.
 */
const inspect = (project: HeldProject, change: (clip: { inside: string }) => void) => {
  const [clip] = project.clips;
  if (clip) change(clip as { inside: string });
};

const pickSkin = (project: HeldProject) =>
  inspect(project, (clip) => {
    const effected = { inside: clip.inside, assets: project.assets };
    const smooth = controlsOf(effected).find(({ label }) => label === "Skin smooth");
    if (smooth) clip.inside = press(effected, smooth);
  });
const chooseLut = (project: HeldProject) =>
  inspect(project, (clip) => {
    const added = addEffect({ inside: clip.inside ?? "", assets: project.assets }, "Custom LUT");
    // The added effect comes with its own list of assets, which has to go back onto the project
    // along with the clip's new content.
    project.assets = added.assets;
    const lut = controlsOf(added).find(({ value }) => value === "LUT");
    // The path is the one that proofDir and the cube's name give, because the read-back is told to
    // look for that very file.
    clip.inside = lut ? press(added, lut, folder("Final Cut check", "Ottervale check.cube")) : "";
  });

test("what Final Cut keeps is proven once, then looked at, then shown by hand", async () => {
  const rig = setUp();
  const { finalCut, media, scratch, state, user, guides } = rig;
  const proof = rig.start();
  const offer = await offered(proof, rig);
  expect(offer).toMatchObject({ kind: "proof", count: 3 });
  const yes = { hash: hashOf(offer), via } as const;
  // A hash that belongs to another card is refused without using up the pending one: the right
  // answer still works next.
  expect(await proof.run({ ...yes, hash: "of the edit" })).toMatchObject({ why: "not-this-card" });

  const end = await proof.run(yes);
  expect(end).toMatchObject({
    ok: true,
    proven: ["Color Curves", "Noise Reduction", "Hue/Saturation Curves"],
    held: [],
    hand: null,
  });
  expect(state.libraries[0]?.events).toEqual([]);
  expect(scratch()?.events).toHaveLength(1);
  // The first yes took the card down, so the same answer can't start a second round trip.
  expect(await proof.run(yes)).toMatchObject({ ok: false, why: "not-asked" });

  // The app is started again: the look is asked from the Edit Studio, and all that was proven stands.
  const later = rig.start();
  expect(await later.status({ finalCut, media })).toMatchObject({
    masks: "to-look",
    retry: ["look", "round-trip"],
    handOpen: ["skin-colour", "custom-lut"],
  });
  // The restart lost the pending look, so a new card with a new hash has to be asked for before
  // the answer can be given.
  const again = await later.retry({ finalCut, media, what: "look" });
  const look = await later.look({
    hash: hashOf(again.ok ? (again.look ?? null) : null),
    yes: true,
    via,
  });
  const hand = look.ok ? look.hand : null;
  // Noise reduction and curves are absent because the round trip has already proven their values.
  expect(hand?.kinds).toEqual(["skin-colour", "custom-lut"]);

  // The keys must match the goals in GUIDES word for word, or the user does nothing and the step
  // fails.
  user.does.set("Pick your skin once for the touch-up", pickSkin);
  user.does.set("Show Final Cut's Custom LUT effect to Ottervale once", chooseLut);
  const walked = await later.hand({ hash: hashOf(hand), yes: true, via });
  expect(walked).toEqual({
    ok: true,
    done: [
      { kind: "skin-colour", ok: true, held: [] },
      { kind: "custom-lut", ok: true, held: [] },
    ],
  });
  // The list is shared by both starts, so this also shows that the round trip itself put up no
  // guide.
  expect(guides).toHaveLength(2);
  expect(await later.provenFor({ finalCut, media: media.file })).toMatchObject({
    maskShape: { state: "round-trip" },
    skinColourMask: { state: "used" },
  });
  expect(await offered(later, rig)).toBeNull();
});

test("the skin colour is picked only for the recording that the check project shows", async () => {
  const rig = setUp();
  const proof = rig.start();
  const end = await proof.run({ hash: hashOf(await offered(proof, rig)), via });
  // While the look waits for its answer, no steps by hand are offered, so it is answered first.
  await proof.look({ hash: hashOf(end.ok ? end.look : null), yes: true, via });
  expect(await offered(proof, rig)).toMatchObject({ kinds: ["skin-colour", "custom-lut"] });
  // Only the file differs, which is enough to make it another recording. The Custom LUT step isn't
  // tied to a recording and stays open.
  const media = { ...rig.media, file: folder("Bo's wedding.mov") };
  expect(await offered(proof, { ...rig, media })).toMatchObject({ kinds: ["custom-lut"] });
});

test("an export of anything else proves nothing, and the card comes again", async () => {
  const rig = setUp();
  const proof = rig.start();
  // The project is still found by its own name, but the exported text names another one.
  rig.user.exports = (project) => writeProject({ ...project, name: "My film" });
  const run = await proof.run({ hash: hashOf(await offered(proof, rig)), via });
  expect(run).toMatchObject({ why: "not-the-check-project" });
  expect(!run.ok && run.line).toContain("“Ana's talk (Ottervale r1) skin check (proof ");
  expect(await offered(proof, rig)).toMatchObject({ kind: "proof" });

  // Changed since the card went up.
  const { hash } = (await offered(proof, rig)) ?? { hash: "" };
  // The card holds a hash of the check's text from the time of the offer, and this edit makes the
  // file on disk differ from it.
  writeFileSync(rig.check, rig.text.replace("Noise Reduction", "Sharpen"));
  expect(await proof.run({ hash, via })).toMatchObject({ why: "check-changed" });
});

test("a refusal of the steps by hand is kept until the user asks for them again", async () => {
  const rig = setUp();
  const { finalCut, media } = rig;
  const proof = rig.start();
  const end = await proof.run({ hash: hashOf(await offered(proof, rig)), via });
  expect(await offered(proof, rig)).toBeNull(); // the masks are looked at first
  // A no about the masks doesn't end the flow: the card for the steps by hand follows either way.
  const look = await proof.look({ hash: hashOf(end.ok ? end.look : null), yes: false, via });
  expect(look).toMatchObject({ onFace: false, hand: { kind: "hand" } });
  const no = { hash: hashOf(look.ok ? look.hand : null), yes: false, via } as const;
  expect(await proof.hand(no)).toMatchObject({ declined: true });

  const later = rig.start();
  // The refusal was written to the record file, so it outlives the restart, unlike a pending card.
  expect(await offered(later, rig)).toBeNull();
  expect(await later.status({ finalCut })).toMatchObject({ masks: "said-no", handDeclined: true });
  const retried = await later.retry({ finalCut, media, what: "hand" });
  expect(retried).toMatchObject({ hand: { kinds: ["skin-colour", "custom-lut"] } });
});

test("a film's clip shows the Custom LUT effect in a project of its own", async () => {
  const rig = setUp();
  const { finalCut, media, user } = rig;
  const proof = rig.start();
  // No check project and no earlier round trip: the wish for a LUT alone has to be enough for a
  // card.
  const ask = { finalCut, check: null, media, lut: true };
  user.does.set("Show Final Cut's Custom LUT effect to Ottervale once", chooseLut);
  const offer = await proof.offer(ask);
  expect(offer).toMatchObject({ kinds: ["custom-lut"] });
  const walked = await proof.hand({ hash: hashOf(offer), yes: true, via });
  expect(walked).toMatchObject({ ok: true, done: [{ ok: true }] });
  const harvest = JSON.parse(readFileSync(folder("story-harvest.json"), "utf8"));
  expect(harvest.custom_lut).toMatchObject({ uid: "sim.custom-lut", key: "41" });
  // What is imported never lies where an export is expected.
  expect(readdirSync(folder("Final Cut check")).toSorted()).toEqual([
    "Imported",
    "Ottervale check.cube",
  ]);
  // The effect is proven now, and no round trip ran for this version that could open other steps.
  expect(await proof.offer(ask)).toBeNull();
});

test("an update of Final Cut has to show it again", async () => {
  const rig = setUp();
  const proof = rig.start();
  await proof.run({ hash: hashOf(await offered(proof, rig)), via });
  const info = `${rig.finalCut.appPath}/Contents/Info.plist`;
  const text = readFileSync(info, "utf8");
  // The "<" ties the match to the end of the value, so a longer version number that merely begins
  // with 11.1 would not be touched. The new version has no entry in the store, and the proof
  // starts over.
  writeFileSync(info, text.replace("11.1<", "11.2.1<"));
  expect(await offered(proof, rig)).toMatchObject({ kind: "proof" });
});
