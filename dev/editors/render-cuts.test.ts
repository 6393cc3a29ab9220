import { expect, test } from "vitest";
import { type Edit, fcpxml, xmeml } from "#dev/gateway/video/project-files.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { frameNumbers } from "#dev/test-kit/footage.ts";
import { makePile } from "#dev/test-kit/footage-pile.ts";
import { checkClips, readSequences, renderSequence, writeSequence } from "./premiere-sequence.ts";
import { checkMedia, readProjects, renderMovie, writeProject } from "./timeline-file.ts";

const folder = testFolder();
const clip = { camera: "Otter-One", at: "2026-06-20T08:10:00Z", seconds: 3 } as const;
const facts = { width: 640, height: 360, duration_s: 3, fps: "25/1" };

/** Two cuts of a talk. The sea is shown from the end of the first into the second. */
const edit = (): Edit => ({
  params: {
    file: folder("clips", "Talk.mov"),
    source: { ...facts, audio_rate: 16_000, audio_channels: 1, assumed: [] },
    outDir: folder(),
    editor: "finalcut",
  },
  project: "Talk",
  rate: { num: 25, den: 1 },
  kept: [
    { from: 0, to: 20 },
    { from: 50, to: 70 },
  ],
  frames: 75,
  cutaways: [
    {
      clip: {
        ...facts,
        id: "b1",
        file: folder("clips", "Sea.mov"),
        name: "Sea.mov",
        origin: "library",
        has_audio: true,
      },
      start: 15,
      end: 35,
      src_in_s: 0.4,
    },
  ],
});

async function inFinalCut(movie: string): Promise<void> {
  const [read] = readProjects(fcpxml(edit()));
  const [project] = read ? readProjects(writeProject(read)) : [];
  if (!project) throw new Error("no project");
  checkMedia(project);
  await renderMovie(project, movie);
}

async function inPremiere(movie: string): Promise<void> {
  const [read] = readSequences(xmeml(edit()));
  const [sequence] = read ? readSequences(writeSequence(read)) : [];
  if (!sequence) throw new Error("no sequence");
  checkClips(sequence);
  await renderSequence(sequence, movie);
}

test("an editor plays a cutaway over the cuts, also from its own export", async () => {
  await makePile(folder("clips"), [
    { ...clip, name: "Talk.mov", says: "Hello." },
    { ...clip, name: "Sea.mov" },
  ]);
  const frames = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, at) => from + at);
  for (const render of [inFinalCut, inPremiere]) {
    const movie = folder(`${render.name}.mov`);
    await render(movie);
    expect(frameNumbers(movie), render.name).toEqual([
      ...frames(0, 15),
      ...frames(10, 30),
      ...frames(65, 70),
    ]);
  }
});
