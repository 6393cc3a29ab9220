/**
 * NAME     studio: the Edit Studio window's way to its one open edit
 * PURPOSE  Each request is rebuilt from its named fields, and ends in one step of the session.
 * SCOPE    registerStudioIpc, once, with a registry from `parkedIpc`
 * NOTES    Takes requests from the Studio's own page only. Nothing here starts an edit.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { CAPTIONS, CODECS } from "#main/editing/studio/export/index.ts";
import type { StudioSession } from "#main/editing/studio/session/index.ts";
import { isRecord } from "#main/shared/values.ts";
import type { RequestChannel } from "#bridge/channels.ts";
import { isFieldPath, valueOk, isPresetId, isPresetName } from "./studio-values.ts";

export interface StudioCalls {
  session: StudioSession;
  fromStudioFrame: SenderCheck;
  close: () => void;
  /** The user's settings allow the Studio, and an account is signed in. */
  allowed: () => boolean;
}

/**
 * Narrows the channel names to those that start with "studio:", so a misspelt name in the two
 * lists below fails the type check.
 */
type StudioChannel = Extract<RequestChannel, `studio:${string}`>;
/**
 * What the page sent arrives as unknown, and the step's result goes back as the reply.
 */
type Step = (session: StudioSession, given: unknown) => unknown;

/**
 * Goes to channels.handle as the reply for a sender that fails the check, before any step runs.
 */
const UNTRUSTED = { ok: false, error: "untrusted" };
const BAD_REQUEST = { ok: false, why: "bad-request" };
const OFF = {
  ok: false,
  why: "studio-off",
  line: "Edit Studio is off.",
};
const GONE = { ok: false, why: "closed" };

/** Builds a step from its argument's field. */
const withField =
  <T>(
    field: string,
    takes: (value: unknown) => value is T,
    run: (session: StudioSession, value: T) => unknown,
  ): Step =>
  (session, given) => {
    // An argument that is no record is treated like one whose field is missing: the guard gets
    // undefined and the reply is BAD_REQUEST.
    const value = isRecord(given) ? given[field] : undefined;
    return takes(value) ? run(session, value) : BAD_REQUEST;
  };
const isText = (value: unknown): value is string => typeof value === "string";

const set: Step = (session, given) => {
  // A request without a value means null, which valueOk lets through, so { path: "captions.font" }
  // sets that field to null. A missing path stays undefined and is refused.
  const { path, value = null } = isRecord(given) ? given : {};
  return isFieldPath(path) && valueOk(path, value) ? session.set(path, value) : BAD_REQUEST;
};

const exportMovie: Step = (session, given) => {
  const { codec: asked, captions: kind, alsoFinalCut } = isRecord(given) ? given : {};
  // The lists' own entries go on to the session, not the page's strings. That gives codec and
  // captions their exact types, and an unknown name such as "av1" ends as undefined and is refused
  // below.
  const codec = CODECS.find((known) => known === asked);
  const captions = CAPTIONS.find((known) => known === kind);
  if (!codec || !captions) return BAD_REQUEST;
  // Just the literal true asks for the Final Cut project as well; "true" or 1 counts as false.
  return session.exportMovie({ codec, captions, alsoFinalCut: alsoFinalCut === true });
};

const handEdit: Step = (session, given) => {
  const { ops, base } = isRecord(given) ? given : {};
  return session.handEdit({ ops, base });
};

/** Answered also while the Studio is switched off. */
const ALWAYS: readonly (readonly [StudioChannel, Step])[] = [
  ["studio:state", (session) => session.fresh()],
  ["studio:set", set],
  ["studio:preset", withField("id", isPresetId, (session, id) => session.preset(id))],
  ["studio:save-default", (session) => session.saveDefault()],
  [
    "studio:save-preset",
    withField("name", isPresetName, (session, name) => session.savePreset(name)),
  ],
  ["studio:delete-preset", withField("id", isPresetId, (session, id) => session.deletePreset(id))],
  ["studio:export-cancel", (session) => session.exportCancel()],
  ["studio:export-reveal", (session) => session.exportReveal()],
  ["studio:export-dismiss", (session) => session.exportDismiss()],
];

/**
 * These steps run only if allowed() is true at the moment of the request; otherwise the page gets
 * OFF and the session isn't touched. A new channel belongs here unless it must still work after
 * the user has switched the Studio off.
 */
const WHILE_ON: readonly (readonly [StudioChannel, Step])[] = [
  ["studio:price", (session) => session.price()],
  ["studio:skin-retry", withField("what", isText, (session, what) => session.skinRetry(what))],
  ["studio:choose", withField("id", isText, (session, id) => session.choose(id))],
  ["studio:pick", withField("kind", isText, (session, kind) => session.pick(kind))],
  ["studio:stills", (session) => session.stills()],
  ["studio:logo", (session) => session.logo()],
  ["studio:bed", (session) => session.bed()],
  ["studio:open-final-cut", (session) => session.openInFinalCut()],
  ["studio:export", exportMovie],
  [
    "studio:ask",
    withField("words", isText, (session, words) =>
      session.askChange(words, { via: "typed", inWindow: true }),
    ),
  ],
  ["studio:edit", handEdit],
  ["studio:undo", (session) => session.undo()],
  ["studio:redo", (session) => session.redo()],
];

/**
 * Registers the channels of both lists and then studio:cancel, with one sender check for all of
 * them. This happens even when calls is null, so that the channels exist while the feature is off.
 */
export function registerStudioIpc({
  channels,
  calls,
}: {
  channels: ChannelRegistry;
  /** Null while the feature is off. */
  calls: StudioCalls | null;
}): void {
  // With calls null this is false for any sender, so requests are then answered with UNTRUSTED.
  const check: SenderCheck = (event) => calls?.fromStudioFrame(event) === true;
  const register = (list: typeof ALWAYS, isOn: () => boolean) => {
    for (const [channel, step] of list) {
      const answer = (_event: unknown, given?: unknown) => {
        if (!calls) return GONE;
        return isOn() ? step(calls.session, given) : OFF;
      };
      channels.handle(channel, check, answer, UNTRUSTED);
    }
  };
  register(ALWAYS, () => true);
  // Asked again for each request, so a change of the settings or a sign-out counts at once,
  // without registering anew.
  register(WHILE_ON, () => calls?.allowed() === true);
  // Stands apart from the lists because a step gets only the session, and this one must also call
  // close. It doesn't ask allowed(), so a window that is still open after the switch-off can be
  // closed.
  channels.handle(
    "studio:cancel",
    check,
    () => {
      // The session is cancelled before the window is closed.
      calls?.session.cancel();
      calls?.close();
      return { ok: true };
    },
    UNTRUSTED,
  );
}
