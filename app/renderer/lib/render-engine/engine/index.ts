/**
 * NAME     engine: makes the movie that a render spec describes
 */
import type { Host } from "./host.ts";
import { runJob } from "./lines.ts";
import { renderMovie, type RenderOptions } from "./movie-run.ts";

/** Returns the exit status. Never rejects. */
export function run(specLine: string, host: Host, options: RenderOptions): Promise<number> {
  return runJob(host.emit, () => renderMovie(specLine, host, options));
}
