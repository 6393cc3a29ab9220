/**
 * NAME     commit: answers one talk turn, from its plan to its last event
 * PURPOSE  Keeps the order of a turn's calls and events in one place.
 * SCOPE    runTurn and answerCall, for the engine
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { effortForIntent, GUIDE_PLAN_EFFORT, PLAN_EFFORT } from "#main/moxel/gates/lane-effort.ts";
import type { Exchange, Question } from "#main/moxel/question/question.ts";
import type { Secrets } from "#main/moxel/question/secrets.ts";
import { abortError } from "#main/providers/human-error.ts";
import type { GatewayPrompt, ProviderHandle, StreamParams } from "#main/providers/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { spokenReply } from "#page/lib/moxel/script/beats/index.ts";
import { lintActStream } from "../act-lint.ts";
import { placeClosingPoint } from "./closing-point.ts";
import { restAfterLead } from "./early-speech.ts";
import { provisionalStepTarget } from "./grounding.ts";
import type { LandingDeps } from "./landing-check.ts";
import { readReply, type Reply } from "./read-reply.ts";
import { planLineForSpeech, streamRoadmap } from "./roadmap.ts";
import { createStreamPaint } from "./stream-paint.ts";
import { METER_FEATURE, planInput } from "./turn-input.ts";
import type { CommitOptions, CommitResult, PlanKind, TalkModeEvents, TalkShow } from "./types.ts";

export interface Turn extends CommitOptions, LandingDeps {
  question: Question;
  input: UnknownRecord;
  image: string | null;
  /** The screenshot is of another display than the one that the overlay paints on. */
  groundedOnly: boolean;
  history: NonNullable<GatewayPrompt["history"]>;
  exchange: Pick<Exchange, "overview" | "written">;
  provider: Pick<ProviderHandle, "stream">;
  secrets: Pick<Secrets, "hide">;
  feature: string;
  guidePlanDeadlineMs: number;
  emit: <Name extends keyof TalkModeEvents>(name: Name, payload: TalkModeEvents[Name][0]) => void;
}

export async function runTurn(turn: Turn): Promise<CommitResult> {
  const { question, exchange, emit } = turn;
  const { words, signal, drawnOn } = question;
  const { intent, input } = await planTurn(turn);
  const paint = createStreamPaint({
    words,
    lane: intent,
    ledger: drawnOn.ledger,
    fallbackLanguage: question.lineLanguage,
    noInk: turn.noInk === true,
    groundedOnly: turn.groundedOnly,
    onFirstSentence: (sentence) => emit("tts:first", sentence),
    onShow: (scene) => show(turn, intent, withoutLead(scene)),
  });
  const raw = await turn.provider.stream({
    ...answerCall(turn.feature, question, intent),
    prompt: { id: "talk.turn", input, history: turn.history },
    image: turn.image,
    onToken(chunk) {
      if (!signal.aborted) exchange.written += chunk;
      emit("token", chunk);
      paint.push(chunk);
    },
  });
  // A provider may resolve with a partial reply when it is cancelled.
  if (signal.aborted) throw abortError();
  // A model can spend all its tokens on thinking. The user is told, instead of waiting for a voice that never comes.
  if (!raw.trim() && !turn.quiet) throw new Error("the answer was empty");
  exchange.written = raw;

  const reply = readReply(raw, intent, words);
  const { prose: text, lang, task, claimed } = reply;
  const scene = paint.finalScene(reply.beats, text);
  const drawing = scene.beats;
  const beats = [...drawing, ...(await closingPoint(turn, intent, reply))];
  const lint = lintActStream({ intent, beats: drawing, point: reply.point });

  if (beats.length > 0) show(turn, intent, { ...withoutLead(scene), beats });
  const ahead = paint.ahead();
  const said = turn.secrets.hide(text);
  if (ahead) {
    const rest = afterLead(text, ahead);
    emit("tts:rest", { text: said, lang, ahead, rest });
  } else if (said) emit("tts:speak", { text: said, lang });
  const whole = spokenReply({ overview: exchange.overview, beats: drawing, prose: text });
  emit("answer:done", { lint, said: whole, spoken: ahead || text ? "prose" : "none" });
  return { raw, text, intent, beats, task, claimed, lint };

  /** Redacted as a whole: once the first sentence is cut off, the rest may no longer say that it holds a password. */
  function afterLead(prose: string, lead: string | null): string | null {
    const { hide } = turn.secrets;
    return lead ? restAfterLead(hide(prose), hide(lead)) : hide(prose);
  }

  /** The first sentence may have been said already. */
  function withoutLead({ opening, ...scene }: TalkShow): TalkShow {
    const text = opening && afterLead(opening.text, paint.ahead());
    return text ? { ...scene, opening: { ...opening, text } } : scene;
  }
}

/** The parameters that an answer call and a side turn share. */
export function answerCall(
  feature: string,
  { id: turnId, signal }: Question,
  intent: CommitOptions["intent"],
): StreamParams {
  const effort = effortForIntent(intent);
  return {
    feature,
    turnId,
    intent: intent || null,
    meterFeature: METER_FEATURE.get(intent ?? "") ?? null,
    ...(effort && { effort }),
    signal,
  };
}

/** Runs the roadmap of a lesson or a guide, and returns the intent and input of the answer call. */
async function planTurn(turn: Turn): Promise<{ intent: string | null; input: UnknownRecord }> {
  const { intent = null, input } = turn;
  const isLesson = intent === "teach";
  let plan = "";
  if (isLesson && turn.planSplit) plan = await roadmap(turn, "teach");
  if (intent === "guide" && turn.guideSplit && turn.question.drawnOn.ledger)
    plan = await roadmap(turn, "guide");

  const changed = isLesson ? attempt(() => turn.afterPlan?.(plan)) : null;
  plan = changed?.plan ?? plan;
  return {
    intent: plan ? `${intent}-draw` : intent,
    input: { ...input, ...(changed?.space && { space: changed.space }), ...(plan && { plan }) },
  };
}

function roadmap(turn: Turn, kind: PlanKind): Promise<string> {
  const { words, drawnOn } = turn.question;
  const isGuide = kind === "guide";
  let awaitsFirstStep = isGuide && !turn.noInk;
  return streamRoadmap({
    ...turn,
    prompt: { id: "talk.plan", input: planInput(kind, turn.input) },
    effort: isGuide ? GUIDE_PLAN_EFFORT : PLAN_EFFORT,
    deadlineMs: isGuide ? turn.guidePlanDeadlineMs : undefined,
    onLine(line) {
      turn.exchange.overview ||= planLineForSpeech(line.text, kind);
      turn.emit("plan-line", { ...line, kind });
      if (!awaitsFirstStep || !/^\d+\s*[.)]/.test(line.text)) return;
      awaitsFirstStep = false;
      const step = attempt(() => provisionalStepTarget(line.text, drawnOn.ledger, words));
      if (step) show(turn, "guide-draw", { beats: [step], streamed: true });
    },
  });
}

async function closingPoint(
  turn: Turn,
  lane: string | null,
  { point, prose }: Reply,
): Promise<SceneBeat[]> {
  if (!point || !("x" in point) || turn.noInk) return [];
  const { ledger: read } = turn.question.drawnOn;
  const ledger = turn.groundedOnly && read ? { ...read, frame: null } : read;
  const placed = await placeClosingPoint(point, { ...turn, ledger, lane, prose }, turn);
  const isMisplaced = turn.groundedOnly && !placed?.grounded;
  return placed && !isMisplaced ? [placed] : [];
}

function show({ emit, asked }: Turn, lane: string | null, scene: TalkShow): void {
  const sent = { ...scene };
  if (lane) sent.lane ??= lane;
  if (asked) sent.asked ??= asked;
  emit("overlay:show", sent);
}
