/**
 * NAME     premiere: an installed Premiere Pro as files: the app, its plug-ins and its graphics templates
 * SCOPE    writePremiere for one release; writePremiereTemplates for the user's own templates; mogrt
 */
import { join } from "node:path";
import { zipFile } from "#dev/test-kit/office-files.ts";
import { infoPlist, writeFiles } from "./write.ts";

const PLUG_INS = "Library/Application Support/Adobe/Common/Plug-ins/7.0/MediaCore";
const USER_TEMPLATES = "Library/Application Support/Adobe/Common/Motion Graphics Templates";

export interface PremiereRelease {
  year?: number;
  version?: string;
  beta?: boolean;
  /** File extensions that the app declares. */
  opens?: readonly string[];
}

/**
 * Only the year's last two digits go into the id: 2025 gives com.adobe.PremierePro.25, and its
 * beta com.adobe.PremierePro.Beta.25.
 */
export const premiereId = ({ year = 2025, beta = false }: PremiereRelease = {}): string =>
  `com.adobe.PremierePro${beta ? ".Beta" : ""}.${year - 2000}`;

/** Below a system's root. Returns the app's path. */
export function writePremiere(root: string, release: PremiereRelease = {}): string {
  // The defaults for year and beta are repeated in premiereId, which reads the release for itself.
  // Change them in both places, or the folder's name and the bundle id tell of different releases.
  const {
    year = 2025,
    version = "25.1",
    beta = false,
    opens = ["prproj", "xml", "otio"],
  } = release;
  // A beta's name has no year, so betas of two years written below one root share a folder, and
  // the later Info.plist replaces the earlier one.
  const name = `Adobe Premiere Pro ${beta ? "(Beta)" : year}`;
  const appPath = join(root, "Applications", name, `${name}.app`);
  writeFiles(appPath, {
    "Contents/Info.plist": infoPlist({
      id: premiereId(release),
      name,
      version,
      CFBundleDocumentTypes: [{ CFBundleTypeExtensions: opens }],
    }),
    "Contents/Essential Graphics/Titles/Basic Title.mogrt": mogrt({
      capsuleID: "0b5f1f52-1111-4c1e-9b1e-000000000001",
      authorApp: "ppro",
      capsuleNameLocalized: texts({ en_US: "Basic Title", de_DE: "Einfacher Titel" }),
      clientControls: [
        { id: 1, type: 6, uiName: texts({ en_US: "Title", de_DE: "Titel" }), value: "Title" },
        { id: 2, type: 2, uiName: texts({ en_US: "Size", de_DE: "Größe" }), value: 64 },
      ],
    }),
  });
  // The plug-in goes into the Library below the root and not into the app, so releases written to
  // the same root share it.
  writeFiles(join(root, PLUG_INS), {
    "Otters/Tidy Grain.plugin/Contents/Info.plist": infoPlist({
      id: "com.otters.tidygrain",
      name: "Tidy Grain",
      version: "2.4",
    }),
  });
  return appPath;
}

export function writePremiereTemplates(home: string): void {
  // Here the names are plain strings and the control's id is a string, while the app's own title
  // has lists by locale and numbers as ids. A reader of both folders meets both forms.
  writeFiles(join(home, USER_TEMPLATES), {
    "Lower third.mogrt": mogrt({
      capsuleID: "0b5f1f52-1111-4c1e-9b1e-000000000002",
      authorApp: "aefx",
      capsuleName: "Lower third with a line",
      clientControls: [{ id: "name", type: 6, name: "Name" }],
    }),
  });
}

/** A template's package. */
export function mogrt(definition: object): Buffer {
  // Just the definition has content. The other two entries are there by name, with no bytes.
  return zipFile({
    "thumb.png": "",
    "definition.json": JSON.stringify(definition),
    "project.aegraphic": "",
  });
}

function texts(byLocale: Readonly<Record<string, string>>) {
  const entries = Object.entries(byLocale);
  // An object { en_US: "Size" } becomes { strDB: [{ localeString: "en_US", str: "Size" }] }, in
  // the order of its keys.
  return { strDB: entries.map(([localeString, str]) => ({ localeString, str })) };
}
