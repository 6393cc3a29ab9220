/**
 * NAME     project-source: the project in use, as prompts include it
 * PURPOSE  Answers come from its documents first, and from the knowledge folder if the project allows it.
 * SCOPE    createProjectSource, for the `projects` wire
 * NOTES    The documents are indexed in the background after every change.
 */
import { documentsFor } from "#main/knowledge/folder-source/index.ts";
import {
  buildIndex,
  buildIndexAsync,
  EXCERPTS_HEADER,
  joinRun,
  namedDocs,
  search,
  type SearchIndex,
  toExcerpt,
} from "#main/knowledge/retrieval/index.ts";
import type { ActiveProject, ProjectsRegistry } from "#main/projects/registry/index.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { ProjectMaterial } from "../knowledge/contract.ts";

const log = createLog("projects");
const MAX_NAMES = 50;
/** The limits of what a question brings along that matches nothing. */
const OPENINGS = { docs: 12, chunks: 12, bytes: 12 * 1024 } as const;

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
  index: SearchIndex | null;
  ready: Promise<SearchIndex>;
}

const NO_DOCUMENTS = buildIndex([]);

export function createProjectSource(registry: Pick<ProjectsRegistry, "active">): ProjectSource {
  let current: ProjectMaterial | null = null;
  let generation = 0;
  let indexed: Indexed | null = null;

  /** An index that is still being built for the same documents is shared. One for others is given up. */
  function indexOf({ id, documents, readDocuments }: ActiveProject): Indexed {
    const key = [id, ...documents.map((document) => document.id)].join();
    if (indexed?.key === key) return indexed;
    const own: Indexed = {
      projectId: id,
      key,
      index: null,
      ready: readDocuments().then((docs) => buildIndexAsync(docs, stopIfReplaced)),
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
        const before = indexed?.projectId === project.id ? indexed.index : null;
        const own = indexOf(project);
        // Its name and instructions apply at once. Its documents follow.
        current = toMaterial(project, own.index ?? before ?? NO_DOCUMENTS);
        own.index ??= await own.ready;
        if (mine === generation) current = toMaterial(project, own.index);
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

function toMaterial(project: ActiveProject, index: SearchIndex): ProjectMaterial {
  const { name, instructions, documents, searchGeneral } = project;
  const names = documents.slice(0, MAX_NAMES).map(({ rel }) => rel);
  const title = `the project “${name || "Untitled project"}”`;
  const text = [
    `The user is working on ${title}. Answer from its documents first.`,
    instructions.trim(),
    names.length > 0 && `Its documents: ${names.join(", ")}`,
  ];
  return {
    searchGeneral,
    text: text.filter(Boolean).join("\n\n"),
    search(question) {
      const found = search(index, question);
      const named = namedDocs(index, question, found.sources);
      const excerpts = [found.text.replace(EXCERPTS_HEADER, ""), ...named.map(toExcerpt)];
      const matching = excerpts.join("\n\n").trim();
      const text = matching || (question.trim() && openingsOf(index));
      const header = matching ? "Relevant excerpts from" : "The beginnings of";
      return {
        text: text && `${header} the documents of ${title}.\n\n${text}`,
        sources: [...found.sources, ...named.map(({ source }) => source)],
      };
    },
  };
}

/** "What does it cost?" shares no word with an offer, and is about it all the same. */
function openingsOf({ chunks }: SearchIndex): string {
  const names = [...new Set(chunks.map(({ source }) => source))].slice(0, OPENINGS.docs);
  const heads = names.map((rel) => {
    const own = chunks.filter(({ source }) => source === rel).slice(0, OPENINGS.chunks);
    return { rel, text: joinRun(own), cut: false };
  });
  const { documents } = documentsFor(heads, [], OPENINGS.bytes);
  return documents.map(({ source, content }) => toExcerpt({ source, text: content })).join("\n\n");
}
