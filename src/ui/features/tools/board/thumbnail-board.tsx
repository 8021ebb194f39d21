import { Download, Image } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import { THUMB_END_SECONDS, THUMB_SIZES, thumbAspectOf } from '#shared/thumb-rules.ts';
import { tenthsText } from '#shared/time-text.ts';
import { TITLE_LOOKS, type TitleLook } from '#ui/editor/looks/title-looks.ts';
import { installFont, isInstalled, useFontShelf } from '#ui/features/fonts/font-shelf.ts';
import { TitleLookCards } from '#ui/features/title/title-look-grid.tsx';
import { ColorPickButton } from '#ui/kit/colours/colour.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Slider, TextField } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { BOARD_TEXTS } from '../ko-tools.ts';
import { RevealButton } from '../tool-form.tsx';
import { AiThumbs } from './ai-thumbs.tsx';
import styles from './board.module.css';
import { type Board, isAiPicture, previewKeyOf } from './board-store.ts';

const LINE_MAX = 40;

function BoardControls({ board }: { board: Board }) {
  const { store, video } = board;
  const state = useStore(store, (all) => all);
  const { installingId } = useFontShelf();
  const lastSecond = Math.max(0, Math.floor((video.durationSeconds - THUMB_END_SECONDS - 0.01) * 10) / 10);

  const pickLook = async ({ id, font }: TitleLook) => {
    const { presetId } = state;
    const installed = font && !isInstalled(font.family) && (await installFont(font.id));
    if (installed && 'failure' in installed) store.set({ status: { text: installed.failure, failed: true } });
    // The user may have chosen another look meanwhile.
    else if (store.get().presetId === presetId) board.setLook({ presetId: id });
  };
  const previewOnEnter = ({ key, nativeEvent }: KeyboardEvent) =>
    key === 'Enter' && !nativeEvent.isComposing && board.previewPress();
  const isFetchingFont = TITLE_LOOKS.some(({ font }) => font?.id === installingId);

  return (
    <div className={styles.controls}>
      <div className={styles.line}>
        <span>{BOARD_TEXTS.moment}</span>
        <Slider
          label={BOARD_TEXTS.moment}
          value={state.second}
          min={0}
          max={lastSecond}
          step={0.1}
          onChange={(second) => store.set({ second })}
        />
        <span className="figures">{tenthsText(state.second)}</span>
      </div>
      {(['line1', 'line2'] as const).map((line) => (
        <TextField
          key={line}
          label={BOARD_TEXTS[line]}
          placeholder={BOARD_TEXTS[line]}
          value={state[line]}
          maxLength={LINE_MAX}
          onChange={(text) => store.set({ [line]: text })}
          onKeyDown={previewOnEnter}
        />
      ))}
      <TitleLookCards activeId={state.presetId} onPick={pickLook} />
      <FieldRow label={BOARD_TEXTS.colour}>
        <div className={styles.line}>
          {state.color && (
            <Button kind="quiet" onClick={() => board.setLook({ color: null })}>
              {BOARD_TEXTS.ownColour}
            </Button>
          )}
          <ColorPickButton
            label={BOARD_TEXTS.colour}
            value={state.color}
            onPick={(color) => board.setLook({ color })}
          />
        </div>
      </FieldRow>
      <Button
        kind={state.shown ? 'plain' : 'main'}
        size="large"
        busy={state.busy === 'preview' || isFetchingFont}
        onClick={board.previewPress}
      >
        {BOARD_TEXTS.preview}
      </Button>
    </div>
  );
}

export function ThumbnailBoard({ board }: { board: Board }) {
  const state = useStore(board.store, (all) => all);
  const { shown, busy, status, isSaving } = state;
  const { width, height } = THUMB_SIZES[isAiPicture(shown) ? thumbAspectOf(board.video) : '16:9'];
  const isStale = shown?.key !== undefined && shown.key !== previewKeyOf(state);
  return (
    <div className={styles.board}>
      <BoardControls board={board} />
      <div className={styles.result}>
        <figure className={styles.picture} aria-busy={busy !== null}>
          {shown && <img src={mediaSrc(shown.url)} alt={shown.label} draggable={false} />}
          {(busy || !shown) && (
            <figcaption>
              {busy ? <Spinner /> : <Image size={24} />}
              {busy ? BOARD_TEXTS.making : BOARD_TEXTS.empty}
            </figcaption>
          )}
        </figure>
        <div className={styles.line}>
          <h2 className="figures">
            {width}×{height}
          </h2>
          <div className={styles.status}>
            {status ? <OutcomeLine outcome={status} /> : isStale && BOARD_TEXTS.changed}
          </div>
          {status?.saved && <RevealButton file={status.saved} />}
          <Button
            kind={shown ? 'main' : 'plain'}
            icon={<Download size={15} />}
            busy={isSaving}
            off={!shown && BOARD_TEXTS.needPicture}
            onClick={board.savePress}
          >
            {BOARD_TEXTS.save}
          </Button>
        </div>
      </div>
      <AiThumbs board={board} />
    </div>
  );
}
