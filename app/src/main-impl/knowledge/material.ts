/**
 * NAME     material: what a prompt includes of the user's documents
 * PURPOSE  The project in use comes first. The knowledge folder follows, unless the project leaves it out.
 * SCOPE    createMaterial, for typed and spoken questions
 */
import { lookup, sectionFor } from "#main/knowledge/catalog/index.ts";
import { namedDocs, search, toExcerpt } from "#main/knowledge/retrieval/index.ts";
import type { KnowledgeCorpus } from "#main/knowledge/corpus/index.ts";
import type { Excerpts, Material, ProjectMaterial } from "./contract.ts";

interface Deps {
  corpus: () => KnowledgeCorpus | null;
  project: () => ProjectMaterial | null;
}

const NOTHING: Excerpts = { text: "", sources: [] };
const MAX_NAMED = 2;
const NAMED_HEADER = "From the documents that the question names:";

export function createMaterial({ corpus, project }: Deps): Material {
  /** What applies now, in order. */
  function current(): { project: ProjectMaterial | null; general: KnowledgeCorpus | null } {
    const inUse = project();
    return { project: inUse, general: inUse?.searchGeneral === false ? null : corpus() };
  }
  function text(): string {
    const { project: inUse, general } = current();
    return [inUse?.text, general?.text].filter(Boolean).join("\n\n");
  }
  function excerptsFor(question: string): Excerpts {
    const { project: inUse, general } = current();
    const searched = general ? search(general.index, question, general) : NOTHING;
    const found = [
      inUse ? inUse.search(question) : NOTHING,
      general ? namedIn(question, general, searched.sources) : NOTHING,
      searched,
    ].filter((one) => one.text !== "");
    return {
      text: found.map((one) => one.text).join("\n\n"),
      sources: [...new Set(found.flatMap((one) => one.sources))],
    };
  }
  return {
    text,
    excerptsFor,
    forQuestion: (question) => [text(), excerptsFor(question).text].filter(Boolean).join("\n\n"),
  };
}

/** A search compares the words of documents, which rarely contain their own names. */
function namedIn(
  question: string,
  { catalog, bodies, index }: KnowledgeCorpus,
  searched: readonly string[],
): Excerpts {
  const sections = new Map<string, string>();
  for (const { id, owner } of lookup(catalog, question)) {
    const section = owner === null ? null : sectionFor(bodies.get(owner) ?? "", id);
    if (owner !== null && section && !sections.has(owner)) sections.set(owner, section.text);
    if (sections.size === MAX_NAMED) break;
  }
  for (const { source, text } of namedDocs(index, question, [...searched, ...sections.keys()]))
    if (sections.size < MAX_NAMED) sections.set(source, text);
  const excerpts = [...sections].map(([source, text]) => toExcerpt({ source, text }));
  return excerpts.length === 0
    ? NOTHING
    : { text: [NAMED_HEADER, ...excerpts].join("\n\n"), sources: [...sections.keys()] };
}
