/*
 * Plays whole recipes against the simulated Premiere Pro, from the offered card to what is left in
 * its project and on the disk. setUp writes an edit, starts the app and wires the operator to
 * both, and its helpers then take the user's part. An offer's promise settles only after its card
 * was answered and time has passed, so tests start the offer, approve the card, and then wait for
 * the offer through pass. Cards and session states are shared by these helpers. Work on the edit
 * needs the import first and then a click that opens it.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { pathToFileURL } from "node:url";
import { describe, expect, test, vi } from "vitest";
import { readApp } from "#dev/desktop/accessibility.ts";
import { clickOn, pressKeys } from "#dev/test-kit/at-desktop.ts";
import { PR, PREMIERE_ID } from "#dev/desktop/apps/premiere.ts";
import { sceneDocument } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { ffmpeg, ffprobe } from "#dev/test-kit/video/ffmpeg.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { preparePlanRun } from "#dev/test-kit/agent/plan-run.ts";
import type { PlanStep } from "#main/agents/cua/plans/plan-step.ts";
import { buildPremiereCatalog } from "#main/editing/catalog/premiere/index.ts";
import { runGuide } from "#main/editing/fcp/guide.ts";
import type { OperatorHooks } from "#main/editing/lane/operator.ts";
import { openSequence } from "#main/editing/operator-flows/premiere-reach.ts";
import { createOperatorWiring, observedFrom } from "#main/editing/operator-wiring/index.ts";
import { createColourProof } from "#main/editing/premiere/colour-proof/index.ts";
import { createWorkflows } from "#main/moxel/walkthrough/cross-app-workflow.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import { isRecord } from "#main/shared/values.ts";
import { readPremiere, runPremiere } from "./premiere-desk.ts";

const folder = testFolder();
/**
 * The ampersand, the spaces and the brackets are there to be escaped: the name passes through XML,
 * file paths and the texts on the screen.
 */
const NAME = "Trip & home (Ottervale r1)";
const file = (name: string) => folder("out", name);

/** Two cuts of a recording, as an edit's project file. */
function writeEdit(): void {
  mkdirSync(folder("out"), { recursive: true });
  const media = folder("Trip & home.mov");
  // Four seconds at 25 frames a second make 100 frames, enough for the second cut, which ends at
  // frame 75. The tone gives the file a sound track for the audio clips.
  const sources = "-f lavfi -i testsrc=s=64x36:r=25:d=4 -f lavfi -i sine=d=4";
  ffmpeg(`${sources} -c:v libx264 -c:a aac`, media);
  const rate = "<rate><timebase>25</timebase><ntsc>FALSE</ntsc></rate>";
  // pathToFileURL turns spaces into %20 but leaves an ampersand alone, and a bare one would break
  // the XML.
  const url = pathToFileURL(media).href.replace(/&/g, "&amp;");
  // Both cuts last 25 frames. clip(25, 50, …) stands at frames 25 to 50 of the timeline and plays
  // frames 50 to 75 of the recording.
  const clip = (start: number, from: number, inside: string) =>
    `<clipitem id="c${from}"><name>Trip</name>${rate}<start>${start}</start><end>${start + 25}</end>` +
    `<in>${from}</in><out>${from + 25}</out>${inside}</clipitem>`;
  // The file is described in full in the first clip. The other three refer to it by its id, so
  // that clip has to stay first.
  const whole = `<file id="f"><pathurl>${url}</pathurl><media><video/></media></file>`;
  // The sequence is 50 frames long, which the offer below repeats as durationFrames. A replace
  // with a string changes the first match alone, which is enough for the one ampersand in NAME.
  writeFileSync(
    file(`${NAME}.xml`),
    `<xmeml version="5"><sequence><name>${NAME.replace("&", "&amp;")}</name>${rate}<duration>50</duration><media><video><track>
${clip(0, 0, whole)}${clip(25, 50, '<file id="f"/>')}</track></video><audio><track>
${clip(0, 0, '<file id="f"/>')}${clip(25, 50, '<file id="f"/>')}</track></audio></media></sequence></xmeml>`,
  );
  writeFileSync(file(`${NAME}.srt`), "1\n00:00:00,000 --> 00:00:01,000\nHello\n");
}

interface Card {
  offerId: string;
  plan: PlanStep[];
}

async function setUp(options: Parameters<typeof runPremiere>[2] = {}) {
  const rig = preparePlanRun({
    app: "Adobe Premiere Pro 2025",
    scene: "cutting",
    isCompiled: true,
  });
  const { desktop, clock } = rig;
  writeEdit();
  // This writes the app's files below the same folder that the catalogue searches as its root, so
  // it must come before the catalogue is built.
  runPremiere(desktop, folder("editors"), options);
  const built = await buildPremiereCatalog({
    root: folder("editors"),
    home: null,
    now: () => clock.now(),
  });
  // A catalogue that can't be built ends the test here with its own reason, and not later as a
  // recipe that is missing.
  if (!built.ok) throw new Error(built.line);
  const cards: Card[] = [];
  const sessions = new Map<string, string>();
  // The desktop is read anew on each call, so a scene kept from before a click is out of date. The
  // result is null when there is no app to read.
  const look = () => {
    const app = readApp(desktop);
    const how = { menus: true, allRoles: false, woken: false };
    return app ? normalizeScene(sceneDocument(app, how)) : null;
  };
  const wiring = createOperatorWiring({
    clock,
    media: { platform: mediaFramework },
    resolveFinish: null,
    agentMode: () => true,
    caps: () => ["key", "keys-ext"],
    sessionStatus: (id) => sessions.get(id) ?? null,
    // Aborting ends the steps that are being played. The state is set as well, since approve would
    // otherwise call the session failed.
    vetoSession: (id) => {
      rig.stop.abort();
      sessions.set(id, "vetoed");
    },
    store: { get: () => null, set: () => {} },
    audit: () => {},
    // Other messages to the main window are dropped but still answered as delivered. The plan is
    // copied, so a card keeps the steps that it was offered with.
    sendToMain(channel, { offerId, plan = [] }) {
      if (channel === "editing:operator-offer")
        cards.push({ offerId, plan: [...plan] as PlanStep[] });
      return true;
    },
    // The scene is read once and used for both answers, so the open sequence and the rest belong
    // to the same moment.
    observe({ project }) {
      const scene = look();
      const open = openSequence(scene);
      return observedFrom(scene, { project, open, bundles: [PREMIERE_ID], keepScene: true });
    },
    catalog: () => built.catalog,
    finalCut: async () => null,
    editorApp: async () => ({ bundleId: PREMIERE_ID }),
    // Premiere Pro is never launched here. If a test made it quit, there is nothing to bring to
    // the front.
    openApp: async () => {
      const app = desktop.state.scene.apps.find(({ ids }) => ids.mac === PREMIERE_ID);
      if (app) desktop.bringToFront(app.pid);
    },
    frontmost: async () => look()?.app ?? null,
  });
  /** Time passes, and no faster than the disk answers. */
  const pass = async <Value>(work: Promise<Value>, meanwhile?: () => unknown): Promise<Value> => {
    let hasEnded = false;
    void work.finally(() => (hasEnded = true));
    while (!hasEnded) {
      // This is awaited before time moves on, so a card that came up in the last round is answered
      // before its time can run out.
      await meanwhile?.();
      await clock.advance(500);
      // The clock is simulated but the files are real. Waiting for one real read in each round
      // lets pending file work finish, and without it the deadlines could pass within an instant
      // of real time.
      await readdir(folder("out"));
    }
    // The work has ended by now, so this hands over its value, or throws its error.
    return work;
  };
  // Each offer has the same id, also when a test makes several. That is why approve takes the id
  // from the newest card, and why a test can withdraw an offer by a fixed id.
  const offer = (recipe: string, hooks: OperatorHooks = {}) =>
    wiring.lane.offer(
      {
        runId: "edit-1",
        jobId: undefined,
        offerId: "edit-1-x1",
        recipe,
        bundleId: undefined,
        args: {
          jobDir: folder("out"),
          project: file(`${NAME}.xml`),
          captions: [file(`${NAME}.srt`)],
          sequence: NAME,
        },
        post: "",
        expect: { rate: "25/1", durationFrames: 50 },
      },
      hooks,
    );
  // The count must match exactly, so a card too many fails as well as one too few.
  const shown = (count = 1) => vi.waitFor(() => expect(cards).toHaveLength(count));
  /** As the main window does, after the tap. */
  const approve = async (count = 1, { byHand = false } = {}) => {
    await shown(count);
    const { offerId, plan } = cards.at(-1) ?? { offerId: "", plan: [] };
    // Preparing looks at the app again after the yes. What changed since the offer is found here,
    // before a step is played.
    const ready = await pass(wiring.prepare({ offerId }));
    if (!ready.ok) {
      // The lane must hear that nothing will run, or the offer would wait for a session that
      // doesn't start.
      wiring.ended({ offerId, outcome: "not-ready", reason: ready.reason });
      return ready.reason;
    }
    const sessionId = `s${count}`;
    // The state is set before the lane hears of the session, since the lane may ask for it at once
    // through sessionStatus.
    sessions.set(sessionId, "running");
    wiring.started({ offerId, sessionId, via: "card" });
    const { ok } = await rig.run(plan);
    if (byHand) sessions.set(sessionId, "vetoed");
    // Only a session that is still running gets its result from the steps. One that was vetoed, by
    // the lane or by hand, stays so even when the steps went well.
    if (sessions.get(sessionId) === "running") sessions.set(sessionId, ok ? "done" : "failed");
    return sessions.get(sessionId);
  };
  const imported = async () => {
    // The offer isn't awaited here: it ends only after the approval on the next line, so awaiting
    // it first would hang.
    const end = offer("premiere.import-files");
    await approve();
    expect(await pass(end)).toMatchObject({ status: "ok", evidence: { seen: NAME } });
    // Emptying the list lets the test count its own cards from 1 again.
    cards.length = 0;
  };
  // The items come from the saved file and not from the screen, so they show what Premiere's
  // project really holds, beyond the rows that fit in the panel.
  const items = () => readPremiere(folder("editors"))?.items ?? [];
  // Taken after runPremiere has saved its first state, so this is the user's own work before any
  // recipe ran.
  const before = structuredClone(items());
  /** Opens a folder or a file in the panel that is up. */
  const goTo = (path: string) => {
    pressKeys(desktop, "cmd", "shift", "g");
    desktop.type(`${path}\n\n`);
  };
  return {
    clock,
    look,
    goTo,
    desktop,
    wiring,
    cards,
    pass,
    offer,
    shown,
    approve,
    clickOn: (name: string) => clickOn(desktop, name),
    imported,
    items,
    before,
  };
}

describe("an edit in the simulated Premiere Pro", () => {
  test("comes in as new items, and its movie is exported once it is open", async () => {
    const { desktop, pass, offer, approve, clickOn, goTo, imported, items, before } = await setUp();
    await imported();
    // New items are added at the end, so the first ones must equal the old ones in content and
    // order.
    expect(items().slice(0, before.length)).toEqual(before);
    expect(items().slice(before.length)).toMatchObject([
      { name: NAME, kind: "Sequence" },
      { name: `${NAME}.srt`, kind: "Captions" },
    ]);

    // The user's own sequence is still open.
    expect(await offer("premiere.export-media")).toMatchObject({ why: "project-not-open" });
    // An import opens nothing, so the user has to open the new sequence.
    clickOn(NAME);
    const end = offer("premiere.export-media");
    // The user's hand ends the steps, since the rest is theirs.
    await approve(1, { byHand: true });
    // From here on the test is the user: it picks the place, types the name and exports.
    clickOn("Location: Movies");
    desktop.type(NAME);
    goTo(folder("out"));
    clickOn("Export");
    // The movie is rendered for real by a call that nothing here can await, so its file is waited
    // for.
    await vi.waitUntil(() => existsSync(file(`${NAME}.mp4`)));
    expect(await pass(end)).toMatchObject({
      status: "ok",
      evidence: { file_name: `${NAME}.mp4`, fps: "25/1" },
    });
    // Two cuts of 25 frames at 25 a second last 2 seconds. The check allows a difference of less
    // than 0.05.
    expect(Number(ffprobe(file(`${NAME}.mp4`)).format.duration)).toBeCloseTo(2, 1);
  });

  test("runs a feature of Premiere's own, which the sequence shows when it is read back", async () => {
    const rig = await setUp();
    const { wiring, cards, pass, offer, approve, clickOn, imported, items, before } = rig;
    await imported();
    clickOn(NAME);
    const end = offer("premiere.enhance-speech", {
      async evidence(_post, { signal }) {
        // Reading back is an export of its own and needs a second card, so this hook can't finish
        // until the test has approved that one too.
        const read = await wiring.readSequence({ sequence: NAME, dir: folder("out"), signal });
        // The edit's own project file serves as the state before the feature ran.
        const was = readFileSync(file(`${NAME}.xml`), "utf8");
        return read.ok ? { effect: "audio-enhance", before: was, after: read.text } : null;
      },
    });
    expect(await approve()).toBe("done");
    let read: string | undefined; // its card must be answered before much time has passed
    const edited = await pass(end, async () => {
      // This runs in each round of pass, but approve is called just once: after that, read has a
      // value and ??= skips the call.
      if (cards.length > 1) read ??= await approve(2);
    });
    expect(read).toBe("done");
    // There is no such filter before and there are two after, one for each of the edit's two
    // clips.
    expect(edited).toMatchObject({ status: "ok", evidence: { effect: [0, 2] } });
    expect(items().slice(0, before.length)).toEqual(before);
  });

  test.each([
    { how: "keeps a LUT's path", keeps: true, said: /keeps a colour LUT/ },
    { how: "drops the effect", keeps: false, said: /import dropped the effect/ },
  ])("shows once whether it $how", async ({ keeps, said }) => {
    const { clock, look, goTo, wiring, cards, pass, approve, clickOn, items, before } = await setUp(
      {
        dropsEffects: !keeps,
      },
    );
    const workflows = createWorkflows(clock);
    const record: Record<string, unknown> = {};
    /** The user follows each step as it is said. */
    const follow = (line: string) => {
      // The guide's lines are told apart by their words. One with double-click opens a sequence,
      // one with pick names a LUT and its folder, and any other line is taken as the step that
      // applies the colour effect. New wording in the guide has to be matched here.
      const [, sequence] = /double-click "([^"]+)"/.exec(line) ?? [];
      const [, cube, place] = /pick "([^"]+)" in (.+)\.$/.exec(line) ?? [];
      if (sequence) {
        clickOn(sequence);
      } else if (cube) {
        // The button bears this text while the effect has no LUT, so the effect must have been
        // applied first.
        clickOn("Input LUT: None");
        goTo(`${place}/${cube}`);
      } else {
        clickOn("Effects");
        clickOn("Apply to Clip");
      }
    };
    const proof = createColourProof({
      clock,
      operator: wiring.lane,
      readSequence: wiring.readSequence,
      // The same version that writePremiere gives to the app by default.
      version: async () => "25.1",
      store: { read: () => record, write: (changed) => void Object.assign(record, changed) },
      guide: (steps) =>
        runGuide(steps, {
          clock,
          start: (steps) => workflows.startWorkflow(steps),
          // The guide sees the screen through look, so a step counts as done only once the
          // simulated app shows it.
          observe: async () => look(),
          say: follow,
        }),
    });
    // These values describe the recording that writeEdit made, and have to change along with it.
    const media = { file: folder("Trip & home.mov"), width: 64, height: 36, fps: "25/1" };
    const offered = await proof.offer({ media: { ...media, duration_s: 4 }, dir: folder("out") });
    const run = proof.run({
      hash: offered?.hash ?? null,
      via: "click",
      untilOpen: async () => true,
    });
    let count = 0;
    // The number of cards isn't fixed here, so each new one is approved as it comes. The count
    // goes up before approve waits for anything, so a card isn't approved twice.
    const { line } = await pass(run, () => cards.length > count && approve((count += 1)));
    expect(line).toMatch(said);
    // A proof is found only in the run in which the import kept the effect. The other run ends
    // with a line for the user and no proof.
    expect((await proof.provenFor()) !== null).toBe(keeps);
    expect(items().slice(0, before.length)).toEqual(before);
  });

  test("is left alone when another sequence was opened before the yes", async () => {
    const { pass, offer, shown, approve, clickOn, imported, items } = await setUp();
    await imported();
    clickOn(NAME);
    const was = structuredClone(items());
    const end = offer("premiere.enhance-speech");
    // The card must be up before the other sequence is opened, since the test is about a change
    // between the offer and the yes.
    await shown();
    clickOn("Harbour film");
    // The refusal comes from preparing, so no step was played, and the items below are as they
    // were.
    expect(await approve()).toBe("project-not-open");
    expect(await pass(end)).toMatchObject({ status: "failed" });
    expect(items()).toEqual(was);
  });

  test.each([
    ["a sequence of that name is there", "name-taken"],
    ["Import has lost its key", "no-import-key"],
    ["a window is open", "dialog-open"],
    ["it isn't in front", "not-frontmost"],
  ])("is not offered when %s", async (how, why) => {
    const { desktop, offer, cards, clickOn } = await setUp();
    // Just the text in the second row changes, not the project behind it, so the check must read
    // the name from the screen. The app's next drawing would put the old text back.
    if (why === "name-taken") desktop.change(PR.itemName(2), NAME);
    if (why === "no-import-key") {
      const menus = desktop.state.scene.apps[0]?.menus ?? [];
      for (const item of menus.flatMap(({ items }) => items)) {
        // The command stays in the menu and loses only its shortcut.
        if (item.name === "Import…") delete item.keys;
      }
    }
    if (why === "dialog-open") {
      clickOn("File");
      // The import panel is left open, as a window that would take the recipe's keys.
      clickOn("Import…");
    }
    if (why === "not-frontmost") desktop.state.front = null;
    expect(await offer("premiere.import-files"), how).toMatchObject({ status: "blocked", why });
    // A blocked offer must not reach the user, so no card may have been sent.
    expect(cards).toEqual([]);
  });

  test.each(["stopped on its card", "stopped in mid-step", "quit in mid-step"])(
    "is not said to be in when it was %s",
    async (how) => {
      const { desktop, wiring, pass, offer, shown, approve, items, before } = await setUp();
      const end = offer("premiere.import-files");
      if (how === "stopped on its card") {
        await shown();
        wiring.lane.withdraw("edit-1-x1");
      } else {
        // The listener is added before the approval, so it sees the keys of the steps. It waits
        // for the g of the go-to-folder shortcut, which comes when the import is under way but no
        // file has been chosen.
        desktop.on((event) => {
          if (event.is !== "key" || event.key !== "g" || !event.down) return;
          if (how === "stopped in mid-step") wiring.lane.withdraw("edit-1-x1");
          else Object.assign(desktop.state, { order: [], front: null });
        });
        await approve();
      }
      const answer = await pass(end);
      // An answer that isn't a record gives false here, which passes too: the one thing ruled out
      // is a claim of success.
      expect(isRecord(answer) && answer["status"]).not.toBe("ok");
      expect(items()).toEqual(before);
    },
  );
});
