/**
 * NAME     speakers: tells the voices of a call apart and labels them
 * PURPOSE  The channel says who is the user; the far side can be several people.
 * SCOPE    VoiceDiarizer and SpeakerLabels. The meeting engine has one of each per capture.
 */
import { cosine, l2norm } from "#main/audio/features.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { splitList } from "./keyterms.ts";

const MAX_SPEAKERS = 8;

/**
 * Split thresholds on the cosine scale. Voice features score high even between strangers, so theirs lie close to 1.
 * They err toward one voice: a person split in two reads worse than two people under one label.
 */
const FEATURE_SPLIT = { start: 0.88, lowest: 0.8, highest: 0.94 };
const NEURAL_SPLIT = { start: 0.35, lowest: 0.25, highest: 0.5 };
const FEATURE_LENGTH = 25;
/** Calibration starts after this many matches, and allows this multiple of their mean distance. */
const CALIBRATION_MATCHES = 4;
const CALIBRATION_SPREAD = 4;

export class VoiceDiarizer {
  /** Replaces the calibrated threshold when set. */
  threshold: number | null = null;
  /** The sum of each voice's embeddings. A voice's id is its index. */
  #voices: number[][] = [];
  #matches = 0;
  #distances = 0;

  /** `isBrief`: the audio was too short to characterise a voice, so it takes the nearest one and teaches nothing. */
  assign(embedding: readonly number[] | null | undefined, isBrief = false): number | null {
    if (!embedding) return null;
    const scores = this.#voices.map((sum) => cosine(embedding, l2norm([...sum])));
    const best = Math.max(...scores);
    const id = scores.indexOf(best);
    const sum = this.#voices[id];
    if (isBrief) return sum ? id : null;
    if (!sum || best < (this.threshold ?? this.#calibrated(embedding.length))) {
      return this.#voices.push([...embedding]) - 1;
    }
    this.#voices[id] = sum.map((value, at) => value + (embedding[at] ?? 0));
    this.#matches++;
    this.#distances += 1 - best;
    return id;
  }

  reset(): void {
    this.#voices = [];
    this.#matches = 0;
    this.#distances = 0;
  }

  #calibrated(length: number): number {
    const { start, lowest, highest } = length === FEATURE_LENGTH ? FEATURE_SPLIT : NEURAL_SPLIT;
    if (this.#matches < CALIBRATION_MATCHES) return start;
    return clamp(1 - (CALIBRATION_SPREAD * this.#distances) / this.#matches, lowest, highest);
  }
}

export class SpeakerLabels {
  readonly #maxSpeakers: number;
  #names: string[] = [];
  /** Maps a voice to its ordinal, in first-seen order. */
  readonly #order = new Map<string, number>();
  #epoch = 0;
  #sourceCount = 0;

  constructor({ maxSpeakers = MAX_SPEAKERS, speakerNames = [] as readonly string[] } = {}) {
    this.#maxSpeakers = maxSpeakers;
    this.setSpeakerNames(speakerNames);
  }

  /** The names go to far-side voices in the order in which they are first heard. */
  setSpeakerNames(names: readonly string[]): void {
    this.#names = splitList(names);
  }

  /** Raw ids mean nothing outside their source. A new source continues the numbering instead of reusing labels. */
  newSource(): void {
    this.#epoch++;
    this.#sourceCount = 0;
  }

  label(channel: "you" | "them", rawId?: number | null): string {
    if (channel === "you") return "You";
    const ordinal =
      rawId === null || rawId === undefined
        ? 0
        : this.#ordinalOf(`${this.#epoch}:${channel}:${rawId}`);
    if (ordinal === undefined) return "Other speaker";
    return this.#names[ordinal] ?? (ordinal === 0 ? "Them" : `Speaker ${ordinal + 1}`);
  }

  reset(): void {
    this.#order.clear();
    this.#epoch = 0;
    this.#sourceCount = 0;
  }

  #ordinalOf(key: string): number | undefined {
    if (!this.#order.has(key) && this.#sourceCount < this.#maxSpeakers) {
      this.#order.set(key, this.#order.size);
      this.#sourceCount++;
    }
    return this.#order.get(key);
  }
}
