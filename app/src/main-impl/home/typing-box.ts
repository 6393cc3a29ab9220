/**
 * NAME     typing-box: the state of the typing box on the home surface
 * PURPOSE  Keeps the unsent draft, and never lets a status change close the box while the user is typing.
 * SCOPE    createTypingBox, for home/wire.ts.
 * NOTES    The macOS notch closes its box on a click elsewhere without reporting it, so that is inferred from clicks.
 *          It can't select text either, so a question that comes back waits behind a pill: the next one would run into it.
 */
import { DRAFT_FOR_PILL } from "#main/notch/context-pills.ts";
import type { NotchHelper } from "#main/notch/notch-helper/index.ts";
import { DRAFT_MAX, type NotchPhase, type Pill } from "#main/notch/notch-helper/protocol.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { QUESTION_MAX } from "#page/lib/words/question-length.ts";
import type { OpenBox } from "./contract.ts";

/** The surface shows no more. */
const PILLS_MAX = 2;
const PILL = { id: "last-question", symbol: "arrow.uturn.backward" };
const PILL_LABELS = {
  typed: "My last question",
  spoken: "My last question",
  unsent: "What I was typing",
} as const;

export interface TypingBox {
  open(): void;
  /** Call when the surface goes away: a box that reopened by itself would steal the keyboard. Keeps the draft. */
  close(): void;
  /** Empties the box, and forgets a question that came back. */
  clear(): void;
  /** Puts a suggestion's opening words before what the user has typed, in place of an earlier suggestion's. */
  begin(opening: string): void;
  /** Shows these suggestions, after the pill of a question that has come back. */
  suggest(pills: readonly Pill[]): void;
  /** Returns false for any other pill. */
  pillTapped(id: string): boolean;
  /**
   * Returns a question that was not answered to the box, unless the user has begun another. It follows those that have
   * come back since the user last sent one.
   */
  giveBack(words: string): void;
  /**
   * Returns a spoken question that was not answered, unless the user has begun another in the box. It replaces the one
   * before it. "" removes that: the user has asked again aloud, and was answered.
   */
  giveBackSpoken(words: string): void;
  /** Sends the draft and the activity to a surface that has just started. */
  restore(): void;
  /**
   * Passes the text to `accept`, with what the user has added to a question that had come back. If that returns false,
   * the text goes back into the box.
   */
  submit(words: string, accept: (words: string, added: string) => boolean): void;

  draftChanged(words: string): void;
  pointerMoved(isOnSurface: boolean): void;
  caretPlaced(): void;
  /** The panel reports that the user closed the box. */
  closedByUser(): void;
  /** Call before the surface is sent its phase again, which would reopen a box that the user has left. */
  forgetLeft(): void;
  /** A left click anywhere on the desktop. */
  sawClick(): void;
  /** What the user has typed in the open box, for dictation. Null while it is closed. */
  openDraft(): OpenBox | null;

  /** Shows the phase of Moxel's voice, unless the user is typing. */
  showVoice(phase: "speaking" | "thinking" | "idle"): void;
  answerStarted(): void;
  /**
   * Call when an answer has ended and no queued question follows it. Returns true if the surface still shows "thinking",
   * which `isReadNext` keeps there for the voice that is about to begin.
   */
  answersEnded(how?: { isReadNext: boolean }): boolean;
}

interface Deps {
  notch: Pick<NotchHelper, "activity" | "setActivity" | "draft" | "contextPills">;
  /** The surface is the Windows panel, not the notch. */
  isPanel: boolean;
  /** An answer is being written. */
  isBusy: () => boolean;
  /** The surface's status belongs to Moxel's voice, until that ends or is interrupted. */
  isVoice: () => boolean;
}

export function createTypingBox({ notch, isPanel, isBusy, isVoice }: Deps): TypingBox {
  let draft = "";
  /** The draft is a spoken question that was not answered, as it was heard. */
  let isSpoken = false;
  /** A question that came back into the box, as it was put there. */
  let returned = "";
  /** On the notch: what the pill brings back. "unsent": what was in the box when the user tapped it. */
  let kept: { words: string; is: keyof typeof PILL_LABELS } = { words: "", is: "typed" };
  let suggested: readonly Pill[] = [];
  /** The box was opened during an answer, so the questions queued behind that answer must not close it. */
  let isOpenedOverAnswer = false;
  /** True once the user has left the box, even if the notch still reports "expanded". */
  let isLeft = false;
  let isPointerOnSurface = false;
  let voice: NotchPhase = "idle";
  const isTyping = () => notch.activity() === "expanded" && !isLeft;

  function fill(words: string, how?: { selected: boolean }): void {
    isSpoken = false;
    returned = "";
    draft = cutText(words, isPanel ? QUESTION_MAX : DRAFT_MAX);
    notch.draft(draft, how);
  }

  function putBack(words: string, how = { selected: true }): void {
    fill(typeOnFrom(words), how);
    returned = draft;
  }

  function keep(words: string, is: typeof kept.is): void {
    kept = { words, is };
    showPills();
  }

  /** Keeps a question that has come back, unless that would lose words that the user has not sent. */
  function keepQuestion(words: string, is: "typed" | "spoken"): void {
    if (!kept.words || kept.is !== "unsent") keep(words, is);
  }

  function showPills(): void {
    const own = kept.words ? [{ ...PILL, label: PILL_LABELS[kept.is] }] : [];
    notch.contextPills([...own, ...suggested].slice(0, PILLS_MAX));
  }

  return {
    openDraft: () => (isTyping() ? { text: draft, write: fill } : null),
    clear() {
      keep("", "typed");
      fill("");
    },
    suggest(pills) {
      suggested = pills;
      showPills();
    },
    pillTapped(id) {
      if (id !== PILL.id) return false;
      const { words, is } = kept;
      if (!words) return true;
      keep(draft, isSpoken ? "spoken" : draft === returned ? "typed" : "unsent");
      if (is === "unsent") fill(words);
      else putBack(words);
      isSpoken = is === "spoken";
      return true;
    },
    begin(opening) {
      const earlier = [...DRAFT_FOR_PILL.values()].find((one) => draft.startsWith(one)) ?? "";
      fill(opening + (isSpoken ? "" : draft.slice(earlier.length)));
    },
    giveBack(words) {
      if (!words) return;
      // Without a connection, the questions that were queued fail one after another.
      const earlier = isPanel ? draft : kept.is === "typed" ? kept.words : "";
      const all = typeOnFrom(earlier) + words;
      if (!isPanel) keepQuestion(all, "typed");
      else if (!draft || draft === returned) putBack(all);
    },
    giveBackSpoken(words) {
      const isInBox = isSpoken && draft !== "";
      if (!isPanel && !isInBox) {
        if (words) keepQuestion(words, "spoken");
        else if (kept.is === "spoken") keep("", "typed");
        return;
      }
      if (draft ? !isSpoken : !words) return;
      putBack(words);
      isSpoken = true;
    },
    open() {
      isOpenedOverAnswer = isBusy();
      isLeft = false;
      notch.setActivity("expanded");
    },
    close() {
      if (notch.activity() === "expanded") notch.setActivity("idle");
    },
    restore() {
      if (draft) notch.draft(draft);
      notch.setActivity(notch.activity());
    },
    submit(words, accept) {
      const added = returned && words.startsWith(returned) ? words.slice(returned.length) : "";
      draft = "";
      returned = "";
      const aside = kept;
      kept = { words: "", is: "typed" };
      if (!accept(words, added)) {
        kept = aside;
        return putBack(words, { selected: false });
      }
      if (aside.is === "unsent") fill(aside.words);
      notch.setActivity(isBusy() ? "thinking" : "idle");
    },
    draftChanged(words) {
      isSpoken &&= words === draft;
      draft = words;
    },
    pointerMoved(isOnSurface) {
      isPointerOnSurface = isOnSurface;
    },
    caretPlaced() {
      // The click that placed the caret may have been reported before the pointer's arrival.
      if (!isPanel) isLeft = false;
    },
    closedByUser() {
      isLeft = true;
      // The voice or a recording may have begun while the user was typing.
      if (notch.activity() === "expanded") notch.setActivity(isVoice() ? voice : "idle");
    },
    forgetLeft() {
      if (isLeft && notch.activity() === "expanded") notch.setActivity("idle");
    },
    sawClick() {
      if (!isPanel && !isPointerOnSurface) isLeft = true;
    },
    showVoice(phase) {
      voice = phase;
      if (!isTyping()) notch.setActivity(phase);
    },
    answerStarted() {
      if (!(isOpenedOverAnswer && isTyping())) notch.setActivity("thinking");
    },
    answersEnded({ isReadNext } = { isReadNext: false }) {
      isOpenedOverAnswer = false;
      // If the answer is being read aloud, the end of the speech resets the surface instead.
      if (notch.activity() !== "thinking") return false;
      if (!isReadNext) notch.setActivity("idle");
      return isReadNext;
    },
  };
}

/** The surface places the caret at the end, so the next question would run into this one. */
function typeOnFrom(words: string): string {
  return words && `${words.trimEnd()} `;
}
