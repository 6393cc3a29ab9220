/**
 * NAME     record-parts: gathers what the page holds of its discussion
 * PURPOSE  A save adds everything that the user has typed and asked until then, an unfinished answer included.
 * SCOPE    ntOwnNotes for a save, ntShownRecord for Copy; collectExchanges, ntSetExchanges
 */
import type { SavedSession, SessionNotes } from "#bridge/types/notes.ts";
import { titleFromSummary } from "#page/lib/notetaker/discussion/title.ts";
import {
  conversation,
  forgetConversation,
  MAX_EXCHANGES,
  strippedAnswer,
} from "../../exchanges.ts";
import { clearTalkPage } from "../../talk-page.ts";
import { type Exchange, notes } from "../state.ts";
import { ntSyncThoughts } from "../thoughts.ts";

export function ntOwnNotes(): SessionNotes {
  ntSyncThoughts();
  const { held, notesText, aiNotesText, aiNotesEdited } = notes;
  return {
    ...(held.id !== null && { id: held.id }),
    notes: notesText,
    exchanges: [...(held.atStop?.exchanges ?? collectExchanges())],
    ...(aiNotesEdited && { aiNotes: aiNotesText, isSummaryEdited: true }),
  };
}

export function ntShownRecord(): Partial<SavedSession> {
  const { held, aiNotesText, sessionTurns } = notes;
  return {
    createdAt: new Date(held.startedAt).toISOString(),
    title: titleFromSummary(aiNotesText),
    ...ntOwnNotes(),
    aiNotes: aiNotesText,
    transcript: sessionTurns,
  };
}

export function collectExchanges(): Exchange[] {
  const { recentExchanges, exchangeShadow, streamBuffer } = conversation;
  return recentExchanges.map((exchange, at) => {
    const shadow = exchangeShadow[at + exchangeShadow.length - recentExchanges.length];
    const answer = exchange.answer ?? strippedAnswer(streamBuffer, false);
    return {
      question: exchange.question.trim() ? exchange.question : (shadow?.question ?? ""),
      answer: answer.trim() ? answer : (shadow?.answer ?? ""),
      feature: shadow?.feature ?? "ask",
    };
  });
}

/** Replaces the conversation. The user still reads an answer that is arriving, but it no longer belongs to it. */
export function ntSetExchanges(exchanges: readonly Exchange[]): void {
  forgetConversation({ keepsAnswer: true });
  clearTalkPage();
  const latest = exchanges.slice(-MAX_EXCHANGES);
  conversation.exchangeShadow = latest.map((exchange) => ({ ...exchange }));
  conversation.recentExchanges = latest.map(({ question, answer }) => ({ question, answer }));
}
