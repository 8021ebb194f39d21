import { WandSparkles } from 'lucide-react';
import { useEffect } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import { AI_EDIT_MAX } from '#shared/thumb-rules.ts';
import type { KeptThumb } from '#templates/thumbs/requests.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { aiMake, readAiFeatures } from '#ui/features/ai-make/ai-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Select, TextField } from '#ui/kit/controls/fields.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { BOARD_TEXTS } from '../ko-tools.ts';
import styles from './board.module.css';
import { arrangeAiShots, REDO_REASONS, type RedoReason, titleLinesOf } from './board-requests.ts';
import { type Board, isAiPicture, linesFault } from './board-store.ts';

const REASONS = (Object.keys(REDO_REASONS) as RedoReason[]).map((value) => ({
  value,
  label: BOARD_TEXTS.reasons[value],
}));

/** When the server can't make pictures, only existing ones are shown. */
export function AiThumbs({ board }: { board: Board }) {
  const state = useStore(board.store, (all) => all);
  const { shown, busy, items, holds, words, reason } = state;
  const isOffered = useStore(aiMake, ({ features }) => features?.on.includes('image') === true);
  const user = useAuth()?.email;
  useEffect(() => void readAiFeatures(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each account has its own pictures
  useEffect(() => void board.readAiState(), [board, user]);
  if (!isOffered && items.length + holds.length === 0) return null;

  const { shots, edit, earlier } = arrangeAiShots(items);
  const lines = titleLinesOf(state);
  const tooLong = lines.length > 0 && linesFault(lines);
  const waits = busy !== null && BOARD_TEXTS.making;
  const off = waits || tooLong || (!isOffered && BOARD_TEXTS.aiOff);
  const hasHeldEdit = holds.some(({ mode }) => mode === 'edit');
  const hasHeldFix = holds.some(({ bundle }) => bundle && bundle === shown?.bundle);
  const fixLacks = shown?.bundle ? hasHeldFix && BOARD_TEXTS.held : BOARD_TEXTS.needSetPicture;
  const editLacks = isAiPicture(shown) ? !words.trim() && BOARD_TEXTS.needWords : BOARD_TEXTS.needAiPicture;
  const editOff = hasHeldEdit && !words.trim() ? waits : off || editLacks;

  const tile = (shot: KeptThumb, name: string, isNamed = false) => (
    <button
      key={shot.ticket}
      type="button"
      aria-label={name}
      aria-pressed={shot.ticket === shown?.ticket}
      onClick={() => board.choose(shot)}
    >
      <img src={mediaSrc(shot.url)} alt="" loading="lazy" draggable={false} />
      {isNamed && <span>{name}</span>}
    </button>
  );
  const pressButton = (mode: 'set' | 'one' | 'fix', lacks: string | false = false) => (
    <Button busy={busy === mode} off={off || lacks} onClick={() => board.aiPress(mode)}>
      {BOARD_TEXTS.modes[mode]}
    </Button>
  );

  return (
    <section className={styles.ai} aria-label={BOARD_TEXTS.ai}>
      <h3 className={styles.line}>
        <WandSparkles size={15} />
        {BOARD_TEXTS.ai}
      </h3>
      <p className={tooLong ? styles.warn : undefined}>{tooLong || BOARD_TEXTS.aiNote}</p>
      <div className={styles.pair}>
        {pressButton('set')}
        {pressButton('one')}
      </div>
      {holds.length > 0 && (
        <div className={styles.held}>
          <p className={styles.warn}>{BOARD_TEXTS.held}</p>
          {holds.map((hold) => (
            <Button key={JSON.stringify(hold)} off={waits} onClick={() => board.receive(hold)}>
              {BOARD_TEXTS.receive(BOARD_TEXTS.heldNames[hold.mode])}
            </Button>
          ))}
        </div>
      )}
      {items.length > 0 && (
        <>
          <div className={styles.shots}>
            {shots.map((shot, place) => tile(shot, BOARD_TEXTS.shot(place + 1)))}
            {edit?.prev && tile(edit.prev, BOARD_TEXTS.edited.prev, true)}
            {edit && tile(edit.now, BOARD_TEXTS.edited.now, true)}
            {earlier.map((shot, place) => tile(shot, BOARD_TEXTS.earlierShot(place + 1), true))}
          </div>
          <div className={styles.line}>
            <Select
              label={BOARD_TEXTS.fixWhy}
              value={reason}
              choices={REASONS}
              onChange={(chosen) => board.store.set({ reason: chosen })}
            />
            {pressButton('fix', fixLacks)}
            <TextField
              label={BOARD_TEXTS.words}
              placeholder={BOARD_TEXTS.wordsExample}
              value={words}
              maxLength={AI_EDIT_MAX}
              onChange={(typed) => board.store.set({ words: typed })}
              onKeyDown={({ key, nativeEvent }) =>
                key === 'Enter' && !nativeEvent.isComposing && !editOff && board.editPress()
              }
            />
            <Button busy={busy === 'edit'} off={editOff} onClick={board.editPress}>
              {BOARD_TEXTS.modes.edit}
            </Button>
          </div>
        </>
      )}
    </section>
  );
}
