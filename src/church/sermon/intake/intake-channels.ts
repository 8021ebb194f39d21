import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import type { StoredVideo } from '#projects/sources/video-file.ts';
import type { ChurchStep } from '../../hub/church-ipc.ts';
import type { ChurchIntake } from './church-intake.ts';
import { pickFilters } from './intake-kinds.ts';

/**
 * Converts and stores a file, and reports the progress to the page that asked. Returns null for a file that needs no
 * conversion.
 */
export async function prepareFor(
  intake: ChurchIntake,
  filePath: string,
  asker: AskerEvent,
): Promise<StoredVideo | null> {
  const startedAt = Date.now();
  const { path, name, kind, reused } = await intake.prepare(filePath, {
    send: (progress) => pushToAsker(asker, 'church:intake-progress', progress),
  });
  if (kind === 'as-is') return null;
  return { filePath: path, originalName: name, reused, persistMs: Date.now() - startedAt };
}

export const registerIntake: ChurchStep = ({ deps, intake }) => {
  deps.onFileIntake({ pickFilters, prepare: (path, asker) => prepareFor(intake, path, asker) });
  deps.registerHandle('church:intake-cancel', () => ({ ok: intake.cancel() }));
  deps.busyTests.set(intake.isBusy, 'file');
  return intake;
};
