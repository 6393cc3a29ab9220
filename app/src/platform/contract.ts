/**
 * NAME     contract: every method of the platform, as data
 * PURPOSE  A missing method has the same result on every system, and no adapter can forget one.
 * SCOPE    CONTRACT, methodsOf, liveMethods
 */
import type { AddonLoad, AreaName, Insets, Platform } from "./types.ts";

/**
 * What a method returns: a promise of an envelope, a synchronous value, or a legacy shape that its
 * callers already read.
 */
export const KINDS = ["envelope", "value", "legacy"] as const;

/** The most UTF-16 units that one `--replace` may erase: where text is typed key by key, each is a key press. */
export const ERASE_MAX = 600;

/** The `detail` of `openTarget` when the named app is not on this computer. */
export const OPEN_NOT_INSTALLED = "not-installed";
export const NO_ADDON: AddonLoad = Object.freeze({ addon: null, error: null });
export const NO_INSETS: Insets = Object.freeze({ top: 0, right: 0, bottom: 0, left: 0 });

export interface MethodEntry {
  /** The names of its arguments; their number is its arity. */
  readonly args: readonly string[];
  readonly kind: (typeof KINDS)[number];
  /** False for a method that is only planned. */
  readonly live: boolean;
  /** The result on a system without the method; null by default. */
  readonly absent?: unknown;
  /** The name of the record that a legacy method returns. */
  readonly shape?: string;
  readonly rejects?: true;
  readonly throws?: true;
}
export type Contract = Readonly<Record<string, Readonly<Record<string, MethodEntry>>>>;

type More = Pick<MethodEntry, "absent" | "rejects" | "throws">;
const method = (kind: MethodEntry["kind"], args: readonly string[], more: object): MethodEntry =>
  Object.freeze({ args: Object.freeze(args), kind, live: true, ...more });
const value = (...args: string[]) => method("value", args, {});
const envelope = (...args: string[]) => method("envelope", args, {});
const legacy = (shape: string, args: string[] = [], more: More = {}) =>
  method("legacy", args, { shape, ...more });
const addon = () => legacy("AddonLoad", [], { absent: NO_ADDON });

type WholeContract = {
  readonly [Area in AreaName]: { readonly [Method in keyof Platform[Area]]: MethodEntry };
};

export const CONTRACT: WholeContract = freezeAreas({
  permissions: {
    mediaStatus: value("kind"),
    axTrusted: value("prompt"),
    askMicrophone: envelope(),
    settingsAddress: value("kind"),
    screenReaderOn: envelope(),
  },
  screen: {
    axBinaryPath: value(),
    axRun: legacy("ReaderOutcome", ["argv", "opts"], { rejects: true }),
    hasReader: value(),
    displayMap: value(),
    keepDisplayMap: envelope(),
  },
  input: {
    injectBinaryPath: value(),
    injectRun: legacy("InjectReply", ["argv", "stdinText"]),
    pasteKeystroke: envelope(),
    postKey: envelope("key", "modifiers"),
    secureInputHolder: envelope("opts"),
    openTarget: envelope("target"),
    hasTextInput: value(),
    primaryModifier: value(),
    textByPaste: value(),
    typeChunkUnits: value(),
    stopTyping: value(),
  },
  overlay: {
    notchBinaryPath: value(),
    spawnNotch: legacy("NotchStart"),
    onWorkspace: value("name", "cb"),
    reduceMotion: value(),
    showInDock: envelope("icon"),
    notchSurface: value(),
    awaySignal: value(),
    homeAtBoot: value(),
    drawsVia: value(),
    bandTable: value(),
    startBackground: value(),
    panelBackdrop: value(),
    workAreaInsets: method("value", ["bounds"], { absent: NO_INSETS }),
    screenFrame: value("display"),
    fillsDisplay: value("window", "display"),
    markNotFullscreen: envelope("handle"),
    bringFront: envelope("handle"),
    watchOutsideClose: value("window", "quit"),
    nativeOverlay: addon(),
  },
  sound: {
    spawnSystemVoice: legacy("VoiceStart", ["opts"]),
    systemVoicesRaw: envelope("opts"),
    outputVolumeRaw: envelope(),
    unmuteOutput: envelope(),
    micUsers: envelope(),
    onMicUsers: value("cb"),
    captureVia: value(),
    hasSystemVoice: value(),
    nativeCapture: addon(),
  },
  hotkeys: {
    tapBinaryPath: value(),
    tapReady: value(),
    chordKeys: value(),
    openTap: legacy("TapOpened", ["request"]),
  },
  apps: {
    openById: envelope("id"),
    findAppByName: envelope("name", "opts"),
    appTable: value(),
    browserIds: value(),
    ownIds: value(),
    useOwnAppId: value(),
    permissionAppIds: value(),
    settingsPageOf: value("app", "windowTitle"),
    processTable: envelope(),
    frontFolder: envelope(),
    script: legacy("RunOutput", ["lang", "source", "args", "opts"], { rejects: true }),
    tool: legacy("RunOutput", ["name", "args", "opts"], { rejects: true }),
    toolPath: value("name"),
    awayFiles: envelope("entries"),
    awayFilesSync: value("entries"),
    startAtLogin: envelope("op"),
  },
  documents: {
    pdfReaderPath: value(),
    pdfReaderReady: value("opts"),
    readPdf: envelope("fullPath", "opts"),
    readPdfSync: value("fullPath", "opts"),
  },
  video: {
    renderBinaryPath: value(),
    renderTrusted: value("bin"),
    spawnRender: legacy("HelperChild", ["bin", "args", "opts"], { throws: true }),
    outsideEditors: value(),
    fontStandIns: value(),
    decode: envelope("kind", "input", "opts"),
  },
  calendar: { calendarAddon: addon() },
  storage: {
    isPrivate: value("path"),
    makePrivate: value("path"),
    dataRoot: value(),
    fileIdentity: value("path"),
  },
  updates: { flavour: value() },
});

function freezeAreas<Areas extends object>(areas: Areas): Readonly<Areas> {
  for (const area of Object.values(areas)) Object.freeze(area);
  return Object.freeze(areas);
}

/** Every area, method and entry, in the contract's order. */
export function methodsOf(contract: Contract = CONTRACT): [string, string, MethodEntry][] {
  return Object.entries(contract).flatMap(([area, methods]) =>
    Object.entries(methods).map(([name, entry]): [string, string, MethodEntry] => [
      area,
      name,
      entry,
    ]),
  );
}

export function liveMethods(contract: Contract = CONTRACT): [string, string, MethodEntry][] {
  return methodsOf(contract).filter(([, , entry]) => entry.live === true);
}
