import { Check, Plus } from 'lucide-react';
import { useMemo } from 'react';
import { clockText } from '#shared/time-text.ts';
import { CLIP_LIST_TEXTS, OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { lengthOf } from '#ui/editor/playing/playhead.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { openCandidate } from '#ui/features/pick/open-candidate.ts';
import { clipOfCandidate, proposalsOf } from '#ui/features/pick/pick.ts';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { MenuItem } from '#ui/kit/popups/popup.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { reportFailure } from '#ui/places/report-failure.ts';
import { type ClipFilter, type ClipSort, changedClipIds, isExported, sortClipList } from './clip-order.ts';
import styles from './top-bar.module.css';

/** The clip menu shows its filters from this many clips on. */
const MANY_CLIPS = 3;
const USUAL_VIEW: { sort: ClipSort; filter: ClipFilter } = { sort: 'made', filter: 'all' };
const view = createStore(USUAL_VIEW);

export function ClipList() {
  const project = useEditor((state) => state.project);
  const { clips } = project;
  const open = useClip();
  const areMany = clips.length >= MANY_CLIPS;
  const { sort, filter } = useStore(view, (chosen) => (areMany ? chosen : USUAL_VIEW));
  const changed = useMemo(() => changedClipIds(project), [project]);
  return (
    <>
      {areMany && (
        // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: any other press closes the menu
        <div className={styles.views} onClick={(event) => event.stopPropagation()}>
          <Segmented
            label={CLIP_LIST_TEXTS.sort}
            value={sort}
            choices={CLIP_LIST_TEXTS.sorts}
            onChange={(next) => view.set({ sort: next })}
          />
          <Segmented
            label={CLIP_LIST_TEXTS.filter}
            value={filter}
            choices={CLIP_LIST_TEXTS.filters}
            onChange={(next) => view.set({ filter: next })}
          />
        </div>
      )}
      {sortClipList(clips, sort, filter, open.id, changed).map((clip) => (
        <MenuItem
          key={clip.id}
          chosen={clip === open}
          aside={
            <span className={`${styles.facts} figures`}>
              {isExported(clip, changed) && <Check size={13} aria-label={CLIP_LIST_TEXTS.exported} />}
              {changed.has(clip.id) && <span className={styles.changed}>{CLIP_LIST_TEXTS.changed}</span>}
              {clockText(lengthOf(clip))}
            </span>
          }
          onClick={() => editor.openClip(clip.id)}
        >
          {clip.title}
        </MenuItem>
      ))}
    </>
  );
}

export function OtherScenes() {
  const project = useEditor((state) => state.project);
  const others = useMemo(() => {
    const session = proposalsOf(project);
    return session?.candidates.filter(({ id }) => !clipOfCandidate(project, session, id)) ?? [];
  }, [project]);
  const open = (id: string) =>
    openCandidate(editor, id).catch((error: unknown) => {
      reportFailure('new clip', error);
      editor.say(OFF_TEXTS.failed, { tone: 'fail' });
    });
  if (others.length === 0) return null;
  return (
    <>
      <hr className={styles.line} />
      <p className={styles.note}>{CLIP_LIST_TEXTS.others}</p>
      {others.map(({ id, title, startSeconds }) => (
        <MenuItem
          key={id}
          icon={<Plus size={14} />}
          aside={
            <span className={`${styles.facts} figures`}>{CLIP_LIST_TEXTS.from(clockText(startSeconds))}</span>
          }
          onClick={() => open(id)}
        >
          {title}
        </MenuItem>
      ))}
    </>
  );
}
