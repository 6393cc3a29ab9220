/**
 * NAME     types: the clip format and the personality record
 * PURPOSE  Clip files and personalities write these records; the rig, mind and props read them.
 * SCOPE    Types only. Times are seconds of clip time unless a field says otherwise.
 */
import type { ChannelName, SpringGroup } from "./channels.ts";

export type EaseName =
  | "linear"
  | "inOut"
  | "in"
  | "out"
  | "sine"
  | "in2"
  | "out2"
  | "inOut2"
  | "outBack"
  | "inBack";

/** The ease shapes the segment after the key. A run of "cr" keys is a smooth spline. */
export type Key = readonly [time: number, value: number, ease?: EaseName | "cr"];
export type Keys = readonly Key[];
export type Range = readonly [low: number, high: number];

/** Runs on clip time, so a looping clip needs whole periods in its cycle. */
export interface Oscillation {
  /** Cycles per second; 1 by default. */
  readonly f?: number;
  /** Phase in degrees. */
  readonly ph?: number;
  readonly amp?: number | Keys;
  readonly shape?: "sine" | "abs" | "tri";
}

export type ChannelSpec =
  | Keys
  | { readonly keys?: Keys; readonly osc?: Oscillation | readonly Oscillation[] };
export type ChannelKeys = Readonly<Partial<Record<ChannelName, ChannelSpec>>>;

export type Layers = Readonly<
  Partial<Record<"breath" | "blink" | "gaze" | "gait" | "voice" | "idle", boolean>>
>;

export type Mount = "l" | "r" | "head";

export interface PropEntry {
  readonly kind: string;
  readonly hand: Mount;
}

export interface ItemEntry {
  readonly model: string;
  readonly x: number;
  readonly z: number;
  readonly y?: number;
  readonly rot?: number;
  readonly scale?: number;
  readonly keys?: Readonly<Record<string, Keys>>;
}

export type SymbolKind =
  | "exclaim"
  | "question"
  | "sparkle"
  | "sweat"
  | "notes"
  | "bulb"
  | "zzz"
  | "heart";
export type EffectKind = "puff" | "steam" | "smoke" | "drops" | "splash" | "confetti";
export type Anchor =
  | "head"
  | "headL"
  | "headR"
  | "above"
  | "chest"
  | "feet"
  | "hand"
  | "handL"
  | "handR";
export type Triple = readonly [x: number, y: number, z: number];

export interface SymbolEvent {
  readonly t: number;
  readonly sym: SymbolKind;
  readonly at?: Anchor;
  readonly dur?: number;
  readonly side?: number;
  readonly n?: number;
}

export interface EffectEvent {
  readonly t: number;
  readonly fx: EffectKind;
  readonly at?: Anchor | Triple;
  readonly power?: number;
  readonly dur?: number;
  readonly n?: number;
}

export type GestureKind = "think" | "inspect" | "celebrate";

/** A place in a clip for the personality's own gesture of a kind. */
export interface Slot {
  readonly t: number;
  readonly kind: GestureKind;
}

export interface Drive {
  readonly kind: "point";
  /** The aim in the 2D glyph's coordinates (y down). */
  readonly at: readonly [x: number, y: number];
  readonly on: number;
  readonly off: number;
}

/** Loudness and beat, each 0 to 1, followed when no live voice is fed. */
export interface VoiceLine {
  readonly e: ChannelSpec;
  readonly beat?: ChannelSpec;
}

export interface Clip {
  readonly id: string;
  readonly name: string;
  readonly category: string;
  readonly group?: string;
  readonly note?: string;
  readonly duration: number;
  readonly loop: boolean;
  /** The part that repeats; before it lies the intro, after it the outro. */
  readonly cycle?: Range;
  readonly layers: Layers;
  readonly breath?: "sleep";
  readonly keys: ChannelKeys;
  readonly props?: readonly PropEntry[];
  readonly items?: readonly ItemEntry[];
  readonly events?: readonly (SymbolEvent | EffectEvent)[];
  readonly slots?: readonly Slot[];
  readonly drive?: Drive;
  readonly voice?: VoiceLine;
}

/** Keys added on top of a clip. Each is an offset that starts and ends at 0. */
export interface Gesture {
  readonly dur: number;
  readonly keys: ChannelKeys;
  readonly events?: readonly SymbolEvent[];
  /** How often it is picked among the habits; 1 by default. */
  readonly weight?: number;
}

type Numbers<Name extends string> = Readonly<Record<Name, number>>;

export interface Personality {
  /** The name of the skin. */
  readonly id: string;
  /** Clip seconds per second. */
  readonly tempo: number;
  /** Factors, except `lean`, `headPitch` and `headRoll`, which are added degrees. */
  readonly style: Numbers<
    "bounce" | "crouch" | "arms" | "head" | "eyes" | "lean" | "headPitch" | "headRoll"
  >;
  readonly gait: Numbers<"stride" | "lift" | "bob" | "sway" | "lean" | "arms">;
  /** `both` is the share of a beat that the L arm takes too. */
  readonly voice: Numbers<"head" | "eyes" | "arms" | "both">;
  readonly gaze: {
    readonly hold: Range;
    readonly every: Range;
    readonly amp: readonly [across: number, up: number];
    readonly up: number;
    readonly ease: number;
    /** The chance of checking one side, then the other. */
    readonly pair: number;
    /** How much the head follows the eyes. */
    readonly head: number;
  };
  /** `every` and `jitter` are seconds, `hold` milliseconds, `double` a chance, `slow` a factor. */
  readonly blink: Numbers<"every" | "jitter" | "double" | "slow" | "hold">;
  readonly habits?: readonly Gesture[];
  readonly habitEvery: Range;
  /** Stiffness and damping of the head (`k`, `c`) and nubs (`nk`, `nc`); `weight` deepens a landing. */
  readonly follow: Numbers<"gain" | "k" | "c" | "nk" | "nc" | "weight">;
  /** Half-lives in seconds. */
  readonly springs: Numbers<SpringGroup | "blend">;
  readonly gestures?: Readonly<Partial<Record<GestureKind, Gesture>>>;
}
