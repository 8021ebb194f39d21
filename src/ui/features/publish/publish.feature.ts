import { Send } from 'lucide-react';
import { auth, canSignIn, mayHaveServer } from '#ui/account/auth-store.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { renderWhy } from '#ui/editor/films/make-jobs.ts';
import { films } from '#ui/editor/project/activity.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { PUBLISH } from './ko-publish.ts';
import { publishing } from './publish-store.ts';

const handOff = () => import('./hand-off.ts');
const parts = () => import('./publish-parts.tsx');
const hasTicket = selected(publishing, ({ ticket }) => ticket !== null);

const writeTextsAfterExports = () =>
  films.subscribe(async () => {
    const { last } = films.get();
    if (last && auth.get().state?.signedIn) await (await handOff()).prefillExported(last);
  });

export const feature: Feature = {
  screens: [
    {
      id: 'publish',
      order: 160,
      when: mayHaveServer,
      pageClass: 'page-publish',
      row: { name: PUBLISH.title, icon: Send, help: PUBLISH.help },
      view: async () => (await import('./publish-page.tsx')).PublishPage,
    },
  ],
  startUp: [{ id: 'upload-texts', order: 401, run: writeTextsAfterExports }],
  parts: [
    {
      id: 'publish-picked',
      slot: 'export-picked',
      order: 900,
      when: canSignIn,
      view: async () => (await parts()).PublishPicked,
    },
    {
      id: 'publish-batch',
      slot: 'batch-done',
      order: 100,
      when: canSignIn,
      view: async () => (await parts()).PublishBatch,
    },
    {
      id: 'earlier-batch',
      slot: 'batch-done',
      order: 50,
      when: canSignIn,
      view: async () => (await import('./earlier-film.tsx')).EarlierBatch,
    },
    {
      id: 'earlier-posts',
      slot: 'stage-notes',
      order: 20,
      when: canSignIn,
      view: async () => (await import('./earlier-film.tsx')).EarlierPosts,
    },
    {
      id: 're-export',
      slot: 'editor',
      order: 900,
      when: hasTicket,
      view: async () => (await parts()).ReExport,
    },
  ],
  controls: [
    {
      id: 'upload',
      order: 506,
      name: PUBLISH.control,
      group: 'make',
      aliases: ['업로드', '게시', '예약', '유튜브', '인스타', '틱톡', 'upload', 'publish'],
      inExportMenu: true,
      when: canSignIn,
      why: ({ project, clip }) => (makeJobs.get().running ? OFF_TEXTS.busy : renderWhy(project, clip)),
      reads: [makeJobs],
      run: async () => (await handOff()).reuseOrReExport(),
    },
  ],
};
