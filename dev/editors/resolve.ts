/**
 * NAME     resolve: a stand-in for an open DaVinci Resolve, with its projects, timelines and renders
 * SCOPE    createResolve. `resolve-scripting.ts` lets Python talk to it, `resolve-desk.ts` shows it.
 * NOTES    An import makes a new timeline and opens it. A name that the project has is refused, as in the real one.
 */
import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import { LUT_DIR, SUPPORT } from "#main/editing/catalog/resolve/places.ts";
import { checkMedia, type HeldProject, readProjects, renderMovie } from "./timeline-file.ts";

export interface ResolveTimeline extends HeldProject {
  /** Set on the timeline or on every clip. */
  lut?: string;
  /** Resolve's own tools that ran on it. */
  tools: string[];
}
export interface ResolveState {
  studio: boolean;
  /** "External scripting" in its settings. */
  scripting: boolean;
  /** Null while the project manager is open. */
  project: string | null;
  timelines: ResolveTimeline[];
  /** The name of the timeline that is open. */
  open: string | null;
}
export interface RenderSettings {
  TargetDir: string;
  CustomName: string;
}

export type Resolve = ReturnType<typeof createResolve>;

/** `root`: where the system's folders stand. `changed`: called after each change. */
export function createResolve(
  root: string,
  given: Partial<ResolveState> = {},
  changed: () => void = () => {},
) {
  const state: ResolveState = {
    studio: true,
    scripting: true,
    project: "Harbour film",
    timelines: [],
    open: null,
    ...given,
  };
  let knownLuts: string[] = [];
  let settings: RenderSettings | null = null;
  const jobs = new Map<string, { timeline: ResolveTimeline; file: string }>();
  const renders: Promise<unknown>[] = [];
  let renderStatus = "Empty";
  const change = <Value>(value: Value): Value => {
    changed();
    return value;
  };
  const open = (): ResolveTimeline | null =>
    state.timelines.find(({ name }) => name === state.open) ?? null;

  /** Throws for what the real one answers with an alert. */
  function importTimeline(file: string): string {
    if (state.project === null) throw new Error("no project is open");
    const [read] = readProjects(readFileSync(file, "utf8"));
    if (!read) throw new Error("the file holds no timeline");
    if (state.timelines.some(({ name }) => name === read.name))
      throw new Error(`a timeline named "${read.name}" exists already`);
    checkMedia(read);
    state.timelines.push({ ...read, tools: [] });
    state.open = read.name;
    return change(read.name);
  }

  async function render(timeline: ResolveTimeline, file: string): Promise<void> {
    const show = (status: string) => {
      renderStatus = status;
      changed();
    };
    show(`Rendering ${basename(file)}`);
    const work = renderMovie(timeline, file, timeline.lut);
    renders.push(work.catch(() => undefined));
    await work.then(
      () => show(`Rendered ${basename(file)}`),
      (error: unknown) => {
        show("Failed");
        throw error;
      },
    );
  }

  const lutFolder = join(root, SUPPORT, LUT_DIR);
  return {
    state,
    open,
    importTimeline,
    render,
    renderStatus: () => renderStatus,
    /** Settles once every render that was started has ended. */
    rendered: () => Promise.all(renders),
    refreshLuts(): void {
      const isFolder = statSync(lutFolder, { throwIfNoEntry: false })?.isDirectory();
      const found = isFolder ? readdirSync(lutFolder, { recursive: true }) : [];
      knownLuts = found.map((file) => join(lutFolder, String(file)));
    },
    /** Resolve sets only a LUT that it found in its own folders. */
    takesLut: (path: string): boolean => knownLuts.includes(path),
    addTool: (timeline: ResolveTimeline, tool: string) => change(timeline.tools.push(tool) > 0),
    setLut(timeline: ResolveTimeline, path: string): boolean {
      timeline.lut = path;
      return change(true);
    },
    setRender: (wanted: RenderSettings): boolean => {
      if (!existsSync(wanted.TargetDir) || !statSync(wanted.TargetDir).isDirectory()) return false;
      settings = wanted;
      return true;
    },
    addRender: (): string => {
      const timeline = open();
      if (!timeline || !settings) return "";
      const id = `job-${jobs.size + 1}`;
      jobs.set(id, { timeline, file: join(settings.TargetDir, `${settings.CustomName}.mov`) });
      return id;
    },
    startRender: (id: string): boolean => {
      const job = jobs.get(id);
      if (!job) return false;
      void render(job.timeline, job.file).catch(() => undefined);
      return true;
    },
  };
}
