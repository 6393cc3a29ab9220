import { expect, test } from "vitest";
import { meetingToMarkdown, summaryToText } from "./meeting-markdown.ts";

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
