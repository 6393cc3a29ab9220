/**
 * NAME     press: does what the button does that the user asked Moxel for
 */
import type { StudioStep } from "#page/lib/common/studio-words.ts";
import { sheetUp } from "../export-sheet.ts";
import type { StudioPage } from "../shell/page-state.ts";
import { action } from "../toolbar.ts";
import type { Player } from "../viewer/player.ts";
import { travelAsked } from "./versions.ts";

type Transport = "play" | "replay" | "pause" | "next" | "prev";

export function pressAsked(page: StudioPage, player: Player, step: StudioStep): void {
  if (step === "undo" || step === "redo") travelAsked(page, step);
  else if (step === "export") sheetUp(page);
  else if (step === "close") void action(page, "cancel");
  else if (step === "final-cut") openInFinalCut(page);
  else play(page, player, step);
}

/** The page answers also when there is no such button. */
function openInFinalCut(page: StudioPage): void {
  const { footer } = page.state.shown ?? {};
  const open = footer?.actions.find(({ id }) => id === "open-fcp");
  if (open && !open.disabled) void action(page, "open-fcp");
  else page.say(footer?.words || "Export this edit as a movie to use it in another app");
}

function play(page: StudioPage, player: Player, step: Transport): void {
  if (!player.canPlay()) return page.say("Your recording can’t be played just now");
  if (step === "next" || step === "prev") return player.transport(step);
  if (step === "replay") player.seek(0);
  if (player.isPlaying() === (step === "pause")) player.transport("play");
}
