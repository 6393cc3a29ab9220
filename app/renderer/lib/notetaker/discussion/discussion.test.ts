/*
 * Pins the rules that tie a page's notes to one saved record: what a capture start does to the
 * held discussion, what goes into a record, how queued saves share an id, what a stored marker
 * brings back, and how a summary yields a title. Saving, storage and times are passed in as plain
 * values or stubs, so the tests need no disk or browser. A null id stands for a discussion with no
 * record yet.
 */
import { titleFromSummary } from "./title.ts";
import { expect, test, vi } from "vitest";
import { NotesDiscussion as rules } from "./index.ts";
import type { RecordParts, SessionRecord } from "./record.ts";
import type { PageDiscussion } from "./rules.ts";

const NEW: PageDiscussion = { id: null, startedAt: 1000, captured: false, stopped: false };
/**
 * The empty heldExchanges matters: it lets a test tell exchanges held at the stop from those that
 * the page passes in later.
 */
const STOPPED: PageDiscussion = {
  ...NEW,
  id: "a",
  captured: true,
  stopped: true,
  stoppedAt: 2000,
  heldExchanges: [],
};
const ANA = { label: "Them", name: "Ana", from: "said" } as const;
const PARTS: RecordParts = {
  turns: [],
  exchanges: [],
  thoughts: "idea",
  summary: "",
  speakers: [],
  endedAt: 9000,
  meta: {},
};

// The rows differ in what the page holds. A page that never captured keeps its panes and takes the
// new start time, and one question asked is enough to add saveHeld. A stopped meeting is saved and
// cleared on a fresh start, but keeps its id and its start of 1000 when the capture resumes.
test.each([
  {
    name: "adopts thoughts typed before it",
    held: NEW,
    asks: 0,
    fresh: true,
    id: null,
    startedAt: 5000,
    verdict: { clearPanes: false },
  },
  {
    name: "saves a page that has asked",
    held: NEW,
    asks: 1,
    fresh: true,
    id: null,
    startedAt: 5000,
    verdict: { clearPanes: false, saveHeld: true },
  },
  {
    name: "saves the last meeting before clearing",
    held: STOPPED,
    asks: 0,
    fresh: true,
    id: null,
    startedAt: 5000,
    verdict: { clearPanes: true, saveHeld: true },
  },
  {
    name: "resumes",
    held: STOPPED,
    asks: 0,
    fresh: false,
    id: "a",
    startedAt: 1000,
    verdict: { clearPanes: false },
  },
])("a capture start $name", ({ held, asks, fresh, id, startedAt, verdict }) => {
  const discussion = { id, startedAt, captured: true, stopped: false };
  expect(rules.onCaptureStart(held, { fresh, startedAt: 5000 }, 6000, { asks })).toEqual({
    discussion,
    ...verdict,
  });
});

test("a stopped discussion keeps its end and its exchanges, and drops dismissed names", () => {
  // The speaker is spelled "ANA" while the dismissal says "Ana", so the match must ignore case.
  // The end comes from stoppedAt, 2000 ms, and not from the 9000 in the parts.
  const parts = {
    ...PARTS,
    exchanges: [{ question: "later", answer: "", feature: "ask" }],
    speakers: [{ ...ANA, name: "ANA" }],
  };
  const record = rules.buildRecord(rules.withDismissal(STOPPED, ANA), parts);
  expect(record).toMatchObject({ id: "a", endedAt: "1970-01-01T00:00:02.000Z", exchanges: [] });
  expect(record).not.toHaveProperty("speakerSuggestions");
});

test("saves of one discussion make one record, and never touch a foreign or a deleted one", async () => {
  const save = vi.fn(async ({ id = "new" }: SessionRecord) => ({ id }));
  const onRefused = vi.fn();
  const saver = rules.createSaver<{ held: PageDiscussion }>({
    save,
    // Writing the id back to the owner is what makes the next save of the same page update its
    // record instead of adding another.
    onSaved: (id, _record, owner) => void (owner.held = { ...owner.held, id }),
    onRefused,
  });
  // The record is built inside a callback, so a queued save can read an id that an earlier one has
  // just stored.
  const queue = (owner: { held: PageDiscussion }, parts = PARTS) =>
    saver.queue(() => rules.buildRecord(owner.held, parts), owner);
  const page = { held: NEW };
  save.mockRejectedValueOnce(new Error("disk full"));

  const outcomes = [
    queue(page),
    queue({ held: { ...NEW, startedAt: NaN } }),
    queue(page),
    queue(page),
    queue({ held: STOPPED }),
  ];
  // In order: the disk error gives null, the NaN start gives null without reaching save, the page
  // then gets "new" and reuses it, and id "a", which this saver did not create, is turned away.
  // One failure does not stop the saves behind it.
  expect(await Promise.all(outcomes)).toEqual([null, null, "new", "new", null]);
  saver.forget("new");
  // Neither call may reach save: the page still holds the forgotten id, and the other discussion
  // has only blank thoughts.
  await Promise.all([queue(page), queue({ held: NEW }, { ...PARTS, thoughts: " " })]);
  expect(save.mock.calls.map(([{ id }]) => id)).toEqual([undefined, undefined, "new"]);
  expect(onRefused).toHaveBeenCalledOnce();
});

test("the marker holds no names, and a load never takes over the record it names", () => {
  let stored = "";
  const storage = {
    getItem: () => stored,
    setItem: (_key: string, value: string) => void (stored = value),
    removeItem() {},
  };
  rules.writeMark(storage, rules.withDismissal(STOPPED, ANA));
  expect(stored).not.toContain("Ana");
  // The marker was written with id "a", yet the load yields a null id and a new start time, so
  // later notes cannot overwrite that record.
  expect(rules.onPageLoad(rules.readMark(storage), 7000)).toEqual({ ...NEW, startedAt: 7000 });
});

test("a restored discussion keeps its day until it is saved or recorded", () => {
  const restored = { ...NEW, restored: true } as const;
  const afterLoad = (held: PageDiscussion) => rules.onPageLoad(held, 7000).startedAt;
  const { discussion } = rules.onCaptureStart(restored, { startedAt: 5000 }, 5000);
  // Only the first keeps its start of 1000. Having an id, or having begun a capture, makes the
  // load start afresh at 7000.
  expect([restored, { ...restored, id: "copy" }, discussion].map(afterLoad)).toEqual([
    1000, 7000, 7000,
  ]);
});

// A telling heading wins, while a generic one gives way to the first sentence. The full stops in
// "U.S. Market" and "plan B. Then" do not end a sentence, headings alone give an empty title, and
// thirty words are cut to fifteen plus an ellipsis.
test.each([
  ["# Launch review\n## In short\nWe ship.", "Launch review"],
  ["# Meeting Notes\n## In short\nWe ship.", "We ship."],
  [
    "## In short\n\n### Context\n- [x] We **ship** [it](https://x.example). Then more.",
    "We ship it.",
  ],
  ["**In short:** We ship on Friday. Then we test.", "We ship on Friday."],
  ["Decisions:\nPrices in the U.S. Market rose. Then we met.", "Prices in the U.S. Market rose."],
  [
    "We chose plan B. Then user_id and 2*3 broke. then not",
    "We chose plan B. Then user_id and 2*3 broke. then not",
  ],
  ["## In short\n## Decisions", ""],
  [
    "## En resumen\nEnviamos el viernes. Luego probamos.\n## Decisiones\n- Plan B",
    "Enviamos el viernes.",
  ],
  ["## Launch review\nWe met.\n## In short\nWe ship.", "Launch review"],
  ["word ".repeat(30), `${"word ".repeat(15).trim()}…`],
])("the title of %j", (summary, title) => {
  expect(rules.titleFromSummary(summary)).toBe(title);
});

// Section labels come in bold here, on their own line or in front of the sentence, and the
// Japanese row ends its sentence with an ideographic full stop.
test.each([
  [
    "**Kurz gefasst**\nWir liefern am Freitag.\n\n**Entscheidungen**\n- Das Papier ist bestellt.",
    "Wir liefern am Freitag.",
  ],
  [
    "**En bref :** Nous livrons vendredi.\n\n**Décisions :**\n- Le papier est commandé.",
    "Nous livrons vendredi.",
  ],
  ["**要約**\n金曜日に出荷します。\n\n**決定事項**\n- 紙を注文した。", "金曜日に出荷します。"],
])(
  "a discussion is named by what was said, not by a label that every summary has: %j",
  (summary, title) => {
    expect(titleFromSummary(summary)).toBe(title);
  },
);
