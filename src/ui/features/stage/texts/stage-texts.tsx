/*
 * Lays a button over each text that the stage draws and turns a press on it into typing or
 * dragging. A change is dispatched to the editor and only comes back later, in a new document from
 * `live`. Until then `cover` holds a still or the typed text in front, and `outdated` remembers
 * the document from the end of the edit, so that an effect can tell when a newer one has arrived.
 * While the playhead plays, the component renders nothing.
 */
import { EyeOff, Palette, Pencil, Trash2 } from 'lucide-react';
import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { captionAt } from '#editing/script/caption-inline.ts';
import { freeCaptionSpan } from '#shared/project/captions/hand-captions.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { shownTitle } from '#shared/project/looks/shown-title.ts';
import { type Caption, newId } from '#shared/project/project-types.ts';
import type { StageCaptions } from '#subtitles/stage/stage-captions.ts';
import type { CaptionRect, TextRect } from '#subtitles/stage/stage-text-rects.ts';
import { pickedByFocus } from '#ui/editor/controls/picked-by-focus.ts';
import { LineField } from '#ui/editor/lines/line-field.tsx';
import { CAPTION_SEEN_SECONDS } from '#ui/editor/lines/played-lines.ts';
import { liveSettings } from '#ui/editor/looks/live-settings.ts';
import { momentAt, playhead, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { startDrag } from '#ui/kit/pointer/drag.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { STAGE_TEXTS } from '../ko-stage.ts';
import type { LiveStage } from '../picture/live-stage.ts';
import { stageBoxTip } from '../view/ko-view.ts';
import { CaptionAdd, type OnAddCaption } from './caption-add.tsx';
import { pendingCaptionBox } from './caption-spot.ts';
import {
  captionSurfaceSnapshot,
  type SurfaceSnapshot,
  selectionBox,
  type TextPick,
} from './caption-surface.ts';
import { ElementToolbar, FloatingToolbar, type ToolView } from './floating-toolbar.tsx';
import { movedCaption, movedTitle } from './stage-keys.ts';
import styles from './stage-texts.module.css';
import { LayerGhost, PendingCaption, placeOf } from './text-still.tsx';

/** A still that replaces the document's texts until a new document contains the change. */
type Cover =
  | { kind: 'moving'; ghost: SurfaceSnapshot; dx: number; dy: number }
  | { kind: 'typing'; clipId: string; caption: Caption; rect: TextRect; still?: string }
  | { kind: 'typed'; text: string; rect: TextRect | null; still?: string };

/** Milliseconds between the arrival of a new document and its drawing. */
const DRAWN_AFTER_MS = 90;
/** Ends the wait, because an edit that changes nothing visible causes no new document. */
const LONGEST_MS = 1500;
/** Height of a line on the grid of 1920 pixels, used when no caption is visible. */
const LINE_PX = 100;

/** The texts of the stage by the kind under which they are picked. */
const TEXT_OF = { title: 'title', 'shown-caption': 'caption' } as const;

/**
 * `onTool` matches these ids, so a new tool needs a branch there.
 */
const TOOLS: Record<TextPick, readonly ToolView[]> = {
  title: [
    { id: 'edit', group: 'text', name: STAGE_TEXTS.editTitle, icon: <Pencil size={15} /> },
    { id: 'remove', group: 'remove', name: STAGE_TEXTS.removeTitle, icon: <Trash2 size={15} /> },
  ],
  caption: [
    { id: 'edit', group: 'text', name: STAGE_TEXTS.editCaption, icon: <Pencil size={15} /> },
    { id: 'look', group: 'text', name: STAGE_TEXTS.captionLook, icon: <Palette size={15} /> },
    { id: 'hide', group: 'remove', name: STAGE_TEXTS.hideCaption, icon: <EyeOff size={15} /> },
  ],
};

/**
 * A rect without `lines` counts as one line, and so does one with 0 lines, which avoids a division
 * by zero. A rect 240 high with 3 lines gives 80.
 */
const lineHeightOf = (rect: TextRect | null) =>
  rect ? rect.h / Math.max(1, (rect as Partial<CaptionRect>).lines ?? 1) : LINE_PX;

/** Returns the caption line at the playhead. */
function shownLine() {
  // Reads both stores at the moment of the call without subscribing, so it suits event handlers
  // and not rendering.
  const { clip } = editor.get();
  if (!clip) return null;
  const { sourceSeconds, segmentId } = momentAt(clip, playhead.get().seconds);
  const caption = captionAt(clip, sourceSeconds, segmentId);
  return caption && { clipId: clip.id, caption };
}

/** Title and captions on the stage. The user can select them by a click, edit their text and drag them. */
export function StageTexts({ live }: { live: LiveStage }) {
  const captions = useStore(live, (view) => view.document.captions);
  const line = useStore(live, (view) => view.caption);
  const isPlaying = usePlayhead((head) => head.playing);
  // Picks of other kinds aren't in `TEXT_OF` and become null, so neither button is shown as
  // pressed.
  const pick = useEditor(({ picked }) => TEXT_OF[picked?.kind as keyof typeof TEXT_OF] ?? null);
  const [cover, setCover] = useState<Cover | null>(null);
  /** The document from the end of the user's edit, which doesn't contain the change yet. */
  const [outdated, setOutdated] = useState<StageCaptions | null | undefined>();
  const boxes = useRef<HTMLDivElement>(null);

  // A drag has a still in any case. Typing may lack one when no snapshot could be taken, and then
  // the stage's own texts aren't covered.
  const isCovered = cover !== null && (cover.kind === 'moving' || cover.still !== undefined);
  // A layout effect runs before the browser paints, so the stage learns of the cover before the
  // still becomes visible.
  useLayoutEffect(() => live.coverTexts(isCovered), [live, isCovered]);
  // Undefined means that nothing is awaited. After an edit the timer first runs for `LONGEST_MS`.
  // If a new document arrives after 300 ms, `captions` changes, the cleanup clears that timer and
  // a new one lifts the cover 90 ms later, at 390 ms. Another document within those 90 ms starts
  // them again.
  useEffect(() => {
    if (outdated === undefined) return;
    const uncover = () => {
      setCover(null);
      setOutdated(undefined);
    };
    const timer = setTimeout(uncover, captions === outdated ? LONGEST_MS : DRAWN_AFTER_MS);
    return () => clearTimeout(timer);
  }, [outdated, captions]);

  useEffect(() => {
    if (isPlaying) setCover(null);
  }, [isPlaying]);

  // React needs the same hooks in each render, so new hooks must go above this return.
  if (isPlaying || !captions) return null;
  const { playRes, textRects } = captions;
  const title = textRects?.title ?? null;
  const rects = { title, caption: line };
  const snapshot = (rect: TextRect) => captionSurfaceSnapshot(live.texts(), rect, playRes);

  // Needs the caption's data from the editor and its rect from the stage, and does nothing if
  // either is missing. Clearing `outdated` stops the wait of an earlier edit, whose timer would
  // otherwise close the field while the user types.
  const type = () => {
    const shown = shownLine();
    if (!shown || !line) return;
    setOutdated(undefined);
    setCover({ kind: 'typing', ...shown, rect: line, still: snapshot(line)?.still });
  };
  const typed = () => {
    if (cover?.kind !== 'typing') return;
    const { caption, rect, still } = cover;
    // Reads the clip again, because `cover.caption` still holds the text from when the field
    // opened. A caption that is gone counts as empty text. If the text is the same, no new
    // document is to be expected, so the cover goes at once.
    const now = editor.get().clip?.segments.flatMap((cut) => cut.captions);
    const text = now?.find(({ captionId }) => captionId === caption.captionId)?.text ?? '';
    if (text === caption.text) return setCover(null);
    setCover({ kind: 'typed', text, rect, still });
    setOutdated(captions);
  };
  const add: OnAddCaption = (text, { clipId, segmentId, at }) => {
    // Looks the clip up by id in the whole project, so the line reaches the clip it was written
    // for even if another one is open by now. Without a free span nothing is added.
    const clip = editor.get().project.clips.find(({ id }) => id === clipId);
    const cut = clip?.segments.find(({ id }) => id === segmentId);
    const span = cut && freeCaptionSpan(cut, at, text);
    if (!span) return;
    editor.dispatch({ type: 'add-caption', clipId, segmentId, captionId: newId(), text, ...span });
    // The playhead's time counts in the open clip, so it only moves if that is still the clip of
    // the new line.
    if (editor.get().clip?.id === clipId) playhead.seek(playhead.get().seconds + CAPTION_SEEN_SECONDS);
    const like = textRects?.captions[0] ?? null;
    // Takes the place of the document's first caption, cut down to one line with the same bottom
    // edge. With y 1400, h 200 and 2 lines, the result has y 1500 and h 100, and both end at 1600.
    const rect = like
      ? { ...like, lines: 1, y: like.y + like.h - lineHeightOf(like), h: lineHeightOf(like) }
      : null;
    setCover({ kind: 'typed', text, rect });
    setOutdated(captions);
  };

  const pickText = (kind: TextPick, toWrite: boolean) =>
    editor.pick({ kind: kind === 'title' ? 'title' : 'shown-caption' }, { toWrite });
  // A caption is typed on the stage itself, a title in its tab.
  const choose = (kind: TextPick) => {
    pickText(kind, true);
    if (kind === 'caption') type();
    else editor.openTab('title');
  };
  const onTool = (kind: TextPick) => (id: string) => {
    const { clip } = editor.get();
    if (!clip) return;
    if (id === 'edit') choose(kind);
    if (id === 'look') editor.openTab('caption');
    if (id === 'remove') editor.dispatch({ type: 'set-title', clipId: clip.id, title: { mode: 'none' } });
    // False for the other tools, which therefore end at the next check.
    const shown = id === 'hide' && shownLine();
    if (!shown) return;
    setCover(null);
    const { captionId } = shown.caption;
    editor.dispatch({ type: 'set-caption-hidden', clipId: clip.id, captionId, hidden: true });
  };

  const press = (kind: TextPick, rect: TextRect) => (event: PointerEvent<HTMLElement>) => {
    const { project, clip } = editor.get();
    if (!clip) return;
    const { clientX, clientY, currentTarget } = event;
    // The offsets are read once, at the press. Each move adds the whole distance from the press to
    // them, so rounding doesn't add up during a drag.
    const { offsets } = liveSettings(project, clip)[kind];
    // Grid units per screen pixel: with a grid 1080 wide and boxes 360 wide, 10 pixels move the
    // text by 30. The factor serves both axes, so the boxes must keep the grid's proportions.
    const scale = playRes.x / boxes.current!.clientWidth;
    let ghost: SurfaceSnapshot | null = null;
    let command: EditCommand | null = null;
    startDrag(event, currentTarget, {
      onMove(to) {
        // Taken at the first move, so a plain click needs no snapshot. Without one the drag shows
        // nothing and leaves `command` null.
        ghost ??= snapshot(rect);
        if (!ghost) return;
        const [dx, dy] = [(to.clientX - clientX) * scale, (to.clientY - clientY) * scale];
        const { id: clipId, design } = clip;
        const moved =
          kind === 'title'
            ? movedTitle(shownTitle(clip) ?? {}, offsets, playRes, dx, dy)
            : movedCaption(design, offsets, playRes, dy);
        // A text brought back to its start must not leave the command of an earlier move behind,
        // or the release would still dispatch it.
        const isBack = moved.dx === 0 && moved.dy === 0;
        if (isBack) command = null;
        else if ('offsetX' in moved.offsets) command = { type: 'set-title', clipId, title: moved.offsets };
        else command = { type: 'set-design', clipId, design: moved.offsets };
        // Stops the wait of an earlier edit, whose timer would remove the ghost during the drag.
        setOutdated(undefined);
        setCover({ kind: 'moving', ghost, dx: moved.dx, dy: moved.dy });
      },
      onEnd({ moved, canceled }) {
        // A press without movement is a click and opens the text for writing.
        if (!moved) return choose(kind);
        pickText(kind, false);
        // The project changes only here, once per drag. The ghost stays until the new document
        // arrives; if the drag was canceled or nothing was dispatched, it goes immediately.
        if (!canceled && command && editor.dispatch(command)) setOutdated(captions);
        else setCover(null);
      },
    });
  };

  const { clip: open } = editor.get();
  const titlePreset = open ? shownTitle(open)?.positionPreset : undefined;
  // The toolbar needs a visible text to stand at, and it stays away during a drag.
  const picked = pick && rects[pick] && cover?.kind !== 'moving' ? pick : null;
  return (
    <div ref={boxes} className={styles.boxes}>
      {cover?.kind === 'moving' && <LayerGhost ghost={cover.ghost} shift={cover} playRes={playRes} />}
      {(['title', 'caption'] as const).map((kind) => {
        const rect = rects[kind];
        return (
          rect && (
            <button
              key={kind}
              type="button"
              className={styles.box}
              data-stage-text={kind}
              aria-label={kind === 'title' ? STAGE_TEXTS.editTitle : STAGE_TEXTS.editCaption}
              title={stageBoxTip(false)}
              aria-pressed={pick === kind}
              data-covered={cover?.kind}
              style={placeOf(selectionBox(rect, playRes), playRes)}
              {...pickedByFocus({ kind: kind === 'title' ? 'title' : 'shown-caption' })}
              onPointerDown={press(kind, rect)}
              // Handles keyboard presses only. Pointer presses are handled above, where they are distinguished from
              // drags.
              onClick={(event) => event.detail === 0 && choose(kind)}
            />
          )
        );
      })}
      {cover?.kind === 'typing' && (
        <PendingCaption
          box={pendingCaptionBox(cover.rect, playRes)}
          still={cover.still}
          lineHeight={lineHeightOf(cover.rect)}
          playRes={playRes}
        >
          <LineField clipId={cover.clipId} caption={cover.caption} onClose={typed} />
        </PendingCaption>
      )}
      {cover?.kind === 'typed' && (
        <PendingCaption
          box={pendingCaptionBox(cover.rect, playRes, titlePreset)}
          still={cover.still}
          lineHeight={lineHeightOf(cover.rect)}
          playRes={playRes}
        >
          {cover.text}
        </PendingCaption>
      )}
      {!cover && !line && <CaptionAdd onAdd={add} />}
      {picked && (
        <FloatingToolbar
          find={() => boxes.current?.querySelector(`[data-stage-text="${picked}"]`) ?? null}
          frame={() => boxes.current}
          placeKey={rects[picked]}
        >
          <ElementToolbar views={TOOLS[picked]} onTool={onTool(picked)} />
        </FloatingToolbar>
      )}
    </div>
  );
}
