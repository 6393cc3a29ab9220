export declare function runElectron(options: {
  program: string;
  args: string[];
  env: Record<string, string | undefined>;
  platform?: string;
}): Promise<{ code: number; restart: boolean }>;
