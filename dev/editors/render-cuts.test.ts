/*
 * Renders one edit through both export formats, Final Cut Pro's and Premiere Pro's, and checks the
 * movies by their pixels, frame numbers and loudness. An edit becomes XML, a simulated editor
 * reads it, and ffmpeg makes the movie from what was read. Both editors must show the same result,
 * so a mistake in one format shows up as a difference from the expected frames. Recordings are
 * made by ffmpeg in the test's own folder before the edit that names them is rendered.
 */
import { mkdirSync } from "node:fs";
import { expect, test } from "vitest";
import { type Edit, fcpxml, xmeml } from "#dev/gateway/video/projects/project-files.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import {
  enlarged,
  frameNumbers,
  HEIGHT,
  WIDTH,
  writeNumbers,
} from "#dev/test-kit/video/footage.ts";
import { checkClips, readSequences, renderSequence, writeSequence } from "./premiere-sequence.ts";
import { checkMedia, readProjects, renderMovie, writeProject } from "./timeline-file.ts";

const folder = testFolder();
const PATIENT = { timeout: 300_000 };
/**
 * Three seconds at 25 frames a second are the 75 frames that `edit` and the numbered recordings
 * count on.
 */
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

/**
 * The export is read, written again as the editor would, and read once more. The movie is made
 * from the second reading, so whatever the writer loses is missing from it.
 */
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

test("an editor shows a punch-in and a title, and plays a song below", PATIENT, async () => {
  const [talk, song] = [folder("Quiet.mov"), folder("Song.m4a")];
  // The square is 80 wide and centred: 280 + 40 is half of 640, and 140 + 40 half of 360. A
  // punch-in therefore widens it in place, to 80 × 1.15 = 92.
  const square = "drawbox=280:140:80:80:color=white:t=fill";
  ffmpeg(
    `-f lavfi -i color=black:s=640x360:r=25:d=2,${square} -f lavfi -i anullsrc -t 2 -preset ultrafast -c:a aac FILE`,
    talk,
  );
  ffmpeg("-f lavfi -i sine=frequency=300:duration=2 -c:a aac FILE", song);
  const place = { x: 0.5, y: 0.15 };
  const style = { font: "Futura", face: "Bold", size_pct: 10, color: "#FFFFFF", place };
  const sound = { id: "song", file: song, duration: 2 };
  // The second cut goes on where the first ends, so only the scale changes at frame 20. The talk
  // is silent, which leaves the song as the only sound to measure.
  const whole: Edit = {
    ...edit(),
    params: { ...edit().params, file: talk },
    kept: [
      { from: 0, to: 20 },
      { from: 20, to: 40, scale: 1.15 },
    ],
    cutaways: [],
    texts: [{ kind: "headline", text: "Ann's boat", start: 25, end: 35, style }],
    music: { sound, isLoop: false, pieces: [{ start: 0, end: 40 }], gain_db: -6 },
  };
  const [read] = readProjects(fcpxml(whole));
  const [project] = read ? readProjects(writeProject(read)) : [];
  const [sequence] = readSequences(xmeml(whole));
  if (!project || !sequence) throw new Error("nothing was read");
  const [finalCut, premiere] = [folder("final-cut.mov"), folder("premiere.mov")];
  await renderMovie(project, finalCut);
  await renderSequence(sequence, premiere);

  const loudest = (movie: string) => {
    // The copy has a buffer of its own that starts at its first byte. The bytes from ffmpeg may be
    // a view into a larger buffer, and the floats would then be read from the wrong place.
    const bytes = Uint8Array.from(ffmpeg("-i FILE -ac 1 -f f32le pipe:1", movie));
    return new Float32Array(bytes.buffer).reduce((most, one) => Math.max(most, Math.abs(one)), 0);
  };
  // -6 dB is a factor of about 0.5.
  const expected = loudest(song) / 2;
  const rows = (movie: string, top: number, height: number) => {
    const part = `-vf format=gray,crop=iw:${height}:0:${top} -f rawvideo pipe:1`;
    const pixels = ffmpeg(`-i FILE ${part}`, movie);
    // Gray has one byte per pixel, so a frame takes 640 × height bytes. With one row, frame 30
    // starts at byte 19200.
    return (frame: number) => pixels.subarray(frame * 640 * height, (frame + 1) * 640 * height);
  };
  for (const movie of [finalCut, premiere]) {
    const middle = rows(movie, 180, 1);
    const widthAt = (frame: number) => middle(frame).filter((light) => light > 125).length;
    // Frame 10 is in the plain cut and frame 30 in the enlarged one. A tolerance of 4 allows for
    // soft edges and still tells 80 from 92.
    expect(Math.abs(widthAt(10) - 80), movie).toBeLessThan(4);
    expect(Math.abs(widthAt(30) - 92), movie).toBeLessThan(4);
    expect(Math.abs(loudest(movie) - expected), movie).toBeLessThan(expected / 5);
  }
  // Even enlarged, the square starts at row 134, so light in the top 90 rows comes from the title.
  // It is on from frame 25 to 35, which takes in frame 30 but not 10.
  const upper = rows(finalCut, 0, 90);
  expect(Math.max(...upper(30))).toBeGreaterThan(200);
  expect(Math.max(...upper(10))).toBeLessThan(50);
});

test("an editor plays a cutaway over the cuts, also from its own export", PATIENT, async () => {
  mkdirSync(folder("clips"));
  for (const name of ["Talk.mov", "Sea.mov"]) {
    const rows = writeNumbers(folder("numbers"), 75);
    const sizes = `${enlarged(1)},pad=${WIDTH}:${HEIGHT}`;
    ffmpeg(
      `${rows} -f lavfi -i sine=duration=3 -vf ${sizes} -c:v libx264 -preset ultrafast -pix_fmt yuv420p -c:a aac`,
      folder("numbers"),
      folder("clips", name),
    );
  }
  const frames = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, at) => from + at);
  for (const render of [inFinalCut, inPremiere]) {
    const movie = folder(`${render.name}.mov`);
    await render(movie);
    // The talk plays until frame 15. The sea covers 15 to 35 from its own frame 0.4 × 25 = 10, so
    // up to 30. The talk is then 15 frames into its second cut, at 50 + 15 = 65, and ends at 70.
    expect(frameNumbers(movie), render.name).toEqual([
      ...frames(0, 15),
      ...frames(10, 30),
      ...frames(65, 70),
    ]);
  }
});
