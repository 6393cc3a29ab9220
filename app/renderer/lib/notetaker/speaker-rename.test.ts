import { expect, test } from "vitest";
import { SpeakerRename } from "./speaker-rename.ts";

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

// In Korean, a name and the particle after it are written together.
test("a speaker's new name reaches a Korean summary", () => {
  const summary = "Speaker 2가 계약서를 보냅니다. 다음 회의는 Speaker 2의 사무실에서 합니다.";
  expect(SpeakerRename.renameInText(summary, "Speaker 2", "민수")).toBe(
    "민수가 계약서를 보냅니다. 다음 회의는 민수의 사무실에서 합니다.",
  );
});
