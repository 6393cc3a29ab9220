/**
 * NAME     material: what a prompt includes of the user's documents
 * PURPOSE  The project in use comes first. The knowledge folder follows, unless the project leaves it out.
 * SCOPE    createMaterial, for every way of asking
 */
import { overview } from "#main/knowledge/catalog/index.ts";
import {
  type Asked,
  asksForList,
  chooseAttached,
  chooseDocuments,
  type Chosen,
  writeAttached,
  writeExcerpts,
} from "#main/knowledge/choose/index.ts";
import type { KnowledgeCorpus } from "#main/knowledge/corpus/index.ts";
import { EXCERPTS_HEADER } from "#main/knowledge/retrieval/index.ts";
import type { Excerpts, Material, ProjectMaterial } from "./contract.ts";

interface Deps {
  corpus: () => KnowledgeCorpus | null;
  project: () => ProjectMaterial | null;
  /** The questions before the current one, the latest first. */
  before?: () => readonly string[];
}

export function createMaterial({ corpus, project, before = () => [] }: Deps): Material {
  /** What applies now, in order. */
  function current(): { project: ProjectMaterial | null; general: KnowledgeCorpus | null } {
    const inUse = project();
    return { project: inUse, general: inUse?.searchGeneral === false ? null : corpus() };
  }
  function text(): string {
    const { project: inUse, general } = current();
    return [inUse?.text, general?.text].filter(Boolean).join("\n\n");
  }
  function excerptsAbout(asked: Asked): Excerpts {
    const { project: inUse, general } = current();
    const found = inUse
      ? [
          toExcerpts(
            chooseDocuments(inUse.documents, asked, { inUse: true }),
            `Relevant excerpts from the documents of ${inUse.title}.`,
          ),
        ]
      : [];
    if (general) found.push(toExcerpts(chooseDocuments(general, asked), EXCERPTS_HEADER));
    const list = general && asksForList(asked.words) ? overview(general.catalog) : "";
    return {
      text: [...found.map((one) => one.text), list].filter(Boolean).join("\n\n"),
      sources: [...new Set(found.flatMap((one) => one.sources))],
    };
  }
  return {
    text,
    excerptsFor: (words) => excerptsAbout({ words }),
    forQuestion(words) {
      const excerpts = excerptsAbout({ words, before: before() });
      return [text(), excerpts.text].filter(Boolean).join("\n\n");
    },
    attached: async (documents, words) =>
      writeAttached(await chooseAttached(documents, { words, before: before() })),
  };
}

function toExcerpts(chosen: Chosen, header: string): Excerpts {
  return {
    text: writeExcerpts(chosen, header),
    sources: chosen.documents.map(({ name }) => name),
  };
}
