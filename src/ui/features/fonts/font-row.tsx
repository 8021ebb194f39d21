import { Check } from 'lucide-react';
import type { ReactNode } from 'react';
import type { FontOffer } from '#media/fonts/requests.ts';
import type { UserFont } from '#media/user-fonts.ts';
import { fontFamilyOf, useFontFaces } from './font-faces.ts';
import styles from './fonts.module.css';
import { FONT_TEXTS } from './ko-fonts.ts';

type NamedFont = UserFont & { label: string };

/** Fonts from the catalogue are shown with their catalogue names. */
export function namedFonts(mine: readonly UserFont[] | null, catalog: FontOffer | null): NamedFont[] {
  return (mine ?? []).map((font) => {
    const row = catalog?.fonts.find(({ family }) => family === font.family);
    return { ...font, label: row?.label ?? font.family ?? font.file };
  });
}

export const PresetSample = ({ preset }: { preset: string }) => (
  <img className={styles.preset} src={`./looks/fonts/${preset}.webp`} alt="" draggable={false} />
);

export const CatalogSample = ({ id }: { id: string }) => (
  <img className={styles.picture} src={`./looks/catalog/${id}.png`} alt="" loading="lazy" draggable={false} />
);

export function OwnSample({ font: { file, hangul } }: { font: UserFont }) {
  const isLoaded = useFontFaces(file).has(file);
  return (
    <span
      className={styles.written}
      style={{ fontFamily: isLoaded ? fontFamilyOf(file) : undefined }}
      aria-hidden
    >
      {hangul === false ? FONT_TEXTS.latinSample : FONT_TEXTS.sample}
    </span>
  );
}

interface FontRowProps {
  label: string;
  sample?: ReactNode;
  /** Shown at the end of the row. Without it, the label is. */
  note?: ReactNode;
  title?: string;
  isChosen: boolean;
  onClick: () => void;
}

export function FontRow({ label, sample, note, title, isChosen, onClick }: FontRowProps) {
  return (
    <button
      type="button"
      className={styles.row}
      aria-label={label}
      aria-pressed={isChosen}
      title={title}
      onClick={onClick}
    >
      {sample}
      <span className={styles.note}>{note ?? label}</span>
      {isChosen && <Check size={14} />}
    </button>
  );
}
