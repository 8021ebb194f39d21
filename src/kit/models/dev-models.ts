import { readFileSync } from 'node:fs';
import type { ModelManifest } from './model-store.ts';

/** Replacements for models during development, by manifest id: their address, size and digest. */
export type DevModels = Record<string, Pick<ModelManifest, 'url' | 'sizeBytes' | 'sha256'>>;

type ResolveManifest = <Manifest extends ModelManifest & { id: string }>(manifest: Manifest) => Manifest;

/**
 * Returns manifests with development replacements applied. Without a file they stay unchanged. The file is read at
 * every call, so that a test may change it.
 */
export function createManifestResolver(devModelsFile: string | undefined): ResolveManifest {
  return (manifest) => {
    const standIn =
      devModelsFile && (JSON.parse(readFileSync(devModelsFile, 'utf8')) as DevModels)[manifest.id];
    return standIn
      ? { ...manifest, url: standIn.url, sizeBytes: standIn.sizeBytes, sha256: standIn.sha256 }
      : manifest;
  };
}
