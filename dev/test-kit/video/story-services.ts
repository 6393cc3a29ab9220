/**
 * NAME     story-services: scripted clips, reads and imports for films in an editing lane, for tests
 */
import type { EventResult } from "#main/editing/fcp/import-event.ts";
import type { StoryRead, StoryReadResult } from "#main/editing/story/clip-read/index.ts";
import type { StoryPile } from "#main/editing/story/ingest/index.ts";
import type { StoryServices, StorySource } from "#main/editing/story/services.ts";
import { deferred } from "#main/shared/async.ts";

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
