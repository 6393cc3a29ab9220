/**
 * NAME     limits: which folders and files are read, and how much of them
 * PURPOSE  One list serves the walk, the cloud check and the reads.
 * SCOPE    Constants, for folder-read/ and the folder sources.
 */
export interface FolderLimits {
  /** The deepest folder level that is entered. The root is level 0. */
  readonly depth: number;
  /** How many folder entries are looked at. */
  readonly walkEntries: number;
  readonly files: number;
  /** How much text is kept, in UTF-8 bytes. */
  readonly textBytes: number;
}

export const FOLDER_LIMITS: FolderLimits = {
  depth: 12,
  walkEntries: 50_000,
  files: 5_000,
  textBytes: 16 * 1024 * 1024,
};

/** How many files are named for each reason that leaves them out. */
export const SKIPPED_NAMES_MAX = 20;
export const MAX_READ_BYTES = 4 * 1024 * 1024;
/** For PDFs and office documents, whose text is far smaller. */
export const MAX_BINARY_BYTES = 64 * 1024 * 1024;

/** Folders of generated and installed files. */
export const SKIP_DIRS: ReadonlySet<string> = new Set(
  "node_modules bower_components build dist __pycache__ venv site-packages Pods DerivedData".split(
    " ",
  ),
);

/** Folders that a person sees as one file. */
export const CLOSED_PACKAGES = (
  "app bundle framework plugin kext xcodeproj xcworkspace playground photoslibrary musiclibrary tvlibrary " +
  "imovielibrary theater fcpbundle fcpproject logicx band garageband dvdmedia rtfd pages numbers key sparsebundle"
).split(" ");
export const CLOSED_PACKAGE_RE = new RegExp(`[^]\\.(?:${CLOSED_PACKAGES.join("|")})$`, "i");

export const TEXT_EXTENSIONS: ReadonlySet<string> = new Set(
  (
    "txt text md markdown mdx rst adoc asciidoc org tex log csv tsv json jsonl ndjson yaml yml toml ini cfg conf xml " +
    "html htm svg css scss less srt vtt ics vcf eml js mjs cjs jsx ts mts cts tsx vue svelte py rb php pl lua r jl sql " +
    "sh bash zsh fish ps1 bat cmd c h cc cpp cxx hpp m mm cs java kt kts scala swift go rs dart ex exs erl hs clj " +
    "gradle cmake proto graphql tf bib"
  )
    .split(" ")
    .map((extension) => `.${extension}`),
);

/** What people write. It is read before data and code, which programs also write, in any amount. */
const WRITTEN_RE =
  /\.(?:txt|text|md|markdown|mdx|rst|adoc|asciidoc|org|tex|eml|csv|tsv|pdf|docx|xlsx|pages|rtf|png|jpe?g)$/i;
export const isWritten = (path: string): boolean => WRITTEN_RE.test(path);
