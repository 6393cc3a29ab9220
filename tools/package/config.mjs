// The electron-builder configuration. `npm run package` reads it, and so does the journey that starts the packaged files.
//   OTTERVALE_FEED             https address of the folder with the releases; without it the app never looks for updates
//   OTTERVALE_RELEASE_KEY      file with the private key that signs them; needed with a feed
//   OTTERVALE_PUBLISHER        name on the Windows certificate, which the installer of every update must carry
//   OTTERVALE_CHANNEL=staging  a build for testers, with OTTERVALE_STAGING_GATE
import { windowsHelpers } from "./pins.mjs";
import { signReleases } from "./sign-releases.mjs";

/** The folders of a release build that go into the package. */
export const SHIPPED = ["bridge", "native", "renderer", "src"];

const { OTTERVALE_FEED: feed, OTTERVALE_PUBLISHER: publisher, ...env } = process.env;
const isStaging = env.OTTERVALE_CHANNEL === "staging";
const name = isStaging ? "Ottervale Staging" : "Ottervale";
const CALENDAR_USE = "Ottervale looks at your calendar to know when a call begins.";
/** macOS refuses what an app asks for without such a text, and shows no prompt. */
export const MAC_PERMISSION_TEXTS = {
  NSMicrophoneUsageDescription:
    "Ottervale listens while you hold its keys, and in calls when you agree.",
  NSAudioCaptureUsageDescription:
    "Ottervale hears the other side of a call when you agree to notes.",
  NSAppleEventsUsageDescription: "Ottervale works in your other apps when you ask it to.",
  NSCalendarsFullAccessUsageDescription: CALENDAR_USE,
  NSCalendarsUsageDescription: CALENDAR_USE, // its name on macOS 13
};

export default {
  appId: isStaging ? "app.ottervale.staging" : "app.ottervale",
  productName: name,
  artifactName: `${name.replace(" ", "-")}-\${version}-\${arch}.\${ext}`,
  directories: { output: "releases", buildResources: "tools/package" },
  files: [
    "package.json",
    { from: "dist", to: ".", filter: [...SHIPPED.map((folder) => `${folder}/**/*`), "!**/*.map"] },
    "!**/node_modules/@img/*-darwin-!(${arch}){,/**}", // both are there when a Mac builds for both
  ],
  // Programs and libraries cannot be run from inside the archive. Patterns cover both source and destination paths.
  asar: true,
  asarUnpack: ["dist/native/**/*", "native/**/*", "**/node_modules/{sharp,@img}/**/*"],
  // The helpers' hashes are stored in the archive, so the signed executable must verify it and load nothing else.
  electronFuses: {
    enableEmbeddedAsarIntegrityValidation: true,
    onlyLoadAppFromAsar: true,
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    resetAdHocDarwinSignature: true,
    // The app's pages are files. Without this, they get no microphone and load no 3D models.
    grantFileProtocolExtraPrivileges: true,
  },
  extraMetadata: {
    main: "src/main/index.js",
    ...(isStaging && {
      ottervaleChannel: "staging",
      ottervaleStagingGate: env.OTTERVALE_STAGING_GATE,
    }),
  },
  // The reserved domain means "no feed".
  publish: { provider: "generic", url: feed || "https://updates.invalid/" },
  afterAllArtifactBuild: ({ artifactPaths }) => (feed ? signReleases(artifactPaths) : []),

  mac: {
    category: "public.app-category.productivity",
    minimumSystemVersion: "13.0",
    // The updater uses the zip; users download the disk image.
    target: ["dmg", "zip"].map((target) => ({ target, arch: ["arm64", "x64"] })),
    hardenedRuntime: true,
    entitlements: "tools/package/entitlements.plist",
    entitlementsInherit: "tools/package/entitlements.plist",
    extendInfo: MAC_PERMISSION_TEXTS,
  },
  win: {
    target: [{ target: "nsis", arch: ["x64"] }],
    // Signing would change the helpers' pinned hashes, so they must be signed beforehand.
    signExts: windowsHelpers("dist").map((name) => `!${name}`),
    ...(publisher && { signtoolOptions: { publisherName: publisher } }),
  },
  // Installs per user, so that updates need no administrator.
  nsis: { oneClick: true, perMachine: false, deleteAppDataOnUninstall: false },
};
