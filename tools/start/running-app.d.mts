export declare function saveAddress(folder: string, address: string): void;
export declare function runningAddress(folder: string): Promise<string | null>;
