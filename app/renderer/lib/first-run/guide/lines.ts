/**
 * NAME     lines: what Moxel says at each step of first run
 * PURPOSE  Lines that name a key or a system dialog come from the platform's word table.
 * SCOPE    Exports linesFor, and this window's LINES and PERMS.
 */
import { deepFreeze } from "../../common/deep-freeze.ts";
import { PlatformFace, type Face } from "../../words/platform-face.ts";
import type { WordId } from "../../words/word-table.ts";

/**
 * Holds the words for each step, built once per platform face and frozen. linesFor mixes fixed
 * sentences with words looked up through the face's say, and guideFor picks from the result unless
 * its context brings its own lines. The groups under permissions and keys are indexed by grant
 * kind and chord, so their property names must match those values.
 */
export type Lines = ReturnType<typeof linesFor>;
/**
 * The order is the teaching order: the keys step asks for the first chord not yet done.
 */
export const CHORDS = ["talk", "mark", "dictation"] as const;
/**
 * Used when a context names no grants; its order decides which permission is asked for first.
 */
export const PERMS = PlatformFace.grants;
export const LINES = linesFor(PlatformFace);

/**
 * Without a face, or when it returns null or undefined, a looked-up line becomes empty text rather
 * than an error.
 */
export function linesFor(face?: Pick<Face, "say"> | null) {
  const say = (id: WordId) => face?.say(id) ?? "";
  // The screen and accessibility names use || so that an empty lookup also falls back to the fixed
  // name. permBlockedTail continues a sentence begun in blockedLine, such as "Microphone is", so
  // it has to start in the middle of one. The thanks text is joined to a permAsk line with a
  // space, so both must read as whole sentences.
  return deepFreeze({
    welcome: "Hi, I’m Moxel. Pick a colour for me.",
    welcomePicked: "Looking good. Press Get started.",
    signin: "Sign in with Google or your email. It makes your account if you’re new.",
    code: "Type the code from your email here.",
    codeWrong: "That code didn’t work. Try again or ask for a new one.",
    signedIn: "You’re signed in. Press Continue.",
    name: "What should I call you? Type your name here.",
    permAsk: {
      microphone: say("first-run.guide-mic-ask"),
      screen: say("first-run.guide-screen-ask"),
      accessibility: say("first-run.guide-accessibility-ask"),
    },
    permWait: {
      microphone: say("first-run.guide-mic-wait"),
      screen: "macOS is asking now. In its box, click Open System Settings and turn me on.",
      accessibility: "System Settings is open. Turn on Ottervale there, then come back.",
    },
    permFix: {
      microphone: say("first-run.guide-perm-fix"),
      screen: say("first-run.guide-screen-fix"),
      accessibility: say("first-run.guide-perm-fix"),
    },
    thanks: "Thanks!",
    permDone: "All set. Press Continue.",
    grantName: {
      microphone: "Microphone",
      screen: say("permission.screen-title") || "Screen & System Audio Recording",
      accessibility: say("permission.accessibility-title") || "Accessibility",
    },
    permBlockedTail: "blocked by your Mac’s administrator. Press Continue.",
    permDoneThanks: "Thanks, you’re all set. Press Continue.",
    keys: {
      talk: say("first-run.guide-talk"),
      mark: say("first-run.guide-mark"),
      dictation: say("first-run.guide-dictate"),
    },
    keysBlocked: say("first-run.guide-keys-blocked"),
    keysDone: "You’ve got the keys. Press Continue.",
    consent: "I only look, record or act when you say so. Press I understand.",
    demo: "Want to see me draw? Press this and watch your screen.",
    finish: "Press Finish and I’ll head to my spot.",
  });
}
