/**
 * NAME     updates: restarts into an update without interrupting work
 * PURPOSE  The menu, the cards and Settings all get the same answer about what a restart is waiting for.
 * SCOPE    whyBusy, installUpdateNow, runRequiredUpdate, checkAndTell and answerRefusal, for updater/wire.ts.
 * NOTES    A feature reports its work with `core.busy.contribute({ notes: () => … })`.
 */
import { tellUpdateCard } from "#main/answer/refusal-payload.ts";
import type { RequiredUpdateAnswer, RestartAnswer, UpdateStatus } from "#bridge/types/update.ts";
import { gatewayConfig } from "#main/services/gateway/config.ts";
import { nextUpdateStep, UPDATE_PAGE_PATH } from "#main/services/updater/gates/next-update-step.ts";
import type { Updater } from "#main/services/updater/updater.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Core } from "../core/contract.ts";
import type { Busy, BusyReason } from "../core/status.ts";
import { UPDATE_NOTICE, UPDATE_WORDS } from "#page/lib/words/update-words.ts";

/** What the user is told for each busy reason. Nothing restarts by itself afterwards. */
export const UPDATE_WAIT_LINES = {
  notes: "Restart Ottervale once your notes are finished.",
  export: "Restart Ottervale once your export is finished.",
  task: "Restart Ottervale once the task on your screen is finished.",
  edit: "Restart Ottervale once your video edit is finished.",
  answer: "Restart Ottervale once this answer is finished.",
  dictation: "Restart Ottervale once your dictation is finished.",
} as const satisfies Record<BusyReason, string>;

const BUSY_REASONS: readonly BusyReason[] = [
  "notes",
  "export",
  "task",
  "edit",
  "answer",
  "dictation",
];
const WAIT_CARD_MS = 8_000;

export interface UpdateDeps extends Pick<Core, "state" | "send" | "shell"> {
  updater: Updater;
  busy: Busy;
  cards: Pick<Core["cards"], "ask" | "noteRaise">;
}

export function whyBusy({ busy }: Pick<UpdateDeps, "busy">): BusyReason | null {
  return BUSY_REASONS.find((reason) => attempt(() => busy[reason]()) === true) ?? null;
}

/** `tell`: also shows the reason on a card or as a notice. Settings shows it in its own row instead. */
export function installUpdateNow(deps: UpdateDeps, { tell = false } = {}): RestartAnswer {
  const { updater, send } = deps;
  if (updater.installNow()) return { ok: true };
  const why = whyBusy(deps);
  if (!why) return { ok: false };
  const line = UPDATE_WAIT_LINES[why];
  if (tell) {
    send("notice", { message: line, kind: "info", timeoutMs: WAIT_CARD_MS });
  }
  return { ok: false, why, line };
}
export const UPDATE_ICON = "arrow.down.circle";

/** Takes the next possible update step after the gateway refused this build as too old. */
export async function runRequiredUpdate(deps: UpdateDeps): Promise<RequiredUpdateAnswer> {
  const { updater } = deps;
  for (let round = 0; round < 2; round += 1) {
    const step = nextUpdateStep(updater.state());
    if (step === "check") {
      await updater.check(true);
      continue;
    }
    if (step === "download") {
      void updater.download();
      // If the download started, the status is no longer "available".
      const status = updater.state().status;
      if (status === "available") return { ok: false, step: "busy" };
      return { ok: status === "downloading", step };
    }
    if (step === "install") {
      const { ok, line } = installUpdateNow(deps, { tell: true });
      return { ok, step, ...(line && { line }) };
    }
    if (step === "wait") return { ok: true, step };
    return { ok: await opensPage(deps), step };
  }
  return { ok: false, step: "check" };
}

/** By the status after a check. A build that is ready has a card of its own. */
const CHECKED = new Map<UpdateStatus, string>([
  ["current", "Ottervale is up to date."],
  ["available", UPDATE_WORDS.coming],
  ["downloading", UPDATE_WORDS.coming],
  ["error", "Couldn’t check for updates. Try again in a moment."],
]);

/** For the menu bar, which shows no result itself. Returns true if the user was told that an update is on its way. */
export async function checkAndTell({
  updater,
  send,
  state,
}: Pick<UpdateDeps, "updater" | "send" | "state">): Promise<boolean> {
  const { status, required } = await updater.check(true);
  if (status === "error" && required && !state.notchMode) return false; // the page offers "Update" with it
  const message = CHECKED.get(status);
  const kind = status === "error" ? "warning" : "info";
  if (message) send("notice", { message, kind, key: UPDATE_NOTICE });
  return message === UPDATE_WORDS.coming;
}

/** For the card of a refusal, which is gone once its button was pressed. Returns true if the update is on its way. */
export async function answerRefusal(deps: UpdateDeps): Promise<boolean> {
  const { ok, step, line } = await runRequiredUpdate(deps);
  if (line) return false; // the user has been told what the restart waits for
  if (!ok) tellUpdateFailed(deps);
  const isComing = ok && (step === "download" || step === "wait");
  if (isComing) deps.send("notice", { message: UPDATE_WORDS.coming, kind: "info" });
  return isComing;
}

export function tellUpdateFailed({ cards }: Pick<UpdateDeps, "cards">): void {
  tellUpdateCard(UPDATE_WORDS.failed, cards);
}

async function opensPage({ shell, cards }: UpdateDeps): Promise<boolean> {
  cards.noteRaise();
  try {
    await shell.shell.openExternal(new URL(UPDATE_PAGE_PATH, gatewayConfig().siteOrigin).href);
    return true;
  } catch {
    return false;
  }
}
