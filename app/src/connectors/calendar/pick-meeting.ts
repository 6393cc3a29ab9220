/**
 * NAME     pick-meeting: chooses the calendar event that a call belongs to
 * PURPOSE  People join early, overrun and block time for themselves, so the event under way is not always the call.
 * SCOPE    pickMeeting; pure
 */
import { isRecord, recordsIn, type UnknownRecord } from "#main/shared/values.ts";
import { hostsMatch, type JoinLink, extractMeetingUrl } from "./join-link.ts";

export interface Meeting {
  /** "" if the event has none. */
  title: string;
  startDate: string;
  endDate: string;
  url: string | null;
  joinHost: string | null;
  location: string | null;
  organizer: string | null;
  attendees: { name?: string; accepted: boolean; isCurrentUser: boolean }[];
}

/** How long before its start an event counts. */
const EARLY_MS = 900_000;
/** An event this close to its end gives way to one that is about to start. */
const ENDING_MS = 300_000;

interface Candidate {
  event: UnknownRecord;
  start: number;
  end: number;
  link: JoinLink | null;
  attendees: UnknownRecord[];
}

/** `joinHost` is the site that the call runs on, whose event is preferred. */
export function pickMeeting(
  events: readonly unknown[],
  { now, joinHost = "" }: { now: number; joinHost?: string },
): Meeting | null {
  const candidates = events.flatMap((event) => candidateOf(event, now));
  const isNextNear = candidates.some(({ start }) => start > now);
  const rank = ({ start, end, link, attendees }: Candidate): number[] => {
    const own = attendees.find((one) => one["isCurrentUser"] === true);
    const isFocusBlock = !link && attendees.every((one) => one === own);
    const underWay = isNextNear && end - now <= ENDING_MS ? 2 : 0;
    return [
      link && hostsMatch(link.host, joinHost) ? 0 : 1,
      own && own["accepted"] !== true ? 1 : 0,
      isFocusBlock ? 1 : 0,
      start > now ? 1 : underWay,
      Math.abs(start - now),
    ];
  };
  const [best] = candidates
    .map((candidate) => ({ candidate, keys: rank(candidate) }))
    .sort((a, b) => a.keys.map((key, at) => key - (b.keys[at] ?? 0)).find(Boolean) ?? 0);
  return best ? meetingOf(best.candidate) : null;
}

function candidateOf(event: unknown, now: number): Candidate[] {
  if (!isRecord(event) || event["isAllDay"] === true) return [];
  const [start, end] = [
    Date.parse(textOf(event["startDate"])),
    Date.parse(textOf(event["endDate"])),
  ];
  if (!(start - EARLY_MS <= now && now <= end)) return [];
  const attendees = recordsIn(event["attendees"]);
  return [{ event, start, end, link: extractMeetingUrl(event), attendees }];
}

function meetingOf({ event, link, attendees }: Candidate): Meeting {
  return {
    title: textOf(event["title"]),
    startDate: textOf(event["startDate"]),
    endDate: textOf(event["endDate"]),
    url: link?.url ?? null,
    joinHost: link?.host ?? null,
    location: textOf(event["location"]) || null,
    organizer: personName(event["organizer"]),
    attendees: attendees.map((one) => {
      const name = personName(one["name"]);
      return {
        ...(name && { name }),
        accepted: one["accepted"] === true,
        isCurrentUser: one["isCurrentUser"] === true,
      };
    }),
  };
}

/** An address is not a name. */
function personName(value: unknown): string | null {
  const name = textOf(value).trim();
  return name && !name.includes("@") ? name : null;
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
