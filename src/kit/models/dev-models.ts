import { readFileSync } from 'node:fs';
import type { ModelManifest } from './model-store.ts';

/** By manifest id: where a stand-in for the model lies, and what it must be. */
export type DevModels = Record<string, Pick<ModelManifest, 'url' | 'sizeBytes' | 'sha256'>>;

type ResolveManifest = <Manifest extends ModelManifest & { id: string }>(manifest: Manifest) => Manifest;

/** Without a file every manifest stays as it is pinned. The file is read at each call, so a test may change it. */
export function createManifestResolver(devModelsFile: string | undefined): ResolveManifest {
  return (manifest) => {
    const standIn =
      devModelsFile && (JSON.parse(readFileSync(devModelsFile, 'utf8')) as DevModels)[manifest.id];
    return standIn
      ? { ...manifest, url: standIn.url, sizeBytes: standIn.sizeBytes, sha256: standIn.sha256 }
      : manifest;
  };
}
