import { Film, ImageOff, RefreshCw, Undo2 } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { MAX_NOTE, REDRAW_CAP, type StepKind } from '#church/drama/drama-types.ts';
import type { OfEpisode, ShownEpisode } from '#church/drama/requests.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextArea } from '#ui/kit/controls/form.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import styles from './drama.module.css';
import { dramaReasonText, FORM, REDRAW, RUN } from './ko-drama.ts';
import { type EpisodeState, episodeKey, lookOn, rebuild, redraw, runsStore } from './runs-store.ts';

interface Wish {
  what: StepKind;
  index: number;
  name: string;
}

/** Tells which scenes won't follow a redraw as one would expect, since they can't be made anew any more. */
function limitsOf({ sceneCast, clips, usedUp }: ShownEpisode, { what, index }: Wish): string[] {
  const scenes = [...sceneCast.entries()].flatMap(([scene, cast]) =>
    (what === 'cast' ? cast.includes(index) : what === 'scene' && scene === index) ? scene : [],
  );
  const keepsFace = (scene: number) => what === 'cast' && usedUp.scene.includes(scene);
  const losesClip = (scene: number) => !keepsFace(scene) && clips[scene] && usedUp.clip.includes(scene);
  return (['keepsFace', 'losesClip'] as const).flatMap((limit) => {
    const names = scenes.filter({ keepsFace, losesClip }[limit]).map(RUN.scene);
    return names.length > 0 ? REDRAW[limit](names.join(', ')) : [];
  });
}

interface RedrawDialogProps {
  of: OfEpisode;
  episode: ShownEpisode;
  wish: Wish;
  onClose: () => void;
}

function RedrawDialog({ of, episode, wish, onClose }: RedrawDialogProps) {
  const { what, index, name } = wish;
  const [note, setNote] = useState(() => {
    const { refused } = runsStore.get().episodes[episodeKey(of)] ?? {};
    return refused?.what === what && refused.index === index ? refused.note : '';
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the question is about one episode
  useEffect(() => (what === 'cast' ? lookOn(of) : undefined), []);
  function send() {
    void redraw(of, what, index, note);
    onClose();
  }
  return (
    <Dialog
      title={REDRAW.action[what](name)}
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>{FORM.cancel}</Button>
          <Button kind="main" onClick={send}>
            {REDRAW.go}
          </Button>
        </>
      }
    >
      <div className={styles.wish}>
        <p>{`${REDRAW.hint[what]}. ${REDRAW.cap(REDRAW_CAP[what])}`}</p>
        {limitsOf(episode, wish).map((limit) => (
          <p key={limit}>{limit}</p>
        ))}
        {what !== 'cast' && (
          <TextArea
            label={REDRAW.note}
            data-start
            value={note}
            placeholder={REDRAW.noteHint}
            maxLength={MAX_NOTE}
            onChange={setNote}
          />
        )}
      </div>
    </Dialog>
  );
}

interface PictureProps {
  name: string;
  url: string | null;
  isAwaited: boolean;
  children?: ReactNode;
}

function Picture({ name, url, isAwaited, children }: PictureProps) {
  return (
    <div className={styles.picture} aria-busy={isAwaited}>
      {url && <img src={mediaSrc(url)} alt={name} loading="lazy" draggable={false} />}
      {isAwaited ? <Spinner /> : !url && <ImageOff size={20} aria-label={RUN.noPicture} />}
      {children}
    </div>
  );
}

interface StoryboardProps {
  of: OfEpisode;
  episode: ShownEpisode;
  doing: EpisodeState['doing'];
  waitsForCast: boolean;
}

export function Storyboard({ of, episode, doing, waitsForCast }: StoryboardProps) {
  const [wish, setWish] = useState<Wish | null>(null);
  const { status, cast, scenes, clips, lines, said, script, fallbacks, videoScenes, earlier } = episode;
  if (scenes.length === 0) return <p className={styles.excerpt}>{script.join(' ')}</p>;

  const isDrawing = status === 'running' && !waitsForCast;
  const isRedrawn = (index: number, ...kinds: string[]) =>
    Boolean(doing && 'index' in doing && doing.index === index && kinds.includes(doing.what));
  const isUsedUp = ({ what, index }: Wish) => what !== 'cast' && episode.usedUp[what].includes(index);
  const wishButton = (wanted: Wish, icon: ReactNode) => (
    <IconButton
      label={REDRAW.action[wanted.what](wanted.name)}
      icon={icon}
      off={doing ? RUN.isBusy : isUsedUp(wanted) && dramaReasonText('cap')}
      onClick={() => setWish(wanted)}
    />
  );
  return (
    <>
      {cast.length > 0 && (
        <ul className={styles.cast} aria-label={RUN.cast} data-large={waitsForCast || undefined}>
          {[...cast.entries()].map(([index, { name, url }]) => (
            <li key={index}>
              <Picture
                name={name}
                url={url}
                isAwaited={isRedrawn(index, 'cast') || (isDrawing && !url && !scenes.some(Boolean))}
              />
              <strong>{name}</strong>
              {(waitsForCast || status === 'done') &&
                wishButton({ what: 'cast', index, name }, <RefreshCw size={14} />)}
            </li>
          ))}
        </ul>
      )}
      <ol className={styles.scenes} aria-label={RUN.scenes}>
        {[...scenes.entries()].map(([index, url]) => {
          const name = RUN.scene(index);
          const isBorrowed = !url && fallbacks.includes(index);
          const tag = isBorrowed ? RUN.borrowed : clips[index] && RUN.moving;
          return (
            <li key={index}>
              <Picture
                name={name}
                url={url}
                isAwaited={isRedrawn(index, 'scene', 'clip') || (status === 'running' && !url && !isBorrowed)}
              >
                {tag && <small>{tag}</small>}
              </Picture>
              <div className={styles.sceneName}>
                <strong>{name}</strong>
                {earlier.includes(index) && status === 'done' && (
                  <IconButton
                    label={REDRAW.back(name)}
                    icon={<Undo2 size={14} />}
                    off={doing ? RUN.isBusy : episode.rebuild && RUN.waitsForBuild}
                    onClick={() => rebuild(of, index)}
                  />
                )}
                {status === 'done' &&
                  url &&
                  videoScenes.includes(index) &&
                  wishButton({ what: 'clip', index, name }, <Film size={14} />)}
                {status === 'done' && wishButton({ what: 'scene', index, name }, <RefreshCw size={14} />)}
              </div>
              {lines[index] && <span>{lines[index]}</span>}
              {said[index] && (
                <q className={styles.excerpt} title={said[index]}>
                  {said[index]}
                </q>
              )}
            </li>
          );
        })}
      </ol>
      {wish && <RedrawDialog of={of} episode={episode} wish={wish} onClose={() => setWish(null)} />}
    </>
  );
}
