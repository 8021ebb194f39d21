import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { reportFailure } from '#ui/places/report-failure.ts';

/** Loaded on demand, because it imports all animations, which the picker doesn't need. */
const loadInsert = () => import('./insert-motion.ts');

export function addMotion(template: string): void {
  loadInsert()
    .then(({ insertMotion }) => insertMotion(template))
    .catch((error) => {
      reportFailure(`motion ${template}`, error);
      editor.say(OFF_TEXTS.failed, { tone: 'fail' });
    });
}
