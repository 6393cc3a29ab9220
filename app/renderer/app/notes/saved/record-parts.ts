/**
 * NAME     record-parts: gathers what a discussion's record is made from
 * PURPOSE  A save holds everything that the page holds at that moment, an unfinished answer included.
 * SCOPE    ntRecordParts, emptyParts, collectExchanges, ntSetExchanges
 */
import type { RecordParts } from "#page/lib/notetaker/discussion/record.ts";
import type { Exchange } from "#page/lib/notetaker/discussion/rules.ts";
import {
  conversation,
  forgetConversation,
  MAX_EXCHANGES,
  strippedAnswer,
} from "../../exchanges.ts";
import { pageState } from "../../page-state.ts";
import { clearTalkPage } from "../../talk-page.ts";
import { notes } from "../state.ts";
import { ntSyncThoughts } from "../thoughts.ts";

export function ntRecordParts(): RecordParts {
  ntSyncThoughts();
  return {
    turns: [...notes.sessionTurns],
    exchanges: collectExchanges(),
    thoughts: notes.notesText,
    summary: notes.aiNotesText,
    speakers: [...notes.ntSpeakers],
    endedAt: Date.now(),
    meta: { provider: pageState.settings?.provider ?? "unknown" },
  };
}

/** For a discussion of which the page holds nothing. */
export function emptyParts(): RecordParts {
  return {
    turns: [],
    exchanges: [],
    thoughts: "",
    summary: "",
    speakers: [],
    endedAt: Date.now(),
    meta: {},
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
