/**
 * NAME     story: everything that story mode needs of this computer, over the system's own tools
 * SCOPE    createStoryServices, for the editing lane. Whatever still reads when the app quits is ended.
 */
import { mkdirSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import { probeSong, SongRefused, songRefusal } from "#main/editing/analysis/song/index.ts";
import { checkFcpxml } from "#main/editing/fcp/check-fcpxml.ts";
import { existingEvents } from "#main/editing/fcp/existing-events.ts";
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import { importEvent } from "#main/editing/fcp/import-event.ts";
import { createProofFile } from "#main/editing/fcp/proof/proof-file.ts";
import { probeClip } from "#main/editing/media/probe-clip/index.ts";
import { clearLeftReads, loadCached } from "#main/editing/story/clip-read/index.ts";
import { createBackgroundWork } from "#main/editing/story/background-work.ts";
import { createColourSignature } from "#main/editing/story/colour-services.ts";
import { customLutHarvest } from "#main/editing/story/harvest/index.ts";
import { ingestPile } from "#main/editing/story/ingest/index.ts";
import { measure } from "#main/editing/story/measuring/index.ts";
import { MAX_PATHS, sourceOf } from "#main/editing/story/pick-source.ts";
import type { StoryServices, StorySong } from "#main/editing/story/services.ts";
import {
  createAttestations,
  folderCandidates,
  songFromFile,
  type SongSourceDeps,
} from "#main/editing/story/song-source/index.ts";
import { buildStorySheet } from "#main/editing/story/story-sheet.ts";
import { type LutDeps, lutsForPlan } from "#main/editing/story/user-luts/index.ts";
import { type FilePanels, pickerOptions } from "#main/jobs/file-panels.ts";
import { probeMedia } from "#main/jobs/listener/index.ts";
import { platform } from "#main/platform/index.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { Core } from "../core/contract.ts";

const log = createLog("story");

/** Where the app keeps the list of the user's own LUTs. */
export function lutRegistry({ clock, dataFolder }: Pick<Core, "clock" | "dataFolder">): LutDeps {
  // Nothing is read here: the result only tells where the list is and how to get the time and
  // measure a cube file. Any caller with the same data folder gets the same list.
  return {
    file: join(dataFolder, "editing", "luts.json"),
    now: () => clock.now(),
    readCube: (path) => measure("cube", { path }),
  };
}

/**
 * Puts the story tools together around one `work`, which does the long reads and measurements and
 * is stopped when the app quits. Songs come from the music folder first, and from a picker only on
 * request.
 */
export function createStoryServices(core: Core, { showPicker }: FilePanels): StoryServices {
  const { cards, clock, dataFolder, settings, shell } = core;
  const stories = join(dataFolder, "editing", "story");
  const storyDir = (storyId: string) => join(stories, storyId);
  const luts = lutRegistry(core);
  // The timeline reader learns custom LUTs into a file of this name in the same folder, and
  // `colourHarvest` below reads them from here.
  const harvest = createProofFile(join(dataFolder, "editing", "story-harvest.json"), {
    now: () => clock.now(),
  });
  const work = createBackgroundWork();
  // Clears at startup what reads of an earlier session left in the story folders, as a session may
  // end before they could finish.
  core.onStartup("home", () => clearLeftReads(stories));
  core.onQuit("helpers", () => work.stopAll());
  const songs: SongSourceDeps = {
    cacheDir: join(dataFolder, "editing", "songs"),
    probe: (file) => probeSong(file, { platform: platform() }),
    async measure(file) {
      const answer = await work.measure("song", { file });
      // A refusal arrives as a normal answer. It is thrown as an error, so that `pickSong` can
      // tell it from other failures and explain it to the user.
      if ("refused" in answer) throw songRefusal(answer.refused);
      return answer;
    },
  };

  async function folderSongs(target_s: number): Promise<StorySong[]> {
    const { musicFolder = null } = settings.getSettings().video.story;
    const { candidates, local } = await folderCandidates({ musicFolder }, { target_s }, songs);
    // A candidate names its song by `ref` alone; the path comes from `local`. One without a file
    // there is dropped: of three candidates with two known files, two songs are returned, in the
    // same order.
    return candidates.flatMap(({ ref, features }) => {
      const file = local.get(ref)?.file;
      return file ? [{ ref, features, file, duration_s: features.duration_s }] : [];
    });
  }

  /** One file, when the user asked for a song of their own and the music folder has none. */
  async function pickSong(): Promise<StorySong[]> {
    const { canceled, filePaths } = await showPicker(
      pickerOptions("music", "Choose the song for your film"),
    );
    // The first file counts, even if the panel returns more. A cancelled or empty panel gives no
    // songs and is not an error.
    const [file] = filePaths;
    if (canceled || !file) return [];
    try {
      const { ref, features } = await songFromFile(file, songs);
      return [{ ref, features, file, duration_s: features.duration_s }];
    } catch (error) {
      // The film goes on without it.
      if (error instanceof SongRefused) {
        // The messages are worded for a Mac, so the name of the computer is exchanged before the
        // user sees them on Windows.
        const computer = platform().id === "windows" ? "This PC" : "This Mac";
        core.send("notice", { message: error.message.replace("This Mac", computer) });
      }
      // Thrown on after the notice, too: `songs` below catches it, logs it and goes on with an
      // empty list.
      throw error;
    }
  }

  return {
    film: true,
    async pick() {
      const { canceled, filePaths } = await showPicker(pickerOptions("story"));
      // Relative paths are dropped first, so a choice with nothing else in it counts as cancelled.
      const paths = filePaths.filter((path) => isAbsolute(path));
      if (canceled || paths.length === 0) return { ok: false, why: "cancelled" };
      // How many paths go beyond the limit, for the caller to report: three more than MAX_PATHS
      // give 3, and fewer than MAX_PATHS give 0 and not a negative number. `sourceOf` still gets
      // the full list.
      const left = Math.max(0, paths.length - MAX_PATHS);
      return { ok: true, source: await sourceOf(paths), left };
    },
    ingest: ({ paths }, { storyId, ...options }) =>
      ingestPile(
        { storyId, sources: paths },
        {
          userData: dataFolder,
          isWindows: platform().id === "windows",
          // The files beside the clip are passed on to the probe, as one file may not tell enough
          // by itself.
          probe: (file, { siblings }) => probeClip(file, { platform: platform(), siblings }),
          ...options,
        },
      ),
    storyDir,
    read(options) {
      // The folder has to exist before the read begins. `recursive` makes an existing one no
      // error, and the mode keeps a new one to the user's own account.
      mkdirSync(options.storyDir, { recursive: true, mode: 0o700 });
      return work.read({ ...options, powerMonitor: shell.powerMonitor });
    },
    // Without Final Cut there is nothing to check against, and the answer is "no-app", not a pass.
    async check(file) {
      const app = await findFinalCut();
      return app ? checkFcpxml(file, { appPath: app.appPath }) : { ok: false, why: "no-app" };
    },
    /** Where two are installed, the one that `check` asked opens the file. */
    async importEvent(request) {
      // The search runs only if the request names no app. If none is found either, `bundleId`
      // stays undefined and `importEvent` has to deal with that.
      const bundleId = request.bundleId ?? (await findFinalCut())?.bundleId;
      return importEvent({ ...request, bundleId }, { clock, opening: cards.noteStarting });
    },
    existingEvents: (library) => existingEvents(library),
    loadCached,
    decodeSound: (file, signal) => work.measure("sound", { file }, { signal }),
    onsetEnvelope: (mono, rate) => work.measure("onsets", { mono, rate }),
    buildSheet: (need, clipOf, signal) =>
      work.unlessQuit(
        buildStorySheet(need, clipOf, { platform: platform() }, { signal: work.until(signal) }),
      ),
    motion: (need) => work.measure("motion", need),
    luts: () => lutsForPlan(luts),
    colourSignature: createColourSignature({
      measure: work.measure,
      probe: (file) => probeMedia(file, { platform: platform() }),
    }),
    // Reads at each call, not once at startup, so that LUTs learned from a timeline in the
    // meantime can be used.
    colourHarvest: async () => customLutHarvest(harvest.read()),
    async songs({ asked, target_s }) {
      // A song is optional, so any failure becomes an empty list and a line in the log, and the
      // film is made without it.
      const none = (error: unknown): StorySong[] => {
        log.warn("No song of the user's can be used:", errorMessage(error));
        return [];
      };
      const found = await folderSongs(target_s).catch(none);
      // The picker opens only if the user asked for a song and the folder gave none. A folder that
      // could not be read counts as empty, so it leads to the picker as well; without `asked` the
      // result is simply an empty list.
      return found.length > 0 || !asked ? found : pickSong().catch(none);
    },
    attestations: createAttestations({
      file: join(dataFolder, "editing", "songs-attested.json"),
      now: () => clock.now(),
    }),
  };
}
