export declare function skippedTests(
  unmet?: ("browser" | "posix" | "ffmpeg" | "xmllint" | "voice")[],
): { reason: string; files: string[] }[];
