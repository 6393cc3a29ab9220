/**
 * NAME     rewrite: connects the rewrite turn to the typing request and the progress tape
 * PURPOSE  A rewrite is typed whether or not the computer-use agent is present.
 * SCOPE    wireRewrite, for tasks/wire.ts
 */
import type { VoiceTaskMessage } from "#bridge/types/say.ts";
import { createTypingRuns } from "#main/agents/cua/plans/typing-run.ts";
import { registerTypePayloadIpc } from "#main/agents/ipc/cua/direct-actions/type-payload.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { detectLanguage } from "#main/dictation/language-session.ts";
import { taskOffer } from "#main/moxel/gates/task-offer.ts";
import type { SwitchOffCards } from "#main/moxel/routing/tasks/switch-off-cards.ts";
import { createCopyOffers } from "#main/moxel/routing/turn/copy-offer.ts";
import { createRewriteDeliveries } from "#main/moxel/routing/turn/rewrite-delivery.ts";
import { createRewrite, type RewriteDeps } from "#main/moxel/routing/turn/rewrite-turn.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { onAccountLeft } from "../account/account-left.ts";
import { tellSpokenFailure } from "../answer/failure-telling.ts";
import type { Core } from "../core/contract.ts";
import type { Features } from "../wires.ts";
import { createTypedRewrite } from "./typed-rewrite.ts";

const log = createLog("rewrite");

export function wireRewrite(
  core: Core,
  features: Pick<Features, "agent" | "answer" | "talk" | "routing">,
  reply: (text: string) => void,
  sendVoiceTask: (message: VoiceTaskMessage) => void,
  { tellTasksOff }: Pick<SwitchOffCards, "tellTasksOff">,
): { withdraw: () => boolean } {
  const { answer, talk, routing } = features;
  const { sessions, tape, helper, holdsSecureInput, loadPolicy, talkHold } = features.agent;
  const { clock, screen } = core;
  const isAllowed = () => core.settings.getSettings().cua.enabled;
  const deliveries = createRewriteDeliveries({ clock, noteOutcome: (why) => log.debug(why) });
  const copies = createCopyOffers({
    ...core.cards,
    writeClipboard: (text) => core.shell.clipboard.writeText(text),
    notice: (message) => core.send("notice", { message }),
  });
  onAccountLeft(core, copies.forget);
  const typing = createTypingRuns({
    clock,
    sessions,
    isAllowed,
    holdWait: talkHold.wait,
    readSelection: (pid) => screen.axReader.readSelection({ pid }),
    readField: screen.textInput.readFieldContext,
    replaceSelection: screen.textInput.replaceSelection,
    tellPartTyped: (payload) => copies.offer(payload, "partTyped"),
    driveTape(steps, meta) {
      deliveries.onTape(meta, steps);
      tape.driveTape(steps, meta);
    },
  });
  registerTypePayloadIpc({
    ...deliveries,
    isAllowed,
    channels: core.channels,
    fromTrustedAppFrame: core.fromTrustedAppFrame,
    inputBusy: sessions.inputBusy,
    readSelection: screen.axReader.readSelection,
    readFront: () => screen.axReader.readFrontmost(),
    axReader: screen.axReader,
    helper,
    holdsSecureInput,
    ownPids: () => [process.pid],
    start: typing.start,
    policy: loadPolicy,
  });

  let heldOverWork = false;
  const deps: RewriteDeps = {
    clock,
    deliveries,
    copies,
    sendVoiceTask,
    answerTurn: talk.answerTurn,
    sideTurn: talk.sideTurn,
    sayTurnLine: talk.sayTurnLine,
    showAnswer: (text) => core.send("moxel:talk:answer:token", { text }),
    heldOverWork: () => heldOverWork,
    openPermit: (words, front) => openPermit(words, { ...routing.defaultApps(), front }),
    isVideoTurn: (words, { app }) => routing.parts.video.asks(words, app),
    languageOf: detectLanguage,
    tellActingOff() {
      // Typing does not need the switch "Start tasks at once".
      const verdict = taskOffer({ cua: { enabled: isAllowed(), background: true } });
      if (!verdict.offer) tellTasksOff(verdict, null);
      return !verdict.offer;
    },
    tellFailure: (error, fallback) => void tellSpokenFailure(error, fallback, core),
  };
  const rewrite = createRewrite(deps);
  answer.typedParts.contribute({
    typedRewrite: createTypedRewrite({
      clock,
      talk,
      reply(text, { words: to }, isShown) {
        reply(text);
        if (isShown) answer.typedParts.showTypedAnswer?.(text, { canWait: true, to });
      },
      rewrite: deps,
      tellFailure: (error) => void answer.typedParts.tellTypedFailure?.(error),
    }),
  });
  talk.parts.contribute({
    isRewriteCandidate: rewrite.isRewriteCandidate,
    noteHoldOverWork() {
      heldOverWork = attempt(() => core.status.narrationPending() || core.busy.task()) ?? true;
    },
  });
  routing.steps.contribute({ rewrite: rewrite.step });
  return { withdraw: deliveries.clear };
}
