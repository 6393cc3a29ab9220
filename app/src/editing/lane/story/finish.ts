/**
 * NAME     finish: ends a film's delivery, and says where the film is
 */
import { basename } from "node:path";
import {
  doneCard,
  openWords,
  linesFor,
  STORY_LINES,
  storyHandover,
} from "#main/editing/cards/index.ts";
import { libraryNameOf } from "#main/editing/fcp/inventory/index.ts";
import { exportNote, localSong, MUSIC_KINDS } from "#main/editing/story/song-source/index.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { showCard } from "../cards/card-queue.ts";
import { tell } from "../cards/questions.ts";
import type { Lane } from "../context.ts";
import { type Delivery, type EditRun, runName } from "../run/run-record.ts";
import { offerProof } from "../proofs/offer.ts";
import { endDelivery, sendDelivered } from "./end-delivery.ts";
import { storyOf } from "./pile.ts";

/**
 * Closes the delivery through endDelivery first. A null answer from it ends the call with nothing
 * said, no card shown and nothing sent.
 */
export function storyFinish(lane: Lane, run: EditRun): void {
  const delivery: Delivery = (run.delivery ??= { gaps: [] });
  const ended = endDelivery(lane, run);
  if (!ended) return;
  const { status } = ended;
  // The film is whole without its colours.
  const lacksColours = run.lutHeld === true && run.editor !== "premiere";
  // The extra gap goes into a new array, so ended.gaps stays as it was: sendDelivered gets the
  // ended record without "colours-by-hand", while the spoken line and the card name it.
  const gaps = lacksColours ? [...ended.gaps, "colours-by-hand"] : ended.gaps;
  const { movie, movies = [], projects = [], footage = null } = delivery;

  const isIn = status === "verified";
  const folder = basename(run.outDir ?? "");
  // An empty name becomes null here, so that the card's library falls back to the editor's label.
  const library = run.editor === "premiere" ? null : libraryNameOf(run.library ?? "") || null;
  const editorLabel = EDITOR_LABELS[run.editor ?? "finalcut"];
  const lines = linesFor(run.lang);
  // Held LUTs leave work for the user even when the run's state reports no gaps, so either one
  // opens the gap sentence.
  const isOpen = run.state === "delivered-with-gaps" || lacksColours;
  const stillOpen = isOpen && openWords(gaps, lines);
  const said = [
    storyHandover({ imported: isIn, editorLabel, library, folder, projects, footage }),
    movies.length > 0 &&
      STORY_LINES.moviesReady(
        movies.map(({ name }) => name),
        folder,
      ),
    stillOpen && lines.gaps(stillOpen),
  ];
  tell(lane, run, said.filter(Boolean).join(" "), true);
  const card = doneCard({
    project: delivery.project ?? runName(run),
    library: isIn ? (library ?? editorLabel) : null,
    movie: movie ?? null,
    passed: 0,
    failed: [],
    blocked: [],
    gaps,
    music: musicNote(run, storyOf(lane, run)?.songs),
  });
  // The card turns on delivery.movie, the first movie kept. With none, it is the card for a
  // project alone.
  showCard(lane, run, movie ? "done" : "done-project", card);
  sendDelivered(lane, run, ended, movie?.name);
  if (run.editor !== "premiere") void offerProof(lane, run);
}

/** A video site may ask whose music it is. */
function musicNote({ board }: EditRun, songs: EditRun["songs"] = []): string | null {
  // An unknown or missing clock kind gives undefined, and exportNote then gets null in place of a
  // song.
  const kind = MUSIC_KINDS.find((known) => board?.clock?.kind === known);
  const ref = board?.music?.ref ?? "";
  const local = new Map(songs.map((song) => [song.ref, localSong(song.file)]));
  return exportNote(kind ? { kind, licence: { ref } } : null, local)?.text ?? null;
}
