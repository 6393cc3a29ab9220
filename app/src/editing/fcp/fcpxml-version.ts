/**
 * NAME     fcpxml-version: the version that an FCPXML file declares on its root element
 * NOTES    xmllint validates any root element that the DTD knows, so the root is checked here.
 */
import { isVersion } from "./dtd-folder.ts";

const PROLOG = /(?:\s+|<\?[\s\S]*?\?>|<!--[\s\S]*?-->)/y;
const DOCTYPE =
  /<!DOCTYPE\s(?:[^<>[\]"']|"[^"]*"|'[^']*')*(?:\[(?:[^\]"'<]|"[^"]*"|'[^']*'|<!--(?:(?!-->)[\s\S])*-->|<(?!!--))*\]\s*)?>/y;
const ROOT = /<fcpxml(?=[\s/>])((?:[^<>"']|"[^"]*"|'[^']*')*)>/y;
const ATTRIBUTE = /\s+([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/gy;

/** Takes the start of a file. */
export function fcpxmlVersion(text: string): string | null {
  let at = text.startsWith("\ufeff") ? 1 : 0;
  const match = (pattern: RegExp) => {
    pattern.lastIndex = at;
    const found = pattern.exec(text);
    if (found) at = pattern.lastIndex;
    return found;
  };
  while (match(PROLOG));
  if (match(DOCTYPE)) while (match(PROLOG));
  const attributes = match(ROOT)?.[1] ?? "";
  const version = [...attributes.matchAll(ATTRIBUTE)].find(([, name]) => name === "version");
  const value = version?.[2] ?? version?.[3] ?? "";
  return isVersion(value) ? value : null;
}
