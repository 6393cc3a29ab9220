/*
 * Checks how a film's import into Premiere Pro ends, and what a restart does to an import that was
 * offered. offeredToPremiere takes a scripted film through approval and a written project up to
 * the first offer, and both tests go on from there. A scripted Operator stands in for the real
 * one, so a test decides when a session begins and how it ends.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { type Ended, scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";
import { scriptFilm } from "#dev/test-kit/video/story-services.ts";

const folder = testFolder();

/** A film whose project is written, with its import offered. */
async function offeredToPremiere() {
  const kit = scriptFilm(folder, { text: "make a film from these clips in Premiere Pro" });
  const script = scriptOperator();
  kit.deps.operator = script.operator;
  const runId = await kit.boarded();
  await kit.lane.cardAction("video-story-approve");
  const dir = String(kit.saved.get(runId)?.["outDir"]);
  const project = `${dir}/Oslo (Ottervale).xml`;
  const captions = `${dir}/Oslo (Ottervale).srt`;
  const ofAnother = `${dir}/Oslo (Ottervale r2).srt`;
  const story = { projects: { film: "Oslo" } };
  // The r2 subtitles come before the right ones in the list, so taking the first .srt would fail.
  // captionsOf looks for "(Ottervale)" with its closing bracket, which "(Ottervale r2)" doesn't
  // contain.
  kit.written("Oslo (Ottervale).xml", { story, files: [project, ofAnother, captions] });
  return { ...kit, ...script, runId, project, captions, offer: await script.offered(1) };
}

test.each<[Ended, string, string | RegExp]>([
  [
    { status: "ok", consent: { via: "click" } },
    "delivered",
    "Your film is in Premiere Pro: “Oslo”.",
  ],
  [{ status: "declined" }, "delivered", "Your film is in the Oslo folder: “Oslo”."],
  [
    { status: "blocked", why: "language", line: "I can only do that in English for now." },
    "delivered-with-gaps",
    /^I can only do that in English for now\. .*Still open:/,
  ],
])("a film for Premiere Pro is brought in by steps that end as %j", async (end, state, line) => {
  const { offer, offers, project, captions, namesOf, until, runId, said } =
    await offeredToPremiere();
  expect(namesOf("plan")).toMatchObject([{ editor: "premiere" }]);
  expect(offer.need).toMatchObject({
    recipe: "premiere.import-files",
    args: { project, captions: [captions], sequence: "Oslo" },
  });
  offer.end(end);
  await until(runId, state);
  expect(offers).toHaveLength(1);
  // The last two sentences are joined because the Operator's own line and the closing words are
  // told separately, and the blocked case matches across both.
  expect(said.slice(-2).join(" ")).toMatch(line);
});

// The count is of offers over both lives of the app. An untapped offer is made again after the
// restart, which gives 2; one whose session began stays at 1, and the run ends with a gap.
test.each([
  { tapped: false, count: 2 },
  { tapped: true, count: 1 },
])("after a quit, a film's import that began ($tapped) is not made twice", async (expected) => {
  const { offer, offered, restart, runId } = await offeredToPremiere();
  // Reporting a session is what marks the import as begun, through noteBegun in storyToPremiere.
  if (expected.tapped) offer.hooks.onSession?.("s1");
  const { lane } = await restart();
  await lane.resume(runId, { via: "click" });
  const state = expected.tapped ? "delivered-with-gaps" : "awaiting-operator";
  await vi.waitFor(() => expect(lane.status(runId)).toMatchObject({ state }));
  await offered(expected.count);
});
