/**
 * NAME     types: what an Apple Loop says about itself
 */
export type LoopKind = "loop" | "one-shot" | "effect" | "untimed";

export interface LoopKey {
  /** From 0 for C. */
  pc: number;
  name: string;
  scale: "major" | "minor" | null;
}
export interface TimeSignature {
  num: number;
  den: number;
}
/** Bytes at a place of the file. Fewer come at its end. */
export type ReadAt = (position: number, length: number) => Promise<Uint8Array>;

/** What a container's own chunks say. */
export interface LoopParts {
  format: "caf" | "aiff" | "aifc";
  sampleRate: number;
  channels: number;
  frames: number;
  lengthSeen: "pakt" | "data" | "COMM";
  title?: string;
  /** The file's own texts, by their lower-case names. */
  info: ReadonlyMap<string, string>;
  /** The tags of Apple's own loops. */
  tags: ReadonlyMap<string, string>;
  loopInfo?: string;
  /** The "basc" chunk of an AIFF loop. */
  basc?: { beats: number; root: number; scale: number; num: number; den: number; type: number };
}
export interface LoopEntry {
  file: string;
  name: string;
  format: LoopParts["format"];
  source: "apple" | "own";
  sampleRate: number;
  channels: number;
  frames: number;
  duration_s: number;
  kind: LoopKind;
  /** Why it is no loop. */
  why?: string;
  tempo: number | null;
  beats: number | null;
  sig: TimeSignature | null;
  key: LoopKey | null;
  genre: string | null;
  category: string | null;
  subcategory: string | null;
  descriptors: string[];
  /** Where each fact came from. */
  seen: {
    length: LoopParts["lengthSeen"];
    tempo: "basc" | "info" | null;
    key: "basc" | "info" | null;
    sig: "basc" | "info" | null;
    tags: "dict" | null;
  };
  loopInfo?: string;
  bytes: number;
}
