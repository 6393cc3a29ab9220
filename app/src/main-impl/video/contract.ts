/**
 * NAME     contract: what video editing offers the other features
 */
import type { EditingCalls } from "#main/editing/ipc/editing.ts";
import type { RenderRunner } from "#main/editing/render/runner/index.ts";
import type { JobRunner } from "#main/jobs/runner/index.ts";

export interface Video extends EditingCalls {
  jobs: Pick<JobRunner, "status">;
  /** Makes movies from render specs. */
  exports: RenderRunner;
}
