import { beforeEach, expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import { deferred } from "#main/shared/async.ts";
import { type AttachedFiles, createAttachedFiles } from "./attached-files.ts";

let clock: ReturnType<typeof createTestClock>;
let questions: ReturnType<typeof createQuestions>;
let files: AttachedFiles;
let reads: Map<string, ReturnType<typeof deferred<string>>>;
beforeEach(() => {
  clock = createTestClock();
  questions = createQuestions(clock);
  reads = new Map();
  files = createAttachedFiles({
    clock,
    questions,
    changed() {},
    read({ payload }) {
      const read = deferred<string>();
      reads.set(payload, read);
      return read.promise;
    },
  });
});

const drop = (payload: string) => void files.attach({ kind: "file", payload }).catch(() => {});
async function attach(payload: string): Promise<void> {
  const attached = files.attach({ kind: "file", payload });
  reads.get(payload)?.resolve("Mast\t900\n");
  await attached;
}
const waiting = () => files.waiting().map(({ payload }) => payload);
const given = async (question: { id: string }) =>
  (await files.forQuestion(question)).map(({ name, askedBefore }) => `${name} ${askedBefore}`);
function answer(question: { id: string }, written = "Yes."): void {
  questions.answering({ ...question, words: "" }).written = written;
  files.ended(question);
}

test("a document goes along, as it was read, with the questions that follow, too", async () => {
  await attach("/docs/lease.csv");
  await attach("/docs/map.csv");
  expect(waiting()).toEqual(["/docs/lease.csv", "/docs/map.csv"]);
  const [id] = files.waiting().map((file) => file.id);
  expect(await files.forQuestion({ id: "1" })).toEqual([
    { id, name: "lease.csv", text: "Mast\t900\n", askedBefore: 0 },
    expect.objectContaining({ name: "map.csv" }),
  ]);
  expect(waiting()).toEqual([]);
  answer({ id: "1" });
  await attach("/docs/letter.csv");
  expect(waiting()).toEqual(["/docs/letter.csv"]);
  expect(await given({ id: "2" })).toEqual(["lease.csv 1", "map.csv 1", "letter.csv 0"]);
  await attach("/docs/lease.csv"); // it has changed
  expect(await given({ id: "3" })).toEqual(["map.csv 1", "letter.csv 0", "lease.csv 0"]);
});

test("a document waits for the next question if its own was not answered, and can be removed", async () => {
  await attach("/lease");
  await attach("/map");
  await given({ id: "1" });
  answer({ id: "1" }, "");
  expect(waiting()).toEqual(["/lease", "/map"]);
  files.remove(files.waiting()[1]?.id ?? "");
  expect([waiting(), await given({ id: "2" })]).toEqual([["/lease"], ["lease 0"]]);
  const overtaking = given({ id: "3" });
  files.ended({ id: "2" });
  expect([waiting(), await overtaking]).toEqual([[], ["lease 0"]]);
});

test("a question waits for its documents, and leaves those that take long to the next one", async () => {
  for (const path of ["/lease", "/locked", "/atlas"]) drop(path);
  const first = given({ id: "1" });
  reads.get("/lease")?.resolve("Until May.");
  reads.get("/locked")?.reject(new Error("locked"));
  await clock.advance(10_000);
  expect(await first).toEqual(["lease 0"]);
  answer({ id: "1" });
  const second = given({ id: "2" });
  reads.get("/atlas")?.resolve("Graz");
  expect(await second).toEqual(["lease 1", "atlas 0"]);
});

test("each account has its own documents, also those that are still being read", async () => {
  files.useAccount("ada");
  await attach("/answered");
  await given({ id: "1" });
  answer({ id: "1" });
  await attach("/lease");
  drop("/late");
  const left = given({ id: "2" });
  files.useAccount("bea");
  reads.get("/late")?.resolve("Late.");
  await left;
  expect([waiting(), await given({ id: "3" })]).toEqual([[], []]);
  files.useAccount(null);
  await attach("/signed-out");
  files.useAccount("ada");
  expect([waiting(), await given({ id: "4" })]).toEqual([
    ["/lease", "/late"],
    ["lease 0", "late 0"],
  ]);
  files.useAccount(null);
  expect(waiting()).toEqual([]);
});
