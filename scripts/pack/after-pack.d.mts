/*
 * Types the last packing step, which throws when a required file is missing.
 */
import type { Layout } from './layout.mjs';

export function afterPack(options: {
  layout: Layout;
  brand: { productName: string; displayName: string };
  shell: { version: string; distributions: string[] };
  log?(line: string): void;
}): void;
