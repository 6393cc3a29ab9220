/*
 * Runs the readback against real files in a test folder, with the cards, helper and menu command
 * replaced by small functions. `setUp` builds the dependencies, and its default walkthrough saves
 * a valid export, so a fallback succeeds unless a test overrides it. Most cases check the route
 * taken and the reason given; `said` shows whether the user was asked.
 */
import { mkdirSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { createHastyClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createResolveReadback } from "../resolve/readback.ts";
import { findExports } from "./find-exports.ts";
import { createReadback, type ReadbackDeps, unpackFact } from "./index.ts";
import { WAIT_MS, watch } from "./watch.ts";

const folder = testFolder();
/**
 * Plain ASCII, so `XML.length` is also the byte count that the fact must report.
 */
const XML =
  '<?xml version="1.0"?>\n<!DOCTYPE fcpxml>\n<fcpxml version="1.11"><library><event name="A"/></library></fcpxml>';
const CAPS = { ok: true, caps: ["keys-ext"] };
const COMMAND = {
  id: "ExportXML",
  menu: ["File", "Export XML…"],
  keys: null,
  verified: { how: "ax-menu", at: "2026-01-05" },
};

/**
 * `given` is spread last, so a test can replace any default dependency.
 */
function setUp(given: Partial<ReadbackDeps> = {}) {
  const dir = folder("Trip", "Read back");
  mkdirSync(dir, { recursive: true });
  const save = (name: string, text: string | Buffer = XML) => writeFileSync(`${dir}/${name}`, text);
  const said: string[] = [];
  const { apps } = createFinalCut(folder());
  const deps: ReadbackDeps = {
    clock: createHastyClock(),
    apps,
    agentMode: () => true,
    caps: async () => CAPS,
    command: async () => COMMAND,
    offerPlan: null,
    async offerWalkthrough({ line }) {
      said.push(line);
      save("By hand.fcpxml");
      return { status: "shown" };
    },
    ...given,
  };
  const read = createReadback(deps);
  // `more` can override the project and folder of a single read, which the relative-folder case
  // relies on.
  return { dir, save, said, deps, read: (more = {}) => read({ project: "Trip", dir, ...more }) };
}

test("the keyboard's export is taken once Final Cut's own DTD accepts it", async () => {
  const { read, said, save } = setUp({
    async offerPlan({ args, steps }) {
      expect(steps.at(-1)).toMatchObject({ verb: "press", keys: "return" });
      save(`${String(args["name"])}.fcpxml`);
      return { status: "failed" }; // the file decides
    },
  });
  const answer = await read();
  expect(answer).toMatchObject({
    ok: true,
    route: "keyboard",
    fact: { editor: "finalcut", version: "1.11", bytes: XML.length },
    line: "Got your timeline.",
  });
  expect(unpackFact(answer.fact)).toBe(XML);
  // Nothing said means that the walkthrough was never offered, although the plan reported a
  // failure.
  expect(said).toEqual([]);
});

// Each row stops the keyboard route at another point: no file after a good run, no way to offer a
// plan, agent mode off, and a plan that doesn't compile. The last also has no `offerPlan`, yet
// gives the compile reason because that is tested first.
test.each([
  { why: "not-seen", offerPlan: async () => ({ status: "ok" }) },
  { why: "no-operator", offerPlan: null },
  { why: null, offerPlan: null, agentMode: () => false },
  { why: "no-slash-key", offerPlan: null, caps: async () => ({ ok: true, caps: [] }) },
])("without the keyboard's export ($why) the user is asked for one", async ({ why, ...given }) => {
  const { read, said } = setUp(given);
  expect(await read({ library: "Films" })).toMatchObject({
    ok: true,
    route: "walkthrough",
    fell_back: why,
  });
  expect(said).toEqual([expect.stringContaining('the "Read back" folder in "Trip"')]);
  expect(said[0]).toContain('in the library "Films"');
});

test("a refusal says what to do next, and nothing is read", async () => {
  const offered = (status: "declined" | "failed") =>
    setUp({ agentMode: () => false, offerWalkthrough: async () => ({ status }) }).read();
  expect(await offered("declined")).toMatchObject({ ok: false, why: "declined" });
  expect(await offered("failed")).toMatchObject({ ok: false, why: "walkthrough-failed" });
  // Declining the keyboard card ends the read. It must not fall back to the walkthrough, which
  // would ask the user a second time.
  const declined = setUp({ offerPlan: async () => ({ status: "declined" }) });
  expect(await declined.read()).toMatchObject({ ok: false, why: "declined", route: "keyboard" });
  // A relative path is refused before any folder is made, so the line names "the job folder"
  // instead of a real label.
  expect(await declined.read({ dir: "elsewhere" })).toMatchObject({
    why: "no-folder",
    line: "I didn't see the timeline in the job folder. Save it there and ask me again.",
  });
  const stopped = new AbortController();
  const stopping = setUp({
    agentMode: () => false,
    async offerWalkthrough() {
      // Aborts while the card is being offered; the watch tests the signal before its first look,
      // so it returns "stopped" without listing the folder.
      stopped.abort();
      return { status: "shown" };
    },
  });
  expect(await stopping.read({ signal: stopped.signal })).toMatchObject({ why: "stopped" });
});

// The second file is 8,388,609 bytes, one over the limit, and is refused by size before its
// content matters.
test.each([
  ["invalid", "<fcpxml version='1.11'><nonsense/></fcpxml>"],
  ["too-large", Buffer.alloc(8 * 1024 * 1024 + 1)],
])("an export that is %s is not used", async (why, text) => {
  const { read, save } = setUp({
    agentMode: () => false,
    async offerWalkthrough() {
      save("Trip.fcpxml", text);
      return { status: "shown" };
    },
  });
  expect(await read()).toMatchObject({ ok: false, why });
});

test("a read that goes on takes the newest export made meanwhile, a bundle too", async () => {
  const { dir, read, save, said } = setUp();
  save("Old.fcpxml");
  // Sets the file's time to 1970, far before `since`, so the watch skips it.
  utimesSync(`${dir}/Old.fcpxml`, new Date(0), new Date(0));
  save("Elsewhere.txt");
  // The link is new and has a matching name, so only its being a link keeps it out.
  symlinkSync(`${dir}/Elsewhere.txt`, `${dir}/Link.fcpxml`);
  save(".hidden.fcpxml");
  mkdirSync(`${dir}/Trip.fcpxmld`);
  save("Trip.fcpxmld/Info.fcpxml");
  // A `since` in the past makes this a resumed read, which takes one look and offers no card when
  // it finds an export. The fact names the bundle, not the `Info.fcpxml` inside it.
  const answer = await read({ since: Date.now() - 60_000 });
  expect(answer).toMatchObject({ ok: true, route: "resumed", fact: { file_name: "Trip.fcpxmld" } });
  expect(said).toEqual([]);
});

test("a computer that slept still waits for the export", async () => {
  const awake = createHastyClock();
  let [looks, slept] = [0, 0];
  const seen = await watch(
    { ...awake, now: () => awake.now() + slept },
    {
      dir: folder(),
      find(entries) {
        looks += 1;
        // The clock jumps an hour on the second look, well past the ten-minute wait. Counting
        // plain clock time would end the watch there.
        if (looks === 2) slept = 3_600_000;
        // The folder was listed before `find` was called, so a file written during the fourth look
        // is first seen on the fifth.
        if (looks === 4) writeFileSync(folder("Late.fcpxml"), XML);
        return findExports(entries);
      },
      since: 0,
      waitMs: WAIT_MS.walkthrough,
      signal: new AbortController().signal,
    },
  );
  expect(seen).toMatchObject({ file: folder("Late.fcpxml") });
});

test("Premiere's and Resolve's timelines are taken from the user's own exports", async () => {
  const xmeml = '<?xml version="1.0"?><!DOCTYPE xmeml><xmeml version="4"><sequence/></xmeml>';
  // The callback may refer to `premiere` because it runs only once `read` is called, after the
  // assignment.
  const premiere = setUp({
    async offerWalkthrough() {
      premiere.save("Trip.xml", xmeml);
      return { status: "shown" };
    },
  });
  expect(await premiere.read({ editor: "premiere" })).toMatchObject({
    ok: true,
    fact: { editor: "premiere", version: "xmeml" },
  });

  const exported = async (text: string) => {
    const { dir, deps, save } = setUp();
    const offerWalkthrough = async () => {
      save("Timeline.fcpxml", text);
      return { status: "shown" as const };
    };
    // Only the clock and a walkthrough are passed, as Resolve's readback is given no keyboard
    // route here.
    return createResolveReadback({ clock: deps.clock, offerWalkthrough })({ dir });
  };
  const project = '<fcpxml version="1.10"><project/></fcpxml>';
  expect(await exported(project)).toMatchObject({
    ok: true,
    fact: { editor: "resolve", version: "1.10" },
  });
  // The three texts differ from the accepted one in turn: another version, another root, and no
  // project inside.
  for (const text of [project.replace("1.10", "2.0"), "<xmeml/>", '<fcpxml version="1.10"/>'])
    expect(await exported(text)).toMatchObject({ ok: false, why: "invalid" });
});
