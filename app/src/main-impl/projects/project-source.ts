/**
 * NAME     project-source: the project in use, as prompts include it
 * PURPOSE  Answers come from its documents first, and from the knowledge folder if the project allows it.
 * SCOPE    createProjectSource, for the `projects` wire
 * NOTES    The documents are indexed in the background after every change.
 */
import type { Documents } from "#main/knowledge/choose/index.ts";
import { buildIndex, buildIndexAsync, type SourceDoc } from "#main/knowledge/retrieval/index.ts";
import type { ActiveProject, ProjectsRegistry } from "#main/projects/registry/index.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { ProjectMaterial } from "../knowledge/contract.ts";

const log = createLog("projects");
const MAX_NAMES = 50;

export interface ProjectSource {
  current(): ProjectMaterial | null;
  /** Call after a project or the account changed. */
  refresh(): Promise<void>;
  /** Drops the project of the previous account at once. */
  forget(): void;
}

/** The documents of one state of a project. */
interface Indexed {
  projectId: string;
  /** Names exactly these documents, which never change themselves. */
  key: string;
  /** Null until the index has been built. */
  texts: Documents | null;
  ready: Promise<Documents>;
}

const NO_DOCUMENTS: Documents = { index: buildIndex([]), bodies: new Map() };

export function createProjectSource(registry: Pick<ProjectsRegistry, "active">): ProjectSource {
  let current: ProjectMaterial | null = null;
  let generation = 0;
  let indexed: Indexed | null = null;

  /** An index that is still being built for the same documents is shared. One for others is given up. */
  function indexOf({ id, documents, readDocuments }: ActiveProject): Indexed {
    const key = [id, ...documents.map((one) => `${one.id}@${one.version}`)].join();
    if (indexed?.key === key) return indexed;
    const own: Indexed = {
      projectId: id,
      key,
      texts: null,
      ready: readDocuments().then((docs) => indexAll(docs, stopIfReplaced)),
    };
    function stopIfReplaced(): void {
      if (indexed !== own) throw new Error("the documents have changed");
    }
    return (indexed = own);
  }

  return {
    current: () => current,
    async refresh() {
      const mine = (generation += 1);
      try {
        const project = registry.active();
        if (!project) {
          current = indexed = null;
          return;
        }
        const before = indexed?.projectId === project.id ? indexed.texts : null;
        const own = indexOf(project);
        // Its name and instructions apply at once. Its documents follow.
        current = toMaterial(project, own.texts ?? before ?? NO_DOCUMENTS);
        own.texts ??= await own.ready;
        if (mine === generation) current = toMaterial(project, own.texts);
      } catch (error) {
        if (mine !== generation) return;
        indexed = null; // so that the next refresh tries again
        log.warn("the project in use could not be read:", errorMessage(error));
      }
    },
    forget() {
      generation += 1;
      current = null;
      indexed = null;
    },
  };
}

async function indexAll(docs: readonly SourceDoc[], onProgress: () => void): Promise<Documents> {
  const index = await buildIndexAsync(docs, onProgress);
  return { index, bodies: new Map(docs.map(({ rel, text }) => [rel, text])) };
}

function toMaterial(project: ActiveProject, texts: Documents): ProjectMaterial {
  const { name, instructions, documents, searchGeneral } = project;
  const names = documents.slice(0, MAX_NAMES).map(({ rel }) => rel);
  const more = documents.length - names.length;
  const title = `the project “${name || "Untitled project"}”`;
  const text = [
    `The user is working on ${title}. Answer from its documents first.`,
    instructions.trim(),
    names.length > 0 && `Its documents: ${names.join(", ")}${more > 0 ? `, and ${more} more` : ""}`,
  ];
  return { searchGeneral, text: text.filter(Boolean).join("\n\n"), title, documents: texts };
}
