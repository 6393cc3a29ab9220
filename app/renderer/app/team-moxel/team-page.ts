/**
 * NAME     team-page: the page on which Team Moxel acts out what the app is doing
 * PURPOSE  The office is made when the page is first shown, and moves only while it is on screen.
 * SCOPE    teamWorldShow for the Settings window; teamFeed and showRecording for what happens in the app
 */
import type { AgentRun } from "#bridge/types/agent-run.ts";
import type { ListenPush } from "#bridge/types/speech.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { TeamWorldFeed } from "#page/lib/team-world/feed.ts";
import { type Hq, TeamWorldView } from "#page/lib/team-world/view/index.ts";
import { VideoDesk } from "#page/lib/video-lane/desk.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { showStatus } from "../status.ts";
import { onAccountChange } from "../account/account-change.ts";
import { createOfficeQueue } from "./office-queue.ts";
import { VT_TOLD, vtError } from "./video-edits/errors.ts";

const TICK_MS = 1000;
const NOT_OPENED = "The office can’t be shown just now. Come back to this page to try again.";

const queue = createOfficeQueue();
let teamWorld: Hq | null = null;
let isShown = false;
let videoDesk: VideoDesk | null = null;

export const teamFeed = TeamWorldFeed.create(queue, {
  life: () => pageState.settings?.moxelLife === true,
});

export function startTeamFeed(): void {
  const { ov } = window;
  ov.on("agent:run", showRun);
  const desk = (videoDesk = new VideoDesk({
    editing: window.editing,
    jobs: window.jobs,
    feed: teamFeed,
  }));
  ov.on("editing:event", (event) => desk.editingEvent(event));
  ov.on("jobs:event", (event) => {
    teamFeed.job(event);
    desk.jobEvent(event);
  });
  void desk.seed();
  onAccountChange(() => {
    // Titles name the previous account's meetings, tasks and recordings.
    queue.clear();
    teamFeed.forget();
    void desk.seed();
  });
  setInterval(() => teamFeed.tick(), TICK_MS);
}

/** Called whenever another page is shown, and when the window opens or closes. */
export function teamWorldShow(on: boolean): void {
  isShown = on;
  if (teamWorld) teamWorld.setActive(on);
  // The office takes a while to make, so the page itself is painted first.
  else if (on) requestAnimationFrame(() => setTimeout(openIfShown));
}

function openIfShown(): void {
  if (!isShown) return;
  teamWorld ??= attempt(openOffice) ?? null;
  if (!teamWorld) byId("team-wait").textContent = NOT_OPENED;
  teamWorld?.setActive(true);
}

function openOffice(): Hq {
  const isPackaged = document.body.dataset["packaged"] === "true";
  const office = TeamWorldView.mount(byId("team-world-host"), {
    onAction: carryOut,
    look: async () => (await window.ov.settingsGet()).moxelLook,
    ...(!isPackaged && { onSample: (api) => TeamWorldView.runSampleScan(api) }),
  });
  queue.open(office);
  return office;
}

async function carryOut(...action: Parameters<VideoDesk["action"]>): Promise<boolean> {
  const answer = await videoDesk?.action(...action);
  const { ok = false, error } = answer ?? {};
  if (!ok && !VT_TOLD.has(error)) showStatus(vtError(error), { kind: "error" });
  return ok;
}

function showRun({ id: key, title: task, steps, done, end }: AgentRun): void {
  if (end) return teamFeed.agent({ phase: "done", key, ok: end === "done", reason: end });
  teamFeed.agent({ phase: "running", key, task, steps });
  teamFeed.agent({ phase: "step", key, done });
}

/** Told at every change of the recording. The calendar names the meeting a moment later. */
export async function showRecording(state: ListenPush): Promise<void> {
  teamFeed.recording(state.active);
  if (!state.active) {
    if (state.wipe) teamFeed.summaryReady(false); // the start did not work out
    return;
  }
  const { meeting } = await window.ov.calendarCurrent();
  if (meeting) teamFeed.recordingTitle(meeting.title);
}
