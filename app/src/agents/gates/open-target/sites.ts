/**
 * NAME     sites: finds the sites that a task names, by spoken name or written address
 * PURPOSE  A run may open the sites that the user named. "notes.md" is a file, not a site.
 * SCOPE    Exports SITES and hostsIn.
 * NOTES    Sites whose name is mainly an everyday word are omitted.
 */
const HOSTS: Readonly<Record<string, string>> = {
  "google.com": "google, google maps, google flights",
  "mail.google.com": "gmail",
  "docs.google.com": "google docs, google sheets, google slides",
  "drive.google.com": "google drive",
  "news.google.com": "google news",
  "calendar.google.com": "google calendar",
  "x.com": "twitter, tweet",
  "yahoo.com": "yahoo",
  "mail.yahoo.com": "yahoo mail",
  "amazon.com": "amazon",
  "youtube.com": "youtube",
  "netflix.com": "netflix",
  "facebook.com": "facebook",
  "instagram.com": "instagram",
  "linkedin.com": "linkedin",
  "reddit.com": "reddit",
  "wikipedia.org": "wikipedia",
  "ebay.com": "ebay",
  "etsy.com": "etsy",
  "github.com": "github",
  "pinterest.com": "pinterest",
  "tiktok.com": "tiktok",
  "imdb.com": "imdb",
  "walmart.com": "walmart",
  "bing.com": "bing",
  "duckduckgo.com": "duckduckgo",
  "kayak.com": "kayak",
  "expedia.com": "expedia",
  "airbnb.com": "airbnb",
  "doordash.com": "doordash",
  "yelp.com": "yelp",
  "quora.com": "quora",
  "espn.com": "espn",
  "cnn.com": "cnn",
  "bbc.com": "bbc",
  "nytimes.com": "new york times",
  "news.ycombinator.com": "hacker news",
  "flipkart.com": "flipkart",
  "zomato.com": "zomato",
  "swiggy.com": "swiggy",
  "myntra.com": "myntra",
  "irctc.co.in": "irctc",
  "hotstar.com": "hotstar",
  "tripadvisor.com": "tripadvisor",
  "craigslist.org": "craigslist",
  "zillow.com": "zillow",
  "glassdoor.com": "glassdoor",
  "coursera.org": "coursera",
  "udemy.com": "udemy",
  "khanacademy.org": "khan academy",
  "quizlet.com": "quizlet",
  "canva.com": "canva",
  "dropbox.com": "dropbox",
  "icloud.com": "icloud",
  "theguardian.com": "the guardian",
  "washingtonpost.com": "washington post",
  "wsj.com": "wall street journal",
  "timesofindia.indiatimes.com": "times of india",
  "cricbuzz.com": "cricbuzz",
  "espncricinfo.com": "espncricinfo",
  "bestbuy.com": "best buy",
  "nike.com": "nike",
  "allrecipes.com": "allrecipes",
  "ikea.com": "ikea",
  "costco.com": "costco",
  "homedepot.com": "home depot",
  "wayfair.com": "wayfair",
  "sephora.com": "sephora",
  "instacart.com": "instacart",
};

/** Spoken name to public host. */
export const SITES: ReadonlyMap<string, string> = new Map(
  Object.entries(HOSTS).flatMap(([host, names]) =>
    names.split(", ").map((name) => [name, host] as const),
  ),
);

/** Matches whole words outside addresses, so that "amazon.in" does not also name amazon.com. */
export const SITE_RE = new RegExp(
  `(?<![\\p{L}\\p{N}@.])(?:${[...SITES.keys()]
    .toSorted((a, b) => b.length - a.length)
    .map((name) => name.replaceAll(" ", "\\s+"))
    .join("|")})(?![\\p{L}\\p{N}]|\\.[a-z])`,
  "gu",
);

const ENDINGS =
  "com|org|net|edu|gov|info|biz|io|co|dev|tv|fm|me|online|site|store|shop|blog|news|tech|cloud|world|page|" +
  "uk|us|in|ca|au|nz|ie|de|at|ch|fr|be|nl|lu|es|pt|it|gr|se|no|dk|fi|cz|sk|hu|ro|bg|hr|si|ua|ru|tr|il|ae|sa|eg|za|ng|ke|" +
  "jp|cn|kr|tw|hk|sg|my|th|vn|id|ph|pk|bd|lk|np|br|mx|ar|cl|eu";
/** Top-level domains that are also file extensions. They count only after a verb such as "go to". */
const FILE_ENDINGS = "is|ai|app|md|mov|zip|py|pl|rs|sh|so|cc|ps|to";

const LABELS = "(?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\\.){1,8}";
const GOES_THERE = "(?:visit|browse|go to|log in to|log into|sign in to|website|site) ";
/** A written address. Excludes mail addresses, file names and path segments. */
const DOMAIN_RE = new RegExp(
  "(?<![\\p{L}\\p{N}@=._/\\\\-])(?:" +
    `(?:https?:\\/\\/|www\\.)(${LABELS}[a-z]{2,24})` +
    `|((?:(?<=(?<!\\p{L})${GOES_THERE})${LABELS}(?:${FILE_ENDINGS})|${LABELS}(?:${ENDINGS})))` +
    ")(?![\\p{L}\\p{N}@_-]|\\.[\\p{L}\\p{N}])",
  "gu",
);

/** The hosts that folded words name, in the order found, each once. */
export function hostsIn(t: string): string[] {
  const hosts = [...t.matchAll(DOMAIN_RE)].map((found) =>
    (found[1] ?? found[2] ?? "").replace(/^www\./u, ""),
  );
  // naming a browser does not name its maker's site
  for (const [name] of t.replace(/google\s+chrome/gu, "chrome").matchAll(SITE_RE)) {
    const host = SITES.get(name.replace(/\s+/gu, " "));
    if (host !== undefined && !hosts.some((known) => isHostOf(known, host))) hosts.push(host);
  }
  return [...new Set(hosts)];
}

/** True when the host is the site or one of its subdomains. */
export function isHostOf(host: string, site: string): boolean {
  return host === site || host.endsWith(`.${site}`);
}

export const hostOf = (url: string): string => new URL(url).hostname.replace(/^www\./u, "");
