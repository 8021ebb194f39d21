import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { InboxNotice } from './inbox-store.ts';

/** Other reasons may be a program's own error text, which users shouldn't see. */
const KNOWN_REASONS = ['space', 'memory', 'network'].map(reasonText);

interface RenderRun {
  projectId: string;
  runKey: number;
  made: number;
  failed: number;
  why?: string;
  title?: string;
}

/** Returns at most one notice for successful exports and one for failed ones. */
export function renderNotices({ projectId, runKey, made, failed, why = '', title }: RenderRun, now: number) {
  const named = title ? `「${title}」 ` : '';
  const notices: InboxNotice[] = [];
  const add = (kind: InboxNotice['kind'], text: string) =>
    notices.push({
      id: `${kind}:${projectId}:${runKey}`,
      kind,
      at: new Date(now).toISOString(),
      text,
      target: { screen: 'project', id: projectId },
    });
  if (made > 0)
    add('render-done', made > 1 ? `영상 ${made}편을 다 만들었어요` : `${named}영상을 다 만들었어요`);
  if (failed > 0) {
    const text =
      failed === 1 && made === 0 ? `${named}영상을 만들지 못했어요` : `영상 ${failed}편은 만들지 못했어요`;
    add('render-fail', KNOWN_REASONS.includes(why) ? `${text} · ${why}` : text);
  }
  return notices;
}
