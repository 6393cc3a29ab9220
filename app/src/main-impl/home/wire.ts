/**
 * NAME     wire: the small surface where he is always at home
 * PURPOSE  a tap opens a box to ask him in; what he does meanwhile is in sight
 * SCOPE    services.enterHome, leaveHome and homeGaveUp for the main window, services.home for who opens the box or has to
 *          tell a new surface something
 */
import { isRefusalButton } from "#main/app/gates/refusal-action.ts";
import { DRAFT_FOR_PILL, pillsForContext } from "#main/notch/context-pills.ts";
import { DRAFT_MAX, MIC_SENTINEL, type NotchEvent } from "#main/notch/notch-helper/protocol.ts";
import { typedAnswerCard } from "#main/moxel/gates/typed-answer.ts";
import { type AppTray, createAppTray } from "#main/panel/tray.ts";
import { platform } from "#main/platform/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { stripForStream } from "#page/lib/moxel/script/beats/index.ts";
import type { TypedTurnParts } from "#main/answer/lane.ts";
import { _tellTypedFailure } from "../answer/failure-telling.ts";
import { createHomeHost } from "./host.ts";
import { createTypedQuestions } from "./typed-questions.ts";
import { notchHelper } from "./notch-client.ts";
import type { Root } from "../root.ts";
import type {} from "../window/window-surface.ts";
import type {} from "../answer/wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../screen/wire.ts";
import type {} from "../settings/wire.ts";
import type {} from "../tts/wire.ts";
import type {} from "../answer/wire-typed.ts";

export interface Home {
  /** Opens the typing box. `byChord`: over the app that heard the keys. */
  openTyping(how?: { byChord?: boolean }): Promise<void>;
  /** What his voice is at; it never takes the typing box from under the user's hands. */
  showVoice(phase: "speaking" | "thinking" | "idle"): void;
  /** The user has closed the typing box without asking. */
  boxClosed(): void;
  /** A left press, anywhere: the notch closes its box at one elsewhere, and doesn't tell. */
  sawClick(): void;
  /** Hears of each new surface, which has forgotten what the last one was told. */
  onStarted(heard: () => void): void;
}

declare module "../state.ts" {
  interface Services {
    home: Home;

    // What neighbours bring, absent until they have started.
    /** Ends a listening of the app's own; true when there was one to end. */
    stopOwnListening: () => boolean;
    /** The Speak button. */
    speakTapped: () => unknown;
    /** Lets the user pick a file for the next question. */
    attachFile: () => unknown;
    /** A file that was dropped on the surface. */
    takeFile: (path: string) => unknown;
    /** The other apps on the microphone changed: a JSON list. */
    heardMicUse: (text: string) => unknown;
  }
}

const TYPED_ONLY = "I can’t hear questions yet. Type yours, and I’ll answer.";
/** What was in front as the pointer came here is what the question will be about. */
const RECENT = { maxAgeMs: 5_000 };
/** Later ones are welcome, but the box opens without them. */
const READ_WAIT_MS = 150;

export function onReady(root: Root): void {
  const { services, state, clock } = root;
  const notch = notchHelper(root);
  const started: (() => void)[] = [];
  /** Typed and not sent yet. */
  let draft = "";
  /** The box was opened over an answer: the questions that waited behind that one leave it open, too. */
  let isOpenedOverAnswer = false;
  /** The phase that opened the box outlasts it. */
  let isBoxLeft = false;
  let isPointerOn = false;
  const isPanel = platform().overlay.notchSurface() === "panel";
  const isTyping = () => notch.activity() === "expanded" && !isBoxLeft;
  /** As the surface goes: a box that came back by itself would take the keyboard. Its words wait for the next tap. */
  const closeBox = () => {
    if (notch.activity() === "expanded") notch.setActivity("idle");
  };

  const fill = (words: string) => {
    draft = cutText(words, DRAFT_MAX);
    notch.draft(draft);
  };
  const questions = createTypedQuestions({
    isBusy: () => state.busy,
    ask: (words, how) => services.askTyped?.(words, how),
    stop: (words) => stopAnswer(root, words),
  });
  const host = createHomeHost({
    notch,
    clock,
    quitting: () => root.quitting(),
    started() {
      notch.setSkin(services.settings?.getSettings().moxelSkin);
      if (draft) notch.draft(draft);
      notch.setActivity(notch.activity());
      for (const heard of started) attempt(heard);
    },
    lost: () => showSettings(root),
    heard,
  });

  async function openTyping({ byChord = false } = {}): Promise<void> {
    notch.contextPills([]);
    const offered = offerPills();
    await Promise.race([offered, new Promise<void>((open) => clock.after(READ_WAIT_MS, open))]);
    if (byChord) notch.chordTap();
    isOpenedOverAnswer = state.busy;
    isBoxLeft = false;
    notch.setActivity("expanded");
    services.readAhead?.();
  }
  /** The box takes the front from the app that it is about, so the read has to begin first. */
  async function offerPills(): Promise<void> {
    const front = services.frontReads?.peek(RECENT) ?? (await services.frontReads?.read());
    if (front) notch.contextPills(pillsForContext({ bundle: front.app, url: front.url }));
  }

  function heard(event: NotchEvent): void {
    switch (event.event) {
      case "click":
        if (!host.isHome()) showSettings(root); // a tap on the tray, while Settings is up
        else if (!services.stopOwnListening?.()) void openTyping();
        return;
      case "hoverEnter":
        isPointerOn = true;
        readFront(root);
        return;
      case "hoverLeave":
        isPointerOn = false;
        return;
      case "caret":
        if (!isPanel) isBoxLeft = false; // the press that put it there may have been seen before the pointer's arrival
        return;
      case "draftChanged":
        draft = event.text;
        return;
      case "composeSubmit":
        if (event.text === MIC_SENTINEL) speak(root);
        else submit(event.text);
        return;
      case "quickAction":
        act(event.id);
        return;
      case "fileDrop":
        services.takeFile?.(event.text);
        return;
      case "micUse":
        services.heardMicUse?.(event.text);
        return;
      case "error":
        closeBox();
        return;
      case "ready":
      case "cardAction":
      case "cardDismiss":
      case "cardLost":
      case "cardPainted":
        return;
    }
  }

  function submit(words: string): void {
    draft = "";
    services.cards?._movedOnFromPickers();
    if (!questions.take(words)) return fill(words);
    notch.setActivity(state.busy ? "thinking" : "idle");
  }

  function act(id: string): void {
    const words = DRAFT_FOR_PILL.get(id);
    if (words) fill(words);
    else if (id === "settings") showSettings(root);
    else if (id === "attach") services.attachFile?.();
  }

  services.typedTurn?.onAnswer((moment) => {
    if (moment !== "ended") return;
    questions.next();
    if (state.busy) return;
    isOpenedOverAnswer = false;
    // a voice that reads the answer rests the surface itself
    if (notch.activity() === "thinking") notch.setActivity("idle");
  });
  root.onAccountMove("forget", () => {
    questions.clear();
    fill("");
  });
  services.home = {
    openTyping,
    showVoice(phase) {
      if (!isTyping()) notch.setActivity(phase);
    },
    boxClosed() {
      isBoxLeft = true;
    },
    sawClick() {
      if (!isPanel && !isPointerOn) isBoxLeft = true;
    },
    onStarted: (hear) => void started.push(hear),
  };
  services.enterHome = host.enter;
  services.leaveHome = () => {
    host.leave();
    closeBox();
  };
  services.homeGaveUp = host.gaveUp;
  Object.assign(services.typedParts ?? {}, {
    setActivity(phase: "thinking") {
      if (!(isOpenedOverAnswer && isTyping())) notch.setActivity(phase);
    },
    _showTypedAnswer(answer: string) {
      if (!state.notchMode) return;
      const card = typedAnswerCard(stripForStream(answer, { finished: true }));
      if (!card) return;
      // a refusal stays until it is answered, and would keep out the answer that shows it is over
      if (services.cards?.state().card?.ids.some(isRefusalButton)) services.cards.cardClear();
      services.cards?.card({ ...card, once: true });
    },
    _tellTypedFailure: (error: unknown) => _tellTypedFailure(error, root),
  } satisfies Partial<TypedTurnParts>);
  services.liveSettings?.onSaved(({ keys, after }) => {
    if (keys.includes("moxelSkin")) notch.setSkin(after.moxelSkin);
  });
  if (isPanel) keepTray(root);
  root.onQuit("helpers", () => notch.stop());
}

export function onHome({ services }: Root): void {
  // the reader's own process starts with its first read, too late for a box that is just opening
  services.frontReads?.prewarm();
}

/** Whatever is left of it: its writing, its voice, its ink. A walkthrough has a stop of its own. */
function stopAnswer({ services, state }: Root, words: string): void {
  state.activeRun?.abort();
  services.speech?.hush();
  if (services.spokenWalk?._walkStopTurn(words)) return;
  const { overlays } = services;
  overlays?.forEachMoxelOverlay((win) => overlays.tellOverlay(win, "overlay:clear"));
}

function speak({ services, send }: Root): void {
  if (services.speakTapped) services.speakTapped();
  else send("notice", { message: TYPED_ONLY });
}

function readFront({ services }: Root): void {
  if (!services.frontReads?.peek(RECENT)) services.frontReads?.prewarm();
}

function showSettings({ services }: Root): void {
  services.windowSurface?.present();
}

/** The app has no button in the taskbar at rest; this is the way back to it. */
function keepTray(root: Root): void {
  const notch = notchHelper(root);
  let isMenuOpen = false;
  root.services.trayMenuOpen = () => isMenuOpen;
  const tray: AppTray = createAppTray(
    {
      reach: () => readFront(root),
      open: () => notch.trayTap("open"),
      menu: (isOpen) => (isMenuOpen = isOpen),
      settings: () => notch.trayTap("settings") || showSettings(root),
      quit: () => root.shell.app.quit(),
    },
    root.shell,
  );
  root.onQuit("tray", () => tray.destroy());
}
