import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { LiveTurn } from "#bridge/types/notes.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createNotesMain } from "#dev/test-kit/notes-main.ts";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import type { Discussion } from "#main/notetaker/recording/discussion.ts";
import { byId, field } from "../elements.ts";
import { forgetConversation, startExchange, streamToken } from "../exchanges.ts";
import { toggleCapture } from "../listening/index.ts";
import { startCaptureState } from "../listeners/capture-state.ts";
import { startAutoSummary } from "../listeners/auto-summary.ts";
import { startMeetingTurns } from "../listeners/meeting-turns.ts";
import { pageState } from "../page-state.ts";
import { flushCommits, hasUnsaved } from "../saving/index.ts";
import { startNotes } from "./index.ts";
import { renderNotes } from "./render.ts";
import { notes } from "./state.ts";

const folder = testFolder();
let main: ReturnType<typeof createNotesMain>;
let ov: ReturnType<typeof createNotesMain>["ov"];
const clipboardWrite = vi.fn(async (_text: string) => ({ ok: true }));
const recapNow = vi.fn(async (): Promise<unknown> => {
  main.allowSummary();
  return true;
});

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const records = () => main.records();
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
function typeInto(id: string, text: string): void {
  field(id).value = text;
  field(id).dispatchEvent(new Event("input"));
}
async function start(): Promise<Discussion> {
  await settle(1_000); // each recording has a start time of its own
  return main.start();
}
const { stop, say, summarise } = {
  stop: () => main.stop(),
  say: (text: string, turn?: Partial<LiveTurn>, discussion?: Discussion) =>
    main.say(text, turn, discussion),
  summarise: (discussion: Discussion, text: string) => main.summarise(discussion, text),
};
/** In the discussion that is open in the Sessions tab. */
function renameSpeaker(to: string): void {
  press("#nt-sessions .nt-spk > button");
  const name = document.querySelector<HTMLInputElement>("#nt-sessions .nt-spk-field");
  if (name) name.value = to;
  name?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
}
/** Presses the button. The microphone opens when the returned function is called. */
function pressStart(): () => void {
  let open = () => {};
  vi.spyOn(ov, "audioFarSide").mockImplementationOnce(
    () => new Promise((resolve) => (open = () => resolve("native"))),
  );
  void toggleCapture();
  return () => open();
}

/** Restores the oldest discussion. */
async function restore(): Promise<void> {
  press("#nt-tab-sessions");
  await settle();
  press(".nt-session:last-child .nt-open");
  await settle();
  document.querySelector<HTMLElement>(".nt-detail-bar .ot-btn:last-child")?.focus();
  press(".nt-detail-bar .ot-btn:last-child");
  await settle();
}

/** Loads the page, as at a launch of the app. */
async function load(): Promise<void> {
  main.forgetListeners();
  openMainWindow();
  Object.assign(notes, {
    notesText: "",
    notesLoaded: false,
    notesPainted: "",
    aiNotesText: "",
    aiNotesEdited: false,
    sessionTurns: [],
    ntSpeakers: [],
    acctEpoch: null,
  });
  pageState.windowOpen = true;
  byId("page-notes").hidden = false;
  startNotes();
  startMeetingTurns();
  startAutoSummary();
  await startCaptureState();
  await settle();
}

beforeEach(async () => {
  vi.useFakeTimers();
  localStorage.clear();
  main = createNotesMain(() => folder());
  ({ ov } = main);
  Object.assign(ov, {
    clipboardWrite,
    recapNow,
    requestFocus: async () => true,
    meetingAsk: async () => ({ answer: "You missed:\n\n- **Budget**\n- Dates" }),
  });
  Object.assign(window, { ov });
  await load();
});
afterEach(async () => {
  stop();
  await settle(60_000);
  vi.useRealTimers();
});

test("a meeting becomes one record, from its first words to its summary", async () => {
  typeInto("notes-body", "Ask about the paper");
  const recorded = await start();
  const { startedAt } = recorded;
  say("Is that the paper?", { channel: "you", speaker: "You", startedAt: startedAt + 5 });
  say("The quote came in.", { startedAt });
  stop();
  summarise(recorded, "## In short\nThe paper costs more.");
  await settle();
  expect(records().at(-1)).toMatchObject({
    id: recorded.id,
    createdAt: new Date(startedAt).toISOString(),
    title: "The paper costs more.",
    notes: "Ask about the paper",
    transcript: [{ text: "The quote came in." }, { text: "Is that the paper?" }],
  });
  expect(records().filter(({ transcript }) => transcript.length > 0)).toHaveLength(1);
});

test("the next meeting takes nothing of the last one, whose late words still reach its record", async () => {
  const first = await start();
  say("First meeting.");
  typeInto("notes-body", "Typed during the first");
  stop();
  await settle(10_000);
  typeInto("notes-ai-edit", "Summary by hand");
  typeInto("nt-find", "First");
  const second = await start();
  const byHand = { notes: "Typed during the first", aiNotes: "Summary by hand" };
  expect(records()).toMatchObject([byHand]);
  say("Second meeting.");
  say("Last words of the first.", {}, first);
  summarise(first, "Summary of the first");
  stop();
  await settle(1_000);
  expect(records()).toMatchObject([
    {
      notes: "Typed during the first",
      aiNotes: "Summary by hand",
      transcript: [{ text: "First meeting." }, { text: "Last words of the first." }],
    },
    { id: second.id, notes: "", aiNotes: "", transcript: [{}] },
  ]);
  expect([field("notes-body").value, field("nt-find").value, await ov.notesGet()]).toEqual([
    "",
    "",
    "",
  ]);
});

test("what is typed after a stop goes along into the next discussion, and stays in the last one", async () => {
  await start();
  say("First meeting.");
  stop();
  typeInto("notes-body", "Order paper");
  await settle(1_000); // the microphone is closed
  const open = pressStart();
  typeInto("notes-body", "Order paper\nAsk Ana");
  await start();
  open();
  const typed = "Order paper\nAsk Ana";
  expect(records()).toMatchObject([{ notes: typed }]);
  expect(field("notes-body").value).toBe(typed);
  await settle(5_000);
  expect(await ov.notesGet()).toBe(typed);
  expect(records()).toMatchObject([{ notes: typed }, { notes: typed }]);
  stop();
  await start();
  expect(field("notes-body").value).toBe("");
});

test("the thoughts of a meeting that the button started stay out of one that a card starts", async () => {
  const open = pressStart();
  await start();
  say("First meeting.");
  typeInto("notes-body", "Order paper");
  stop();
  await start();
  expect(records()).toMatchObject([{ notes: "Order paper" }]);
  expect(field("notes-body").value).toBe("");
  open();
});

test("thoughts kept from last time belong to the next recording, even if the page was never opened", async () => {
  await ov.notesSet("Kept from yesterday", 1);
  await load();
  await start();
  say("Good morning.");
  stop();
  await start();
  expect(records()).toMatchObject([{ notes: "Kept from yesterday" }]);
  expect(await ov.notesGet()).toBe("");
});

test("a question asked without any notes is saved with its answer so far, and shown in Sessions", async () => {
  startExchange("ask", "Why is the sky blue?");
  streamToken("Air");
  await flushCommits(); // a quit waits for this
  expect(records()).toMatchObject([
    { exchanges: [{ question: "Why is the sky blue?", answer: "Air" }] },
  ]);
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  expect(document.querySelector(".nt-kept")?.textContent).toMatch(/Why is the sky blue\?\s*Air/);
  forgetConversation();
});

test("an earlier version of a changed summary does not join the next meeting after a relaunch", async () => {
  const recorded = await start();
  say("We need paper.");
  stop();
  summarise(recorded, "Speaker 2 buys paper.");
  await settle(1_000);
  typeInto("notes-ai-edit", "Tom buys paper.");
  await settle(10_000);
  await load();
  await start();
  say("Another meeting.");
  stop();
  await settle(10_000);
  expect(records()).toMatchObject([{ aiNotes: "Tom buys paper." }, { aiNotes: "" }]);
});

test("a change of account saves nothing into the new one, and shows its own thoughts", async () => {
  main.state.account = "grace";
  await ov.notesSet("Theirs", 1);
  main.state.account = "ada";
  await start();
  say("Confidential.");
  typeInto("notes-body", "Mine");
  await flushCommits(); // signing out waits for this
  await settle(5_000);
  const before = structuredClone(records());
  expect(before).toMatchObject([{ notes: "Mine", transcript: [{ text: "Confidential." }] }]);
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  expect(byId("nt-sessions").textContent).toContain("Confidential.");
  const asked = ["meeting-qa-input", "nt-find"];
  for (const id of asked) typeInto(id, "Confidential");
  typeInto("notes-body", "Mine, and more");
  main.signIn("grace");
  expect(byId("nt-sessions").textContent).toBe("");
  expect(asked.map((id) => field(id).value)).toEqual(["", ""]);
  stop();
  await settle(60_000);
  expect([field("notes-body").value, await ov.notesGet()]).toEqual(["Theirs", "Theirs"]);
  expect(JSON.stringify(records())).not.toMatch(/Confidential|Mine/);
  main.state.account = "ada";
  expect(records()).toEqual(before);
});

test("a recorded meeting does not join the next one after its account has signed in again", async () => {
  const recorded = await start();
  say("First meeting.");
  typeInto("notes-body", "Order paper");
  stop();
  summarise(recorded, "Tom buys paper.");
  await flushCommits();
  main.signIn("ada");
  await settle();
  expect([field("notes-body").value, notes.aiNotesText]).toEqual(["", ""]);
  typeInto("notes-body", "Agenda");
  await settle(60_000);
  main.signIn("ada");
  await settle();
  expect(field("notes-body").value).toBe("Agenda");
});

const isMarked = () => !byId("notes-dot").hidden || !!document.querySelector(".has-new");

test.each([
  { tab: "summary", marked: false },
  { tab: "thoughts", marked: true },
])("a new summary is marked: $marked, once the window opens on $tab", async ({ tab, marked }) => {
  press(`#nt-tab-${tab}`);
  pageState.windowOpen = false;
  summarise(await start(), "Tom buys paper.");
  await renderNotes(); // as for a change of settings
  expect(isMarked()).toBe(true);
  pageState.windowOpen = true;
  await renderNotes();
  expect(isMarked()).toBe(marked);
});

test("a meeting recorded while the window was closed is listed as it opens on Sessions", async () => {
  press("#nt-tab-sessions");
  pageState.windowOpen = false;
  const recorded = await start();
  say("First meeting.");
  stop();
  summarise(recorded, "Tom buys paper.");
  await settle(10_000);
  pageState.windowOpen = true;
  await renderNotes();
  await settle();
  const listed = document.querySelector(".nt-open");
  expect(listed?.textContent).toContain("Tom buys paper");
  await renderNotes(); // the window gets the focus by a click on the row
  await settle();
  expect(document.querySelector(".nt-open")).toBe(listed);
});

test.each([
  { next: "account", goOn: async () => main.signIn("ada") },
  { next: "recording", goOn: start },
])("an unread summary isn't marked for the next $next", async ({ goOn }) => {
  const recorded = await start();
  stop();
  summarise(recorded, "Tom buys paper.");
  expect(isMarked()).toBe(true);
  await goOn();
  expect(isMarked()).toBe(false);
});

test("a start without a microphone leaves no record, and the thoughts stay", async () => {
  typeInto("notes-body", "Agenda");
  await start();
  say("Half a word");
  await settle(6_000);
  expect(records()).toHaveLength(1);
  main.undo();
  say("A late line");
  await settle(10_000);
  expect([records(), field("notes-body").value]).toEqual([[], "Agenda"]);
});

test.each([
  { typed: "", shown: "Order paper" },
  { typed: "For the next one", shown: "For the next one" },
])(
  "a start that is refused shows the meeting before it, unless “$typed” was typed",
  async (given) => {
    const first = await start();
    say("First meeting.");
    stop();
    typeInto("notes-body", "Order paper");
    summarise(first, "Tom buys paper.");
    await start();
    if (given.typed) typeInto("notes-body", given.typed);
    main.refuse();
    await settle(10_000);
    expect(field("notes-body").value).toBe(given.shown);
    expect(isMarked()).toBe(!given.typed); // the unread summary is back too
    expect(records()[0]).toMatchObject({ notes: "Order paper", transcript: [{}] });
    expect(records()).toHaveLength(1);
    expect(await ov.ntTranscriptGet()).toHaveLength(given.typed ? 0 : 1);
  },
);

test.each(["a start that is undone", "Restore"])(
  "the last words of a meeting reach its record after %s",
  async (next) => {
    const first = await start();
    say("First words.");
    stop();
    await settle();
    if (next === "Restore") await restore();
    else {
      await start();
      main.undo();
    }
    say("Last words.", {}, first);
    summarise(first, "Summary of the meeting");
    await settle(10_000);
    expect(records()[0]).toMatchObject({
      aiNotes: "Summary of the meeting",
      transcript: [{ text: "First words." }, { text: "Last words." }],
    });
    expect(JSON.stringify(records().slice(1))).not.toMatch(/Last words|Summary/);
  },
);

test("a call whose page is loaded again stays one record, with the words and thoughts of both halves", async () => {
  const recorded = await start();
  say("Before.");
  typeInto("notes-body", "Ask about the price.");
  await settle(10_000);
  await load();
  expect(field("notes-body").value).toBe("Ask about the price.");
  say("After.");
  stop();
  await start();
  summarise(recorded, "Summary of the call");
  await settle(10_000);
  expect(records()).toMatchObject([
    {
      id: recorded.id,
      notes: "Ask about the price.",
      aiNotes: "Summary of the call",
      transcript: [{ text: "Before." }, { text: "After." }],
    },
  ]);
});

test("a page that is loaded again after a call shows it, and its summary", async () => {
  const recorded = await start();
  say("We need paper.");
  typeInto("notes-body", "Order paper");
  stop();
  const typed = "Order paper\nAsk Ben";
  typeInto("notes-body", typed);
  await settle(1_000);
  await load();
  summarise(recorded, "Tom buys paper.");
  await settle(10_000);
  expect([field("notes-body").value, byId("notes-ai").textContent]).toEqual([
    typed,
    "Tom buys paper.",
  ]);
  expect(records()).toMatchObject([{ notes: typed, aiNotes: "Tom buys paper." }]);
  await start();
  expect(field("notes-body").value).toBe("Ask Ben");
});

test("a discussion that can't be saved is saved later, also after the next start", async () => {
  await start();
  say("Hard to save.");
  typeInto("notes-body", "Free some space");
  main.state.isDiskFull = true;
  stop();
  await start();
  await settle(20_000);
  expect([records(), main.state.unsaved]).toEqual([[], ["write-failed"]]);
  main.state.isDiskFull = false;
  stop(); // saves the next discussion, and must not cancel the retry
  await settle(10_000);
  expect(records()).toMatchObject([
    { notes: "Free some space", transcript: [{ text: "Hard to save." }] },
  ]);
});

test("a refused discussion would be lost by a sign-out, but not by that of the next account", async () => {
  main.state.isDiskFull = true;
  startExchange("ask", "Why is it hard to save?");
  await flushCommits();
  expect(hasUnsaved()).toBe(true);
  main.signIn("grace");
  expect(hasUnsaved()).toBe(false);
  startExchange("ask", "Why is it still hard?");
  await flushCommits();
  expect(hasUnsaved()).toBe(true);
  main.state.isDiskFull = false;
  await flushCommits();
  expect(hasUnsaved()).toBe(false);
  forgetConversation();
});

test("a speaker's name that can't be stored is not shown as if it were, and the user is told", async () => {
  const { id } = main.sessions.saveSession({
    transcript: [{ channel: "them", speaker: "Speaker 2", text: "Good morning." }],
  });
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  main.state.isDiskFull = true;
  renameSpeaker("Tom");
  await settle();
  expect(byId("nt-sessions").textContent).not.toContain("Tom");
  expect(main.state.unsaved).toEqual(["write-failed"]);
  vi.spyOn(ov, "sessionDelete").mockResolvedValue(false);
  press(".nt-all");
  await settle();
  press(".nt-delete");
  await settle();
  expect(byId("notice").textContent).toContain("Couldn’t delete the discussion. Try again.");
  expect(main.sessions.has(id)).toBe(true);
});

test("two names that are accepted at once are both stored, and keep the summary that came meanwhile", async () => {
  const speakers = ["Speaker 2", "Speaker 3"];
  const record = main.sessions.saveSession({
    transcript: speakers.map((speaker) => ({ channel: "them", speaker, text: "Good morning." })),
    speakerSuggestions: [
      { label: "Speaker 2", name: "Ana", from: "invite" },
      { label: "Speaker 3", name: "Ben", from: "invite" },
    ],
  });
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  main.sessions.saveSession({ ...record, aiNotes: "We ship on Friday." });
  for (const use of document.querySelectorAll<HTMLElement>("#nt-sessions .nt-spk-use")) use.click();
  await settle();
  expect(records()).toMatchObject([
    { aiNotes: "We ship on Friday.", transcript: [{ speaker: "Ana" }, { speaker: "Ben" }] },
  ]);
});

test("Restore saves what it replaces, opens the record itself, and waits for the end of a recording", async () => {
  const first = await start();
  say("Old meeting.");
  stop();
  await settle();
  const [old] = structuredClone(records());
  await start();
  say("New meeting.");
  await restore();
  expect(byId("nt-thoughts").hidden).toBe(true);
  stop();
  typeInto("notes-body", "Typed after the meeting");
  await restore();
  expect(byId("nt-thoughts").hidden).toBe(false);
  expect(document.activeElement).toBe(byId("nt-tab-thoughts"));
  typeInto("notes-body", "Added later");
  summarise(first, "Summary written again");
  await settle(10_000);
  expect(records()).toMatchObject([
    {
      id: old?.id,
      createdAt: old?.createdAt,
      notes: "Added later",
      aiNotes: "Summary written again",
      transcript: [{ text: "Old meeting." }],
    },
    { notes: "Typed after the meeting", transcript: [{ text: "New meeting." }] },
  ]);
});

test("Copy on the Summary tab leaves out what the user wrote for themselves, and what was said", async () => {
  const recorded = await start();
  say("See you on Friday.");
  typeInto("notes-body", "Tom was late again");
  stop();
  summarise(recorded, "We meet on Friday.");
  await settle();
  const copied = async (tab: string) => {
    press(`#nt-tab-${tab}`);
    press("#notes-copy");
    await settle(3000);
    return String(clipboardWrite.mock.lastCall);
  };
  const summary = await copied("summary");
  expect(summary).toContain("We meet on Friday.");
  expect(summary).not.toMatch(/Tom was late again|See you on Friday|#/);
  expect(await copied("thoughts")).toMatch(
    /We meet on Friday[^]*Tom was late again[^]*See you on Friday/,
  );
});

test("a restored discussion is saved again only once it is changed, and then with its transcript", async () => {
  await start();
  say("See you on Friday.");
  typeInto("notes-body", "Bring cake");
  stop();
  await settle();
  await restore();
  await restore();
  await settle(10_000);
  expect(records()).toHaveLength(1);
  press("#notes-copy");
  await settle();
  expect(clipboardWrite).toHaveBeenLastCalledWith(expect.stringContaining("See you on Friday."));
  typeInto("notes-body", "Bring two cakes");
  await settle(10_000);
  const transcript = [{ text: "See you on Friday." }];
  expect(records()).toMatchObject([{ notes: "Bring two cakes", transcript }]);
  await start();
  say("Hello.");
  stop();
  await settle();
  expect(records()).toMatchObject([{ transcript }, { transcript: [{ text: "Hello." }] }]);
});

test("the next recording begins without the notes of a restored discussion", async () => {
  await start();
  say("Old words.");
  typeInto("notes-body", "Bring cake");
  stop();
  await settle();
  await restore();
  await start();
  say("New words.");
  stop();
  await settle();
  expect(records()).toMatchObject([
    { notes: "Bring cake", transcript: [{ text: "Old words." }] },
    { notes: "", transcript: [{ text: "New words." }] },
  ]);
});

test("a name given in the last meeting's record reaches its summary and its late words", async () => {
  const first = await start();
  say("Hello.");
  stop();
  await start();
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  summarise(first, "Speaker 2 will call.");
  await settle();
  press(".nt-spk > button");
  const name = document.querySelector<HTMLInputElement>(".nt-spk-field");
  if (name) name.value = " Tom  Baker ";
  name?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  await settle();
  say("Bye.", {}, first);
  await settle(5_000);
  const { aiNotes, transcript = [] } = records()[0] ?? {};
  expect(aiNotes).toBe("Tom Baker will call.");
  expect(transcript).toMatchObject([{ speaker: "Tom Baker" }, { speaker: "Tom Baker" }]);
});

test("discussions older than the newest fifty are a press away", async () => {
  await start();
  say("Good morning.");
  stop();
  await settle();
  const [record] = records();
  for (let at = 1; at <= 60; at += 1) main.sessions.saveSession({ ...record, id: `old-${at}` });
  press("#nt-tab-sessions");
  await settle();
  const count = () => document.querySelectorAll(".nt-session").length;
  expect(count()).toBe(50);
  press(".nt-older");
  await settle();
  expect([count(), document.querySelector(".nt-older")]).toEqual([61, null]);
});

test("a double-click on Delete spares the discussion that moves under the pointer", async () => {
  for (const words of ["First.", "Second."]) {
    await start();
    say(words);
    stop();
    await settle();
  }
  press("#nt-tab-sessions");
  await settle();
  for (const detail of [1, 2]) {
    document.querySelector(".nt-delete")?.dispatchEvent(new MouseEvent("click", { detail }));
    await settle();
  }
  expect(records()).toHaveLength(1);
});

test("a deleted discussion does not come back with its summary", async () => {
  const recorded = await start();
  say("Forget this.");
  press("#nt-tab-sessions");
  stop();
  await settle();
  press(".nt-delete");
  await settle();
  summarise(recorded, "Summary");
  await settle(10_000);
  expect(records()).toEqual([]);
});

test("Undo brings back deleted discussions, with the summary that came meanwhile", async () => {
  const first = await start();
  say("First meeting.");
  stop();
  const recorded = await start();
  say("Second meeting.");
  typeInto("notes-body", "Order paper");
  stop();
  press("#nt-tab-sessions");
  await settle();
  const before = structuredClone(records());
  press(".nt-delete");
  await settle(15_000);
  press(".nt-delete");
  await settle(15_000);
  summarise(recorded, "Summary of the second");
  await settle();
  expect(records()).toEqual([]);
  const save = vi.spyOn(ov, "sessionSave").mockRejectedValue(new Error("disk full"));
  press("#notice .ot-btn");
  await settle();
  save.mockRestore();
  expect(byId("notice").textContent).toContain("Couldn’t bring the discussion back.");
  press("#notice .ot-btn");
  await settle(5_000);
  const [one, two] = before;
  expect(records()).toEqual([
    one,
    { ...two, title: "Summary of the second", aiNotes: "Summary of the second" },
  ]);
  expect(document.querySelectorAll(".nt-session")).toHaveLength(2);
  say("Last words.", {}, first);
  await settle(5_000);
  expect(records()[0]).toMatchObject({ transcript: [{}, { text: "Last words." }] });
});

test("Undo keeps the user's changes to the summary when a new one comes later", async () => {
  const recorded = await start();
  say("Call Ann.");
  summarise(recorded, "- [ ] Call Ann");
  press("#nt-sum-edit");
  typeInto("notes-ai-edit", "- [x] Call Ann");
  stop();
  press("#nt-tab-sessions");
  await settle();
  press(".nt-delete");
  await settle();
  press("#notice .ot-btn");
  await settle();
  summarise(recorded, "- [ ] Call Ann and Bob");
  await settle();
  expect(records().at(-1)?.aiNotes).toBe("- [x] Call Ann");
});

test.each([
  { name: "after 20 seconds", pass: () => settle(20_000) },
  {
    name: "when another account is signed in",
    pass: async () => main.signIn("ada"),
  },
])("a deletion can't be taken back $name", async ({ pass }) => {
  await start();
  say("Forget this.");
  stop();
  press("#nt-tab-sessions");
  await settle();
  press(".nt-delete");
  await settle();
  expect(byId("notice")).toMatchObject({ hidden: false });
  await pass();
  expect(byId("notice")).toMatchObject({ hidden: true });
});

test("a deleted discussion leaves nothing on the page, and what is typed next is kept", async () => {
  const recorded = await start();
  say("Forget this.");
  typeInto("notes-body", "Secret");
  await settle(10_000);
  press("#nt-tab-sessions");
  await settle();
  press(".nt-delete");
  await settle();
  expect(records()).toHaveLength(1); // notes are still taken
  stop();
  summarise(recorded, "Summary");
  await settle();
  press(".nt-delete");
  await settle();
  expect([records(), await ov.notesGet(), await ov.ntTranscriptGet()]).toEqual([[], "", []]);
  typeInto("notes-body", "Agenda");
  await settle(10_000);
  press("#nt-tab-sessions");
  await settle();
  press(".nt-delete");
  await settle(10_000);
  expect([records(), await ov.notesGet()]).toEqual([[], "Agenda"]);
  await start();
  say("Good morning.");
  stop();
  await settle();
  expect(records()).toMatchObject([{ notes: "Agenda", transcript: [{ text: "Good morning." }] }]);
});

test("an answer about the discussion is drawn as a list where it is one", async () => {
  press("#nt-missed");
  await settle();
  const points = byId("meeting-qa-answer").querySelectorAll("li");
  expect([...points].map(({ textContent }) => textContent)).toEqual(["Budget", "Dates"]);
});

test("typing after a question replaces it, but not one that was typed while it was answered", async () => {
  const box = byId("meeting-qa-input");
  if (!(box instanceof HTMLInputElement)) throw new Error("the question is typed in an input");
  typeInto(box.id, "Who buys paper?");
  press("#meeting-qa-btn");
  expect([document.activeElement, box.selectionStart, box.selectionEnd]).toEqual([box, 0, 15]);
  typeInto(box.id, "When?");
  box.setSelectionRange(5, 5);
  byId("nt-ask").dispatchEvent(new Event("submit", { cancelable: true }));
  expect(box.selectionStart).toBe(5);
  await settle();
});

test("an update of the summary is suggested only once enough has been said for one", async () => {
  await start();
  const shown = () => ["nt-sum-short", "nt-sum-none"].filter((id) => !byId(id).hidden);
  for (const words of ["Hello.", "Hello.", "Can you hear me?", "Yes."]) say(words);
  expect(shown()).toEqual(["nt-sum-short"]);
  say("Then let us begin.");
  expect(shown()).toEqual(["nt-sum-none"]);

  stop();
  await settle(60_000);
  await restore();
  expect(shown()).toEqual(["nt-sum-none"]);
  await start(); // with an empty transcript
  expect(shown()).toEqual(["nt-sum-short"]);

  for (let second = 1; second < 6; second += 1) say("Good.");
  await load(); // the page was reloaded in mid-call
  expect(shown()).toEqual(["nt-sum-none"]);
});

test("a summary changed by hand is replaced only on request", async () => {
  const recorded = await start();
  summarise(recorded, "- [ ] Call Ann");
  press("#nt-sum-edit");
  press("#nt-sum-edit");
  press("#nt-recap-now");
  await settle();
  expect(recapNow).toHaveBeenCalledTimes(1);
  await settle(4_000);
  press("#nt-sum-edit");
  expect(field("notes-ai-edit").value).toBe("- [ ] Call Ann");
  typeInto("notes-ai-edit", "- [x] Call Ann");
  press("#nt-sum-edit");
  expect(byId("notes-ai").textContent).toBe("☑ Call Ann");
  press("#nt-recap-now");
  expect([recapNow.mock.calls.length, byId("nt-sum-confirm").hidden]).toEqual([1, false]);
  for (const id of ["page-notes", "nt-summary"]) byId(id).hidden = false;
  const escape = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
  document.body.dispatchEvent(escape); // else the window would close
  expect([escape.defaultPrevented, byId("nt-sum-confirm").hidden]).toEqual([true, true]);
  press("#nt-recap-now");
  recapNow.mockResolvedValueOnce({ ok: false, reason: "too-short" });
  press("#nt-sum-replace");
  await settle();
  expect(byId("nt-recap-now").textContent).toBe("Too short to summarise");
  await settle(4_000);
  press("#nt-recap-now");
  press("#nt-sum-replace");
  await settle();
  summarise(recorded, "- [ ] Call Bob");
  await settle();
  expect(records().at(-1)?.aiNotes).toBe("- [ ] Call Bob");
  press("#nt-sum-edit");
  typeInto("notes-ai-edit", "- [x] Call Bob");
  stop();
  summarise(recorded, "- [ ] Call Bob and Ann");
  await settle();
  expect(records().at(-1)?.aiNotes).toBe("- [x] Call Bob");
  expect(byId("nt-sum-confirm").hidden).toBe(false);
  press("#nt-sum-replace");
  expect(field("notes-ai-edit").hidden).toBe(true);
  await settle();
  summarise(recorded, "- [ ] Call Cem");
  await settle();
  expect(byId("notes-ai").textContent).toBe("☐ Call Cem");
  await settle(4_000);
  press("#nt-sum-edit"); // and changes nothing
  press("#nt-recap-now");
  expect(field("notes-ai-edit").hidden).toBe(true);
});

test("a summary that arrives while the one before is open for editing is not undone by Done", async () => {
  const recorded = await start();
  summarise(recorded, "- [ ] Call Ann");
  press("#nt-sum-edit");
  stop();
  summarise(recorded, "- [ ] Call Ann and Bob");
  expect(field("notes-ai-edit").value).toBe("- [ ] Call Ann and Bob");
  press("#nt-sum-edit");
  await settle();
  expect(records().at(-1)?.aiNotes).toBe("- [ ] Call Ann and Bob");
});

test("thoughts that reached the box without an event are stored before the app quits", async () => {
  field("notes-body").value = "Dictated.";
  await flushCommits();
  expect(await ov.notesGet()).toBe("Dictated.");
});

test("a quit waits for the save of a stop that is queued behind another", async () => {
  await start();
  say("Hello.");
  const save = ov.sessionSave.bind(ov);
  let answer = () => {};
  vi.spyOn(ov, "sessionSave").mockImplementationOnce(async (record) => {
    await new Promise<void>((resolve) => (answer = resolve));
    return save(record);
  });
  await settle(5_000);
  say("Bye.");
  stop();
  const quit = flushCommits().then(() => records()[0]?.transcript.length);
  await settle();
  answer();
  expect(await quit).toBe(2);
});

test("thoughts are stored once, after a pause in typing", async () => {
  const notesSet = vi.spyOn(ov, "notesSet");
  for (const text of ["a", "ab", "abc"]) {
    typeInto("notes-body", text);
    await settle(600);
  }
  expect([notesSet.mock.calls.length, byId("notes-status").textContent]).toEqual([0, "Saving…"]);
  await settle(100);
  expect([notesSet.mock.calls, byId("notes-status").textContent]).toEqual([[["abc", 1]], "Saved"]);
  await settle(1_200);
  expect(byId("notes-status").textContent).toBe("");
});
