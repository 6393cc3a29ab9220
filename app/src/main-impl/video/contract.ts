/**
 * NAME     contract: what video editing offers the other features
 */
import type { EditingCalls } from "#main/editing/ipc/editing.ts";
import type { StudioCalls } from "#main/editing/ipc/studio.ts";
import type { RenderRunner } from "#main/editing/render/runner/index.ts";
import type { JobCalls } from "#main/jobs/ipc/jobs.ts";

export interface Video extends EditingCalls {
  jobs: JobCalls;
  /** Makes movies from render specs. */
  exports: RenderRunner;
  studio: StudioCalls;
}
