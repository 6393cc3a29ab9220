/**
 * NAME     models: the models that Settings offers, as a page sees them
 * PURPOSE  the picker lists what the main process can really ask
 * SCOPE    types only and nothing imported, since pages and the main process both read them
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
