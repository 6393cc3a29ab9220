/**
 * NAME     material: what a prompt includes of the user's documents
 * PURPOSE  The project in use comes first. The knowledge folder follows, unless the project leaves it out.
 * SCOPE    createMaterial, for typed and spoken questions
 */
import { search } from "#main/knowledge/retrieval/index.ts";
import type { KnowledgeCorpus } from "#main/knowledge/corpus/index.ts";
import type { Excerpts, Material, ProjectMaterial } from "./contract.ts";

interface Deps {
  corpus: () => KnowledgeCorpus | null;
  project: () => ProjectMaterial | null;
}

const NOTHING: Excerpts = { text: "", sources: [] };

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
    const found = [
      inUse ? inUse.search(question) : NOTHING,
      general ? search(general.index, question, general) : NOTHING,
    ].filter((one) => one.text !== "");
    return {
      text: found.map((one) => one.text).join("\n\n"),
      sources: found.flatMap((one) => one.sources),
    };
  }
  return {
    text,
    excerptsFor,
    forQuestion: (question) => [text(), excerptsFor(question).text].filter(Boolean).join("\n\n"),
  };
}
