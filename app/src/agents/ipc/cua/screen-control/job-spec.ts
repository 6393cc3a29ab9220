/**
 * NAME     job-spec: decides whether a request is a long job, and gets the user's yes to it
 * PURPOSE  A job starts only after a card that names its apps, its time and its credit limit.
 * SCOPE    jobSpec and consentToJob, for computer-run.ts
 */
import { jobCardText, resumeCardText } from "#main/agents/cua/long-job/job-cards.ts";
import type { JobJournal } from "#main/agents/cua/long-job/journal.ts";
import { JOB_LIMITS } from "#main/agents/cua/long-job/limits.ts";
import { type AppEntry, createJob, fromJSON, type Job } from "#main/agents/cua/long-job/record.ts";
import { type JobShape, jobShape } from "#main/agents/cua/long-job/shape.ts";
import type { TaskRecord } from "#main/agents/cua/task-record/index.ts";
import { PERMITS } from "#main/agents/gates/job-permits.ts";
import { canonShown, type OpenPermit, sameApp } from "#main/agents/gates/open-target/index.ts";
import { EARLIER_REQUEST } from "#main/moxel/gates/after-stop/index.ts";
import type { AgentAsks, AnswerLabels } from "#main/moxel/routing/tasks/agent.ts";
import type { ApprovalTakers } from "#main/moxel/routing/tasks/run-approvals.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import type { ComputerTarget } from "./computer-target.ts";

const JOB_CARD_MS = 60_000;
const NEW_LABELS: AnswerLabels = { approve: "Start", deny: "Not now" };
const RESUME_LABELS: AnswerLabels = { approve: "Pick up", deny: "Not now" };

/** "Use Chrome instead", "No, in Chrome": the change names its app in place of the earlier one, not as a second one. */
const REPLACES_RE = /^no\b|\binstead\b/i;

type Place = Pick<ComputerTarget, "app" | "bundle">;

export interface JobSpec {
  /** A job that a quit or a crash had cut off. */
  resumed: Job | null;
  boxMs: number;
  /** The job starts in the first. */
  apps: readonly AppEntry[];
  names?: readonly string[] | undefined;
  count?: number | undefined;
  card: string;
}

/** Returns null for a task that one run can do. `asked`: what the page asked for. */
export function jobSpec(
  { task, target, asked }: { task: string; target: Place; asked: unknown },
  { journal, permit }: { journal: Pick<JobJournal, "load">; permit: OpenPermit | null },
): JobSpec | { error: "job-not-found" | "target-changed" | "not-approved" } | null {
  const { resume, boxMs: given } = isRecord(asked) ? asked : { resume: null, boxMs: null };
  if (typeof resume === "string" && resume) {
    const resumed = fromJSON(journal.load(resume));
    if (resumed?.task !== task) return { error: "job-not-found" };
    if (!resumed.inScope(target.bundle)) return { error: "target-changed" };
    const { boxMs, apps } = resumed;
    const card = resumeCardText({ task, apps, boxMs });
    return card ? { resumed, boxMs, apps, card } : { error: "not-approved" };
  }

  const shape = shapeOf(task, target.bundle);
  if (!shape.job && !isRecord(asked)) return null;
  const wanted = isNumber(given) && given > 0 ? given : shape.boxMs;
  const boxMs = clamp(wanted, JOB_LIMITS.minBoxMs, JOB_LIMITS.maxBoxMs);
  const apps = appsOf(target, permit);
  const card = jobCardText({ task, apps, boxMs });
  // A card must show the whole task. One that is too long for it can still be tried in one run.
  if (!card) return null;
  return { resumed: null, boxMs, apps, names: shape.items, count: shape.count, card };
}

function shapeOf(task: string, front: string): JobShape {
  // The colon of a changed task would pass for the start of a list.
  const shape = jobShape(task.replaceAll(EARLIER_REQUEST, ""), front);
  const parts = task.split(EARLIER_REQUEST);
  const [change = ""] = parts;
  if (shape.why !== "apps" || parts.length === 1 || !REPLACES_RE.test(change)) return shape;
  const shapes = parts.map((part) => jobShape(part, front));
  return shapes.find(({ job }) => job) ?? { job: false, boxMs: shape.boxMs };
}

/** The app that the task opens, or the one in front, and then the others that the task names. */
function appsOf({ bundle, app }: Place, permit: OpenPermit | null): AppEntry[] {
  const entry = (name: string): AppEntry[] => {
    const known = canonShown(name);
    return known ? [{ name, bundle: known.bundle }] : [];
  };
  const [opened] = permit?.needsOpen ? entry(permit.app) : [];
  const first = opened ?? { name: app, bundle };
  const named = permit?.apps.flatMap(entry) ?? [];
  return [first, ...named.filter((one) => !sameApp(one.bundle, first.bundle))];
}

export interface JobConsentDeps {
  takeJobApproval: ApprovalTakers["takeJobApproval"];
  askJobCard: AgentAsks["askJobCard"];
  /** What was done of a stopped task that the user has told to carry on. */
  takeProgress: (task: string) => TaskRecord | undefined;
}

/** Resolves to the job with its time running, or to null after a no. */
export async function consentToJob(
  { task, target, spec }: { task: string; target: ComputerTarget; spec: JobSpec },
  { takeJobApproval, askJobCard, takeProgress }: JobConsentDeps,
  now: () => number,
): Promise<Job | null> {
  const { pid, displayId } = target;
  const { resumed, boxMs, apps, names, count, card } = spec;
  const note = takeJobApproval({ task, pid, displayId, boxMs });
  const answer = note
    ? { yes: true, permits: note.permits }
    : await askJobCard(card, JOB_CARD_MS, resumed ? RESUME_LABELS : NEW_LABELS);
  if (!answer.yes) return null;
  const permits = PERMITS.filter((permit) => answer.permits.includes(permit));
  const box = { boxMs, now: now(), permits };
  const record = attempt(() => takeProgress(task));
  if (!resumed) return createJob({ task, apps, names, count, record, ...box });
  resumed.startBox(box);
  return resumed;
}
