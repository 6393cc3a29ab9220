/*
 * Checks the video engine from the plan to the files it delivers, mostly through a runner without
 * HTTP. setUp supplies a made-up recording and its transcript, edited() plans a job, agrees to its
 * price and waits for the end, and change() asks for a further version of the same job. The tests
 * then read the exported project, the subtitles and the render spec, and some validate the XML
 * with xmllint. A few call createVideoEngine directly to look at its state, needs and charges. The
 * touch-up and the punch-ins analyse real pictures, so they need ffmpeg and a longer timeout.
 */
import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { gzipSync } from "node:zlib";
import { describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { FCPXML_DTD } from "#dev/editors/final-cut-dtd.ts";
import { checkMedia, readProjects, renderMovie } from "#dev/editors/timeline-file.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { FACE, makeTalk } from "#dev/test-kit/video/footage.ts";
import { ACCOUNT, jobsWithoutHttp } from "#dev/test-kit/video/jobs-without-http.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { retouchNeeds } from "#main/editing/analysis/skin/retouch-needs.ts";
import { buildContactSheet, packSheet } from "#main/editing/frames/index.ts";
import { projectFacts, sequenceFacts } from "#main/editing/lane/delivery/project-facts.ts";
import { createCutNeeds } from "#main/editing/cut-needs.ts";
import { bufferSource } from "#main/jobs/listener/pcm-source.ts";
import type { RunnerDeps } from "#main/jobs/runner/types.ts";
import type { JobSummary, RecordingFacts, Transcript } from "#main/shared/video-wire.ts";
import { readSpec } from "#page/lib/render-engine/spec/index.ts";
import { createVideoEngine, type VideoTrouble } from "./engine.ts";
import { learnStyle } from "./styles.ts";

const folder = testFolder();
const RATE = 16_000;
/** For tests that make and measure real pictures. */
const PATIENT = { timeout: 300_000 };

/** Ten seconds: speech up to 4 s, a pause of 3 s, and speech again. */
function recording(): Uint8Array {
  const samples = new Int16Array(10 * RATE);
  for (let at = 0; at < samples.length; at += 1) {
    // The bounds match the segments of HEARD: samples 64,000 to 112,000, from 4 s to 7 s, are
    // zero. If only one of the two is moved, the pause in the sound and the gap between the words
    // no longer agree, and the lengths expected below are wrong.
    const isSpeech = at < 4 * RATE || at >= 7 * RATE;
    samples[at] = isSpeech ? 8000 * Math.sin(at / 6) : 0;
  }
  return new Uint8Array(samples.buffer);
}

const segment = (start_s: number, end_s: number, text: string) => ({ start_s, end_s, text });

/**
 * Words are timed by their letters, with one added for each word. “um” has 3 of the first
 * segment's 23 shares, so about 0.52 of its 4 seconds, starting near 2.6 s. The chunk's own text
 * can stay empty because segments are used where there are some. The angle brackets and the
 * ampersand show whether the XML exports escape them.
 */
const HEARD: Transcript = {
  language: "en",
  chunks: [
    {
      offset_s: 0,
      duration_s: 10,
      language: "en",
      text: "",
      segments: [
        segment(0, 4, "Welcome to the um boat"),
        segment(7, 10, "Mind the <step> & smile"),
      ],
    },
  ],
};

const FACTS: RecordingFacts = {
  duration_s: 10,
  width: 1920,
  height: 1080,
  audio_rate: 48_000,
  audio_channels: 2,
  fps: "30000/1001",
  assumed: [],
};

function setUp(laneNeeds: RunnerDeps["laneNeeds"]) {
  const decode = async () => bufferSource(recording());
  const clock = createTestClock();
  const { refine } = createCutNeeds({ clock, decode, drawSheet: null, readback: null });
  // The needs of a test come after refine, so a test can replace it as well as add others.
  return jobsWithoutHttp({ heard: HEARD, decode, laneNeeds: { refine, ...laneNeeds } });
}

interface Troubled {
  trouble: VideoTrouble;
  /** The answer to a question for more. */
  more: { via: "click"; credits: number };
}

/**
 * Plans for Final Cut with the facts above unless params says otherwise, since params is spread
 * last. The timecode starts at 3600 s, so places inside the exported clips count from one hour.
 * The listing in results is taken once, at the first delivery, while text() reads a file when it
 * is called and so also finds later versions.
 */
async function edited(
  params: object,
  laneNeeds: RunnerDeps["laneNeeds"] = {},
  troubled: Troubled | null = null,
) {
  const rig = setUp(laneNeeds);
  if (troubled) rig.arrange(troubled.trouble);
  const { jobId, price } = await rig.planned({
    file: folder("Boats & tea.mov"),
    source: { ...FACTS, tc_start_s: 3600 },
    outDir: folder("out"),
    editor: "finalcut",
    ...params,
  });
  // Not awaited yet: with an overrun the job stops at a question, and its end would not come
  // before the answer that is given below.
  const end = rig.agreed(jobId, price);
  if (troubled) {
    const answer = () => rig.runner.budgetAnswer({ jobId, approved: true, ...troubled.more });
    // The answer is tried again until it is taken, because the question comes up at some later
    // moment of the job.
    await vi.waitFor(() => expect(answer()).toMatchObject({ ok: true }));
  }
  // A job that stops at a gate counts as ended here too: cutaways wait there for the user's
  // choice.
  expect(await end).toMatchObject({ type: expect.stringMatching(/^job-(?:done|gate)$/) });
  const results = readdirSync(folder("out")).toSorted();
  return {
    ...rig,
    jobId,
    results,
    text: (name: string) => readFileSync(folder("out", name), "utf8"),
  };
}

type Edited = Awaited<ReturnType<typeof edited>>;

/** Changes a delivered edit at the change's own price. */
async function change({ runner, jobId, agreed }: Edited, revise: object) {
  // Agrees to exactly the budget that the estimate names and waits for the new version. A refused
  // change comes back as it is, with nothing agreed, so that a test can look at its reason.
  const answer = await runner.revise({ jobId, revise: { via: "click", ...revise } });
  if (answer.ok) {
    const end = await agreed(jobId, answer.estimate.budget);
    expect(end).toMatchObject({ type: "job-done" });
  }
  return answer;
}

test("a talk becomes a project without its pause and its filler, and captions in time", async () => {
  const { results, text, charges } = await edited({
    clarity: "heavy",
    importOptions: {
      library: "/V/My Lib.fcpbundle",
      event: "Ottervale",
      copy_assets: 0,
      suppress_warnings: 1,
    },
  });
  expect(results).toEqual(["Boats & tea (Ottervale r1).fcpxml", "Boats & tea (Ottervale r1).srt"]);
  const project = text(results[0] ?? "");
  const facts = projectFacts(project);
  expect(facts).toMatchObject({
    project: "Boats & tea (Ottervale r1)",
    library: "/V/My Lib.fcpbundle",
    frameDuration: { num: 1001, den: 30_000 },
  });
  // 10 s, less 2.8 s of the pause and about half a second of "um".
  const { num = 0, den = 1 } = facts?.duration ?? {};
  expect(num / den).toBeGreaterThan(6.3);
  expect(num / den).toBeLessThan(7);
  // xmllint exits with an error when XML is not well formed, and execFileSync throws on that, so
  // no expect is needed. The ampersand in the file's name and the brackets of “<step>” are what
  // could break it.
  execFileSync("xmllint", ["--noout", "-"], { input: project });

  const captions = text(results[1] ?? "");
  expect(captions).not.toMatch(/\bum\b/);
  expect(captions).toContain("Mind the <step> & smile");
  // Captions count in the time of the edit. The last word ends at 10 s in the recording, and with
  // about 3.3 s cut before it, that becomes about 6.7 s.
  const [lastEnd] = [...captions.matchAll(/--> (\S+)/g)].map(([, end]) => end).slice(-1);
  expect(lastEnd?.startsWith("00:00:06")).toBe(true);
  expect(charges).toHaveLength(2);
});

test("Premiere gets a sequence at the recording's own rate", async () => {
  const { results, text } = await edited({ editor: "premiere", clarity: "off" });
  const project = text(results.find((name) => name.endsWith(".xml")) ?? "");
  expect(sequenceFacts(project)).toMatchObject({ timebase: 30, ntsc: true });
  // Ten seconds at 30000/1001 are 299.7 frames. The sequence ends at the last whole one, as 300
  // would reach past the recording.
  expect(project).toContain("<out>299</out>");
  execFileSync("xmllint", ["--noout", "-"], { input: project });
});

test("Premiere gets its grade in its own effect, once it has shown one", async () => {
  const path = "/Edits/Talk/warm & soft.cube";
  // The slot in double braces is filled with the path of the cube file, which has to be escaped
  // for XML on the way: “&” arrives as “&amp;”.
  const lumetri = { slot: "path", filter: "<filter><value>{{OTTERVALE_LUT}}</value></filter>" };
  const grade = async () => ({ v: 1, path });
  const edit = { editor: "premiere", clarity: "off", grade: { kind: "warm" } } as const;
  const { results, text } = await edited({ ...edit, lumetri }, { grade });
  const project = text(results.find((name) => name.endsWith(".xml")) ?? "");
  expect(project).toContain("<value>/Edits/Talk/warm &amp; soft.cube</value></filter></clipitem>");
  // The same grade, but without lumetri: there is no effect to put the path into, so the plan
  // already reports the colour as held, before a price is agreed.
  const { runner } = setUp({ grade });
  const source = { ...FACTS, fps: "25/1" };
  const planned = await runner.planVideo({
    ...edit,
    file: "/a.mov",
    source,
    outDir: folder("out"),
  });
  expect(planned).toMatchObject({ plan: { blocked: [{ kind: "colour-held" }] } });
});

describe("a delivered edit", () => {
  const captions = (rig: Edited, version: number) =>
    rig.text(`Boats & tea (Ottervale r${version}).srt`);

  test("is changed in words as the next version, and the one before stays", async () => {
    const rig = await edited({ clarity: "heavy" });
    // Read before the change, so that the comparison further down shows that version 1 was not
    // written over.
    const first = captions(rig, 1);
    const answer = await change(rig, { request: "cut the part about the step" });
    expect(answer).toMatchObject({ plan: { changes: ["draft", "captions", "export"] } });
    expect(captions(rig, 2)).not.toContain("step");
    expect(captions(rig, 2)).toContain("Welcome");
    expect(captions(rig, 1)).toBe(first);
    // Two charges for the edit and two more for its change.
    expect(rig.charges).toHaveLength(4);
  });

  test("loses its captions when they are to be taken off", async () => {
    const answer = await change(await edited({}), { request: "take the captions off" });
    // “draft” is not among the changes, unlike in the test above: the cuts stay, and only the
    // captions and the files are made again.
    expect(answer).toMatchObject({ plan: { changes: ["captions", "export"] } });
  });

  test("shows its captions in the look that a change asks for", async () => {
    const rig = await edited({ captions: { style: "clean" } });
    await change(rig, { request: "make the captions yellow" });
    const { spec } = await rig.timeline(rig.jobId);
    // Accepts shades with full red, a green of at least D0 and no blue, such as #FFD600.
    expect(spec.captions?.look.color).toMatch(/^#FF[D-F].*00$/);
  });

  test("has captions that fit into an upright picture", async () => {
    const rig = await edited({ source: { ...FACTS, width: 1080, height: 1920 } });
    // Takes the first line of text below each cue's times. The last sentence has to come as two
    // cues: a single cue broken into two lines would give only its first line here and fail.
    const said = [...captions(rig, 1).matchAll(/-->.*\n(.*)/g)].map(([, text = ""]) => text);
    expect(said.slice(-2)).toEqual(["Mind the <step>", "& smile"]);
  });

  test("is made without captions when none are wanted", async () => {
    const rig = await edited({ captions: { burn: false } });
    expect(rig.results.filter((name) => name.endsWith(".srt"))).toEqual([]);
  });

  test("says what it can't do, and stays as it is", async () => {
    const rig = await edited({ clarity: "heavy" });
    // A wish that can't be met is refused with a hint at what can be asked for. It costs nothing:
    // the charges stay at the two of the first edit.
    expect(await change(rig, { request: "make it snow" })).toMatchObject({
      ok: false,
      why: "blocked",
      blocked: [{ why: expect.stringContaining("make it shorter") }],
    });
    expect(rig.charges).toHaveLength(2);
  });

  test("is changed on top of what the user cut in their own editor", async () => {
    // Plays the part of the user's editor: an unrelated intro of nine seconds, then only the first
    // clip of the delivered project. The constant first is declared further down, which works
    // because the timeline is read only when a change asks for it.
    const read = async () => {
      const [clip = ""] = /<asset-clip\s[^>]*>/.exec(first) ?? [];
      const intro = '<asset-clip ref="intro" offset="0s" name="Intro" start="0s" duration="9s"/>';
      const onlyFirst = first
        .replace("<resources>", '<resources><asset id="intro" start="0s" src="file:///Intro.mov"/>')
        .replace(/<spine>[\s\S]*<\/spine>/, `<spine>${intro}${clip}</spine>`);
      return { gz_b64: gzipSync(onlyFirst).toString("base64") };
    };
    const rig = await edited({ clarity: "medium" }, { timeline: read });
    const first = rig.text("Boats & tea (Ottervale r1).fcpxml");
    await change(rig, { request: "keep my changes and make it tighter" });
    expect(captions(rig, 1)).toContain("Mind");
    // “Mind” is gone although the request doesn't name it: it was spoken in the part that the user
    // took out.
    expect(captions(rig, 2)).not.toContain("Mind");
    expect(captions(rig, 2)).toContain("Welcome");
  });

  test.each([
    { answer: "a yes", approved: true, titles: ["Ahoy"] },
    { answer: "a no", approved: false, titles: ["Ahoy", "Mind your step"] },
  ])(
    "loses a part in the user's own project, and after $answer the title on it",
    async ({ approved, titles }) => {
      // Offsets inside a clip count in the recording's time, which begins at 3600 s. So 3601 lies
      // one second in, over the part that stays, and 3609 lies at nine seconds, inside the part
      // from 7 s to 10 s that the change removes.
      const title = (name: string, at: number) =>
        `<title ref="blur" lane="1" name="${name}" offset="${at}s" duration="2s"/>`;
      const read = async () => {
        const own = first
          .replace("<resources>", '<resources><effect id="blur" name="Blur" uid="sim.blur"/>')
          .replace(/(<asset-clip\s[^>]*)\/>/g, (_, clip) => {
            // These are things that the engine did not make. The change has to carry them over,
            // which a project built anew from the cuts would not do.
            const hung = title("Ahoy", 3601) + title("Mind your step", 3609);
            const inside = `${hung}<marker start="3602s" value="here"/><filter-video ref="blur"/>`;
            return `${clip}>${inside}</asset-clip>`;
          });
        return { gz_b64: gzipSync(own).toString("base64") };
      };
      const rig = await edited({ clarity: "off", patchMode: true }, { timeline: read });
      const first = rig.text("Boats & tea (Ottervale r1).fcpxml");
      const { jobId, runner, events } = rig;
      // Not awaited, because the change stops to ask about the title and ends only after the
      // answer.
      const changed = change(rig, { request: "keep my changes and cut the part about the step" });
      await vi.waitFor(() => expect(events.at(-1)?.type).toBe("stage-asking"));
      const asking = events.find((event) => event.type === "stage-asking");
      expect(asking?.question.ask).toBe("Take out “Mind your step” as well?");
      const yes = { jobId, askId: asking?.question.id ?? "", approved, via: "click" } as const;
      // An answer to another question is refused and leaves this one open, so the right answer is
      // still taken afterwards.
      expect(runner.confirmAnswer({ ...yes, askId: "another" })).toMatchObject({ ok: false });
      expect(runner.confirmAnswer(yes)).toEqual({ ok: true });
      await changed;

      const own = rig.text("Boats & tea (Ottervale r2).fcpxml");
      // The check goes further than well-formed XML: --dtdvalid also holds the kinds and the order
      // of the elements against the DTD, which xmllint has to read from a file.
      writeFileSync(folder("final-cut.dtd"), FCPXML_DTD);
      const check = ["--noout", "--dtdvalid", folder("final-cut.dtd"), "-"];
      execFileSync("xmllint", check, { input: own });
      expect(projectFacts(own)).toMatchObject({ project: "Boats & tea (Ottervale r2)" });
      const [project] = readProjects(own);
      const clips = project?.clips.map(({ inside = "" }) => inside) ?? [];
      // The filter applies to a clip as a whole, so all that is left of the clip must keep it. The
      // marker sits at one moment and must not be doubled where a clip is split.
      expect(clips.every((inside) => inside.includes('<filter-video ref="blur"/>'))).toBe(true);
      expect(own.match(/<marker /g)).toHaveLength(1);
      const named = [...own.matchAll(/<title [^>]*name="([^"]*)"/g)].map(([, name]) => name);
      // Compared as sets: only which titles are left counts, not their order or how often they
      // appear.
      expect(new Set(named)).toEqual(new Set(titles));
      const { num, den } = project?.length ?? { num: 0, den: 1 };
      // Ten seconds less the three of the second sentence. With 0 digits, toBeCloseTo allows a
      // difference of up to half a second.
      expect(num / den).toBeCloseTo(7, 0);
    },
  );

  test("is not changed without the user's own cuts when those can't be read", async () => {
    const read = () => Promise.reject(new Error("nothing was exported"));
    const rig = await edited({}, { timeline: read });
    // The change is blocked with the words of the error. Going on from the engine's own cuts would
    // lose what the user did, without a word about it.
    expect(await change(rig, { request: "keep my changes and make it tighter" })).toMatchObject({
      blocked: [{ why: "nothing was exported" }],
    });
  });

  test("is changed by hand at the places that its snapshots name", async () => {
    const rig = await edited({ clarity: "heavy", captions: { style: "bold-pop" } });
    const shown = await rig.transcript(rig.jobId);
    const filler = shown.removals.find(({ kinds }) => kinds.includes("filler"));
    // Both steps go into one change. The first sentence holds the restored “um” and is then cut as
    // a whole, so the second sentence is all that plays in the end.
    const ops = [
      { op: "restore", removal_id: filler?.id },
      { op: "cut_sentences", first: 0, last: 0, why: "a slip" },
    ];
    expect(await change(rig, { ops: [{ op: "restore", removal_id: "gone" }] })).toMatchObject({
      error: "that cut is not there",
    });
    await change(rig, { ops });
    const { spec, handles, revision } = await rig.timeline(rig.jobId);
    // Still the second version: the step with the unknown id was refused and made none.
    expect(revision).toBe(2);
    expect(spec.video.at(-1)?.seq.end).toBe(spec.duration);
    const { num, den } = spec.rate;
    const duration_s = expect.closeTo((spec.duration * den) / num);
    expect(await rig.transcript(rig.jobId)).toMatchObject({ duration_s });
    // Words that were cut have no place in the sequence and drop out here.
    const played = handles?.words.filter(({ seq }) => seq).map(({ w }) => w);
    expect(played).toEqual(["Mind", "the", "<step>", "&", "smile"]);
    // Goes through JSON and readSpec, so that a field lost on that way would show. Uppercase
    // belongs to the look: the words themselves keep their case, or they would not equal the ones
    // played.
    const exported = readSpec(JSON.stringify(spec)).captions;
    expect(exported?.look).toMatchObject({ font: "Futura", uppercase: true, motion: "pop" });
    expect(exported?.cues.flatMap(({ words }) => words).map(({ text }) => text)).toEqual(played);
  });
});

test("a job opens only for its own account, and nothing is charged twice", () => {
  const charges: string[] = [];
  const engine = createVideoEngine({
    newId: () => "job",
    charge: (_account, run) => charges.push(run),
  });
  const source = { duration_s: 10, fps: "25/1" };
  const planned = engine.plan(ACCOUNT, { params: { file: "/a.mov", source, outDir: "/" } });
  // The state is a string that the caller keeps and hands back. It goes with the account that
  // planned the job, so another account can't continue from it.
  const { state } = planned as { state: string };
  expect(() => engine.step("someone else", { state })).toThrow();

  // Both needs are answered with an error. That counts as an answer, so the engine goes on and the
  // test needs no sound.
  const unmet = ["transcript", "features"].map((kind) => ({ kind, error: "no sound" }));
  const step = { state, facts: { unmet }, run_id: "run-1", approve: { via: "click", credits: 9 } };
  expect(engine.step(ACCOUNT, step)).toMatchObject({ status: "working" });
  expect(engine.step(ACCOUNT, step)).toMatchObject({ status: "working" });
  // Taking the same step again passes on the same run id and not a new one, so a repeat can be
  // told from a further run.
  expect(charges).toEqual(["run-1", "run-1"]);
  expect(engine.step(ACCOUNT, { ...step, approve: { credits: 1 } })).toMatchObject({
    status: "stopped",
    reason: "budget",
  });
});

test.each([{ said: [] }, { said: ["Who are you?", "Thank you."] }])(
  "a recording in which the recogniser finds only $said was not understood",
  ({ said }) => {
    const engine = createVideoEngine({ newId: () => "job", charge: () => {} });
    const source = { duration_s: 10, fps: "25/1" };
    const planned = engine.plan(ACCOUNT, { params: { file: "/a.mov", source, outDir: "/" } });
    const { state } = planned as { state: string };
    // Without segments the words come from the chunk's own text, which is empty too, so the first
    // case has no words at all. The second has two short sentences in ten seconds, and listening
    // fails just the same.
    const segments = said.map((text, at) => segment(at, at + 1, text));
    const chunks = [{ offset_s: 0, duration_s: 10, language: "en", text: "", segments }];
    const facts = { transcript: { main: { language: "en", chunks } } };
    const { summary } = engine.step(ACCOUNT, { state, facts }) as { summary: JobSummary };
    expect(summary.stages[0]).toMatchObject({ id: "listen", status: "failed" });
  },
);

test("without a recogniser, a recording is measured and not transcribed", () => {
  const engine = createVideoEngine({ newId: () => "job", charge: () => {}, canHear: () => false });
  const source = { duration_s: 10, fps: "25/1" };
  const planned = engine.plan(ACCOUNT, { params: { file: "/a.mov", source, outDir: "/" } });
  const { state } = planned as { state: string };
  // toMatchObject also compares the length of arrays, so this single need shows that no transcript
  // is asked for.
  expect(engine.step(ACCOUNT, { state })).toMatchObject({
    needs: [{ kind: "features" }],
    summary: { stages: expect.arrayContaining([expect.objectContaining({ status: "failed" })]) },
  });
});

test("an edit that costs more than one run holds is paid for in several", () => {
  const charges: string[] = [];
  const engine = createVideoEngine({
    newId: () => "job",
    charge: (_account, run) => charges.push(run),
  });
  const source = { duration_s: 1800, fps: "25/1" };
  let answer = engine.plan(ACCOUNT, { params: { file: "/a.mov", source, outDir: "/" } }) as {
    state: string;
    needs?: { kind: string }[];
  };
  const unmet = ["transcript", "features"].map((kind) => ({ kind, error: "no sound" }));
  const approve = { via: "click", credits: 9 };
  // The state is carried from step to step, and the edit takes seven charges in all. The first run
  // has room for five. Offered again with no room, it is charged nothing more and the engine asks
  // for a new run. The second run then takes the two that are left.
  for (const [run_id, run_room] of [
    ["run-1", 5],
    ["run-1", 0],
    ["run-2", 5],
  ] as const) {
    const step = { state: answer.state, facts: { unmet }, run_id, run_room, approve };
    answer = engine.step(ACCOUNT, step) as typeof answer;
    expect(answer.needs?.map(({ kind }) => kind)).toEqual(run_room === 0 ? ["run"] : undefined);
  }
  expect(charges).toEqual([...Array(5).fill("run-1"), "run-2", "run-2"]);
});

test("learns the shape, the zooms and the captions of the engine's own kind of project", async () => {
  const { text, results } = await edited({});
  const [project = ""] = results.filter((name) => name.endsWith(".fcpxml"));
  const gz = (xml: string) => gzipSync(xml).toString("base64");
  const projects = [
    { name: "Talk.fcpxml", gz: gz(text(project)) },
    { name: "notes.xml", gz: gz("<notes/>") },
  ];
  // The second file is XML without an edit. It becomes an error beside the style and doesn't spoil
  // it, and it adds nothing to the evidence, which has one entry.
  expect(learnStyle({ name: "Fast", projects })).toEqual({
    style: {
      name: "Fast",
      aspect: "16:9",
      zooms: { mode: "off" },
      evidence: [{ kind: "project" }],
    },
    errors: ["notes.xml holds no edit to learn from."],
  });
});

test("learns captions, cuts and colour from a video to match, and edits in that style", async () => {
  const levels = (length: number, db: number) => Array.from({ length }, () => db);
  // Nine hundred levels in nine seconds are one for each hundredth of a second, so the 38 quiet
  // ones are a pause of 0.38 s. A speaker who leaves no longer gap than that gives the clarity
  // “heavy”.
  const windows = [
    { duration_s: 9, levels: [...levels(400, -20), ...levels(38, -90), ...levels(462, -20)] },
  ];
  const captions = {
    v: 1,
    shown: true,
    fill: "#FFF9F0",
    spoken: "#60F0E0",
    outline: "#000000",
    box: null,
  };
  // Eleven cuts part the 60 seconds into twelve shots, hence the 5 s for a shot below.
  const facts = { captions, shots: { seconds: 60, cuts: 11 }, colour: { v: 1 } };
  const { style } = learnStyle({ references: [{ facts, windows }] });
  expect(style).toMatchObject({
    captions: { style: "bold-pop" },
    cut: { clarity: "heavy", shot_s: 5 },
    colour: { v: 1 },
  });
  const { timeline, jobId } = await edited({ reference: { use: "style", style } });
  const { spec } = await timeline(jobId);
  expect(spec.captions?.look).toMatchObject({ font: "Futura", highlight: "#63F0E1" });
});

test("cutaways are placed once the user has chosen them", async () => {
  const clip = (id: string, name: string) => ({
    id,
    file: folder("B-roll", name),
    name,
    origin: "library",
    duration_s: 5.2,
    fps: "25/1",
    width: 1920,
    height: 1080,
    has_audio: true,
  });
  const clips = [clip("b1", "Harbour.mov"), clip("b2", "The boat.mov"), clip("b3", "Lost.mov")];
  const sheet = async ({ clip: id, tiles }: Record<string, unknown>) => {
    // The pictures of one clip fail. That clip has to drop out of the proposals without taking the
    // other two with it.
    if (id === "b3") throw new Error("its pictures could not be read");
    return { v: 1, kind: "broll-sheet", clip: id, tiles };
  };
  const params = { clarity: "off", broll: { roots: [folder("B-roll")], clips } };
  const rig = await edited(params, { "broll-sheet": sheet });
  const { runner, jobId, events, text, timeline } = rig;
  expect(events.at(-1)).toMatchObject({ type: "job-gate", gate: "broll" });
  const { set_hash = "", proposals } = (await rig.view(jobId)).broll ?? {};
  // The surer proposal comes first, whatever the order of the clips. The recording speaks of a
  // boat and not of a harbour.
  expect(proposals?.map(({ name, confidence }) => [name, confidence])).toEqual([
    ["The boat.mov", 0.9],
    ["Harbour.mov", 0.4],
  ]);
  // “B1” is the first proposal and not the clip with the id b1: that clip is Harbour.mov, while
  // The boat.mov is what reaches the project. The hash that came with the proposals goes back with
  // the answer.
  const answer = { jobId, set_hash, accept: ["B1"], via: "click" } as const;
  expect(await runner.brollAnswer(answer)).toMatchObject({ ok: true });
  // The answer is taken before the edit is finished, so the end has to be waited for.
  await vi.waitFor(() => expect(events.at(-1)).toMatchObject({ type: "job-done" }));
  const [project] = readProjects(text("Boats & tea (Ottervale r1).fcpxml"));
  expect(project?.clips[0]?.inside).toContain('name="The boat.mov"');
  const { spec } = await timeline(jobId);
  expect(readSpec(JSON.stringify(spec)).overlays).toHaveLength(1);
});

test("titles, chapters, a song and translations reach the project, the movie and the subtitles", async () => {
  const text = { kind: "lower-third", text: "Ann <Lee>", sub: "Skipper", from_s: 1, to_s: 3 };
  const asked = {
    clarity: "medium",
    chapters: true,
    texts: [
      text,
      { ...text, text: "In the pause", from_s: 5, to_s: 6 },
      { kind: "headline", text: "Three knots, 2 minutes and no swearing", from_s: 1, to_s: 3 },
    ],
    music: { file: "/Music/Harbour & sea.m4a", duration_s: 60 },
    captions: { languages: ["fr"], burn_language: "fr" },
    aspect: "9:16",
  };
  const rig = await edited(asked);
  const project = rig.text("Boats & tea (Ottervale r1).fcpxml");
  writeFileSync(folder("final-cut.dtd"), FCPXML_DTD);
  const check = ["--noout", "--dtdvalid", folder("final-cut.dtd"), "-"];
  execFileSync("xmllint", check, { input: project });
  // Two of the three texts are left. The one from 5 s to 6 s lies in the pause between 4 s and 7
  // s, which is cut, so there is no picture to show it on.
  expect(project.match(/<title [^>]*name="[^"]*"/g)).toHaveLength(2);
  expect(project).toContain('value="Mind the &lt;step&gt; &amp; smile"');
  expect(project).toContain('<adjust-volume amount="-14dB"/>');
  expect(rig.text("Boats & tea (Ottervale r1) fr.srt")).toContain("[fr] Mind the <step> & smile");

  const { spec } = await rig.timeline(rig.jobId);
  const { titles, chapters, music, captions } = readSpec(JSON.stringify(spec));
  // One second is frame 30 and three seconds would be frame 90. “um” begins near 2.6 s and is cut,
  // so the first title ends at frame 80 already.
  expect(titles).toMatchObject([
    { text: "Ann <Lee>", sub: "Skipper", seq: { start: 30, end: 80 }, style: { sizePct: 5 } },
    { style: { sizePct: expect.closeTo(6.5, 0) } }, // fits the picture
  ]);
  // The chapters take what is said in their part, without the “um”. The brackets stay as they are,
  // because the spec is not XML.
  expect(chapters.map(({ name }) => name)).toEqual([
    "Welcome to the boat",
    "Mind the <step> & smile",
  ]);
  expect(music).toMatchObject({ media: "song", gainDB: -14, duck: [{ db: -8 }, { db: -8 }] });
  // The mark [fr] tells translated captions from the spoken ones. burn_language puts them into the
  // picture, and the French subtitles get a file of their own besides.
  expect(captions?.cues[0]?.text).toContain("[fr]");
  const blocked = [{ ask: "the vertical frame" }];
  // The upright frame is reported as blocked beside the finished edit, and doesn't stop it.
  expect(await rig.view(rig.jobId)).toMatchObject({ spent: 3, blocked });
});

/** The app's own answers, about the pictures of a real recording. */
function pictures(size = { width: 320, height: 180 }): RunnerDeps["laneNeeds"] {
  const platform = mediaFramework;
  const { frames } = createCutNeeds({
    clock: createTestClock(),
    // Only frames is taken from these needs. The sound is heard through the decode of setUp, so
    // this one is not expected to run and fails with a clear message if it does.
    decode: () => Promise.reject(new Error("not heard here")),
    async drawSheet(file, tiles, { rate }) {
      // The size comes from the caller and is not read from the file, so it has to match the
      // recording that the test makes.
      const sheet = await buildContactSheet(file, [...tiles], { platform }, { ...size, rate });
      if (!sheet.ok) throw new Error(sheet.why);
      return { ...packSheet(sheet) };
    },
    readback: null,
  });
  return { frames, ...retouchNeeds({ platform }) };
}

describe("a skin touch-up", PATIENT, () => {
  const size = { width: 640, height: 360 };
  const source = { ...size, duration_s: 1, fps: "25/1", tc_start_s: 0 };
  const talk = (hasFace: boolean) =>
    makeTalk(folder(`Talk ${hasFace}.mov`), ["Hello.", 1], { hasFace }).file;
  const value = (name: string) => ({ name, key: "1", state: "used" });
  // Two effects are listed with settings that were seen in use, and none for redness. That gap is
  // what sends the redness into the separate project for a check at the end of the first test.
  const skin = {
    maskShape: { state: "round-trip" },
    effects: {
      "noise-reduction": {
        uid: "sim.noise-reduction",
        params: { amount: value("Amount"), sharpness: value("Sharpness") },
      },
      "color-curves": { uid: "sim.color-curves", params: { luma: value("Luma") } },
    },
  };

  test(
    "smooths the skin in the movie, and leaves the eyes and all else as they are",
    PATIENT,
    async () => {
      const file = talk(true);
      const params = { file, source, retouch: "stronger", skin, clarity: "off" };
      const { text, results } = await edited(params, pictures(size));
      const [project] = readProjects(text("Talk true (Ottervale r1).fcpxml"));
      if (!project) throw new Error("no project");
      checkMedia(project);
      const movie = folder("movie.mov");
      await renderMovie(project, movie);

      /** How much neighbours differ around a place on the face. */
      const roughness = (video: string, x: number, y: number) => {
        // Cuts out 12 by 8 pixels in grey, which makes 96 bytes of one pixel each, and adds up the
        // steps from one byte to the next. A flat patch gives nearly 0, and texture or a hard edge
        // gives more. The first byte is compared with itself and adds nothing.
        const part = `crop=12:8:${x - 6}:${y - 4},format=gray`;
        const light = ffmpeg(`-ss 0.4 -i FILE -frames:v 1 -vf ${part} -f rawvideo pipe:1`, video);
        return light.reduce((sum, one, at) => sum + Math.abs(one - (light[at - 1] ?? one)), 0);
      };
      const { x, y } = FACE;
      // On the skin above the middle of the face, at least half of the roughness has to go.
      expect(roughness(movie, x, y - 45)).toBeLessThan(roughness(file, x, y - 45) / 2);
      // An eye and a place outside the face may change by less than a sixth. Both need some detail
      // to begin with, as a roughness of 0 could not pass this check.
      for (const [left, top] of [
        [x - 18, y - 12],
        [40, 20], // the edge of the frame's number
      ] as const) {
        const before = roughness(file, left, top);
        expect(Math.abs(roughness(movie, left, top) - before)).toBeLessThan(before / 6);
      }
      // One effect isn't proven, so it waits in a project of its own.
      const check = results.find((name) => name.includes("skin check")) ?? "";
      expect(text(check)).toContain('name="Skin redness"');
      expect(text(check)).not.toContain('name="Skin smooth"');
    },
  );

  test("is left out without a face", async () => {
    const { results, text, view, jobId } = await edited(
      { file: talk(false), source, retouch: "natural", skin },
      pictures(size),
    );
    // With no face on the sheet there are no frames to sample, so the colours and measures of the
    // skin are not asked for and no touch-up is planned. A single project also means that none was
    // made for checking effects.
    expect(results.filter((name) => name.endsWith(".fcpxml"))).toHaveLength(1);
    expect(text("Talk false (Ottervale r1).fcpxml")).not.toContain("filter-video");
    expect((await view(jobId)).notes?.skin).toMatch(/^Skin: no touch-up/);
  });
});

describe("punch-ins", PATIENT, () => {
  const source = { width: 320, height: 180, duration_s: 10, fps: "25/1", tc_start_s: 0 };
  const film = (x: number) => {
    const file = folder(`Face at ${x}.mov`);
    // A plain box in a colour of skin serves as the face: 60 wide and 80 high, with its left edge
    // at x.
    const face = `drawbox=${x}:50:60:80:color=0xD4A080:t=fill`;
    ffmpeg(
      `-f lavfi -i color=0x4A6B7C:s=320x180:r=25:d=10,${face} -c:v libx264 -pix_fmt yuv420p FILE`,
      file,
    );
    return { file, source, zooms: { mode: "punch", scale: 1.3, every_s: 3 } };
  };

  test("come as close as the speaker's face allows, and are moved by hand", async () => {
    const rig = await edited(film(200), pictures());
    const shown = async () => {
      const { spec, handles } = await rig.timeline(rig.jobId);
      const { video } = readSpec(JSON.stringify(spec));
      return { scales: video.map(({ zoom }) => zoom?.constant ?? 1), zooms: handles?.zooms ?? [] };
    };
    // The face ends at 260 of 320 pixels. At 1.3 it would end at 290.
    const { scales, zooms } = await shown();
    expect(scales).toEqual([1, 1, 1.3]);
    expect(rig.text("Face at 200 (Ottervale r1).fcpxml")).toContain('scale="1.3 1.3"');
    const { id = "" } = zooms[0] ?? {};
    // Words are numbered from 0 over the whole recording, so 5 is “Mind”, the first after the
    // pause, and 1 in the steps below is “to”.
    expect(zooms).toMatchObject([{ word: 5, scale: 1.3 }]);

    const ops = [
      { op: "zoom_remove", id },
      { op: "zoom_add", word: 1, scale: 1.2 },
    ];
    expect(await change(rig, { ops })).toMatchObject({ ok: true });
    // One zoom is left after both steps: the old one went by its id, and the new one has its own
    // scale.
    expect((await shown()).zooms).toMatchObject([{ word: 1, scale: 1.2 }]);
  });

  test("are left out where they would cut the face off, or where nothing can be seen", async () => {
    const { frames, ...others } = pictures();
    const asked: unknown[] = [];
    // This face ends at 315 of 320 pixels. Measured from the middle at 160, a scale of 1.3 would
    // put its edge at 361.5, outside the picture.
    const hides = { ...film(255), moves: ["mask"] };
    const atEdge = await edited(hides, {
      ...others,
      // Notes which cuts are asked about and then hands the question on, so that the edit gets its
      // usual answer.
      frames: async (need, context) => {
        asked.push(need["cuts"]);
        return frames?.(need, context) ?? {};
      },
    });
    expect(asked).toEqual([[{ id: "c2", last: expect.any(Number), first: expect.any(Number) }]]);
    // When the faces can't be looked for, the edit is still delivered, but without zooms, since
    // nothing shows how close they may come.
    const unseen = { ...pictures(), faces: () => Promise.reject(new Error("no pictures")) };
    const blind = await edited(film(200), unseen);
    expect(atEdge.text("Face at 255 (Ottervale r1).fcpxml")).not.toContain("adjust-transform");
    expect(blind.text("Face at 200 (Ottervale r1).fcpxml")).not.toContain("adjust-transform");
  });
});

test("a busy engine is asked again, and an edit that costs more than its price waits for a yes", async () => {
  const trouble = { busy: 2, overrun: 5 };
  // Twenty credits cover the seven that the question names, which are five more than the two
  // charges of the first test's edit. The job then runs to its end in spite of the busy answers.
  const { events, text } = await edited({}, {}, { trouble, more: { via: "click", credits: 20 } });
  expect(events.find(({ type }) => type === "budget-question")).toMatchObject({ needed: 7 });
  expect(text("Boats & tea (Ottervale r1).fcpxml")).toContain("<spine>");
});
