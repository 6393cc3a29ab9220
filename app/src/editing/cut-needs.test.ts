/*
 * Tests the answers about cuts on made-up sound, with a clock that is moved by hand and stubs for
 * decoding, drawing and reading back. The sound tests follow a decoded recording from its opening
 * through its hold to its closing. The others check what reaches the stubs and how a refusal comes
 * back.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { refineCuts } from "#main/audio/cut-refine.ts";
import { bufferSource } from "#main/jobs/listener/pcm-source.ts";
import { createCutNeeds, type CutNeedsDeps } from "./cut-needs.ts";

const RATE = 16_000;
const signal = new AbortController().signal;
const context = { jobId: "job-1", outDir: "/edits/Talk", signal };
const ID = "0123456789abcdef";

/** Speech with a quiet moment each second. */
function sound(): Uint8Array {
  const samples = new Int16Array(20 * RATE);
  for (let at = 0; at < samples.length; at += 1) {
    // True for samples 6,401 to 7,199 of each second, so the quiet lies at about 0.40 to 0.45 s.
    const isQuiet = at % RATE > 0.4 * RATE && at % RATE < 0.45 * RATE;
    samples[at] = Math.sin(at / 5) * (isQuiet ? 20 : 9000);
  }
  return new Uint8Array(samples.buffer);
}

function setUp(given: Partial<CutNeedsDeps> = {}) {
  const clock = createTestClock();
  const decoded: string[] = [];
  const needs = createCutNeeds({
    clock,
    decode: async (file) => {
      decoded.push(file);
      return bufferSource(sound());
    },
    drawSheet: null,
    readback: null,
    ...given,
  });
  return { clock, decoded, needs };
}

test("a cut's quiet edge is the one that the whole recording gives", async () => {
  const { clock, decoded, needs } = setUp();
  const need = {
    id: ID,
    file: "/talk.mov",
    rate: { num: 30_000, den: 1001 },
    clock: { offset_s: 0.31, drift_ppm: 40 },
    points: [0.05, 3.4, 7.9, 12.35, 19.65].map((t) => ({ t, lo: Math.max(0, t - 1), hi: t + 1 })),
  };
  // `refine` reads a stretch around each point and shifts the clock's offset by its start, while
  // the right side measures all 20 s at once. The last point's `hi`, 20.65, lies past the end of
  // the recording.
  expect(await needs.refine(need, context)).toEqual(refineCuts({ pcm: sound() }, need));
  // The next page of the same recording is measured without another decode.
  await clock.advance(30_000);
  await needs.refine(need, context);
  expect(decoded).toHaveLength(1);
  // The second call began the 60 s hold anew, so it ends 90 s after the first call. By now 100 s
  // have passed.
  await clock.advance(70_000);
  await needs.refine(need, context);
  expect(decoded).toHaveLength(2);
  await expect(
    needs.refine({ ...need, points: [{ t: 1, lo: 2, hi: 3 }] }, context),
  ).rejects.toThrow("lo ≤ t ≤ hi");
});

test("two jobs that ask at once leave no decoded recording open", async () => {
  const open = new Set<string>();
  const { needs } = setUp({
    async decode(file) {
      open.add(file);
      return { ...bufferSource(sound()), close: () => void open.delete(file) };
    },
  });
  const need = { id: ID, rate: { num: 25, den: 1 }, points: [{ t: 1, lo: 0, hi: 2 }] };
  // Both decodes start while nothing is held. Whichever ends second must close the other's
  // recording before it takes its place, since `needs.close` lets go of the held one only.
  await Promise.all(["/a.mov", "/b.mov"].map((file) => needs.refine({ ...need, file }, context)));
  needs.close();
  expect([...open]).toEqual([]);
});

test("pictures of close cuts show each frame once", async () => {
  const drawn: number[][] = [];
  const { needs } = setUp({
    drawSheet: async (_file, tiles) => {
      drawn.push(tiles.map(({ frame }) => frame));
      return { v: 1 };
    },
  });
  const cuts = [
    { id: "a", last: 10, first: 50 },
    { id: "b", last: 51, first: 90 },
  ];
  await needs.frames({ file: "/talk.mov", cuts }, context);
  // Cut a gives 9, 10, 50 and 51. Cut b would give 50, 51, 90 and 91, but its first two are
  // already shown.
  expect(drawn).toEqual([[9, 10, 50, 51, 90, 91]]);
});

test("a timeline that the user never exported is told in the read-back's words", async () => {
  const asked: unknown[] = [];
  const { needs } = setUp({
    readback: async (request) => {
      asked.push(request);
      return { ok: false, why: "declined", line: "Okay, I leave it." };
    },
  });
  // `line` is looked at before `why`, so the error doesn't say "declined".
  await expect(needs.timeline({ project: "Talk" }, context)).rejects.toThrow("Okay, I leave it.");
  expect(asked).toMatchObject([{ dir: "/edits/Talk/Read back" }]);
});
