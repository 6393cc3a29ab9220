/**
 * NAME     run-telling: tells the user how a screen-control run ended
 * PURPOSE  Each end is told once: in the gateway's own sentence, in a line of its own, or in the usual closing line.
 * SCOPE    createRunTelling
 * NOTES    Never speaks the model's words. A line that fails changes nothing about the run.
 */
import { OPEN_NOT_INSTALLED } from "#main/platform/contract.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { attempt } from "#main/shared/errors.ts";
import { LIMIT_REASONS, STOPPED_REASONS } from "#main/shared/gates/run-ends.ts";
import type { ComputerRunResult, Refusal } from "../computer-loop/types.ts";
import type { TaskRecord } from "../task-record/index.ts";
import { TARGET_UNSEEN } from "../screen-checks/shot-windows.ts";
import {
  cleanFragment,
  endSpeech,
  itemsLeftSpeech,
  leftOutSpeech,
  limitSpeech,
  NOT_STARTED_LINE,
  notInstalledSpeech,
  RUN_LIMIT,
  STEP_DONE_LINE,
  STOPPED_AFTER_STEP_LINE,
  STOPPED_LINE,
  unansweredSpeech,
  unseenSpeech,
} from "./computer-cards.ts";

const SUMMARY_MAX = 200;

/** Reasons that have a closing line. For any other, the line depends on the outcome. */
const TOLD_REASONS: ReadonlySet<string> = new Set([
  "needs-user",
  "needs-you",
  "time-limit",
  "cost-limit",
  ...STOPPED_REASONS,
]);

const TOLD_LINES: ReadonlyMap<string, (app: string) => string> = new Map([
  [TARGET_UNSEEN, unseenSpeech],
  [OPEN_NOT_INSTALLED, notInstalledSpeech],
  [RUN_LIMIT, limitSpeech],
]);

export interface RunTellingDeps {
  /** Speaks a closing line. `turnId`: the talk turn that asked for the run. */
  speak: (line: string, turnId: string | null) => void;
  notice: (line: string) => void;
  /** Names a permission that is missing now; null if the run could go on. */
  missingPermission: () => string | null;
  /** Shows a refusal of the gateway, with the one action that helps. */
  tellRefusal: (refusal: GatewayError) => void;
  remember: (ended: EndedTask) => void;
  /** For a long job that the user's new request has just closed: empties its closing line and its notice. */
  quiet: {
    quietLine: (line: string, stopLine: string) => string;
    quietNotice: (message: string, stopLine: string) => string;
  };
}

export interface ToldRun {
  task: string;
  app: string;
  turnId: string | null;
  record: Pick<TaskRecord, "hasDoneAllowed" | "leftOut" | "deeds">;
}

/** A task that has ended, as the user's next questions may be about it. */
export interface EndedTask {
  task: string;
  /** How it ended and what it found, in what the user was told. */
  told: string;
  deeds: readonly string[];
}

export interface RunTelling {
  readonly tellEnd: (result: ComputerRunResult, run: ToldRun) => void;
}

export function createRunTelling(deps: RunTellingDeps): RunTelling {
  const { speak, notice, quiet } = deps;
  const say = (line: string, turnId: string | null) => attempt(() => speak(line, turnId));

  /** `before` goes ahead of the line. Returns null if the usual line has to be said. */
  function cuRefused(refusal: Refusal, turnId: string | null, before: string): string | null {
    if ("told" in refusal) {
      const told = TOLD_LINES.get(refusal.told)?.(refusal.app);
      if (!told) return null;
      const line = before + told;
      attempt(() => notice(line));
      say(line, turnId);
      return line;
    }
    const { status, code, ...fields } = refusal;
    if (!refusal.message.trim()) return null;
    const message = before + refusal.message;
    const isTold = attempt(() => {
      deps.tellRefusal(new GatewayError(status, code ?? "", message, fields));
      return true;
    });
    if (!isTold) return null;
    say(message, turnId);
    return message;
  }

  return {
    tellEnd(result, { task, app, turnId, record }) {
      const { hasDoneAllowed, leftOut, deeds } = record;
      const { ok, outcome, reason = "", summary = "", refusal } = result;
      const remember = (line: string) =>
        attempt(() => deps.remember({ task, told: `${line} ${summary}`.trim(), deeds }));
      const isFailure = outcome === "failed" && !LIMIT_REASONS.has(reason);
      const before = hasDoneAllowed && isFailure ? `${STEP_DONE_LINE} ` : "";
      const refused = refusal && cuRefused(refusal, turnId, before);
      if (refused) return remember(refused);
      const isOver = ok || STOPPED_REASONS.has(reason);
      const missing = isOver ? null : (attempt(deps.missingPermission) ?? null);
      const usual =
        ok && leftOut
          ? (leftOut === "unanswered" ? unansweredSpeech : leftOutSpeech)(app)
          : (missing ?? usualLine(result, app));
      const line =
        usual === STOPPED_LINE && hasDoneAllowed ? STOPPED_AFTER_STEP_LINE : before + usual;
      remember(line);
      const spoken = quiet.quietLine(line, STOPPED_LINE);
      if (spoken) say(spoken, turnId);
      const shown = [line, cleanFragment(summary, SUMMARY_MAX)].filter(Boolean).join(" ");
      const message = quiet.quietNotice(shown, STOPPED_LINE);
      if (message) attempt(() => notice(message));
    },
  };
}

function usualLine({ outcome, reason = "", items }: ComputerRunResult, app: string): string {
  if (reason === "items-open" && items?.total) return itemsLeftSpeech(items.done, items.total, app);
  if (reason === "run-not-started") return NOT_STARTED_LINE;
  return endSpeech(TOLD_REASONS.has(reason) ? reason : outcome, app);
}
