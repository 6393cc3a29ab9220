/**
 * NAME     watch: follows the call's window during a recording
 * PURPOSE  Names far-side speakers that the two sound channels cannot tell apart.
 * SCOPE    startStage, for the live cues
 * NOTES    The lit tile is found on this computer. Only the roster and the captions are read by a model.
 */
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { type CaptionReader, parseCaptions } from "../captions.ts";
import type { Spend } from "../live-cues/spend.ts";
import { createModelRead, type ModelReadDeps } from "./model-read.ts";
import { TeamsStage } from "./teams-stage.ts";
import type { CallShot, StageCamera } from "./window-shot.ts";

const log = createLog("stage");

export const STAGE_TICK_MS = 2000;
const STAGE_PROBE_MS = 10_000;
const MAX_MISSES = 3;
export const CAPTION_INTERVAL_MS = 12_000;
const MAX_TOKENS = { captions: 500, roster: 400 };

export interface StageDeps extends ModelReadDeps {
  clock: Pick<Clock, "monotonic" | "after">;
  camera: StageCamera;
  isScreenLocked: () => boolean;
  /** Tells the user, once in a run, that the screen cannot be seen. */
  noticeScreenPermissionOnce: () => void;
}

interface Call {
  captions: CaptionReader;
  spend: Spend;
  /** Called before the first picture of the whole screen is sent. */
  screenUsed: () => void;
  /** A new roster has been read. */
  rosterRead: (stage: TeamsStage) => void;
}

export interface StageWatch {
  readonly stage: TeamsStage;
  readonly stopStage: () => void;
}

type GetShot = () => Promise<CallShot | null>;

export function startStage(deps: StageDeps, call: Call): StageWatch {
  const { clock, camera } = deps;
  const ended = new AbortController();
  const { signal } = ended;
  const stage = new TeamsStage({
    now: () => clock.monotonic(),
    listWindows: () => camera.windowTitles(),
  });
  let probeAt = -Infinity;
  let captionAt = -Infinity;
  const isReading = { roster: false, captions: false };
  let lastStageState = "";
  let endTick = (): void => {};

  async function stageTick(): Promise<void> {
    await look().catch((error: unknown) => log.debug("a look at the call failed:", error));
    if (signal.aborted) return;
    noteState();
    endTick = clock.after(STAGE_TICK_MS, () => void stageTick());
  }

  async function look(): Promise<void> {
    // A locked screen gives blank pictures too, and what is known of the call still holds afterwards.
    if (deps.isScreenLocked()) return;
    if (clock.monotonic() - probeAt >= STAGE_PROBE_MS) {
      probeAt = clock.monotonic();
      const wasGone = stage.missStreak >= MAX_MISSES;
      const isPresent = await stage.probeTeams();
      if (signal.aborted) return;
      if (!isPresent && stage.missStreak >= MAX_MISSES) stage.markBlind();
      // Starting over renews the budget of roster reads, so a picture that stands still must not do it.
      if (isPresent && stage.mode === "blind" && wasGone) stage.reset();
      else if (isPresent) stage.resume();
      if (isPresent && stage.needsPlacement) {
        const placement = await camera.callPlacement();
        if (signal.aborted) return;
        if (placement) stage.placeRoster(placement);
      }
    }
    if (!canSee()) return;
    const frame = await camera.frame();
    if (signal.aborted) return;
    if (frame) {
      stage.ingest(frame);
      // On a Mac a refused permission gives blank pictures, not an error.
      if (stage.mode === "denied") deps.noticeScreenPermissionOnce();
    }
    // Without a call window to find, every tick would take pictures of all others.
    if (!canSee() || (stage.missStreak > 0 && !camera.mayUseScreen())) return;
    let shot: ReturnType<GetShot> | null = null;
    const getShot: GetShot = () => (shot ??= camera.captureTeamsWindow());
    // Not awaited: a slow model must not hold up the search for the lit tile.
    void maybeReadRoster(getShot);
    void maybeReadCaptions(getShot);
  }

  const canSee = (): boolean => stage.mode !== "blind" && stage.mode !== "denied";

  async function maybeReadRoster(getShot: GetShot): Promise<void> {
    if (isReading.roster || !stage.wantsRoster()) return;
    const { roster: maxTokens } = MAX_TOKENS;
    const read = createModelRead(deps, { kind: "roster", maxTokens, signal });
    if (!read) return;
    isReading.roster = true;
    const { layouts } = stage;
    try {
      const shot = await getShot();
      if (!shot || signal.aborted) return;
      if (shot.scope === "screen") call.screenUsed();
      const answer = await read(shot.image).catch(() => null);
      if (signal.aborted) return;
      // The tiles have moved since, so the names would go to the wrong people.
      const reply = layouts === stage.layouts ? answer : null;
      // A failure counts against the limit of reads too.
      stage.applyRoster(reply, shot.placement);
      if (reply !== null) call.rosterRead(stage);
    } catch (error) {
      log.debug("no picture for the roster:", error);
    } finally {
      isReading.roster = false;
    }
  }

  async function maybeReadCaptions(getShot: GetShot): Promise<void> {
    if (isReading.captions || clock.monotonic() - captionAt < CAPTION_INTERVAL_MS) return;
    const { captions: maxTokens } = MAX_TOKENS;
    const onUsage = call.spend.noteCueSpend;
    const read = createModelRead(deps, { kind: "captions", maxTokens, signal, onUsage });
    if (!read) return;
    isReading.captions = true;
    try {
      const shot = await getShot();
      if (!shot || signal.aborted) return;
      if (shot.scope === "screen") call.screenUsed();
      const reply = await read(shot.image).finally(() => (captionAt = clock.monotonic()));
      // An answer often repeats the words of the user's question, and would get the user's name.
      const theirs = parseCaptions(reply).filter(({ name }) => name !== stage.selfName());
      const added = call.captions.ingest(theirs);
      if (added) log.debug(`+${added} captions by ${call.captions.participants().join(", ")}`);
    } catch (error) {
      log.debug("the captions were not read:", error);
    } finally {
      isReading.captions = false;
    }
  }

  function noteState(): void {
    const { mode, active, names, roomMode } = stage;
    const state = [
      mode,
      active === null ? "no-tile" : `cell${active}`,
      names.size ? `${names.size}names` : "no-roster",
      ...(roomMode ? ["room"] : []),
    ].join("/");
    if (state !== lastStageState) log.debug(state);
    lastStageState = state;
  }

  void stageTick();
  return {
    stage,
    stopStage() {
      ended.abort();
      endTick();
    },
  };
}
