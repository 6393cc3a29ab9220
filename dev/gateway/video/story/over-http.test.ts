/*
 * Runs whole story jobs against a real gateway over HTTP, with generated clips and a song, and
 * checks the files that come out. The setup makes one pile of footage that both tests share, while
 * each job writes to a folder of its own. The first test takes a film through its price, a
 * storyboard change and the last yes, then renders the project and compares its frames with the
 * clips. The second only sorts the clips, and has the result validated against the DTD.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import { FCPXML_DTD } from "#dev/editors/final-cut-dtd.ts";
import { checkMedia, readProjects, renderMovie } from "#dev/editors/timeline-file.ts";
import { type Gateway, startGateway } from "#dev/gateway/server.ts";
import { footageNeeds } from "#dev/test-kit/video/footage-needs.ts";
import { makePile, type PileClipMade } from "#dev/test-kit/video/footage-pile.ts";
import { makeSong } from "#dev/test-kit/video/footage-song.ts";
import { frameNumbers, tellGateway } from "#dev/test-kit/video/footage.ts";
import { jobsOverHttp } from "#dev/test-kit/video/jobs-over-http.ts";
import type { JobSummary } from "#main/shared/video-wire.ts";

/**
 * The same id registers the song with the footage and names it in the job's parameters.
 */
const SONG = "song-0123456789ab";
let root = "";
let gateway: Gateway;
let clips: PileClipMade[] = [];
let footage: Awaited<ReturnType<typeof footageNeeds>>;

// The gateway must be up before the clips are made known, because `tellGateway` needs its origin.
// Only clips with spoken phrases are told.
beforeAll(async () => {
  root = mkdtempSync(join(tmpdir(), "ottervale-story-"));
  gateway = await startGateway({ paceMs: 0 });
  clips = await makePile(join(root, "Day & night"));
  for (const clip of clips) if (clip.phrases.length > 0) await tellGateway(gateway.origin, clip);
  const song = makeSong(join(root, "Sea shanty.m4a"), { duration_s: 30 });
  footage = await footageNeeds({
    clips: join(root, "Day & night"),
    data: join(root, "data"),
    songs: { [SONG]: song.file },
  });
}, 600_000);
afterAll(async () => {
  await gateway.close();
  rmSync(root, { recursive: true });
});

/** A job that runs until it waits or ends. */
async function started(params: object) {
  // A random folder keeps one job's files out of another's.
  const outDir = join(root, `out ${Math.random().toString(36).slice(2)}`);
  const jobs = await jobsOverHttp(gateway, { laneNeeds: footage.laneNeeds });
  // `params` is spread last, so a test can replace any of these defaults.
  const { jobId } = await jobs.planned({
    story: "Day & night",
    clips: footage.pile.clips.length,
    outDir,
    editor: "finalcut",
    ...params,
  });
  const view = () => jobs.view(jobId);
  const yes = (credits: number, plan_hash?: string) => jobs.agreed(jobId, credits, plan_hash);
  return { ...jobs, jobId, outDir, view, yes };
}

const shotsOf = ({ storyboard }: JobSummary) =>
  storyboard?.rows.flatMap(({ tiles }) => tiles) ?? [];
/**
 * An unknown name fails the test here. An undefined id would let the check for flawed clips pass
 * without testing anything.
 */
const idOf = (name: string) =>
  footage.pile.clips.find(({ file }) => basename(file) === name)?.id ?? expect.fail(name);

const PATIENT = { timeout: 240_000 };

test(
  "a film is priced, shown, changed and made, and only what was agreed is paid",
  PATIENT,
  async () => {
    const { runner, jobId, view, yes, accountId, outDir } = await started({
      kind: "story",
      target_s: 24,
      songs: [SONG],
    });
    // A yes to 0 credits lets the free work run up to the price.
    expect(await yes(0)).toMatchObject({ type: "job-gate", gate: "price", spent: 0 });
    const { price } = await view();
    expect(price).toMatchObject({
      clips: 8,
      cameras: 2,
      skipped: { dark: 1, shaky: 1 },
      sheets: 2,
    });
    const { hash = "", credits = 0 } = price ?? {};
    expect(await yes(credits, hash)).toMatchObject({ gate: "storyboard" });

    const first = (await view()).storyboard;
    expect(first?.rows.map(({ title }) => title)).toEqual(["Morning", "Afternoon"]);
    expect(first?.clock).toMatchObject({ kind: "song", bpm: expect.closeTo(112, 0) });
    // Both cameras heard it, and it is shown once.
    expect(Object.values(first?.quotes ?? {})).toEqual([{ text: "Welcome to the old harbour." }]);
    const flawed = clips.flatMap(({ name, flaw }) => (flaw ? [idOf(name)] : []));
    const shown = shotsOf(await view());
    // Flawed clips were counted at the price, and none may reach the storyboard.
    expect(shown.map(({ clip }) => clip).filter((clip) => flawed.includes(clip ?? ""))).toEqual([]);
    expect(first?.thumbs?.[shown[0]?.shot ?? ""]).toEqual([expect.any(String), expect.any(String)]);

    const dropped = shown.find(({ clip }) => clip === idOf("C0002.mov"));
    const change = { op: "drop_shot", shot: dropped?.shot ?? "" } as const;
    expect(await runner.storyOps({ jobId, ops: [change], via: "click" })).toMatchObject({
      ok: true,
    });
    const board = (await view()).storyboard;
    expect(board?.hash).not.toBe(first?.hash);
    // The first storyboard's hash was never accepted and is no longer on the card, so the yes is
    // refused.
    expect(await yes(credits, first?.hash)).toMatchObject({ ok: false });
    // Words that can't be turned into a change come back with a hint, and the storyboard keeps its
    // hash.
    expect(await runner.storyOps({ jobId, request: "make it snow", via: "voice" })).toMatchObject({
      ok: false,
      error: expect.stringContaining("make it shorter"),
    });
    expect((await view()).storyboard?.hash).toBe(board?.hash);

    // Read before the last yes, so the comparison below shows that this yes was what moved the
    // ledger.
    const used = gateway.ledger.usage(accountId);
    expect(await yes(credits, board?.hash)).toMatchObject({
      type: "job-done",
    });
    const { story, spent, files } = await view();
    // Dropping a shot by a click is free, so the job costs just what the price said.
    expect(spent).toBe(credits);
    expect(used).not.toEqual(gateway.ledger.usage(accountId));
    expect(files.map((file) => basename(file))).toEqual([
      "Day & night clips (Ottervale).fcpxml",
      "Day & night (Ottervale).fcpxml",
      "Day & night (Ottervale).srt",
    ]);
    const text = readFileSync(story?.file ?? "", "utf8");
    const [project] = readProjects(text);
    if (!project) throw new Error("no project");
    checkMedia(project);
    const played = new Set(project.clips.map(({ name }) => name));
    expect(played).toContain("C0001.mov");
    for (const gone of ["C0002.mov", "C0004.mov", "D0003.mov"]) expect(played).not.toContain(gone);

    const movie = join(outDir, "Film.mov");
    await renderMovie(project, movie);
    const shownClips = frameNumbers(movie, 1);
    // Walks the film clip by clip and looks at the middle frame of each, well away from the cuts.
    // At 25 frames a second a clip of 2 seconds that begins at frame 50 is checked at 75. Turned
    // clips are counted in the length but not compared.
    let frame = 0;
    for (const { name, duration } of project.clips) {
      const length = (duration.num * 25) / duration.den;
      const clip = clips.find((one) => one.name === name);
      if (!clip?.turned) expect(shownClips[frame + Math.floor(length / 2)]).toBe(clip?.number);
      frame += length;
    }
    // The lengths must add up to the whole movie, so a gap or a surplus frame fails.
    expect(shownClips).toHaveLength(frame);
  },
);

test("clips are sorted for free, and those with a flaw are only marked", async () => {
  const { view, yes, outDir } = await started({
    kind: "organise",
    existing_events: ["Day & night (Ottervale)"],
  });
  expect(await yes(0)).toMatchObject({ type: "job-done", spent: 0 });
  const { organise, files } = await view();
  // The event's usual name is already taken, so a number is added.
  expect(organise).toMatchObject({ event: ["Day & night (Ottervale) 2"], clips: 8, cameras: 2 });
  const [file = ""] = files;
  const text = readFileSync(file, "utf8");
  // One dark and one shaky clip, both still in the file.
  expect(text.match(/value="reject"/g)).toHaveLength(2);
  const dtd = join(outDir, "our.dtd");
  writeFileSync(dtd, FCPXML_DTD);
  // `execFileSync` throws when xmllint exits with an error, which fails the test.
  execFileSync("xmllint", ["--noout", "--dtdvalid", pathToFileURL(dtd).href, file]);
});
