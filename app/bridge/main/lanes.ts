/**
 * NAME     lanes: the surfaces `jobs`, `editing` and `connectors`
 * PURPOSE  Planning only shows a price. Nothing starts unless the user has approved at least the
 *          credits shown.
 * SCOPE    createJobs, createEditing, createConnectors, exposed in the main window's page
 * NOTES    No member lists jobs, because job records are shared by all accounts on the computer;
 *          the editing lane's are not.
 */
import {
  anyRecord,
  asIs,
  id,
  isRecord,
  line,
  longText,
  maybeText,
  maybeTexts,
  number,
  record,
  yes,
} from "../coerce.ts";
import type { Bound } from "../wire.ts";

/**
 * Describes what the page is expected to pass, not what is guaranteed. `approval` in `createJobs`
 * rebuilds the object from these two fields and drops the rest.
 */
interface Approval {
  via?: string;
  /**
   * Numeric text is accepted, so "40" becomes 40. When an approval object lacks this field the
   * bridge sends NaN, and a comparison such as `credits >= 40` is false for NaN.
   */
  credits?: number;
}

/**
 * Simple members hand `invokes` one coercer per argument. The others take positional arguments and
 * pack them into the single object that the channel expects, coercing each part first.
 */
export function createJobs({ invoke, invokes }: Bound) {
  // The `isRecord` test separates no approval from an incomplete one: undefined gives `{}`, while
  // `{ via: "card" }` gives `{ via: "card", credits: NaN }`. Without the test, both would carry a
  // NaN `credits`, since `record` drops undefined but keeps NaN.
  const approval = (given: unknown) =>
    isRecord(given) ? record({ via: maybeText(), credits: number })(given) : {};
  const named = record({ name: maybeText(), via: maybeText() });
  return {
    planVideo: invokes("jobs:plan-video", asIs),
    // `approve` is present even when the caller omits it: `start("j1")` sends `{ jobId: "j1",
    // approve: {} }`.
    start: (jobId: string, approve?: Approval) =>
      invoke("jobs:start", { jobId: id(jobId), approve: approval(approve) }),
    resume: (jobId: string, via?: string) =>
      invoke("jobs:resume", record({ jobId: id, via: maybeText() })({ jobId, via })),
    stop: invokes("jobs:stop", id),
    // `approval` returns only `via` and `credits`, so spreading it last cannot overwrite `jobId`
    // or `approved`. For example, `{ approved: "true", credits: 40 }` is sent with `approved:
    // false` and `credits: 40`, because `yes` accepts nothing but the boolean.
    budgetAnswer: (jobId: string, answer?: Approval & { approved?: boolean }) =>
      invoke("jobs:budget-answer", {
        jobId: id(jobId),
        approved: yes(answer?.approved),
        ...approval(answer),
      }),
    // Needs no guard for a missing answer: `record` treats it as empty, and `yes` then gives
    // `approved: false`.
    confirmAnswer: (jobId: string, askId: string, answer?: { approved?: boolean; via?: string }) =>
      invoke("jobs:confirm-answer", {
        jobId: id(jobId),
        askId: id(askId),
        ...record({ approved: yes, via: maybeText() })(answer),
      }),
    status: invokes("jobs:status", id),
    // Without a string `path` the key is absent, and the request names only the job.
    openResult: (jobId: string, path?: string) =>
      invoke("jobs:open-result", record({ jobId: id, path: maybeText() })({ jobId, path })),
    pickRecording: invokes("jobs:pick-recording"),
    pickFolder: invokes("jobs:pick-folder"),
    pickMusic: invokes("jobs:pick-music"),
    pickCameras: invokes("jobs:pick-cameras"),
    styles: invokes("jobs:styles"),
    learnStyle: (name?: string, via?: string) => invoke("jobs:learn-style", named({ name, via })),
    removeStyle: invokes("jobs:remove-style", id),
  };
}

/**
 * Here the page passes one object per call, and `record` copies the named fields into a new one,
 * so extra fields never cross. Fields coerced with `asIs`, such as `ops`, keep whatever value the
 * page gave and are omitted when undefined.
 */
export function createEditing({ invokes }: Bound) {
  // Shared by the members that need only a run. It holds no state between calls, so sharing is
  // harmless.
  const run = record({ runId: id });
  const hashed = record({ runId: id, hash: id });
  return {
    list: invokes("editing:list"),
    status: invokes("editing:status", run),
    request: invokes("editing:request", record({ words: longText })),
    stop: invokes("editing:stop", run),
    resume: invokes("editing:resume", run),
    budgetAnswer: invokes("editing:budget-answer", record({ runId: id, yes })),
    openMovie: invokes("editing:open-movie", run),
    openProject: invokes("editing:open-project", run),
    openEditor: invokes("editing:open-editor", run),
    revise: invokes("editing:revise", record({ runId: id, words: longText })),
    audit: invokes("editing:audit", run),
    transcript: invokes("editing:transcript", run),
    applyOps: invokes("editing:apply-ops", record({ runId: id, ops: asIs, base: asIs })),
    storyBoard: invokes("editing:story-board", run),
    storyOps: invokes("editing:story-ops", record({ runId: id, ops: asIs })),
    storyThumbs: invokes("editing:story-thumbs", record({ runId: id, shots: asIs })),
    storyApprove: invokes("editing:story-approve", hashed),
    storyDecline: invokes("editing:story-decline", run),
    brollView: invokes("editing:broll-view", run),
    brollAnswer: invokes("editing:broll-answer", record({ runId: id, hash: id, accept: asIs })),
    operatorPrepare: invokes("editing:operator-prepare", record({ offerId: id })),
    operatorStarted: invokes("editing:operator-started", record({ offerId: id, sessionId: id })),
    operatorEnded: invokes(
      "editing:operator-ended",
      record({
        offerId: id,
        sessionId: id,
        outcome: line,
        reason: maybeText(),
        via: maybeText(),
      }),
    ),
    studioGate: invokes("editing:studio-gate"),
  };
}

/** The tool servers that the user added. Their tokens can be written but never read back. */
export function createConnectors({ invoke, invokes }: Bound) {
  // Has no `url` or `token`, so an update cannot carry either. An absent `apps` is omitted, but an
  // empty list is sent as `[]`, which keeps the two cases distinct.
  const change = record({ name: maybeText(), apps: maybeTexts });
  const server = record({
    name: maybeText(),
    // The fallback keeps the key present, since `record` would drop undefined. Unlike `line`, this
    // turns a number into "" and not into its digits.
    url: (url) => maybeText()(url) ?? "",
    token: maybeText(),
    apps: maybeTexts,
  });
  return {
    list: invokes("mcp:list"),
    add: invokes("mcp:add", server),
    // The spread cannot replace `id`, because `change` returns only `name` and `apps`:
    // `update("c1", { name: "Notes" })` sends `{ id: "c1", name: "Notes" }`.
    update: (connector: string, changed: { name?: string; apps?: string[] }) =>
      invoke("mcp:update", { id: id(connector), ...change(changed) }),
    remove: invokes("mcp:remove", id),
    refresh: invokes("mcp:refresh", id),
    /** `via`: how the user approved a tool that makes changes. */
    call: (connector: string, tool: string, args?: Record<string, unknown>, via?: string) =>
      invoke("mcp:call", {
        id: id(connector),
        tool: id(tool),
        arguments: anyRecord(args),
        ...record({ via: maybeText() })({ via }),
      }),
  };
}
