/*
 * Checks with stubbed drawing modules that fonts renewed during the first reading reach the new
 * surface.
 */
import { expect, test, vi } from 'vitest';
import { makeTextSurface, renewStageFonts } from './text-surface.ts';

vi.mock('./ass-surface.ts', () => ({
  startLibass: () => ({ libass: { destroy: async () => {} } }),
  createAssSurface: () => ({ renewFonts: vi.fn() }),
}));

test('a font that comes while the stage still reads its first ones is not missed', async () => {
  const stage = { fonts: async () => ({ fonts: [new Uint8Array(1)] }) };
  expect((await makeTextSurface(stage))!.renewFonts).not.toHaveBeenCalled();
  const making = makeTextSurface(stage);
  renewStageFonts();
  // At the renewal this surface wasn't in the list yet, so the call comes from comparing the
  // counter.
  expect((await making)!.renewFonts).toHaveBeenCalledOnce();
});
