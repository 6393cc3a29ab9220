// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from "vitest";
import { meetingToMarkdown, summaryToText } from "./meeting-markdown.ts";
import { NotesCopy } from "./notes-copy.ts";
import { SpeakerRename } from "./speaker-rename.ts";
import { TranscriptView } from "./transcript-view.ts";

afterEach(() => void vi.useRealTimers());

test.each([
  ["2026-11-03T15:30:00.000Z", "Today, 10:30 AM"],
  ["2026-11-03T04:30:00", "Yesterday, 11:30 PM"],
  ["2026-11-04T19:05:00.000Z", "Nov 4, 2:05 PM"],
  ["2025-10-28T18:05:00.000Z", "Oct 28, 2025, 2:05 PM"],
  ["no date", ""],
])("%s reads as %j in New York", (createdAt, when) => {
  const options = { now: Date.UTC(2026, 10, 3, 19), locale: "en-US", timeZone: "America/New_York" };
  expect(TranscriptView.sessionRow({ createdAt }, options).when).toBe(when);
});

test("a dictation mark at a turn's own time comes after it", () => {
  const [first, second] = [{ ts: 10 }, { startedAt: 20, ts: 99 }];
  expect(TranscriptView.withMarks([first, second], [20, NaN, 5])).toEqual([
    { mark: 5 },
    first,
    second,
    { mark: 20 },
  ]);
});

test("a rename changes whole names in a copy of the record, and never makes anyone You", () => {
  const record = {
    transcript: [
      { channel: "them", speaker: "Speaker 2" },
      { channel: "you", speaker: "Speaker 2" },
    ],
    aiNotes: "Speaker 2's and Speaker 20's slides. Speaker 2さん",
    speakerSuggestions: [{ label: "Speaker 2", name: "Ana", from: "said" as const }],
  };
  expect(SpeakerRename.renameRecord(record, "Speaker 2", " $& Co ")).toEqual({
    transcript: [{ channel: "them", speaker: "$& Co" }, record.transcript[1]],
    aiNotes: "$& Co's and Speaker 20's slides. $& Coさん",
    speakerSuggestions: [],
  });
  expect([
    SpeakerRename.renameRecord(record, "Speaker 2", "you "),
    record.transcript[0]?.speaker,
  ]).toEqual([null, "Speaker 2"]);
});

test.each([
  { name: "the new name", to: "Anna Miller", summary: "Anna asks. The manager is Anna Miller." },
  { name: "another speaker's name", to: "Eva", summary: "Anna asks. Anna Schmidt calls Anna." },
])("a rename leaves the old name where it is part of $name", ({ to, summary }) => {
  const transcript = ["Anna", "Anna Schmidt"].map((speaker) => ({ channel: "them", speaker }));
  const renamed = SpeakerRename.renameRecord({ transcript, aiNotes: summary }, "Anna", to);
  expect(renamed?.aiNotes).toBe(summary.replaceAll(/Anna(?! [MS])/g, to));
});

test("a discussion is copied as Markdown without its empty parts", () => {
  const transcript = [
    { channel: "you", text: "Hi" },
    null,
    { speaker: "Them", screenName: "Ana", text: " Yes " },
  ];
  expect(
    meetingToMarkdown({
      title: " ",
      notes: " ",
      aiNotes: "Done.",
      exchanges: [{ answer: "A" }],
      transcript,
    }),
  ).toBe(
    "# Discussion\n\n## Summary\n\nDone.\n\n## Q&A\n\n\nA\n\n\n## Transcript\n\n- **You:** Hi\n- **Ana:** Yes\n",
  );
});

test("a summary is copied as it reads, without Markdown's marks", () => {
  const summary = `## In short
**Anna** starts on Monday.

## Next steps
- [ ] 12. March: *Anna* sends the [contract](https://example.org/c)
* file_name stays
  1. Call Ben`;
  expect(summaryToText(summary)).toBe(`In short
Anna starts on Monday.

Next steps
☐ 12. March: Anna sends the contract (https://example.org/c)
- file_name stays
  1. Call Ben`);
});

test("the Copy button shows each press's outcome for its full time", async () => {
  vi.useFakeTimers();
  const button = NotesCopy.button(document);
  const bridge = { clipboardWrite: async () => ({ ok: true }) };
  const labelAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return button.getAttribute("aria-label");
  };
  await NotesCopy.run(button, bridge, () => "text");
  expect(await labelAfter(1000)).toBe("Copied");
  await NotesCopy.run(button, bridge, () => Promise.reject(new Error("gone")));
  expect([await labelAfter(1199), await labelAfter(1)]).toEqual(["Couldn’t copy", "Copy"]);
});

// In Korean, a name and the particle after it are written together.
test("a speaker's new name reaches a Korean summary", () => {
  const summary = "Speaker 2가 계약서를 보냅니다. 다음 회의는 Speaker 2의 사무실에서 합니다.";
  expect(SpeakerRename.renameInText(summary, "Speaker 2", "민수")).toBe(
    "민수가 계약서를 보냅니다. 다음 회의는 민수의 사무실에서 합니다.",
  );
});
