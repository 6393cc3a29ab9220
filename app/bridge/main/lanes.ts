/**
 * NAME     lanes: the surfaces `jobs`, `editing` and `connectors`
 * PURPOSE  planning only shows a price; nothing starts without the person's yes to at least the credits shown
 * SCOPE    createJobs, createEditing, createConnectors, placed into the main window's page
 * NOTES    no member lists jobs: their records are shared by all accounts of the computer, the editing lane's are not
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

interface Approval {
  via?: string;
  credits?: number;
}

export function createJobs({ ask, asks }: Bound) {
  const approval = (given: unknown) =>
    isRecord(given) ? record({ via: maybeText(), credits: number })(given) : {};
  const named = record({ name: maybeText(), via: maybeText() });
  return {
    planVideo: asks("jobs:plan-video", asIs),
    start: (jobId: string, approve?: Approval) =>
      ask("jobs:start", { jobId: id(jobId), approve: approval(approve) }),
    resume: (jobId: string, via?: string) =>
      ask("jobs:resume", record({ jobId: id, via: maybeText() })({ jobId, via })),
    stop: asks("jobs:stop", id),
    budgetAnswer: (jobId: string, answer?: Approval & { approved?: boolean }) =>
      ask("jobs:budget-answer", {
        jobId: id(jobId),
        approved: yes(answer?.approved),
        ...approval(answer),
      }),
    confirmAnswer: (jobId: string, askId: string, answer?: { approved?: boolean; via?: string }) =>
      ask("jobs:confirm-answer", {
        jobId: id(jobId),
        askId: id(askId),
        ...record({ approved: yes, via: maybeText() })(answer),
      }),
    status: asks("jobs:status", id),
    openResult: (jobId: string, path?: string) =>
      ask("jobs:open-result", record({ jobId: id, path: maybeText() })({ jobId, path })),
    pickRecording: asks("jobs:pick-recording"),
    pickFolder: asks("jobs:pick-folder"),
    pickMusic: asks("jobs:pick-music"),
    pickCameras: asks("jobs:pick-cameras"),
    styles: asks("jobs:styles"),
    learnStyle: (name?: string, via?: string) => ask("jobs:learn-style", named({ name, via })),
    removeStyle: asks("jobs:remove-style", id),
  };
}

export function createEditing({ asks }: Bound) {
  const run = record({ runId: id });
  const hashed = record({ runId: id, hash: id });
  return {
    list: asks("editing:list"),
    status: asks("editing:status", run),
    request: asks("editing:request", record({ words: longText })),
    stop: asks("editing:stop", run),
    resume: asks("editing:resume", run),
    budgetAnswer: asks("editing:budget-answer", record({ runId: id, yes })),
    openMovie: asks("editing:open-movie", run),
    openEditor: asks("editing:open-editor", run),
    revise: asks("editing:revise", record({ runId: id, words: longText })),
    audit: asks("editing:audit", run),
    transcript: asks("editing:transcript", run),
    applyOps: asks("editing:apply-ops", record({ runId: id, ops: asIs, base: asIs })),
    storyBoard: asks("editing:story-board", run),
    storyOps: asks("editing:story-ops", record({ runId: id, ops: asIs })),
    storyThumbs: asks("editing:story-thumbs", record({ runId: id, shots: asIs })),
    storyApprove: asks("editing:story-approve", hashed),
    storyDecline: asks("editing:story-decline", run),
    brollView: asks("editing:broll-view", run),
    brollAnswer: asks("editing:broll-answer", record({ runId: id, hash: id, accept: yes })),
    operatorPrepare: asks("editing:operator-prepare", record({ offerId: id })),
    operatorStarted: asks("editing:operator-started", record({ offerId: id, sessionId: id })),
    operatorEnded: asks(
      "editing:operator-ended",
      record({
        offerId: id,
        sessionId: id,
        outcome: line,
        reason: maybeText(),
        via: maybeText(),
      }),
    ),
    studioGate: asks("editing:studio-gate"),
  };
}

/** The tool servers the person added. Their tokens go in and never come out. */
export function createConnectors({ ask, asks }: Bound) {
  const change = record({ name: maybeText(), apps: maybeTexts });
  const server = record({
    name: maybeText(),
    url: (url) => maybeText()(url) ?? "",
    token: maybeText(),
    apps: maybeTexts,
  });
  return {
    list: asks("mcp:list"),
    add: asks("mcp:add", server),
    update: (connector: string, changed: { name?: string; apps?: string[] }) =>
      ask("mcp:update", { id: id(connector), ...change(changed) }),
    remove: asks("mcp:remove", id),
    refresh: asks("mcp:refresh", id),
    /** `via` says how they approved a tool that changes something. */
    call: (connector: string, tool: string, args?: Record<string, unknown>, via?: string) =>
      ask("mcp:call", {
        id: id(connector),
        tool: id(tool),
        arguments: anyRecord(args),
        ...record({ via: maybeText() })({ via }),
      }),
  };
}
