export declare function takeOverCommand(canWrite?: (folder: string) => boolean): string | null;
