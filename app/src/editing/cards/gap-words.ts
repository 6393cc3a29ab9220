/**
 * NAME     gap-words: what a delivery left open
 */
const MISSING = {
  "no-project": "the edit has no project file",
  "project-unread": "the project file couldn’t be read back",
  "rate-mismatch": "the project’s frame rate isn’t the recording’s",
  "dtd-invalid": "Final Cut may not take the project file",
  "dtd-unchecked": "the project file wasn’t checked for Final Cut",
};
/**
 * Each text is a clause without a full stop, because it is joined to others with "; " or set
 * behind a colon.
 */
const STAGES = {
  "recording-unheard": "I couldn’t hear the recording, so its words weren’t used",
  "sound-unused": "your separate sound wasn’t used",
  "camera-unused": "one of the other cameras wasn’t used",
  "captions-failed": "the captions couldn’t be made",
};
/**
 * "automation-off" also has a key in LINE_KEYS, so gapWords may say it in the user's language.
 */
const IMPORTS = {
  "import-refused": "the edit wasn’t let into the library",
  "import-failed": "adding the edit didn’t work",
  "import-unverified": "I couldn’t see the edit in the library",
  "import-unconfirmed": "I couldn’t see the edit in the project",
  "import-agent-mode": "“Let Moxel act” is off, so the edit wasn’t added",
  "import-busy": "I was busy, so the edit wasn’t added",
  "import-language": "I can’t add edits in the editor’s language yet",
  "import-not-run": "the edit wasn’t added",
  "import-subtitles": "some of the subtitles weren’t added",
  "automation-off":
    "macOS doesn’t let me talk to Final Cut. Switch it on in Privacy & Security, Automation",
};
/**
 * "export-declined" is told apart by its ending alone. doneCard gives such gaps a row of their
 * own, so a new key should end in "-declined" only when the user said no.
 */
const EXPORTS = {
  "export-agent-mode": "“Let Moxel act” is off, so there’s no movie",
  "export-busy": "I was busy, so there’s no movie",
  "export-unanswered": "the export wasn’t started, so there’s no movie",
  "export-not-open": "the project wasn’t open, so there’s no movie",
  "export-language": "I can’t export in the editor’s language yet",
  "export-failed": "the export didn’t work",
  "export-name-taken":
    "a movie with the edit’s name is already in its folder, so move that away to export again",
  "export-declined": "there’s no movie, as you said",
  "export-skipped": "there’s no movie until the edit is in the library",
  "export-yours": "exporting the movie is up to you",
  "render-failed": "the movie didn’t finish",
  "render-unverified": "I couldn’t see the finished movie",
};
/**
 * The clause has a comma of its own, one reason why clauses are joined with "; ".
 */
const COLOURS = {
  "colours-by-hand":
    "its colours are .cube files in the film’s folder, so add Final Cut’s Custom LUT effect to the clips and choose them there",
};
/**
 * doneCard leaves "qc-failed" out when it has labels of the failed checks to name instead.
 */
const CHECKS = {
  "qc-failed": "the movie didn’t pass every check",
  "qc-unchecked": "the movie wasn’t checked",
};
/**
 * The two "-declined" keys here count as the user's own choice, so openWords passes over them.
 */
const OWN_FEATURES = {
  "native-agent-mode": "“Let Moxel act” is off, so Final Cut’s own steps didn’t run",
  "native-busy": "I was busy, so Final Cut’s own steps didn’t run",
  "native-declined": "one of Final Cut’s own steps was left out, as you said",
  "native-unverified": "I couldn’t see what one of Final Cut’s own steps did",
  "native-blocked": "one of Final Cut’s own steps couldn’t run",
  "own-agent-mode": "“Let Moxel act” is off, so Premiere Pro’s own steps didn’t run",
  "own-declined": "one of Premiere Pro’s own steps was left out, as you said",
  "own-unverified": "I couldn’t see what one of Premiere Pro’s own steps did",
  "own-blocked": "one of Premiere Pro’s own steps couldn’t run",
};
const RESOLVE = {
  "resolve-lut": "the colour isn’t on in Resolve",
  "resolve-tool": "one of Resolve’s own steps didn’t run",
  "resolve-render": "Resolve’s render didn’t finish",
  "resolve-python": "Resolve needs Python to finish the edit",
  "resolve-studio": "only Resolve Studio can finish the edit by itself",
  "resolve-scripting": "scripting is off in Resolve’s settings",
};

/**
 * Typed by plain string, so that a gap nobody listed can be looked up and gives undefined; each
 * caller decides what to do then. A key present in two groups would take the later group's words.
 */
export const GAP_WORDS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    ...MISSING,
    ...STAGES,
    ...IMPORTS,
    ...EXPORTS,
    ...COLOURS,
    ...CHECKS,
    ...OWN_FEATURES,
    ...RESOLVE,
  }),
);

/** The gaps that are also said in the user's language, with their line's key. */
const LINE_KEYS: ReadonlyMap<string, string> = new Map([
  ["resolve-python", "resolvePython"],
  ["resolve-studio", "resolveStudio"],
  ["resolve-scripting", "resolveScripting"],
  ["automation-off", "automationOff"],
]);
/** The user said no to it. */
export const isDeclined = (gap: string): boolean => gap.endsWith("-declined");

/** Empty when the user declined all that was left out. */
export function openWords(
  gaps: readonly string[],
  lines: Readonly<Record<string, unknown>> = {},
): string {
  // ["export-declined", "qc-unchecked"] leaves just the second, so the result is "the movie wasn’t
  // checked".
  const open = gaps.filter((gap) => !isDeclined(gap));
  // The length of `gaps` tells two cases apart: ["export-declined"] gives an empty string, while
  // an empty list goes on to gapWords and gives LEFT_OPEN.
  return open.length === 0 && gaps.length > 0 ? "" : gapWords(open, lines);
}

/**
 * Stands in when nothing better can be said. doneCard uses it too, when gaps are open but none of
 * them has words.
 */
export const LEFT_OPEN = "something was left open";

/**
 * Doesn't filter what the user declined; openWords does that before it calls here.
 */
export function gapWords(
  gaps: readonly string[],
  lines: Readonly<Record<string, unknown>> = {},
): string {
  // A gap with no words becomes an empty list, which flatMap removes, so it leaves no stray
  // separator.
  const said = gaps.flatMap((gap) => {
    const own = lines[LINE_KEYS.get(gap) ?? ""];
    // The values of `lines` are unknown, so anything but a string falls back to the English words.
    return (typeof own === "string" ? own : GAP_WORDS.get(gap)) ?? [];
  });
  // Repeats are dropped by their text, not by their gap, and the order of first mention is kept.
  return [...new Set(said)].join("; ") || LEFT_OPEN;
}
