/**
 * NAME     documents: answers from the user's documents
 * PURPOSE  A question that is sent without the right passages gets no answer, so a fault in the app shows.
 * SCOPE    quoteDocuments
 */
import { Fields } from "../exchange.ts";
import { countShared } from "./lookup.ts";
import { readScreen } from "./screen.ts";

const MIN_SHARED_WORDS = 2;
/** The tags around a passage, and headings in capitals. */
const NO_SENTENCE =
  /^[<[]|^“…”|^Relevant excerpts|^The beginnings of|^The user (?:attached|is working)|^It is material/;

/** Quotes the sentence that shares most words with the question. Null if no document bears on it. */
export function quoteDocuments(words: string, input: Fields): string | null {
  const spoken = input.recordOr("source").recordOr("folder");
  const typed = input.recordOr("folder");
  // "The one in Documents" answers a question about which folder; this is what was asked before it.
  const question = typed.textOr("asked", "") || spoken.textOr("asked", "") || words;
  const documents = [...spoken.list("documents"), ...typed.list("documents")].map((document) => {
    const fields = new Fields(document);
    return { text: fields.textOr("content", ""), source: fields.textOr("source", "") };
  });
  // The knowledge includes attached files. Only a typed question has a context: the selected text and the screen.
  const knowledge = input.recordOr("account").textOr("knowledge", "");
  const lines = `${knowledge}\n${input.textOr("context", "")}`.split("\n");
  const isText = (line: string): boolean => !readScreen(line, "").elements.length;
  documents.push({ text: lines.filter(isText).join("\n"), source: "" });

  const [best] = documents
    .flatMap(({ text, source }) =>
      text.split(/(?<=[.!?])\s+|\n+/).map((line) => ({ sentence: line.trim(), source })),
    )
    .filter(({ sentence }) => sentence && !NO_SENTENCE.test(sentence))
    .map((it) => ({ ...it, shared: countShared(it.sentence, question) }))
    .toSorted((a, b) => b.shared - a.shared);
  if (!best || best.shared < MIN_SHARED_WORDS) return null;
  return `${best.source ? `From ${best.source}` : "It says"}: ${best.sentence}`;
}
