import { expect, test } from "vitest";
import { type Edit, fcpxml, xmeml } from "#dev/gateway/video/project-files.ts";
import { ffmpeg } from "#dev/test-kit/ffmpeg.ts";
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

test("an editor plays a punch-in larger, from the middle of the picture", async () => {
  const talk = folder("Square.mov");
  const square = "drawbox=280:140:80:80:color=white:t=fill";
  ffmpeg(
    `-f lavfi -i color=black:s=640x360:r=25:d=3,${square} -f lavfi -i anullsrc -t 3 -c:v libx264 -c:a aac FILE`,
    talk,
  );
  const plain = edit();
  const params = { ...plain.params, file: talk };
  const kept = [
    { from: 0, to: 20 },
    { from: 20, to: 40, scale: 1.25 },
  ];
  const punched = { ...plain, params, kept, cutaways: [] };
  const [project] = readProjects(fcpxml(punched));
  const [sequence] = readSequences(xmeml(punched));
  if (!project || !sequence) throw new Error("nothing was read");
  await renderMovie(project, folder("final-cut.mov"));
  await renderSequence(sequence, folder("premiere.mov"));
  for (const movie of ["final-cut.mov", "premiere.mov"]) {
    const row = "crop=iw:2:0:180,scale=640:1,format=gray -f rawvideo pipe:1";
    const pixels = ffmpeg(`-i FILE -vf ${row}`, folder(movie));
    const widthAt = (frame: number) =>
      pixels.subarray(frame * 640, (frame + 1) * 640).filter((light) => light > 125).length;
    expect(Math.abs(widthAt(10) - 80), movie).toBeLessThan(4);
    expect(Math.abs(widthAt(30) - 100), movie).toBeLessThan(4);
  }
});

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
