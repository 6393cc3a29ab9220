/**
 * NAME     knowledge: the Knowledge page
 * PURPOSE  What Moxel answers from, how Moxel speaks, and the skills that the user added.
 * SCOPE    startKnowledge, refreshKnowledgePage
 */
import { bindKnowledgeFolder, refreshKnowledge } from "./knowledge-folder.ts";
import { bindPersonaFolder, refreshPersonaStatus } from "./persona-folder.ts";
import { bindPersonaForm, refreshPersonaForm } from "./persona-form.ts";
import { bindSkillImport, refreshSkillsList } from "./skills.ts";

export function startKnowledge(): void {
  bindKnowledgeFolder();
  bindPersonaForm();
  bindPersonaFolder(refreshPersonaForm);
  bindSkillImport();
  window.ov.on("persona:indexing", ({ active }) => void (active || refreshPersonaStatus()));
}

export async function refreshKnowledgePage(): Promise<void> {
  await Promise.all([refreshKnowledge(), refreshPersonaForm(), refreshSkillsList()]);
}
