/*
 * Drives the say cards in a real browser page and checks both what is painted and what the page
 * tells the main process. A test bridge stands in for the main process: tests push messages into
 * it, then read back the reports and answers that the page sent. The page, its started parts and
 * the subtitle element are built once and shared, so state that the common reset leaves alone must
 * be restored by the test that changed it. Reading sent messages also empties them, so a test must
 * keep a report that it needs twice. Positions are compared only after movement has ended or by
 * polling.
 */
import { cdp, page as browser, userEvent } from "vitest/browser";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import {
  boxesIntersect,
  type Box,
  containsBox,
  growBox,
  rectToBox,
} from "#page/lib/common/geometry.ts";
import "../../look/tokens.css";
import "../../look/say.css";
import "../overlay.css";
import type { SayCard, SayWork } from "#bridge/types/say.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { startNarration } from "../caption/narration.ts";
import { residentDock } from "../resident/dock.ts";
import { residentSummon, startResident } from "../resident/index.ts";
import { sayLocalMount, startSay } from "./index.ts";
import { findMsgReferent } from "./msg-balloon.ts";
import { startControlReport } from "../selection/control-report.ts";
import { loadFace } from "../text/measure.ts";

let main: OverlayBridge;
const subtitle = document.createElement("div");
subtitle.className = "moxel-overlay-narrate is-subtitle";
beforeAll(async () => {
  await browser.viewport(1280, 800);
  const scene = document.createElement("div");
  scene.id = "overlay-root";
  scene.append(subtitle);
  document.body.append(scene);
  main = openOverlayBridge();
  await loadFace();
  startResident();
  startSay();
  startNarration();
  startControlReport();
});
beforeEach(async () => {
  await browser.viewport(1280, 800);
  window.dispatchEvent(new Event("resize")); // the page's own comes with its next frame
  main.push("overlay:resident", { here: true });
  main.push("overlay:say-clear", {});
  // Throws away the reports caused by the reset, so that the first one a test reads belongs to its
  // own card.
  main.sent("sayShown");
});

/**
 * sayAck drops a report that equals the last one under the same nonce, so a card under a new nonce
 * is sure to be reported. Fields in more replace the defaults because they are spread last.
 */
const question = (nonce: string, more: Partial<SayCard> = {}): SayCard => ({
  slot: "card",
  nonce,
  kind: "ask",
  icon: "info.circle",
  text: "Shall I share it?",
  actions: [
    { id: "yes", label: "Write it" },
    { id: "no", label: "Not now" },
  ],
  ...more,
});
const job = (nonce: string, sub: string): SayWork => ({
  slot: "work",
  key: "room",
  nonce,
  kind: "progress",
  lead: "Booking the room",
  sub,
  progress: 0.5,
  actions: [{ id: "stop", label: "Stop" }],
});
/**
 * In document order, so the last card is the one nearest to Moxel. Cards that the page mounts
 * itself are included too.
 */
const cards = () => [...document.querySelectorAll<HTMLElement>(".say-stack > .say-card")];
/**
 * Looks the button up afresh by the same attribute that sayAck reports as its id. A missing button
 * throws here, which is clearer than a later failure on null.
 */
const button = (id: string) => {
  const found = document.querySelector<HTMLElement>(`.say-stack [data-action="${id}"]`);
  if (!found) throw new Error(`no button ${id}`);
  return found;
};
/** Waits until nothing has moved for several frames, since a move may start a frame late. */
async function atRest(): Promise<void> {
  const places = () => JSON.stringify(cards().map((card) => card.getBoundingClientRect()));
  let before = "";
  // Ten equal frames in a row are needed. A move in the fifth frame sets the count back to 0 and
  // the wait starts again.
  for (let still = 0; still < 10; still = before === places() ? still + 1 : 0) {
    before = places();
    await new Promise(requestAnimationFrame);
  }
}
/**
 * Gives the newest report since the last read, or undefined if there was none. Calling it twice in
 * a row therefore does not give the same box twice.
 */
const shownRect = () => (main.sent("sayShown") as { rect: Box }[]).at(-1)?.rect;
/**
 * The region is emptied first and filled 60 ms later, so a new announcement has to be polled for.
 */
const said = () => document.querySelector(".say-sr")?.textContent;

test("shows a card beside Moxel, announces it, and reports its bounds and buttons", async () => {
  main.push("overlay:say", question("first"));
  const [card] = cards();
  const character = document.querySelector(".moxel-resident")?.getBoundingClientRect();
  expect(card?.className).toContain("tail-br");
  expect(card?.getBoundingClientRect().right).toBeLessThanOrEqual((character?.left ?? 0) + 16);
  await expect.poll(said).toBe("Ottervale asks: Shall I share it? Answers: Write it, Not now.");

  const [shown] = main.sent("sayShown") as { rect: Box; buttons: (Box & { id: string })[] }[];
  expect(shown?.buttons.map(({ id }) => id)).toEqual(["yes", "no"]);
  // The report was read right after the push, while getBoundingClientRect would still include the
  // transform of a running entrance animation. The two can be compared only once the card is
  // still.
  await atRest();
  for (const told of shown?.buttons ?? []) {
    const real = button(told.id).getBoundingClientRect();
    expect(Math.abs(real.left - told.x)).toBeLessThan(1);
    expect(Math.abs(real.top - told.y)).toBeLessThan(1);
  }
  // Long enough for two runs of the 300 ms relayout timer. Both call sayAck, which must stay
  // silent because the report has not changed.
  await new Promise((done) => setTimeout(done, 700));
  expect(main.sent("sayShown")).toEqual([]); // nothing moved
  main.push("overlay:say-clear", { slot: "card" });
  expect(said()).toBe(""); // the next user's screen reader would still find it
});

test("a showing card gives up its colour when Moxel takes it", () => {
  main.push("overlay:say", question("colour"));
  main.push("overlay:resident-skin", { skin: "yellow" });
  expect(cards()[0]?.dataset["skin"]).toBe("turquoise");
  // No setup step pushes a skin, so this one is still set when the next test starts.
  main.push("overlay:resident-skin", { skin: "turquoise" });
  expect(cards()[0]?.dataset["skin"]).toBe("yellow");
});

test.each([
  { name: "ends beside a card", screen: 1280 },
  { name: "goes above a card that leaves too little width", screen: 700 },
])("a long subtitle $name, and returns", async ({ screen }) => {
  await browser.viewport(screen, 800);
  subtitle.textContent = "One more word. ".repeat(9);
  const before = subtitle.getBoundingClientRect();
  main.push("overlay:say", question("open"));
  await atRest();
  const [card] = cards();
  const near = growBox(rectToBox(card?.getBoundingClientRect() ?? before), 15);
  // Shows that the subtitle's old place would have collided with the card. Without this, the next
  // check could pass with a subtitle that never had to move.
  expect(boxesIntersect(near, rectToBox(before))).toBe(true);
  expect(boxesIntersect(near, rectToBox(subtitle.getBoundingClientRect()))).toBe(false);
  main.push("overlay:say-clear", {});
  expect(subtitle.getBoundingClientRect()).toEqual(before);
  subtitle.textContent = "";
});

test("shows no card on a display without Moxel", () => {
  main.push("overlay:resident", { here: false });
  main.push("overlay:say", question("elsewhere"));
  expect(cards()).toEqual([]);
});

test("a changed checkbox keeps its focus and does not create a new card", async () => {
  const toggles = (on: boolean) => [{ id: "job-permit-send", label: "Send the email", on }];
  main.push("overlay:say", question("ticks", { toggles: toggles(false) }));
  await expect.poll(said).toContain("Shall I share it?");
  const region = document.querySelector(".say-sr");
  // A marker that a second announcement would overwrite. The poll above has to finish first, or
  // the delayed text of the first announcement would replace the marker.
  if (region) region.textContent = "quiet";
  button("job-permit-send").focus();
  main.push("overlay:say", question("ticks", { toggles: toggles(true) }));
  expect(document.activeElement).toBe(button("job-permit-send"));
  expect(document.activeElement?.getAttribute("aria-checked")).toBe("true");
  expect(getComputedStyle(cards()[0] ?? document.body).animationName).toBe("none");
  // Longer than the 60 ms delay in announce, so a repeated announcement would have shown by now.
  await new Promise((done) => setTimeout(done, 100));
  expect(said()).toBe("quiet");
});

test("reports how a button was pressed, and Escape closes only dismissible cards", async () => {
  vi.spyOn(performance, "now").mockReturnValue(performance.now()); // a key and its click are one moment
  main.push("overlay:say", question("press"));
  button("yes").focus();
  await userEvent.keyboard("{Enter}");
  // A scripted click brings no pointer or key event, so both times for this button are still
  // -Infinity and the answer is assistive. It must come before the real click: the clock stands
  // still, so a noted pointer press would stay 0 ms old and count for this click too.
  button("no").click();
  await userEvent.click(button("no"));
  expect(main.sent("overlaySayAnswer")).toEqual([
    { nonce: "press", id: "yes", via: "keyboard" },
    { nonce: "press", id: "no", via: "assistive" },
    { nonce: "press", id: "no", via: "pointer" },
  ]);
  await userEvent.keyboard("{Escape}");
  expect(main.sent("overlaySayDismiss")).toEqual([]);

  const notice = question("notice", { kind: "error", actions: [], dismissible: true });
  main.push("overlay:say", notice);
  document.querySelector<HTMLElement>(".say-close")?.focus();
  await userEvent.keyboard("{Escape}");
  expect(main.sent("overlaySayDismiss")).toEqual([{ nonce: "notice" }]);
});

test("a key or a mouse button that is held down does not pass for a screen reader", async () => {
  let now = performance.now();
  vi.spyOn(performance, "now").mockImplementation(() => now);
  main.push("overlay:say", question("held"));
  const yes = button("yes");
  // Makes a press 5000 ms old by the time of its release, past the 400 ms allowed for a key and
  // the 1200 ms for a pointer. Only because watchPresses notes the release as well does the click
  // still count as a key or a pointer.
  for (const type of ["keydown", "pointerdown"]) yes.addEventListener(type, () => (now += 5_000));
  yes.focus();
  await userEvent.keyboard("{Space}"); // clicks on release
  now += 5_000;
  await userEvent.click(yes);
  main.push("overlay:say", question("next")); // the focus stays, so this card gets only a repeat
  const repeat = { key: "Enter", text: "\r", windowsVirtualKeyCode: 13, autoRepeat: true };
  // Sends a trusted keydown marked as a repeat, with no first press before it. An event dispatched
  // by script would not do, since noteKey ignores untrusted events.
  await cdp().send("Input.dispatchKeyEvent", { type: "keyDown", ...repeat });
  expect(main.sent("overlaySayAnswer")).toMatchObject(
    ["keyboard", "pointer", "keyboard"].map((via) => ({ via })),
  );
});

test("a question that requests focus focuses the card, not a button, so that no key answers it by accident", () => {
  main.push("overlay:say", question("heard", { a11yFocus: true }));
  expect(document.activeElement).toBe(cards()[0]);
});

test("a job is updated in its place; clearing main's items leaves the page's own", () => {
  main.push("overlay:say", question("over"));
  main.push("overlay:say", job("a", "Step 1"));
  main.push("overlay:say", job("a", "Step 2"));
  const own = document.createElement("section");
  own.textContent = "Drag over the part you want to ask about.";
  sayLocalMount("hint", own, "info");
  const words = cards().map((card) => card.textContent);
  expect(words).toHaveLength(3);
  expect(words[0]).toContain("Step 2");
  expect(words.at(-1)).toContain("Shall I share it?"); // nearest to Moxel
  main.push("overlay:say-clear", {});
  expect(cards()).toEqual([own]);
  // The common reset clears only the main process's items, so this card would otherwise stay for
  // the next tests.
  own.remove();
});

test("a card that jumps still counts where it was for a moment", async () => {
  main.push("overlay:say", question("jump"));
  const before = shownRect();
  await browser.viewport(1280, 600);
  window.dispatchEvent(new Event("resize"));
  // Collects the whole series of reports at once, because the read empties it and the widened box
  // may not be the last one.
  const told = (main.sent("sayShown") as { rect: Box }[]).map(({ rect }) => rect);
  // on a slow machine the guard may have expired, and the final position is already reported
  const covering = told.find(({ h }) => h !== before?.h);
  if (!before || !covering) throw new Error("both places are told");
  // The card moves up, so the union of both places starts at the new top and ends at the old
  // bottom.
  expect(covering.y + covering.h).toBe(before.y + before.h);
  // The union is taller by the distance moved, and relayout treats a move as a jump only above 32
  // pixels.
  expect(covering.h).toBeGreaterThan(before.h + 32);
  // the window and the screen may shrink one after the other, and move it twice
  await expect.poll(() => (shownRect() ?? told.at(-1))?.h).toBe(before.h);
});

test.each([
  {
    name: "a question stays until it is answered",
    card: question("asks"),
    hold: () => userEvent.hover(button("yes")), // a click on the answer leaves the pointer there
    free: async () => main.push("overlay:say-clear", { slot: "card" }),
  },
  {
    name: "a job under the pointer stays until the pointer leaves",
    card: job("runs", "Step 2 of 5"),
    hold: () => userEvent.hover(button("stop")),
    free: () => userEvent.unhover(button("stop")),
  },
])("when the panel below Moxel closes, $name", async ({ card, hold, free }) => {
  // offsetTop is the layout position, which a transform does not change.
  const moxel = () => document.querySelector<HTMLElement>(".moxel-resident")?.offsetTop ?? 0;
  const home = moxel();
  main.push("overlay:panel", { at: { x: 900, y: 700, w: 360, h: 40 } });
  main.push("overlay:say", card);
  await atRest();
  await hold();
  const places = () => cards().map((one) => one.getBoundingClientRect().toJSON());
  const before = places();
  main.push("overlay:panel", { at: null });
  await atRest();
  expect(places()).toEqual(before);
  // Moxel is still above its home although the panel has gone, so the unchanged cards are not just
  // a result of nothing having moved.
  expect(moxel()).toBeLessThan(home);
  await free();
  await expect.poll(moxel).toBe(home);
});

test("a line of facts that wraps has no dot at its ends", async () => {
  const facts = ["Step 2 of 5", "Cutting the pauses", "about 3 minutes left"];
  main.push("overlay:say", job("facts", facts.join(" · ")));
  await atRest();
  const line = document.querySelector<HTMLElement>(".say-sub") ?? expect.fail();
  expect(line.innerText).toBe(facts.join(" · "));
  const { left, right } = line.getBoundingClientRect();
  // Three facts have two dots. The first lies inside the line's box; the second falls where the
  // text wraps and lies outside it, although innerText still contains it.
  const seen = [...line.querySelectorAll(".say-dot")].map((dot) => {
    const at = dot.getBoundingClientRect();
    return at.left >= left && at.right < right;
  });
  expect(seen).toEqual([true, false]);
});

test("does not report a button scrolled out of a tall stack", async () => {
  await browser.viewport(1280, 200);
  const rows = Array.from({ length: 8 }, (_, i) => ({ icon: "clock", text: `Row ${i}` }));
  main.push("overlay:say", question("tall", { rows }));
  const [shown] = main.sent("sayShown") as { rect: Box; buttons: unknown[] }[];
  // sayAck leaves out a button that is not wholly inside the visible part of the stack, and cuts
  // the card's box to that part.
  expect(shown?.buttons).toEqual([]);
  expect(shown?.rect.h).toBeLessThanOrEqual(200);
});

test.each(["after", "before"])(
  "a question that comes %s long jobs can be answered",
  async (when) => {
    await browser.viewport(1280, 500);
    const steps = Array.from({ length: 12 }, (_, i) => ({ label: `Step ${i}`, status: "done" }));
    // Key and nonce both differ, so the jobs stand as two cards instead of one updating the other.
    const jobs = ["one", "two"].map((key) => ({ ...job(key, ""), key, steps }));
    const asked = question("asked");
    for (const item of when === "after" ? [...jobs, asked] : [asked, ...jobs])
      main.push("overlay:say", item);
    await atRest();
    const reports = main.sent("sayShown") as { nonce: string; buttons: { id: string }[] }[];
    // Several reports may be sent while the stack settles, and the latest has the final position.
    // Both ids in it mean that both buttons are wholly in view.
    const shown = reports.findLast(({ nonce }) => nonce === "asked");
    expect(shown?.buttons.map(({ id }) => id)).toEqual(["yes", "no"]);
  },
);

test("the full text opens outside the card without moving its buttons, and takes the mouse with it", async () => {
  main.push("overlay:say", question("detail", { detail: "Moxel opens Mail and writes to Priya." }));
  await atRest();
  const before = button("yes").getBoundingClientRect().top;
  await userEvent.click(document.querySelector(".say-info") ?? document.body);
  const detail = document.querySelector(".say-detail")?.getBoundingClientRect() ?? expect.fail();
  expect(detail.height).toBeGreaterThan(20);
  expect(detail.bottom).toBeLessThanOrEqual(cards()[0]?.getBoundingClientRect().top ?? 0);
  // While the full text is open, sayAck reports the union of its box and the card's. The last
  // argument allows one pixel for rounding.
  expect(containsBox(shownRect() ?? expect.fail(), rectToBox(detail), 1)).toBe(true);
  expect(button("yes").getBoundingClientRect().top).toBeCloseTo(before, 0);
});

test("a card that makes room for the main window never hides under the panel instead", () => {
  // The ask box ends at y 632 and the panel starts at y 650, with 828 to 1200 shared across. A
  // card that avoids just one of them could easily land on the other.
  const askBox = { x: 600, y: 560, w: 600, h: 72 };
  const panel = { x: 828, y: 650, w: 440, h: 140 };
  main.push("overlay:panel", { at: panel });
  main.push("overlay:ask-box", { at: askBox });
  main.push("overlay:say", question("between"));
  const card = shownRect() ?? expect.fail("Its place was not told.");
  expect([askBox, panel].filter((box) => boxesIntersect(box, card))).toEqual([]);
  // The common reset does not clear these areas, and relayout keeps them until null arrives, so
  // they would push away the cards of later tests.
  main.push("overlay:panel", { at: null });
  main.push("overlay:ask-box", { at: null });
});

// In the first case the line leaves "share" and "A", since "the", "of" and "side" are stop words.
// The label "a side" leaves nothing, "A" matches with length 1, and "share price" wins with length
// 5, which gives index 2. The Hindi case needs combining marks to count as parts of a word, or its
// words would be split at the vowel signs.
test.each([
  { line: "The share of side A", labels: ["a side", "A", "share price"], about: 2 },
  { line: "Нажмите «Сохранить»", labels: ["Сохранить", "Отмена"], about: 0 },
  { line: "यहाँ निर्यात चुनें", labels: ["निर्यात", "रद्द करें"], about: 0 },
])("“$line” is about the mark that shares its longest word", ({ line, labels, about }) => {
  const marks = labels.map((label, i) => {
    const coords: [number, number][] = [
      [100 * i, 50],
      [100 * i + 20, 50],
    ];
    return { kind: "shape", shape: "circle", coords, label } as const;
  });
  // The expected point is the circle's first coordinate, so index 2 gives x 200.
  expect(findMsgReferent(line, marks)).toEqual({ x: 100 * about, y: 50 });
});

test("Moxel stays away while the job goes on from which the user sent the character away", async () => {
  main.push("overlay:say", job("away", "1 of 100"));
  const isDocked = () => document.querySelector(".moxel-resident-docked") !== null;
  residentDock();
  await expect.poll(isDocked).toBe(true);
  main.push("overlay:say", job("away", "2 of 100"));
  expect(isDocked()).toBe(true);
  // Brings Moxel back, because the docked state belongs to the shared page.
  residentSummon();
});
