/*
 * Runs a scripted film through storyboard approval and import, with a scripted operator standing
 * in for the app that exports. Each test has to approve the board before it calls imported, and
 * has to end one offer before it waits for the next. One test follows two exports that succeed;
 * the other has both report no file, then lets the movies turn up after the delivery has ended.
 */
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";
import { scriptFilm } from "#dev/test-kit/video/story-services.ts";

const folder = testFolder();

test("each movie of a film is exported on a tap of its own, and held to its project", async () => {
  const kit = scriptFilm(folder);
  const { operator, offered } = scriptOperator();
  kit.deps.operator = operator;
  const runId = await kit.boarded();
  await kit.lane.cardAction("video-story-approve");
  const projects = { film: "Oslo wide", vertical: "Oslo & friends" };
  // The ampersand is escaped here and plain in projects, so the second movie also proves that the
  // two spellings are matched.
  const text = `<fcpxml><resources><format id="r1" frameDuration="1/25s"/></resources><library><event name="Oslo">
    <project name="Oslo wide"><sequence format="r1" duration="60s"/></project>
    <project name="Oslo &amp; friends"><sequence format="r1" duration="20s"/></project></event></library></fcpxml>`;
  await kit.imported(runId, "Oslo.fcpxml", { story: { projects, event: "Oslo" } }, text);
  for (const [count, project, duration] of [
    [1, "Oslo wide", "60/1"],
    [2, "Oslo & friends", "20/1"],
  ] as const) {
    const { need, end } = await offered(count);
    // The expected values are derived from the file's text: 1/25s is sent as "1/25", and 60s as
    // "60/1".
    expect(need).toMatchObject({ args: { project }, expect: { frameDuration: "1/25", duration } });
    end({ status: "ok", consent: { via: "click" } });
  }
  await kit.until(runId, "delivered");
  const ready = "Its movies are ready: Oslo wide.mov and Oslo & friends.mov, in Oslo.";
  expect(kit.said.at(-1)).toContain(ready);
});

test("a film's movies that Final Cut begins late are taken once they are there", async () => {
  const kit = scriptFilm(folder);
  const { operator, offered, state } = scriptOperator();
  kit.deps.operator = operator;
  state.watch = { status: "unverified" };
  const runId = await kit.boarded();
  await kit.lane.cardAction("video-story-approve");
  const projects = { film: "Oslo film", vertical: "Oslo vertical" };
  await kit.imported(runId, "Oslo.fcpxml", { story: { projects, event: "Oslo" } });
  for (const count of [1, 2])
    (await offered(count)).end({ status: "blocked", why: "no-file", consent: { via: "click" } });
  await kit.until(runId, "delivered-with-gaps");
  // Until now each look at the folder gave "unverified". Clearing it before the clock moves lets
  // the later looks find the movies, which also empties the gaps.
  state.watch = null;
  await kit.clock.advance(60_000);
  expect(kit.said.slice(-2).join(" ")).toMatch(/Oslo film\.mov.*Oslo vertical\.mov/);
  expect(kit.lane.status(runId)).toMatchObject({ delivery: { gaps: [] } });
});
