/**
 * NAME     boot: starts the main window's page
 * PURPOSE  Starts the modules in order. One that throws disables only its own feature.
 * SCOPE    loaded by index.html; add a new module's start function to the list
 */
import { startHoldMic } from "#page/capture/hold-mic.ts";
import { createLog } from "#page/lib/common/log.ts";
import { TeamWelcomeRow } from "#page/lib/moxel/team-welcome/team-welcome-row.ts";
import { Claims } from "#page/lib/words/claims.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { startAccount } from "./account/index.ts";
import { startDoIt } from "./agent-plans/do-it.ts";
import { agentFlow, startAgentPlans } from "./agent-plans/plan-flow.ts";
import { completeRows } from "./controls/rows.ts";
import { startTooltips } from "./controls/tooltips.ts";
import { startConversation } from "./conversation.ts";
import { startDocumentDrop } from "./document-drop.ts";
import { byId } from "./elements.ts";
import { startKnowledge } from "./knowledge/index.ts";
import { bindMeetingContext } from "./knowledge/meeting-context.ts";
import { startAutoSummary } from "./listeners/auto-summary.ts";
import { startCaptureState } from "./listeners/capture-state.ts";
import { startDictationPill } from "./listeners/dictation-pill.ts";
import { startMeetingTurns } from "./listeners/meeting-turns.ts";
import { startNativeChrome } from "./listeners/native-chrome.ts";
import { startTalkTurns } from "./listeners/talk-turn.ts";
import { startTypedAnswers } from "./listeners/typed-answer.ts";
import { startNotices } from "./listeners/notices.ts";
import { startListening } from "./listening/index.ts";
import { startUpdateRow } from "./listening/update-row.ts";
import { startNotes } from "./notes/index.ts";
import { startProjects } from "./projects/index.ts";
import { startConnectors } from "./settings-pages/calendar-row.ts";
import { bindFields } from "./settings-pages/fields.ts";
import { bindTraining } from "./settings-pages/fine-tuning.ts";
import { bindGeneral } from "./settings-pages/general.ts";
import { bindSkinPicker } from "./settings-pages/skin-picker.ts";
import { startKeptRow } from "./settings-pages/kept-row.ts";
import { bindPhoto } from "./settings-pages/profile.ts";
import { bindKeys } from "./settings-pages/provider.ts";
import { bindSwitches } from "./settings-pages/switches.ts";
import { bindVocabSnippet } from "./settings-pages/vocabulary.ts";
import { bindVoiceSettings } from "./settings-pages/voice-settings.ts";
import { bindVideoFolder, startStyleRow } from "./settings-pages/video.ts";
import { startSettingsWindow } from "./settings-window/index.ts";
import { showSettingsPage } from "./settings-window/pages.ts";
import { catchErrors, startUp } from "./startup.ts";
import { startStatus } from "./status.ts";
import { startTalkPage } from "./talk-page.ts";
import { startLaneReview } from "./team-moxel/lane-review.ts";
import { startTeamFeed } from "./team-moxel/team-page.ts";
import { wireVideoEdits } from "./team-moxel/video-edits/index.ts";
import { startVoice } from "./voice.ts";

const pieces: [name: string, start: () => void | Promise<void>][] = [
  ["errors", catchErrors],
  ["rows", completeRows],
  ["words", () => PlatformFace.apply(document, Claims)],
  ["status", startStatus],
  ["notices", startNotices],
  ["tooltips", startTooltips],
  ["voice settings", bindVoiceSettings],
  ["fields", bindFields],
  ["switches", bindSwitches],
  ["colour", () => bindSkinPicker(byId("moxel-skin"))],
  ["team welcome", () => void TeamWelcomeRow.wire(document, () => window.moxel.teamWelcome())],
  ["provider keys", bindKeys],
  ["photo", bindPhoto],
  ["video folder", bindVideoFolder],
  ["video style", startStyleRow],
  ["kept data", startKeptRow],
  ["learned words", bindVocabSnippet],
  ["fine-tuning", bindTraining],
  ["connectors", startConnectors],
  ["knowledge", startKnowledge],
  ["meeting context", bindMeetingContext],
  ["projects", startProjects],
  ["general", bindGeneral],
  ["startup", startUp],
  ["account", startAccount],
  ["voice", startVoice],
  ["hold microphone", () => startHoldMic()],
  ["notes", startNotes],
  ["team", startTeamFeed],
  ["video edits", () => wireVideoEdits(() => showSettingsPage("edits"))],
  ["capture state", startCaptureState],
  ["meeting turns", startMeetingTurns],
  ["auto summary", startAutoSummary],
  ["listening", startListening],
  ["dictation pill", startDictationPill],
  ["update row", startUpdateRow],
  ["conversation", startConversation],
  ["typed answers", startTypedAnswers],
  ["talk turns", startTalkTurns],
  ["talk page", () => startTalkPage(agentFlow)],
  ["document drop", startDocumentDrop],
  ["agent plans", startAgentPlans],
  ["lane review", startLaneReview],
  ["do it", startDoIt],
  ["native chrome", startNativeChrome],
  ["settings window", startSettingsWindow],
];

for (const [name, start] of pieces) {
  void (async () => start())().catch((error: unknown) =>
    createLog(name).error("did not start:", error),
  );
}
