/**
 * NAME     welcome: hosts Team Moxel's welcome on the overlay
 * PURPOSE  The welcome borrows the resident, always returns it, and tells the main process whether it started.
 * SCOPE    Exports startWelcome. Other modules end a welcome through `pieces.teamWelcomeStop`.
 * NOTES    A player may end or hand over inside its own `play` or `stop`.
 */
import type { TeamWelcomeAsk } from "#bridge/types/resident.ts";
import { createLog } from "#page/lib/common/log.ts";
import { MoxelTeamWelcome } from "#page/lib/moxel/team-welcome/index.ts";
import { api, sendToMain } from "../bridge.ts";
import { pieces } from "../registry.ts";
import { page, reducedMotion } from "../page-state.ts";
import { residentWants3d } from "../resident/body.ts";
import { residentAway, residentShow } from "../resident/index.ts";
import { resident, residentHome, residentIsAway } from "../resident/state.ts";
import { residentGreetWave } from "../resident/wave.ts";
import type { WelcomeHandle, WelcomeOptions, WelcomePlayer } from "./players.ts";

const log = createLog("moxel-3d");

type Refusal = "unavailable" | "playing" | "docked" | "asleep" | "away" | "error";
interface Welcome {
  readonly player2d: WelcomePlayer;
  readonly options: WelcomeOptions;
  /** Null while the 3D library loads. */
  handle: WelcomeHandle | null;
}

let current: Welcome | null = null;

export function startWelcome(): void {
  pieces.teamWelcome = MoxelTeamWelcome;
  pieces.teamWelcomeStop = teamWelcomeStop;
  pieces.teamWelcomePlaying = () => current !== null;
  api()?.on("overlay:team-welcome", teamWelcomePlay);
  api()?.on("overlay:team-welcome-stop", () => teamWelcomeStop());
}

function teamWelcomePlay(ask: TeamWelcomeAsk): void {
  const player2d = pieces.teamWelcome;
  const box = residentHome();
  if (!player2d || !box) return refuse(ask, "unavailable");
  if (current) return refuse(ask, "playing");
  if (resident.docked || resident.flyingHome) return refuse(ask, "docked");
  if (resident.asleep) return refuse(ask, "asleep");
  if (residentIsAway()) return refuse(ask, "away");

  residentAway();
  const welcome: Welcome = {
    player2d,
    handle: null,
    options: {
      reduceMotion: reducedMotion(),
      viewW: window.innerWidth,
      viewH: window.innerHeight,
      skin: page.residentSkin,
      resident: { cx: box.x + box.w / 2, feetY: box.y + box.h * player2d.FEET_FRAC, w: box.w },
      voice: ask.voice === true,
      isReplay: ask.why === "replay",
      audioBase: "lib/moxel/",
      onEnd: (why) => end(welcome, why),
    },
  };
  current = welcome;
  teamWelcomeAnswer(ask, teamWelcome3dPlay(welcome) || play2d(welcome) ? null : "error");
}

function refuse(ask: TeamWelcomeAsk, why: Refusal): void {
  teamWelcomeAnswer(ask, why);
  residentGreetWave();
}

function teamWelcomeAnswer({ token }: TeamWelcomeAsk, why: Refusal | null): void {
  if (typeof token !== "string") return;
  sendToMain((ov) => ov.teamWelcomeResult({ token, started: !why, ...(why && { why }) }));
}

/** Returns whether the player started. */
function play2d(welcome: Welcome, startAt = 0): boolean {
  if (current !== welcome) return false;
  try {
    welcome.handle = welcome.player2d.play({ ...welcome.options, startAt });
    return true;
  } catch (error) {
    log.error("team welcome failed to start:", error);
    end(welcome, "error");
    return false;
  }
}

/** Returns false if the resident is not drawn in 3D. Otherwise one of the two players will run. */
function teamWelcome3dPlay(welcome: Welcome): boolean {
  const { teamWelcome3d, resident3d } = pieces;
  if (!teamWelcome3d || !resident3d || !resident.body3d || !residentWants3d()) return false;
  const onFallback = ({ at, reason }: { at: number; reason: string }) => {
    log.warn(`team welcome in 2D from ${at} ms: ${reason}`);
    play2d(welcome, at);
  };
  void (async () => {
    try {
      const lib = await resident3d.load();
      if (current !== welcome) return;
      const handle = teamWelcome3d.play({ ...welcome.options, lib, onFallback });
      welcome.handle ??= handle; // a hand-over in the first frame has already started the 2D player
    } catch (error) {
      log.warn("team welcome in 2D:", error);
      if (!welcome.handle) play2d(welcome);
    }
  })();
  return true;
}

function teamWelcomeStop(why = "interrupted"): void {
  const welcome = current;
  if (!welcome) return;
  try {
    welcome.handle?.stop(why);
    end(welcome, why);
  } catch (error) {
    log.warn("team welcome failed to stop:", error);
    end(welcome, "error");
  }
}

/** After "scene", the resident stays away, because the scene's cursor stands for Moxel. */
function end(welcome: Welcome, why: string): void {
  if (current !== welcome) return;
  current = null;
  if (why !== "scene") residentShow();
}
