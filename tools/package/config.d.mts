export declare const SHIPPED: readonly string[];
declare const config: { extraMetadata: { main: string } };
export default config;
