/**
 * NAME     models: the models that Settings offers, as a page sees them
 * PURPOSE  The picker lists only models that the main process can call.
 * SCOPE    Types only, with no imports, since both pages and the main process use them.
 */
export interface ModelChoice {
  id: string;
  label: string;
}

/** By provider. */
export type ModelCatalogue = Record<
  string,
  { choices: ModelChoice[]; defaults: { fast: string; smart: string } }
>;
