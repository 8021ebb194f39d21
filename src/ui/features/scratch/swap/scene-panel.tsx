/*
 * Shows the scene under the playhead and lets the user replace its picture or video. ScenePanel
 * derives the scene's index from the playhead and passes it down; the sections below order their
 * changes through swapScene. What they show of a running or finished order comes back through
 * swapView, so it stays right when the playhead moves to another scene. swapPanelOf decides which
 * choices a scene has and why one is missing.
 */
import { ImageOff, Video } from 'lucide-react';
import { useEffect } from 'react';
import { sceneLine } from '#editing/scratch/made/film-lines.ts';
import { SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import { type SwapPanel, swapPanelOf } from '#editing/scratch/made/swap-panel.ts';
import { oneLine } from '#editing/scratch/text.ts';
import type { ProjectSource, ScratchScene } from '#shared/project/project-types.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import type { ScenePick } from '#shared/scratch/plan.ts';
import { WISH_MAX } from '#shared/scratch/swap.ts';
import { failureText } from '#ui/account/signed-call.ts';
import { momentAt, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { aiMake, readAiFeatures } from '#ui/features/ai-make/ai-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Chip, PanelSection, PanelState } from '#ui/kit/controls/panel.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { sceneModelOf } from '../flow/scene-model.ts';
import { PICK_NAMES, WAITING } from '../ko-scratch.ts';
import { CutRedoRow, type RedoAction } from './cut-redo-row.tsx';
import { ReviewList } from './review-list.tsx';
import styles from './swap.module.css';
import { readScenes, type SwapWork, setWish, stopSwap, swapScene, swapView } from './swap-flow.ts';

/** Seconds into a scene after which its transition has ended. */
const STILL_SECONDS = 0.4;

function SceneHead({
  source,
  scenes,
  scene,
}: {
  source: ProjectSource;
  scenes: readonly ScratchScene[];
  scene: number;
}) {
  // The index has to be valid; ScenePanel renders this only when there are scenes.
  const { start, end, pick } = scenes[scene]!;
  const clip = useClip();
  // Stands in when the clip yields no line for the scene: the first transcript sentence that
  // starts within it. A sentence that starts exactly at end belongs to the next scene.
  const spoken = useEditor(
    ({ project }) =>
      project.transcript?.sentences.find((line) => line.start >= start && line.start < end)?.text,
  );
  return (
    <header className={styles.head}>
      <span className={styles.still}>
        <VideoStill src={source.playbackUrl} at={start + STILL_SECONDS} />
      </span>
      <div>
        <h3 className="figures">
          {SWAP_TEXTS.scene(scene + 1)}
          <small>{SWAP_TEXTS.ofAll(scenes.length)}</small>
          <Chip>{PICK_NAMES[pick as ScenePick]}</Chip>
        </h3>
        <p>{sceneLine(clip, { start, end }) || spoken}</p>
        <small>{SWAP_TEXTS.follows}</small>
      </div>
    </header>
  );
}

function WorkLine({ scene, phase, percent, waiting, isStopping }: SwapWork) {
  // While the server is waited for, the reason takes the place of the phase's text.
  const doing = waiting ? failureText(WAITING, waiting) : SWAP_TEXTS.working[phase];
  const text = `${SWAP_TEXTS.scene(scene + 1)} · ${doing}`;
  // In the "save" phase the result was already dealt with and only saving is awaited, so there is
  // nothing to stop and the bar is full. In other phases an unknown percentage is passed as null.
  return (
    <div className={styles.work} role="status">
      <span>{text}</span>
      {phase !== 'save' && (
        <Button kind="quiet" busy={isStopping} onClick={stopSwap}>
          {SWAP_TEXTS.stop}
        </Button>
      )}
      <ProgressBar percent={phase === 'save' ? 100 : (percent ?? null)} label={text} />
    </div>
  );
}

interface ActionsProps {
  panel: SwapPanel;
  scene: number;
  busy: boolean;
}

function OtherMaterials({ panel: { choices, otherWhy }, scene, busy }: ActionsProps) {
  return (
    <PanelSection title={SWAP_TEXTS.others}>
      {otherWhy ? (
        <p className={styles.hint}>{otherWhy}</p>
      ) : (
        <div className={styles.choices}>
          {choices.map(({ file, thumb }, at) => {
            // Videos and pictures share one count: a video in second place is number 2, even if it
            // is the only video.
            const label = (isMovie(file) ? SWAP_TEXTS.otherVideo : SWAP_TEXTS.other)(at + 1);
            // aria-disabled leaves the button clickable, so that its title can still tell the
            // reason. A click meanwhile changes nothing, because swapScene returns false while
            // there is work.
            return (
              <button
                key={file}
                type="button"
                aria-label={label}
                title={busy ? SWAP_TEXTS.busy : label}
                aria-disabled={busy || undefined}
                onClick={() => void swapScene({ way: 'other', scene, file })}
              >
                {thumb && <img src={`data:image/jpeg;base64,${thumb}`} alt="" draggable={false} />}
                {isMovie(file) ? <Video size={18} /> : !thumb && <ImageOff size={18} />}
              </button>
            );
          })}
        </div>
      )}
    </PanelSection>
  );
}

function MakeAnew({ panel, scene, busy, model }: ActionsProps & { model?: string }) {
  const { videoOnly, videoText, redrawText, redrawWhy, lost, noneWhy } = panel;
  // A note stays until it was applied, so that the user can change a refused one.
  const note = useStore(swapView, ({ wishes }) => wishes[scene] ?? '');
  const actionOf = (way: 'new' | 'video', label: string, why?: string): RedoAction => ({
    label,
    why,
    // swapScene gives true only if the scene was replaced as asked. After a failure, a stop or a
    // picture from an earlier wish, the note is kept. The scene index is the one at the press,
    // even if the playhead has moved on.
    run: async (ask) =>
      (await swapScene({ way, scene, ask, i2v: model ? { model } : undefined })) && setWish(scene, ''),
  });
  const video = videoText ? actionOf('video', videoText) : undefined;
  const picture = redrawText ? actionOf('new', redrawText, redrawWhy) : undefined;
  // The picture comes first, and the video gets the second button only beside it. If a scene
  // offers just a video, that takes the first button and Enter triggers it.
  const first = picture ?? video;
  // The reason why the picture can't be redrawn goes before what would be lost; noneWhy is for a
  // scene with neither action.
  const hint = first ? (picture?.why ?? lost) : noneWhy;
  return (
    <PanelSection title={SWAP_TEXTS.anew}>
      {first && (
        <CutRedoRow
          scene={first}
          clip={picture && video}
          placeholder={picture ? SWAP_TEXTS.pictureHint : SWAP_TEXTS.videoHint}
          busy={busy}
          fold={!videoOnly}
          note={note}
          onNote={(typed) => setWish(scene, typed)}
        />
      )}
      {hint && <p className={styles.hint}>{hint}</p>}
    </PanelSection>
  );
}

function SceneActions({ source: { scratch }, scene }: { source: ProjectSource; scene: number }) {
  const { info, work, outcome, wishes } = useStore(swapView, (state) => state);
  const model = useStore(aiMake, ({ features }) => sceneModelOf(features, 'image'));
  // info is null until the first answer of readScenes.
  if (!info) return <PanelState kind="loading" title={SWAP_TEXTS.loading} />;
  if (info === 'gone') return <PanelState kind="off" title={SWAP_TEXTS.gone} text={SWAP_TEXTS.goneWhy} />;
  if (info === 'failed')
    return (
      <PanelState
        kind="failed"
        title={SWAP_TEXTS.unread}
        action={{ label: SWAP_TEXTS.retry, onClick: readScenes }}
      />
    );

  // Shortened the same way as in CutRedoRow, so the panel is worked out for the very text that a
  // press would send.
  const wish = oneLine(wishes[scene], WISH_MAX);
  const panel = swapPanelOf(info, scratch!, scene, model, wish);
  // One order runs at a time, so work on another scene blocks this one too.
  const busy = work !== null;
  // MakeAnew has the scene as its key, so an open note field closes when the playhead enters
  // another scene. An outcome hides the progress line; swapScene clears it when the next order
  // starts.
  return (
    <>
      {panel && <OtherMaterials panel={panel} scene={scene} busy={busy} />}
      {panel && <MakeAnew key={scene} panel={panel} scene={scene} busy={busy} model={model} />}
      {(work || outcome) && (
        <div className={styles.status}>
          {outcome ? <OutcomeLine outcome={outcome} /> : work && <WorkLine {...work} />}
        </div>
      )}
    </>
  );
}

export function ScenePanel() {
  const clip = useClip();
  const source = useEditor(({ project }) => project.source);
  const scenes = source?.scratch?.scenes ?? [];
  // Picks the last scene that has begun, which relies on scenes being in order of start. With
  // starts 0 and 2, source second 2.5 gives index 1. Before the first start findLastIndex gives
  // -1, which becomes 0.
  const scene = usePlayhead(({ seconds }) => {
    const { sourceSeconds } = momentAt(clip, seconds);
    return Math.max(
      0,
      scenes.findLastIndex(({ start }) => start <= sourceSeconds),
    );
  });
  // The server's availability may have changed since the project was opened.
  useEffect(() => void Promise.all([readAiFeatures(), readScenes()]), []);
  // Comes after the hooks, which have to run in the same order on each render.
  if (!source || scenes.length === 0) return null;
  return (
    <div>
      <SceneHead source={source} scenes={scenes} scene={scene} />
      <SceneActions source={source} scene={scene} />
      <ReviewList scenes={scenes} shown={scene} />
    </div>
  );
}
