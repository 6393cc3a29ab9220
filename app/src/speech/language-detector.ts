/**
 * NAME     language-detector: tells the language of a text by its letters
 * PURPOSE  The detector takes 30 MB and a noticeable time to load, so all callers share one.
 * SCOPE    loadDetector; leadOverEnglish, for callers that cannot wait
 */
import type { eld } from "eld/extrasmall";
import { SPOKEN_LANGUAGE_CODES } from "./languages.ts";

type Detector = typeof eld;

let loading: Promise<Detector> | null = null;
let loaded: Detector | null = null;

export function loadDetector(): Promise<Detector> {
  return (loading ??= importDetector());
}

/** How far the likeliest other language scores above English, from -1 to 1. Returns 0 until the detector has loaded. */
export function leadOverEnglish(text: string): number {
  const { en = 0, ...others } = loaded?.detect(text).getScores() ?? {};
  return Math.max(0, ...Object.values(others)) - en;
}

async function importDetector(): Promise<Detector> {
  const { eld } = await import("eld/extrasmall");
  eld.setLanguageSubset([...SPOKEN_LANGUAGE_CODES]);
  return (loaded = eld);
}
