/**
 * NAME     written-pages: recognises pages whose titles and addresses quote what people wrote
 * PURPOSE  A pull request "Fix checkout flow" and an article about payments take no money.
 * SCOPE    Exports isWrittenPage and isHostOnly for the money evidence, and isListPage.
 * NOTES    Most of these sites have a till, too, so only the paths of such pages count, never a whole site.
 */
import { fold } from "./fold.ts";

const SEARCHES = String.raw`(?:[a-z]+\.)*(?:google\.[a-z.]{2,6}/search|bing\.com/search|duckduckgo\.com/|search\.yahoo\.[a-z.]{2,6}/search|ecosia\.org/search|search\.brave\.com/search|startpage\.com/(?:do|sp)/search)(?=[?;/]|$)`;
const PAGES = String.raw`
  github\.com/(?!(?:settings|sponsors|marketplace|account|organizations|orgs|enterprises|github-copilot|copilot|apps|features|solutions|users)/)[\w.-]+/[\w.-]+(?:/?(?:[?#]|$)|/(?:issues|pulls?|discussions|tree|blob|edit|commits?|compare|wiki|actions|projects|releases|labels|milestones)(?![\w-]))
  gitlab\.com/(?!groups/)(?:[\w.-]+/)+-/(?:issues|merge_requests|work_items|blob|tree|commits?|pipelines|jobs|wikis|boards|snippets)(?![\w-])
  bitbucket\.org/[\w.-]+/[\w.-]+/(?:pull-requests|src|issues|commits|branch|pipelines)(?![\w-])
  [\w.-]+/(?:[\w.-]+/)+(?:pull|-/issues|-/merge_requests)/\d+(?!\w)
  (?:[\w-]+\.atlassian\.net|jira\.[\w.-]+|[\w.-]+/jira)/browse/[a-z]\w+-\d+(?!\w)
  [\w-]+\.atlassian\.net/(?:wiki/spaces|jira/(?:software|core|servicedesk|work-management|dashboards|your-work|for-you|people|projects|filters))(?![\w-])
  linear\.app/[\w-]+/(?:issue|team|project|view|document|cycle|initiative|inbox|my-issues)(?![\w-])
  trello\.com/[bc]/
  app\.asana\.com/\d+/(?:\d|home|inbox|search|portfolio)
  app\.clickup\.com/(?:t|\d+/(?:v|t|home|docs|inbox|chat))(?![\w-])
  [\w-]+\.monday\.com/(?:boards|docs|dashboards)/
  (?:stackoverflow|serverfault|superuser|askubuntu|[\w-]+\.stackexchange)\.com/questions/
  (?:[\w-]+\.){1,2}wikipedia\.org/(?:wiki|w)/
  (?:www\.)?linkedin\.com/(?:jobs/(?:view|search|collections)|feed|posts|pulse|messaging|notifications)(?![\w-])
  (?:[a-z]+\.)?reddit\.com/r/
  app\.slack\.com/client/
  (?:www\.)?figma\.com/(?:design|file|board|proto|slides)/
  docs\.google\.com/(?:document|spreadsheets|presentation|drawings)/(?:u/\d+/)?d/
  ${SEARCHES}
  (?:www\.)?youtube\.com/(?:watch|results)\?
  [\w-]+\.readthedocs\.io/
  (?:docs\.(?:stripe|github|gitlab|adyen|aws\.amazon)|learn\.microsoft|developers\.google)\.com/
  developer\.mozilla\.org/
  (?:developer\.(?:apple|paypal)|(?:www\.)?(?:stripe|razorpay))\.com/(?:docs|documentation)(?![\w-])
  (?:app\.slack\.com|docs\.google\.com|[\w-]+\.atlassian\.net)/?$
`;
const PAGE_RE = new RegExp(`^(?:https?://)?(?:${PAGES.trim().split(/\s+/u).join("|")})`, "u");

const HOST_ONLY_RE = /^(?:https?:\/\/)?[\w.-]*\/?$/u;
const TITLE_RE =
  / · (?:pull request|issue|discussion) #\d+ · [\w.-]+\/[\w.-]+|\([!#]\d+\) · (?:merge requests|issues) · |^\[[a-z]\w+-\d+\] .+ - jira(?!\p{L})| - (?:gmail|outlook|wikipedia|stack overflow|google (?:docs|sheets|slides))(?!\p{L})/u;

/** Safari shows only the host, and some address bars cannot be read. The title then tells the kind of page by itself. */
export const isHostOnly = (url: string): boolean => HOST_ONLY_RE.test(url);

/** Lists of mails. An open mail has a further part in its address, and "Empty Trash" stands above the deleted ones. */
const MAIL_LISTS = String.raw`(?:mail\.google\.com/mail/u/\d+/(?:\?[^#]*)?#|app\.fastmail\.com/mail/|outlook\.[a-z0-9.]+/mail/(?:\d+/)?)(?!spam|junk|trash|deleted)[^/]+/?$`;
const LIST_RE = new RegExp(`^(?:https?://)?(?:${SEARCHES}|${MAIL_LISTS})`, "u");
/** Safari's address field shows a host, or the words that were searched. Then the title tells. */
const LIST_HOST_RE =
  /^(?:https?:\/\/)?(?:(?:[a-z]+\.)*(?:google\.[a-z.]{2,6}|(?:bing|duckduckgo|yahoo|brave)\.com|ecosia\.org))?\/?$/u;
const LIST_TITLE_RE =
  / - (?:google[ -](?:search|suche|zoeken|sök|søgning|søk|haku|検索|검색|搜索|搜尋|поиск)|(?:recherche|buscar con|cerca con|pesquisa|szukaj w|поиск в) google|bing|ecosia|brave search|yahoo search)(?!\p{L})| (?:at|bei|en|su) duckduckgo(?!\p{L})|^(?:inbox|posteingang|boîte de réception|recibidos|posta in arrivo|caixa de entrada|postvak in|受信トレイ)(?!\p{L}).* - gmail/u;

/** True for a search's results, and a list of mails. Their links are named after what they open: "Buy desks". */
export function isListPage(url: unknown, title: unknown): boolean {
  const address = fold(url);
  return LIST_RE.test(address) || (LIST_HOST_RE.test(address) && LIST_TITLE_RE.test(fold(title)));
}

/** Reads the address as it stands. Decoding it could put such a page's name before another host. */
export function isWrittenPage(url: unknown, title: unknown): boolean {
  const address = fold(url);
  return (
    PAGE_RE.test(address) ||
    isListPage(url, title) ||
    (isHostOnly(address) && TITLE_RE.test(fold(title)))
  );
}
