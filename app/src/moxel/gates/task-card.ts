/**
 * NAME     task-card: the tasks that count as larger work
 * PURPOSE  Most tasks start directly on the user's words; building software shows its card first.
 * SCOPE    taskCard; LARGE_BUILD_RE, matched on words with single spaces
 */

const MAKING = "(?:design|build|make|create|develop|code|write|program|prototype)";
/** No small word describes software: "create an account on the site" builds nothing. */
const DESCRIBING = String.raw`(?!(?:on|in|at|to|for|from|with|about|of|the|this|that) )[\w-]+`;
const SOFTWARE =
  "(?:apps?|application|web *site|web *app|site|software|program|game|plugin|extension|script|saas|api|backend|landing page)";

export const LARGE_BUILD_RE = new RegExp(
  String.raw`\b${MAKING} (?:(?:me|us|for me) )?(?:(?:an?|my|our) )?(?:new )?(?:${DESCRIBING} ){0,2}${SOFTWARE}\b`,
  "i",
);

export type TaskCardVerdict = { card: true; why: "build" } | { card: false; why: null };

export function taskCard(task: string): TaskCardVerdict {
  const words = task.normalize("NFKC").replace(/\s+/g, " ").trim();
  return LARGE_BUILD_RE.test(words) ? { card: true, why: "build" } : { card: false, why: null };
}
