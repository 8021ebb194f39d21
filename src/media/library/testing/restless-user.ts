// Adds, uses, saves and removes files at random and in parallel, until the process is killed.
import { randomBytes, randomInt } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { createLibraryWrites } from '../../library-writes.ts';
import type { UsagePlaces } from '../asset-removal.ts';
import { createLibraryService } from '../library-service.ts';
import { createUserAssets } from '../user-assets.ts';
import { NO_NEIGHBOURS } from './no-neighbours.ts';

const pick = <Item>(items: readonly Item[]): Item | undefined => items[randomInt(items.length || 1)];

/** `documents` are the files that name library files, each as a list of paths. */
export async function actRestlessly(places: UsagePlaces, documents: readonly string[]): Promise<void> {
  const { userDataDir: dir } = places;
  const writes = createLibraryWrites();
  const assets = createUserAssets({
    ...places,
    rootDir: join(dir, 'assets'),
    extraDirs: { music: '', fonts: '' },
    trash: rm,
  });
  const library = createLibraryService({
    assets,
    writes,
    plugs: NO_NEIGHBOURS,
    prepareImage: async (path) => ({ ok: true, path, temp: false, firstFrame: false }),
    probeShownVideo: async () => ({ durationSeconds: 1, width: 2, height: 2 }),
  });
  mkdirSync(join(dir, 'in'), { recursive: true });
  const sources = [0, 1, 2, 3, 4, 5].map((index) => {
    const [extension, head] = index % 2 ? ['mp4', '\0\0\0\0ftyp'] : ['png', '\x89PNG\r\n\x1a\n'];
    const path = join(dir, 'in', `${index}.${extension}`);
    writeFileSync(
      path,
      Buffer.concat([Buffer.from(head, 'latin1'), Buffer.alloc(1_500_000, randomBytes(1)[0]! % 3)]),
    );
    return path;
  });
  await assets.sweepHidden(writes.watchActivity());

  /** Files that the user has in unsaved work, and files that are being removed. */
  const [held, leaving] = [new Set<string>(), new Set<string>()];
  const onShelf = async () =>
    pick((await assets.list(pick(['layers', 'videos'] as const)!)).filter(({ hidden }) => !hidden));
  const add = () => library.addLibraryFiles([pick(sources)!]);
  const remove = async () => {
    const item = await onShelf();
    if (!item) return;
    leaving.add(item.path);
    await library.removeLibraryAsset(item.kind, item.file, held.has(item.path) ? 'open' : undefined);
    leaving.delete(item.path);
  };
  const save = async () => {
    const [item, document] = [await onShelf(), pick(documents)!];
    const before: string[] = JSON.parse(await readFile(document, 'utf8'));
    if (!item || leaving.has(item.path) || !assets.resolve(item.kind, item.file)) return;
    held.add(item.path);
    const named = [item.path, ...before].slice(0, randomInt(3));
    await writes.usageWrite(() => replaceFile(document, JSON.stringify(named)));
    held.clear();
  };
  for (const act of [add, remove, save]) {
    void (async () => {
      for (;;) await act().then(() => process.stdout.write('.'));
    })();
  }
}
