/**
 * NAME     reader: reads the edit's state and its pictures from the main process
 * PURPOSE  The main process only says that something changed. What is read late must still belong to the open edit.
 * SCOPE    createReader. It redraws the page after each answer that changes it.
 */
import type { Player } from "../viewer/player.ts";
import { isClosed, isState, pictureIn, stillsIn } from "./answers.ts";
import type { StudioPage } from "./page-state.ts";

export function createReader(page: StudioPage, player: Player) {
  const { studio, state } = page;
  let reading: Promise<void> | null = null;
  let readAgain = false;
  let isReadingStills = false;
  /** The edit whose preview of the music loops was asked for. */
  let bedFor: object | null = null;

  /** Several changes during one read need one more. */
  function refresh(): Promise<void> {
    readAgain = true;
    reading ??= readState();
    return reading;
  }

  async function readState(): Promise<void> {
    try {
      while (readAgain) {
        readAgain = false;
        const answer = await studio.state().catch(() => null);
        if (isState(answer)) {
          state.st = answer;
          void loadLogo();
          page.render();
          void loadBed();
        } else if (isClosed(answer)) {
          state.st = null;
          page.render();
        }
      }
    } finally {
      reading = null; // in the same turn, or a change could be missed
    }
  }

  async function loadStills(): Promise<void> {
    if (isReadingStills) return;
    isReadingStills = true;
    if (state.stills === false) {
      state.stills = null;
      if (state.st) page.render();
    }
    state.stills = stillsIn(await studio.stills().catch(() => null));
    isReadingStills = false;
    if (state.st) page.render();
  }

  async function loadLogo(): Promise<void> {
    const edit = state.st?.edit;
    const hasLogo = edit?.logo && "has" in edit.logo;
    const key = hasLogo ? `version ${edit.revision}` : "";
    if (key === state.logo.key) return;
    state.logo = { key, picture: null };
    if (!key) return;
    const picture = pictureIn(await studio.logo().catch(() => null));
    if (state.logo.key !== key || !picture) return;
    state.logo.picture = picture;
    if (state.st) page.render();
  }

  /** The preview of an edit's music loops is made while the edit is already shown. */
  async function loadBed(): Promise<void> {
    const edit = state.st?.edit;
    if (!edit || state.st?.bed?.state !== "making" || bedFor === edit.spec) return;
    bedFor = edit.spec;
    const answer = await studio.bed().catch(() => null);
    if (!isState(answer) || answer.edit?.revision !== state.st?.edit?.revision) return;
    state.st = answer;
    page.render();
    player.syncMusic();
  }

  return { refresh, loadStills, loadLogo };
}
