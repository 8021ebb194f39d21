// npm run editor: the editor on a made-up talk, without the core. A video in .cache/dev/ is its source.
import './edition.ts';
import './all-features.ts';
import { createRoot } from 'react-dom/client';
import { LEVEL_STEP_SECONDS } from '#audio/level-curve.ts';
import { createPageBridge } from '#bridge/page-bridge.ts';
import { actions, makeJobs, pauses } from '#ui/editor/controls/workspace-actions.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { DesktopShortsWorkspace } from '#ui/features/workspace/desktop-shorts-workspace.tsx';
import { OFF_ANSWERS } from './editor-answers.ts';
import { fixtureProject, talkLevels } from './editor-fixture.ts';
import '#ui/theme/base.css';

const videos = import.meta.glob<string>('../../.cache/dev/*.mp4', {
  eager: true,
  query: '?url',
  import: 'default',
});
const [video] = Object.values(videos);
// A project holds only media addresses; this one leads out of /media/ to the development server's file.
const project = fixtureProject(video ? `qx-media://..${video}` : '');

/** `?fail=load`, `source`, `save` or `export`: what the editor does then. */
const fails = new URLSearchParams(location.search).get('fail');
const listeners = new Map<string, (value: unknown) => void>();
const pause = (ms: number) => new Promise((done) => setTimeout(done, ms));

/** Fake answers of the core by channel. For all other requests the feature is switched off or unavailable. */
const ANSWERS: Record<string, (...args: unknown[]) => unknown> = {
  'qx:shorts:project:load': () =>
    fails === 'load'
      ? { ok: false, reason: 'corrupt' }
      : { ok: true, project, sourceStatus: fails === 'source' ? 'missing' : 'ok' },
  'qx:shorts:project:save-revision': () =>
    fails === 'save' ? { ok: false, reason: 'insufficient-disk' } : { ok: true },
  'qx:shorts:audio-levels': () => ({ step: LEVEL_STEP_SECONDS, levels: talkLevels() }),
  'qx:shorts:pick-save-path': () => ({ canceled: false, ticket: 'ticket', name: '영상.mp4' }),
  'qx:shorts:render-short': async () => {
    for (let percent = 0; percent <= 100; percent += 2) {
      await pause(100);
      listeners.get('qx:shorts:render-progress')?.({ percent, phase: 'body', index: 0, count: 1 });
      if (fails === 'export' && percent > 30)
        throw new Error('저장할 자리가 모자라요. 디스크를 비워 주세요.');
    }
    return { canceled: false, outputPath: '/videos/영상.mp4', outputUrl: project.source!.playbackUrl };
  },
};

globalThis.qxDesktop ??= createPageBridge({
  platform: 'linux',
  args: [],
  invoke: async (channel, ...args) =>
    (await ANSWERS[channel]?.(...args)) ??
    OFF_ANSWERS[channel as keyof typeof OFF_ANSWERS] ?? { ok: false, reason: 'unavailable' },
  on: (channel, listener) => {
    listeners.set(channel, listener);
    return () => listeners.delete(channel);
  },
  pathForFile: async () => '',
});

// Lets developers use these objects in the browser's console.
Object.assign(window, { editor, playhead, actions, makeJobs, pauses });

createRoot(document.getElementById('root')!).render(
  <DesktopShortsWorkspace place={{ screen: 'editor', projectId: project.id }} />,
);
