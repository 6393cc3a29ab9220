/**
 * NAME     studio-sound: which of three ways gives an edit studio-quality sound
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { refusal, type RouteContext } from "./offerable.ts";

/**
 * Both the recipe's key in the table and the name of the route that runs it.
 */
const ENHANCE = "fcp.enhance-audio";
/**
 * Compares versions by the number after "1.", because as text "1.9" would sort after "1.11". Any
 * other shape gives null, which rules the FCPXML route out.
 */
const minor = (version: unknown): number | null => {
  const found = typeof version === "string" ? /^1\.(\d{1,2})$/.exec(version)?.[1] : null;
  return found ? Number(found) : null;
};

export type SoundRoute =
  | { route: "rx11-preset" | "fcp.enhance-audio" }
  | { route: "fcpxml-voice-isolation"; fcpxml: string }
  | { route: "blocked"; why: string };

export function studioSoundRoute(
  catalog: unknown,
  {
    presetBlob,
    fcpxml,
    ...context
  }: RouteContext & {
    /** The user's own, from a project of theirs. */
    presetBlob?: { name: string; data: string } | null;
    /** The version that the edit is written in. */
    fcpxml?: string;
  },
): SoundRoute {
  const read: UnknownRecord = isRecord(catalog) ? catalog : {};
  const plugins = isRecord(read["plugins"]) ? read["plugins"] : {};
  const units: readonly unknown[] = Array.isArray(plugins["audio_units"])
    ? plugins["audio_units"]
    : [];
  // The word boundary accepts "RX 11 Voice De-noise" and rejects "RX 110".
  const hasRx = units.some((unit) => isRecord(unit) && /^RX 11\b/.test(String(unit["name"])));
  if (hasRx && presetBlob?.data) return { route: "rx11-preset" };

  const features = isRecord(read["features"]) ? read["features"] : {};
  const isolation = isRecord(features["voice_isolation"]) ? features["voice_isolation"] : {};
  const [from, written] = [minor(isolation["fcpxml"]), minor(fcpxml)];
  // Both versions must be readable, and the edit's must be at least the one where Voice Isolation
  // starts: 11 against 11 carries it, 10 against 11 doesn't.
  const carries = from !== null && written !== null && written >= from;
  if (isolation["available"] === true && carries && fcpxml)
    return { route: "fcpxml-voice-isolation", fcpxml };
  // The last way needs the keyboard, so it is held to the menus and abilities as well as the
  // catalog. Its code becomes the reason for "blocked".
  const why = refusal(ENHANCE, catalog, context);
  return why ? { route: "blocked", why } : { route: ENHANCE };
}
