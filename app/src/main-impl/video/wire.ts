/**
 * NAME     wire: builds the editing lane and connects it to speech, cards, the account and turns
 * PURPOSE  A spoken request to edit a recording becomes a priced plan, and a project after the yes.
 * SCOPE    The `video` feature, in development runs that switch video editing on.
 */
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { envHatch } from "#main/app/env-hatch.ts";
import { createEditingAudit } from "#main/editing/audit.ts";
import { createBrollNeeds } from "#main/editing/broll/index.ts";
import { findCaptionTitle } from "#main/editing/catalog/caption-title.ts";
import { listFonts } from "#main/editing/catalog/final-cut/scripts.ts";
import { effectsForPlan } from "#main/editing/catalog/sound-effects.ts";
import {
  createLaneIntake,
  createLaneOptions,
  inventoryReader,
} from "#main/editing/intake/index.ts";
import type { WorkInfo } from "#main/editing/lane/deps.ts";
import { createEditingLane, type EditingLane } from "#main/editing/lane/index.ts";
import { OTHER_TIMELINE } from "#main/editing/lane/revision/own-timeline.ts";
import { createLaneCardSurface } from "#main/editing/notch-surface.ts";
import { unpackFact } from "#main/editing/readback/index.ts";
import { canExport } from "#main/editing/render/can-export.ts";
import { createStudioAvailability } from "#main/editing/studio/availability.ts";
import type { LocateQuestion, PickerRequest } from "#main/editing/locate/index.ts";
import { spokenCommand } from "#main/jobs/gates/spoken-answer/index.ts";
import { createDevEngine } from "#main/jobs/dev-engine.ts";
import { findEditorApp, openWithApp } from "#main/jobs/editor-app.ts";
import { type FilePanels, pickerOptions } from "#main/jobs/file-panels.ts";
import { probeMedia, probeRecording, probeSound } from "#main/jobs/listener/index.ts";
import type { AnswerNeed, JobEvent, RunnerDeps } from "#main/jobs/runner/types.ts";
import { createJobStores } from "#main/jobs/store/index.ts";
import { pruneEditingCaches, sweepListenTemp } from "#main/jobs/store/sweeps.ts";
import { createVoiceStyle } from "#main/jobs/voice-style.ts";
import { folderSource } from "#main/moxel/gates/turn-sources/index.ts";
import { decideVideoOptions } from "#main/moxel/routing/ixo-routes/index.ts";
import { storyAsk } from "#main/moxel/routing/talk-intent/index.ts";
import { laneLanguage } from "#main/moxel/routing/talk-intent/hindi/words.ts";
import { liveRuns } from "#main/moxel/routing/tasks/stop-and-after.ts";
import { isFileManager } from "#main/moxel/routing/turn/folder-read.ts";
import { progressItem } from "#main/overlay/card-surface/kinds.ts";
import { platform } from "#main/platform/index.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { attempt } from "#main/shared/errors.ts";
import { STORY_NEEDS } from "#main/shared/story-wire.ts";
import { createSayOrShow } from "#main/tts/playback/say-or-show.ts";
import { onAccountLeft } from "../account/account-left.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";
import { createAnswerPage } from "./answer-page.ts";
import { createBackend, createRunner } from "./backend.ts";
import { createCatalogs } from "./catalogs.ts";
import { choose } from "./choice.ts";
import type { Video } from "./contract.ts";
import { createJobFiles } from "./job-files.ts";
import { createLineSpeaker } from "./line-speaker.ts";
import { createOperator } from "./operator.ts";
import { createExportReader, createTimelineReader } from "./read-timeline.ts";
import { createFinalCutProof, createGuide, createPremiereProof } from "./editor-proofs.ts";
import { createExports } from "./exports.ts";
import { laneForRouting } from "./routing-gates.ts";
import { createStoryServices } from "./story.ts";
import { createStudio, type Studio } from "./studio.ts";
import { createVideoForRouting } from "./turns/index.ts";
import { createVoiceVideo, type VoiceVideo } from "./voice-video.ts";

export const needs = ["home", "hold", "tts", "routing", "skills", "agent", "walkthrough"] as const;

const WORK = "video";
const STOP = "video-run-stop";

/**
 * Builds from the bottom up: stores, backend, job runner, editing lane, studio, the lane for voice
 * edits, and last the contributions to routing, settings and startup. The parts need each other in
 * a circle, because the runner asks the lane and the lane starts jobs on the runner. Closures that
 * read `lane`, `studio` and `byVoice` at call time break that circle, so none of those three may
 * be read directly while the parts are being built.
 */
export function wire(
  core: Core,
  { home, hold, tts, routing, skills, agent, walkthrough }: Needs<typeof needs>,
): Video {
  const { account, cards, clock, dataFolder, models, settings, status } = core;
  const jobStores = createJobStores({
    userData: dataFolder,
    secureStore: core.shell.safeStorage,
    // Both of these are functions because the account can change while the app runs. Without an
    // account key there is no account folder, so `null` is returned before Settings is asked for
    // one.
    accountDir: () => (account.key() === null ? null : settings.currentAccountDir()),
    movesLegacyStyles: () => account.key() !== null,
    now: () => clock.now(),
  });
  const exports = createExports(core);
  const studioAvailability = createStudioAvailability();
  account.auth.onUsage(studioAvailability.hear);
  core.onAccountMove("enter", studioAvailability.reset);
  // These stay `null` until their parts are built further down. Callers use `?.`, so a call that
  // comes before then does nothing or gives the fallback beside it.
  let lane: EditingLane | null = null;
  let studio: Studio | null = null;
  let byVoice: VoiceVideo | null = null;
  // Fans one runner event out in a fixed order: the main window, the resident feed, the editing
  // lane, then the voice lane. The voice lane's promise isn't awaited, so a slow answer there
  // holds up neither the runner nor the other listeners.
  const onJobEvent = (event: JobEvent): void => {
    core.send("jobs:event", event);
    core.overlays.residentFeed.job("jobs:event", event);
    lane?.onJobEvent(event);
    void byVoice?.onEvent(event);
  };
  const sayOrShow = createSayOrShow({
    ttsWillSpeak: status.ttsWillSpeak,
    speech: tts.speech,
    notice: (message) => core.send("notice", { message }),
  });
  const say = createLineSpeaker({
    sayOrShow,
    ttsWillSpeak: status.ttsWillSpeak,
    // True while something else has the user's attention, so that a line about an edit doesn't
    // talk over it. A card that asks counts only if it isn't the editing lane's own: with
    // `cardSurface` up, `cards.isAsking()` is true because of this very lane. `cardSurface` is a
    // `const` from further down, so this may not be called before that line has run.
    isTaken: () =>
      core.speechHold.isMoxelSpeaking() ||
      core.speechHold.isUserSpeaking() ||
      hold.isTranscribing() ||
      agent.cards.isAsking() ||
      (cards.isAsking() && !cardSurface.isUp()) ||
      core.overlays.walkTarget() !== null || // an answer's steps wait for the user's clicks
      walkthrough.sessions.listSessions().some((session) => session.status !== "done"),
    isAskedOnCard: () => cardSurface.isOpen(),
    notice: (message) => core.send("notice", { message }),
  });
  const isMac = platform().id === "mac";
  const catalogs = createCatalogs(core);
  const operator = createOperator(core, agent, catalogs);
  // For readers that report in passing: the line may come later, and nobody waits for it.
  const sayLater = (line: string) => void say(line, { later: true });
  const read = createExportReader(core, { agent, catalogs, operator, say: sayLater });
  const readTimeline = createTimelineReader(core, { catalogs, read, say: sayLater });
  const guide = createGuide(core, {
    walkthrough,
    // The guide gets the speaker's result only if the line was heard. Otherwise it gets an empty
    // object, so it can't take a line that was not spoken for one that was.
    say(line) {
      const said = say(line, { later: true });
      return said.heard ? said : {};
    },
  });
  // Both proofs exist only on a Mac. Elsewhere they are `null`, and the lane and the studio are
  // handed that `null` as it is.
  const premiereProof = isMac ? createPremiereProof(core, { catalogs, operator, guide }) : null;
  const finalCutProof = isMac ? createFinalCutProof(core, { read, guide }) : null;
  // Off unless the variable is exactly "1": unset, "0" and "true" all leave the steps off.
  const ownStepsOff = envHatch("OTTERVALE_FINAL_CUT_STEPS") !== "1";
  const development = createDevEngine({
    packaged: isRealPackaged(),
    appRoot: core.shell.app.getAppPath(),
  });
  // Asked anew at each use, since the choice can change with sign-in. A result with `reason` means
  // that there is no backend now; one with `kind` names the engine.
  const backendNow = createBackend(core, development);
  const jobFiles = createJobFiles(core, { jobStores, catalogs, backendNow });
  const { panels, resolveAsks } = jobFiles;
  const story = isMac ? createStoryServices(core, panels) : null;
  const jobs = createRunner(core, {
    jobStores,
    backendNow,
    resolveAsks,
    emit: onJobEvent,
    footageNeeds: {
      ...(story && storyNeeds(() => lane)),
      "broll-sheet": async (need, context) => lane?.brollSheetNeed(need, context),
    },
    // Runs when the runner wants to know what the user changed by hand. Without an editor on
    // record for the job there is nothing to read, so it throws. A timeline that was read but
    // belongs to another edit is turned into a failure with its own line, so its contents don't
    // flow into this job. A failed read is passed on unchanged, because `text` is then `null` and
    // `isOther` is falsy.
    async readback({ jobId, ...request }) {
      const editor = lane?.readbackEditor(jobId);
      if (!editor) throw new Error("no hand edits were mentioned");
      const read = await readTimeline({ editor, ...request });
      const text = read.ok ? unpackFact(read.fact) : null;
      const isOther = text !== null && lane?.isOtherTimeline(jobId, request.project, text);
      return isOther ? { ok: false, line: OTHER_TIMELINE } : read;
    },
  });
  // The inner `studio` is a flag of the request and hides the variable of the same name above.
  const decide = (words: string, { studio }: { studio: boolean }) =>
    decideVideoOptions(words, { router: models.routerModel, clock, studio });

  // Wraps the shared cards for this lane. What the user saw goes to the lane, while a button goes
  // to the studio's `entry`, which is why clicks do nothing until the studio is built.
  const cardSurface = createLaneCardSurface({
    ...cards,
    seen: (answers) => void lane?.cardSeen(answers),
    answered: (id) => void studio?.entry.cardAction(id),
  });
  const showAnswerPage = createAnswerPage({
    window: core.window,
    frontCard: () => lane?.frontCard() ?? null,
    repaint: () => lane?.repaint(),
  });
  /** The folder that the user chose in Settings, or the one that Settings names instead. */
  const videos = attempt(() => core.shell.app.getPath("videos")) ?? join(homedir(), "Videos");
  // A function, so that a folder newly saved in Settings counts from the next call. With no
  // `outDir`, a videos folder of /Users/me/Movies gives /Users/me/Movies/Ottervale.
  const resultsFolder = () => settings.getSettings().video.outDir ?? join(videos, "Ottervale");
  const audit = createEditingAudit({ dir: join(dataFolder, "editing", "audit"), clock });
  const editing = createEditingLane({
    clock,
    jobs,
    audit,
    store: jobStores.runs,
    versions: jobStores.versions,
    // The window and the resident feed hear a message at once, and the studio only after the
    // current turn of the event loop. Called directly, the studio could send its own follow-up
    // before the window had the message it follows.
    send(message) {
      core.send("editing:event", message);
      core.overlays.residentFeed.job("editing:event", message);
      // In a later turn: the main window hears it first.
      setImmediate(() => void studio?.entry.onLaneEvent(message));
    },
    say,
    paintCard: cardSurface.paint,
    clearCard: cardSurface.clear,
    // `editing` is named inside its own initializer. That works because the callback runs on a
    // click, long after the constant is set.
    showWork: (line, info) =>
      showVideoWork(core, { line, info }, (runId) => void editing.stop(runId, { via: "click" })),
    // Read afresh on each call, so saved settings and a changed backend count without a rebuild.
    // The defaults differ: `enabled` is on unless it is `false`, while the other switches need an
    // explicit `true`. The studio also has to be on offer. A backend result without `kind` is
    // reported as "gateway", and that includes one that carries a `reason`.
    flags() {
      const { enabled, importWithoutAsking, patchMode, studio } = settings.getSettings().video;
      const chosen = backendNow();
      return {
        parked: false, // this feature is not wired otherwise
        enabled: enabled !== false,
        studio: studio === true && studioAvailability.isOffered(),
        importWithoutAsking: importWithoutAsking === true,
        patchMode: patchMode === true,
        pc: platform().id === "windows",
        engine: "kind" in chosen ? chosen.kind : "gateway",
        outRoot: resultsFolder(),
        agentMode: settings.getSettings().cua.enabled === true,
        ownStepsOff,
      };
    },
    intake: createLaneIntake({
      probe: (file) => probeMedia(file, { platform: platform() }),
      facts: (file) => probeRecording(file, { platform: platform() }),
      canExport: (file) => canExport(file, { platform: platform() }),
      inventory: inventoryReader(),
      choose: (question) => chooseMedia(cards, question),
      pickFile: (panel, problem) => pickRecording(panels, panel, problem),
      outRoot: resultsFolder,
    }),
    // Keeps three endings apart: the paths, `null` for a cancelled panel, and "moved-on" when the
    // panel gave way to something else. `yielded` is tested first, so that giving way isn't taken
    // for the user's refusal.
    async pickRecordings() {
      const options = pickerOptions("recordings");
      const { canceled, filePaths, yielded } = await panels.showPicker(options, { yields: true });
      if (yielded) return "moved-on";
      return canceled ? null : filePaths;
    },
    options: createLaneOptions({ clock, decide }),
    storyAsk: (words, where) => storyAsk(words, where),
    story,
    storiesFolder: () => join(resultsFolder(), "Stories"),
    choose: (question) => choose(cards, question),
    openStoryboard: showAnswerPage,
    broll: createBrollNeeds({ platform: platform() }),
    openBrollChooser: showAnswerPage,
    fonts: isMac ? async () => [...(await listFonts({}))] : null,
    soundEffects: (wish) =>
      effectsForPlan(wish, { probe: (file) => probeSound(file, { platform: platform() }) }),
    // `provenKeys()` is called for each search, so titles proven since the last one are included.
    captionTitle: async ({ want, appPath }) =>
      findCaptionTitle({ want, appPath, home: homedir(), verified: catalogs.provenKeys() }),
    inventory: isMac ? inventoryReader() : async () => null,
    finalCut: isMac ? { opening: cards.noteStarting } : null,
    // The steps press keys of the editors' Mac menus.
    operator: isMac ? operator.lane : null,
    editorInstalled: (editor) => catalogs.others.isInstalled(editor),
    // The lane's own reads are for Final Cut, whereas `readback` above passes the editor that the
    // job names.
    readTimeline: (request) => readTimeline({ editor: "finalcut", ...request }),
    resolveCatalog: () => catalogs.others.catalog("resolve"),
    readSequence: operator.readSequence,
    finalCutProof,
    premiereProof,
    usual: (asked) => studio?.calls.session.usual(asked) ?? null,
    // Anything but a clear `ok: true` counts as not opened, including a studio that isn't built
    // yet.
    openEditor: async (runId) => (await studio?.entry.openEditor(runId))?.ok === true,
    async openFile(file) {
      cards.noteStarting();
      // Electron's `openPath` resolves to an empty string on success and to an error message
      // otherwise, so the comparison turns it into a yes or no.
      return (await core.shell.shell.openPath(file)) === "";
    },
    // Looks for an app that suits this file first. For Premiere there is a second try through the
    // catalog of installed apps, and if that finds none, the project is not opened at all. For the
    // other editors a missing app falls back to what the system opens the file with. Both ways of
    // opening report success as an empty string.
    async openProject(file, editor) {
      cards.noteStarting();
      let app = await findEditorApp(editor, file);
      if (!app && editor === "premiere") {
        const installed = await catalogs.others.app(editor).catch(() => null);
        if (!installed) return false; // the system would show its XML in a browser
        app = installed.bundleId;
      }
      return (await (app ? openWithApp(app, file) : core.shell.shell.openPath(file))) === "";
    },
    // `showItemInFolder` returns nothing, so there is no failure to pass on and the answer is
    // `true`.
    revealFile: async (file) => {
      cards.noteStarting();
      core.shell.shell.showItemInFolder(file);
      return true;
    },
  });
  // From here on, the closures above that ask `lane?.` reach the real lane. It has to come before
  // the studio, the voice lane and the startup work, which can cause job events.
  lane = editing;
  // Fills the outer `studio` for the closures above and takes out the two parts that are needed
  // below.
  const { calls, forRouting } = (studio = createStudio(core, {
    lane: editing,
    exports,
    catalogs,
    premiereProof,
    finalCutProof,
    ownStepsOff,
    // The studio speaks through `sayOrShow` directly, so its lines skip the `isTaken` check of
    // `say`.
    say: (line) => void sayOrShow(line),
    onTyping: home.onTyping,
  }));

  cards.parts.contribute({ filePickers: panels });
  const style = createVoiceStyle({
    learnStyle: jobFiles.learnStyle,
    say,
    parkedLine: (words) => editing.parkedLine(laneLanguage(words)),
  });
  byVoice = createVoiceVideo(core, {
    jobs,
    jobFiles,
    backendNow,
    resultsFolder,
    say,
    decide: (words) => decide(words, { studio: false }),
  });
  // Runs of the agent that are live now, read at each call. Routing uses them to tell an edit from
  // a task that is under way in an app.
  const inputRuns = () => liveRuns(agent.sessions);
  // Compares without regard to case, and treats a platform that gives no ids as having none of its
  // own.
  const isOwnApp = (app: string): boolean =>
    (platform().apps.ownIds() ?? []).some((id) => id.toLowerCase() === app.toLowerCase());
  const { step, requests } = createVideoForRouting({
    editing: laneForRouting(editing, (line) => sayOrShow(line), inputRuns),
    studio: forRouting,
    neighbours: routing.parts,
    peekScene: () => core.screen.sceneReads.peek(),
    now: () => clock.now(),
    isOwnApp,
    isQuietApp: (app) => isFileManager(app) || isOwnApp(app),
    // `front` and `folderSource` come after the spread, so they win over default apps of the same
    // name.
    openPermit: (words, front) =>
      openPermit(words, { ...routing.defaultApps(), front, folderSource }),
    isVideoOn: () => settings.getSettings().video.enabled !== false,
    // Unset counts as allowed here: only an explicit `false`, for video or for the studio, closes
    // it.
    isStudioAllowed() {
      const { enabled, studio } = settings.getSettings().video;
      return enabled !== false && studio !== false;
    },
    isRunLive: core.busy.task,
    tellVideoOff: routing.parts.tellVideoOff,
    notice: (message) => core.send("notice", { message }),
    learnStyle: style.ask,
    // Decides whether the words are a command for an edit, and `false` leaves them to the rest of
    // routing. Anything live, pending or open in an editor means that the editing lane has a say,
    // so this step keeps out. Otherwise `carryOn` is tried first, and the voice lane only if that
    // declines, so one sentence can't both resume an edit and command another.
    async editCommand({ question: { words }, heldSince }) {
      const { live, pending, editor, turnGate } = editing.context({ front: null, heldSince });
      const isOther = inputRuns().length > 0; // "the edit" may be what Moxel does in an app
      if (live.length > 0 || pending || editor || isOther) return false;
      // This lane doesn't know the finished edits of the other one, and would say that there are none.
      if (turnGate && ["status", "open"].includes(spokenCommand(words) ?? "")) return false;
      return (await editing.carryOn(words)) || (await byVoice?.command(words))?.handled === true;
    },
  });
  routing.parts.contribute({ video: requests });
  routing.steps.contribute({ video: step });
  skills.parts.contribute({ videoEditingParked: () => false });
  // Edits count as busy for as long as the runner has an active job.
  core.busy.contribute({ edit: () => jobs.active().length > 0 });
  status.contribute({ videoEditing: () => true });
  core.onAccountMove("enter", () => editing.accountChanged());
  onAccountLeft(core, () => editing.accountChanged()); // also where no other folder opens
  // Acts on the change, not on the value: a save that leaves video as it was does nothing. Going
  // from unset to `true` is no change either, since unset already counts as on.
  core.liveSettings.onSaved(({ before, after }) => {
    const [wasOn, isOn] = [before, after].map(({ video }) => video.enabled !== false);
    if (wasOn && !isOn) void editing.disable();
    if (!wasOn && isOn) editing.enable();
  });
  // The order matters. Sweeps go first and are wrapped, so a file error can't stop the launch. The
  // development engine is loaded only when there is no backend. Jobs are reconciled before the
  // lane recovers its runs, because recovery has to see which jobs are really still there.
  core.onStartup("home", async () => {
    attempt(() => sweepListenTemp(tmpdir(), clock.now()));
    attempt(() => pruneEditingCaches({ userData: dataFolder, now: clock.now() }));
    audit.prune();
    if ("reason" in backendNow()) await development.loadVideoDev(); // signed out, or asked for
    await jobs.reconciled();
    // Signed in, but the account has no key yet. This is noted before the recovery is awaited, so
    // a key that arrives during it still leads to a second read.
    const isTooEarly = account.auth.status().signedIn && account.key() === null;
    await editing.recoverOnLaunch();
    if (!isTooEarly) return;
    // Without a network, the account's folder is not known yet, and no change of account follows once it is.
    const job = core.tick.add("account-edits", () => {
      // Polls until the key is there, then removes itself before recovering, so that the next tick
      // doesn't start another recovery. The window hears "runs-read" once the runs are in.
      if (account.key() === null) return;
      core.tick.remove(job);
      void editing.recoverOnLaunch().then(() => core.send("editing:event", { type: "runs-read" }));
    });
  });
  return {
    lane: editing,
    audit,
    jobs: { ...jobFiles, runner: jobs },
    operator,
    exports,
    studio: calls,
    studioOffered: studioAvailability.isOffered,
  };
}

/** What the team is working on, with a Stop. */
function showVideoWork(
  { cards }: Core,
  { line, info }: { line: string | null; info: WorkInfo | null },
  stop: (runId: string) => void,
): void {
  // Without an item or a run there is nothing to show or to stop, so the old entry is taken away.
  const item = progressItem(line, info);
  if (!item || !info) return cards.clearWork(WORK);
  cards.showWork(WORK, item, (id) => {
    // The entry can report other ids, too; only the Stop button's ends the run.
    if (id === STOP) stop(info.runId);
  });
}

/** The lane is built after the runner that asks it. */
function storyNeeds(lane: () => EditingLane | null): RunnerDeps["laneNeeds"] {
  // Makes one answer function for each kind of story need. `lane` is called when a need arrives,
  // not when the table is built, and until the lane exists the answer is `undefined`.
  const answers = STORY_NEEDS.map((kind): [typeof kind, AnswerNeed] => [
    kind,
    async (need, context) => lane()?.answerStoryNeed(kind, need, context),
  ]);
  return Object.fromEntries(answers);
}

/** Offers the file panel, too, where the right recording may not be among the options. */
async function chooseMedia(cards: Core["cards"], { text, options, picker }: LocateQuestion) {
  const other = { id: "picker", label: "Choose Another…" };
  const choice = await choose(cards, { text, options: picker ? [...options, other] : options });
  // The extra button becomes the word "picker", which tells the caller to open the file panel.
  // Another choice, or none, is passed on as it came.
  return choice?.id === other.id ? "picker" : choice;
}

async function pickRecording(
  { showPicker }: FilePanels,
  { at }: PickerRequest,
  problem: string | undefined,
) {
  // After a failed pick the panel opens again with the reason in its title. With the problem "It
  // has no sound." the title reads "It has no sound. Choose another one." On the first try
  // `problem` is undefined, and so is the title.
  const title = problem && `${problem} Choose another one.`;
  const options = { ...pickerOptions("recording", title), defaultPath: at };
  const { canceled, filePaths, yielded } = await showPicker(options, { yields: true });
  // An empty list gives `undefined` here, which the last line treats like a cancelled panel.
  const [file] = filePaths;
  if (yielded) return "moved-on" as const;
  return canceled || !file ? ("cancelled" as const) : { file };
}
