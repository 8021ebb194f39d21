/**
 * Lists the parts of the church edition. Each part writes one function of type `ChurchStep`, which builds its services
 * and registers its channels, and adds a row to STEPS. The types of its channels belong in `../requests.ts`.
 */

import { registerDramaIpc } from '../drama/drama-channels.ts';
import { registerLibraryIpc } from '../library/library.ts';
import { registerPhotoIpc } from '../photo/photo-ipc.ts';
import { type ChurchIntake, createChurchIntake } from '../sermon/intake/church-intake.ts';
import { registerIntake } from '../sermon/intake/intake-channels.ts';
import { registerSermonRange } from '../sermon/sermon-range-ipc.ts';
import { registerShareCopy } from '../sermon/share-copy.ts';
import { registerSongIpc } from '../songs/songs.ts';
import { registerThumbIpc } from '../thumbs/thumb-channels.ts';
import { registerWorshipFiles, registerWorshipSync } from '../worship/worship-channels.ts';
import type { ChurchAssets } from './assets/church-assets.ts';
import type { ChurchDeps } from './church-deps.ts';
import { type ChurchClient, createChurchClient } from './server/church-client.ts';
import { registerProfile } from './server/profile-channels.ts';
import { createTemplateSampleHandler } from './template-sample.ts';
import { createTextSizeHandler } from './text-size.ts';

interface ChurchHub {
  deps: ChurchDeps;
  client: ChurchClient;
  assets: ChurchAssets;
  /** Converts recordings and broadcast files. `prepareFor` reports the progress to a page. */
  intake: ChurchIntake;
}

/** What must be done for a part when the application quits. */
interface ChurchWork {
  /** Called when the user quits. Stops running work. */
  cancel?(): unknown;
  /** Resolves when all writes are on the disk. Quitting waits at most two seconds for this. */
  idle?(): Promise<unknown>;
}

// biome-ignore lint/suspicious/noConfusingVoidType: most steps have nothing to answer.
export type ChurchStep = (hub: ChurchHub) => ChurchWork | void;

/** The steps run once from top to bottom, before the window opens. */
const STEPS: Readonly<Record<string, ChurchStep>> = {
  // The church's profile, and what ships with the edition.
  profile: registerProfile,
  templateSample: ({ deps }) =>
    deps.registerHandle('church:template-sample', createTemplateSampleHandler(deps)),
  assets: ({ deps, assets }) => deps.registerHandle('church:assets', assets.assetsAnswer),
  textSize: ({ deps }) => deps.registerHandle('church:text-size', createTextSizeHandler(deps.saveWindow)),

  // Sermons.
  sermonRange: registerSermonRange,
  intake: registerIntake,
  shareCopy: registerShareCopy,

  // Worship.
  worshipFiles: registerWorshipFiles,
  worshipSync: registerWorshipSync,

  library: registerLibraryIpc,
  thumbs: registerThumbIpc,
  photo: registerPhotoIpc,
  songs: registerSongIpc,
  drama: registerDramaIpc,
};

/** A step that fails is logged and stays off. The others continue. */
export function registerChurchIpc(deps: ChurchDeps, assets: ChurchAssets): Required<ChurchWork> {
  const hub: ChurchHub = {
    deps,
    client: createChurchClient(deps.server),
    assets,
    intake: createChurchIntake(deps),
  };
  const works: ChurchWork[] = [];
  const attempt = (name: string, work: () => unknown) => {
    try {
      work();
    } catch (error) {
      console.error(`church ${name} failed`, error);
      deps.log('church', `${name} failed`);
    }
  };
  for (const [name, step] of Object.entries(STEPS)) attempt(name, () => works.push(step(hub) ?? {}));
  return {
    cancel() {
      for (const work of works) attempt('cancel', () => work.cancel?.());
    },
    idle: () => Promise.allSettled(works.map((work) => work.idle?.())),
  };
}
