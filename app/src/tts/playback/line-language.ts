/**
 * NAME     line-language: detects the language of a line that has no language tag
 * PURPOSE  A typed answer read aloud sounds like the language it is written in.
 * SCOPE    lineLanguage
 */
import { speakLanguage } from "#main/moxel/talk/reply-language.ts";
import { extractLeadingLang } from "#page/lib/moxel/script/beats/index.ts";

/** `pin`: the language chosen in Settings, or "auto". */
export function lineLanguage(text: string, tag: unknown, pin: string | undefined): string {
  return speakLanguage(tag ?? extractLeadingLang(text).lang, pin);
}
