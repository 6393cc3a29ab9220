/**
 * NAME     edit-studio: the Edit Studio's page, with a stand-in for the main process
 * PURPOSE  Tests of the Studio's parts open the same plan and the same made edit, and use them as a user does.
 * SCOPE    Call useEditStudio at the top of a Chromium test file. `main` says what was asked for, and changes the answers.
 */
import { beforeAll, beforeEach, expect } from "vitest";
import { commands, page as tab, userEvent } from "vitest/browser";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/lib/edit-studio/studio.css";
import type { Studio } from "#bridge/studio/studio.ts";
import { isRecord } from "#page/lib/common/records.ts";
import type { StudioStep } from "#page/lib/common/studio-words.ts";
import { EditStudioShell } from "#page/lib/edit-studio/shell/index.ts";
import type { MadeEditView, StudioState } from "#page/lib/edit-studio/studio-state.ts";

export const PLAN: StudioState = {
  ok: true,
  spec: {
    editor: "finalcut",
    cut: { scope: "full", pauses: true, fillers: true, retakes: true, clarity: "light" },
    shape: { aspect: "source" },
    captions: { look: "clean", names: ["Ann"] },
    motion: { zooms: "punch" },
    sound: { muteWords: ["darn"] },
    outputs: { clips: { count: 2, range: null } },
  },
  ctx: {
    editor: "finalcut",
    file: { name: "Lake.mov" },
    source: { width: 1920, height: 1080, duration_s: 61, fps: "25" },
    kit: null,
  },
  preset: null,
  price: { state: "none", line: null, why: null },
  presets: {
    builtIn: [
      { id: "short", name: "Short and quick" },
      { id: "match-a-video", name: "Match a video" },
    ],
    saved: [],
  },
  plan: null,
};

interface StudioMain {
  /** Null once the edit is closed. */
  state: StudioState | null;
  /** What the page has asked for. */
  asked: string[];
  /** Answers the next change. */
  refusal: object | null;
  /** A change is answered after it. */
  answering: Promise<void> | null;
  /** An Undo ends after it. */
  undoing: Promise<void> | null;
  /** Has the page read the state again. */
  changed: () => void;
  /** The user asks for a step aloud. */
  sayStep: (step: StudioStep) => void;
}
export const main: StudioMain = {
  state: PLAN,
  asked: [],
  refusal: null,
  answering: null,
  undoing: null,
  changed() {},
  sayStep() {},
};

let stills: string[] = [];
/** Each second of this recording has its own grey, so a picture tells its time. */
export let recording = "";

const answer = async (name: string, next: Partial<StudioState> = {}) => {
  main.asked.push(name);
  if (main.state) main.state = { ...main.state, ...next };
  return main.state ?? { ok: false, why: "closed" };
};
const change = async (name: string) => {
  const answered = await answer(name);
  return main.refusal ? { ...answered, ok: false, ...main.refusal } : answered;
};
const bridge: Partial<Studio> = {
  state: () => answer("state"),
  async set(path, value) {
    main.asked.push(`${String(path)}=${JSON.stringify(value)}`);
    if (main.refusal) return { ok: false, ...main.refusal };
    const [part = "", field = ""] = String(path).split(".");
    const old: unknown = main.state && Reflect.get(main.state.spec, part);
    const next = { ...(isRecord(old) ? old : {}), [field]: value };
    if (main.state) main.state = { ...main.state, spec: { ...main.state.spec, [part]: next } };
    await main.answering;
    return main.state;
  },
  preset(id) {
    const style = id === "match-a-video" && { style: { mine: false, reference: "style" } };
    const spec = { ...PLAN.spec, ...style };
    return answer(`preset ${String(id)}`, { preset: { id: String(id) }, spec });
  },
  async price() {
    if (main.refusal) return { ok: false, ...main.refusal };
    const line = "About 73 credits · ready in 3 min";
    return answer("price", { price: { state: "priced", line, why: null } });
  },
  pick: (kind) => answer(`pick ${String(kind)}`),
  stills: async () => ({
    ok: true,
    stills: stills.map((url, at) => ({ url, at_s: 5 + at * 20, width: 16, height: 9 })),
  }),
  logo: async () => ({
    ok: true,
    url: "data:image/png;base64,iVBORw0KGgo=",
    width: 200,
    height: 100,
  }),
  savePreset: (name) => change(`save ${String(name)}`),
  async cancel() {
    main.state = null;
    return { ok: true };
  },
  exportMovie: () => answer("export", { export: { state: "choosing" } }),
  async ask(words) {
    const answered = await change(`ask ${String(words)}`);
    await main.answering;
    return answered;
  },
  async edit(given) {
    const answered = await change(`edit ${JSON.stringify(given)}`);
    await main.answering;
    return answered;
  },
  async undo() {
    await main.undoing;
    const history = { back: null, forward: { version: 2 } };
    return answer("undo", { ...madeState(1), history });
  },
  redo: () => answer("redo", madeState()),
  onChanged: (listener) => void (main.changed = listener),
  onStep: (listener) => void (main.sayStep = listener),
};
const refuse = async () => ({ ok: false, why: "busy" });
const studio = new Proxy(bridge as Studio, {
  get: (known, member) => Reflect.get(known, member) ?? refuse,
});

/** Each test begins with the overview of the plan. */
export function useEditStudio(): void {
  beforeAll(async () => {
    await tab.viewport(1160, 776);
    const still = await commands.makeMedia("-f lavfi -i testsrc2=s=320x180 -frames:v 1 -f mjpeg");
    stills = [still, still].map((url) => url.replace("data:;", "data:image/jpeg;"));
    const movie = await commands.makeMedia(
      "-f lavfi -i color=black:s=64x36:r=25:d=8,format=gray,geq=lum='16+floor(T)*25' -pix_fmt yuv420p -c:v libx264 -g 5 -f mp4",
    );
    recording = URL.createObjectURL(await (await fetch(movie.replace(":;", ":video/mp4;"))).blob());
    document.body.className = "ot";
    document.documentElement.dataset["room"] = "studio";
    startPage();
  });
  beforeEach(async () => {
    show(PLAN);
    await expect.poll(() => document.querySelector("[data-key='part.overview']")).not.toBeNull();
    byKey("part.overview").click();
    main.asked.length = 0;
  });
}

/** Also starts it again, as after a reload. */
export function startPage(): void {
  const mount = document.createElement("main");
  mount.id = "studio";
  document.body.replaceChildren(mount);
  EditStudioShell.start(mount, studio);
}

/** Starts the page again, as in a new window. */
export function reopen(state: StudioState): void {
  sessionStorage.removeItem("edit-studio:conversation");
  main.state = state;
  startPage();
}

export function show(state: StudioState): void {
  main.state = state;
  main.changed();
}

export const span = (start: number, end: number) => ({ start, end });
const word = (w: string, start: number, frame: number) => ({
  w,
  start,
  end: start + 0.4,
  seq: { start: frame },
  trim: true,
});
export const HANDLES = {
  v: 1,
  words: [word("So", 1, 0), word("calm", 1.5, 12), word("like", 2, 25), word("glass", 2.5, 38)],
  cuts: [{ id: "gap", from: 3, to: 6, at: 50, kinds: ["pause"], keep: true }],
  captions: [{ n: 1, start: 1, words: [2, 3] }],
  zooms: [],
  punch_cap: 1,
};

/** An edit of three seconds, of which version 1 can't be changed by hand. */
export function madeState(
  revision = 2,
  spec: object = {},
  more: Partial<MadeEditView> = {},
): StudioState {
  const look = {
    font: "Futura",
    face: "Bold",
    size_pct: 6,
    color: "#FFFFFF",
    place: { edge: "bottom", pct: 8 },
  };
  return {
    ...PLAN,
    mode: "editor",
    export: { state: "idle" },
    history: { back: { version: 1 }, forward: null },
    ask: { busy: false, asked: false },
    edit: {
      id: "lake",
      revision,
      project: `Lake (Ottervale r${revision})`,
      held: [],
      handles: revision === 1 ? null : HANDLES,
      handlesOmitted: null,
      ...("logo" in spec && { logo: { has: true } as const }),
      spec: {
        output: { width: 1920, height: 1080 },
        rate: { num: 25, den: 1 },
        duration: 75,
        media: [{ id: "camera", kind: "video", url: recording }],
        video: [
          { media: "camera", seq: span(0, 25), src: span(25, 50) },
          { media: "camera", seq: span(25, 50), src: span(50, 75) },
          { media: "camera", seq: span(50, 75), src: span(150, 175) },
        ],
        captions: { look, cues: [{ seq: span(25, 50), text: "Like glass" }] },
        ...spec,
      },
      ...more,
    },
  };
}

export async function showMade(revision = 2): Promise<void> {
  show(madeState(revision));
  await expect
    .poll(() => document.querySelector(".ws-tl-bar")?.textContent)
    .toContain(`Version ${revision}`);
}

/** Finds a control by its key, which outlasts a redraw. */
export const byKey = (key: string) =>
  document.querySelector<HTMLElement>(`[data-key="${key}"]`) ?? expect.fail(`no ${key}`);
export const focusedKey = () =>
  document.activeElement instanceof HTMLElement ? document.activeElement.dataset["key"] : null;
export async function press(key: string, keys: string): Promise<void> {
  byKey(key).focus();
  await userEvent.keyboard(keys);
}
export const lastAsked = () => expect.poll(() => main.asked.at(-1));
/** The line for a moment. */
export const said = () => document.querySelector(".ws-said")?.textContent;
/** How many changes made by hand wait for the next version. */
export const waiting = () => document.querySelector(".ws-waiting b")?.textContent;
export const conversation = () =>
  [...document.querySelectorAll(".ws-thread p")].map(({ textContent }) => textContent);
