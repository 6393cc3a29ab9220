/**
 * NAME     video: channels of video jobs, the editing lane, the Edit Studio and the export page
 * PURPOSE  Nothing starts unless the user has approved at least the credits shown.
 * SCOPE    merged into `#bridge/channels.ts`
 */
import type { StudioStep } from "#page/lib/common/studio-words.ts";
import { request, toExport, toMain, toStudio } from "./kinds.ts";

/**
 * Intersected into larger payloads, so `RunId & { yes: boolean }` is one flat object such as `{
 * runId: "r1", yes: true }`, not a nested one. The bridge's `record` coercers build the same flat
 * shape, so a field added here also has to be named there or it is dropped on the way.
 */
interface RunId {
  /**
   * Present in each payload that `createEditing` builds for a run, but possibly empty: the `id`
   * coercer cuts text at 512 characters, turns the number 7 into "7", and turns a missing value
   * into "".
   */
  runId: string;
}

/**
 * Each key is the channel name that the bridge members pass to `invoke` or `invokes`, and the
 * string argument is the member's path on the page, so "jobs.start" is `start` in `createJobs`.
 * Renaming a channel means changing both places. The type arguments vanish at run time and check
 * nothing there; the shape is enforced by the coercers in the surfaces. Approval has two layouts:
 * `jobs:start` nests it under `approve`, while `jobs:budget-answer` carries `via` and `credits`
 * beside `jobId`. The `studio:` entries also pass "studio", which the jobs and editing entries
 * leave out.
 */
export const videoChannels = {
  "jobs:plan-video": request<[plan: unknown]>("jobs.planVideo"),
  "jobs:start":
    request<[{ jobId: string; approve: { via?: string; credits?: number } }]>("jobs.start"),
  "jobs:resume": request<[{ jobId: string; via?: string }]>("jobs.resume"),
  "jobs:stop": request<[jobId: string]>("jobs.stop"),
  "jobs:budget-answer":
    request<[answer: { jobId: string; approved: boolean; via?: string; credits?: number }]>(
      "jobs.budgetAnswer",
    ),
  "jobs:confirm-answer":
    request<[answer: { jobId: string; askId: string; approved: boolean; via?: string }]>(
      "jobs.confirmAnswer",
    ),
  "jobs:status": request<[jobId: string]>("jobs.status"),
  "jobs:open-result": request<[{ jobId: string; path?: string }]>("jobs.openResult"),
  "jobs:pick-recording": request("jobs.pickRecording"),
  "jobs:pick-folder": request("jobs.pickFolder"),
  "jobs:pick-music": request("jobs.pickMusic"),
  "jobs:pick-cameras": request("jobs.pickCameras"),
  "jobs:styles": request("jobs.styles"),
  "jobs:learn-style": request<[{ name?: string; via?: string }]>("jobs.learnStyle"),
  "jobs:remove-style": request<[id: string]>("jobs.removeStyle"),

  "editing:list": request("editing.list"),
  "editing:status": request<[RunId]>("editing.status"),
  "editing:request": request<[{ words: string }]>("editing.request"),
  "editing:stop": request<[RunId]>("editing.stop"),
  "editing:resume": request<[RunId]>("editing.resume"),
  "editing:budget-answer": request<[RunId & { yes: boolean }]>("editing.budgetAnswer"),
  "editing:open-movie": request<[RunId]>("editing.openMovie"),
  "editing:open-project": request<[RunId]>("editing.openProject"),
  "editing:open-editor": request<[RunId]>("editing.openEditor"),
  "editing:revise": request<[RunId & { words: string }]>("editing.revise"),
  "editing:audit": request<[RunId]>("editing.audit"),
  "editing:transcript": request<[RunId]>("editing.transcript"),
  "editing:apply-ops": request<[RunId & { ops: unknown; base: unknown }]>("editing.applyOps"),
  "editing:story-board": request<[RunId]>("editing.storyBoard"),
  "editing:story-ops": request<[RunId & { ops: unknown }]>("editing.storyOps"),
  "editing:story-thumbs": request<[RunId & { shots: unknown }]>("editing.storyThumbs"),
  "editing:story-approve": request<[RunId & { hash: string }]>("editing.storyApprove"),
  "editing:story-decline": request<[RunId]>("editing.storyDecline"),
  "editing:broll-view": request<[RunId]>("editing.brollView"),
  "editing:broll-answer":
    request<[RunId & { hash: string; accept: unknown }]>("editing.brollAnswer"),
  "editing:operator-prepare": request<[{ offerId: string }]>("editing.operatorPrepare"),
  "editing:operator-started":
    request<[{ offerId: string; sessionId: string }]>("editing.operatorStarted"),
  "editing:operator-ended": request<
    [
      {
        /**
         * The same id that arrived with the `editing:operator-offer` push. It links the offer to
         * the prepare, started and ended requests, and an `editing:operator-stop` push can name it
         * too.
         */
        offerId: string;
        sessionId: string | null;
        /**
         * Free text, not a fixed set of words: the bridge only caps it at 4,096 characters, so an
         * unknown outcome passes through unchanged.
         */
        outcome: string;
        /**
         * Left out of the payload when the page gives no string, because `record` omits fields
         * that coerce to undefined. An empty string is kept.
         */
        reason?: string;
        via?: string;
      },
    ]
  >("editing.operatorEnded"),
  "editing:studio-gate": request("editing.studioGate"),

  "studio:state": request("studio.state", "studio"),
  "studio:set": request<[{ path: unknown; value: unknown }]>("studio.set", "studio"),
  "studio:preset": request<[{ id: unknown }]>("studio.preset", "studio"),
  "studio:price": request("studio.price", "studio"),
  "studio:pick": request<[{ kind: unknown }]>("studio.pick", "studio"),
  "studio:stills": request("studio.stills", "studio"),
  "studio:logo": request("studio.logo", "studio"),
  "studio:save-default": request("studio.saveDefault", "studio"),
  "studio:save-preset": request<[{ name: unknown }]>("studio.savePreset", "studio"),
  "studio:delete-preset": request<[{ id: unknown }]>("studio.deletePreset", "studio"),
  "studio:cancel": request("studio.cancel", "studio"),
  "studio:skin-retry": request<[{ what: unknown }]>("studio.skinRetry", "studio"),
  "studio:choose": request<[{ id: unknown }]>("studio.choose", "studio"),
  "studio:open-final-cut": request("studio.openInFinalCut", "studio"),
  "studio:export": request<[options: unknown]>("studio.exportMovie", "studio"),
  "studio:export-cancel": request("studio.exportCancel", "studio"),
  "studio:export-reveal": request("studio.exportReveal", "studio"),
  "studio:export-dismiss": request("studio.exportDismiss", "studio"),
  "studio:ask": request<[{ words: unknown }]>("studio.ask", "studio"),
  "studio:bed": request("studio.bed", "studio"),
  "studio:edit": request<[edit: unknown]>("studio.edit", "studio"),
  "studio:undo": request("studio.undo", "studio"),
  "studio:redo": request("studio.redo", "studio"),
};

/**
 * The wrapper picks the receiving page: `toMain`, `toStudio` or `toExport`. An operator stop may
 * arrive with undefined instead of an offer, so a listener has to test the payload before it reads
 * `offerId`. `studio:state-changed` carries no data, so its listener learns the new state only
 * through a `studio:state` request.
 */
export const videoPushes = {
  "jobs:event": toMain(),
  "editing:event": toMain(),
  "editing:operator-offer": toMain<{ offerId: string; task: unknown; plan: unknown }>(),
  "editing:operator-stop": toMain<{ offerId: string } | undefined>(),
  /** Tells the page to request the state again. */
  "studio:state-changed": toStudio<void>("studio.onChanged"),
  /** The user has asked Moxel for what one of the window's buttons does. */
  "studio:step": toStudio<StudioStep>("studio.onStep"),
  /** One end of a message channel. Only the first port is accepted. */
  "render-engine:port": toExport<void>("renderEngineBridge"),
};
