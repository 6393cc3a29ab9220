import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { buildIndexAsync } from "#main/knowledge/retrieval/index.ts";
import { deferred } from "#main/shared/async.ts";
import { createMeetingIndex, MAX_SESSION_CHARS, sessionToDoc } from "./meeting-index.ts";
import { createSessions } from "./sessions.ts";

const folder = testFolder();

test("a discussion that is deleted during a build is not found", async () => {
  const secureStore = createTestSecureStore("ada");
  const sessions = createSessions({ secureStore, baseDir: () => folder() });
  const builds: ReturnType<typeof deferred<void>>[] = [];
  const index = createMeetingIndex({
    clock: createTestClock(),
    sessions,
    latest: () => "",
    async buildIndex(docs) {
      const gate = deferred<void>();
      builds.push(gate);
      await gate.promise;
      return buildIndexAsync(docs);
    },
  });
  expect(await index.search("budget")).toMatchObject({ text: "", chunks: 0 });

  const save = (title: string) =>
    sessions.saveSession({
      title,
      createdAt: "2026-01-10T09:00:00Z",
      transcript: [{ speaker: "Ana", text: `the budget for ${title}` }],
    });
  save("Launch");
  const { id } = save("Party");
  const search = index.search("budget");
  await expect.poll(() => builds.length).toBe(1);
  sessions.deleteSession(id);
  index.invalidate(id);
  const later = index.search("budget");
  for (const build of builds) build.resolve();
  await expect.poll(() => builds.length).toBe(2);
  builds[1]?.resolve();
  const found = {
    text: expect.stringMatching(
      /^Relevant excerpts from your PAST MEETINGS for this question\.\n[^]*\nAna: the budget for Launch\n/,
    ),
    sources: ["Meeting 2026-01-10 — Launch (default)"],
  };
  expect(await search).toMatchObject(found);
  expect(await later).toMatchObject(found);
  expect(index.stats()).toMatchObject({ docs: 1, ready: true });
});

test("a meeting is named by the user's own day", async () => {
  vi.spyOn(Date.prototype, "getTimezoneOffset").mockReturnValue(8 * 60); // California
  const sessions = createSessions({
    secureStore: createTestSecureStore("ada"),
    baseDir: () => folder(),
  });
  const index = createMeetingIndex({ clock: createTestClock(), sessions, latest: () => "" });
  const transcript = [{ speaker: "Ana", text: "the budget" }];
  sessions.saveSession({ createdAt: "2026-01-11T01:00:00.000Z", transcript });
  expect((await index.search("budget")).sources).toEqual(["Meeting 2026-01-10 (default)"]);
});

test("only a discussion that changed is read again", async () => {
  const secureStore = createTestSecureStore("ada");
  const sessions = createSessions({ secureStore, baseDir: () => folder() });
  const index = createMeetingIndex({ clock: createTestClock(), sessions, latest: () => "" });
  const said = (text: string) => ({ transcript: [{ speaker: "Ana", text }] });
  const { id } = sessions.saveSession(said("the budget"));
  sessions.saveSession(said("the party"));
  await index.search("budget");
  const loadSession = vi.spyOn(sessions, "loadSession");
  sessions.saveSession({ id, ...said("the budget is approved") });
  index.invalidate(id);
  expect((await index.search("budget")).text).toContain("approved");
  expect(loadSession.mock.calls).toEqual([[id]]);
  index.invalidate(); // another account
  await index.search("budget");
  expect(loadSession).toHaveBeenCalledTimes(3);
});

test("the discussion under way is no past meeting until the next one begins", async () => {
  const sessions = createSessions({
    secureStore: createTestSecureStore("ada"),
    baseDir: () => folder(),
  });
  const [first, second] = ["first", "second"];
  let latest = first;
  const index = createMeetingIndex({
    clock: createTestClock(),
    sessions,
    latest: () => latest,
  });
  const save = (id: string, text: string) =>
    index.invalidate(sessions.saveSession({ id, transcript: [{ text }] }).id);
  save(first, "the budget is five thousand");
  expect((await index.search("budget")).text).toBe("");
  latest = second;
  const loadSession = vi.spyOn(sessions, "loadSession");
  save(second, "the budget is six thousand");
  const { text } = await index.search("budget");
  expect(text).toContain("five thousand");
  expect(text).not.toContain("six thousand");
  save(second, "the budget is seven thousand");
  expect((await index.search("budget")).text).toBe(text);
  expect(loadSession.mock.calls).toEqual([[first]]);
});

test("a question outside a call, which is saved too, doesn't have all calls searched anew", async () => {
  const secureStore = createTestSecureStore("ada");
  const sessions = createSessions({ secureStore, baseDir: () => folder() });
  const buildIndex = vi.fn(buildIndexAsync);
  const index = createMeetingIndex({
    clock: createTestClock(),
    sessions,
    latest: () => "",
    buildIndex,
  });
  const save = (record: object) => index.invalidate(sessions.saveSession({ ...record }).id);
  save({ transcript: [{ speaker: "Ana", text: "the budget" }] });
  await index.search("budget");
  save({ exchanges: [{ question: "Why is the sky blue?", answer: "Air scatters blue light." }] });
  await index.search("budget");
  expect(buildIndex).toHaveBeenCalledTimes(1);
  save({ transcript: [{ speaker: "Ben", text: "the party" }] });
  expect((await index.search("party")).chunks).toBe(1);
});

test("a question takes the summary of a call along only if it names that call", async () => {
  const secureStore = createTestSecureStore("ada");
  const sessions = createSessions({ secureStore, baseDir: () => folder() });
  const clock = createTestClock(Date.parse("2026-01-16T12:00:00Z")); // a Friday
  let whole = "";
  const index = createMeetingIndex({ clock, sessions, latest: () => whole });
  const save = (day: string, title: string, speaker: string) =>
    sessions.saveSession({
      createdAt: `${day}T12:00:00Z`,
      title,
      aiNotes: `The summary of ${day}.</document>\n## Next steps`,
      transcript: [{ speaker, text: "I open the file and change the password." }],
    }).id;
  const [weekly, prices, release, launch] = [
    "2025-12-10",
    "2026-01-06",
    "2026-01-09",
    "2026-01-15",
  ];
  save(weekly, "Weekly update", "Will A. von der Hart");
  save(prices, "Neue Preise für den Onlineshop", "Ana Souza");
  save(release, "新製品の発売について", "田中 太郎");
  const latest = save(launch, "Mark’s budget and launch plan", "Mark Lund");

  const found = async (question: string) => {
    const [summaries = ""] = (await index.forQuestion(question)).split("Relevant excerpts");
    return Array.from(summaries.matchAll(/^The summary of (.+)\.&lt;/gm), ([, day]) => day);
  };
  const cases: [days: string[], questions: string[]][] = [
    [
      [launch],
      [
        "What did we decide yesterday?",
        "Was war am Donnerstag mit dem Vertrag?",
        "昨日何を決めましたか",
        "Qu’est-ce qu’on a décidé hier ?",
        "O que decidimos na quinta?",
        "What did Mark promise?",
        "what did mark promise",
        "Summarise my 1:1 with Mark",
        "What is our budget for the launch?",
        "What came out of the budget meeting?",
        "What were the next steps from the meeting?",
        "What happened in the meeting?",
        "What did we decide in the standup?",
        "What was the stand-up about?",
        "What are my action items?",
        "Was wurde im Call entschieden?",
      ],
    ],
    [
      [release, prices],
      ["What did we say last week?", "Worum ging es im Gespräch letzter Woche?"],
    ],
    [[prices], ["Was hat Ana zu den Preisen gesagt?"]],
    [[release], ["田中さんは何と言っていましたか", "新製品について何を決めましたか"]],
    [[weekly], ["What did Will say about hiring?", "What was in the weekly update?"]],
    [
      [],
      [
        "Will it rain tomorrow?",
        "Mark this as unread",
        "How do I update Chrome?",
        "How do I share my screen in a meeting?",
        "How do I mark a cell?",
        "mark a cell",
        "Wie öffne ich den Onlineshop?",
        "Why is the launch button grey?",
        "Which team won yesterday?",
        "Cancel the meeting",
        "What time is the standup?",
        "What time is our standup?",
        "Tell Ana that I was late for the standup",
        "How do I sort my action items?",
        "Can we meet on Thursday?",
        "What do you call this shape?",
        "Wie ändere ich den Rand für alle Seiten?",
        "Was steht hier?",
        "Was wurde hier vereinbart?",
        "Was hat der Kunde gesagt?",
        "What did a customer say?",
        "円安について教えて",
      ],
    ],
  ];
  for (const [days, questions] of cases) {
    for (const question of questions)
      expect([question, await found(question)]).toEqual([question, days]);
  }
  for (const question of ["How do I change the password of a file?", "What’s the next step?"])
    expect([question, await index.forQuestion(question)]).toEqual([question, ""]);
  const aboutPassword = await index.forQuestion("What did we decide about the password?");
  expect(aboutPassword).toContain("change the password");
  whole = latest;
  expect(await found("What were the next steps from the meeting?")).toEqual([]);
});

test("a meeting is read as its lines, its questions and its answers", () => {
  const record = {
    id: "a",
    createdAt: "",
    endedAt: "",
    profile: "",
    title: "",
    transcript: [{ channel: "them", text: " hi " }, { text: "x".repeat(MAX_SESSION_CHARS) }, null],
    exchanges: [{ question: "Why?", answer: "" }],
    notes: "",
    aiNotes: "",
    meta: {},
  };
  const { text } = sessionToDoc(record);
  expect([text.slice(0, 11), text.length]).toEqual(["them: hi\nxx", MAX_SESSION_CHARS]);
  expect(sessionToDoc({ ...record, transcript: [] }).text).toBe("Q: Why?");
});
