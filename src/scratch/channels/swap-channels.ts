import type { RegisterHandle } from '#bridge/contract.ts';
import { seedFlow } from './seed.ts';
import type { FlowServices } from './services.ts';
import type { Swaps } from './swaps.ts';

export function registerSwapChannels(handle: RegisterHandle, services: FlowServices, swaps: Swaps): void {
  handle('qx:shorts:scratch:scenes', (_event, payload) => swaps.scenes(payload?.projectId));
  handle('qx:shorts:scratch:swap', (_event, payload) => swaps.swap(payload));
  handle('qx:shorts:scratch:cards', (_event, payload) => swaps.cards(payload));
  handle('qx:shorts:scratch:swap-landed', (_event, payload) => swaps.landed(payload));
  handle('qx:shorts:scratch:swap-stop', (_event, payload) => ({
    ok: true,
    stopped: Number(swaps.stop(payload?.projectId)),
  }));
  handle('qx:shorts:scratch:seed', (_event, payload) => seedFlow(payload, services));
}
