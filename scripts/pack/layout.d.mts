/**
 * Types the record that layoutOf builds from a platform, folder and product name, and
 * writeLauncher reads.
 */
export type Layout = Record<
  'platform' | 'productName' | 'root' | 'resources' | 'app' | 'bin' | 'launcher' | 'node' | 'infoPlist',
  string
>;
export function layoutOf(platform: string, folder: string, productName: string): Layout;
export function writeLauncher(layout: Layout): Promise<boolean>;
