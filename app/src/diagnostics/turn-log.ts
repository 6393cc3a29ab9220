/**
 * NAME     turn-log: how long each stage of a spoken or typed turn took
 * PURPOSE  Shows testers of a staging build where a turn was slow. Other builds record nothing.
 * SCOPE    createTurnLog, NO_TURN_LOG; the one instance is `root.turnLog`
 * NOTES    Records only stage names and times, never the user's words.
 */
import type { Clock } from "#main/shared/clock.ts";
import type { AppendLine } from "./file-append.ts";

export type TurnStage = "chat" | "tts_req" | "tts_chunk" | "playing";
type Fields = Readonly<Record<string, string | number | boolean>>;

export interface TurnLog {
  /**
   * Opens a turn and returns its id. `via` is its source, `since` the milliseconds since the key
   * press.
   */
  begin(fields: Fields): string | null;
  currentId(): string | null;
  /**
   * Records only the first time for a stage. Here and below, `turn` defaults to the current turn.
   */
  time(stage: TurnStage, turn?: string | null): void;
  mark(fields: Fields, turn?: string | null): void;
  end(outcome: "done" | "stopped", turn?: string | null): void;
  /** Writes the turns that are still open. */
  flush(): void;
}

export const NO_TURN_LOG: TurnLog = {
  begin: () => null,
  currentId: () => null,
  time: () => {},
  mark: () => {},
  end: () => {},
  flush: () => {},
};

interface Turn {
  startedAt: number;
  line: Record<string, string | number | boolean>;
}

/** A turn that was never ended is written once this many newer ones are open. */
const MAX_OPEN = 8;

export function createTurnLog({ append, clock }: { append: AppendLine; clock: Clock }): TurnLog {
  const open = new Map<string, Turn>();
  let current: string | null = null;
  let lastId = 0;

  const find = (turn: string | null | undefined) => open.get(turn ?? current ?? "");
  const since = ({ startedAt }: Turn) => Math.round(clock.monotonic() - startedAt);

  function write(id: string, outcome: string): void {
    const turn = open.get(id);
    if (!turn) return;
    open.delete(id);
    if (current === id) current = null;
    append(JSON.stringify({ ...turn.line, end: outcome, ms: since(turn) }));
  }

  return {
    begin(fields) {
      const id = `${clock.now().toString(36)}-${++lastId}`;
      const at = new Date(clock.now()).toISOString();
      open.set(id, { startedAt: clock.monotonic(), line: { id, at, ...fields } });
      const [oldest] = open.keys();
      if (open.size > MAX_OPEN && oldest) write(oldest, "open");
      current = id;
      return id;
    },
    currentId: () => current,
    time(stage, id) {
      const turn = find(id);
      if (turn) turn.line[stage] ??= since(turn);
    },
    mark(fields, id) {
      Object.assign(find(id)?.line ?? {}, fields);
    },
    end: (outcome, id) => write(id ?? current ?? "", outcome),
    flush() {
      for (const id of open.keys()) write(id, "open");
    },
  };
}
