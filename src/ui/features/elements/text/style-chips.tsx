import { Search, X } from 'lucide-react';
import { type CSSProperties, useEffect, useState } from 'react';
import { searchTextStyles, type TextLook } from '#editing/layers/text-styles.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from '../elements.module.css';
import { TEXT_TEXTS } from '../ko-elements.ts';
import { forgetStyle, savedStyles, takeStyle } from './saved-styles.ts';

/** The search field appears from this many styles on. */
const SEARCH_FROM = 7;
const WEIGHTS: Record<string, number> = {
  'pretendard-light': 300,
  'gowun-batang': 400,
  'nanum-pen': 400,
  'black-han': 900,
};

function textStylePreviewLook(look: TextLook): CSSProperties {
  const { color = 'white', box, outline, shadow, bold, italic, fontPreset = '' } = look;
  const px = (amount: number) => `${Math.max(1, Math.round(amount))}px`;
  return {
    color: faceOf(color),
    ...(box && { background: faceOf(box), padding: '0 3px', borderRadius: 2 }),
    ...(outline &&
      !box && {
        WebkitTextStroke: `${px(outline.width / 4)} ${faceOf(outline.color)}`,
        paintOrder: 'stroke fill',
      }),
    ...(shadow && {
      textShadow: `${px(shadow.depth / 3)} ${px(shadow.depth / 3)} 0 ${faceOf(shadow.color)}`,
    }),
    fontWeight: WEIGHTS[fontPreset] ?? (bold ? 900 : 700),
    fontFamily: ['nanum-myeongjo', 'gowun-batang'].includes(fontPreset) ? 'serif' : undefined,
    fontStyle: italic && 'italic',
  };
}

export function StyleChip({ name, look, onPick }: { name: string; look: TextLook; onPick: () => void }) {
  return (
    <button type="button" className={styles.styleChip} aria-label={name} title={name} onClick={onPick}>
      <span>
        <span style={textStylePreviewLook(look)}>{TEXT_TEXTS.chip}</span>
      </span>
      <span>{name}</span>
    </button>
  );
}

export function SavedStyleChips({ onPick }: { onPick: (look: TextLook) => void }) {
  const saved = useStore(savedStyles, (list) => list);
  const [query, setQuery] = useState('');
  useEffect(savedStyles.ensure, []);
  const canSearch = saved.length >= SEARCH_FROM;
  const shown = searchTextStyles(saved, canSearch ? query : '').map(
    (id) => saved.find((style) => style.id === id)!,
  );
  return (
    <>
      {canSearch && (
        <TextField
          label={TEXT_TEXTS.search}
          placeholder={TEXT_TEXTS.search}
          icon={<Search size={14} />}
          value={query}
          onChange={setQuery}
        />
      )}
      {shown.length === 0 ? (
        <p className={styles.hint}>{canSearch ? TEXT_TEXTS.noneFound : TEXT_TEXTS.noneSaved}</p>
      ) : (
        <ul className={styles.styleChips}>
          {shown.map((style) => (
            <li key={style.id}>
              <StyleChip
                name={style.name}
                look={style.look as TextLook}
                onPick={() => onPick(takeStyle(style))}
              />
              <button
                type="button"
                className={styles.forget}
                aria-label={TEXT_TEXTS.forget(style.name)}
                title={TEXT_TEXTS.forget(style.name)}
                onClick={() => forgetStyle(style.id)}
              >
                <X size={12} />
              </button>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
