/**
 * NAME     teams-stage: tells which tile of a Teams call is lit, and whose it is
 * PURPOSE  Puts a name on a far-side turn. A wrong name is worse than none, so every doubt gives none.
 * SCOPE    TeamsStage and isCallWindow. watch.ts captures the frames and makes the roster's model call.
 * NOTES    The thresholds were set on drawn pictures of a call and have not been tried on real ones.
 */
import {
  type Frame,
  frameSignature,
  frameVariance,
  gridStats,
  hashDistance,
  layoutHash,
  median,
} from "./picture-stats.ts";
import {
  GRID_COLS,
  GRID_ROWS,
  parseRoster,
  type Placement,
  POSITIONS,
  type Roster,
  type RosterTile,
} from "./roster.ts";
import { JOIN_EARLY_MS, type Resolved, SpeakerLog } from "./speaker-log.ts";

export const FRAME_W = 480;
export const FRAME_H = 300;
const LAYOUT_HAMMING = 4;
/** How far a lit cell's saturation must exceed its own past, and the runner-up's score. */
const RING_MIN_DELTA = 0.015;
const RING_MIN_MARGIN = 0.01;
const HOLD_FRAMES = 2;
const MIN_LUMA_VARIANCE = 4;
export const BLIND_FRAMES = 5;
/** Each roster read is metered and sends a picture of the call off the computer. */
const ROSTER_MIN_INTERVAL_MS = 30_000;
const ROSTER_MAX_PER_SESSION = 12;
const HISTORY = 90;
const ACTIVITY_WINDOW_MS = 30_000;
const FROZEN_BLIND_MS = 120_000;

/** `blind`: no call window, or a frozen picture. `denied`: blank pictures. `obscured`: a share covers the tiles. */
export type StageMode = "unknown" | "tracking" | "blind" | "denied" | "obscured";

export interface FrameVerdict {
  mode: StageMode;
  active: number | null;
  layoutChanged: boolean;
}

/** Not "Sales teams.xlsx": a picture of the window is sent to a model. */
export function isCallWindow(title: string): boolean {
  return /\bmicrosoft teams\b|(?:^|[|–—-]\s*)teams\s*$/i.test(title);
}

export class TeamsStage {
  readonly log = new SpeakerLog<number>();
  mode: StageMode = "unknown";
  /** The cell that holds the stage. */
  active: number | null = null;
  readonly names = new Map<number, Pick<RosterTile, "name" | "isSelf">>();
  /** Everyone in the last roster, also where their tiles could not be placed. */
  people: readonly RosterTile[] = [];
  rosterStale = true;
  rosterCount = 0;
  /** Counts the layouts seen. A picture of an earlier one says nothing about the tiles of now. */
  layouts = 0;
  /** Presence probes in a row that found no Teams window. */
  missStreak = 0;
  /** The meeting is heard through the room's microphone, not joined on this computer. */
  roomMode = false;

  readonly #now: () => number;
  readonly #listWindows: () => Promise<readonly string[]>;
  #track = initialTrack();

  constructor({ now = Date.now, listWindows = async (): Promise<readonly string[]> => [] } = {}) {
    this.#now = now;
    this.#listWindows = listWindows;
  }

  /** Keeps the timeline. */
  reset(): void {
    this.#forgetLayout();
    this.#track = initialTrack();
    this.mode = "unknown";
    this.people = [];
    this.rosterCount = 0;
    this.missStreak = 0;
    this.roomMode = false;
  }

  /** The call never left, only its picture stood still. What is known of it holds until the layout changes. */
  resume(): void {
    if (this.mode === "blind") this.mode = "unknown";
  }

  async probeTeams(): Promise<boolean> {
    const titles = await this.#listWindows().catch(() => []);
    const present = titles.some(isCallWindow);
    this.missStreak = present ? 0 : this.missStreak + 1;
    return present;
  }

  ingest(frame: Frame | null): FrameVerdict {
    const track = this.#track;
    if (!frame || isFlat(frame)) {
      track.signature = null;
      track.frozenSince = null;
      // A refused screen-recording permission gives blank pictures, not an error.
      if (++track.blindStreak >= BLIND_FRAMES) {
        this.#release();
        this.mode = "denied";
      }
      return { mode: this.mode, active: null, layoutChanged: false };
    }
    if (this.#isFrozen(frame)) return this.#ingestFrozen();

    track.blindStreak = 0;
    track.frozenSince = null;
    const hash = layoutHash(frame);
    const layoutChanged = hashDistance(hash, track.hash) >= LAYOUT_HAMMING;
    track.hash = hash;
    if (layoutChanged) {
      track.layoutChangedAt = this.#now();
      this.#forgetLayout();
    }
    this.#followRing(this.scoreCells(frame));
    if (this.mode !== "denied") this.mode = "tracking";
    return { mode: this.mode, active: this.active, layoutChanged };
  }

  /** Remembers the frame's signature, so `ingest` would take the same frame for a frozen one. */
  isBlind(frame: Frame | null): boolean {
    return !frame || isFlat(frame) || this.#isFrozen(frame);
  }

  /** Scores each cell against its own past, so no ring colour is presumed and a colourful tile does not win by itself. */
  scoreCells(frame: Frame): number[] {
    return gridStats(frame, GRID_COLS, GRID_ROWS).map(({ saturation }, cell) => {
      const past = this.#track.history[cell] ?? [];
      this.#track.history[cell] = [...past, saturation].slice(-HISTORY);
      return past.length >= 3 ? saturation - median(past) : 0;
    });
  }

  /** A transcript turn arrived, so a frozen picture may be a slide that people are talking over. */
  noteActivity(ts = this.#now()): void {
    this.#track.activityAt = ts;
  }

  wantsRoster(visionEnabled = true): boolean {
    if (!visionEnabled || this.#cannotSee() || this.rosterCount >= ROSTER_MAX_PER_SESSION)
      return false;
    if (this.#now() - this.#track.rosterAt < ROSTER_MIN_INTERVAL_MS) return false;
    return this.rosterStale || (this.active !== null && !this.names.has(this.active));
  }

  /** Call it after a failed read too, so that the failure counts against the rate limit. */
  applyRoster(raw: unknown, placement: Placement | null): Roster {
    this.#track.rosterAt = this.#now();
    this.rosterCount++;
    const { tiles, view } = parseRoster(raw, placement);
    if (view === "share") this.markObscured();
    if (view === "share" || tiles.length === 0) return { tiles: [], view };

    this.rosterStale = false;
    this.#track.unplaced = placement ? null : raw;
    this.#nameCells(tiles);
    const [speaker, ...others] = tiles.filter(({ speaking }) => speaking);
    if (speaker && speaker.cell !== null && others.length === 0) {
      this.active = speaker.cell;
      this.log.mark(speaker.cell, this.#now(), { name: speaker.name, conf: 0.9 });
    }
    if (this.mode === "obscured") this.mode = "tracking";
    return { tiles, view };
  }

  /** The last roster was read while the place of the call's window was unknown, so no cell has its name yet. */
  get needsPlacement(): boolean {
    return this.#track.unplaced !== null;
  }

  /** Names the cells of that roster, without another read by the model. */
  placeRoster(placement: Placement): void {
    if (!this.needsPlacement) return;
    this.#nameCells(parseRoster(this.#track.unplaced, placement).tiles);
    this.#track.unplaced = null;
  }

  /** Leaves the timeline open: the room has not gone quiet just because someone presents. */
  markObscured(): void {
    if (this.mode !== "denied") this.mode = "obscured";
  }

  markBlind(): void {
    if (this.mode === "denied") return;
    this.mode = "blind";
    this.#release();
  }

  /** The name comes from the present roster, never from the interval, so a layout change ends all naming. */
  nameFor(start: number, end: number): (Resolved<number> & { isSelf: boolean }) | null {
    const changedAt = this.#track.layoutChangedAt;
    // After a later change the cell may hold someone else by now, so a window before it gets no name either.
    if (this.#cannotSee() || changedAt >= start - JOIN_EARLY_MS) return null;
    const resolved = this.log.resolve(start, end, this.#now());
    return resolved && { ...resolved, name: null, isSelf: false, ...this.names.get(resolved.cell) };
  }

  labelFor(cell: number | null): string | null {
    if (cell === null) return null;
    return this.names.get(cell)?.name ?? `Speaker (${POSITIONS[cell] ?? "elsewhere"})`;
  }

  isSelfCell(cell: number): boolean {
    return this.names.get(cell)?.isSelf === true;
  }

  selfName(): string | null {
    return this.people.find(({ isSelf }) => isSelf)?.name ?? null;
  }

  /** Turns room mode on when only the microphone has spoken, three times while someone else's tile was lit. */
  noteJoin(channel: "you" | "them", cell: number | null, conf = 0): void {
    const track = this.#track;
    if (channel === "them") track.heardFarSide = true;
    if (track.heardFarSide || cell === null || conf < 0.7) return;
    const knowsSelf = [...this.names.values()].some(({ isSelf }) => isSelf);
    if (knowsSelf && !this.isSelfCell(cell) && ++track.joinedNonSelf >= 3) this.roomMode = true;
  }

  #nameCells(tiles: readonly RosterTile[]): void {
    this.people = tiles;
    for (const tile of tiles) {
      const { cell, name, isSelf } = tile;
      if (cell === null) continue;
      // When two tiles share a cell, a ring in it says nothing about which of them is lit.
      const others = tiles.filter((other) => other !== tile && other.cell === cell);
      if (others.some((other) => name === null || other.name !== name)) {
        this.names.delete(cell);
        continue;
      }
      this.names.set(cell, { name, isSelf });
      this.log.nameCell(cell, name);
    }
  }

  #cannotSee(): boolean {
    return this.mode === "denied" || this.mode === "blind";
  }

  #isFrozen({ bitmap }: Frame): boolean {
    const previous = this.#track.signature;
    this.#track.signature = frameSignature(bitmap);
    return this.#track.signature === previous;
  }

  #ingestFrozen(): FrameVerdict {
    const [track, now] = [this.#track, this.#now()];
    const isLive = now - track.activityAt <= ACTIVITY_WINDOW_MS;
    track.frozenSince = isLive ? (track.frozenSince ?? now) : null;
    track.blindStreak = isLive ? 0 : track.blindStreak + 1;
    if (now - (track.frozenSince ?? now) >= FROZEN_BLIND_MS || track.blindStreak >= BLIND_FRAMES)
      this.markBlind();
    return { mode: this.mode, active: isLive ? this.active : null, layoutChanged: false };
  }

  #followRing(scores: readonly number[]): void {
    const track = this.#track;
    const [top = 0, runnerUp = 0] = scores.toSorted((a, b) => b - a);
    const lit =
      top >= RING_MIN_DELTA && top - runnerUp >= RING_MIN_MARGIN ? scores.indexOf(top) : null;
    track.candidateFrames = lit === track.candidate ? track.candidateFrames + 1 : 1;
    track.candidate = lit;
    if (lit === this.active) return;
    if (lit === null || track.candidateFrames < HOLD_FRAMES) return this.#release();
    this.active = lit;
    // The roster says whose tile this is, so the ring's faint colour need not prove it.
    const name = this.names.get(lit)?.name ?? null;
    this.log.mark(lit, this.#now(), { name, conf: name === null ? Math.min(1, top) : 1 });
  }

  #release(): void {
    this.log.close(this.#now());
    this.active = null;
  }

  #forgetLayout(): void {
    this.layouts++;
    this.names.clear();
    this.rosterStale = true;
    this.#track.history = [];
    this.#track.candidate = null;
    this.#track.unplaced = null;
    this.#release();
  }
}

function initialTrack() {
  return {
    /** Each cell's recent saturations. */
    history: [] as number[][],
    hash: null as number[] | null,
    layoutChangedAt: -Infinity,
    candidate: null as number | null,
    candidateFrames: 0,
    signature: null as number | null,
    blindStreak: 0,
    frozenSince: null as number | null,
    activityAt: -Infinity,
    rosterAt: -Infinity,
    /** A roster's reply whose tiles have no cells yet. */
    unplaced: null as unknown,
    heardFarSide: false,
    joinedNonSelf: 0,
  };
}

function isFlat(frame: Frame): boolean {
  return frameVariance(frame) < MIN_LUMA_VARIANCE;
}
