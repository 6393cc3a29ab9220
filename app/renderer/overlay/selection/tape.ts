/**
 * NAME     tape: a task's steps, in a balloon beside Moxel
 * PURPOSE  The user sees how far a task has got, and can stop it.
 * SCOPE    startTape. A screen-control run is shown by `computer-pill.ts` instead.
 */
import type { CardStep, TapeMessage } from "#bridge/types/say.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { build } from "#page/lib/moxel/say-card/index.ts";
import { api } from "../bridge.ts";
import { page } from "../page-state.ts";
import { removeLocal, sayLocalMount } from "../say/index.ts";
import { removeComputerPill, renderComputerPill } from "./computer-pill.ts";

const log = createLog("overlay");

/** The most rows that are shown at once. */
const TAPE_ROWS = 12;
/** Completed steps kept above the current one. */
const ROWS_ABOVE = 5;
const TICK_MS = 1000;
const STOP = { id: "stop", label: "Stop" };
/** Any other status names a failure. */
const ROW_STATUSES = new Set(["pending", "running", "done", "skipped", "vetoed"]);

/** The run on show. Its clock carries on when the tape becomes the pill, or the reverse. */
let shown: { sessionId: TapeMessage["sessionId"]; startedAt: number } | null = null;
let ticker: ReturnType<typeof setInterval> | undefined;

export function startTape(): void {
  const ov = api();
  ov?.on("overlay:tape", renderTape);
  ov?.on("overlay:tape-clear", clearTape);
}

function renderTape(tape: TapeMessage): void {
  const { steps, status, sessionId = null, canVeto } = tape;
  if (steps.length === 0 && !status) return clearTape();
  if (!shown || shown.sessionId !== sessionId) {
    stopTicker();
    shown = { sessionId, startedAt: performance.now() };
  }
  const stop = canVeto === true && sessionId !== null ? () => void veto(sessionId) : null;
  if (tape.mode === "computer") {
    stopTicker();
    removeLocal("tape");
    return renderComputerPill(tape, stop);
  }
  removeComputerPill();
  sayLocalMount("tape", buildTape(tape, stop), "progress");
  ticker ??= setInterval(() => {
    document.querySelector(".moxel-tape-elapsed")?.replaceChildren(elapsed());
  }, TICK_MS);
}

function clearTape(): void {
  stopTicker();
  shown = null;
  removeLocal("tape");
  removeComputerPill();
}

function buildTape({ steps, title }: TapeMessage, stop: (() => void) | null): HTMLElement {
  const running = steps.findIndex(({ status }) => status === "running");
  const first = Math.max(0, Math.min(running - ROWS_ABOVE, steps.length - TAPE_ROWS));
  const count = running < 0 ? "" : `Step ${running + 1} of ${steps.length} · `;
  const card = build(
    document,
    {
      kind: "progress",
      lead: title || "Working on it",
      sub: count + elapsed(),
      steps: steps.slice(first, first + TAPE_ROWS).map(asRow),
      actions: stop ? [STOP] : [],
    },
    { moxelSkin: page.residentSkin, idBase: "say.local.tape", onAction: () => stop?.() },
  );
  card.classList.add("moxel-tape");
  card.querySelector(".say-btn")?.classList.add("moxel-tape-stop");
  const clock = make(document, "span", { class: "moxel-tape-elapsed" }, elapsed());
  card.querySelector(".say-sub")?.replaceChildren(count, clock);
  return card;
}

function asRow({ label, status }: CardStep): CardStep {
  return { label, status: ROW_STATUSES.has(status) ? status : "failed" };
}

/** As minutes and seconds: "0:18". Rounded, because a tick can come slightly early. */
function elapsed(): string {
  const seconds = shown ? Math.round((performance.now() - shown.startedAt) / 1000) : 0;
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, "0")}`;
}

function stopTicker(): void {
  clearInterval(ticker);
  ticker = undefined;
}

/** The run's next tape shows the result. */
async function veto(sessionId: string | number): Promise<void> {
  try {
    await window.cua.execVeto(sessionId);
  } catch (error) {
    log.warn("the run could not be stopped:", error);
  }
}
