export declare const SHIPPED: readonly string[];
declare const config: { appId: string; extraMetadata: { main: string } };
export default config;
