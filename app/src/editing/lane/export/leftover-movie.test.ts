import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { partOf, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import {
  createOperatorWiring,
  observedFrom,
  type OperatorWiringDeps,
} from "../../operator-wiring/index.ts";

const folder = testFolder();
const APP = "com.apple.FinalCut";
const PROJECT = "Talk (Ottervale r1)";

/** Has an edit taken into Final Cut and its movie exported. `left`: what an earlier export wrote. */
async function exported(left: readonly string[]) {
  const rig = scriptLane(folder);
  const offered: unknown[] = [];
  // The first ten characters of the ISO text are the day. Taking it from the scripted clock keeps
  // the menu command's check as recent as the rest of the run.
  const at = new Date(rig.clock.now()).toISOString().slice(0, 10);
  const verified = { how: "ax-menu", at } as const;
  const command = { id: "ShareDefaultDestination", keys: "cmd+e", enabled: true, verified };
  const destination = "Export File (default)…";
  const wiring = createOperatorWiring({
    clock: rig.clock,
    media: {} as OperatorWiringDeps["media"],
    resolveFinish: null,
    agentMode: () => true,
    caps: () => ["key", "keys-ext"],
    sessionStatus: () => "running",
    vetoSession: () => {},
    store: { get: () => null, set: () => {} },
    audit: () => {},
    // push returns the new length, which is at least 1, so the wiring is told that the task was
    // sent while it is merely collected.
    sendToMain: (_channel, { task }) => offered.push(task) > 0,
    observe: ({ project }) =>
      observedFrom({ app: APP, windowTitle: PROJECT }, { project, bundles: [APP] }),
    catalog: () =>
      partOf({
        lang: "en",
        commands: [{ ...command, menu: ["File", "Share", destination] }],
        share: {
          from: "ax-menu",
          default_mark: null,
          destinations: [{ name: destination, is_default: true, verified }],
        },
      }),
    finalCut: async () => ({ bundleId: APP }),
    editorApp: async () => null,
    openApp: async () => {},
    frontmost: async () => APP,
  });
  // Has to be read before the assignment below replaces intake. The new intake returns these same
  // findings with a library added.
  const found = await rig.deps.intake({ text: "" });
  Object.assign(rig.deps, {
    finalCut: { apps: createFinalCut(folder(), { emptyReads: 0 }).apps },
    operator: wiring.lane,
    intake: async () => ({ ...found, library: folder("Movies", "Films.fcpbundle") }),
  });
  const entered = await rig.lane.enter({ entry: "voice", text: "edit this and export the movie" });
  if (!entered.ok) throw new Error(entered.why);
  const { runId } = entered;
  await rig.lane.cardAction("video-start");
  // The leftover movie gets the same folder and base name as this project file, which is what
  // makes the two collide.
  const written = folder("Edits", "Talk", `${PROJECT}.fcpxml`);
  writeFileSync(
    written,
    `<fcpxml version="1.11"><resources><format id="r1" frameDuration="1/25s"/></resources><library>
    <event name="Ottervale"><project name="${PROJECT}"><sequence format="r1" duration="9s"><spine/></sequence>
    </project></event></library></fcpxml>`,
  );
  // The leftovers exist before the job is reported done, so they are older than any export of this
  // run.
  for (const name of left) writeFileSync(folder("Edits", "Talk", name), "cut short");
  // Set before the event, so that the lane finds the written project file when it asks for the
  // job's status.
  rig.answers["status"] = { ok: true, job: { files: [written] } };
  rig.lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(rig.stateOf(runId)).toBe("waiting-for-you"));
  await rig.lane.cardAction("video-import-yes");
  // Either outcome ends the wait. Waiting for an offer alone would time out when the export is
  // turned down and the edit is delivered without it. Each try moves the scripted clock on by half
  // a second.
  await vi.waitFor(async () => {
    await rig.clock.advance(500);
    expect(offered.length > 0 || String(rig.stateOf(runId)).startsWith("delivered")).toBe(true);
  });
  return { isOffered: offered.length > 0, said: rig.said.join(" ") };
}

test("a movie that an earlier export left behind doesn't block the next one without a word", async () => {
  expect((await exported([])).isOffered).toBe(true);
  const { isOffered, said } = await exported([`${PROJECT}.mov`]);
  // Fails only when the export is neither offered nor explained. The case above shows that the
  // same setup does offer when nothing is in the way.
  expect(isOffered || /already|there is a (?:file|movie)/.test(said)).toBe(true);
});
