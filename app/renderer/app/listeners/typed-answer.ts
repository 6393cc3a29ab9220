/**
 * NAME     typed-answer: shows a typed answer while it is written
 * PURPOSE  The main process says and draws it.
 * SCOPE    startTypedAnswers
 */
import type { PayloadOf } from "#bridge/channels.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { actionFor } from "../account/index.ts";
import { SIGN_IN_NOTICE } from "../account/sign-in.ts";
import { byId, field } from "../elements.ts";
import {
  conversation,
  type Exchange,
  finishExchange,
  isReplaced,
  saidAnswer,
  startExchange,
  streamToken,
  WALKTHROUGH_FEATURES,
} from "../exchanges.ts";
import { pageState } from "../page-state.ts";
import { closeSettingsWindow } from "../settings-window/index.ts";
import { giveBackQuestion, paintAnswer, paintQuestion, setStreaming } from "../talk-page.ts";
import { showStatus } from "../status.ts";

let exchange: Exchange | null = null;
/** The question, if it was typed on this page. */
let typedHere = "";

export function startTypedAnswers(): void {
  const { ov } = window;
  ov.on("answer:start", ({ feature, userMoxel, unprompted = false }) => {
    typedHere = (!unprompted && pageState.asked) || "";
    exchange = startExchange(feature, userMoxel ?? typedHere);
    if (!unprompted) pageState.asked = null;
    paintQuestion();
    setStreaming(!unprompted); // a question can be asked during the Notetaker's hint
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

function endAnswer({ text, aborted }: PayloadOf<"answer:done">): void {
  if (isReplaced(exchange)) return setStreaming(false);
  if (text) conversation.streamBuffer = text;
  const { streamBuffer: whole, currentShadow, streamingFeature } = conversation;
  if (currentShadow && whole) currentShadow.answer = whole;
  if (!aborted && WALKTHROUGH_FEATURES.has(streamingFeature) && extractBeats(whole).beats.length) {
    conversation.streamBuffer = saidAnswer(whole);
    // The window would cover the drawing, unless the user is busy by now, with another page or the next question.
    const isWaiting = !byId("page-ask").hidden && !field("ask").value;
    if (document.hasFocus() && isWaiting) void closeSettingsWindow();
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
