/**
 * NAME     studio: connects the Edit Studio to its window, its files and the editing lane
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { DEFAULT_ROOTS, inventoryLoops } from "#main/editing/catalog/apple-loops/index.ts";
import { findCaptionTitle } from "#main/editing/catalog/caption-title.ts";
import { OWNER_RULING } from "#main/editing/catalog/final-cut/features.ts";
import { listFonts } from "#main/editing/catalog/final-cut/scripts.ts";
import { OWNER_RULING as RESOLVE_RULING } from "#main/editing/catalog/resolve/places.ts";
import { effectsForPlan } from "#main/editing/catalog/sound-effects.ts";
import { voiceToolsFor } from "#main/editing/catalog/voice-tools.ts";
import { findFinalCut, type FinalCutApp } from "#main/editing/fcp/find-final-cut.ts";
import type { FinalCutProof } from "#main/editing/fcp/proof/index.ts";
import type { StudioCalls } from "#main/editing/ipc/studio.ts";
import type { EditingLane } from "#main/editing/lane/index.ts";
import { customLutHarvest } from "#main/editing/story/harvest/index.ts";
import { createBrandKitStore } from "#main/editing/studio/brand-kit/index.ts";
import { createStudioContext, type StudioContextReader } from "#main/editing/studio/context.ts";
import { createStudioEntry, type StudioEntry } from "#main/editing/studio/entry.ts";
import { createStudioExport } from "#main/editing/studio/export/index.ts";
import { createWorkFiles } from "#main/editing/studio/export/work-files.ts";
import { createLogoImage } from "#main/editing/studio/logo-image.ts";
import type { ColourProof } from "#main/editing/premiere/colour-proof/index.ts";
import { createStudioMedia, SCHEME } from "#main/editing/studio/media.ts";
import { createStudioPickers } from "#main/editing/studio/pickers.ts";
import { createStudioSession } from "#main/editing/studio/session/index.ts";
import { createStudioStills } from "#main/editing/studio/stills.ts";
import { createStudioStore } from "#main/editing/studio/store.ts";
import { createStudioWindow } from "#main/editing/studio/window.ts";
import { probeSound } from "#main/jobs/listener/index.ts";
import { pickerOptions } from "#main/jobs/file-panels.ts";
import { platform } from "#main/platform/index.ts";
import { noticeCard } from "#main/overlay/card-surface/kinds.ts";
import { MOXEL_RESIDENT_HOME, MOXEL_RESIDENT_SIZES } from "#page/lib/moxel/character/rig.ts";
import { withTimeout } from "#main/shared/async.ts";
import { readTextIfExists } from "#main/shared/files.ts";
import { inApp } from "#main/shared/paths.ts";
import { isRecord, parseRecord } from "#main/shared/values.ts";
import type { Core } from "../core/contract.ts";
import type { Home } from "../home/contract.ts";
import { fromWindow } from "../core/sender-checks.ts";
import { STUDIO_PARTITION } from "../host/wire-network.ts";
import type { Catalogs } from "./catalogs.ts";
import type { Exports } from "./exports.ts";
import type { Studio as StudioForRouting } from "./turns/lane.ts";

export interface Studio {
  entry: StudioEntry;
  calls: StudioCalls;
  forRouting: StudioForRouting;
}

const READ_MS = 3000;

export function createStudio(
  core: Core,
  deps: {
    lane: EditingLane;
    exports: Exports;
    catalogs: Catalogs;
    premiereProof: ColourProof | null;
    finalCutProof: FinalCutProof | null;
    /** Final Cut is asked to show nothing. What it showed before still counts. */
    ownStepsOff: boolean;
    say: (line: string) => void;
    onTyping: Home["onTyping"];
  },
): Studio {
  const { account, clock, issuedPaths, settings, shell } = core;
  const { lane, exports, say } = deps;
  const accountFiles = {
    accountDir: () => (account.key() === null ? null : settings.currentAccountDir()),
    now: () => clock.now(),
  };
  const media = createStudioMedia();
  shell.session
    .fromPartition(STUDIO_PARTITION)
    .protocol.handle(SCHEME, (request) => media.handle(request));

  const window = createStudioWindow({
    clock,
    BrowserWindow: shell.BrowserWindow,
    screen: shell.screen,
    page: inApp("renderer", "studio.html"),
    partition: STUDIO_PARTITION,
    dark: () => shell.nativeTheme.shouldUseDarkColors,
    isMac: platform().id === "mac",
    moxelRoom: () =>
      MOXEL_RESIDENT_HOME.right + MOXEL_RESIDENT_SIZES[settings.getSettings().moxelSize],
    noteRaise: core.cards.noteRaise,
    onShown: (win) => core.overlays.makeRoom.forStudio(win, () => session.mode() === "editor"),
    onClosed() {
      session.cancel();
      lane.repaint(); // a plan that was opened from its card
      if (!core.quitting()) core.cards.returnFront();
    },
  });
  const changed = () => void window.changed();
  const workFiles = createWorkFiles(join(core.dataFolder, "editing", "export.json"), () =>
    core.quitting(),
  );
  /** It stays until it is closed: the user may not be looking yet. */
  const tellMovie = ({ kind, text }: { kind: string; text: string }): void => {
    const card = noticeCard({ message: text, kind, timeoutMs: 0 });
    core.cards.ask({ owner: "movie", rank: "notice", card });
  };
  core.onStartup("home", () => {
    const movie = workFiles.recover();
    if (movie) tellMovie({ kind: "warning", text: cutShort(movie) });
  });
  const session = createStudioSession({
    clock,
    platform: platform(),
    lane,
    context: createContext(core, deps),
    stills: createStudioStills({ platform: platform() }),
    kit: createBrandKitStore(accountFiles),
    store: createStudioStore(accountFiles),
    pickers: createStudioPickers({
      dialog: shell.dialog,
      window: () => window.window(),
      issued: issuedPaths,
    }),
    async pickKitFile(kind) {
      const options = pickerOptions(kind === "image" ? "brand-logo" : "brand-clip");
      const parent = window.window();
      const { canceled, filePaths } = await (parent
        ? shell.dialog.showOpenDialog(parent, options)
        : shell.dialog.showOpenDialog(options));
      return canceled ? null : (filePaths[0] ?? null);
    },
    issued: issuedPaths,
    media,
    bed: exports,
    exporter: createStudioExport({
      runner: exports,
      platform: platform(),
      workFiles,
      async saveDialog({ defaultPath }) {
        const options = { ...SAVE_PANEL, defaultPath };
        const parent = window.window();
        const { canceled, filePath } = await (parent
          ? shell.dialog.showSaveDialog(parent, options)
          : shell.dialog.showSaveDialog(options));
        return canceled || !filePath ? null : filePath;
      },
      reveal(file) {
        core.cards.noteStarting();
        shell.shell.showItemInFolder(file);
      },
      onEnd: changed,
      onSheet: changed,
      account: () => settings.currentAccountNamespace(),
      isSeen: () => window.isOpen() && session.mode() === "editor",
      tell: tellMovie,
    }),
    logoImage: createLogoImage(shell.nativeImage),
    loopFiles:
      platform().id === "mac"
        ? async () => (await inventoryLoops()).loops.map(({ file }) => file)
        : null,
    loopRoots: DEFAULT_ROOTS,
    proofRetry: deps.finalCutProof && ((asked) => lane.proofRetry(asked)),
    say,
    changed,
  });
  const enabled = () => {
    const { enabled: isOn, studio } = settings.getSettings().video;
    return isOn !== false && studio !== false;
  };
  core.onAccountMove("leaving", () => {
    session.forget();
    window.close();
    workFiles.forgetName();
  });
  core.onQuit("studio-previews", () => session.cancel());
  /** The typing box takes the focus from the window that it is opened over. */
  let isUnderBox = false;
  deps.onTyping((isTyping) => {
    if (isTyping && core.notchHelper.activity() !== "expanded") isUnderBox = window.wasFocused();
  });
  return {
    entry: createStudioEntry({ lane, session, window, enabled }),
    calls: {
      session,
      fromStudioFrame: fromWindow(() => window.window()),
      close: () => window.close(),
      allowed: () => enabled() && account.key() !== null,
    },
    forRouting: {
      isOpen: () => window.isOpen() && session.isOpen(),
      inFront({ typed } = { typed: false }) {
        const isInFront = window.window()?.isFocused() || (typed && isUnderBox && window.isOpen());
        const mode = isInFront ? session.mode() : null;
        return mode && { mode };
      },
      ask: (words, via) => session.ask(words, { via }),
      // The page holds the changes made by hand, which Undo takes back first.
      step: (step) => window.window()?.webContents.send("studio:step", step),
    },
  };
}

const cutShort = (movie: string) =>
  `“${movie}” wasn’t finished when Ottervale closed. Say “open my last edit” and export it again.`;

const SAVE_PANEL: Electron.SaveDialogOptions = {
  title: "Export Movie",
  buttonLabel: "Export",
  filters: [{ name: "Movie", extensions: ["mp4", "mov"] }],
  properties: ["createDirectory", "showOverwriteConfirmation"],
};

/** The readers that are missing here belong to features that aren't built yet. */
function createContext(
  { clock, dataFolder, settings, shell }: Core,
  {
    catalogs,
    premiereProof,
    finalCutProof,
    ownStepsOff,
  }: {
    catalogs: Catalogs;
    premiereProof: ColourProof | null;
    finalCutProof: FinalCutProof | null;
    ownStepsOff: boolean;
  },
): StudioContextReader {
  const isMac = platform().id === "mac";
  /** The window waits for the answers. One that comes too late counts as not known. */
  const soon = <T>(answer: Promise<T>) => withTimeout(clock, READ_MS, answer);
  const context = createStudioContext({
    platform: platform(),
    rulings: { native: OWNER_RULING, resolve: RESOLVE_RULING },
    skin: () => settings.getSettings().moxelSkin,
    reduceMotion: () => shell.systemPreferences.getAnimationSettings().prefersReducedMotion,
    captionTitle: (asked) =>
      findCaptionTitle({ ...asked, home: homedir(), verified: catalogs.provenKeys() }),
    fonts: async () => (isMac ? soon(listFonts({}).then((names) => [...names])) : null),
    skinCheckOff: ownStepsOff,
    skinProof: async ({ finalCut }) =>
      finalCutProof && isFinalCutApp(finalCut) ? soon(finalCutProof.status({ finalCut })) : null,
    async voiceTools() {
      const catalog = await soon(catalogs.finalCut());
      return catalog && soon(voiceToolsFor(catalog));
    },
    soundEffects: (want) =>
      soon(effectsForPlan(want, { probe: (file) => probeSound(file, { platform: platform() }) })),
    lumetri: async () => (premiereProof && (await soon(premiereProof.provenFor()))) !== null,
    colourHarvest() {
      const text = readTextIfExists(join(dataFolder, "editing", "story-harvest.json"));
      return customLutHarvest(text === null ? null : parseRecord(text));
    },
  });
  return {
    async build(seed) {
      // The lane knows the app by its bundle id only.
      const finalCut = seed.finalCut ? await findFinalCut().catch(() => null) : null;
      return context.build({ ...seed, finalCut });
    },
  };
}

function isFinalCutApp(value: unknown): value is FinalCutApp {
  return (
    isRecord(value) && typeof value["bundleId"] === "string" && typeof value["appPath"] === "string"
  );
}
