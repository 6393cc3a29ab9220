/**
 * NAME     contract: projects, sets of documents and instructions
 * PURPOSE  Answers come from the project in use first.
 * SCOPE    Types only; the `projects` feature.
 */
import type { ProjectsRegistry } from "#main/projects/registry/index.ts";

export interface Projects {
  readonly registry: ProjectsRegistry;
}
