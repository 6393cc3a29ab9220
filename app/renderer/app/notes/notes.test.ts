import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { PayloadOf, PushChannel } from "#bridge/channels.ts";
import type { LiveTurn, SavedSession } from "#bridge/types/notes.ts";
import type { ListenState } from "#bridge/types/speech.ts";
import type { MainSurfaces } from "#page/bridges.ts";
import markup from "../../index.html?raw";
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

type Record = SavedSession & { epoch?: number };

/** The main process: what it stores for the account that is signed in. */
const main = {
  epoch: 1,
  thoughts: "",
  summary: "",
  sessions: new Map<string, Record>(),
  saves: 0,
};
const listeners = new Map<string, ((payload: never) => void)[]>();
function push<C extends PushChannel>(channel: C, payload: PayloadOf<C>): void {
  for (const listener of listeners.get(channel) ?? []) listener(payload as never);
}
const isCurrent = (epoch: number) => !Number.isFinite(epoch) || epoch === main.epoch;

const ov = {
  on: (channel: string, listener: (payload: never) => void) =>
    void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
  sessionEpoch: async () => main.epoch,
  notesGet: async () => main.thoughts,
  notesSet: vi.fn(async (text: string, epoch: number) => {
    if (!isCurrent(epoch)) return { code: "account_changed" };
    main.thoughts = text;
    return { ok: true };
  }),
  autoRecapGet: async () => main.summary,
  autoRecapClear: async (epoch: number) => {
    if (isCurrent(epoch)) main.summary = "";
  },
  sessionList: async (limit = 50) =>
    [...main.sessions.values()]
      .slice(0, limit)
      .map((record) => ({ ...record, turnCount: record.transcript.length })),
  sessionLoad: async (id: string) => structuredClone(main.sessions.get(id) ?? null),
  sessionDelete: async (id: string) => main.sessions.delete(id),
  async sessionSave({ epoch = NaN, ...record }: Record) {
    if (!isCurrent(epoch)) return { persisted: false, reason: "account-changed" };
    const saved = { ...record, id: record.id ?? `record-${++main.saves}` };
    main.sessions.set(saved.id, structuredClone(saved));
    return { ...saved, persisted: true };
  },
  captureState: vi.fn(async (): Promise<Partial<ListenState>> => ({ active: false })),
  ntTranscriptGet: async () => [...notes.sessionTurns],
  speechClear: vi.fn(async () => ({ ok: true })),
  speechRestore: async () => ({ ok: true }),
  ntRenameSpeaker: async () => ({ ok: true, count: 1 }),
  audioFarSide: vi.fn(async () => "native"),
  permStatus: async () => null,
  recapNow: vi.fn(async () => true as unknown),
  requestFocus: async () => true,
  clipboardWrite: vi.fn(async () => ({ ok: true })),
  meetingAsk: async () => ({ answer: "You missed:\n\n- **Budget**\n- Dates" }),
};

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const records = () => [...main.sessions.values()];
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
function typeInto(id: string, text: string): void {
  field(id).value = text;
  field(id).dispatchEvent(new Event("input"));
}
/** The start of the latest recording. */
let recording = 0;
async function start(): Promise<number> {
  await settle(10); // each recording has a start time of its own
  recording = Date.now();
  push("listen:state", { active: true, tier: "idle", fresh: true, startedAt: recording });
  return recording;
}
const stop = (wipe?: boolean) =>
  push("listen:state", { active: false, ...(wipe !== undefined && { wipe }) });
function say(text: string, turn: Partial<LiveTurn> = {}): void {
  const ts = Date.now();
  const heard = { channel: "them", speaker: "Speaker 2", ts, startedAt: ts, text } as const;
  push("speech:turn", { ...heard, discussion: recording, ...turn });
}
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
  ov.audioFarSide.mockImplementationOnce(
    () => new Promise((resolve) => (open = () => resolve("native"))),
  );
  void toggleCapture();
  return () => open();
}
/** The main process also stores the summary of the latest recording. */
function summarise(startedAt: number, summary: string): void {
  if (startedAt === recording) main.summary = summary;
  push("notes:auto-recap", { notes: summary, startedAt, speakers: [] });
}

/** Restores the first discussion of the list. */
async function restore(): Promise<void> {
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  document.querySelector<HTMLElement>(".nt-detail-bar .ot-btn:last-child")?.focus();
  press(".nt-detail-bar .ot-btn:last-child");
  await settle();
}

/** Loads the page, as at a launch of the app. */
async function load(): Promise<void> {
  listeners.clear();
  document.body.innerHTML = markup.slice(markup.indexOf("<div"), markup.indexOf("<script"));
  Object.assign(notes, {
    notesText: "",
    notesLoaded: false,
    notesPainted: "",
    aiNotesText: "",
    aiNotesEdited: false,
    sessionTurns: [],
    ntSpeakers: [],
    earlier: [],
    acctEpoch: null,
  });
  pageState.windowOpen = true;
  byId("page-notes").hidden = false;
  startNotes();
  await startCaptureState();
  startMeetingTurns();
  startAutoSummary();
  await settle();
}

beforeEach(async () => {
  vi.useFakeTimers();
  localStorage.clear();
  Object.assign(main, { epoch: 1, thoughts: "", summary: "", saves: 0 });
  main.sessions.clear();
  Object.assign(window, { ov: ov as unknown as MainSurfaces["ov"] });
  await load();
});
afterEach(async () => {
  if (pageState.listening) stop();
  await settle(60_000);
  vi.useRealTimers();
});

test("a meeting becomes one record, from its first words to its summary", async () => {
  typeInto("notes-body", "Ask about the paper");
  const startedAt = await start();
  say("Is that the paper?", { channel: "you", speaker: "You", startedAt: startedAt + 5 });
  say("The quote came in.", { startedAt });
  stop();
  summarise(startedAt, "## In short\nThe paper costs more.");
  await settle();
  expect(records().at(-1)).toMatchObject({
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
  say("Last word of the first.", { startedAt: first + 1, ts: first + 2, discussion: first });
  const corrected = { ts: first + 2, text: "Last words of the first." };
  push("speech:turn-corrected", { channel: "them", speaker: "Speaker 2", ...corrected });
  summarise(first, "Summary of the first");
  stop();
  await settle(1_000);
  expect(records()).toMatchObject([
    {
      notes: "Typed during the first",
      aiNotes: "Summary by hand",
      transcript: [{ text: "First meeting." }, { text: "Last words of the first." }],
    },
    { createdAt: new Date(second).toISOString(), notes: "", aiNotes: "", transcript: [{}] },
  ]);
  expect([field("notes-body").value, field("nt-find").value, main.thoughts]).toEqual(["", "", ""]);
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
  expect(main.thoughts).toBe(typed);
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
  main.thoughts = "Kept from yesterday";
  await load();
  await start();
  say("Good morning.");
  stop();
  await start();
  expect(records()).toMatchObject([{ notes: "Kept from yesterday" }]);
  expect(main.thoughts).toBe("");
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

test("text that a saved discussion holds does not return after a relaunch", async () => {
  typeInto("notes-body", "Already saved");
  await settle(10_000);
  expect(main.thoughts).toBe("Already saved");
  await load();
  expect([field("notes-body").value, main.thoughts, records().length]).toEqual(["", "", 1]);
});

test("an earlier version of a changed summary does not join the next meeting after a relaunch", async () => {
  const startedAt = await start();
  say("We need paper.");
  stop();
  summarise(startedAt, "Speaker 2 buys paper.");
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
  await start();
  say("Confidential.");
  typeInto("notes-body", "Mine");
  await flushCommits(); // signing out waits for this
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
  Object.assign(main, { epoch: 2, thoughts: "Theirs" });
  push("auth:changed", { epoch: 2 });
  expect(byId("nt-sessions").textContent).toBe("");
  expect(asked.map((id) => field(id).value)).toEqual(["", ""]);
  stop();
  await settle(60_000);
  expect([field("notes-body").value, main.thoughts]).toEqual(["Theirs", "Theirs"]);
  expect(records()[0]).toEqual(before[0]);
  expect(JSON.stringify(records().slice(1))).not.toMatch(/Confidential|Mine/);
});

test("a recorded meeting does not join the next one after its account has signed in again", async () => {
  const recorded = await start();
  say("First meeting.");
  typeInto("notes-body", "Order paper");
  stop();
  summarise(recorded, "Tom buys paper.");
  await flushCommits();
  push("auth:changed", { epoch: ++main.epoch });
  await settle();
  expect([field("notes-body").value, notes.aiNotesText]).toEqual(["", ""]);
  typeInto("notes-body", "Agenda");
  await settle(60_000);
  push("auth:changed", { epoch: ++main.epoch });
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
  { next: "account", goOn: async () => push("auth:changed", { epoch: ++main.epoch }) },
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
  stop(true);
  say("A late line");
  await settle(10_000);
  expect(records()).toMatchObject([{ notes: "Agenda", transcript: [] }]);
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
    push("listen:state", { active: false, wipe: true, isRefused: true });
    await settle(10_000);
    expect(field("notes-body").value).toBe(given.shown);
    expect(isMarked()).toBe(!given.typed); // the unread summary is back too
    expect(records()[0]).toMatchObject({ notes: "Order paper", transcript: [{}] });
    expect(records()).toHaveLength(given.typed ? 2 : 1);
    expect(ov.speechClear).toHaveBeenCalledTimes(given.typed ? 1 : 0);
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
      stop(true);
    }
    say("Last words.", { discussion: first });
    summarise(first, "Summary of the meeting");
    await settle(10_000);
    expect(records()[0]).toMatchObject({
      aiNotes: "Summary of the meeting",
      transcript: [{ text: "First words." }, { text: "Last words." }],
    });
    expect(JSON.stringify(records().slice(1))).not.toMatch(/Last words|Summary/);
  },
);

test("a page that is loaded again in mid-call files the call's summary into its record", async () => {
  const first = await start();
  say("Before.");
  ov.captureState.mockResolvedValueOnce({ active: true, startedAt: first });
  await load();
  say("After.");
  stop();
  await start();
  summarise(first, "Summary of the call");
  await settle(10_000);
  expect(records().filter(({ aiNotes }) => aiNotes !== "")).toMatchObject([
    { createdAt: new Date(first).toISOString(), transcript: [{ text: "After." }] },
  ]);
});

test("a page that is loaded again in mid-call keeps the thoughts that are already saved", async () => {
  const startedAt = await start();
  typeInto("notes-body", "Ask about the price.");
  await settle(10_000);
  expect(records()).toMatchObject([{ notes: "Ask about the price." }]);
  ov.captureState.mockResolvedValue({ active: true, startedAt });
  await load();
  ov.captureState.mockResolvedValue({ active: false });
  expect(field("notes-body").value).toBe("Ask about the price.");
});

test("a discussion whose save is refused is saved later, also after the next start", async () => {
  await start();
  say("Hard to save.");
  const save = vi.spyOn(ov, "sessionSave").mockRejectedValue(new Error("disk full"));
  stop();
  await start();
  await settle(20_000);
  expect(records()).toEqual([]);
  save.mockRestore();
  stop(); // saves the next discussion, and must not cancel the retry
  await settle(10_000);
  expect(records()).toMatchObject([{ transcript: [{ text: "Hard to save." }] }]);
});

test("a refused discussion would be lost by a sign-out, and the next account is told of its own", async () => {
  const save = vi.spyOn(ov, "sessionSave").mockRejectedValue(new Error("disk full"));
  const refused = async (): Promise<unknown[]> => {
    startExchange("ask", "Why is it hard to save?");
    await flushCommits();
    return told();
  };
  const told = () => [hasUnsaved(), byId("notice").textContent.includes("couldn’t be saved")];
  expect(await refused()).toEqual([true, true]);
  push("auth:changed", { epoch: ++main.epoch });
  expect(told()).toEqual([false, false]);
  expect(await refused()).toEqual([true, true]);
  save.mockRestore();
  await flushCommits();
  expect(told()).toEqual([false, false]);
  forgetConversation();
});

test("a saved discussion that can't be changed or deleted is not left without a word", async () => {
  await start();
  say("Good morning.");
  stop();
  await settle();
  // The page no longer knows the discussion.
  for (const record of records()) main.sessions.set("old", { ...record, id: "old" });
  main.sessions.delete(records()[0]?.id ?? "");
  press("#nt-tab-sessions");
  await settle();
  const save = vi.spyOn(ov, "sessionSave").mockRejectedValue(new Error("disk full"));
  const remove = vi.spyOn(ov, "sessionDelete").mockResolvedValue(false);
  press(".nt-open");
  await settle();
  renameSpeaker("Tom");
  await settle();
  expect(byId("notice").textContent).toContain("Your discussion couldn’t be saved.");
  press(".nt-all");
  await settle();
  press(".nt-delete");
  await settle();
  expect(byId("notice").textContent).toContain("Couldn’t delete the discussion. Try again.");
  save.mockRestore();
  remove.mockRestore();
});

test("two names that are accepted at once are both stored, and keep the summary that came meanwhile", async () => {
  await start();
  for (const speaker of ["Speaker 2", "Speaker 3"]) say("Good morning.", { speaker });
  stop();
  await settle();
  // The page no longer knows the discussion.
  const [record] = records();
  if (!record) throw new Error("nothing was saved");
  main.sessions.clear();
  const speakerSuggestions = [
    { label: "Speaker 2", name: "Ana", from: "invite" },
    { label: "Speaker 3", name: "Ben", from: "invite" },
  ] as const;
  main.sessions.set("old", { ...record, id: "old", speakerSuggestions: [...speakerSuggestions] });
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  Object.assign(main.sessions.get("old") ?? {}, { aiNotes: "We ship on Friday." });
  for (const use of document.querySelectorAll<HTMLElement>("#nt-sessions .nt-spk-use")) use.click();
  await settle();
  expect(records()).toMatchObject([
    { aiNotes: "We ship on Friday.", transcript: [{ speaker: "Ana" }, { speaker: "Ben" }] },
  ]);

  Object.assign(main.sessions.get("old") ?? {}, { aiNotes: "We ship on Monday." });
  vi.spyOn(ov, "sessionLoad").mockResolvedValueOnce(null); // can't be read just now
  renameSpeaker("Tom");
  await settle();
  expect(records()).toMatchObject([{ aiNotes: "We ship on Monday.", transcript: [{}, {}] }]);
  expect(byId("notice").textContent).toContain("Your discussion couldn’t be saved.");
});

test("a speaker of the latest meeting who can't be renamed leaves the button that saves again", async () => {
  await start();
  say("Good morning.");
  stop();
  await settle();
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  const save = vi.spyOn(ov, "sessionSave").mockRejectedValue(new Error("disk full"));
  renameSpeaker("Tom");
  await settle();
  expect(byId("notice").querySelector(".ot-btn")).toMatchObject({ hidden: false });
  save.mockRestore();
  press("#notice .ot-btn");
  await settle();
  expect(records()).toMatchObject([{ transcript: [{ speaker: "Tom" }] }]);
});

test("Restore saves what it replaces, opens the record itself, and waits for the end of a recording", async () => {
  await start();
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
  summarise(0, "Summary written again");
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
  await start();
  say("See you on Friday.");
  typeInto("notes-body", "Tom was late again");
  stop();
  summarise(recording, "We meet on Friday.");
  await settle();
  const copied = async (tab: string) => {
    press(`#nt-tab-${tab}`);
    press("#notes-copy");
    await settle(3000);
    return String(ov.clipboardWrite.mock.lastCall);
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
  expect(ov.clipboardWrite).toHaveBeenLastCalledWith(expect.stringContaining("See you on Friday."));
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

test.each([
  { name: "before the name is given", isEarly: true },
  { name: "after it", isEarly: false },
])("a late summary of the last meeting, $name, keeps its place", async ({ isEarly }) => {
  const first = await start();
  say("Hello.");
  stop();
  await start();
  press("#nt-tab-sessions");
  await settle();
  press(".nt-open");
  await settle();
  if (isEarly) summarise(first, "Speaker 2 will call.");
  await settle();
  press(".nt-spk > button");
  const name = document.querySelector<HTMLInputElement>(".nt-spk-field");
  if (name) name.value = " Tom  Baker ";
  name?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  await settle();
  if (!isEarly) {
    say("Bye.", { discussion: first });
    summarise(first, "Speaker 2 will call.");
  }
  await settle();
  const { aiNotes, transcript = [] } = records()[0] ?? {};
  expect(aiNotes).toBe("Tom Baker will call.");
  expect(new Set(transcript.map((turn) => (turn as LiveTurn).speaker))).toEqual(
    new Set(["Tom Baker"]),
  );
});

test("discussions older than the newest fifty are a press away", async () => {
  await start();
  say("Good morning.");
  stop();
  await settle();
  const [record] = records();
  for (let at = 1; record && at <= 60; at += 1) main.sessions.set(`old-${at}`, record);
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
  const startedAt = await start();
  say("Forget this.");
  press("#nt-tab-sessions");
  stop();
  await settle();
  press(".nt-delete");
  await settle();
  summarise(startedAt, "Summary");
  await settle(10_000);
  expect(records()).toEqual([]);
});

test("Undo brings back deleted discussions, with the summary that came meanwhile", async () => {
  const first = await start();
  say("First meeting.");
  stop();
  const startedAt = await start();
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
  summarise(startedAt, "Summary of the second");
  await settle();
  expect(records()).toEqual([]);
  const save = vi.spyOn(ov, "sessionSave").mockRejectedValue(new Error("disk full"));
  press("#notice .ot-btn");
  await settle();
  save.mockRestore();
  expect(byId("notice").textContent).toContain("Couldn’t bring the discussion back.");
  press("#notice .ot-btn");
  await settle();
  const [one, two] = before;
  expect(records()).toEqual([
    one,
    { ...two, title: "Summary of the second", aiNotes: "Summary of the second" },
  ]);
  expect(document.querySelectorAll(".nt-session")).toHaveLength(2);
  say("Last words.", { discussion: first });
  await settle();
  expect(records()[0]).toMatchObject({ transcript: [{}, { text: "Last words." }] });
});

test("Undo keeps the user's changes to the summary when a new one comes later", async () => {
  const startedAt = await start();
  say("Call Ann.");
  summarise(startedAt, "- [ ] Call Ann");
  press("#nt-sum-edit");
  typeInto("notes-ai-edit", "- [x] Call Ann");
  stop();
  press("#nt-tab-sessions");
  await settle();
  press(".nt-delete");
  await settle();
  press("#notice .ot-btn");
  await settle();
  summarise(startedAt, "- [ ] Call Ann and Bob");
  await settle();
  expect(records().at(-1)?.aiNotes).toBe("- [x] Call Ann");
});

test.each([
  { name: "after 20 seconds", pass: () => settle(20_000) },
  {
    name: "when another account is signed in",
    pass: async () => push("auth:changed", { epoch: ++main.epoch }),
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
  ov.speechClear.mockClear();
  const startedAt = await start();
  say("Forget this.");
  typeInto("notes-body", "Secret");
  await settle(10_000);
  press("#nt-tab-sessions");
  await settle();
  press(".nt-delete");
  await settle();
  expect(records()).toHaveLength(1); // notes are still taken
  stop();
  summarise(startedAt, "Summary");
  await settle();
  press(".nt-delete");
  await settle();
  expect([records(), main.thoughts, main.summary]).toEqual([[], "", ""]);
  expect(ov.speechClear).toHaveBeenCalledTimes(1);
  typeInto("notes-body", "Agenda");
  await settle(10_000);
  press("#nt-tab-sessions");
  await settle();
  press(".nt-delete");
  await settle(10_000);
  expect([records(), main.thoughts]).toEqual([[], "Agenda"]);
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
  const startedAt = await start(); // with an empty transcript
  expect(shown()).toEqual(["nt-sum-short"]);

  for (let second = 1; second < 6; second += 1) say("Good.");
  const heard = notes.sessionTurns.map((turn, index) => ({ ...turn, ts: turn.ts + index }));
  vi.spyOn(ov, "ntTranscriptGet").mockResolvedValueOnce(heard);
  ov.captureState.mockResolvedValueOnce({ active: true, startedAt });
  await load(); // the page was reloaded in mid-call
  expect(shown()).toEqual(["nt-sum-none"]);
});

test("a summary changed by hand is replaced only on request", async () => {
  const startedAt = await start();
  summarise(startedAt, "- [ ] Call Ann");
  press("#nt-sum-edit");
  press("#nt-sum-edit");
  press("#nt-recap-now");
  expect(ov.recapNow).toHaveBeenCalledTimes(1);
  await settle(4_000);
  press("#nt-sum-edit");
  expect(field("notes-ai-edit").value).toBe("- [ ] Call Ann");
  typeInto("notes-ai-edit", "- [x] Call Ann");
  press("#nt-sum-edit");
  expect(byId("notes-ai").textContent).toBe("☑ Call Ann");
  press("#nt-recap-now");
  expect([ov.recapNow.mock.calls.length, byId("nt-sum-confirm").hidden]).toEqual([1, false]);
  for (const id of ["page-notes", "nt-summary"]) byId(id).hidden = false;
  const escape = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
  document.body.dispatchEvent(escape); // else the window would close
  expect([escape.defaultPrevented, byId("nt-sum-confirm").hidden]).toEqual([true, true]);
  press("#nt-recap-now");
  ov.recapNow.mockResolvedValueOnce({ ok: false, reason: "too-short" });
  press("#nt-sum-replace");
  await settle();
  expect(byId("nt-recap-now").textContent).toBe("Too short to summarise");
  summarise(startedAt, "- [ ] Call Bob");
  await settle();
  expect(records().at(-1)?.aiNotes).toBe("- [ ] Call Bob");
  press("#nt-sum-edit");
  typeInto("notes-ai-edit", "- [x] Call Bob");
  stop();
  summarise(startedAt, "- [ ] Call Bob and Ann");
  await settle();
  expect(records().at(-1)?.aiNotes).toBe("- [x] Call Bob");
  expect([byId("nt-sum-confirm").hidden, main.summary]).toEqual([false, ""]);
  press("#nt-sum-replace");
  expect(field("notes-ai-edit").hidden).toBe(true);
  summarise(startedAt, "- [ ] Call Cem");
  await settle();
  expect(byId("notes-ai").textContent).toBe("☐ Call Cem");
  await settle(4_000);
  press("#nt-sum-edit"); // and changes nothing
  press("#nt-recap-now");
  expect(field("notes-ai-edit").hidden).toBe(true);
});

test("a summary that arrives while the one before is open for editing is not undone by Done", async () => {
  const startedAt = await start();
  summarise(startedAt, "- [ ] Call Ann");
  press("#nt-sum-edit");
  stop();
  summarise(startedAt, "- [ ] Call Ann and Bob");
  expect(field("notes-ai-edit").value).toBe("- [ ] Call Ann and Bob");
  press("#nt-sum-edit");
  await settle();
  expect(records().at(-1)?.aiNotes).toBe("- [ ] Call Ann and Bob");
});

test("a recording that starts from a changed summary gets its own", async () => {
  main.summary = "Yesterday";
  await load();
  typeInto("notes-ai-edit", "Yesterday, by hand");
  await settle(10_000);
  const startedAt = await start();
  say("Good morning.");
  stop();
  summarise(startedAt, "Today");
  await settle(10_000);
  expect(records()).toMatchObject([{ aiNotes: "Yesterday, by hand" }, { aiNotes: "Today" }]);
});

test("thoughts that reached the box without an event are stored before the app quits", async () => {
  field("notes-body").value = "Dictated.";
  await flushCommits();
  expect([main.thoughts, records().map((it) => it.notes)]).toEqual(["Dictated.", ["Dictated."]]);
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
  ov.notesSet.mockClear();
  for (const text of ["a", "ab", "abc"]) {
    typeInto("notes-body", text);
    await settle(600);
  }
  expect([ov.notesSet.mock.calls.length, byId("notes-status").textContent]).toEqual([0, "Saving…"]);
  await settle(100);
  expect([ov.notesSet.mock.calls, byId("notes-status").textContent]).toEqual([
    [["abc", 1]],
    "Saved",
  ]);
  await settle(1_200);
  expect(byId("notes-status").textContent).toBe("");
});
