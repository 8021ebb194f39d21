import { pushToAsker } from '#bridge/push.ts';
import { safe } from '../hub/channel-handlers.ts';
import type { ChurchStep } from '../hub/church-ipc.ts';
import { createThumbAi } from './ai/thumb-ai.ts';
import { createThumbCards } from './cards/thumb-cards.ts';
import type { Fields } from './field-checks.ts';
import type { ChurchThumbPushes } from './requests.ts';
import { createThumbFiles } from './thumb-files.ts';

type Send = (progress: ChurchThumbPushes['church:thumb-progress']) => void;

const telling = <Answer>(operation: (request: Fields, send: Send) => Promise<Answer>) =>
  safe((request, event) =>
    operation(request, (progress) => pushToAsker(event, 'church:thumb-progress', progress)),
  );

export const registerThumbIpc: ChurchStep = ({ deps, client }) => {
  const { registerHandle: handle, userDataDir } = deps;
  const files = createThumbFiles(deps);
  const cards = createThumbCards({ userDataDir, forgetPhotos: files.forget });
  const ai = createThumbAi(deps, client);
  void files.sweepLeftovers(Date.now());
  void cards.sweepLeftovers(Date.now());
  deps.busyTests.set(files.isCutting, null);

  handle('church:thumb-photo', safe(files.photo));
  handle('church:thumb-read', safe(files.read));
  handle('church:thumb-frame', safe(files.frame));
  handle('church:thumb-cutout', telling(files.cutout));
  handle('church:thumb-model', safe(files.model));
  handle('church:thumb-save', safe(files.save));
  handle('church:thumb-reveal', safe(files.reveal));
  handle('church:thumb-store', safe(files.store));

  handle('church:thumb-cards', safe(cards.list));
  handle('church:thumb-card-save', safe(cards.save));
  handle('church:thumb-card-open', safe(cards.open));
  handle('church:thumb-card-preview', safe(cards.preview));
  handle('church:thumb-card-copy', safe(cards.copy));
  handle('church:thumb-card-rename', safe(cards.rename));
  handle('church:thumb-card-remove', safe(cards.remove));

  handle('church:thumb-ai-source', safe(ai.source));
  handle('church:thumb-ai-audio', safe(ai.audio));
  handle('church:thumb-ai-frames', telling(ai.frames));
  handle('church:thumb-ai-frame', safe(ai.frame));
  handle('church:thumb-ai-call', safe(ai.call));

  return { cancel: files.cancel, idle: cards.idle };
};
