/**
 * NAME     typed-answer: handles a streaming typed answer
 * PURPOSE  Shows the answer as it streams, then speaks it and draws it on the screen.
 * SCOPE    startTypedAnswers
 * NOTES    A speech or drawing failure cannot keep an answer from ending.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { actionFor } from "../account/index.ts";
import { SIGN_IN_NOTICE } from "../account/sign-in.ts";
import { byId } from "../elements.ts";
import {
  conversation,
  type Exchange,
  finishExchange,
  isReplaced,
  startExchange,
  streamToken,
  strippedAnswer,
  WALKTHROUGH_FEATURES,
} from "../exchanges.ts";
import { pageState } from "../page-state.ts";
import { closeSettingsWindow } from "../settings-window/index.ts";
import { giveBackQuestion, paintAnswer, paintQuestion, setStreaming } from "../talk-page.ts";
import { showStatus } from "../status.ts";
import { voice } from "../voice.ts";

let exchange: Exchange | null = null;
/** The question, if it was typed on this page. */
let typedHere = "";
/** The id to use in a later request to read the answer aloud. */
let streamingTurnId: string | null = null;
/** The Notetaker gives this answer during a call, so it is only to be read. */
let isUnprompted = false;

export function startTypedAnswers(): void {
  const { ov } = window;
  ov.on("answer:start", ({ feature, userMoxel, turnId = null, waited, unprompted = false }) => {
    streamingTurnId = turnId;
    isUnprompted = unprompted;
    typedHere = (!unprompted && pageState.asked) || "";
    exchange = startExchange(feature, userMoxel ?? typedHere);
    if (!unprompted) pageState.asked = null;
    if (!waited && !unprompted) ov.moxelOverlayClear(); // the existing ink belongs to the previous question
    paintQuestion();
    setStreaming(true);
  });
  ov.on("answer:token", ({ text }) => {
    if (isReplaced(exchange)) return;
    streamToken(text);
    paintAnswer();
  });
  ov.on("answer:error", ({ message, action, of = "typed" }) => {
    if (of === "typed") {
      if (pageState.streaming) giveBackQuestion(typedHere); // for another try
      finish("failed");
    }
    if (of === "spoken") failSpoken();
    const kind = action === "wait" ? "warning" : "error";
    const key = action === "sign-in" ? SIGN_IN_NOTICE : undefined;
    showStatus(message, { sticky: true, kind, action: actionFor(action), key });
  });
  ov.on("answer:done", endAnswer);
}

function endAnswer({ text, aborted, lane }: PayloadOf<"answer:done">): void {
  // Spoken or drawn now, it would cut off the reply to the newer question.
  if (isReplaced(exchange)) return setStreaming(false);
  if (text) conversation.streamBuffer = text;
  const { streamBuffer: whole, currentShadow, streamingFeature } = conversation;
  if (currentShadow && whole) currentShadow.answer = whole;
  const { provider = "off" } = pageState.settings?.tts ?? {};
  if (!aborted && !isUnprompted && whole && provider !== "off") {
    void voice()?.speak(whole, streamingTurnId);
  }
  if (!aborted && WALKTHROUGH_FEATURES.has(streamingFeature)) {
    const { rest, beats } = extractBeats(whole);
    if (beats.length) {
      // A reply may be all drawing: its spoken lines are then the answer.
      const lines = beats.flatMap((beat) => (beat.kind === "narrate" ? beat.text : []));
      conversation.streamBuffer = strippedAnswer(rest) ? rest : lines.join(" ");
      window.ov.moxelOverlayShow({ beats, ...(lane && { lane }) });
      // The window would cover the drawing, unless the user is busy on another page by now.
      if (document.hasFocus() && !byId("page-ask").hidden) void closeSettingsWindow();
    }
  }
  finish(aborted ? "stopped" : undefined);
}

/** A typed answer that is under way goes on. */
function failSpoken(): void {
  if (pageState.streaming && !isReplaced(exchange)) return;
  finishExchange("failed");
  paintAnswer(true);
}

function finish(note?: "stopped" | "failed"): void {
  const isOlder = isReplaced(exchange);
  setStreaming(false);
  if (isOlder) return;
  finishExchange(note);
  paintAnswer(note === "failed");
}
