/**
 * NAME     editing-lane: an editing lane over a scripted job runner, for tests
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { createBrollNeeds } from "#main/editing/broll/index.ts";
import { createLaneOptions } from "#main/editing/intake/options.ts";
import type { LaneDeps } from "#main/editing/lane/deps.ts";
import { createEditingLane } from "#main/editing/lane/index.ts";
import type { FileStore } from "#main/jobs/store/file-store.ts";
import { storyAsk } from "#main/moxel/routing/talk-intent/index.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { createTestClock } from "../clock.ts";
import { mediaFramework } from "./media-framework.ts";

/** A lane over a scripted job runner, with what was said, shown and saved. */
export function scriptLane(
  folder: (...names: string[]) => string,
  { spoken = true, story = null }: { spoken?: boolean; story?: LaneDeps["story"] } = {},
) {
  const clock = createTestClock();
  const saved = new Map<string, UnknownRecord>();
  const said: string[] = [];
  const calls: [name: string, given: unknown][] = [];
  const shown: { text: string; ids: string[]; detail: string | undefined }[] = [];
  const answers: Record<string, UnknownRecord> = {};
  let heard: Promise<boolean> | null = null;
  const call = (name: string) => async (given: unknown) => {
    calls.push([name, given]);
    return answers[name] ?? { ok: true };
  };
  const home: FileStore = {
    load: async (id) => structuredClone(saved.get(id) ?? null),
    save: async (id, record) => void saved.set(id, structuredClone({ ...record })),
    list: async () => [...saved.keys()],
    remove: async (id) => void saved.delete(id),
    prune: () => 0,
  };
  const removed: string[] = [];
  const kept = new Map<string, unknown>();
  const opened: string[] = [];
  const sent: UnknownRecord[] = [];
  const deps = {
    clock,
    jobs: {
      planVideo: call("plan"),
      start: call("start"),
      stop: call("stop"),
      resume: call("resume"),
      revise: call("revise"),
      transcript: call("transcript"),
      timeline: call("timeline"),
      budgetAnswer: call("budget"),
      confirmAnswer: call("confirm"),
      storyOps: call("storyOps"),
      brollAnswer: call("brollAnswer"),
      status: call("status"),
      active: () => ["job-1"],
    },
    audit: { write: () => true },
    store: { ...home, here: () => home, legacyPending: () => false, hasSetAside: () => false },
    versions: {
      jobs: async () => ["job-1", "job-gone"],
      remove: async (jobId) => removed.push(jobId),
      save: async (jobId, version, timeline) => void kept.set(`${jobId}-${version}`, timeline),
      load: async (jobId, version) => kept.get(`${jobId}-${version}`) as UnknownRecord,
      list: async () => [...kept.keys()].map((key) => Number(key.split("-").at(-1))),
    },
    send: (message) => void sent.push(message),
    say(line, { noticeOnly = false }) {
      if (noticeOnly || !spoken) return { heard: false };
      said.push(line);
      return { heard: true, done: heard };
    },
    paintCard(card) {
      shown.push({ text: card.text, ids: card.actions.map(({ id }) => id), detail: card.detail });
    },
    clearCard: () => {},
    showWork: () => {},
    flags: () => ({
      parked: false,
      enabled: true,
      studio: false,
      importWithoutAsking: false,
      patchMode: false,
      pc: false,
      engine: "gateway",
      outRoot: folder("Edits"),
      agentMode: true,
      ownStepsOff: true,
    }),
    intake: async () => ({
      ok: true,
      file: folder("Talk.mov"),
      source: {
        duration_s: 300,
        width: 1920,
        height: 1080,
        audio_rate: 48_000,
        audio_channels: 2,
        fps: "25/1",
        assumed: [],
      },
      companion: null,
      clip: "Talk",
      library: null,
      into: null,
      how: "picked",
    }),
    pickRecordings: async () => null,
    options: createLaneOptions({ clock }),
    storyAsk,
    story,
    storiesFolder: () => folder("Edits", "Stories"),
    choose: async () => null,
    broll: createBrollNeeds({ platform: mediaFramework }),
    fonts: null,
    inventory: async () => null,
    finalCut: null,
    operator: null,
    readSequence: null,
    editorInstalled: async () => true,
    readTimeline: null,
    resolveCatalog: null,
    finalCutProof: null,
    premiereProof: null,
    openEditor: null,
    usual: null,
    openFile: async (file) => opened.push(file) > 0,
    openProject: async (file, editor) => opened.push(file, editor) > 0,
    revealFile: async () => true,
  } satisfies Partial<LaneDeps> as unknown as LaneDeps;
  answers["plan"] = {
    ok: true,
    plan: { jobId: "job-1", stages: [{ id: "draft" }, { id: "export" }], project: "Talk" },
    estimate: { budget: 56, messages: 24, p50_s: 180 },
  };
  mkdirSync(folder("Edits"), { recursive: true });
  writeFileSync(folder("Talk.mov"), "x");
  const lane = createEditingLane(deps);
  return {
    lane,
    deps,
    clock,
    said,
    shown,
    saved,
    answers,
    removed,
    opened,
    sent,
    namesOf: (name: string) =>
      calls.filter(([called]) => called === name).map(([, given]) => given),
    hearLines: (until: Promise<boolean>) => {
      heard = until;
    },
    asked: async () => {
      const entered = await lane.enter({ entry: "voice", text: "edit this with bold captions" });
      if (!entered.ok) throw new Error(entered.why);
      return entered.runId;
    },
    stateOf: (runId: string) => lane.status(runId)?.["state"],
  };
}
