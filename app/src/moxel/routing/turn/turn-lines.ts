/**
 * NAME     turn-lines: the short lines that Moxel says on a turn, apart from its answer
 * PURPOSE  The user hears at once that the question arrived, or why part of it could not be used.
 * SCOPE    createTurnLines, for the steps between the release and the commit
 * NOTES    Best-effort: a line that cannot be shown never breaks the turn.
 */
import type { Questions } from "#main/moxel/question/questions.ts";
import type { TurnState } from "#main/moxel/talk/turn-state.ts";
import type { SceneDelivery } from "#main/overlay/scene-delivery/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import type { SourcesStep } from "./turn-selection.ts";

export const SELECTION_UNREAD_AGAIN_MS = 5 * 60_000;

export interface TurnLines {
  /** Acknowledges a lesson, a point or a guide while its answer is on the way. */
  readonly stageAck: (intent: string) => void;
  /** `lang` defaults to the turn's language. */
  readonly sayTurnLine: (line: string, lang?: string) => void;
  /** Says that the selection could not be read. Returns whether it did. */
  readonly stageSelectionUnread: (step: SourcesStep, app?: string | null) => boolean;
}

interface Deps {
  turn: TurnState;
  questions: Pick<Questions, "current">;
  clock: Pick<Clock, "monotonic">;
  showScene: SceneDelivery["showOverlayScene"];
  acksFor: (lang: string, intent: string) => readonly string[];
  lineFor: (name: "selectionUnread", lang: string) => string | null | undefined;
}

export function createTurnLines(deps: Deps): TurnLines {
  const { turn, clock, showScene, acksFor, lineFor } = deps;
  const language = () => deps.questions.current()?.lineLanguage ?? "en";
  let ackIndex = 0;
  let unreadSaid: { app: string; at: number } | null = null;

  /** The overlay sends a narrate beat to the voice, so showing a line also speaks it. */
  function narrate(text: string, lang: string, holdForTurn: boolean): boolean {
    const scene = {
      beats: [{ kind: "narrate", text, lang } as const],
      ...(turn.ackLive && { append: true }),
      ...(holdForTurn && { holdForTurn }),
    };
    const isShown = attempt(() => {
      showScene(scene, { coordScale: 1, spoken: turn.talkTurnSpoken });
      return true;
    });
    if (isShown && holdForTurn) turn.ackLive = true;
    return isShown === true;
  }

  return {
    stageAck(intent) {
      if (!turn.talkTurnSpoken) return;
      const lines = acksFor(language(), intent);
      const line = lines.length > 0 && lines[ackIndex++ % lines.length];
      if (line) narrate(line, language(), true);
    },

    sayTurnLine: (line, lang) => void narrate(line, lang || language(), false),

    stageSelectionUnread({ unread, source, declined }, frontApp) {
      if (!unread || source || declined) return false;
      const app = frontApp ?? "";
      const at = clock.monotonic();
      if (unreadSaid?.app === app && at - unreadSaid.at < SELECTION_UNREAD_AGAIN_MS) return false;
      const line = lineFor("selectionUnread", language());
      if (!line || !narrate(line, language(), true)) return false;
      unreadSaid = { app, at };
      return true;
    },
  };
}
