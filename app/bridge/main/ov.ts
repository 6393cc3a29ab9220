/**
 * NAME     ov: the general surface of the main window, the overlays and the marking window
 * PURPOSE  everything without a surface of its own: settings, account, window, sound, notes, knowledge, the overlays
 * SCOPE    createOv; a member is named after its channel, area first
 */
import type { PayloadOf } from "../channels.ts";
import {
  anyRecord,
  asIs,
  id,
  idOrNull,
  line,
  longText,
  maybeNumber,
  maybeText,
  number,
  record,
  texts,
  yes,
} from "../coerce.ts";
import { isReceivable, type ReceiveChannel } from "../receive-channels.ts";
import type { Bound } from "../wire.ts";

interface Given {
  platform: "darwin" | "win32";
  /** Where a file that the person dropped lies on disk; throws or answers nothing when it lies nowhere. */
  pathOfFile: (file: File) => string;
}

export function createOv(bound: Bound, { platform, pathOfFile }: Given) {
  return {
    platform,
    /** The listener gets each push's payload alone. A channel that is not for pages subscribes nothing. */
    on<C extends ReceiveChannel>(channel: C, listener: (payload: PayloadOf<C>) => void): void {
      if (isReceivable(channel) && typeof listener === "function") bound.hear(channel, listener);
    },
    /** Reports the path before it answers, so that the next request may name it. */
    pathForFile(file: File): string {
      let path = "";
      try {
        path = pathOfFile(file);
      } catch {
        // no file, or none on disk
      }
      if (path) bound.tell("files:issue", path);
      return path;
    },
    ...app(bound),
    ...sound(bound),
    ...notes(bound),
    ...knowledge(bound),
    ...talk(bound),
    ...overlay(bound),
  };
}

/** Settings, account, updates, permissions, first run and the window. */
function app({ asks, tells }: Bound) {
  return {
    settingsGet: asks("prefs:get"),
    settingsSet: asks("prefs:set", anyRecord),
    keysStatus: asks("keys:status"),
    /** null removes a key, and nothing else does. */
    keysSet: asks("keys:set", (keys) =>
      Object.fromEntries(
        Object.entries(anyRecord(keys)).map(([provider, key]) => [
          provider,
          key === null ? null : id(key),
        ]),
      ),
    ),
    keybindingsGet: asks("keybindings:get"),
    keybindingsSet: asks("keybindings:set", (bindings) =>
      Object.fromEntries(
        Object.entries(anyRecord(bindings)).map(([action, keys]) => [action, id(keys)]),
      ),
    ),
    modelsCatalogue: asks("models:catalogue"),
    vaultKeptRow: asks("vault:kept-row"),
    vaultKeptBring: asks("vault:kept-bring"),
    vaultKeptNotNow: asks("vault:kept-not-now"),

    authStatus: asks("auth:status"),
    authAvailability: asks("auth:availability"),
    authSignIn: asks("auth:sign-in"),
    authCancelSignIn: asks("auth:cancel-sign-in"),
    authEmailStart: asks("auth:email-start", line),
    authEmailVerify: asks("auth:email-verify", line, id),
    authSignOut: asks("auth:sign-out"),
    authUpdateEmails: asks("auth:update-emails", yes),
    authDeleteAccount: asks("auth:delete-account"),
    authUsage: asks("auth:usage"),

    updateState: asks("update:state"),
    updateCheck: asks("update:check"),
    updateDownload: asks("update:download"),
    updateInstall: asks("update:install"),
    updateRunRequired: asks("update:run-required"),

    platformInfo: asks("host:info"),
    permStatus: asks("perm:status"),
    permRequest: asks("perm:request", id),
    permOpenSettings: asks("perm:open-settings", id),
    hostLoginItem: asks("host:login-item"),
    loginItemSet: asks("host:login-item:set", yes),
    hostLoginItemOpen: asks("host:login-item:open"),
    onboardingPainted: tells("onboarding:painted"),
    onboardingArmKeys: asks("onboarding:arm-keys"),
    onboardingFinish: asks("onboarding:finish"),
    onboardingDrawDemo: asks("onboarding:draw-demo", record({ rect: asIs })),
    clipboardWrite: asks("clipboard:write-text", longText),
    requestFocus: asks("window:request-focus"),
    releaseFocus: asks("window:release-focus"),
    sideSet: asks("window:side", yes),
    quit: tells("window:quit"),
    openExternal: tells("open-external", line),
  };
}

/** The page's capture, speech input and dictation. */
function sound({ asks, tells }: Bound) {
  const term = record({ term: line });
  return {
    micFrame: tells("audio:mic", asIs),
    systemFrame: tells("audio:system", asIs),
    holdFrame: tells("audio:hold", asIs, asIs),
    /** The microphone of that hold could not be opened, or was disconnected. */
    holdFailed: tells("audio:hold-failed", asIs),
    audioFarSide: asks("audio:far-side"),
    audioFarSideArm: asks("audio:far-side-arm"),
    captureState: asks("listen:state"),
    listenToggle: asks("listen:toggle"),
    sttStatus: asks("speech:status"),
    dictationStart: asks("dictation:start"),
    dictationStop: asks("dictation:stop"),
    dictationPerfStats: asks("dictation:perf-stats"),
    dictationVocabulary: asks("dictation:vocabulary"),
    dictationAddVocab: asks("dictation:add-vocab", term),
    dictationRemoveVocab: asks("dictation:remove-vocab", term),
    dictationSnippets: asks("dictation:snippets"),
    dictationAddSnippet: asks(
      "dictation:add-snippet",
      record({ trigger: line, expansion: longText }),
    ),
    dictationRemoveSnippet: asks("dictation:remove-snippet", record({ trigger: line })),
    trainingStatus: asks("training:status"),
    trainingPrereqs: asks("training:prereqs"),
    trainingRun: asks("training:run"),
    trainingWipe: asks("training:wipe"),
  };
}

/** Meeting notes, their transcript and saved discussions. */
function notes({ asks }: Bound) {
  return {
    notesGet: asks("notes:get"),
    notesSet: asks("notes:set", longText, number),
    autoRecapGet: asks("notes:auto-recap-get"),
    autoRecapClear: asks("notes:auto-recap-clear", number),
    recapNow: asks("notes:recap-now"),
    notesResumeNext: asks("notes:resume-next"),
    meetingAsk: asks(
      "meeting:ask",
      record({
        question: longText,
        summary: maybeText(4_194_304),
        thoughts: maybeText(4_194_304),
      }),
    ),
    meetingStatus: asks("meeting:status"),
    meetingSet: asks("meeting:set", longText),
    meetingClear: asks("meeting:clear"),
    sessionList: asks("session:list"),
    sessionLoad: asks("session:load", id),
    sessionSave: asks("session:save", asIs),
    sessionDelete: asks("session:delete", id),
    sessionEpoch: asks("session:epoch"),
    ntTranscriptGet: asks("speech:history"),
    ntRenameSpeaker: asks("speech:rename-speaker", line, line),
    speechEditTurn: asks("speech:edit-turn", number, id, longText),
    speechClear: asks("speech:clear"),
    commitmentsOpen: asks("commitments:open", asIs),
  };
}

/** The calendar, the user's folders, projects and skills. */
function knowledge({ asks }: Bound) {
  return {
    calendarStatus: asks("calendar:status"),
    calendarCurrent: asks("calendar:current"),
    calendarRequestAccess: asks("calendar:request-access"),
    calendarOpenAccess: asks("calendar:open-access"),
    knowledgeStatus: asks("knowledge:status"),
    knowledgeOpen: asks("knowledge:open"),
    knowledgeBrowse: asks("knowledge:browse", maybeText()),
    knowledgeSetPath: asks("knowledge:setPath", line),
    knowledgeReload: asks("knowledge:reload"),
    personaStatus: asks("persona:status"),
    personaOpen: asks("persona:open"),
    personaBrowse: asks("persona:browse", maybeText()),
    personaSetPath: asks("persona:setPath", line),
    personaReload: asks("persona:reload"),
    personaForm: asks("persona:form"),
    personaSaveForm: asks("persona:save-form", anyRecord),
    projectsList: asks("projects:list"),
    projectsCreate: asks("projects:create", record({ name: line })),
    projectsUpdate: asks("projects:update", id, anyRecord),
    projectsDelete: asks("projects:delete", id),
    projectsActivate: asks("projects:activate", idOrNull),
    projectsFiles: asks("projects:files", id),
    projectsPickFiles: asks("projects:pick-files"),
    projectsAddFiles: asks("projects:add-files", id, texts),
    projectsRemoveFile: asks("projects:remove-file", id, id),
    skillsList: asks("skills:list", asIs),
    skillsGet: asks("skills:get", id),
    skillsSearch: asks("skills:search", line, maybeNumber),
    skillsImport: asks("skills:import", record({ markdown: longText, fileName: line })),
    skillsRemove: asks("skills:remove", id),
    skillsSetActive: asks("skills:set-active", texts),
    skillsLint: asks("skills:lint", longText),
    skillsPackage: asks("skills:package", line),
    skillsScaffold: asks("skills:scaffold", line, longText, line),
    appSkillsList: asks("appSkills:list"),
    appSkillsSave: asks("appSkills:save", anyRecord),
    appSkillsDelete: asks("appSkills:delete", id),
  };
}

/** Typed and spoken turns, and guidance in other apps. */
function talk({ asks, tells }: Bound) {
  const session = record({ sessionId: id });
  return {
    answerAsk: tells(
      "answer:ask",
      record({ feature: maybeText(), text: longText, dropSessionId: maybeText() }),
    ),
    cancel: tells("cancel"),
    talkStatus: asks("talk:status"),
    moxelTranscribe: asks("voice:moxel-transcribe", record({ pcm: asIs })),
    agentTell: asks("agent:tell", record({ message: longText, kind: maybeText() })),
    agentKeyWords: asks("agent:key-words"),
    agentNotchCard: asks("agent:notch-card", record({ actions: asIs, plan: asIs })),
    agentNotchCardClear: asks("agent:notch-card-clear"),
    moxelRefreshTarget: asks("moxel:refresh-target", asIs),
    moxelLearnedSkills: asks("moxel:learned-skills"),
    moxelPacingContext: asks(
      "moxel:pacing-context",
      record({ goal: maybeText(), app: maybeText() }),
    ),
    moxelPacingProfile: asks("moxel:pacing-profile"),
    moxelRecordingsList: asks("moxel:recordings:list"),
    moxelRecordingsLoad: asks("moxel:recordings:load", record({ file: line })),
    moxelSessionStart: asks("moxel:session:start", asIs),
    moxelSessionUndo: asks("moxel:session:undo", asIs),
    moxelSessionEnd: asks("moxel:session:end", asIs),
    moxelSessionPause: asks("moxel:session:pause", asIs),
    moxelSessionResume: asks("moxel:session:resume", asIs),
    moxelSessionList: asks("moxel:session:list"),
    moxelSessionReplayLog: asks("moxel:session:replay-log", session),
    moxelSessionExportRecording: asks(
      "moxel:session:export-recording",
      record({ sessionId: id, format: maybeText() }),
    ),
    moxelWorkflowStart: asks("moxel:workflow-start", asIs),
    moxelWorkflowObserve: asks("moxel:workflow-observe", asIs),
    moxelWorkflowConfirm: asks("moxel:workflow-confirm", asIs),
    moxelWorkflowState: asks("moxel:workflow-state", asIs),
    moxelWorkflowEnd: asks("moxel:workflow-end", asIs),
  };
}

/** What the main window hands to the overlays, and what they and the marking window report. */
function overlay({ asks, tells }: Bound) {
  const area = { x: number, y: number, w: number, h: number };
  const boxes = listOf(record({ id, ...area }));
  const rects = listOf(record(area));
  return {
    moxelOverlayShow: tells("moxel:overlay:show", record({ beats: asIs, lane: maybeText() })),
    moxelOverlayGreet: tells("moxel:overlay:greet", asIs),
    moxelOverlayClear: tells("moxel:overlay:clear"),
    moxelDrawStart: tells("moxel:draw:start"),
    overlayClickthrough: tells("overlay:clickthrough", yes),

    getCursor: asks("moxel:cursor-position"),
    teamWelcomeResult: tells(
      "moxel:team-welcome-result",
      record({ token: asIs, started: yes, why: maybeText() }),
    ),
    overlayPointerSolid: tells("overlay:pointer-solid", yes),
    overlayWalkStep: tells("overlay:walk-step", asIs),
    reportCtlBounds: tells("overlay:ctl-bounds", boxes),
    reportPainted: tells("overlay:painted", rects),
    overlayActionAck: tells("overlay:action-ack", record({ token: asIs })),
    overlayNarrate: tells("overlay:narrate", asIs),
    sayShown: tells("overlay:say-shown", asIs),
    overlaySayAnswer: tells("overlay:say-answer", record({ nonce: id, id, via: maybeText() })),
    overlaySayDismiss: tells("overlay:say-dismiss", record({ nonce: id })),
    boardClosed: tells("overlay:board-closed", record({ why: id })),
    overlayRegion: tells("overlay:region", record({ points: asIs, strokes: asIs, mode: id })),
    overlayDrawCancelled: tells("overlay:draw-cancelled"),

    markRegion: tells("moxel:mark:region", record({ kind: (): "rect" => "rect", ...area })),
  };
}

function listOf<T>(check: (value: unknown) => T): (value: unknown) => T[] {
  return (value) => (Array.isArray(value) ? value.slice(0, 1_000).map(check) : []);
}
