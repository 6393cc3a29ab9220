/*
 * Plays scenes in the page against a set reply to the question where an element is now, and checks
 * the rings drawn and the lines spoken. The reply is set with answerWhere before show, so that it
 * is ready when the scene asks. Time is then moved on by hand, and a second line comes only once
 * the first is reported done. What is said depends on the reason in a failed reply, on the lane
 * and on what else the answer holds.
 */
import { expect, test } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import {
  DRAW_MS,
  line,
  ring,
  rings,
  texts,
  useScenePage,
} from "#dev/test-kit/page/scene-page.chromium.ts";
import { sceneRoot } from "../page-state.ts";
import { SCENE_HOLD } from "../scene/index.ts";

const { main, show, said, answerWhere } = useScenePage();

const share: SceneBeat = {
  kind: "target",
  token: "t",
  label: "Share",
  grounded: true,
  key: "share",
  bounds: { x: 300, y: 560, w: 80, h: 40 },
};
/**
 * Without bounds or a key, so it has no place until a search by name finds one.
 */
const searched: SceneBeat = { kind: "target", token: "t", label: "Share" };
const moved = { ok: true, bounds: { x: 1060, y: 560, w: 80, h: 40 } };
const gone = { ok: false, reason: "gone" };
const missing = ["I can’t find that on your screen."];

// The reason decides about the line before the mark: “gone” drops “Here.” in the point lane but
// not in a guide, and “covered” keeps it without a ring. A failure with no reason leaves the mark
// where the capture had it.
test.each([
  { name: "moved", reply: moved, lane: "point", rings: [1100], lines: ["Here.", "Bye."] },
  { name: "gone", reply: gone, lane: "point", rings: [], lines: ["Bye."] },
  {
    name: "under our own window",
    reply: { ok: false, reason: "covered" },
    lane: "point",
    rings: [],
    lines: ["Here.", "Bye."],
  },
  { name: "gone in a guide", reply: gone, lane: "guide", rings: [], lines: ["Here.", "Bye."] },
  { name: "unread", reply: { ok: false }, lane: "point", rings: [300], lines: ["Here.", "Bye."] },
])("a mark on an element that is $name by now", async ({ reply, lane, rings: expected, lines }) => {
  answerWhere(reply);
  show([line("Here."), share, line("Bye.")], { lane });
  await elapse(DRAW_MS);
  const heard = said();
  main.push("overlay:narrate-done", { id: heard[0]?.id });
  await elapse(100);
  // said() returns only the lines that are new since its last call, so the two lists are joined.
  expect([rings(), texts([...heard, ...said()])]).toEqual([expected, lines]);
});

test("ink that was drawn before the window moved goes along with it", async () => {
  const print: SceneBeat = { ...share, token: "p", key: "print", label: "" };
  const at = (x: number) => ({ ok: true, bounds: { x, y: 560, w: 80, h: 40 } });
  answerWhere(at(300));
  show([{ ...share, label: "" }], { lane: "point" });
  await elapse(DRAW_MS);
  // The second element was captured at 760 and is now at 960, so the window moved by 200. The
  // first mark, centred on 340, has to follow to 540.
  answerWhere(at(960));
  show([{ ...print, bounds: { x: 760, y: 560, w: 80, h: 40 } }], { lane: "point", append: true });
  await elapse(DRAW_MS);
  const marks = [...sceneRoot().querySelectorAll(".moxel-mark")].map((it) =>
    it.getBoundingClientRect(),
  );
  // 2 * left + width is twice the centre on the page. Rounding to hundreds then turns 540 into
  // 500.
  const centres = marks.map(({ left, width }) => Math.round((2 * left + width) / 100) * 100);
  expect(centres).toEqual([500, 1000]);
});

// The ring at 900 has no element to ask about, so it takes the shift of the target beside it: 1060
// - 300 = 760, and 900 + 760 = 1660, which counts as 1700.
test("ink that was placed on the capture is drawn where the window has moved to", async () => {
  answerWhere(moved);
  show([{ ...share, label: "" }, ring(900)], { lane: "point" });
  await elapse(2 * DRAW_MS);
  expect(rings()).toEqual([1100, 1700]);
});

test("an answer with nothing else to show says so, and a late find is still played", async () => {
  answerWhere(gone);
  show([line("Here."), share], { lane: "point" });
  await elapse(100);
  expect(texts(said())).toEqual(missing);

  main.push("overlay:clear", undefined);
  answerWhere(moved, 5000);
  show([line("Here."), searched], { lane: "point" });
  // 100 ms before the reply is due, “Here.” must still be held back, because its mark may yet turn
  // out to be missing.
  await elapse(4900);
  expect(said()).toEqual([]);
  await elapse(100 + DRAW_MS);
  expect([rings(), texts(said())]).toEqual([[1100], ["Here."]]);
});

test.each([
  { name: "found", reply: moved, rings: [1100], lines: [] },
  { name: "not found", reply: { ok: false, reason: "timed-out" }, rings: [], lines: missing },
])("a written answer waits for a long search; its mark is $name", async (of) => {
  answerWhere(of.reply, 20_000);
  show([searched, { kind: "msg", text: "Share it here" }], { lane: "point" });
  await elapse(20_000 + DRAW_MS);
  const heard = said();
  expect([rings(), texts(heard)]).toEqual([of.rings, of.lines]);
  // Nothing was spoken in the found case, so there the id is undefined.
  main.push("overlay:narrate-done", { id: heard[0]?.id });
  await elapse(SCENE_HOLD.readingMs + SCENE_HOLD.fadeMs);
  expect(sceneRoot().childElementCount).toBe(0);
});

// The withheld target is already dropped in mapping, the other one only once the reply is in; both
// have to end in the same sentence.
test.each([
  { name: "withheld", reply: moved, mark: { kind: "target", withheld: "off-screen" } },
  { name: "gone", reply: gone, mark: share },
] as const)("a written answer whose only mark is $name says so", async ({ reply, mark }) => {
  answerWhere(reply);
  show([mark, { kind: "msg", text: "Share it here" }], { lane: "point" });
  await elapse(100);
  expect([rings(), texts(said())]).toEqual([[], missing]);
});

test.each<{ what: string; reason: string; beats: SceneBeat[]; lines: string[] }>([
  {
    what: "a written answer about a control under our own window",
    reason: "covered",
    beats: [share, { kind: "msg", text: "Share it here" }],
    lines: [],
  },
  {
    what: "a control under our own window, after a long search,",
    reason: "covered",
    beats: [line("Here."), searched],
    lines: ["Here."],
  },
  {
    what: "a file that the user did not name",
    reason: "own-name",
    beats: [line("Here."), searched],
    lines: ["Here."],
  },
])("$what is not called missing", async (of) => {
  // Only the cases with a spoken line hold a searched target, so only they get the slow reply.
  answerWhere({ ok: false, reason: of.reason }, of.lines.length > 0 ? 5000 : 0);
  show(of.beats, { lane: "point" });
  await elapse(5100);
  expect([rings(), texts(said())]).toEqual([[], of.lines]);
});

test.each([
  { withheld: "off-screen", first: "You have two drafts." },
  { withheld: "label-not-token", first: "You have two drafts." },
])("the first line said after a mark withheld as $withheld is “$first”", async (of) => {
  // mapBeats drops this beat, so the first line has no mark to wait for. “Bye.” is not heard yet,
  // as the first line has not been reported done.
  const mark: SceneBeat = { kind: "target", withheld: of.withheld };
  show([line("You have two drafts."), mark, line("Bye.")], { lane: "point" });
  await elapse(100);
  expect(texts(said())).toEqual([of.first]);
});

const wholeWindow = { x: 300, y: 200, w: 2000, h: 1300 };
const belowWindow = { x: 300, y: 1400, w: 160, h: 40 };
const tooLarge = { ok: true, bounds: wholeWindow, role: "AXTextArea", key: "text" };
const text = { ...share, key: "text", bounds: wholeWindow };
const scrolledOut = { ok: false, reason: "off-screen" };
// Unlike “gone” in this lane, none of these replies may silence the line.
test.each<{ what: string; mark: SceneBeat; reply: object }>([
  { what: "a text as large as its window", mark: { ...text, label: "Document" }, reply: tooLarge },
  { what: "such a large text without a name", mark: { ...text, label: "" }, reply: tooLarge },
  {
    what: "a link below the screen",
    mark: { kind: "target", withheld: "off-screen" },
    reply: scrolledOut,
  },
  {
    what: "a link below its window",
    mark: { ...share, key: "contact", bounds: belowWindow },
    reply: scrolledOut,
  },
])("a line about $what is said, although nothing can be marked", async ({ mark, reply }) => {
  answerWhere(reply);
  show([line("Write in the white area."), mark], { lane: "point" });
  await elapse(1000);
  expect(texts(said())).toEqual(["Write in the white area."]);
});
