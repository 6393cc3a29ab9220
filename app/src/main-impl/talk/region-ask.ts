/**
 * NAME     region-ask: asks about the area that the user marked
 * PURPOSE  Marking an area is a question by itself, answered as a talk turn of its own.
 * SCOPE    createRegionAsk, used by both ways to mark
 */
import { ANSWER_FAILED } from "#main/answer/refusal-payload.ts";
import type { RegionAsk } from "#main/overlay/draw-mode.ts";
import { tellSpokenFailure } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import type { Talk } from "./contract.ts";

const QUESTION = "What is this?";

/**
 * `isTalking`: the user holds the keys to ask something aloud. `usersLanguage`: the language to answer in,
 * since the user has said nothing that could tell.
 */
export function createRegionAsk(
  core: Core,
  getTalk: () => Talk,
  isTalking: () => boolean,
  usersLanguage: () => string | null,
): RegionAsk {
  return {
    pin: (picture, box) => getTalk().engine.pinRegion(picture, box),
    unpin: () => getTalk().engine.clearPinnedRegion(),
    turn: () => getTalk().turn.talkTurnGen,
    async ask(markedIn) {
      const talk = getTalk();
      // The picture takes a moment, and by now the user may have asked about the area. Those words take it with them.
      if (isTalking() || talk.turn.talkTurnGen !== markedIn) return;
      const question = talk.bargeInNewTurn({ keepOverlay: true });
      question.words = QUESTION;
      talk.openTurn({ mainLeads: true }); // the area is there, wherever the pointer has gone since
      talk.armTurn(question, usersLanguage());
      talk.holdThinking();
      core.send("moxel:talk:transcript", { transcript: QUESTION, durationMs: 0 });
      await talk
        .answerTurn(question, { intent: "general", directive: "general" })
        .catch((error: unknown) => tellSpokenFailure(error, ANSWER_FAILED, core));
    },
  };
}
