/**
 * NAME     editing: the main window's way to its video edits
 * PURPOSE  Each call rebuilds its argument and makes one call of the lane. A tap is always a click.
 * SCOPE    registerEditingIpc, once, with a registry from `parkedIpc`
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { EditingAudit } from "#main/editing/audit.ts";
import type { EditingLane } from "#main/editing/lane/index.ts";
import { RUN_ID } from "#main/editing/lane/run/run-record.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { SET_HASH } from "#main/shared/video-wire.ts";
import type { OperatorWiring } from "../operator-wiring/index.ts";
import {
  answerOf,
  endedOf,
  readBase,
  readInserts,
  readPanelOps,
  readStoryOps,
} from "./editing-arguments.ts";

/**
 * What the handlers may reach. Each `Pick` names the methods in use, so a handler for another
 * method of the lane needs its name added here first.
 */
export interface EditingCalls {
  lane: Pick<
    EditingLane,
    | "list"
    | "runsRead"
    | "status"
    | "request"
    | "stop"
    | "resume"
    | "budgetAnswer"
    | "openMovie"
    | "openProject"
    | "showInEditor"
    | "revise"
    | "transcript"
    | "reviseOps"
    | "storyApprove"
    | "storyDecline"
    | "storyChange"
    | "storyBoard"
    | "storyThumbs"
    | "brollView"
    | "brollAnswer"
  >;
  audit: Pick<EditingAudit, "read">;
  /** Steps inside editors. */
  operator: Pick<OperatorWiring, "prepare" | "started" | "ended">;
  /** The account is offered the Edit Studio, whether or not the user has it switched on. */
  studioOffered: () => boolean;
}

/**
 * The same form as a failed `answerOf`, so the page reads one kind of refusal whether the lane was
 * asked or not.
 */
const refused = (error: string) => ({ ok: false, error });

/**
 * Every channel is registered even when `calls` is null, so a page gets "unavailable" as an
 * answer. The handlers keep the `calls` of this registration.
 */
export function registerEditingIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  /** Null while the feature is off. */
  calls: EditingCalls | null;
}): void {
  const { channels, fromTrustedFrame, calls } = deps;

  /** Answers the call for the edit that the page names. */
  const withRun =
    (answer: (calls: EditingCalls, runId: string, given: UnknownRecord) => unknown) =>
    (_event: unknown, given: unknown) => {
      // Comes before the id is looked at, so the answers below can rely on `calls` being there.
      if (!calls) return refused("unavailable");
      // An argument that is no record becomes an empty one and is refused below for its missing
      // id.
      const request = isRecord(given) ? given : {};
      const { runId } = request;
      // The form is checked before the id reaches the lane or the audit: "../../records" ends
      // here. Whether such a run exists is another question, which the handler or the lane
      // answers.
      if (typeof runId !== "string" || !RUN_ID.test(runId)) return refused("bad-run");
      // Only the id has been checked by now. The other fields are as the page sent them, and each
      // handler has to read its own.
      return answer(calls, runId, request);
    };

  channels.handle("editing:list", fromTrustedFrame, async () => {
    if (!calls) return refused("unavailable");
    // Without this wait, a page that opens early would get a list with edits still missing.
    await calls.lane.runsRead();
    return { ok: true, runs: calls.lane.list() };
  });
  // Names no run, as there is none yet. Words that are missing or not text go to the lane as an
  // empty text.
  channels.handle("editing:request", fromTrustedFrame, (_event, given) => {
    const text = isRecord(given) && typeof given["words"] === "string" ? given["words"] : "";
    return calls ? calls.lane.request({ entry: "desk", text }) : refused("unavailable");
  });
  channels.handle(
    "editing:status",
    fromTrustedFrame,
    withRun(({ lane }, runId) => {
      const run = lane.status(runId);
      return run ? { ok: true, run } : refused("no-run");
    }),
  );
  channels.handle(
    "editing:stop",
    fromTrustedFrame,
    withRun(({ lane }, runId) => lane.stop(runId, { via: "click" })),
  );
  channels.handle(
    "editing:resume",
    fromTrustedFrame,
    withRun(({ lane }, runId) => lane.resume(runId, { via: "click" })),
  );
  // Only the boolean true counts as a yes. The text "true", the number 1 and a missing field all
  // become a no.
  channels.handle(
    "editing:budget-answer",
    fromTrustedFrame,
    withRun(({ lane }, runId, { yes }) =>
      lane.budgetAnswer({ runId, yes: yes === true, via: "click" }),
    ),
  );
  channels.handle(
    "editing:audit",
    fromTrustedFrame,
    withRun(({ lane, audit }, runId) =>
      // The logs of all accounts lie in one folder.
      lane.status(runId) ? { ok: true, records: audit.read(runId) } : refused("no-run"),
    ),
  );
  channels.handle(
    "editing:open-movie",
    fromTrustedFrame,
    withRun(({ lane }, runId) => lane.openMovie(runId)),
  );
  channels.handle(
    "editing:open-project",
    fromTrustedFrame,
    withRun(({ lane }, runId) => lane.openProject(runId)),
  );
  // No fields are named, so a success is just `ok: true`. A failure keeps its code and its line
  // for the user.
  channels.handle(
    "editing:open-editor",
    fromTrustedFrame,
    withRun(async ({ lane }, runId) => answerOf(await lane.showInEditor(runId))),
  );
  channels.handle(
    "editing:revise",
    fromTrustedFrame,
    withRun(async ({ lane }, runId, { words }) => {
      // Words of spaces alone are trimmed to nothing and refused without asking the lane.
      const text = typeof words === "string" ? words.trim() : "";
      if (!text) return refused("bad-words");
      return answerOf(await lane.revise(runId, text, { via: "desk" }), ["revision"]);
    }),
  );
  channels.handle(
    "editing:transcript",
    fromTrustedFrame,
    withRun(async ({ lane }, runId) => answerOf(await lane.transcript(runId), ["snapshot"])),
  );
  channels.handle(
    "editing:apply-ops",
    fromTrustedFrame,
    withRun(async ({ lane }, runId, given) => {
      // Builds each change anew from its known fields. One bad change, or an empty list, refuses
      // them all, so an edit is never revised by half of what the user did.
      const ops = readPanelOps(given["ops"]);
      if (!ops) return refused("bad-ops");
      // A base outside 1 to 9999 goes on as undefined and doesn't refuse the changes.
      const change = { ops, via: "click", base: readBase(given["base"]) };
      return answerOf(await lane.reviseOps(runId, change), ["revision", "runId"]);
    }),
  );
  channels.handle(
    "editing:story-board",
    fromTrustedFrame,
    withRun(({ lane }, runId) => lane.storyBoard(runId)),
  );
  // A `shots` that is no list counts as an empty one. The entries themselves are passed on as they
  // came.
  channels.handle(
    "editing:story-thumbs",
    fromTrustedFrame,
    withRun(({ lane }, runId, { shots }) =>
      lane.storyThumbs(runId, Array.isArray(shots) ? shots : []),
    ),
  );
  channels.handle(
    "editing:story-ops",
    fromTrustedFrame,
    withRun(({ lane }, runId, given) => {
      // Checks only the form and the size of the changes, and returns a deep copy. Which changes
      // exist is left to the engine, unlike with the transcript editor's.
      const ops = readStoryOps(given["ops"]);
      return ops ? lane.storyChange(runId, { ops, via: "click" }) : refused("bad-ops");
    }),
  );
  channels.handle(
    "editing:story-approve",
    fromTrustedFrame,
    withRun(({ lane }, runId, { hash }) => {
      // The approval carries the hash that the page sent, so it stands for one particular
      // storyboard and not just for the run.
      if (typeof hash !== "string" || !SET_HASH.test(hash)) return refused("bad-hash");
      return lane.storyApprove({ runId, via: "click", plan_hash: hash });
    }),
  );
  channels.handle(
    "editing:story-decline",
    fromTrustedFrame,
    withRun(({ lane }, runId) => lane.storyDecline(runId)),
  );
  channels.handle(
    "editing:broll-view",
    fromTrustedFrame,
    withRun(({ lane }, runId) => lane.brollView(runId)),
  );
  channels.handle(
    "editing:broll-answer",
    fromTrustedFrame,
    withRun(({ lane }, runId, { hash, accept }) => {
      // Null is a malformed list, while an empty list is an answer: the user wants no cutaways. An
      // empty array is truthy, so the check below lets it pass.
      const ids = readInserts(accept);
      if (typeof hash !== "string" || !SET_HASH.test(hash) || !ids) return refused("bad-answer");
      return lane.brollAnswer({ runId, via: "click", set_hash: hash, accept: ids });
    }),
  );
  // These calls are about an offer and not a run, so `withRun` doesn't fit. Only the switched-off
  // feature is handled here, and the argument goes on unread.
  const toOperator =
    (answer: (operator: EditingCalls["operator"], given: unknown) => unknown) =>
    (_event: unknown, given: unknown) =>
      calls ? answer(calls.operator, given) : refused("unavailable");
  channels.handle(
    "editing:operator-prepare",
    fromTrustedFrame,
    toOperator((operator, given) => operator.prepare(given)),
  );
  channels.handle(
    "editing:operator-started",
    fromTrustedFrame,
    toOperator((operator, given) => operator.started(given)),
  );
  channels.handle(
    "editing:operator-ended",
    fromTrustedFrame,
    toOperator((operator, given) => {
      // Only a bad `offerId` makes this null. Other bad fields are replaced, so an outcome in
      // capitals is reported as "unknown" and the end of the offer still gets through.
      const report = endedOf(given);
      return report ? operator.ended(report) : refused("bad-offer");
    }),
  );
  // Keeps two cases apart for the page: "unavailable" when the feature is off, and `offered:
  // false` when it is on but the account isn't offered the studio.
  channels.handle("editing:studio-gate", fromTrustedFrame, () =>
    calls ? { ok: true, offered: calls.studioOffered() } : refused("unavailable"),
  );
}
