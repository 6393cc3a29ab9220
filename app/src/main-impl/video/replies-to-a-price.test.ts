import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createRoutingRig } from "#dev/test-kit/routing-rig.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { laneForRouting } from "./routing-gates.ts";

const folder = testFolder();

/** Says the words 5 seconds after “Shall I start?”. Returns how many plans there have been. */
async function plansAfter(
  words: string,
  front: string,
  { lane, isTyped = false }: { lane?: [string, number]; isTyped?: boolean } = {},
) {
  const { lane: editing, clock, asked, namesOf } = scriptLane(folder);
  await asked();
  await clock.advance(5000);
  const neighbours = {
    editing: laneForRouting(
      editing,
      () => {},
      () => [],
    ),
  };
  // The rig gets a router answer only if the test gives one; otherwise its own default holds.
  const router = lane && { lane };
  const routing = createRoutingRig({ clock, neighbours, front: { app: front }, ...router });
  if (isTyped) await routing.neighbours.video.typedRequest(words, { app: front, turnId: "t" });
  else await routing.hear(words);
  await clock.advance(3000);
  // The folder is read in real time, which the test clock can't advance, hence the short real
  // wait. Running out of it is no error, since for many rows one plan is the right result.
  const isPlanned = () => namesOf("plan").length > 1; // after a look at the edit's folder
  await vi.waitUntil(isPlanned, { timeout: 100 }).catch(() => {});
  return namesOf("plan").length;
}

test.each([
  "for TikTok please",
  "I want it for Instagram",
  "don't zoom in",
  "don't cut so much",
  "with chapters please",
  "use Premiere",
  "make it for TikTok",
  "put it into Final Cut",
  "yellow captions",
  "a bit shorter please",
  "and some shorts for YouTube",
])("“%s”, said in reply to a price, changes the plan", async (words) => {
  expect(await plansAfter(words, "com.apple.finder")).toBe(2);
});

// These phrases are vague or in other languages, so the test supplies the router's answer "video"
// with 0.95.
test.each([
  "and music?",
  "I speak German in it",
  "I just want a movie file",
  "ohne Untertitel bitte",
  "mach es hochkant",
  "sin subtítulos",
  "en vertical por favor",
  "sans musique",
])("so does “%s”, once the router model knows that a video is meant", async (words) => {
  expect(await plansAfter(words, "com.apple.finder", { lane: ["video", 0.95] })).toBe(2);
});

// Mail is in front for all four, so the words must decide: “make it shorter” suits the plan, while
// a line chart does not.
test.each([
  { words: "make it shorter", plans: 2 },
  { words: "make it black and white", plans: 2 },
  { words: "change the chart to a line chart", plans: 1 },
  { words: "open YouTube", plans: 1 },
])("“$words”, typed over another app, leaves $plans plans", async ({ words, plans }) => {
  expect(await plansAfter(words, "com.apple.mail", { isTyped: true })).toBe(plans);
});

// Many of these share words with real replies, such as “music”, “make it” or “video”. A single
// word must not be enough to change the plan.
test.each([
  "turn the music down",
  "make this sound friendlier",
  "play the next song",
  "send it to Anna",
  "make it bold",
  "how long is this video",
  "give me a minute",
  "wait a second",
  "add music to my shopping list",
  "I'm hungry",
])("“%s”, said over a mail, is no reply", async (words) => {
  expect(await plansAfter(words, "com.apple.mail")).toBe(1);
});
