/**
 * NAME     character-button: what Moxel's button does
 * PURPOSE  Moxel says hello and readies the question box. With a microphone, the question can be said.
 * SCOPE    invokeMoxel, and its steps
 * NOTES    The hello appears in three places, so that it is seen even if one of them cannot show it.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { MoxelSounds } from "#page/lib/moxel/audio/sounds.ts";
import { showStatus } from "../status.ts";
import { recordUtterance } from "./one-shot-mic.ts";

const GREETING_MS = 8000;
const FADE_MS = 380;
const TO_MOXEL = /^\s*@moxel\b\s*/i;
/** Words that are addressed to someone else. */
const ELSEWHERE = /^\s*@(?!moxel\b)[a-z][a-z-]*/i;

const log = createLog("moxel-button");
let isListening = false;

/** Never throws: a step that fails costs only itself. */
export function invokeMoxel(): void {
  attempt(() => MoxelSounds.play("greet"));
  attempt(paintInWindowMoxelGreeting);
  attempt(() =>
    window.ov.moxelOverlayGreet({ message: "Hi, I'm Moxel. Type @moxel what to look at." }),
  );
  attempt(() => showStatus("Hi, I'm Moxel. Type @moxel followed by what to look at."));
  attempt(() => {
    const field = composeField();
    if (field) write(field, TO_MOXEL.test(field.value) ? field.value : addressed(field.value));
  });
  void captureAndTranscribeMoxelUtterance();
}

export function paintInWindowMoxelGreeting(): void {
  document.querySelector(".moxel-hello")?.remove();
  const name = make(document, "span", { class: "moxel-hello-name" }, "@moxel");
  const greeting = make(
    document,
    "div",
    { class: "moxel-hello", role: "status" },
    make(document, "p", {}, "Hi, I'm Moxel."),
    make(document, "p", {}, "Type ", name, " what to look at."),
  );
  document.body.append(greeting);
  setTimeout(() => greeting.classList.add("is-leaving"), GREETING_MS);
  setTimeout(() => greeting.remove(), GREETING_MS + FADE_MS);
}

/** Writes what it heard into the question box, unless the user has written there meanwhile. */
export async function captureAndTranscribeMoxelUtterance(): Promise<void> {
  if (isListening) return;
  isListening = true;
  try {
    const before = composeField()?.value ?? "";
    const heard = await window.ov.moxelTranscribe({ pcm: await recordUtterance() });
    const field = composeField();
    if (!heard.ok) showStatus(`Moxel mic: ${heard.hint}`);
    else if (heard.transcript && field) {
      const isUntouched = field.value === "" || field.value === before;
      if (isUntouched && !ELSEWHERE.test(field.value))
        write(field, addressed(`${field.value.replace(TO_MOXEL, "").trim()} ${heard.transcript}`));
      else showStatus(`Moxel heard: "${heard.transcript}"`);
    }
  } catch (error) {
    // The user is told nothing: the greeting and the question box are enough.
    log.info("no spoken question:", error);
  } finally {
    isListening = false;
  }
}

function composeField(): HTMLTextAreaElement | null {
  return document.querySelector<HTMLTextAreaElement>("#ask");
}

function addressed(words: string): string {
  return `@moxel ${words.trim()}`;
}

function write(field: HTMLTextAreaElement, text: string): void {
  field.value = text;
  field.focus();
  field.setSelectionRange(text.length, text.length);
}
