/**
 * NAME     inline-corpus: whether a call carries the whole knowledge base
 * PURPOSE  Lanes that run throughout a meeting send only excerpts of a large knowledge base.
 * SCOPE    inlineCorpus
 */
const TRIMMED_FEATURES = new Set(["cue", "brief", "digest", "captions", "roster"]);
const INLINE_CORPUS_MAX_BYTES = 32 * 1024;

export function inlineCorpus({
  provider,
  feature,
  corpusBytes,
}: {
  provider: string;
  feature: string;
  corpusBytes: unknown;
}): boolean {
  if (provider !== "managed" || !TRIMMED_FEATURES.has(feature)) return true;
  const bytes = Number(corpusBytes ?? Number.NaN);
  return Number.isFinite(bytes) && bytes <= INLINE_CORPUS_MAX_BYTES;
}
