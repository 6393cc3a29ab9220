/**
 * NAME     story-services: scripted clips, reads and imports for films in an editing lane, for tests
 */
import { writeFileSync } from "node:fs";
import { expect, vi } from "vitest";
import type { EventResult } from "#main/editing/fcp/import-event.ts";
import type { StoryRead, StoryReadResult } from "#main/editing/story/clip-read/index.ts";
import type { StoryPile } from "#main/editing/story/ingest/index.ts";
import type { StoryServices, StorySource } from "#main/editing/story/services.ts";
import { deferred } from "#main/shared/async.ts";
import { scriptLane } from "./editing-lane.ts";

/** `files` are the clips that the pile holds now. A read waits for `endRead`. */
export function scriptStory(folder: (...names: string[]) => string) {
  const script = {
    source: {
      kind: "folder",
      paths: [folder("Oslo")],
      videos: null,
      label: "Oslo",
      library: null,
    } as StorySource,
    files: ["a.mov", "b.mov", "c.mov"].map((name) => folder("Oslo", name)),
    durationS: 30,
    status: "ok" as StoryPile["status"],
    line: null as string | null,
    dropped: [] as StoryPile["dropped"],
    passes: 0,
    reads: [] as { clips: number; stopped: boolean; end: (result: StoryReadResult) => void }[],
    imports: [] as unknown[],
    imported: { status: "verified", why: null, opened: true } as Partial<EventResult>,
    isValid: true,
  };
  const services = {
    film: true,
    pick: async () => ({ ok: true, source: structuredClone(script.source) }),
    async ingest(_, { signal }) {
      script.passes += 1;
      const clips = script.files.map((file, at) => ({
        id: `c00${at + 1}`,
        file,
        duration_s: script.durationS,
        take: { id: file, chapters: [], joined_by: null },
        facts: { camera: null, bytes: 5e8, video: { fps: { num: 25, den: 1 } } },
      }));
      const { line, dropped } = script;
      const status = signal?.aborted ? "stopped" : script.status;
      return { status, line, clips, rejects: [], dropped, removable: [] } as unknown as StoryPile;
    },
    storyDir: (id: string) => folder("data", id),
    read({ clips, onProgress }) {
      const ended = deferred<StoryReadResult>();
      const read = {
        clips: clips.length,
        stopped: false,
        end: (result: StoryReadResult) => ended.resolve(result),
      };
      script.reads.push(read);
      onProgress?.({
        type: "progress",
        id: "c001",
        done: 1,
        total: clips.length,
        cached: false,
        eta_s: 60,
      });
      return { done: ended.promise, stop: () => void (read.stopped = true) } as StoryRead;
    },
    check: async (file: string) =>
      script.isValid
        ? { ok: true, file, version: "1.13", dtd: "", sha256: "" }
        : { ok: false, why: "invalid" },
    async importEvent(request: unknown) {
      script.imports.push(request);
      return script.imported as EventResult;
    },
    existingEvents: async () => ["Old"],
    songs: async () => [],
  } as Partial<StoryServices> as StoryServices;
  const done: StoryReadResult = { type: "end", state: "done", read: 3, cached: 0, failed: [] };
  return {
    script,
    services,
    endRead: (end: StoryReadResult = done) => script.reads.at(-1)?.end(end),
  };
}

export const hashOf = (digit: string) => `sha256:${digit.repeat(64)}`;
export const PRICE = { hash: hashOf("a"), credits: 12, clips: 3, raw_s: 90, skipped: { dark: 1 } };
export const BOARD = {
  hash: hashOf("b"),
  rows: [{ tiles: [{ shot: "s1" }, { shot: "s2" }] }],
  clock: { kind: "loops", length_s: 60 },
  candidates: [{ id: "p1" }, { id: "p2" }],
  plan: "p2",
  thumbs: { s1: ["S1", "T5"], s2: ["S9", "T1"] },
};
export const ASKED = { entry: "voice", text: "make a film from these clips" } as const;

/** A film from three clips. It goes on to its price and its storyboard as the test asks. */
export function scriptFilm(
  folder: (...names: string[]) => string,
  { text = ASKED.text, stories = ["p1", "p2"] }: { text?: string; stories?: string[] } = {},
) {
  const { script, services, endRead } = scriptStory(folder);
  const kit = scriptLane(folder, { story: services });
  const { lane, answers, until } = kit;
  const gate = (name: "price" | "storyboard", job: object) => {
    answers["status"] = { ok: true, job };
    lane.onJobEvent({ type: "job-gate", jobId: "job-1", gate: name });
  };
  const ask = async () => {
    const entered = await lane.enter({ ...ASKED, text });
    if (!entered.ok) throw new Error(entered.why);
    await vi.waitFor(() => expect(script.reads).toHaveLength(1));
    return entered.runId;
  };
  const priced = async () => {
    const runId = await ask();
    endRead();
    await until(runId, "running");
    await vi.waitFor(() => expect(kit.namesOf("start")).toHaveLength(1));
    gate("price", { price: PRICE, stages: [] });
    await until(runId, "awaiting-price");
    return runId;
  };
  const boarded = async () => {
    const runId = await priced();
    await lane.cardAction("video-story-approve");
    const candidates = stories.map((id) => ({ id }));
    gate("storyboard", { storyboard: { ...BOARD, candidates }, budget: 12 });
    await until(runId, "awaiting-storyboard");
    return runId;
  };
  /** The job wrote its files. */
  const written = (name: string, job: object, text = "<fcpxml/>") => {
    const run = kit.saved.values().next().value;
    const file = `${String(run?.["outDir"])}/${name}`;
    writeFileSync(file, text);
    answers["status"] = { ok: true, job: { files: [file], ...job } };
    lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 12 });
    return file;
  };
  /** Then the user has them imported. */
  const imported = async (runId: string, ...files: Parameters<typeof written>) => {
    const file = written(...files);
    await until(runId, "waiting-for-you");
    await lane.cardAction("video-import-yes");
    return file;
  };
  return { ...kit, script, services, endRead, gate, ask, priced, boarded, written, imported };
}
