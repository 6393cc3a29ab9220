import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { openCommitments, parseActionItems, reconcileOpen } from "./commitments.ts";
import { createSessions } from "./sessions.ts";

const folder = testFolder();

test("reads the next steps of new and older summaries, and nothing else", () => {
  const notes = `## Decisions
- **Ana** decided
## Next steps for the launch
- **You** send the \`deck\`  today
  * **Ben**: book a room
1. a numbered line
- ****
---
**Eve** is away until Monday
### Open questions
- **Ana** why?
### Action Items
- call Eve [YOU]`;
  expect(parseActionItems(notes)).toEqual([
    { owner: "You", text: "You send the deck today", isYou: true },
    { owner: "Ben", text: "Ben: book a room", isYou: false },
    { owner: "", text: "call Eve", isYou: true },
  ]);
});

test("an item that two summaries repeat is shown once, with the newer meeting", () => {
  const secureStore = createTestSecureStore("ada");
  const sessions = createSessions({ secureStore, baseDir: () => folder() });
  for (const [day, step] of [
    ["10", "**Ben** book a room"],
    ["11", "**ben**  Book a room"],
    ["12", "file taxes"],
  ])
    sessions.saveSession({
      createdAt: `2026-01-${day}T09:00:00Z`,
      aiNotes: `## Next steps\n- ${step}`,
    });
  const labels = (query = {}) => openCommitments(sessions, query).map(({ label }) => label);
  expect(labels()).toEqual([
    "2026-01-12 — someone: file taxes",
    "2026-01-11 — ben: ben Book a room",
  ]);
  expect(labels({ owner: "BEN", limit: 0 })).toHaveLength(1);
  expect(labels({ mine: true })).toEqual([]);
});

test.each([
  { reply: "none", open: [] },
  { reply: "2, 9", open: ["b"] },
  { reply: "7", open: [] },
  { reply: "All of them.", open: ["a", "b", "c"] },
  { reply: "", open: ["a", "b", "c"] },
])("the model's reply “$reply” leaves $open open", async ({ reply, open }) => {
  const items = ["a", "b", "c"].map((label) => ({ label }) as never);
  const left = await reconcileOpen(items, {
    clock: createTestClock(),
    provider: {
      ready: true,
      async stream({ onToken }) {
        onToken?.(reply);
        return reply;
      },
    },
  });
  expect(left.map(({ label }) => label)).toEqual(open);
});
