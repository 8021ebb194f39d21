import { Swatches } from '#ui/kit/colours/colour.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { choicesOf, FieldRow, Segmented } from '#ui/kit/controls/fields.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { EDITOR } from '../ko-thumbs.ts';
import { artId, THEME_IDS, THEMES, type ThemeId } from '../paint/themes.ts';
import { PictureView } from '../picture-view.tsx';
import { shippedPictures } from '../pictures.ts';
import { TextFields } from '../text-fields.tsx';
import {
  MAX_STICKERS,
  type ThumbDoc,
  withBackground,
  withMove,
  withoutMoves,
  withText,
} from '../thumb-doc.ts';
import styles from './editor.module.css';
import type { Session } from './session.ts';

const ACCENTS = ['#ffffff', '#ffd75e', '#ff9d7a', '#8ff0dc', '#9cc4ff'];

/** A theme replaces font, colour and positions. */
const withTheme = (doc: ThumbDoc, theme: ThemeId) =>
  withoutMoves({ ...doc, theme, font: null, accent: null }, 'text', 'person');

export function ThemeTab({ session: { store, edit } }: { session: Session }) {
  const theme = useStore(store, ({ doc }) => doc.theme);
  const variant = useStore(store, ({ doc }) => doc.variant);
  const background = useStore(store, ({ doc }) => doc.photos.background);
  return (
    <div className={styles.tab}>
      <FieldRow label={EDITOR.variant}>
        <Segmented
          label={EDITOR.variant}
          value={variant}
          choices={choicesOf(EDITOR.variants)}
          onChange={(next) => edit((doc) => ({ ...doc, variant: next }))}
        />
      </FieldRow>
      {background && (
        <StatusRow text={EDITOR.ownBackground}>
          <Button onClick={() => edit((doc) => withBackground(doc, null))}>{EDITOR.takeOut}</Button>
        </StatusRow>
      )}
      <div className={styles.themes}>
        {THEME_IDS.map((id) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === theme}
            onClick={() => edit((doc) => (doc.theme === id ? doc : withTheme(doc, id)))}
          >
            <span style={{ background: `linear-gradient(${THEMES[id].ground.join()})` }}>
              <PictureView set="art" id={artId(id, variant)} />
            </span>
            {THEMES[id].label}
          </button>
        ))}
      </div>
    </div>
  );
}

export function TextTab({ session: { store, edit } }: { session: Session }) {
  const text = useStore(store, ({ doc }) => doc.text);
  const theme = THEMES[useStore(store, ({ doc }) => doc.theme)];
  const font = useStore(store, ({ doc }) => doc.font) ?? theme.font;
  const accent = useStore(store, ({ doc }) => doc.accent) ?? theme.accent;
  return (
    <div className={styles.tab}>
      <TextFields
        text={text}
        onChange={(change) => edit((doc) => withText(doc, change), Object.keys(change).join())}
      />
      <FieldRow label={EDITOR.font}>
        <Segmented
          label={EDITOR.font}
          value={font}
          choices={choicesOf(EDITOR.fonts)}
          onChange={(next) => edit((doc) => ({ ...doc, font: next }))}
        />
      </FieldRow>
      <FieldRow label={EDITOR.accent}>
        <Swatches
          value={accent}
          colors={[...new Set([theme.accent, ...ACCENTS])]}
          onPick={(next) => edit((doc) => ({ ...doc, accent: next }), 'accent')}
        />
      </FieldRow>
    </div>
  );
}

/** New stickers are placed at these positions in turn, so that none hides the previous one. */
const STICKER_PLACES = [
  { dx: 0.36, dy: 0.32 },
  { dx: 0.04, dy: 0.32 },
  { dx: -0.36, dy: 0.32 },
  { dx: -0.36, dy: -0.32 },
  { dx: 0.36, dy: -0.32 },
];

export function StickerTab({ session: { store, edit } }: { session: Session }) {
  const [shipped] = useAnswer(shippedPictures);
  function add(id: string) {
    const { doc, size } = store.get();
    const { length } = doc.stickers;
    if (length >= MAX_STICKERS)
      return store.set({ outcome: { failed: true, text: EDITOR.tooManyStickers(MAX_STICKERS) } });
    // The underscore distinguishes a sticker's key from a photo's id.
    const key = `s_${crypto.randomUUID().slice(0, 8)}`;
    const place = STICKER_PLACES[length % STICKER_PLACES.length]!;
    edit(() => withMove({ ...doc, stickers: [...doc.stickers, { key, id }] }, size, key, place));
    store.set({ picked: key });
  }
  return (
    <div className={styles.stickers}>
      {shipped?.stickers.map(({ id, label }) => (
        <button key={id} type="button" title={label} aria-label={label} onClick={() => add(id)}>
          <PictureView set="stickers" id={id} />
        </button>
      ))}
    </div>
  );
}
