/*
 * Checks the Transcript tab in a real browser, where scrolling, focus and layout can be measured.
 * Each test begins with 300 drawn lines and the view at the newest one; new lines then come in
 * through ntAppendTurn, and renames go through the row or the speaker strip. A rename redraws the
 * tab from ntTranscriptGet, which here returns notes.sessionTurns, so a line that must outlast a
 * redraw has to be pushed there as well as appended.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { TranscriptTurn } from "#bridge/types/notes.ts";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "../settings.css";
import "./notes.css";
import { byId, field } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { notes } from "./state.ts";
import { bindTranscript, ntAppendTurn, renderNtTranscript } from "./transcript.ts";

let next = 0;
/**
 * Both times get the same number, as next rises only after startedAt has read it. A turn made
 * earlier therefore counts as spoken earlier, whatever the order in which the turns are appended.
 */
const turn = (text = "A line of the meeting", speaker = "Speaker 2"): TranscriptTurn => ({
  channel: speaker === "You" ? "you" : "them",
  speaker,
  ts: next,
  startedAt: next++,
  text,
});
const pane = () => byId("nt-transcript");
/**
 * Zero at the very end. The tests compare with 1 because scroll positions can be fractions of a
 * pixel.
 */
const fromBottom = () => pane().scrollHeight - pane().scrollTop - pane().clientHeight;
const shownLines = () =>
  [...pane().querySelectorAll<HTMLElement>(".tx:not([hidden])")].map(({ children }) =>
    [...children].map((part) => part.textContent).join(": "),
  );
/** The browser reports a scroll with the next frame. */
const nextFrame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
const renamed = vi.fn<(from: string, to: string) => void>();

beforeEach(async () => {
  document.body.className = "ot";
  openMainWindow();
  pageState.windowOpen = true;
  // A fixed height makes the 300 lines overflow, so that there is something to scroll.
  byId("settings").style.height = "640px";
  byId("set-body").parentElement?.setAttribute("data-shown", "notes");
  for (const id of ["page-notes", "nt-transcript"]) byId(id).hidden = false;
  notes.held.id = "call";
  // Has to be filled before renderNtTranscript, which reads its lines from here through the stub
  // below.
  notes.sessionTurns = Array.from({ length: 300 }, () => turn());
  const ov = {
    ntTranscriptGet: async () => notes.sessionTurns,
    ntRenameSpeaker: async (_id: string, from: string, to: string) => renamed(from, to),
  };
  Object.assign(window, { ov });
  bindTranscript();
  await renderNtTranscript();
  await nextFrame();
});

// The bottom has some tolerance: 40 px above it still counts as reading the newest line, 100 px
// does not. In the second case the view stays put and the jump button is offered.
test.each([
  { above: 0, follows: true },
  { above: 40, follows: true },
  { above: 100, follows: false },
])("a new line $above px below the reader: follows $follows", async ({ above, follows }) => {
  expect(fromBottom()).toBeLessThan(1);
  pane().scrollTop -= above;
  await nextFrame();
  ntAppendTurn(turn("The newest line"));
  expect([fromBottom() < 1, byId("nt-jump").hidden]).toEqual([follows, follows]);
  byId("nt-jump").click();
  expect([fromBottom() < 1, byId("nt-jump").hidden]).toEqual([true, true]);
});

test("a long link stays inside the page", () => {
  ntAppendTurn(turn(`https://example.com/${"a".repeat(200)}`));
  // An unbroken run of 200 letters would make the content wider than the pane if it did not wrap.
  expect(pane().scrollWidth).toBe(pane().clientWidth);
});

test("the focus ring of a tab is not cut off", () => {
  const tab = byId("nt-tab-transcript");
  tab.focus();
  const { outlineStyle, outlineWidth, outlineOffset } = getComputedStyle(tab);
  expect(outlineStyle).toBe("solid");
  // The ring reaches beyond the tab by its width plus its offset, and that outer edge must not lie
  // above the top of the scrolling body.
  const ring = Number.parseFloat(outlineWidth) + Number.parseFloat(outlineOffset);
  const top = tab.getBoundingClientRect().top - ring;
  expect(top).toBeGreaterThanOrEqual(byId("set-body").getBoundingClientRect().top);
});

test("a find hides what does not match, also of what is still to come", () => {
  ntAppendTurn(turn("The budget is fine"));
  // The two words are matched without regard to case, and one may be in the name and the other in
  // the text. "Back to the budget" is hidden because its speaker is "You".
  field("nt-find").value = "BUDGET speaker";
  field("nt-find").dispatchEvent(new Event("input"));
  ntAppendTurn(turn("Something else"));
  ntAppendTurn(turn("Back to the budget", "You"));
  ntAppendTurn(turn("The budget again"));
  expect(shownLines()).toEqual(["Speaker 2: The budget is fine", "Speaker 2: The budget again"]);
});

test("a long sentence stands before the short reply that arrived first", () => {
  // Made first, so its startedAt is the lower one, but appended second. placeRow has to walk back
  // past the reply to find its place.
  const sentence = turn("Said first");
  ntAppendTurn(turn("Answered", "You"));
  ntAppendTurn(sentence);
  expect(shownLines().slice(-2)).toEqual(["Speaker 2: Said first", "You: Answered"]);
});

test("a double-click renames a speaker on every line by the stored label, and never the user", async () => {
  for (const line of [turn("Good morning"), turn("Hello")]) {
    notes.sessionTurns.push(line);
    // The screen name goes to the row only; the stored turn keeps the label "Speaker 2".
    ntAppendTurn({ ...line, screenName: "Tom B" });
  }
  ntAppendTurn(turn("Hi", "You"));
  const [name, own] = [...pane().querySelectorAll(".who")].slice(-2);
  for (const label of [own, name]) label?.dispatchEvent(new MouseEvent("dblclick"));
  const input = pane().querySelector<HTMLInputElement>(".nt-rename");
  expect([input?.value, document.activeElement]).toEqual(["Tom B", input]);
  if (input) input.value = "Tom Baker";
  input?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  await vi.waitUntil(() => pane().querySelector(".nt-rename") === null);
  // The field showed "Tom B", but the rename must be sent for the stored label.
  expect(renamed.mock.calls).toEqual([["Speaker 2", "Tom Baker"]]);
  await vi.waitUntil(() => shownLines()[0]?.startsWith("Tom Baker"));
  // "Hi" was never pushed to sessionTurns, so the redraw leaves it out and the two renamed lines
  // come last.
  expect(shownLines().slice(-2)).toEqual(["Tom Baker: Good morning", "Tom Baker: Hello"]);
});

test("a name given in the strip reaches the lines, and the reader keeps their place", async () => {
  // Far from the bottom, so redrawLines remembers this position.
  pane().scrollTop = 200;
  await nextFrame();
  document.querySelector<HTMLElement>("#nt-speakers [data-label] button")?.click();
  const input = document.querySelector<HTMLInputElement>("#nt-speakers input");
  if (input) input.value = "Ana Lima";
  input?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  await vi.waitUntil(() => shownLines()[0]?.startsWith("Ana Lima"));
  // Drawing the lines again first jumps to the newest one; the old position is put back after
  // that.
  await vi.waitUntil(() => pane().scrollTop === 200);
});

test("a name that is being typed outlasts a new speaker and a look at another window", () => {
  const strip = byId("nt-speakers");
  const type = (name: string, key?: string) => {
    strip.querySelector<HTMLElement>("[data-label='Speaker 2'] button")?.click();
    const input = strip.querySelector("input");
    if (input) input.value = name;
    if (key) input?.dispatchEvent(new KeyboardEvent("keydown", { key }));
    return input;
  };
  const input = type("Ana L");
  // A dispatched event does not move the focus, just as when the whole window loses it. The field
  // must stay open here, while the real blur() below closes it without taking the name.
  input?.dispatchEvent(new FocusEvent("blur")); // the window's, so the field stays the active element
  const line = turn("I have just joined", "Speaker 3");
  notes.sessionTurns.push(line);
  ntAppendTurn(line);
  // The same element has to survive, not a fresh copy, or the half-typed name and the focus would
  // be gone.
  expect([strip.querySelector("input"), document.activeElement]).toEqual([input, input]);
  input?.blur();
  expect(strip.textContent).toBe("SpeakersSpeaker 2Speaker 3");
  type("You", "Enter"); // refused
  expect(strip.textContent).toBe("SpeakersSpeaker 2Speaker 3");
});
