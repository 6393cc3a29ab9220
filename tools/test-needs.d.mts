export declare function skippedTests(
  unmet?: ("browser" | "posix" | "voice")[],
): { reason: string; files: string[] }[];
