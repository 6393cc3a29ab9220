/**
 * NAME     flow: the state machine of first run's permissions step
 * PURPOSE  Follows each grant from a press to the system's verdict. Only a status read changes what a row believes.
 * SCOPE    Exports createPermFlow and TIMING.
 */
import { createLog } from "../../common/log.ts";
import type { GrantKind } from "../../words/platform-face.ts";
import { KINDS, type PermPhase, seedPhase } from "./rules.ts";

const log = createLog("permissions");

export const TIMING = Object.freeze({
  pollMs: 1000,
  /** A request that has not taken the focus from the window by then showed nothing. */
  settleMs: 3000,
  /** Polling stops this long after the last press. */
  maxWaitMs: 180_000,
});

const CAN_ACT: readonly PermPhase[] = ["unknown", "idle", "denied"];

export interface PermFlowDeps {
  request: (kind: GrantKind) => Promise<unknown>;
  openSettings: (kind: GrantKind) => Promise<unknown>;
  status: () => Promise<Partial<Record<GrantKind, string>> | null>;
  onChange: (kind: GrantKind, phase: PermPhase, prev: PermPhase) => void;
  /** False where the system has no box of its own, so that every press opens its settings. */
  prompts: boolean;
}

export interface PermissionFlow {
  phase(kind: GrantKind): PermPhase;
  /** Handles a press of the row's button. */
  act(kind: GrantKind): void;
  /** Reads the status. `returned`: the window is in front again, so no row is waiting any more. */
  refresh(returned?: boolean): Promise<void>;
  /** The window lost the focus or was hidden. */
  left(): void;
  dispose(): void;
}

type Timer = ReturnType<typeof setTimeout>;

interface Row {
  kind: GrantKind;
  phase: PermPhase;
  asked: boolean;
  /** A waiting row takes the phase of the first readable status from this read on. */
  settlesAtRead: number;
  settleTimer?: Timer;
}

export function createPermFlow(deps: PermFlowDeps): PermissionFlow {
  const rows = KINDS.map((kind): Row => ({
    kind,
    phase: "unknown",
    asked: false,
    settlesAtRead: 0,
  }));
  const rowOf = (kind: GrantKind) => rows.find((row) => row.kind === kind);
  let readsStarted = 0;
  let newestApplied = 0;
  let pollTimer: Timer | undefined;
  let pollUntil = 0;
  let disposed = false;

  function setPhase(row: Row, phase: PermPhase): void {
    const prev = row.phase;
    if (phase === prev) return;
    row.phase = phase;
    if (prev === "waiting") clearTimeout(row.settleTimer);
    deps.onChange(row.kind, phase, prev);
  }

  async function read(): Promise<void> {
    if (disposed) return;
    const number = ++readsStarted;
    const status = await deps.status().catch((error: unknown) => log.warn("status failed:", error));
    if (disposed || !status || number < newestApplied) return;
    newestApplied = number;
    for (const row of rows) {
      const phase = seedPhase(row.kind, status[row.kind], row.asked, deps.prompts);
      const stillWaiting = row.phase === "waiting" && number < row.settlesAtRead;
      if (phase === "granted" || (phase !== null && !stillWaiting)) setPhase(row, phase);
    }
  }

  function poll(): void {
    clearTimeout(pollTimer);
    pollTimer = setTimeout(() => {
      const isOpen = rows.some(
        (row) => row.asked && (row.phase === "waiting" || row.phase === "denied"),
      );
      if (!isOpen || Date.now() > pollUntil) return;
      void read();
      poll();
    }, TIMING.pollMs);
  }

  function act(kind: GrantKind): void {
    const row = rowOf(kind);
    if (disposed || !row || !CAN_ACT.includes(row.phase)) return;
    const send = deps.prompts && row.phase !== "denied" ? deps.request : deps.openSettings;
    row.asked = true;
    row.settlesAtRead = Infinity;
    setPhase(row, "waiting");
    row.settleTimer = setTimeout(() => {
      row.settlesAtRead = readsStarted + 1;
      void read();
    }, TIMING.settleMs);
    pollUntil = Date.now() + TIMING.maxWaitMs;
    poll();
    void send(kind)
      .catch((error: unknown) => log.warn(`the request for ${kind} failed:`, error))
      .then(read);
  }

  function left(): void {
    for (const row of rows) clearTimeout(row.settleTimer);
  }

  return {
    phase: (kind) => rowOf(kind)?.phase ?? "unknown",
    act,
    refresh(returned = false) {
      if (returned) for (const row of rows) row.settlesAtRead = readsStarted + 1;
      return read();
    },
    left,
    dispose() {
      disposed = true;
      left();
      clearTimeout(pollTimer);
    },
  };
}
