import { expect, test } from "vitest";
import { createTypedFolderAsk, type FolderResult } from "./folder-ask.ts";

const flush = () => new Promise((done) => setImmediate(done));

function setUp(result: FolderResult | Error | null, { parked = null as string | null } = {}) {
  const did: unknown[] = [];
  const asked = { waited: true } as const;
  const { ask } = createTypedFolderAsk({
    step: () => ({
      folderSource: (words) => words.includes("folder"),
      folderChoicePending: () => false,
      async turnFolderStep({ say }) {
        say("Which one?");
        if (result instanceof Error) throw result;
        return result;
      },
      cancelFolderRead: () => {},
    }),
    showAnswer: (line, how) => void did.push(["card", line, how]),
    deliver: ({ text }) => void did.push(["said", text]),
    parkedVideo: () => parked,
    answerLane: async (feature, words, options) => void did.push([feature, words, options]),
    send: (channel, ...[payload]) => void did.push([channel, payload]),
  });
  return { ask, did, asked };
}
const WORDS = "What is in my Taxes folder?";
const said = (line: string) => [
  ["answer:start", { feature: "moxel", userMoxel: WORDS }],
  ["answer:token", { text: line }],
  ["answer:done", { text: line }],
  ["card", line, { canWait: true, to: WORDS }], // behind an open question, which would otherwise hide it for good
  ["said", line],
];
const folder = { name: "Taxes" };

test.each([
  { how: "declined", result: { declined: true }, options: null },
  { how: "read", result: { source: { folder } }, options: { folder } },
  {
    how: "made something of",
    result: { makeFrom: { folder }, intent: "task" },
    options: { makeFrom: { folder, intent: "task" } },
  },
  { how: "broken", result: new Error("gone"), options: {} },
])("a folder that is $how", async ({ result, options }) => {
  const { ask, did, asked } = setUp(result);
  expect(await ask("moxel", WORDS, asked)).toBe(true);
  await flush();
  const answered = options ? [["moxel", WORDS, { ...asked, ...options }]] : [];
  expect(did).toEqual([...said("Which one?"), ...answered]);
});

test("leaves other questions alone, and reads no folder for an unavailable video request", async () => {
  const { ask, did } = setUp(null, { parked: "No videos here yet." });
  for (const [feature, words] of [
    ["cue", WORDS],
    ["ask", " "],
    ["ask", "Why is the sky blue?"],
  ]) {
    expect(await ask(feature ?? "", words ?? "")).toBe(false);
  }
  expect(await ask("moxel", WORDS)).toBe(true);
  expect(did).toEqual(said("No videos here yet."));
});
