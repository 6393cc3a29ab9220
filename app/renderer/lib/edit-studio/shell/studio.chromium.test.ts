import { commands, page as tab, userEvent } from "vitest/browser";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "../studio.css";
import type { Studio } from "#bridge/studio/studio.ts";
import { deferred } from "#main/shared/async.ts";
import { isRecord } from "#page/lib/common/records.ts";
import type { StudioStep } from "#page/lib/common/studio-words.ts";
import type { StudioState } from "../studio-state.ts";
import { EditStudioShell } from "./index.ts";

const span = (start: number, end: number) => ({ start, end });
const SPEC = {
  editor: "finalcut",
  cut: { scope: "full", pauses: true, fillers: true, retakes: true, clarity: "light" },
  shape: { aspect: "source" },
  captions: { look: "clean", names: ["Ann"] },
  motion: { zooms: "punch" },
  sound: { muteWords: ["darn"] },
  outputs: { clips: { count: 2, range: null } },
};
const PLAN: StudioState = {
  ok: true,
  spec: SPEC,
  ctx: {
    editor: "finalcut",
    file: { name: "Lake.mov" },
    source: { width: 1920, height: 1080, duration_s: 61, fps: "25" },
    kit: null,
  },
  preset: null,
  price: { state: "none", line: null, why: null },
  presets: { builtIn: [{ id: "short", name: "Short and quick" }], saved: [] },
  plan: null,
};
const LOOK = {
  font: "Futura",
  face: "Bold",
  size_pct: 6,
  color: "#FFFFFF",
  place: { edge: "bottom", pct: 8 },
};

const LOGO = "data:image/png;base64,iVBORw0KGgo=";

/** The main process's part, as far as the page can tell. */
let state: StudioState | null = PLAN;
let changed = () => {};
let sayStep: (step: StudioStep) => void = () => {};
const asked: string[] = [];
let stills: string[] = [];
const answer = async (name: string, next: Partial<StudioState> = {}) => {
  asked.push(name);
  if (state) state = { ...state, ...next };
  return state ?? { ok: false, why: "closed" };
};
/** Answers the next change. */
let refusal: object | null = null;
/** A change is answered after it. */
let answering: Promise<void> | null = null;
/** An Undo ends after it. */
let undoing: Promise<void> | null = null;
const set = async (path: unknown, value: unknown) => {
  asked.push(`${String(path)}=${JSON.stringify(value)}`);
  if (refusal) return { ok: false, ...refusal };
  const [part = "", field = ""] = String(path).split(".");
  const old: unknown = state && Reflect.get(state.spec, part);
  const next = { ...(isRecord(old) ? old : {}), [field]: value };
  if (state) state = { ...state, spec: { ...state.spec, [part]: next } };
  await answering;
  return state;
};
const change = async (name: string) => {
  const answered = await answer(name);
  return refusal ? { ...answered, ok: false, ...refusal } : answered;
};
const priced = { state: "priced", line: "About 73 credits · ready in 3 min", why: null } as const;
const refuse = async () => ({ ok: false, why: "busy" });
const bridge: Studio = {
  state: () => answer("state"),
  set,
  preset: (id) => answer(`preset ${String(id)}`, { preset: { id: String(id) } }),
  price: async () => (refusal ? { ok: false, ...refusal } : answer("price", { price: priced })),
  pick: (kind) => answer(`pick ${String(kind)}`),
  stills: async () => ({
    ok: true,
    stills: stills.map((url, at) => ({ url, at_s: 5 + at * 20, width: 16, height: 9 })),
  }),
  logo: async () => ({ ok: true, url: LOGO, width: 200, height: 100 }),
  saveDefault: refuse,
  savePreset: (name) => change(`save ${String(name)}`),
  deletePreset: refuse,
  cancel: async () => {
    state = null;
    return { ok: true };
  },
  skinRetry: refuse,
  choose: refuse,
  openInFinalCut: refuse,
  exportMovie: () => answer("export", { export: { state: "choosing" } }),
  exportCancel: refuse,
  exportReveal: refuse,
  exportDismiss: refuse,
  async ask(words) {
    const answered = await change(`ask ${String(words)}`);
    await answering;
    return answered;
  },
  bed: refuse,
  async edit(given) {
    const answered = await change(`edit ${JSON.stringify(given)}`);
    await answering;
    return answered;
  },
  async undo() {
    await undoing;
    return answer("undo", {
      ...madeState(1),
      history: { back: null, forward: { version: 2 } },
    });
  },
  redo: () => answer("redo", { ...madeState(), history: { back: { version: 1 }, forward: null } }),
  onChanged: (listener) => {
    changed = listener;
  },
  onStep: (listener) => {
    sayStep = listener;
  },
};

const byKey = (key: string) =>
  document.querySelector<HTMLElement>(`[data-key="${key}"]`) ?? expect.fail(`no ${key}`);
const focusedKey = () =>
  document.activeElement instanceof HTMLElement ? document.activeElement.dataset["key"] : null;
const press = async (key: string, keys: string) => {
  byKey(key).focus();
  await userEvent.keyboard(keys);
};
const lastAsked = () => expect.poll(() => asked.at(-1));

/** Each second of this recording has its own grey, so a picture tells its time. */
let recording = "";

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
  const mount = document.createElement("main");
  mount.id = "studio";
  document.body.replaceChildren(mount);
  EditStudioShell.start(mount, bridge);
});
beforeEach(async () => {
  state = PLAN;
  changed();
  await expect.poll(() => document.querySelector("[data-key='part.overview']")).not.toBeNull();
  byKey("part.overview").click();
  asked.length = 0;
});

test("a plan's rows change their fields by mouse and by keys", async () => {
  byKey("part.cuts").click();
  expect(focusedKey()).toBe("part.cuts");
  byKey("cuts.pauses").click();
  await lastAsked().toBe("cut.pauses=false");
  await expect.poll(focusedKey).toBe("cuts.pauses");
  expect(byKey("cuts.pauses").ariaChecked).toBe("false");

  await press("part.cuts", "{ArrowDown}");
  expect(focusedKey()).toBe("part.captions");
  const chosen = document.querySelector<HTMLElement>(".ws-tile[aria-checked=true]");
  chosen?.focus();
  await userEvent.keyboard("{ArrowRight}");
  await lastAsked().toMatch(/^captions.look=/);
  await expect
    .poll(() => document.querySelector<HTMLElement>(".ws-tile[aria-checked=true]")?.dataset["key"])
    .toBe(focusedKey());
});

test("the strip of caption looks follows a look that was chosen in words", async () => {
  byKey("part.captions").click();
  state = { ...PLAN, spec: { ...SPEC, captions: { look: "classic-yellow" } } };
  changed();
  const chosen = () => document.querySelector(".ws-tile[aria-checked=true]");
  await expect.poll(() => chosen()?.textContent).toContain("yellow");
  const strip = chosen()?.closest(".ws-gallery")?.getBoundingClientRect();
  const tile = chosen()?.getBoundingClientRect();
  expect(tile?.left).toBeGreaterThanOrEqual(strip?.left ?? NaN);
  expect(tile?.right).toBeLessThanOrEqual(strip?.right ?? NaN);
});

test("the switch that takes a hold away stays under the pointer", async () => {
  byKey("part.music").click();
  const held = () => document.querySelector(".ws-held")?.textContent;
  const top = () => byKey("music.on").getBoundingClientRect().top;
  expect(held()).toContain("turn the music on first");
  const before = top();
  state = { ...PLAN, spec: { ...SPEC, sound: { music: { on: true } } } };
  changed();
  await expect.poll(held).toBe("");
  expect(top()).toBe(before);
  byKey("part.sound").click();
  expect(held()).toBeUndefined();
});

test("a long reason for a hold is shown whole", async () => {
  byKey("part.colour").click();
  const held = document.querySelector(".ws-held");
  expect(held?.textContent.length).toBeGreaterThan(60);
  expect(held?.scrollHeight).toBe(held?.clientHeight);
});

test("a list of words and a stretch are typed", async () => {
  byKey("part.sound").click();
  const words = () =>
    document.querySelector<HTMLElement>("[data-key^='sound.'][aria-label^='Add to']");
  if (!words()) document.querySelector<HTMLElement>(".ws-more")?.click();
  words()?.focus();
  await userEvent.keyboard("Darn{Enter}");
  expect(words()?.ariaInvalid).toBe("true");
  await userEvent.keyboard(", heck{Enter}");
  await lastAsked().toBe('sound.muteWords=["darn","heck"]');
  await expect.poll(() => document.querySelectorAll(".ws-tags > span").length).toBe(2);

  byKey("part.clips").click();
  const from = () => document.querySelector<HTMLElement>("[data-key$='.from']");
  if (!from()) document.querySelector<HTMLElement>(".ws-more")?.click();
  from()?.focus();
  await userEvent.keyboard("0:10{Tab}0:30{Enter}");
  await lastAsked().toBe('outputs.clips.range={"fromS":10,"toS":30}');
});

test("a field in use stays, with its words, when the answer to the one above adds a row", async () => {
  const withTexts = (...texts: object[]) => {
    state = { ...PLAN, spec: { ...SPEC, texts } };
    changed();
  };
  byKey("part.titles").click();
  withTexts();
  await expect.poll(() => document.querySelector("[data-key='titles.overlay']")).not.toBeNull();
  byKey("titles.overlay").focus();
  await userEvent.keyboard("Kit");
  withTexts({ kind: "headline", text: "Three knots", fromS: 0, toS: 3 });
  await expect.poll(() => byKey("titles.headline")).toHaveProperty("value", "Three knots");
  await userEvent.keyboard(" list");
  expect([focusedKey(), byKey("titles.overlay")]).toEqual([
    "titles.overlay",
    expect.objectContaining({ value: "Kit list" }),
  ]);
});

function openWords(): HTMLElement {
  byKey("part.sound").click();
  if (!document.querySelector("[data-key='sound.muteWords']"))
    document.querySelector<HTMLElement>(".ws-more")?.click();
  return byKey("sound.muteWords");
}

/** The page shows the new list. */
const emptied = () => expect.poll(() => byKey("sound.muteWords")).toHaveProperty("value", "");

test("typed words are kept when another is removed, and when they are refused", async () => {
  const words = () => byKey("sound.muteWords");
  openWords().focus();
  await userEvent.keyboard("heck");
  await userEvent.click(byKey("sound.muteWords.remove.0"));
  await lastAsked().toBe('sound.muteWords=["heck"]');

  refusal = { why: "bad-value" };
  words().focus();
  await userEvent.keyboard("oh my{Enter}");
  await expect.poll(said).toBe("I couldn’t keep that choice");
  expect(words()).toHaveProperty("value", "oh my");
  refusal = null;
  await userEvent.keyboard("{Escape}");
});

test("closing the window by its keys or its title bar keeps what is being typed", async () => {
  openWords().focus();
  await userEvent.keyboard("drat");
  window.dispatchEvent(new Event("beforeunload"));
  await lastAsked().toBe('sound.muteWords=["darn","drat"]');
  await emptied();

  openWords().focus();
  await userEvent.keyboard("heck");
  const keys = { key: "w", ctrlKey: true, bubbles: true, cancelable: true };
  byKey("sound.muteWords").dispatchEvent(new KeyboardEvent("keydown", keys));
  await expect.poll(() => state).toBeNull();
  expect(asked.at(-1)).toBe('sound.muteWords=["darn","drat","heck"]');
});

test("closing the window keeps what was typed while the change before it is unanswered", async () => {
  const answered = deferred<void>();
  answering = answered.promise;
  openWords();
  byKey("sound.muteWords.remove.0").click();
  byKey("sound.muteWords").focus();
  await userEvent.keyboard("blast");
  window.dispatchEvent(new Event("beforeunload"));
  expect(asked.slice(-2)).toEqual(["sound.muteWords=[]", 'sound.muteWords=["blast"]']);
  answering = null;
  answered.resolve();
  await emptied();
  expect(asked.at(-2)).toBe("sound.muteWords=[]"); // nothing is sent twice
});

test("a preset that there is no room for isn't blamed on its name", async () => {
  const menu = byKey("preset.menu");
  if (menu instanceof HTMLSelectElement) await userEvent.selectOptions(menu, "save");
  refusal = { why: "full" };
  await userEvent.keyboard("Mine{Enter}");
  await expect.poll(said).toMatch(/^You can’t keep more presets/);
  refusal = null;
  await userEvent.keyboard("{Escape}");
});

test("the price is asked once, and every redraw keeps what is being typed", async () => {
  byKey("footer.show-plan").click();
  byKey("footer.show-plan").click();
  await expect
    .poll(() => document.querySelector(".ws-price")?.textContent)
    .toBe("About 73 creditsready in 3 min");
  expect(asked.filter((one) => one === "price")).toHaveLength(1);

  const menu = byKey("preset.menu");
  if (menu instanceof HTMLSelectElement) await userEvent.selectOptions(menu, "save");
  await userEvent.keyboard("My ok{ArrowLeft}{ArrowLeft}");
  changed();
  await lastAsked().toBe("state");
  await expect.poll(focusedKey).toBe("preset.name");
  const ofInputMethod = new KeyboardEvent("keydown", { key: "Escape", isComposing: true });
  document.activeElement?.dispatchEvent(ofInputMethod);
  await userEvent.keyboard("lo{Enter}"); // the caret is where it was
  await lastAsked().toBe("save My look");
});

test("a price that is refused says why", async () => {
  const line = "Edit Studio is off.";
  refusal = { why: "studio-off", line };
  byKey("footer.show-plan").click();
  await expect.poll(() => document.querySelector(".ws-said")?.textContent).toBe(line);
  refusal = null;
});

test("“Show the edit” works no price out", async () => {
  const price = () => document.querySelector(".ws-price")?.textContent;
  if (state) state = { ...state, price: { state: "made", line: null, why: null } };
  changed();
  await expect.poll(price).toBe("This edit is made");
  asked.length = 0;
  byKey("footer.show-plan").click();
  expect(price()).toBe("Opening the edit…");
  await lastAsked().toBe("price");
});

const MADE: Partial<StudioState> = {
  mode: "editor",
  export: { state: "idle" },
  history: { back: { version: 1 }, forward: null },
  ask: { busy: false, asked: false },
};
const word = (w: string, start: number, frame: number) => ({
  w,
  start,
  end: start + 0.4,
  seq: { start: frame },
  trim: true,
});
const HANDLES = {
  v: 1,
  words: [word("So", 1, 0), word("calm", 1.5, 12), word("like", 2, 25), word("glass", 2.5, 38)],
  cuts: [{ id: "gap", from: 3, to: 6, at: 50, kinds: ["pause"], keep: true }],
  captions: [{ n: 1, start: 1, words: [2, 3] }],
  zooms: [],
  punch_cap: 1,
};
const madeState = (revision = 2, more: object = {}, id = "lake"): StudioState => ({
  ...PLAN,
  ...MADE,
  edit: {
    id,
    revision,
    project: `Lake (Ottervale r${revision})`,
    held: [],
    handles: revision === 1 ? null : HANDLES,
    handlesOmitted: null,
    ...("logo" in more && { logo: { has: true } as const }),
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
      captions: { look: LOOK, cues: [{ seq: span(25, 50), text: "Like glass" }] },
      ...more,
    },
  },
});

/** The recording's second that the picture shows. */
function secondShown(): number {
  const video = document.querySelector<HTMLVideoElement>("video.is-shown");
  return video && video.readyState >= 2 && !video.seeking ? secondIn(video) : -1;
}

function secondIn(picture: CanvasImageSource): number {
  const context = new OffscreenCanvas(1, 1).getContext("2d");
  if (!context) return -1;
  context.drawImage(picture, 0, 0, 1, 1);
  const luma = (context.getImageData(0, 0, 1, 1).data[0] ?? 0) * (219 / 255);
  return Math.round(luma / 25);
}

/** A title or a caption stands over the picture. */
function hasText(): boolean {
  const canvas = document.querySelector<HTMLCanvasElement>(".ws-movie-text");
  if (!canvas) return false;
  const pixels = canvas.getContext("2d")?.getImageData(0, 0, canvas.width, canvas.height).data;
  return pixels?.some((value) => value > 0) === true;
}

test("a made edit plays cut to cut, and shows the frame that it names", async () => {
  state = madeState();
  changed();
  await expect.poll(secondShown).toBe(1);
  byKey("preview.next").click();
  await expect.poll(secondShown).toBe(2);
  await expect.poll(hasText).toBe(true);
  byKey("preview.next").click();
  await expect.poll(secondShown).toBe(6);
  expect(hasText()).toBe(false);
  expect(document.querySelector(".ws-time b")?.textContent).toBe("00:00:02:00");
  byKey("preview.prev").click();
  byKey("preview.prev").click();
  await expect.poll(secondShown).toBe(1);

  byKey("preview.play").click();
  changed(); // a redraw doesn't interrupt it
  await expect.poll(() => document.querySelector(".ws-time b")?.textContent).toBe("00:00:02:24");
  await expect.poll(secondShown).toBe(6);
  await expect.poll(() => byKey("preview.play").ariaLabel).toBe("Play your edit");
});

test("a separate recording that is the voice is heard in place of the camera", async () => {
  const sound = await commands.makeMedia("-f lavfi -i sine=duration=12 -f wav");
  const recorder = URL.createObjectURL(await (await fetch(sound)).blob());
  const play = vi.spyOn(HTMLMediaElement.prototype, "play");
  state = madeState(2, {
    media: [
      { id: "camera", kind: "video", url: recording },
      { id: "recorder", kind: "audio", url: recorder },
    ],
    audio: [{ media: "recorder", seq: span(0, 75), src: span(200, 275) }],
  });
  changed();
  await expect.poll(secondShown).toBe(1);
  byKey("preview.play").click();
  const heard = () =>
    play.mock.contexts
      .filter((it) => it instanceof HTMLAudioElement)
      .find(({ src }) => src === recorder);
  await expect.poll(() => heard()?.currentTime).toBeGreaterThan(8);
  expect(document.querySelector<HTMLVideoElement>("video.is-shown")?.muted).toBe(true);
  byKey("preview.play").click();
  await expect.poll(() => heard()?.paused).toBe(true);
  play.mockRestore();
});

test("the last version's picture stays until the next version has its own", async () => {
  state = madeState(3);
  changed();
  await expect.poll(secondShown).toBe(1);
  byKey("preview.next").click();
  await expect.poll(secondShown).toBe(2);
  const kept = () => document.querySelector<HTMLCanvasElement>("canvas.ws-picture:not([hidden])");
  // Called after the redraw, before any event of the new version's recording.
  const whileLoading = new Promise<number>((resolve) => {
    const observer = new MutationObserver(() => {
      const picture = kept();
      if (!picture) return;
      observer.disconnect();
      resolve(secondIn(picture));
    });
    observer.observe(document.body, { childList: true, subtree: true });
  });
  state = madeState(4);
  changed();
  expect(await whileLoading).toBe(2);
  await expect.poll(kept).toBeNull();
  await expect.poll(secondShown).toBe(1);
});

test("the picture is pushed in towards its anchor, as in the movie", async () => {
  const zoom = { constant: 1.5, anchor: { x: 0.2, y: 0.5 } };
  const video = [{ media: "camera", seq: span(0, 75), src: span(25, 100), zoom }];
  state = madeState(2, { video });
  changed();
  const place = () => {
    const [frame, picture] = [".ws-frame", "video.is-shown"].map((it) =>
      document.querySelector(it)?.getBoundingClientRect(),
    );
    if (!frame || !picture) return null;
    const shares = [picture.x - frame.x, picture.y - frame.y, picture.width, picture.height];
    return shares.map((length, at) => (length / (at % 2 ? frame.height : frame.width)).toFixed(2));
  };
  // The anchor would stand in the middle, but the picture's left edge stops at the frame's.
  await expect.poll(place).toEqual(["0.00", "-0.25", "1.50", "1.50"]);
});

test("the logo stands over the still of an edit whose recording is out of reach", async () => {
  state = madeState(2, {
    media: [
      { id: "camera", kind: "video" },
      { id: "mark", kind: "image" },
    ],
    logo: { media: "mark", corner: "top-left", width_pct: 10, opacity: 0.9 },
  });
  changed();
  const width = (it: string) => document.querySelector(it)?.getBoundingClientRect().width ?? NaN;
  await expect.poll(() => width(".ws-logo") / width(".ws-frame")).toBeCloseTo(108 / 1920, 2);
  state = { ...state, spec: { ...SPEC, shape: { aspect: "9:16" } } };
  changed();
  await expect.poll(() => document.querySelector(".ws-logo")).toBeNull();
});

test("a recording that can't be played is told of, and tried again", async () => {
  const url = URL.createObjectURL(new Blob(["no movie"]));
  state = madeState(2, { media: [{ id: "camera", kind: "video", url }] });
  changed();
  const video = () => document.querySelector<HTMLVideoElement>("video.is-shown");
  await expect.poll(() => video()?.error).toBeTruthy();
  let tries = 0;
  video()?.addEventListener("loadstart", () => void (tries += 1));
  for (const count of [1, 2]) {
    byKey("preview.play").click();
    await expect.poll(() => tries).toBe(count);
    await expect.poll(said).toBe("Your recording can’t be played just now");
    await expect.poll(() => byKey("preview.play").ariaLabel).toBe("Play your edit");
  }
});

async function showMade(revision = 2): Promise<void> {
  state = madeState(revision);
  changed();
  await expect
    .poll(() => document.querySelector(".ws-tl-bar")?.textContent)
    .toContain(`Version ${revision}`);
}
/** Starts the page again, as in a new window. */
function reopen(next: StudioState): void {
  sessionStorage.removeItem("edit-studio:conversation");
  state = next;
  startAgain();
}
function startAgain(): void {
  const again = document.createElement("main");
  document.querySelector("#studio")?.replaceWith(again);
  again.id = "studio";
  EditStudioShell.start(again, bridge);
}
const waiting = () => document.querySelector(".ws-waiting b")?.textContent;
const said = () => document.querySelector(".ws-said")?.textContent;
const conversation = () =>
  [...document.querySelectorAll(".ws-thread p")].map(({ textContent }) => textContent);

test("a clip is trimmed by hand, and waits until the change is taken", async () => {
  await showMade();
  await press("tl.clip-0", "{ArrowRight}{Enter}");
  expect(focusedKey()).toBe("tl.clip-1");
  await press("hand.end.earlier", "{Enter}");
  expect(waiting()).toBe("1 change");
  expect(byKey("hand.end.earlier").ariaDisabled).toBe("true"); // the clip keeps a word

  refusal = { why: "changing", line: "One change at a time." };
  byKey("hand.make").click();
  await expect.poll(said).toBe("One change at a time.");
  expect(waiting()).toBe("1 change");
  expect(focusedKey()).toBe("hand.make");

  refusal = null;
  byKey("hand.make").click();
  await expect.poll(waiting).toBeUndefined();
  expect(asked.at(-1)).toMatch(/^edit .*"cut_words","first":3,"last":3.*"base":2/);
  expect(focusedKey()).toBe("tl.clip-1");
  await userEvent.keyboard("{Escape}");
  expect(document.querySelector("[data-key='hand.end.earlier']")).toBeNull();
  expect(focusedKey()).toBe("tl.clip-1");

  // The user says no to its price.
  state = { ...madeState(), ask: { busy: false, asked: true, left: true } };
  changed();
  await expect.poll(waiting).toBe("1 change");
  expect(conversation().at(-1)).toMatch(/^Your edit is as it was/);
  byKey("hand.discard").click();
  changed();
  await lastAsked().toBe("state");
  expect(waiting()).toBeUndefined();
});

test("a caption's words are refused in place, and taken when its item is left", async () => {
  await showMade();
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like");
  changed(); // a redraw keeps what is typed
  await lastAsked().toBe("state");
  await userEvent.keyboard("{Enter}");
  expect(byKey("hand.words").ariaInvalid).toBe("true");
  await userEvent.keyboard(" grass");
  byKey("part.cuts").click();
  expect(waiting()).toBe("1 change");

  // An ask would make a version without them.
  await press("ask.field", "Warmer{Enter}");
  await expect.poll(said).toBe("Make or discard your own changes first");
  byKey("history.undo").click();
  expect(said()).toBe("Took back your last change");
  expect(waiting()).toBeUndefined();
  expect(byKey("hand.words")).toHaveProperty("value", "like glass");
  expect(byKey("ask.field")).toHaveProperty("value", "Warmer");
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
});

test("“Make version” shows the refused words of a caption that was left", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like");
  byKey("part.cuts").click();
  byKey("hand.make").click();
  expect(focusedKey()).toBe("hand.words");
  expect(byKey("hand.words").ariaInvalid).toBe("true");
  byKey("footer.export").click();
  const sheet = document.querySelector("[role=dialog]");
  expect(sheet?.textContent).toContain("1 change and your new caption words aren’t made yet");
  byKey("export.close").click();
  await press("hand.words", "{Escape}");
  expect(waiting()).toBe("1 change");
});

test("“Make version” sends the changes that leave no room for a caption's words, and keeps those", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like grass{Enter}");
  expect(document.querySelector(".ws-rows .ws-sub")?.textContent).toMatch(
    /Make the version first$/,
  );
  byKey("hand.make").click();
  await expect.poll(waiting).toBeUndefined();
  expect(asked.at(-1)).toMatch(/^edit /);
  state = { ...madeState(), ask: { busy: true, asked: false, change: "waiting" } };
  changed();
  await expect.poll(() => byKey("ask.field")).toHaveProperty("ariaDisabled", "true");
  byKey("part.cuts").click();
  byKey("tl.caption-1").click();
  expect(byKey("hand.words")).toHaveProperty("value", "Like grass");

  // The user says no to the price.
  state = { ...madeState(), ask: { busy: false, asked: true, left: true } };
  changed();
  await expect.poll(waiting).toBe("1 change");
  await press("hand.words", "{Escape}");
  byKey("hand.discard").click();
});

test("words typed into a caption are not dropped in silence when another version comes", async () => {
  await showMade();
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like gr");
  await showMade(1);
  expect(conversation().at(-1)).toBe("Your own changes were for version 2. Make them again here.");
});

test("changes by hand go on waiting when a version comes that was asked for aloud", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  byKey("tl.gap").click();
  await press("hand.bring-back", "{Enter}");
  expect(waiting()).toBe("2 changes");
  const { edit } = madeState(7);
  const handles = { ...HANDLES, cuts: [] };
  state = { ...madeState(7), ...(edit && { edit: { ...edit, handles } }) };
  changed();
  await expect
    .poll(() => conversation().at(-1))
    .toMatch(/^1 of your own changes didn’t fit version 7/);
  expect(waiting()).toBe("1 change");
  byKey("hand.make").click();
  await expect.poll(() => asked.at(-1)).toMatch(/^edit .*"base":7/);
});

test("changes by hand that another change took the place of wait again, also in its version", async () => {
  await showMade(8);
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  byKey("hand.make").click();
  await expect.poll(waiting).toBeUndefined();
  state = { ...madeState(8), ask: { busy: false, asked: true, replaced: true } };
  changed();
  await lastAsked().toBe("state");
  await showMade(9);
  expect(waiting()).toBe("1 change");
  byKey("hand.discard").click();
});

test("Ctrl+Z and Ctrl+Y step between the versions", async () => {
  await showMade();
  await press("part.cuts", "{Control>}z{/Control}");
  await expect.poll(said).toBe("Back to version 1");
  await userEvent.keyboard("{Control>}y{/Control}");
  await expect.poll(said).toBe("Forward to version 2");
});

test("“undo that” and “redo”, typed to Moxel, step between the versions, and are no priced change", async () => {
  await showMade();
  await press("ask.field", "Undo that.{Enter}");
  await expect.poll(said).toBe("Back to version 1");
  expect([focusedKey(), byKey("ask.field")]).toMatchObject(["ask.field", { value: "" }]);
  await press("ask.field", "redo{Enter}");
  await expect.poll(said).toBe("Forward to version 2");
  expect(asked.filter((name) => name.startsWith("ask "))).toEqual([]);
});

test("Ctrl+Z takes back what was changed by hand, a press at a time, before it shows another version", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.later", "{Enter}{Enter}");
  await press("tl.gap", "{Enter}");
  await press("hand.bring-back", "{Enter}"); // in place of the longer clip
  const undo = async () => {
    await userEvent.keyboard("{Control>}z{/Control}");
    return [waiting(), focusedKey()];
  };
  expect(focusedKey()).toBe("hand.make");
  expect(await undo()).toEqual(["1 change", "hand.make"]);
  expect(await undo()).toEqual(["1 change", "hand.make"]);
  expect(await undo()).toEqual([undefined, "tl.clip-1"]);
  expect(asked).not.toContain("undo");
  await undo();
  await expect.poll(said).toBe("Back to version 1");
});

test("“undo that”, said aloud, first takes back a change that waits, and says when nothing is left", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.later", "{Enter}");
  sayStep("undo");
  expect([waiting(), asked]).toEqual([undefined, expect.not.arrayContaining(["undo"])]);
  sayStep("undo");
  await expect.poll(said).toBe("Back to version 1");
  sayStep("undo");
  expect(said()).toBe("There’s nothing to undo");
});

test("“export it”, said aloud or typed to Moxel, brings the Export sheet up", async () => {
  await showMade();
  sayStep("export");
  expect(focusedKey()).toBe("export.codec.0");
  await userEvent.keyboard("{Escape}");
  await press("ask.field", "Export it.{Enter}");
  expect(focusedKey()).toBe("export.codec.0");
  expect(asked.filter((name) => name.startsWith("ask "))).toEqual([]);
  await userEvent.keyboard("{Escape}");
});

test("“play it” and “put it in Final Cut”, said aloud or typed to Moxel, press the Studio's own buttons", async () => {
  await showMade();
  const playing = () => byKey("preview.play").ariaLabel;
  const before = playing();
  sayStep("play");
  expect(playing()).not.toBe(before);
  sayStep("play");
  expect(playing()).not.toBe(before);
  sayStep("pause");
  expect(playing()).toBe(before);
  await press("ask.field", "put this edit into my project{Enter}");
  expect(said()).toBe("Export this edit as a movie to use it in another app");
  expect(asked.filter((name) => name.startsWith("ask "))).toEqual([]);
});

test("an Undo that takes long leaves the keys to the question, and its button in its place", async () => {
  await showMade();
  const undone = deferred<void>();
  undoing = undone.promise;
  const place = byKey("history.undo").getBoundingClientRect().x;
  byKey("history.undo").focus();
  byKey("history.undo").click();
  await press("ask.field", "Sho");
  undone.resolve();
  await expect.poll(said).toBe("Back to version 1");
  await userEvent.keyboard("rter");
  expect(byKey("ask.field")).toHaveProperty("value", "Shorter");
  expect(byKey("history.redo").getBoundingClientRect().x).toBeGreaterThan(place);
  expect(byKey("history.undo").getBoundingClientRect().x).toBe(place);
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
});

test.each([
  {
    by: "its keys",
    close: async () => {
      const keys = { key: "w", ctrlKey: true, bubbles: true, cancelable: true };
      byKey("hand.words").dispatchEvent(new KeyboardEvent("keydown", keys));
      await expect.poll(() => state).toBeNull();
    },
  },
  { by: "its title bar", close: () => window.dispatchEvent(new Event("beforeunload")) },
])("closing the window by $by keeps the words typed into a caption", async ({ close }) => {
  await showMade();
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like grass");
  await close();
  reopen(madeState());
  await expect.poll(waiting).toBe("1 change");
  byKey("hand.discard").click();
});

test("a refused ask gives the words back, and the conversation outlasts a new version", async () => {
  await showMade();
  refusal = { why: "unavailable" };
  await press("ask.field", "Make it{Shift>}{Enter}{/Shift}warmer{Enter}");
  await expect.poll(() => conversation().at(-1)).toMatch(/^Moxel couldn’t answer/);
  expect(asked).toContain("ask Make it warmer");
  expect(byKey("ask.field")).toHaveProperty("value", "Make it\nwarmer");

  refusal = null;
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => conversation().at(-1)).toBe("Moxel has your change on its card");
  await userEvent.keyboard("And then");
  state = { ...madeState(), ask: { busy: false, asked: true, left: true } };
  changed();
  await expect.poll(() => conversation().at(-1)).toBe("Your edit is as it was.");
  await showMade(5); // newer than any version that was shown
  expect(conversation().slice(-3)).toEqual([
    "Moxel has your change on its card",
    "Your edit is as it was.",
    "Version 5 is ready.",
  ]);

  // as after a reload of the page
  startAgain();
  await expect.poll(() => conversation().at(-1)).toBe("Version 5 is ready.");
  expect(byKey("ask.field")).toHaveProperty("value", "And then");
});

test("behind the Export sheet nothing can be reached, and Escape puts it down", async () => {
  state = madeState();
  changed();
  await expect.poll(() => document.querySelector("[data-key='footer.export']")).not.toBeNull();
  byKey("footer.export").click();
  expect(focusedKey()).toBe("export.codec.0");
  expect(document.querySelectorAll(".ws > :not([inert])")).toHaveLength(1);
  await userEvent.keyboard("{Escape}");
  expect(document.querySelector("[role=dialog]")).toBeNull();
  expect(focusedKey()).toBe("footer.export");
});

test("the Export sheet offers to make the words typed into a caption a version first", async () => {
  await showMade();
  byKey("tl.caption-1").click();
  await press("hand.words", "{Control>}a{/Control}Like grass");
  byKey("footer.export").click();
  expect(document.querySelector("[role=dialog]")?.textContent).toContain("1 change isn’t made yet");
  byKey("export.make").click();
  await expect.poll(waiting).toBeUndefined();
  expect(asked.at(-1)).toMatch(/^edit .*"base":2/);
  expect(document.querySelector("[role=dialog]")).toBeNull();
});

test("a redraw while a button is held down loses no click", async () => {
  await showMade();
  const button = byKey("part.sound");
  button.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  asked.length = 0;
  changed();
  await lastAsked().toBe("state");
  expect(byKey("part.sound")).toBe(button);
  button.click();
  expect(byKey("part.sound").ariaCurrent).toBe("true");
});

test("an edit that can't be read says so, also to a screen reader", async () => {
  state = { ...madeState(), edit: null, editWhy: "unavailable" };
  changed();
  await expect.poll(() => document.querySelector("h1")?.textContent).toMatch(/can’t be read/);
  expect(document.querySelector("[role=status]")?.textContent).toBe(
    "This edit can’t be read just now. Check your connection, then try again.",
  );
});

test("a closed edit says so", async () => {
  byKey("footer.cancel").click();
  await expect
    .poll(() => document.querySelector("#studio")?.textContent)
    .toContain("This edit is closed");
});

test("changes made by hand outlast the window, each with its own edit", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  expect(waiting()).toBe("1 change");

  reopen(madeState(2, {}, "pond"));
  await expect.poll(() => document.querySelector(".ws-tl-bar")).not.toBeNull();
  expect(waiting()).toBeUndefined();
  reopen(madeState());
  await expect.poll(waiting).toBe("1 change");

  byKey("hand.make").click();
  await expect.poll(waiting).toBeUndefined();
  reopen({ ...madeState(), ask: { busy: false, asked: false, left: true } }); // declined meanwhile
  await expect.poll(waiting).toBe("1 change");

  reopen(madeState(3));
  await expect.poll(() => conversation().at(-1)).toMatch(/^Your own changes were for version 2/);
  expect(waiting()).toBeUndefined();
  reopen(madeState());
  await expect.poll(() => document.querySelector(".ws-tl-bar")).not.toBeNull();
  expect(waiting()).toBeUndefined();
});

test("a question that was not sent outlasts the window", async () => {
  await showMade();
  await press("ask.field", "{Control>}a{/Control}Make it warmer");
  reopen(madeState());
  await expect.poll(() => byKey("ask.field")).toHaveProperty("value", "Make it warmer");
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
  reopen(madeState());
  await expect.poll(() => byKey("ask.field")).toHaveProperty("value", "");
});

test("a question that was not sent stays with its edit when another opens in the window", async () => {
  await showMade();
  await press("ask.field", "{Control>}a{/Control}Make it warmer");
  const show = (edit: string) => {
    state = madeState(2, {}, edit);
    changed();
    return expect.poll(() => byKey("ask.field"));
  };
  await show("pond").toHaveProperty("value", "");
  await show("lake").toHaveProperty("value", "Make it warmer");
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
});

test.each([
  {
    name: "refused after another edit has opened goes back to its own edit",
    end: { why: "closed", line: "No internet." },
    told: "No internet.",
    words: "Make it warmer",
  },
  {
    name: "taken after another edit has opened does not come back",
    end: { why: "closed", taken: true },
    told: "Moxel has your change on its card",
    words: "",
  },
])("a question that is $name", async ({ end, told, words }) => {
  await showMade();
  const answered = deferred<void>();
  answering = answered.promise;
  refusal = end;
  await press("ask.field", "{Control>}a{/Control}Make it warmer{Enter}");
  const show = (edit: string) => {
    state = madeState(2, {}, edit);
    changed();
    return expect.poll(() => byKey("ask.field"));
  };
  await show("pond").toHaveProperty("value", "");
  answered.resolve();
  refusal = null;
  answering = null;
  await expect.poll(() => document.body.textContent).toContain(told);
  expect(byKey("ask.field")).toHaveProperty("value", "");
  await show("lake").toHaveProperty("value", words);
  await press("ask.field", "{Control>}a{/Control}{Backspace}");
});

test("changes whose price was being asked when the window closed wait only if they were refused", async () => {
  await showMade();
  byKey("tl.clip-1").click();
  await press("hand.end.earlier", "{Enter}");
  answering = new Promise(() => {}); // the page closes first
  byKey("hand.make").click();
  const ask = { busy: true, asked: false, change: "asking" } as const;
  reopen({ ...madeState(), ask });
  await expect.poll(() => byKey("ask.field")).toHaveProperty("placeholder", "Asking Moxel…");
  expect(waiting()).toBeUndefined();
  state = madeState();
  changed();
  await expect.poll(waiting).toBe("1 change");

  byKey("hand.make").click();
  reopen(madeState(3));
  answering = null;
  await expect.poll(() => document.querySelector(".ws-tl-bar")?.textContent).toContain("Version 3");
  expect(conversation().join()).not.toContain("Your own changes");
});
