import type { Size } from '#shared/render/render-types.ts';
import type {
  AddedFile,
  AddProgress,
  AssetItem,
  AssetKind,
  AssetRemoveAnswer,
  LibraryAddResult,
  LibraryKind,
  MusicCopy,
  OtherProjectMaterials,
  Refusal,
} from './types.ts';

interface Shown {
  path: string;
  url: string;
}

export type StoredAnswer = { canceled: false } & (({ ok: true } & AddedFile & Shown) | Refusal);
type BatchAnswer = { canceled: true } | ({ canceled: false } & LibraryAddResult);

export interface LibraryRequests {
  'qx:shorts:assets:list': (payload: { kind: AssetKind }) => AssetItem[];
  'qx:shorts:assets:list-all': () => AssetItem[];
  'qx:shorts:assets:add': (payload: {
    kind: AssetKind;
  }) => { canceled: true; reason?: string } | StoredAnswer;
  'qx:shorts:assets:add-any': () => BatchAnswer;
  'qx:shorts:assets:add-paths': (payload: { paths: string[] }) => BatchAnswer;
  'qx:shorts:assets:copy': (payload: { kind: LibraryKind; file: string; to: AssetKind }) => StoredAnswer;
  'qx:shorts:assets:remove': (payload: {
    kind: LibraryKind;
    file: string;
    inUseBy?: string;
  }) => AssetRemoveAnswer;
  'qx:shorts:assets:show-used': (payload: { kind: LibraryKind; file: string }) => { ok: boolean };
  'qx:shorts:assets:from-projects': (payload: { exclude?: string }) => OtherProjectMaterials;
  'qx:shorts:assets:take-voice': (payload: { path: string; name?: string }) => MusicCopy;
  'qx:shorts:assets:crop-strip': (payload: {
    path: string;
    aspect?: string;
  }) => ({ ok: true } & Shown & Size) | Refusal;
  'qx:shorts:brand-mark:get': () => Shown | null;
}

export interface LibraryPushes {
  'qx:shorts:assets:progress': AddProgress;
}
