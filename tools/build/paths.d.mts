import type { posix } from "node:path";

export declare function toProjectPath(root: string, absolute: string, path?: typeof posix): string;
export declare function outputPath(file: string): string;
export declare function resolveImport(specifier: string, importer: string): string;
export declare function outputSpecifier(importer: string, file: string): string;
