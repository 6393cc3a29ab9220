export declare function findChromium(system?: {
  platform?: string;
  env?: Record<string, string | undefined>;
  exists?: (path: string) => boolean;
}): string | null;
export declare const HEADLESS_SHELL: string;
