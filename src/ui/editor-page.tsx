// Development only: the editor on a made-up talk, without the core. `npx vite`, then /editor.html. A video in
// .cache/dev/ is its source.
import './edition.ts';
import { createRoot } from 'react-dom/client';
import { createPageBridge } from '../bridge/page-bridge.ts';
import { DesktopShortsWorkspace } from './components/desktop/desktop-shorts-workspace.tsx';
import { fixtureProject } from './editor-fixture.ts';
import './theme/base.css';

const videos = import.meta.glob<string>('../../.cache/dev/*.mp4', {
  eager: true,
  query: '?url',
  import: 'default',
});
const project = fixtureProject(Object.values(videos)[0] ?? '');

/** What the core would answer. Every other request is refused, as by a core without that feature. */
const ANSWERS: Record<string, (...args: unknown[]) => unknown> = {
  'qx:shorts:project:load': () => ({ ok: true, project, sourceStatus: 'ok' }),
  'qx:shorts:project:save': () => ({ ok: true }),
};

globalThis.qxDesktop ??= createPageBridge({
  platform: 'linux',
  args: [],
  invoke: async (channel, ...args) => ANSWERS[channel]?.(...args) ?? { ok: false, reason: 'off' },
  on: () => () => {},
  pathForFile: async () => '',
});

createRoot(document.getElementById('root')!).render(
  <DesktopShortsWorkspace projectId={project.id} onHome={() => location.reload()} />,
);
