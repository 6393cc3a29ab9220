/*
 * Runs whole edits of synthetic talks through the job runner without HTTP, and checks the results
 * against the footage they were made from. One test makes a late camera and an early recorder from
 * the same talk, renders the Final Cut project and compares its frames, tint, click and loudness
 * with the plan. The other supplies a recorder with different speech and expects the camera's
 * sound instead. Both go through the same helper, which plans the job, agrees to its price and
 * reads back the project, the timeline and the stages.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { checkMedia, cutsOf, readProjects, renderMovie } from "#dev/editors/timeline-file.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import {
  clickIn,
  frameNumbers,
  makeTalk,
  RATE,
  speak,
  type Talk,
} from "#dev/test-kit/video/footage.ts";
import { jobsWithoutHttp } from "#dev/test-kit/video/jobs-without-http.ts";
import { measurePcm } from "#main/editing/render-loudness.ts";
import { bufferSource } from "#main/jobs/listener/pcm-source.ts";
import { readSpec } from "#page/lib/render-engine/spec/index.ts";

const folder = testFolder();
const SCRIPT = [
  "Welcome to the boat, and thank you all for coming to see how we trim the sails.",
  2.6,
  "We pull the line until it stops shaking.",
  0.5,
];
/** Movies are made, which takes minutes on a busy machine. */
const PATIENT = { timeout: 300_000 };
/**
 * A moment at t in the talk is at t + 1.5 in the recorder's file.
 */
const RECORDER_S = 1.5;
/**
 * The second camera's file begins this far into the talk, so its time t is t + 1 there.
 */
const CAMERA_S = 1;

/** A recorder that ran before the camera, and a second camera that was started after it. */
function recordings() {
  const talk = makeTalk(folder("Talk.mov"), SCRIPT, { clickAfter: 1 });
  const [voice, side] = [folder("Recorder.wav"), folder("Side & back.mov")];
  // adelay counts in milliseconds, hence the 1000. The 9 dB drop gives the loudness step something
  // to raise, which the end of the first test measures.
  ffmpeg(`-i FILE -af adelay=${RECORDER_S * 1000},volume=-9dB`, talk.file, voice);
  // Its picture is told by its colour, and is in step when its frames have the right numbers.
  const tinted = "-vf drawbox=y=60:h=300:color=0xB03020:t=fill -c:v libx264 -preset ultrafast";
  // Two hours of timecode are the 7200 s that the test passes as tc_start_s.
  const begins = `-timecode 02:00:00:00 -c:a aac`;
  ffmpeg(`-ss ${CAMERA_S} -i FILE ${tinted} ${begins}`, talk.file, side);
  return { talk, voice, side };
}

async function edited(params: object, { talk, voice }: { talk: Talk; voice: string }) {
  const pcm = (file: string) => ffmpeg(`-i FILE -ac 1 -ar ${RATE} -f s16le pipe:1`, file);
  // The transcript is timed on the recorder's file, not the camera's, so each phrase moves by
  // RECORDER_S.
  const segments = talk.phrases.map(({ text, start, end }) => ({
    text,
    start_s: start + RECORDER_S,
    end_s: end + RECORDER_S,
  }));
  const duration_s = talk.duration_s + RECORDER_S;
  const chunk = { offset_s: 0, duration_s, language: "en", text: "", segments };
  const jobs = jobsWithoutHttp({
    heard: { language: "en", chunks: [chunk] },
    decode: async (file) => bufferSource(new Uint8Array(pcm(file))),
  });
  const source = { width: 640, height: 360, fps: "25/1", audio_rate: RATE, audio_channels: 1 };
  const { jobId, price } = await jobs.planned({
    file: talk.file,
    source: { ...source, duration_s: talk.duration_s, assumed: [] },
    audio: { file: voice, duration_s, channels: 1, rate: RATE },
    outDir: folder("out"),
    editor: "finalcut",
    ...params,
  });
  // Agreeing needs the price that planning returned. Since this expects a finished job, a failed
  // stage in either test must not stop the edit.
  expect(await jobs.agreed(jobId, price)).toMatchObject({ type: "job-done" });
  const [project] = readProjects(readFileSync(folder("out", "Talk (Ottervale r1).fcpxml"), "utf8"));
  if (!project) throw new Error("no project");
  const { spec } = await jobs.timeline(jobId);
  const { stages } = await jobs.view(jobId);
  // The timeline goes through JSON and the page's own reader, so a spec that the reader rejects
  // fails here.
  return { project, spec: readSpec(JSON.stringify(spec)), stages };
}

test("a separate recorder and a second camera are in step with the talk", PATIENT, async () => {
  const made = recordings();
  const { talk, voice, side } = made;
  const angle = { file: side, duration_s: talk.duration_s - CAMERA_S, width: 640, height: 360 };
  const angles = [{ ...angle, fps: "25/1", tc_start_s: 7200 }];
  const { project, spec } = await edited({ angles }, made);
  checkMedia(project);
  const movie = folder("movie.mov");
  await renderMovie(project, movie);

  // Every source frame that the cuts keep, in playing order. A cut from 1 s to 2 s gives frames 25
  // to 49.
  const planned = cutsOf(project).flatMap(({ from, to }) => {
    const [first, end] = [Math.round(from * 25), Math.round(to * 25)];
    return Array.from({ length: end - first }, (_, at) => first + at);
  });
  // More than 50 frames, or 2 s at 25 fps, must have been removed.
  expect(planned.length).toBeLessThan(Math.floor(talk.duration_s * 25) - 50);
  expect(frameNumbers(movie)).toEqual(planned);
  // Each frame shrinks to one pixel of three bytes, so frame n has its red at n * 3. The side
  // camera's tint has a red of 0xB0, or 176, well over the limit of 120.
  const reds = ffmpeg(
    "-i FILE -vf crop=8:8:20:200,scale=1:1 -f rawvideo -pix_fmt rgb24 pipe:1",
    movie,
  );
  const isSide = planned.map((_, at) => (reds[at * 3] ?? 0) > 120);
  // An overlay's seq counts frames of the edit, so it indexes planned to get source frames.
  const shown = spec.overlays.flatMap(({ seq }) => planned.slice(seq.start, seq.end));
  expect(planned.filter((_, at) => isSide[at])).toEqual(shown);
  expect(shown.length).toBeGreaterThan(25);

  // The recorder's sound is what plays, with the click in its place, and as loud as its peaks allow.
  const click = talk.click_s ?? 0;
  // First the click's frame is found in the edit, then the rest within that 0.04 s frame is added.
  // A click at 1.23 s is in frame 30, with 0.03 s left over.
  const place = planned.indexOf(Math.floor(click * 25));
  const expected = place / 25 + (click % 0.04);
  expect(Math.abs(clickIn(movie, expected) - expected)).toBeLessThan(0.001);
  expect(new Set(spec.audio.map(({ media }) => media))).toEqual(new Set(["voice"]));
  expect(spec.loudness).toMatchObject({ lufs: -14 });
  const heard = (file: string, channels: number) => {
    const pcm = ffmpeg(`-i FILE -ac ${channels} -ar 48000 -f s16le pipe:1`, file);
    return measurePcm(new Int16Array(Uint8Array.from(pcm).buffer), { rate: 48_000, channels });
  };
  const [before, after] = [heard(voice, 1), heard(movie, 2)];
  // The movie must be at least 5 LU louder than the quiet recorder file, with its true peak still
  // under 0 dBTP.
  expect(after.integrated_lufs).toBeGreaterThan(before.integrated_lufs + 5);
  expect(after.true_peak_dbtp).toBeLessThan(0);
});

test("a recorder that heard something else is left out, and named", PATIENT, async () => {
  const talk = makeTalk(folder("Talk.mov"), SCRIPT);
  const [raw, voice] = [folder("voice.raw"), folder("Another.wav")];
  // Different words and pauses from SCRIPT, so nothing in this sound lines up with the talk.
  writeFileSync(raw, speak(["Mind the step.", 3, "Who has the key?", 1]).sound);
  ffmpeg(`-f s16le -ar ${RATE} -ac 1 -i FILE`, raw, voice);
  const { spec, stages } = await edited({}, { talk, voice });
  expect(new Set(spec.audio.map(({ media }) => media))).toEqual(new Set(["camera"]));
  // The stage's error has to name the file, so that the user knows which recording was left out.
  expect(stages.find(({ id }) => id === "sync-audio")).toMatchObject({
    status: "failed",
    error: expect.stringContaining("Another.wav"),
  });
});
