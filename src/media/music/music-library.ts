/**
 * Lists every track that a clip can use: the user's own, the shipped ones and the downloadable ones. Nothing is cached.
 */
import { readdir } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { AI_LABEL_KIND_NAMES, type AiLabelKind } from '#shared/ai-kinds.ts';
import { extensionOf, MUSIC_EXTENSIONS } from '../library/file-kinds.ts';
import type { UserAssets } from '../library/user-assets.ts';
import type { LibraryWrites } from '../library-writes.ts';
import type { CatalogTrack } from './bgm-catalog.ts';
import { bgmDisplayName } from './bgm-names.ts';
import type { BgmStore } from './bgm-store.ts';
import { copyToMusicFolder } from './copy-bgm-files.ts';
import type { BgmCopyResult, BgmTrack, MusicTrack } from './types.ts';

interface MusicLibraryOptions {
  catalog: readonly CatalogTrack[];
  /** The artist shown for tracks that name none. */
  ownArtist: string;
  getBgmAssetsDir(): string;
  getUserBgmDir(): string;
  getBgmStore(): BgmStore;
  assets: Pick<UserAssets, 'show' | 'hiddenFiles'>;
  writes: Pick<LibraryWrites, 'inAssetsQueue' | 'noteAssetActivity'>;
  /** Is told of each sound that the user has added, since an AI may have made it. */
  recognizeSound(path: string): Promise<unknown>;
}

type ReadyTrack = { track: BgmTrack | null; failed: false } | { track: null; failed: true; reason: string };

export type MusicLibrary = ReturnType<typeof createMusicLibrary>;

/** Matches the names of downloaded AI music. The last letters distinguish tracks with the same name. */
const MADE_BY_AI = /^ai-(music|sfx)-\d+-\d+-([a-z0-9]{3})[a-z0-9]*$/;

/** Reads names such as "Title - Artist.mp3". */
export function parseBgmFileName(fileName: string): Pick<MusicTrack, 'title' | 'artist' | 'label'> {
  const base = basename(fileName, extname(fileName));
  const [, kind, mark] = MADE_BY_AI.exec(base) ?? [];
  if (kind) {
    const label = `${AI_LABEL_KIND_NAMES[kind as AiLabelKind]} ${mark}`;
    return { title: label, artist: '', label };
  }
  const [first = '', ...rest] = base.split(' - ');
  const title = first.trim() || base.trim();
  const artist = rest.join(' - ').trim();
  return { title, artist, label: artist ? `${title} - ${artist}` : title };
}

export function createMusicLibrary(options: MusicLibraryOptions) {
  const { catalog, ownArtist, getBgmAssetsDir, getUserBgmDir, getBgmStore, assets, writes } = options;
  const byFile = new Map(catalog.map((row, order) => [row.file, { row, order }]));

  function trackOf(fileName: string, path: string, source: BgmTrack['source']): BgmTrack {
    const named = { id: source === 'user' ? `user:${fileName}` : fileName, fileName, path, source };
    const row = source === 'bundled' ? byFile.get(fileName)?.row : undefined;
    if (!row) return { ...named, ...parseBgmFileName(fileName) };
    const { title, artist = ownArtist, genre, mood, bpm, tempo, seconds, uses, instruments } = row;
    const label = bgmDisplayName(row);
    return {
      ...named,
      title,
      artist,
      label,
      genre,
      mood,
      bpm,
      tempo,
      seconds,
      uses,
      instruments,
      origin: row.source,
    };
  }

  async function readBgmDirectory(directory: string, source: BgmTrack['source']): Promise<BgmTrack[]> {
    const entries = await readdir(directory, { withFileTypes: true }).catch(() => []);
    return entries
      .filter((entry) => entry.isFile() && MUSIC_EXTENSIONS.includes(extensionOf(entry.name)))
      .map(({ name }) => trackOf(name, join(directory, name), source));
  }

  function listRemoteBgmTracks(): Promise<BgmTrack[]> {
    const tracks = catalog
      .filter(({ remote }) => remote)
      .map(async ({ file }): Promise<BgmTrack> => {
        const store = getBgmStore();
        return {
          ...trackOf(file, store.pathOf(file)!, 'bundled'),
          remote: true,
          cached: await store.has(file),
        };
      });
    return Promise.all(tracks);
  }

  /** Returns the user's own tracks first, then the catalogue in its order, then shipped files that it doesn't list. */
  async function listBgmTracks(): Promise<BgmTrack[]> {
    const [shipped, own, remote] = await Promise.all([
      readBgmDirectory(getBgmAssetsDir(), 'bundled'),
      readBgmDirectory(getUserBgmDir(), 'user'),
      listRemoteBgmTracks(),
    ]);
    const byLabel = (a: BgmTrack, b: BgmTrack) => a.label.localeCompare(b.label);
    const orderOf = ({ fileName }: BgmTrack) => byFile.get(fileName)?.order ?? catalog.length;
    const offered = [...shipped, ...remote.filter(({ id }) => !shipped.some((track) => track.id === id))];
    return [...own.sort(byLabel), ...offered.sort((a, b) => orderOf(a) - orderOf(b) || byLabel(a, b))];
  }

  /** Also finds hidden tracks, so that projects that use one still have their music. */
  async function resolveBgmTrack(id: unknown): Promise<BgmTrack | null> {
    if (typeof id !== 'string' || !id || id === 'none') return null;
    return (await listBgmTracks()).find((track) => track.id === id) ?? null;
  }

  return {
    getBgmStore,
    getUserBgmDir,
    listBgmTracks,
    resolveBgmTrack,

    /** The page identifies tracks by id and never sees a path. */
    publicBgmTracks(tracks: readonly BgmTrack[]): MusicTrack[] {
      const hidden = new Set(assets.hiddenFiles('music'));
      return tracks.map(({ path: _, ...track }) =>
        track.source === 'user' && hidden.has(track.fileName) ? { ...track, hidden: true } : track,
      );
    },

    /** Downloads a remote track before returning it. */
    async resolveBgmTrackReady(id: unknown): Promise<ReadyTrack> {
      const track = await resolveBgmTrack(id);
      if (!track?.remote || track.cached) return { track, failed: false };
      const fetched = await getBgmStore().ensure(track.fileName);
      return fetched.ok
        ? { track: { ...track, path: fetched.path, cached: true }, failed: false }
        : { track: null, failed: true, reason: fetched.reason };
    },

    remoteBgmPreviewPath(fileName: string): string | null {
      const row = byFile.get(fileName)?.row;
      return row?.remote ? join(getBgmAssetsDir(), 'preview', `${row.id}.ogg`) : null;
    },

    copyBgmFiles(filePaths: readonly string[]): Promise<BgmCopyResult> {
      writes.noteAssetActivity();
      return writes.inAssetsQueue(async () => {
        const result = await copyToMusicFolder(filePaths, getUserBgmDir());
        for (const { file, path } of result.added) {
          assets.show('music', file);
          await options.recognizeSound(path).catch(() => {});
        }
        return result;
      });
    },
  };
}
