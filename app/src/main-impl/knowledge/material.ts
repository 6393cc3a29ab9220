/**
 * NAME     material: what a prompt includes of the user's documents
 * PURPOSE  The project in use comes first. The knowledge folder follows, unless the project leaves it out.
 * SCOPE    createMaterial, for typed and spoken questions
 */
import { search } from "#main/knowledge/retrieval/index.ts";
import type { Material, ProjectMaterial } from "./contract.ts";
import type { KnowledgeCorpus } from "./context-reload.ts";

interface Deps {
  corpus: () => KnowledgeCorpus | null;
  project: () => ProjectMaterial | null;
}

export function createMaterial({ corpus, project }: Deps): Material {
  function join(ofProject: (project: ProjectMaterial) => string, general: () => string): string {
    const current = project();
    const parts = [current && ofProject(current), current?.searchGeneral !== false && general()];
    return parts.filter(Boolean).join("\n\n");
  }
  const text = () =>
    join(
      (current) => current.text,
      () => corpus()?.text ?? "",
    );
  const excerptsFor = (question: string) =>
    join(
      (current) => current.excerptsFor(question),
      () => {
        const { index, priority } = corpus() ?? {};
        return index ? search(index, question, { priority }).text : "";
      },
    );
  return {
    text,
    excerptsFor,
    forQuestion: (question) => [text(), excerptsFor(question)].filter(Boolean).join("\n\n"),
  };
}
