import type { RequestFrame } from '#bridge/request-frame.ts';
import type { LibraryWrites } from '#media/library-writes.ts';
import { type ShotFolders, saveTemplateShots } from './template-shots.ts';
import type { TemplatesStore } from './templates-store.ts';

interface TemplateServices extends ShotFolders, Pick<LibraryWrites, 'usageWrite'> {
  store: TemplatesStore;
  forgetDefault(id: unknown): Promise<unknown>;
  openPath(path: string): Promise<unknown>;
}

export function registerTemplateChannels(
  { registerTrustedShortsHandle: handle }: RequestFrame,
  services: TemplateServices,
): void {
  const { store, usageWrite } = services;
  handle('qx:shorts:templates:list', () => store.list());
  handle('qx:shorts:templates:save', (_, template) => usageWrite(() => store.save(template)));
  handle('qx:shorts:templates:remove', async (_, payload) => {
    const answer = await store.remove(payload?.id);
    if (answer.ok) await services.forgetDefault(payload?.id).catch(() => {});
    return answer;
  });
  handle('qx:shorts:templates:rename', (_, payload) => store.rename(payload?.id, payload?.name));
  handle('qx:shorts:templates:duplicate', (_, payload) =>
    usageWrite(() => store.duplicate(payload?.id, payload?.newId, payload?.name)),
  );
  handle('qx:shorts:templates:touch', (_, payload) => store.touch(payload?.id));
  handle('qx:shorts:save-template-shots', async (_, payload) => {
    const answer = await saveTemplateShots(payload?.shots, services);
    services.openPath(answer.directory).catch(() => {});
    return answer;
  });
}
