import { userEvent } from "vitest/browser";
import { beforeAll, beforeEach, expect, test } from "vitest";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "../studio.css";
import type { Studio } from "#bridge/studio/studio.ts";
import { EditStudioShell } from "./index.ts";

const span = (start: number, end: number) => ({ start, end });
const word = (w: string, start: number, frame?: number) => ({
  w,
  start,
  end: start + 0.4,
  ...(frame !== undefined && { seq: { start: frame } }),
  trim: true,
  punch: true,
});
/** "Like glass. (a pause) Um, gonna sail", without the pause and the "um". */
const HANDLES = {
  v: 1,
  words: [
    word("Like", 0, 0),
    word("glass.", 0.5, 12),
    word("Um,", 3),
    word("gonna", 4, 25),
    word("sail", 4.5, 37),
  ],
  cuts: [
    { id: "pause", from: 1, to: 3, at: 25, kinds: ["pause"], keep: true },
    { id: "filler", from: 3, to: 4, at: 25, words: [2, 2], kinds: ["filler"], keep: true },
  ],
  captions: [
    { n: 1, start: 0, words: [0, 1] },
    { n: 2, start: 1, words: [3, 4] },
  ],
  zooms: [],
  punch_cap: 1,
};
const STATE = {
  ok: true,
  mode: "editor",
  spec: { cut: {}, captions: { look: "clean" } },
  ctx: { editor: "finalcut", kit: null },
  preset: null,
  price: { state: "none", line: null, why: null },
  presets: { builtIn: [], saved: [] },
  plan: null,
  export: { state: "idle" },
  history: { back: { version: 1 }, forward: null },
  ask: { busy: false, asked: false },
  edit: {
    id: "talk",
    revision: 2,
    project: "Talk",
    held: [],
    handles: HANDLES,
    handlesOmitted: null,
    spec: {
      output: { width: 1920, height: 1080 },
      rate: { num: 25, den: 1 },
      duration: 50,
      media: [],
      video: [
        { media: "camera", seq: span(0, 25), src: span(0, 25) },
        { media: "camera", seq: span(25, 50), src: span(100, 125) },
      ],
      captions: {
        cues: [
          { seq: span(0, 25), text: "Like glass." },
          { seq: span(25, 50), text: "gonna sail" },
        ],
      },
    },
  },
};

const byKey = (key: string) =>
  document.querySelector<HTMLElement>(`[data-key="${key}"]`) ?? expect.fail(`no ${key}`);

beforeAll(() => {
  document.body.className = "ot";
  document.documentElement.dataset["room"] = "studio";
  const mount = document.createElement("main");
  mount.id = "studio";
  document.body.replaceChildren(mount);
  const refuse = async () => ({ ok: false, why: "unavailable" });
  const given = { state: async () => STATE, onChanged: () => {}, onStep: () => {} };
  const studio = new Proxy(given, { get: (own, name) => Reflect.get(own, name) ?? refuse });
  EditStudioShell.start(mount, studio as unknown as Studio);
});
beforeEach(async () => {
  await expect.poll(() => document.querySelector(".ws-tl-bar")?.textContent).toContain("Version 2");
});

const type = async (words: string) => {
  byKey("hand.words").focus();
  await userEvent.keyboard(`{Control>}a{/Control}${words}`);
};

test("a correction that a caption can't take isn't lost when the user goes on to the next one", async () => {
  byKey("tl.caption-2").click();
  await type("going to sail");
  byKey("tl.caption-1").click();
  expect(byKey("tl.caption-2").ariaCurrent).toBe("true");
  expect(document.activeElement).toBe(byKey("hand.words"));
  expect(byKey("hand.words")).toMatchObject({ value: "going to sail", ariaInvalid: "true" });
  await type("{Escape}");
});

test("a pause and the “um” after it can both be clicked", () => {
  const canBeClicked = (key: string) => {
    const { left, right, top, bottom } = byKey(key).getBoundingClientRect();
    for (let x = left + 1; x < right; x += 2)
      for (let y = top + 1; y < bottom; y += 2)
        if (byKey(key).contains(document.elementFromPoint(x, y))) return true;
    return false;
  };
  expect([canBeClicked("tl.pause"), canBeClicked("tl.filler")]).toEqual([true, true]);
});

test("Undo brings back what “Discard” took away, before it shows another version", () => {
  const waiting = () => document.querySelector(".ws-waiting b")?.textContent;
  byKey("tl.clip-0").click();
  byKey("hand.end.earlier").click();
  byKey("tl.filler").click();
  byKey("hand.bring-back").click();
  expect(waiting()).toBe("2 changes");
  byKey("hand.discard").click();
  expect(waiting()).toBeUndefined();
  byKey("history.undo").click();
  expect(waiting()).toBe("2 changes");

  // Discarded once more, they don't stand between the user and the version before.
  byKey("hand.discard").click();
  expect(byKey("history.undo").ariaLabel).toBe("Undo: back to version 1");
});

test("Ctrl+Z works on a Russian keyboard", () => {
  const waiting = () => document.querySelector(".ws-waiting b")?.textContent;
  byKey("tl.clip-0").click();
  byKey("hand.end.earlier").click();
  expect(waiting()).toBe("1 change");
  const keys = { key: "я", code: "KeyZ", ctrlKey: true, bubbles: true, cancelable: true };
  byKey("tl.clip-0").dispatchEvent(new KeyboardEvent("keydown", keys));
  expect(waiting()).toBeUndefined();
});
