/*
 * Renders the stage around one live stage object that draws into the elements rendered here. React
 * supplies the canvases and layers, an effect creates the object once they exist, and state then
 * hands it to the children that need it. Those children subscribe to small parts of its state, so
 * that a change of picture or captions renders only the one concerned. Zoom lives in a separate
 * shared store, which the minimap follows on its own.
 */
import {
  type ComponentProps,
  type CSSProperties,
  type RefObject,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import type { Aspect } from '#shared/project/project-types.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { fetchLetters } from '#ui/features/fonts/script-fonts.ts';
import { UNPLAYED_TEXTS } from '#ui/kit/controls/ko-kit.ts';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useUnplayed } from '#ui/kit/films/playable.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { Parts, Slot } from '#ui/places/placed.tsx';
import { useRegistered } from '#ui/places/register.ts';
import { GuidesMenu } from './chrome/guides-menu.tsx';
import { STAGE_TEXTS, WARNING_TEXTS } from './ko-stage.ts';
import { createLiveStage, type LiveStage } from './picture/live-stage.ts';
import styles from './stage.module.css';
import { setThumbStage } from './texts/text-thumb.ts';
import { Transport } from './transport.tsx';
import { layoutKey } from './view/layout-key.ts';
import { StageHead, ZoomControls } from './view/stage-head.tsx';
import { StageMinimap } from './view/stage-minimap.tsx';
import { type Room, seenPart, stageZoom, WHOLE_FRAME } from './view/stage-zoom.ts';
import { useStageZoom } from './view/use-stage-zoom.ts';

/**
 * Needs an open clip, and throws without one.
 */
const setAspect = (aspect: Aspect) =>
  editor.dispatch({ type: 'set-design', clipId: editor.get().clip!.id, design: { aspect } });

/** Shows the open clip as it will be exported, with the time and the play button below. */
export function Stage() {
  const aspect = useEditor(({ clip }) => clip?.design.aspect ?? '9:16');
  const overlays = useRegistered('overlays');
  const canvas = useRef<HTMLCanvasElement>(null);
  const blendPlace = useRef<HTMLDivElement>(null);
  const textPlace = useRef<HTMLDivElement>(null);
  const veil = useRef<HTMLDivElement>(null);
  const top = useRef<HTMLCanvasElement>(null);
  // Null during the first render, so everything that takes `live` is rendered on a condition.
  const [live, setLive] = useState<LiveStage | null>(null);
  // Effects run after the elements are mounted, which is why the refs can be read as non-null. The
  // empty dependency list keeps one live stage for the life of the component, whichever clip is
  // open.
  useEffect(() => {
    const stage = createLiveStage({
      editor,
      head: playhead,
      // A function, so the bridge is looked up at each use; it gives undefined where the page runs
      // without the desktop app.
      stage: () => globalThis.qxDesktop?.shorts.stage,
      canvas: canvas.current!,
      blendPlace: blendPlace.current!,
      textPlace: textPlace.current!,
      veil: veil.current!,
      top: top.current!,
      // A report that fails is dropped, so that diagnostics can't cause an unhandled rejection.
      report: (message) => globalThis.qxDesktop?.shorts.diag.report({ message }).catch(() => {}),
    });
    setLive(stage);
    setThumbStage(stage);
    return () => {
      // Withdrawn before the stage ends, so that thumbnails aren't left with an ended one.
      setThumbStage(null);
      stage.end();
    };
  }, []);
  // '9:16' gives 9 and 16: the ratio is 0.5625, and the stage is marked as upright because 16
  // exceeds 9.
  const [across, down] = aspect.split(':').map(Number) as [number, number];
  const pane = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  const { room, moveTo } = useStageZoom(pane, frame, across / down);
  const layout = useEditor(({ clip }) => clip && layoutKey(clip));
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was zoomed in on stands elsewhere now
  useEffect(() => stageZoom.set(WHOLE_FRAME), [layout]);
  // Selects a boolean, so going from zoom 2 to 3 doesn't render the whole stage again, while
  // crossing 1 shows or removes the minimap.
  const isZoomed = useStore(stageZoom, ({ zoom }) => zoom > 1);
  // The minimap gets a function instead of the canvases, so it reads those that exist at that
  // moment. Either entry can be null.
  const layers = useCallback(() => [canvas.current, live?.texts() ?? null], [live]);
  const focusPane = useCallback(() => pane.current?.focus(), []);
  return (
    <div
      className={styles.stage}
      style={{ '--across': across, '--down': down } as CSSProperties}
      data-upright={down > across || undefined}
    >
      <StageHead aspect={aspect} onAspect={setAspect}>
        {live && <GuidesMenu live={live} />}
        <ZoomControls />
      </StageHead>
      <div
        ref={pane}
        className={styles.pane}
        tabIndex={-1}
        data-stage-pane
        data-zoomed={isZoomed || undefined}
      >
        <div ref={frame} className={styles.frame} data-stage-frame>
          <canvas ref={canvas} className={styles.picture} />
          <div ref={blendPlace} className={styles.texts} />
          <div ref={textPlace} className={styles.texts} />
          <div ref={veil} className={styles.veil} />
          <canvas ref={top} className={styles.texts} hidden />
          {live && <Opening live={live} />}
          {live && <Parts parts={overlays} props={{ live }} failure="none" />}
        </div>
        {isZoomed && (
          <Minimap
            room={room}
            aspect={across / down}
            layers={layers}
            onMove={moveTo}
            onFocusBack={focusPane}
          />
        )}
      </div>
      {live && (
        <div className={styles.notes}>
          <Trouble live={live} />
          <Warnings live={live} />
          <Slot name="stage-notes" props={{}} />
        </div>
      )}
      <Transport />
    </div>
  );
}

/** Shown until the first picture has loaded, and over an earlier picture while that of the playhead loads. */
function Opening({ live }: { live: LiveStage }) {
  // Three things must hold: the picture isn't given up as gone, it is late or no scene exists yet,
  // and the document has spans. Without the last, an empty clip would show the spinner with
  // nothing to wait for.
  const waits = useStore(
    live,
    ({ picture, scene, document, isLate }) =>
      picture !== 'gone' && (isLate || !scene) && !!document.map?.spans.length,
  );
  if (!waits) return null;
  return (
    <div className={styles.opening} role="status" aria-label={STAGE_TEXTS.opening}>
      <Spinner />
    </div>
  );
}

type MinimapProps = Omit<ComponentProps<typeof StageMinimap>, 'view'> & { room: RefObject<Room> };

/** A separate component, so that only this renders while the stage is panned. */
function Minimap({ room, ...props }: MinimapProps) {
  // `room` is a ref, so a change of it alone renders nothing; its current value is read whenever
  // the zoom state changes.
  const zoom = useStore(stageZoom, (state) => state);
  return <StageMinimap {...props} view={seenPart(zoom, room.current)} />;
}

/** Tells the user when the page can't play the source. */
function Trouble({ live }: { live: LiveStage }) {
  const picture = useStore(live, (view) => view.picture);
  const url = useEditor((state) => state.project.source?.playbackUrl);
  // A file may also fail in the middle of playback.
  const unplayed = useUnplayed(url) ?? (picture === 'still' ? 'picture' : null);
  // A picture that is gone outranks the reason why the file doesn't play, so one message is shown
  // at a time.
  const text = picture === 'gone' ? STAGE_TEXTS.gone : unplayed && UNPLAYED_TEXTS[unplayed];
  if (!text) return null;
  return (
    <p className={styles.trouble} role="status">
      {text}
    </p>
  );
}

/** Lists what the export will lack, while the user can still change it. */
function Warnings({ live }: { live: LiveStage }) {
  const captions = useStore(live, (view) => view.document.captions);
  // Runs again for each new captions object, and asks for fonts only when letters are missing. The
  // result isn't awaited here.
  useEffect(() => {
    if (captions?.missingLetters) void fetchLetters(captions.missingLetters);
  }, [captions]);
  // A code without a text is dropped, because flatMap flattens the empty array away.
  const texts = (captions?.warnings ?? []).flatMap((code) => WARNING_TEXTS[code] ?? []);
  return texts.map((text) => (
    <p key={text} className={styles.trouble} role="status">
      {text}
    </p>
  ));
}
