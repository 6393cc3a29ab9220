// What an installed Ottervale is made of, for electron-builder. `npm run package` reads it; so does the journey that starts
// the app from nothing but these files.
//   OTTERVALE_FEED             https address of the folder with the releases; without it the app never looks for updates
//   OTTERVALE_RELEASE_KEY      file with the private key that signs them; needed with a feed
//   OTTERVALE_PUBLISHER        name on the Windows certificate, which the installer of every update must carry
//   OTTERVALE_CHANNEL=staging  a build for testers, with OTTERVALE_STAGING_GATE
import { windowsHelpers } from "./pins.mjs";
import { signReleases } from "./sign-releases.mjs";

/** Folders of the built tree. What else is in there serves development alone. */
export const SHIPPED = ["bridge", "native", "renderer", "src"];

const { OTTERVALE_FEED: feed, OTTERVALE_PUBLISHER: publisher, ...env } = process.env;
const isStaging = env.OTTERVALE_CHANNEL === "staging";
const name = isStaging ? "Ottervale Staging" : "Ottervale";
const CALENDAR_USE = "Ottervale looks at your calendar to know when a call begins.";

export default {
  appId: isStaging ? "app.ottervale.staging" : "app.ottervale",
  productName: name,
  artifactName: `${name.replace(" ", "-")}-\${version}-\${arch}.\${ext}`,
  directories: { output: "releases", buildResources: "tools/package" },
  files: [
    "package.json",
    { from: "dist", to: ".", filter: [...SHIPPED.map((folder) => `${folder}/**/*`), "!**/*.map"] },
  ],
  // The system starts no program and loads no library inside the archive. Named by where they come from, and where they go.
  asar: true,
  asarUnpack: ["dist/native/**/*", "native/**/*", "**/node_modules/{sharp,@img}/**/*"],
  // The helpers' pins lie in the archive, so the signed program has to vouch for it, and run nothing in its place.
  electronFuses: {
    enableEmbeddedAsarIntegrityValidation: true,
    onlyLoadAppFromAsar: true,
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    resetAdHocDarwinSignature: true,
  },
  extraMetadata: {
    main: "src/main/index.js",
    ...(isStaging && {
      ottervaleChannel: "staging",
      ottervaleStagingGate: env.OTTERVALE_STAGING_GATE,
    }),
  },
  // The reserved name stands for "no feed".
  publish: { provider: "generic", url: feed || "https://updates.invalid/" },
  afterAllArtifactBuild: ({ artifactPaths }) => (feed ? signReleases(artifactPaths) : []),

  mac: {
    category: "public.app-category.productivity",
    minimumSystemVersion: "13.0",
    // The system's updater takes the zip, people the disk image.
    target: ["dmg", "zip"].map((target) => ({ target, arch: ["arm64", "x64"] })),
    hardenedRuntime: true,
    entitlements: "tools/package/entitlements.plist",
    entitlementsInherit: "tools/package/entitlements.plist",
    extendInfo: {
      NSMicrophoneUsageDescription:
        "Ottervale listens while you hold its keys, and in calls when you agree.",
      NSAudioCaptureUsageDescription:
        "Ottervale hears the other side of a call when you agree to notes.",
      NSAppleEventsUsageDescription: "Ottervale works in your other apps when you ask it to.",
      NSCalendarsFullAccessUsageDescription: CALENDAR_USE,
      NSCalendarsUsageDescription: CALENDAR_USE, // its name on macOS 13
    },
  },
  win: {
    target: [{ target: "nsis", arch: ["x64"] }],
    // Signing changes a file's bytes, by which the app knows its helpers: they come signed.
    signExts: windowsHelpers("dist").map((name) => `!${name}`),
    ...(publisher && { signtoolOptions: { publisherName: publisher } }),
  },
  // In the user's own folder: an update needs no administrator.
  nsis: { oneClick: true, perMachine: false, deleteAppDataOnUninstall: false },
};
