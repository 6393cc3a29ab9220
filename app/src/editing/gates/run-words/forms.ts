/**
 * NAME     forms: the ways to stop, start, carry on with or ask after an edit
 * NOTES    An edit is never named by "video" alone, which a player could have, nor in the plural.
 */
export const RUN_WORD_KINDS = ["stop", "start", "resume", "status"] as const;
/**
 * Derived from the list above, so a kind added there is accepted by form() at once. In runWord's
 * read, a kind other than "status" or "stop" is handled as "start" and "resume" are.
 */
export type RunWordKind = (typeof RUN_WORD_KINDS)[number];

/**
 * One way of saying something about an edit. runWord tests it against the turn from some clause
 * onwards, with opening words removed, and judges the words left over by the form's kind.
 */
export interface Form {
  /**
   * Also decides when the form is tried: "status" only for turns that isNoCommand takes for a
   * question, the other kinds only for turns it does not.
   */
  kind: RunWordKind;
  said: RegExp;
  /** Only such a form may start or spend. */
  names: boolean;
  /** Counts only while the lane holds an edit. */
  held: boolean;
}

/**
 * Needs a word such as "the" or "my" in front, so a bare "edit" names nothing. "edit job" has to
 * stand before "edit": a form may end at any space, so the shorter word would win and leave "job"
 * over as words that change the ask.
 */
const EDIT =
  "(?:(?:the rest of|the remainder of) )?(?:the|my|this|that|our|your) (?:(?:whole|entire|current) )?" +
  "(?:video edit|edit job|editing job|editing|edit)";
/** "My video" could be a player's. Only these forms ask for work on it. */
const FILM = `(?:${EDIT}|(?:the|my|this|that|our) (?:video|film|movie))`;
/**
 * Several of these verbs also suit the movie, as in "end the edit with a fade" or "drop the edit
 * into the folder". Matching is therefore not enough for a stop: read drops such a turn when no
 * edit is held, and otherwise lets stopWith weigh the extra words.
 */
const STOP_V =
  "(?:stop|cancel|abort|halt|kill|end|scrap|drop|pause|quit|ditch|bin|scrub|terminate|abandon|axe|nix" +
  "|call off|hold off on|put a stop to|pull the plug on|shut down|give up on|back out of)";
/**
 * "start the edit again" belongs to a resume form that stands earlier in FORMS. Keep that order:
 * restOf strips "again please" as a closing phrase, so with this verb list first, "start the edit
 * again please" would come out as a start.
 */
const START_V =
  "(?:start|begin|commence|kick off|go ahead with|run|launch|fire up|proceed with|approve|green ?light(?: (?:on|for))?)";
/**
 * Used by a held form only, so "do the edit" gives null until the lane holds an edit and is a
 * start from then on.
 */
const START_HELD_V =
  "(?:do|make a start on|make a start with|get on with|crack on with|get started on|get going on|get cracking on)";
/**
 * "restart" counts as carrying on here, not as a start.
 */
const RESUME_V =
  "(?:carry on with|continue with|continue|resume|keep going with|keep on with|go on with|restart|pick back up" +
  "|pick up on|pick up|finish off|finish up|finish|get back to|get back on|go back to|return to|unpause|press on with|take up)";
/**
 * Covers one word and two. "under-way" fits as well, since norm turns the hyphen into a space.
 */
const UNDER_WAY = "under ?way";

/**
 * Anchors the words at the start and demands a space or the end after them, so "begin the edits"
 * fails on its "s". The space isn't consumed, and restOf trims it from the remainder. Unless told
 * otherwise, a form names the edit and needs none held.
 */
const form = (kind: RunWordKind, words: string, { names = true, held = false } = {}): Form => ({
  kind,
  said: new RegExp(`^(?:${words})(?= |$)`),
  names,
  held,
});

/** The first that matches decides. */
export const FORMS: readonly Form[] = [
  form("resume", `(?:get|set) ${EDIT} (?:going|moving|running|started|rolling) again`),
  form("resume", `get ${EDIT} back (?:on track|going|up and running|${UNDER_WAY})`),
  form("resume", `pick ${EDIT} back up`),
  form("resume", `start ${EDIT} (?:again|back up)`),
  form(
    "resume",
    `finish(?: (?:off|up))? what you (?:were doing|started|had started) (?:on|with) ${EDIT}`,
  ),
  form("resume", `take ${EDIT} (?:back )?up`),
  form("resume", `get on with ${EDIT} again`),
  form(
    "resume",
    `${EDIT} (?:can|may|should) (?:carry on|continue|resume|go on|pick back up|restart|keep going)`,
  ),
  form("start", `${EDIT} (?:can|may|should) (?:start|begin|go ahead|proceed)`),
  form("stop", `${EDIT} (?:can|should|needs to|has to|must) stop`),
  form("resume", `${RESUME_V} ${EDIT}`),
  form("stop", `(?:i(?:'d like| want) to )?${STOP_V} ${EDIT}`),
  form("stop", `call ${EDIT} off`),
  form("stop", `shut ${EDIT} down`),
  form("stop", `put ${EDIT} on hold`),
  form("start", `${START_V} ${EDIT}`),
  form("start", `${START_HELD_V} ${EDIT}`, { held: true }),
  form("start", `kick ${EDIT} off`),
  form("start", `(?:get|set) ${EDIT} (?:started|going|rolling|${UNDER_WAY})`),
  form("start", `give ${EDIT} (?:the|a) (?:green light|go ahead)`),
  form(
    "status",
    `(?:how's|how is|how are|is|are|what's happening with|whats happening with|where are we with|any news on) ${EDIT}` +
      "(?: (?:going|coming along|doing|done|ready|finished|getting on|at|so far))?",
  ),
  form("stop", `(?:stop|quit) (?:making|working on) ${FILM}`, { held: true }),
  form(
    "stop",
    `(?:forget(?: about)?|never ?mind|i (?:don't|no longer) (?:need|want)) ${EDIT}(?: any ?more| after all)?`,
    { held: true },
  ),
  form(
    "status",
    `(?:how's|how is|is|what's happening with) ${FILM}(?: (?:coming along|going|getting on|ready|done|finished|nearly|almost)(?: (?:yet|ready|done))?)?`,
    { held: true },
  ),
  form("status", `when (?:will|is) ${FILM}(?: be)? (?:ready|done|finished)`, { held: true }),
  form(
    "status",
    `how (?:much longer|long)(?: (?:for|will|does|is|until))? ${FILM}(?: (?:still )?(?:take|need|be|is ready|is done))?`,
    { held: true },
  ),
  form("status", `(?:have you finished|did you finish|are you (?:done|finished) with) ${FILM}`, {
    held: true,
  }),
  form("status", "are you still editing|what are you cutting(?: right now)?", {
    names: false,
    held: true,
  }),
  form("stop", "(?:stop|cancel|quit|pause) editing(?: (?:the|my|this) video)?", { names: false }),
  form("start", "(?:start|begin) editing", { names: false }),
  form("resume", "(?:carry on|keep going|keep on|keep|continue|resume|go on) editing", {
    names: false,
  }),
];
