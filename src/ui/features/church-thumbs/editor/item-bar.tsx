import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Select, Slider } from '#ui/kit/controls/fields.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { EDITOR } from '../ko-thumbs.ts';
import { shippedPictures } from '../pictures.ts';
import { MAX_SCALE, MIN_SCALE, type Move, moveOf, UNMOVED, withMove, withoutSticker } from '../thumb-doc.ts';
import styles from './editor.module.css';
import { withNewPhoto } from './photo-work.ts';
import type { Session } from './session.ts';

/**
 * Controls below the picture for size and rotation of the selected item. Its list also selects items hidden behind
 * others.
 */
export function ItemBar({ session: { store, edit, endRun } }: { session: Session }) {
  const [shipped] = useAnswer(shippedPictures);
  const stickers = useStore(store, ({ doc }) => doc.stickers);
  const photo = useStore(store, ({ doc }) => doc.photos.photo);
  const wanted = useStore(store, (state) => state.picked);
  const scale = useStore(store, ({ doc, size }) => moveOf(doc, size, wanted ?? '').scale);
  const turn = useStore(store, ({ doc, size }) => moveOf(doc, size, wanted ?? '').turn);
  const choices = [
    { value: '', label: EDITOR.nothingPicked },
    { value: 'text', label: EDITOR.items.text },
    ...(photo ? [{ value: 'person', label: EDITOR.items.person }] : []),
    ...stickers.map(({ key, id }) => ({
      value: key,
      label: shipped?.stickers.find((sticker) => sticker.id === id)?.label ?? EDITOR.items.sticker,
    })),
  ];
  const picked = choices.find(({ value }) => value === wanted)?.value ?? '';
  const move = (change: Partial<Move>, run?: string) =>
    edit((doc) => withMove(doc, store.get().size, picked, change), run);
  const takeOut = () =>
    edit((doc) => (picked === 'person' ? withNewPhoto(doc, null) : withoutSticker(doc, picked)));

  return (
    <div className={styles.bar}>
      <Select
        label={EDITOR.pick}
        value={picked}
        choices={choices}
        onChange={(key) => store.set({ picked: key || null })}
      />
      {picked ? (
        <>
          <FieldRow label={EDITOR.size}>
            <Slider
              label={EDITOR.size}
              value={scale}
              min={MIN_SCALE}
              max={MAX_SCALE}
              step={0.02}
              onChange={(next) => move({ scale: next }, 'scale')}
              onRelease={endRun}
            />
          </FieldRow>
          <FieldRow label={EDITOR.turn}>
            <Slider
              label={EDITOR.turn}
              value={turn}
              min={-180}
              max={180}
              step={3}
              onChange={(next) => move({ turn: next }, 'turn')}
              onRelease={endRun}
            />
          </FieldRow>
          <Button kind="quiet" onClick={() => move(UNMOVED)}>
            {EDITOR.reset}
          </Button>
          {picked !== 'text' && (
            <Button kind="quiet" onClick={takeOut}>
              {EDITOR.takeOut}
            </Button>
          )}
        </>
      ) : (
        <p>{EDITOR.stageHint}</p>
      )}
    </div>
  );
}
