/**
 * NAME     boot: starts the main window's page
 * PURPOSE  Starts the modules in order. One that throws disables only its own feature.
 * SCOPE    loaded by index.html; add a new module's start function to the list
 */
import { startHoldMic } from "#page/capture/hold-mic.ts";
import { createLog } from "#page/lib/common/log.ts";
import { Claims } from "#page/lib/words/claims.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { startAccount } from "./account/index.ts";
import { startTooltips } from "./controls/tooltips.ts";
import { startConversation } from "./conversation.ts";
import { byId } from "./elements.ts";
import { startFirstRun } from "./first-run.ts";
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
