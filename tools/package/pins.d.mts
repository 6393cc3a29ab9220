export declare function pinHelpers(built: string): void;
export declare function windowsHelpers(built: string): string[];
