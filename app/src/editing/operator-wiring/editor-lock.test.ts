/*
 * Drives one edit through a card, a session and its judging, and checks that a timeline read begun
 * in the middle leaves the editors unlocked. The offer takes the lock with its own signal and
 * keeps it until its evidence is in, and the test delays that evidence with a promise it settles
 * by hand. The read is begun inside that gap under another signal, then the evidence is let go and
 * both calls must end. Time moves when the test advances the clock, so the waits advance it on
 * each try.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { partOf } from "#dev/test-kit/video/editing-lane.ts";
import { createTestWiring } from "#dev/test-kit/video/operator-wiring.ts";
import { openSequence } from "../operator-flows/premiere-reach.ts";
import { observedFrom } from "./index.ts";

const folder = testFolder();
const SEQUENCE = "Talk (Ottervale r1)";
const PREMIERE = "com.adobe.PremierePro.26";

test("an edit's timeline read, begun while another edit's step is judged, leaves the editor free", async () => {
  const scene = {
    app: PREMIERE,
    windowTitle: "Premiere Pro",
    targets: [{ label: `Program: ${SEQUENCE}` }],
    menus: [{ path: "File > Export > Media…", shortcut: "⌘M", enabled: true }],
  };
  const { wiring, clock, sent } = createTestWiring("Premiere Pro", {
    caps: () => ["key"],
    sessionStatus: () => "done",
    observe: ({ project }) =>
      observedFrom(scene, {
        project,
        open: openSequence(scene),
        bundles: [PREMIERE],
        keepScene: true,
      }),
    catalog: () => partOf({ editor: "premiere", installed: true, lang: "en", bundle: PREMIERE }),
    frontmost: async () => PREMIERE,
  });

  let settle = () => {};
  const judging = new Promise<null>((resolve) => (settle = () => resolve(null)));
  // Given as the offer's evidence hook, so it stands in for the shared gatherer. The offer can't
  // finish before settle is called.
  const look = vi.fn(() => judging);
  const args = { jobDir: folder(), project: folder(`${SEQUENCE}.xml`), sequence: SEQUENCE };
  const need = { runId: "r1", jobId: "job-1", offerId: "r1-x1", recipe: "premiere.export-media" };
  const first = Promise.resolve(
    wiring.lane.offer(
      { ...need, args, bundleId: undefined, post: "x", expect: {} },
      { evidence: look },
    ),
  );
  await vi.waitFor(async () => {
    await clock.advance(10);
    expect(sent).toHaveLength(1);
  });
  const [{ offerId } = { offerId: "" }] = sent;
  wiring.started({ offerId, sessionId: "s1", via: "card" });
  wiring.ended({ offerId, sessionId: "s1", outcome: "done" });
  await vi.waitFor(async () => {
    await clock.advance(500);
    expect(look).toHaveBeenCalled();
  });

  // No signal is passed, so the read gets a fresh one that doesn't match the holder's. It can't
  // join the running need and is answered as blocked and busy.
  const reading = wiring.offerPlan({
    recipe: "fcp.export-xml",
    task: "Export the XML",
    steps: [{ verb: "press", keys: "cmd+e", why: "Export" }],
    args: { dir: folder(), project: "C0004 (Ottervale r1)" },
  });
  await clock.advance(10);
  settle();
  let isOver = false;
  void first.then(() => (isOver = true));
  await vi.waitFor(async () => {
    await clock.advance(1000);
    expect(isOver).toBe(true);
  });
  const other = sent.at(-1)?.offerId ?? "";
  if (other !== offerId) wiring.ended({ offerId: other, outcome: "declined" });
  // The race gives null while the read is pending, because the second promise has already
  // resolved. Any other value means that the read has ended.
  await vi.waitFor(async () => {
    await clock.advance(1000);
    await expect(Promise.race([reading, Promise.resolve(null)])).resolves.not.toBeNull();
  });
  await clock.advance(60_000);
  expect(wiring.lane.isBusy()).toBe(false);
});
