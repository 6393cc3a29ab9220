/**
 * NAME     studio-session: the Edit Studio's open edit over a scripted lane, for tests
 */
import { writeFileSync } from "node:fs";
import { vi } from "vitest";
import { createBrandKitStore } from "#main/editing/studio/brand-kit/index.ts";
import { createStudioMedia } from "#main/editing/studio/media.ts";
import { createStudioSession, type SessionDeps } from "#main/editing/studio/session/index.ts";
import { createStudioStore } from "#main/editing/studio/store.ts";
import { defaultSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";
import { createTestClock } from "../clock.ts";

/** `runs`: the lane's record of each edit. */
export function createTestStudio(folder: (...names: string[]) => string) {
  const clock = createTestClock();
  const file = folder("talk.mov");
  for (const name of ["talk.mov", "side.mov", "song.m4a", "logo.png", "secret.mov"])
    writeFileSync(folder(name), name);
  const seed = {
    ok: true as const,
    runId: "edit-1",
    file,
    name: "Talk",
    editor: "finalcut" as const,
    source: { width: 1920, height: 1080, duration_s: 60, fps: "25" },
    words: "cut the pauses",
    spec: setField(defaultSpec(), "captions.look", "neon"),
    song: null as string | null,
    reference: null as string | null,
    folders: [] as string[],
    subtitles: null as string | null,
    cameras: [] as string[],
    finalCut: null,
    editorOnly: false,
  };
  const made = {
    ...seed,
    revision: 3,
    finalCutReady: true,
    inFinalCut: false,
    finalCutFailed: false,
    outDir: folder(),
    companion: null,
    used: { music: folder("song.m4a"), cameras: [folder("side.mov")], broll: [] },
    picks: { music: folder("song.m4a"), cameras: [], broll: [] },
    wrote: [],
  };
  const media = [
    { id: "a", kind: "video", file },
    { id: "b", kind: "audio", file: folder("song.m4a") },
    { id: "c", kind: "video", file: folder("secret.mov") },
    { id: "s", kind: "video", file: folder("side.mov") },
    { id: "d", kind: "image", file: folder("logo.png") },
    { id: "e", kind: "image", file },
    { id: "e", kind: "video", file },
  ];
  const timeline = {
    ok: true as const,
    revision: 3,
    project: "Talk",
    spec: { v: 1, output: { file: folder("Talk r3.mp4") }, media, logo: { media: "d" } },
    held: [],
    handles: { v: 1, words: [{ start: 0, end: 1, w: "hi", trim: true }] },
    handlesOmitted: null,
  };
  const runs: Record<string, object> = {
    "edit-1": { state: "awaiting-approval", credits: 20, about: 10, eta_s: 180 },
  };
  const lane = {
    studioSeed: vi.fn((runId: string) => ({ ...seed, runId })),
    studioEditorSeed: vi.fn((runId: string) => ({ ...made, runId })),
    priceOnCard: (runId: string) => runs[runId] ?? {},
    editorTimeline: vi.fn(async () => timeline as unknown),
    status: (runId: string) => runs[runId] ?? null,
    history: async () => ({ back: { runId: "edit-0", version: 2 }, forward: null, versions: [] }),
    revert: vi.fn(async (): Promise<unknown> => ({ ok: false, error: "nothing-to-redo" })),
    revise: vi.fn(async (): Promise<unknown> => ({ ok: true, runId: "edit-9", revision: 4 })),
    reviseOps: vi.fn(),
    openInFinalCut: vi.fn(async () => ({ ok: true, imported: "refused" })),
    request: vi.fn(async (): Promise<unknown> => ({ ok: true, runId: "edit-2", line: "" })),
    setAside: vi.fn(),
    bringBack: vi.fn(),
    showInEditor: vi.fn(async () => ({ ok: true })),
  };
  const accountFiles = { accountDir: () => folder("account"), now: () => clock.now() };
  const issued = createIssuedPaths({ now: () => clock.now() });
  const pickers = { pick: vi.fn<SessionDeps["pickers"]["pick"]>() };
  const exporter = {
    start: vi.fn(async () => ({ ok: true as const })),
    state: () => ({ state: "idle" as const }),
    cancel: vi.fn(() => ({ ok: false as const, why: "idle" as const })),
    reveal: vi.fn(),
    dismiss: vi.fn(),
  };
  const addresses = createStudioMedia();
  const deps = {
    clock,
    platform: { id: "mac" },
    lane,
    context: { build: vi.fn(async ({ editor }) => ({ editor, editors: ["finalcut", "resolve"] })) },
    stills: { forSeed: async () => ({ ok: true, stills: [] }) },
    kit: createBrandKitStore(accountFiles),
    store: createStudioStore(accountFiles),
    pickers,
    pickKitFile: vi.fn(async () => folder("logo.png")),
    issued,
    media: addresses,
    bed: { renderBed: vi.fn(), cancelBed: vi.fn(), folder: () => null },
    exporter,
    logoImage: async () => ({ dataUrl: "data:image/png;base64,", width: 2, height: 1 }),
    loopFiles: null,
    loopRoots: [],
    proofRetry: null,
    say: vi.fn(),
    changed: vi.fn(),
  };
  const session = createStudioSession(deps as unknown as SessionDeps);
  return { session, clock, deps, lane, runs, issued, pickers, exporter, addresses, timeline };
}
