import { ChevronLeft, Download, Plus, Search } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import type { OfferedFont } from '#media/fonts/requests.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { addFontFile, dropFontFiles, type FontAddNotice } from './add-fonts.ts';
import { isFontFound } from './font-options.ts';
import { CatalogSample, FontRow, namedFonts, OwnSample } from './font-row.tsx';
import { isInstalled, useFontShelf } from './font-shelf.ts';
import { type FontValue, fontValueOf } from './font-use.ts';
import styles from './fonts.module.css';
import { FONT_TEXTS } from './ko-fonts.ts';

const [ALL, MINE] = ['all', 'mine'];

interface FontsPanelProps {
  value: string;
  onPick: (value: FontValue) => void;
  /** Downloads the font and selects it. Returns an error message, or null. */
  onInstall: (id: string) => Promise<string | null>;
  onBack: () => void;
}

/** All available fonts. The panel stays open, so that the user can try several on the stage. */
export function FontsPanel({ value, onPick, onInstall, onBack }: FontsPanelProps) {
  const { mine, catalog, installingId } = useFontShelf();
  const [typed, setTyped] = useState('');
  const [kind, setKind] = useState(ALL);
  const [notice, setNotice] = useState<FontAddNotice | null>(null);
  const [isAdding, setAdding] = useState(false);

  const valueFor = ({ preset, family }: OfferedFont) =>
    preset ? fontValueOf(preset) : fontValueOf(undefined, family);
  const isThere = ({ preset, family }: OfferedFont) => preset !== null || isInstalled(family);
  const pickFont = async (font: OfferedFont) => {
    if (installingId) return;
    setNotice(null);
    if (isThere(font)) return onPick(valueFor(font));
    const failure = await onInstall(font.id);
    if (failure) setNotice({ kind: 'fail', text: failure });
  };
  const add = async (adding: Promise<FontAddNotice | null>) => {
    setAdding(true);
    const told = await adding;
    setAdding(false);
    setNotice(told);
    if (!told || told.kind === 'fail') return;
    setKind(MINE);
    setTyped('');
  };
  const drop = (event: DragEvent) => {
    event.preventDefault();
    void add(dropFontFiles([...event.dataTransfer.files]));
  };

  const isFound = (font: { label: string; family: string | null }) =>
    isFontFound(typed, font.label, font.family);
  const offered = catalog?.fonts.filter((font) => [ALL, font.category].includes(kind) && isFound(font)) ?? [];
  const isOffered = (family: string | null) => offered.some((font) => font.family === family && !font.preset);
  const own = namedFonts(mine, catalog).filter(
    (font) => [ALL, MINE].includes(kind) && font.family && isFound(font) && !isOffered(font.family),
  );
  const kinds = [
    { id: ALL, label: FONT_TEXTS.all },
    ...(catalog?.categories ?? []),
    { id: MINE, label: FONT_TEXTS.groups.mine },
  ];
  const whyEmpty = kind === MINE ? FONT_TEXTS.noneOfMine : FONT_TEXTS.noCatalog;
  return (
    <section
      className={styles.panel}
      aria-label={FONT_TEXTS.list}
      onDragOver={(event) => event.preventDefault()}
      onDrop={drop}
    >
      <header>
        <IconButton icon={<ChevronLeft size={16} />} label={FONT_TEXTS.back} onClick={onBack} />
        <TextField
          label={FONT_TEXTS.find}
          placeholder={FONT_TEXTS.find}
          icon={<Search size={14} />}
          value={typed}
          autoFocus
          onChange={setTyped}
        />
      </header>
      <nav className={styles.kinds} aria-label={FONT_TEXTS.kinds}>
        {kinds.map(({ id, label }) => (
          <button key={id} type="button" aria-pressed={id === kind} onClick={() => setKind(id)}>
            {label}
          </button>
        ))}
      </nav>
      <div key={kind} className={styles.rows}>
        {own.map((font) => (
          <FontRow
            key={font.file}
            label={font.label}
            sample={<OwnSample font={font} />}
            title={font.hangul === false ? FONT_TEXTS.noHangul : font.label}
            isChosen={value === `user:${font.family}`}
            onClick={() => onPick(`user:${font.family}`)}
          />
        ))}
        {offered.map((font) => (
          <FontRow
            key={font.id}
            label={font.label}
            sample={<CatalogSample id={font.id} />}
            title={isThere(font) ? font.label : `${font.label} · ${FONT_TEXTS.download(sizeText(font.size))}`}
            note={!isThere(font) && <DownloadNote size={font.size} isRunning={font.id === installingId} />}
            isChosen={value === valueFor(font) && isThere(font)}
            onClick={() => pickFont(font)}
          />
        ))}
        {own.length + offered.length === 0 && <p>{typed.trim() ? FONT_TEXTS.nothingFound : whyEmpty}</p>}
      </div>
      <footer>
        {notice && (
          <p data-kind={notice.kind} role={notice.kind === 'fail' ? 'alert' : 'status'}>
            {notice.text}
          </p>
        )}
        <Button icon={<Plus size={14} />} busy={isAdding} onClick={() => add(addFontFile())}>
          {FONT_TEXTS.addFile}
        </Button>
        <small>{FONT_TEXTS.dropHint}</small>
      </footer>
    </section>
  );
}

function DownloadNote({ size, isRunning }: { size: number; isRunning: boolean }) {
  return (
    <span className={styles.download}>
      {isRunning ? FONT_TEXTS.installing : sizeText(size)}
      {isRunning ? <Spinner /> : <Download size={14} />}
    </span>
  );
}
