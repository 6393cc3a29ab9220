/**
 * NAME     file-pickers: the file panels of a video job, in which the user has chosen, for tests
 */
import { vi } from "vitest";
import type { ProbedRecording } from "#main/jobs/listener/recording-facts.ts";
import { createPickers } from "#main/jobs/runner/pickers.ts";
import type { SubtitlesRead } from "#main/jobs/subtitle-file.ts";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";

export const FACTS = { duration_s: 60, width: 1920, height: 1080, fps: "25/1" } as ProbedRecording;

/** The user chooses `files` in every panel. */
export function pickersFor(
  files: string[],
  facts: Partial<ProbedRecording> = {},
  subtitles: SubtitlesRead = { ok: false, why: "has no captions with times" },
) {
  const issuedPaths = createIssuedPaths();
  const showPicker = vi.fn(async () => ({ canceled: files.length === 0, filePaths: files }));
  const probe = async () => ({ ...FACTS, ...facts });
  const pickers = createPickers({
    panels: { showPicker },
    issuedPaths,
    probe,
    probeSound: probe,
    readSubtitles: async () => subtitles,
  });
  return { pickers, issuedPaths, showPicker };
}
