/**
 * NAME     wire-calls: connects the call watch to the microphone's users, the calendar and the Notetaker
 * PURPOSE  A call brings one offer to take notes, and its recording has the speakers' names and ends with it.
 * SCOPE    The `callWatch` feature.
 */
import { createCalendarDetector } from "#main/connectors/calendar/calendar-detect.ts";
import { registerCalendarIpc } from "#main/connectors/calendar/ipc/calendar.ts";
import { AxSpeakerWatch } from "#main/notetaker/ax-speaker/index.ts";
import { createSceneRead } from "#main/notetaker/ax-speaker/scene-read.ts";
import {
  classifyMicApp,
  hostInFront,
  hostOf,
  isBrowser,
  isCallApp,
  isMeetingHost,
} from "#main/notetaker/call-apps/index.ts";
import {
  type CallAppsLookup,
  createCallAppsLookup,
} from "#main/notetaker/call-watch/call-apps-lookup.ts";
import { createCallOffer } from "#main/notetaker/call-watch/call-offer.ts";
import { createCallWatch, type FrontRead } from "#main/notetaker/call-watch/index.ts";
import { micWatchWanted } from "#main/notetaker/gates/call-watch.ts";
import type { MicApp } from "#main/notetaker/gates/mic-apps.ts";
import { inviteNames } from "#main/notetaker/speaker-suggest.ts";
import { platform } from "#main/platform/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Core } from "../core/contract.ts";
import { hasLoaded } from "../window/main-window.ts";
import type { Needs } from "../wires.ts";

export const needs = ["home", "notetaker"] as const;

const CALENDAR_CHECK_MS = 60_000;
/** A page does not change from a meeting to something else within this time. */
const FRONT_MAX_AGE_MS = 2000;

export function wire(core: Core, { home, notetaker }: Needs<typeof needs>): void {
  const { cards, clock, send, notchHelper } = core;
  const { capturing } = notetaker;
  const { fleet } = core.overlays;
  const settings = () => attempt(() => core.settings.getSettings());
  const calendar = wireCalendar(core);

  const lookup = createCallAppsLookup({
    clock,
    processTable: () => platform().apps.processTable(),
    tool: (name, args, options) => platform().apps.tool(name, args, options),
    fileIcon: (path) => core.shell.app.getFileIcon(path, { size: "normal" }),
  });

  const offers = createCallOffer({
    ...cards,
    clock,
    meetingTitle: (joinHost) => calendar.getCurrentMeeting({ joinHost })?.title ?? "",
    callAppIdentity: lookup.callAppIdentity,
    isWanted: (call) => !capturing() && watch.micApps().some(({ key }) => key === call),
    takeNotes,
  });
  const watch = createCallWatch({
    clock,
    capturing,
    offerOn: () => settings()?.notetakerCallOffer !== false,
    readFront: (apps) => readFront(core, apps, lookup),
    showCallOffer: offers.showCallOffer,
    callEnded: () => notetaker.endRecording("call-ended"),
  });
  const scene = createSceneRead({
    micApps: watch.micApps,
    ownerPidOf: lookup.ownerPidOf,
    axNameRead: (pid) => core.screen.axReader.readFrontmostScene({ pid, menus: false }),
  });
  const speakers = new AxSpeakerWatch({ clock, read: scene.read });

  const isCallOn = () =>
    capturing() || watch.micApps().some((app) => classifyMicApp(app).kind !== "none");
  /** What Moxel suggests and answers is for the user only, also while the call shares the screen. */
  function syncPrivacy(): void {
    fleet.forEachMoxelOverlay((win) => win.setContentProtection(isCallOn()));
  }
  fleet.onBuilt((win) => win.setContentProtection(isCallOn()));

  function syncMicWatch(): void {
    syncPrivacy();
    if (!capturing()) speakers.halt();
    const isWanted = micWatchWanted(settings(), capturing());
    if (!isWanted) watch.forget();
    notchHelper.micWatch(isWanted);
  }

  function takeNotes(): void {
    const call = offers.take();
    const refused = notetaker.notesRefusedBeforeStart();
    if (refused) send("notice", { message: refused.shown, kind: "error" });
    else notetaker.applyListenState(true, call);
  }

  core.status.contribute({ othersOnMicrophone: () => watch.micApps().length > 0 });
  home.onMicUse((report) => {
    watch.micUse(report);
    syncPrivacy();
    cards.lookAgain(); // the call that an offer is about may be over
  });
  home.onStarted(syncMicWatch);
  core.liveSettings.onSaved(({ keys }) => {
    if (keys.includes("notetakerCallOffer")) syncMicWatch();
  });
  notetaker.parts.contribute({
    speakerNames: speakers,
    callWatch: {
      captureStarted(call) {
        offers.take();
        watch.captureStarted(call);
        speakers.start();
        syncPrivacy();
      },
      callKey: watch.callKey,
      micKeys: () => watch.micApps().map(({ key }) => key),
      takeOffer: offers.take,
      offerAnswerBySpeech(words, hold) {
        const answer = offers.answerIn(words, hold);
        if (answer === "approve") notetaker.notesByVoice("start", hold);
        if (answer === "deny") offers.take();
        return answer !== null;
      },
      syncMicWatch,
      windowBounds: scene.windowBounds,
      ntInvitedNames(startedAt) {
        const meeting = calendar.getCurrentMeeting({ joinHost: watch.callHost(), now: startedAt });
        return inviteNames(meeting, { userName: settings()?.userName ?? "" });
      },
      isCallApp,
      isBrowser,
      hostOf,
      isMeetingHost,
    },
  });
}

/** The calendar is read while the user allows it, which can change at any time. */
function wireCalendar(core: Core) {
  const { clock, send, shell } = core;
  let link: { url: string; host: string; title: string } | null = null;
  const detector = createCalendarDetector({
    clock,
    loadAddon: () => platform().calendar.calendarAddon(),
    onMeeting({ url, joinHost, title }) {
      link = url && joinHost ? { url, host: joinHost, title } : null;
      tellWindow();
    },
    onMeetingEnded() {
      link = null;
      tellWindow();
    },
  });
  /** A meeting that is on at start-up is found before the window's page has loaded. */
  function tellWindow(): void {
    const { win } = core.state;
    if (win && !hasLoaded(win)) win.webContents.once("did-finish-load", tellWindow);
    else if (link) send("meeting:join-url", link);
    else send("meeting:join-over");
  }
  const syncCalendarWatch = () => (detector.available() ? detector.start() : detector.stop());
  core.onStartup("home", () => {
    syncCalendarWatch();
    clock.every(CALENDAR_CHECK_MS, syncCalendarWatch);
  });
  registerCalendarIpc({
    ...core,
    detector,
    openExternal: (address) => shell.shell.openExternal(address),
  });
  return detector;
}

async function readFront(
  { screen }: Core,
  apps: readonly MicApp[],
  { withFrontTree }: CallAppsLookup,
): Promise<FrontRead | null> {
  const read = await screen.frontReads.read({ maxAgeMs: FRONT_MAX_AGE_MS });
  if (!read.granted) return null;
  return {
    front: { bundle: read.app, host: hostInFront(read) },
    apps: await withFrontTree(apps, read),
  };
}
