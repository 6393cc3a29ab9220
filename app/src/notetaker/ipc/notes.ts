/**
 * NAME     notes: the Notes page's requests about the discussion under way
 * PURPOSE  The user can ask about the discussion, and have its summary written again.
 * SCOPE    Exports registerNotesIpc, for the Notetaker's wire.
 */
import type { MeetingAnswer } from "#bridge/types/notes.ts";
import { errorPayload } from "#main/answer/refusal-payload.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { ProviderHandle } from "#main/providers/types.ts";
import type { Settings } from "#main/services/settings/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord } from "#main/shared/values.ts";
import { recapReady } from "../gates/recap-ready.ts";
import {
  ASK_LINES,
  ASK_MAX_BYTES,
  askBytes,
  askMeeting,
  MAX_QUESTION_CHARS,
} from "../meeting-qa.ts";
import type { Neighbours } from "../neighbours.ts";
import type { Discussion } from "../recording/discussion.ts";

/**
 * The discussion, the settings and the provider are functions, so each request works with the
 * current ones and not with those from the time of registration.
 */
interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  clock: Pick<Clock, "now" | "after">;
  discussion: () => Discussion;
  requestRecap: (discussion: Discussion) => void;
  /** Tells why the gateway refused a question, if asking again does not help. */
  reportRefusal: (error: unknown) => void;
  markResumeAsked: (at: number) => void;
  settings: () => Settings;
  createProvider: (settings: Settings) => Pick<ProviderHandle, "ready" | "stream">;
  neighbours: Pick<Neighbours, "liveCues">;
}

/**
 * A reply without a sentence, for a blank question or when no provider could be made.
 */
const NO_ANSWER: MeetingAnswer = { ok: false, answer: "" };
/**
 * One reply for both ways a size is refused: by the count made here, and by the provider's side
 * after sending.
 */
const TOO_LONG: MeetingAnswer = { ok: false, answer: ASK_LINES.tooLong, code: "too_large" };
const told = (line: keyof typeof ASK_LINES): MeetingAnswer => ({
  ok: false,
  answer: ASK_LINES[line],
});

export function registerNotesIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, clock, discussion } = deps;

  // Takes a bare string or a record: "When?" is read as { question: "When?" }. A field that is not
  // a string becomes "", and a question of blanks ends here without an answer.
  async function ask(given: unknown): Promise<MeetingAnswer> {
    const asked = isRecord(given) ? given : { question: given };
    const [question, summary, thoughts] = ["question", "summary", "thoughts"].map((name) =>
      typeof asked[name] === "string" ? asked[name] : "",
    );
    return question?.trim() ? answer(question.trim(), summary ?? "", thoughts ?? "") : NO_ANSWER;
  }

  // The checks run from cheap to costly, and the first that fails decides the sentence. Nothing is
  // taken from the question limit until the size has been accepted.
  async function answer(
    question: string,
    summary: string,
    thoughts: string,
  ): Promise<MeetingAnswer> {
    // The question is already trimmed, so blanks around it do not count towards the limit.
    if (question.length > MAX_QUESTION_CHARS) return told("questionTooLong");
    const provider = attempt(() => deps.createProvider(deps.settings()));
    if (!provider) return NO_ANSWER;
    if (!provider.ready) return told("signIn");

    // Both come from one call, so the question is counted against the same discussion whose
    // transcript is sent.
    const { transcript, questions } = discussion();
    // Looked up for each question and possibly absent; without it the transcript gets no speaker
    // names and the digest is "".
    const { liveCues } = deps.neighbours;
    const material = {
      transcript: transcript.formatWhole(liveCues?.speakerNames()),
      summary,
      thoughts,
      digest: liveCues?.digest() ?? "",
    };
    // The digest is left out of this test: a digest alone is not enough to ask about.
    if (![material.transcript, summary, thoughts].some((text) => text.trim()))
      return told("nothing");
    // Before the limit is taken: a refused size costs no question.
    if (askBytes(question, material) > ASK_MAX_BYTES) return TOO_LONG;
    // From here on the question is spent, even if the provider then fails or takes too long.
    const verdict = questions.take(clock.now());
    if (!verdict.ok) return told(verdict.reason === "cap" ? "cap" : "wait");

    const result = await askMeeting(question, material, { provider, clock });
    if (result.ok) return result;
    const { action } = errorPayload(result.error);
    // A refusal that a retry may cure is not reported. The report runs inside attempt so that its
    // own failure does not cost the user the answer below.
    if (action && action !== "retry") attempt(() => deps.reportRefusal(result.error));
    return result.line === "tooLong" ? TOO_LONG : told(result.line);
  }

  channels.handle("meeting:ask", fromTrustedFrame, (_event, given) => ask(given), NO_ANSWER);
  channels.handle(
    "notes:recap-now",
    fromTrustedFrame,
    () => {
      // Checked before the request, so a short discussion gets its reason at once. The true
      // further down says only that the recap was asked for, not that it is written.
      const ready = recapReady(discussion().transcript.length);
      if (!ready.ok) return ready;
      deps.requestRecap(discussion());
      return true;
    },
    false,
  );
  channels.handle(
    "notes:resume-next",
    fromTrustedFrame,
    () => {
      // Passes on only the time of the request; whether the next start resumes is decided
      // elsewhere.
      deps.markResumeAsked(clock.now());
      return true;
    },
    false,
  );
}
