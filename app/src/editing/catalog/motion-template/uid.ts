/**
 * NAME     uid: the name by which Final Cut Pro refers to a template file
 */
import { PE_TEMPLATES, USER_TEMPLATES } from "../final-cut/places.ts";
import type { TemplateKind } from "../record/types.ts";

const KINDS: ReadonlyMap<string, TemplateKind> = new Map([
  ["moti", "title"],
  ["moef", "effect"],
  ["motn", "generator"],
  ["motr", "transition"],
]);
/**
 * Tested against the path below a templates root, so a file outside these four folders gets no
 * uid.
 */
const KIND_FOLDER = /^(?:Titles|Effects|Generators|Transitions)\.localized\//;
const APP_ROOT = `/${PE_TEMPLATES}/`;

export function templateKind(file: string): TemplateKind | null {
  return KINDS.get(/\.([^./]+)$/.exec(file)?.[1] ?? "") ?? null;
}

/** "~/Titles.localized/…" for the user's templates, ".../Titles.localized/…" for the app's own. */
export function templateUid(file: string, { home }: { home: string }): string | null {
  // Refuses relative paths and control characters, but the range from U+007F to U+009F is taken
  // out first and so is let through.
  const isPlain = file.startsWith("/") && !/\p{Cc}/u.test(file.replace(/[\u007f-\u009f]/g, ""));
  if (!isPlain || file.split("/").includes("..") || !templateKind(file)) return null;
  const own = home.replace(/\/+$/, "");
  const userRoot = `${own}/${USER_TEMPLATES}/`;
  // The app's root may begin anywhere in the path, as it lies inside an app bundle. The user's
  // root has to be the very start and is tried first. An empty home, or "/", leaves only the app's
  // root.
  const at = file.indexOf(APP_ROOT);
  const [prefix, rest] =
    own && file.startsWith(userRoot)
      ? ["~/", file.slice(userRoot.length)]
      : [".../", at < 0 ? "" : file.slice(at + APP_ROOT.length)];
  return KIND_FOLDER.test(rest) ? prefix + rest : null;
}
