import { join } from 'node:path';
import { asked, safe } from '../hub/channel-handlers.ts';
import type { ChurchStep } from '../hub/church-ipc.ts';
import { stageHostFor } from './host/stage-host.ts';
import { createPhotoFiles } from './photo-files.ts';
import { createPhotoTools } from './tools.ts';

export const registerPhotoIpc: ChurchStep = ({ deps }) => {
  const { registerHandle: handle, photoStageDir: stage, fontsDir: fonts } = deps;
  const tools = createPhotoTools(deps);
  const folders = { stage, fonts, decor: join(deps.shippedAssetsDir, 'photo-decor') };
  const host = stageHostFor({ createWindow: deps.createWindow, folders }, tools);
  const files = createPhotoFiles(deps, tools, host);
  deps.busyTests.set(files.isBusy, null);

  handle('church:photo-pick', safe(files.pick));
  handle('church:photo-look', asked(files.look));
  handle('church:photo-beat', asked(files.beat));
  handle('church:photo-cancel', asked(files.cancel));
  handle('church:photo-close', asked(files.close));
  handle('church:photo-render', asked(files.render));
  handle('church:photo-clip-frames', asked(files.clipFrames));
  handle('church:photo-render-drop', safe(files.dropVideo));
  handle('church:photo-recipe-save', safe(files.recipeSave));
  handle('church:photo-recipes', safe(files.recipes));
  handle('church:photo-recipe-load', safe(files.recipeLoad));

  return { cancel: files.quit, idle: files.idle };
};
