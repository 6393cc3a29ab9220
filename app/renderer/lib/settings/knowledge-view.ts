/**
 * NAME     knowledge-view: what the Knowledge page says about folders, skills and the persona
 * PURPOSE  The page names what was left out of a folder, so that a missing answer has an explanation.
 * SCOPE    KnowledgeView. Pure.
 */
import type { KnowledgeStatus } from "#bridge/types/content-sources.ts";
import type { AppSkillRow, Refused, SkillRow as ListedSkill } from "#bridge/types/skills.ts";
import { PlatformFace } from "../words/platform-face.ts";

/** One of the user's own skills. */
export interface SkillRow {
  name: string;
  hint: string;
  slug: string;
  kind: "app" | "playbook";
  /** The row has a switch. */
  toggle: boolean;
  /**
   * False for an app's guide, which has no switch to show it.
   */
  on: boolean;
  /** The row has a Remove button. */
  remove: boolean;
}

/**
 * Any count may be absent. The functions below treat an absent one as zero, or as false for a
 * flag.
 */
type Counts = Partial<KnowledgeStatus>;
type AppSkillsAnswer = { ok: true; skills: readonly AppSkillRow[] } | Refused | null;

/**
 * A file of exactly this size, 65,536 bytes, is still accepted.
 */
const MAX_FILE_BYTES = 64 * 1024;
const MAX_EXTENSIONS = 3;

/**
 * With no bundled guide this would read "0 guides"; `builtInShown` is false in that case.
 */
function builtInLine(apps: readonly AppSkillRow[]): string {
  const count = apps.filter(({ source }) => source === "bundled").length;
  return `Moxel comes with ${many(count, "guide")}, each used while its app or site is in front.`;
}

function builtInShown(answer: AppSkillsAnswer): boolean {
  // A null or refused answer gives false. The test for `ok` must come first, since only a good
  // answer has `skills`.
  return answer?.ok === true && answer.skills.some(({ source }) => source === "bundled");
}

/** Added skills first, then learned ones, then those for an app. */
function ownSkillRows(
  skills: readonly ListedSkill[],
  apps: readonly AppSkillRow[],
  active: ReadonlySet<string>,
): SkillRow[] {
  // Each call picks one source and keeps the order of the input. Bundled skills get no row because
  // no call asks for them.
  const playbooks = (source: ListedSkill["source"]) =>
    skills
      .filter((skill) => skill.source === source)
      .map(({ slug, name, description, hasError }): SkillRow => {
        // A learned skill's own description is set aside for a fixed line, and an unreadable file
        // overrides both below.
        const hint = source === "learned" ? "Learned from a walkthrough" : description;
        return {
          name: name.replaceAll('\\"', '"'), // a learned skill's front matter escapes them
          hint: hasError ? "Its file can’t be read" : hint,
          slug,
          kind: "playbook",
          toggle: true,
          on: active.has(slug),
          remove: source === "added",
        };
      });
  const ownApps = apps
    .filter(({ source }) => source === "user")
    .map(({ slug, name }): SkillRow => {
      const hint = "Used by itself while its app or site is in front";
      return { name, hint, slug, kind: "app", toggle: false, on: false, remove: true };
    });
  return [...playbooks("added"), ...playbooks("learned"), ...ownApps];
}

/** Returns "" for a file that may be read. */
function skillFileProblem({ name, size }: Pick<File, "name" | "size">): string {
  // Only the ending of the name is tested, in either case, so `Notes.MD` passes. The content isn't
  // looked at.
  if (!/\.(md|markdown|txt)$/i.test(name)) return "Choose a .md or .txt file.";
  if (size === 0) return "That file is empty.";
  return size > MAX_FILE_BYTES ? "That skill is too long. Keep it under 64 KB." : "";
}

function personaNote(persona: { inUse: boolean; folder: string; saved: boolean }): string {
  const { inUse, folder, saved } = persona;
  // The order of these tests decides. A saved persona that isn't in use, with a folder set, gets
  // the folder's line and not "Not in use", because the folder is what saving would replace.
  if (inUse && saved) return "In use. Moxel reads this before every answer.";
  if (folder && !inUse)
    return "The persona folder under Advanced is in use. Saving this replaces it.";
  return saved ? "Not in use. Save it again to use it." : "Moxel speaks his usual way.";
}

/** Names the documents that the user would expect to be searched. Null if there are none. */
function leftOut({ notLocal = 0, locked = 0, needsTool = 0, overLimit = false }: Counts): {
  text: string;
  title: string;
} | null {
  // Only these four reasons count. A folder whose sole trouble is unsupported or skipped files
  // gives null, and `describeCorpus` is where those are told.
  if (notLocal + locked + needsTool === 0 && !overLimit) return null;
  // A reason that doesn't apply leaves false in the list, which is filtered out before joining.
  // Here and in `title` the reasons stand in the same order, so that the short text and the advice
  // run parallel.
  const text = [
    overLimit && "Part of this large folder",
    notLocal > 0 && `${notLocal} only in the cloud`,
    locked > 0 && `${many(locked, "locked PDF")}`,
    needsTool > 0 && `${many(needsTool, "PDF")} that can’t be read yet`,
  ];
  const title = [
    overLimit && "The folder holds more than Moxel can search. Choose a smaller one.",
    notLocal > 0 && `${away(notLocal)}. Download them, then index the folder again.`,
    locked > 0 && `${lockedPdfs(locked)}. Save a copy without the password to search it.`,
    needsTool > 0 &&
      "This version can’t read PDFs. Save them as Word or text files to search them.",
  ];
  return { text: text.filter(Boolean).join(", "), title: title.filter(Boolean).join(" ") };
}

/** "164 of 355 files": the folder visibly holds more than were read. */
function corpusNotice({ fileCount = 0, filesSeen = 0 }: Counts): string {
  // The plural follows the number next to the noun, which is `filesSeen` in the first form. If
  // that count is absent it is 0, and the plain form is used.
  return filesSeen > fileCount
    ? `${fileCount} of ${many(filesSeen, "file")} read`
    : `${many(fileCount, "file")} read`;
}

function describeCorpus(status: Counts | null): string {
  // No files read means "empty", even if other counts say that files were skipped or locked.
  if (!status?.fileCount) return "empty";
  const count = (
    key: {
      /**
       * Keeps only the keys that hold numbers, so asking for a flag such as `overLimit` doesn't
       * compile. The optional fields let undefined into the type, hence the test of `key`; an
       * absent count becomes NaN and then 0.
       */
      [Key in keyof Counts]: Counts[Key] extends number | undefined ? Key : never;
    }[keyof Counts],
  ) => Number(key && status[key]) || 0;
  const { bytes = 0, chunks = 0 } = status;
  // From 1,048,576 bytes up the size is in MB with one decimal, so 1.5 × 1024² gives "1.5 MB".
  // Below that it is in whole KB: 2048 gives "2 KB", and under 512 bytes rounds to "0 KB".
  const size =
    bytes >= 1024 ** 2 ? `${(bytes / 1024 ** 2).toFixed(1)} MB` : `${Math.round(bytes / 1024)} KB`;
  // Three reasons for skipping are told as one figure.
  const skipped = count("ignored") + count("skippedBinary") + count("skippedLarge");
  const readers = status.readersInstallable === true;
  const [pdfs, images] = [count("needsTool"), count("imagesNoTool")];
  const later = "can’t be read in this version yet";
  // The order here is the order on the page. The size is always given, even at "0 KB", while a
  // part whose count is zero is false and gets dropped.
  return [
    corpusNotice(status),
    size,
    chunks > 0 && `${chunks.toLocaleString("en")} chunks`,
    count("extracted") > 0 && `${count("extracted")} extracted`,
    skipped > 0 && `${skipped} skipped`,
    count("evicted") > 0 && `${count("evicted")} over budget`,
    status.overLimit === true && "too large, some files left out",
    count("unsupported") > 0 && `${count("unsupported")} unreadable${extensions(status)}`,
    pdfs > 0 &&
      `${pdfs} PDFs ${readers ? "need poppler. Install it with: brew install poppler" : later}`,
    images > 0 && `${images} images ${later}`,
    count("noTextLayer") > 0 && `${count("noTextLayer")} scanned PDFs have no text`,
    count("locked") > 0 && lockedPdfs(count("locked")),
    count("notLocal") > 0 && away(count("notLocal")),
    count("extractFailed") > 0 && `${count("extractFailed")} failed to extract`,
    status.noCoreFiles === true && "add memories.md for always-on context",
  ]
    .filter(Boolean)
    .join(" · ");
}

function extensions({ unsupportedByExt = {} }: Counts): string {
  // `toSorted` leaves the status untouched and keeps ties in their given order. With .key 1, .psd
  // 5, .zip 2 and .mov 1 the result is " (5 .psd, 2 .zip, 1 .key)"; the rest is cut without a
  // mark, so the figures may add up to less than the total before them.
  const most = Object.entries(unsupportedByExt)
    .toSorted(([, a], [, b]) => b - a)
    .slice(0, MAX_EXTENSIONS);
  return most.length > 0 ? ` (${most.map(([name, n]) => `${n} ${name}`).join(", ")})` : "";
}

/**
 * One and many have separate entries, and only the second is given the number. The sentence has no
 * full stop of its own: `leftOut` adds one, and `describeCorpus` joins it to other parts.
 */
function away(count: number): string {
  return count === 1
    ? PlatformFace.say("knowledge.away-one")
    : PlatformFace.say("knowledge.away-many", { n: count });
}

/**
 * Written out twice because the verb changes with the number, which `many` can't do.
 */
function lockedPdfs(count: number): string {
  return count === 1
    ? "1 PDF is locked with a password"
    : `${count} PDFs are locked with a password`;
}

/**
 * Adds a plain "s" for any count but 1, zero included, so it suits only nouns with a regular
 * plural.
 */
function many(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? "" : "s"}`;
}

export const KnowledgeView = Object.freeze({
  builtInLine,
  builtInShown,
  ownSkillRows,
  skillFileProblem,
  personaNote,
  leftOut,
  corpusNotice,
  describeCorpus,
});
