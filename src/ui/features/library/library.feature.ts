/*
 * Registers the library's tab, the drop target of the editor, the section for attached videos and
 * the pickers for image and video elements. The components are behind dynamic imports, so their
 * modules are loaded when a view or picker is requested and not at registration.
 */
import { FolderOpen } from 'lucide-react';
import { LAYER_FACES } from '#ui/editor/layers/layer-faces.ts';
import type { Feature } from '#ui/places/feature.ts';

/**
 * Merges a slot into the shared interface, so that parts for it are type-checked with these props.
 */
declare module '#ui/places/feature.ts' {
  interface Slots {
    /** Below the setting for a clip's logo. */
    'logo-choices': { chosen: string | undefined; onPick(path: string): void };
  }
}

/**
 * Shared by three entries; the module is evaluated once, however many of them ask for it.
 */
const pickers = () => import('./pickers.tsx');

/**
 * The tab's id `assets` is also used by `dropFilesOnEditor` to open the tab, so both must change
 * together.
 */
export const feature: Feature = {
  tabs: [
    {
      id: 'assets',
      order: 1300,
      name: '보관함',
      icon: FolderOpen,
      aliases: ['내 파일', '재료', '사진', '그림', '이미지', '로고', '파일 넣기', 'library'],
      view: async () => (await import('./assets-shelf.tsx')).AssetsShelf,
    },
  ],
  parts: [
    {
      id: 'file-drop',
      slot: 'editor',
      order: 100,
      view: async () => (await import('./drop-zone.tsx')).DropZone,
    },
  ],
  sections: [
    {
      id: 'attached-videos',
      tab: 'clip',
      order: 250,
      aliases: ['인트로', '아웃트로', '오프닝', 'intro', 'outro'],
      view: async () => (await pickers()).AttachedVideosSection,
    },
  ],
  elements: [
    {
      id: 'image',
      order: 900,
      ...LAYER_FACES.image,
      picker: async () => (await pickers()).PicturePicker,
    },
    { id: 'video', order: 1000, ...LAYER_FACES.video, picker: async () => (await pickers()).VideoPicker },
  ],
};
