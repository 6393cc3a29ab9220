/**
 * NAME     line-language: the language of a line that comes with none
 * PURPOSE  a typed answer read aloud sounds like the language it is written in
 * SCOPE    _lineLanguage
 */
import { speakLanguage } from "#main/moxel/talk/reply-language.ts";
import { extractLeadingLang } from "#page/lib/moxel/script/beats/index.ts";

/** `pin`: the language chosen in Settings, or "auto". */
export function _lineLanguage(text: string, tag: unknown, pin: string | undefined): string {
  return speakLanguage(tag ?? extractLeadingLang(text).lang, pin);
}
