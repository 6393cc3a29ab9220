/**
 * NAME     ov: the general surface of the main window and the overlays
 * PURPOSE  Everything without a surface of its own: settings, account, window, sound, notes,
 *          knowledge, the overlays.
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
  maybeWhole,
  number,
  record,
  texts,
  yes,
} from "../coerce.ts";
import { isReceivable, type ReceiveChannel } from "../receive-channels.ts";
import type { Bound } from "../wire.ts";

/**
 * What the caller supplies because it cannot come from `bound`. The interface is not exported:
 * `createMainSurfaces` takes its type from the second parameter of `createOv`, so a field added
 * here must also be supplied by whoever calls that function.
 */
interface Given {
  platform: "darwin" | "win32";
  /**
   * Returns a dropped file's path. Throws or returns an empty string for a file that is not on
   * disk.
   */
  pathOfFile: (file: File) => string;
}

/**
 * Builds one flat object: the members written here, then those of six helpers, each called once
 * with the same `bound`. A later spread silently replaces an earlier member of the same name, so a
 * name must be unique across all the helpers and not only within its own. The members `platform`,
 * `on` and `pathForFile` come first and would lose such a clash.
 */
export function createOv(bound: Bound, { platform, pathOfFile }: Given) {
  return {
    platform,
    /**
     * The listener receives only the payload. Subscribing to a channel that is not for pages does
     * nothing.
     */
    on<C extends ReceiveChannel>(channel: C, listener: (payload: PayloadOf<C>) => void): void {
      // The type of `channel` binds only callers that are type-checked, so both arguments are
      // tested again at run time. `isReceivable` accepts a string whose entry in `PUSHES` has a
      // member beginning with "ov.on"; renaming such a member there therefore also changes what
      // can be subscribed to here. Nothing is returned, so the caller gets no handle for ending
      // the subscription.
      if (isReceivable(channel) && typeof listener === "function") bound.listen(channel, listener);
    },
    /**
     * Reports the path to the main process before returning it, so that the next request may use
     * it.
     */
    pathForFile(file: File): string {
      // Stays empty if `pathOfFile` throws, so a throw and an empty result look the same to the
      // code below and to the page.
      let path = "";
      try {
        path = pathOfFile(file);
      } catch {
        // not a file, or not on disk
      }
      // An empty path is falsy and is not reported. For example, a file at "/tmp/a.pdf" sends that
      // path on "files:issue" and then returns it, while a file that makes `pathOfFile` throw
      // sends nothing and returns "".
      if (path) bound.send("files:issue", path);
      // The caller must check for an empty string, since no error reaches it.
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
function app({ invokes, sends }: Bound) {
  // Each member is made from a channel and one converter for each argument, in argument order:
  // `settingsSet` puts its first argument through `anyRecord` and its second through
  // `maybeNumber`. `keysSet` and `keybindingsSet` convert a whole record entry by entry and keep
  // the property names. With `{ a: null, b: "k" }`, `keysSet` leaves `a` as null and passes "k"
  // through `id`. An undefined value also goes through `id`, so it is not taken for null.
  // `keybindingsSet` has no such exception for null.
  return {
    settingsGet: invokes("prefs:get"),
    settingsSet: invokes("prefs:set", anyRecord, maybeNumber),
    keysStatus: invokes("keys:status"),
    /** only null removes a key */
    keysSet: invokes("keys:set", (keys) =>
      Object.fromEntries(
        Object.entries(anyRecord(keys)).map(([provider, key]) => [
          provider,
          key === null ? null : id(key),
        ]),
      ),
    ),
    keybindingsGet: invokes("keybindings:get"),
    keybindingsSet: invokes("keybindings:set", (bindings) =>
      Object.fromEntries(
        Object.entries(anyRecord(bindings)).map(([action, keys]) => [action, id(keys)]),
      ),
    ),
    modelsCatalogue: invokes("models:catalogue"),
    vaultKeptRow: invokes("vault:kept-row"),
    vaultKeptBring: invokes("vault:kept-bring"),
    vaultKeptNotNow: invokes("vault:kept-not-now"),

    authStatus: invokes("auth:status"),
    authAvailability: invokes("auth:availability"),
    authSignIn: invokes("auth:sign-in"),
    authCancelSignIn: invokes("auth:cancel-sign-in"),
    authEmailStart: invokes("auth:email-start", line),
    authEmailVerify: invokes("auth:email-verify", line, id),
    authSignOut: invokes("auth:sign-out"),
    authUpdateEmails: invokes("auth:update-emails", yes),
    authDeleteAccount: invokes("auth:delete-account"),
    authUsage: invokes("auth:usage"),

    updateState: invokes("update:state"),
    updateCheck: invokes("update:check"),
    updateDownload: invokes("update:download"),
    updateInstall: invokes("update:install"),
    updateRunRequired: invokes("update:run-required"),

    platformInfo: invokes("host:info"),
    permStatus: invokes("perm:status"),
    permRequest: invokes("perm:request", id),
    permOpenSettings: invokes("perm:open-settings", id),
    hostLoginItem: invokes("host:login-item"),
    loginItemSet: invokes("host:login-item:set", yes),
    hostLoginItemOpen: invokes("host:login-item:open"),
    onboardingPainted: sends("onboarding:painted"),
    onboardingArmKeys: invokes("onboarding:arm-keys"),
    onboardingFinish: invokes("onboarding:finish"),
    onboardingDrawDemo: invokes("onboarding:draw-demo", record({ rect: asIs })),
    clipboardWrite: invokes("clipboard:write-text", longText),
    requestFocus: invokes("window:request-focus"),
    releaseFocus: invokes("window:release-focus"),
    sideSet: invokes("window:side", yes),
    askBoxShown: sends("window:ask-box", yes),
    quit: sends("window:quit"),
    editsSaved: sends("window:edits-saved"),
    openExternal: sends("open-external", line),
  };
}

/** The page's capture, speech input and dictation. */
function sound({ invokes, sends }: Bound) {
  // Shared by adding and removing a vocabulary word, so that both send the word converted in the
  // same way. The snippet members do likewise by using `line` for `trigger` in both directions.
  const term = record({ term: line });
  // The audio frames and `holdFailed` are made with `sends`, and the remaining members with
  // `invokes`. Some members do not mirror their channel, such as `captureState` on "listen:state"
  // and `sttStatus` on "speech:status", so search by the channel string when tracing a call.
  return {
    micFrame: sends("audio:mic", asIs),
    systemFrame: sends("audio:system", asIs),
    holdFrame: sends("audio:hold", asIs, asIs),
    /** The microphone of that hold could not be opened, or was disconnected. */
    holdFailed: sends("audio:hold-failed", asIs),
    audioFarSide: invokes("audio:far-side"),
    audioFarSideArm: invokes("audio:far-side-arm"),
    captureState: invokes("listen:state"),
    listenToggle: invokes("listen:toggle", yes),
    lastWords: invokes("listen:last-words"),
    sttStatus: invokes("speech:status"),
    dictationStart: invokes("dictation:start"),
    dictationStop: invokes("dictation:stop"),
    dictationPerfStats: invokes("dictation:perf-stats"),
    dictationVocabulary: invokes("dictation:vocabulary"),
    dictationAddVocab: invokes("dictation:add-vocab", term),
    dictationRemoveVocab: invokes("dictation:remove-vocab", term),
    dictationSnippets: invokes("dictation:snippets"),
    dictationAddSnippet: invokes(
      "dictation:add-snippet",
      record({ trigger: line, expansion: longText }),
    ),
    dictationRemoveSnippet: invokes("dictation:remove-snippet", record({ trigger: line })),
    trainingStatus: invokes("training:status"),
    trainingPrereqs: invokes("training:prereqs"),
    trainingRun: invokes("training:run"),
    trainingWipe: invokes("training:wipe"),
  };
}

/** Meeting notes, their transcript and saved discussions. */
function notes({ invokes }: Bound) {
  // `maybeText` has to be called to obtain a converter, with or without a limit, whereas `line`,
  // `id` and `maybeWhole` are passed as they are. Passing `maybeText` uncalled would produce a
  // function in place of the text. In `meetingAsk` both optional texts are given an explicit
  // limit; `ntRenameSpeaker` uses the default.
  return {
    notesGet: invokes("notes:get"),
    notesSet: invokes("notes:set", longText, number),
    recapNow: invokes("notes:recap-now"),
    notesResumeNext: invokes("notes:resume-next"),
    meetingAsk: invokes(
      "meeting:ask",
      record({
        question: longText,
        summary: maybeText(4_194_304),
        thoughts: maybeText(4_194_304),
      }),
    ),
    meetingStatus: invokes("meeting:status"),
    meetingSet: invokes("meeting:set", longText),
    meetingClear: invokes("meeting:clear"),
    sessionList: invokes("session:list", maybeWhole),
    sessionLoad: invokes("session:load", id),
    sessionSave: invokes("session:save", asIs),
    sessionDelete: invokes("session:delete", id),
    sessionEpoch: invokes("session:epoch"),
    ntTranscriptGet: invokes("speech:history"),
    ntRenameSpeaker: invokes("session:rename-speaker", id, line, line, maybeText()),
    ntDismissName: invokes("session:dismiss-name", id, line),
    speechEditTurn: invokes("speech:edit-turn", number, id, longText),
    speechClear: invokes("speech:clear"),
    speechRestore: invokes("speech:restore", id),
    commitmentsOpen: invokes("commitments:open", asIs),
  };
}

/** The calendar, the user's folders, projects and skills. */
function knowledge({ invokes }: Bound) {
  // Channel strings are not spelled uniformly ("knowledge:setPath" but "persona:save-form"), so
  // copy them exactly. `projectsActivate` uses `idOrNull` and so accepts null in place of a
  // project, unlike the other project members, which use `id`. Both arguments of
  // `projectsRemoveFile` go through the same converter, so their order matters and a swapped pair
  // would not show up here.
  return {
    calendarStatus: invokes("calendar:status"),
    calendarCurrent: invokes("calendar:current"),
    calendarRequestAccess: invokes("calendar:request-access"),
    calendarOpenAccess: invokes("calendar:open-access"),
    knowledgeStatus: invokes("knowledge:status"),
    knowledgeOpen: invokes("knowledge:open"),
    knowledgeBrowse: invokes("knowledge:browse", maybeText()),
    knowledgeSetPath: invokes("knowledge:setPath", line),
    knowledgeReload: invokes("knowledge:reload"),
    personaStatus: invokes("persona:status"),
    personaOpen: invokes("persona:open"),
    personaBrowse: invokes("persona:browse", maybeText()),
    personaSetPath: invokes("persona:setPath", line),
    personaReload: invokes("persona:reload"),
    personaForm: invokes("persona:form"),
    personaSaveForm: invokes("persona:save-form", anyRecord),
    projectsList: invokes("projects:list"),
    projectsCreate: invokes("projects:create", record({ name: line })),
    projectsUpdate: invokes("projects:update", id, anyRecord),
    projectsDelete: invokes("projects:delete", id),
    projectsActivate: invokes("projects:activate", idOrNull),
    projectsFiles: invokes("projects:files", id),
    projectsPickFiles: invokes("projects:pick-files"),
    projectsAddFiles: invokes("projects:add-files", id, texts),
    projectsRemoveFile: invokes("projects:remove-file", id, id),
    skillsList: invokes("skills:list", asIs),
    skillsGet: invokes("skills:get", id),
    skillsSearch: invokes("skills:search", line, maybeNumber),
    skillsImport: invokes("skills:import", record({ markdown: longText, fileName: line })),
    skillsRemove: invokes("skills:remove", id),
    skillsRestore: invokes("skills:restore"),
    skillsSetActive: invokes("skills:set-active", texts),
    skillsLint: invokes("skills:lint", longText),
    skillsPackage: invokes("skills:package", line),
    skillsScaffold: invokes("skills:scaffold", line, longText, line),
    appSkillsList: invokes("appSkills:list"),
    appSkillsSave: invokes("appSkills:save", anyRecord),
    appSkillsDelete: invokes("appSkills:delete", id),
  };
}

/** Typed and spoken turns, and guidance in other apps. */
function talk({ invokes, sends }: Bound) {
  // For a call that needs only the session's id. `moxelSessionExportRecording` also carries
  // `format`, so it builds its own record.
  const session = record({ sessionId: id });
  // Members built with `record` take one object with named fields, not separate arguments:
  // `agentTell({ message, kind })`. `answerAsk` goes out through `sends`, while `agentTell` uses
  // `invokes`.
  return {
    answerAsk: sends("answer:ask", record({ feature: maybeText(), text: longText })),
    attachedList: invokes("attached:list"),
    attachedRemove: sends("attached:remove", id),
    askTyping: sends("answer:typing", yes),
    cancel: sends("cancel"),
    talkStatus: invokes("talk:status"),
    moxelTranscribe: invokes("voice:moxel-transcribe", record({ pcm: asIs })),
    agentTell: invokes("agent:tell", record({ message: longText, kind: maybeText() })),
    agentKeyWords: invokes("agent:key-words"),
    agentNotchCard: invokes("agent:notch-card", record({ name: id, actions: asIs, plan: asIs })),
    agentNotchCardClear: invokes("agent:notch-card-clear", maybeText()),
    moxelRefreshTarget: invokes("moxel:refresh-target", asIs),
    moxelLearnedSkills: invokes("moxel:learned-skills"),
    moxelPacingContext: invokes(
      "moxel:pacing-context",
      record({ goal: maybeText(), app: maybeText() }),
    ),
    moxelPacingProfile: invokes("moxel:pacing-profile"),
    moxelRecordingsList: invokes("moxel:recordings:list"),
    moxelRecordingsLoad: invokes("moxel:recordings:load", record({ file: line })),
    moxelSessionStart: invokes("moxel:session:start", asIs),
    moxelSessionUndo: invokes("moxel:session:undo", asIs),
    moxelSessionEnd: invokes("moxel:session:end", asIs),
    moxelSessionPause: invokes("moxel:session:pause", asIs),
    moxelSessionResume: invokes("moxel:session:resume", asIs),
    moxelSessionList: invokes("moxel:session:list"),
    moxelSessionReplayLog: invokes("moxel:session:replay-log", session),
    moxelSessionExportRecording: invokes(
      "moxel:session:export-recording",
      record({ sessionId: id, format: maybeText() }),
    ),
    moxelWorkflowStart: invokes("moxel:workflow-start", asIs),
    moxelWorkflowObserve: invokes("moxel:workflow-observe", asIs),
    moxelWorkflowConfirm: invokes("moxel:workflow-confirm", asIs),
    moxelWorkflowState: invokes("moxel:workflow-state", asIs),
    moxelWorkflowEnd: invokes("moxel:workflow-end", asIs),
  };
}

/** What the main window hands to the overlays, and what they report. */
function overlay({ invokes, sends }: Bound) {
  // Holds a converter for each field and is not a converter itself, so it must be wrapped in
  // `record`. Both lists below use it, and a change here alters both reports.
  const area = { x: number, y: number, w: number, h: number };
  // The shorthand `id` makes the imported converter the rule for a field of the same name. Each
  // box thus has an id as well as its position and size.
  const boxes = listOf(record({ id, ...area }));
  // The same rectangle without an id, for `reportPainted`.
  const rects = listOf(record(area));
  // Only `getCursor` uses `invokes`; the rest are sent. `overlayActionAck` returns the token of an
  // `ActionBefore`, and the page itself must keep to one answer for each token, since no state is
  // held here. In `overlaySayAnswer`, `nonce` and `id` are separate fields that share one
  // converter.
  return {
    moxelOverlayGreet: sends("moxel:overlay:greet", asIs),
    moxelOverlayClear: sends("moxel:overlay:clear"),
    moxelDrawStart: sends("moxel:draw:start"),
    overlayClickthrough: sends("overlay:clickthrough", yes),

    getCursor: invokes("moxel:cursor-position"),
    teamWelcomeResult: sends(
      "moxel:team-welcome-result",
      record({ token: asIs, started: yes, why: maybeText() }),
    ),
    overlayPointerSolid: sends("overlay:pointer-solid", yes),
    overlayWalkStep: sends("overlay:walk-step", asIs),
    reportCtlBounds: sends("overlay:ctl-bounds", boxes),
    cursorIdle: sends("overlay:cursor-idle", asIs),
    reportPainted: sends("overlay:painted", rects),
    overlayActionAck: sends("overlay:action-ack", record({ token: asIs })),
    overlayNarrate: sends("overlay:narrate", asIs),
    sayShown: sends("overlay:say-shown", asIs),
    overlaySayAnswer: sends("overlay:say-answer", record({ nonce: id, id, via: maybeText() })),
    overlaySayDismiss: sends("overlay:say-dismiss", record({ nonce: id })),
    boardClosed: sends("overlay:board-closed", record({ why: id })),
    overlayRegion: sends("overlay:region", record({ points: asIs, strokes: asIs, mode: id })),
    overlayDrawCancelled: sends("overlay:draw-cancelled"),
  };
}

/**
 * Turns a converter for one item into a converter for a list. `map` also passes the index and the
 * array, so `check` should take a single parameter: an optional second one would receive the
 * index.
 */
function listOf<T>(check: (value: unknown) => T): (value: unknown) => T[] {
  // A value that is not an array becomes an empty list instead of an error. The cut comes before
  // the conversion, which limits the work: of 1,500 items, the first 1,000 are converted in order
  // and the other 500 are dropped without notice. If `check` throws for one item, the whole list
  // fails.
  return (value) => (Array.isArray(value) ? value.slice(0, 1_000).map(check) : []);
}
