import { mkdirSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { notchAttachFile } from "./attach-file.ts";

const folder = testFolder();

test.each([
  { picks: "plan.txt", reads: 3, says: /^Added plan\.txt\. Hold .+ and ask about it\.$/ },
  { picks: "plan.txt", reads: 0, says: /^Added plan\.txt\.$/ },
  { picks: "plan.txt", reads: null, says: /^Couldn’t read plan\.txt\. Try another file\.$/ },
  { picks: "drafts", reads: 3, says: /^Couldn’t read drafts\./ },
  { picks: null, reads: 3, says: null },
])("a file for the next question: $picks with $reads words", async ({ picks, reads, says }) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  mkdirSync(folder("drafts"));
  writeFileSync(folder("plan.txt"), "ink");
  const said: string[] = [];
  let isInFront = false;
  let isSeen = false;
  let isReturned = false;
  const root = {
    shell: {
      app: { focus: () => (isInFront = true) },
      dialog: {
        async showOpenDialog() {
          isSeen = isInFront;
          return { canceled: picks === null, filePaths: picks ? [folder(picks)] : [] };
        },
      },
    },
    cards: { returnFront: () => (isReturned = isSeen) },
    async attachFile() {
      if (reads === null) throw new Error("locked");
      return "ink ".repeat(reads);
    },
    send: (_channel: string, notice: { message: string }) => void said.push(notice.message),
  };
  await notchAttachFile(root as unknown as Parameters<typeof notchAttachFile>[0]);
  expect([isSeen, isReturned]).toEqual([true, true]);
  expect(said).toEqual(says ? [expect.stringMatching(says)] : []);
});
