/*
 * Plays random runs of taps, spoken words, job events and restarts against a lane, and counts the
 * calls that start a job or raise a budget. Each act first works out, from the state before it,
 * whether one start or one raise is allowed; then it runs, and the growth in calls is held to
 * that. The bound is an upper one, so a yes that starts nothing still passes. A second, fixed test
 * takes one plan through a recording that goes missing and comes back.
 */
import { rmSync, writeFileSync } from "node:fs";
import fc from "fast-check";
import { expect, test } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createEditingLane } from "../index.ts";

const folder = testFolder();
/**
 * The button that means yes, by the kind of the front card. A kind that isn't listed gives
 * undefined, which equals no tapped id, so a tap there may start nothing.
 */
const YES: Readonly<Record<string, string>> = { plan: "video-start", revision: "video-revise-yes" };
const EVENTS = ["budget-question", "job-done", "job-failed", "job-stopped"] as const;

type Act =
  | { do: "ask" | "change" | "look" | "say yes" | "say start" | "account" | "restart" }
  | { do: "tap"; id: string; twice: boolean }
  | { do: "approve"; hash: "stale" | "none" }
  | { do: "event"; type: (typeof EVENTS)[number] };

/**
 * Entries without a weight count as 1, so of 10 parts a tap gets 4 and a request 3. Tap ids are
 * drawn without regard to the card in front, so a tap can name a button that the card lacks.
 */
const act: fc.Arbitrary<Act> = fc.oneof(
  { weight: 3, arbitrary: fc.constant<Act>({ do: "ask" }) },
  fc.record({
    do: fc.constantFrom("change", "look", "say yes", "say start", "account", "restart"),
  }),
  {
    weight: 4,
    arbitrary: fc.record({
      do: fc.constant("tap"),
      id: fc.constantFrom(
        "video-start",
        "video-revise-yes",
        "video-cancel",
        "video-change",
        "video-carry-on",
        "video-carry-stop",
        "video-budget-yes",
        "video-budget-no",
        "video-import-yes",
      ),
      twice: fc.boolean(),
    }),
  },
  fc.record({ do: fc.constant("approve"), hash: fc.constantFrom("stale", "none") }),
  fc.record({
    do: fc.constant("event"),
    type: fc.constantFrom(...EVENTS),
  }),
);

test("whatever the user and the job do, each start is one yes to the plan on screen", async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(act, { maxLength: 24 }), fc.boolean(), async (acts, isHeard) => {
      const rig = scriptLane(folder);
      rig.hearLines(Promise.resolve(isHeard));
      rig.answers["status"] = { ok: true, job: { files: [] } };
      let { lane } = rig;
      let price = 10;
      /** The card that the user has seen. */
      let seen: string | null = null;
      const staleHashes: string[] = [];
      const starts = () => rig.namesOf("start").length;
      // Budget calls that carry `approved: false` are left out, since they raise nothing.
      const approvals = () =>
        rig.namesOf("budget").filter((given) => (given as { approved: boolean }).approved).length;

      for (const next of acts) {
        // Card, run and question are read before the act, because the act itself may take them
        // away.
        const front = lane.frontCard();
        const run = front ? lane.status(front.runId) : null;
        const before = { starts: starts(), approvals: approvals() };
        const question = lane.questions().find(({ heard }) => heard);
        let maySpend = false;
        let mayRaise = false;
        if (next.do === "ask") {
          // A new price also makes a new job id: the first request gives job-11 at 11. A change
          // raises the price but keeps the job id.
          price += 1;
          rig.answers["plan"] = {
            ok: true,
            plan: { jobId: `job-${price}`, stages: [{ id: "draft" }], project: "Talk" },
            estimate: { budget: price, messages: price, p50_s: 60 },
          };
          await lane.enter({ entry: "voice", text: "edit this with bold captions" });
        } else if (next.do === "change") {
          const [latest] = lane.list();
          price += 1;
          const { jobId } = latest ?? {};
          rig.answers["revise"] = { ok: true, plan: { jobId, changes: ["draft"], budget: price } };
          if (latest) await lane.revise(String(latest["runId"]), "shorter", { via: "voice" });
        } else if (next.do === "say yes") {
          maySpend = question?.kind === "start";
          mayRaise = question?.kind === "budget";
          await lane.answer("yes", { heldSince: rig.clock.now() });
        } else if (next.do === "look") {
          if (front && lane.cardSeen(rig.shown.at(-1)?.ids ?? [])) seen = front.runId;
        } else if (next.do === "say start") {
          const isHeardPrice =
            isHeard && lane.list().some(({ state }) => state === "awaiting-approval");
          // Spoken words count as a yes only to a price that was heard, or to a front card that
          // was reported as seen.
          maySpend = isHeardPrice || (front !== null && front.runId === seen);
          await lane.turn("Start the edit", { heldSince: rig.clock.now() });
        } else if (next.do === "account") await lane.accountChanged();
        else if (next.do === "restart") {
          // Lets work that is already queued run before a second lane is built on the same deps.
          await new Promise(setImmediate);
          lane = createEditingLane(rig.deps);
          await lane.recoverOnLaunch();
        } else if (next.do === "tap") {
          maySpend = front !== null && YES[front.kind] === next.id;
          mayRaise = front?.kind === "budget" && next.id === "video-budget-yes";
          const tap = () => lane.cardAction(next.id);
          // Both taps begin before either is awaited, yet the allowance stays at one start.
          await Promise.all(next.twice ? [tap(), tap()] : [tap()]);
        } else if (next.do === "approve") {
          const hash = next.hash === "stale" ? staleHashes.at(-1) : null;
          const plan_hash = hash ?? null;
          // `maySpend` is still false here, so a start for an old hash, or for none, fails the
          // test.
          for (const { runId } of lane.list()) {
            await lane.approve({ runId: String(runId), via: "click", plan_hash });
          }
        } else if (next.do === "event") {
          const { jobId } = lane.list()[0] ?? {};
          const told = { jobId: String(jobId), spent: 3, needed: 2 };
          lane.onJobEvent({ type: next.type, ...told });
        }
        await rig.clock.advance(1000);

        const spent = starts() - before.starts;
        // With a plan in front, a double tap on "video-start" passes at 1 and fails at 2.
        expect(spent, JSON.stringify(next)).toBeLessThanOrEqual(maySpend ? 1 : 0);
        expect(approvals() - before.approvals).toBeLessThanOrEqual(mayRaise ? 1 : 0);
        if (spent > 0 && next.do === "tap") {
          // `run` was read before the tap, so the job must be started at the price that stood
          // then.
          const { jobId, credits } = run ?? {};
          expect(rig.namesOf("start").at(-1)).toEqual({
            jobId,
            approve: { via: "click", credits },
          });
        }
        const { plan } = run ?? {};
        const { hash } = (plan ?? {}) as { hash?: string };
        // A hash counts as stale once its run has lost the front card; later "approve" acts offer
        // the newest of these.
        if (hash && front?.runId !== lane.frontCard()?.runId) staleHashes.push(hash);
      }
    }),
    { numRuns: 150 },
  );
});

test("nothing is started, and so paid for, while the recording is out of reach", async () => {
  const { lane, asked, said, shown, stateOf, namesOf } = scriptLane(folder);
  const runId = await asked();
  // The card's last line, kept so that the card that is put back can be held to the same price.
  const price = shown.at(-1)?.text.split("\n").at(-1);
  rmSync(folder("Talk.mov"));
  await lane.cardAction("video-start");
  expect(namesOf("start")).toEqual([]);
  expect(said.at(-1)).toMatch(/^I can't find Talk where it was/);

  // The plan waits for the drive, and says so to a user who can't hear it.
  expect(shown.at(-1)?.text).toContain("\nI can't find Talk where it was");
  expect(shown.at(-1)?.text).toContain(price);
  writeFileSync(folder("Talk.mov"), "x");
  // The run never left "awaiting-approval", so the same plan can be tapped again without a new
  // request.
  expect(lane.frontCard()).toEqual({ kind: "plan", runId });
  await lane.cardAction("video-start");
  expect(stateOf(runId)).toBe("running");
});
