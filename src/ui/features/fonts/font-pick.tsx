import { ChevronDown, ChevronRight, Search } from 'lucide-react';
import { Fragment, useRef, useState } from 'react';
import { FONT_PRESET_OPTIONS } from '#media/shorts-font-presets.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import type { Box, Size } from '#ui/kit/popups/place-popover.ts';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { type FontOption, fontPickOptions, isFontFound } from './font-options.ts';
import { FontRow, namedFonts, OwnSample, PresetSample } from './font-row.tsx';
import { installFont, rememberFont, useFontShelf } from './font-shelf.ts';
import { type FontValue, familyOf, presetOf } from './font-use.ts';
import styles from './fonts.module.css';
import { FontsPanel } from './fonts-panel.tsx';
import { FONT_TEXTS } from './ko-fonts.ts';

/** The search field appears from this many own fonts on. */
const FIND_FROM = 8;
const MARGIN = 12;

interface FontPickProps {
  label: string;
  value: FontValue;
  onPick: (value: FontValue) => void;
}

/** Places the list over the panel and as high as the window allows, so that the stage stays visible. */
function overPanel(anchor: Box, { width, height }: Size, view: Size) {
  const left = Math.max(MARGIN, Math.min(anchor.left, view.width - width - MARGIN));
  const top = Math.max(MARGIN, Math.min(anchor.bottom + 4, view.height - height - MARGIN));
  return { left, top, maxHeight: view.height - 2 * MARGIN };
}

export function FontPick({ label, value, onPick }: FontPickProps) {
  const { mine, catalog, recent } = useFontShelf();
  const [shown, setShown] = useState<'choices' | 'list' | null>(null);
  const [typed, setTyped] = useState('');
  const button = useRef<HTMLButtonElement>(null);
  const latest = useRef({ value, shown });
  latest.current = { value, shown };

  const own = namedFonts(mine, catalog);
  const { extra, ...groups } = fontPickOptions(value, FONT_PRESET_OPTIONS, own, recent);
  const current = [...groups.presets, ...groups.mine].find((option) => option.value === value) ?? extra!;
  groups.mine = groups.mine.filter((option) => isFontFound(typed, option.label, familyOf(option.value)));

  const close = () => {
    setShown(null);
    setTyped('');
  };
  const pick = (picked: FontValue) => {
    rememberFont(picked);
    onPick(picked);
  };
  const install = async (id: string) => {
    const clipId = editor.get().clip?.id;
    const installed = await installFont(id);
    if ('failure' in installed) {
      if (!button.current || latest.current.shown !== 'list') editor.say(installed.failure, { tone: 'fail' });
      return installed.failure;
    }
    // The user may have opened another clip or chosen another font meanwhile.
    if (editor.get().clip?.id === clipId && latest.current.value === value) pick(`user:${installed.family}`);
    return null;
  };
  const sampleOf = (option: FontOption) => {
    const preset = presetOf(option.value);
    if (preset) return <PresetSample preset={preset} />;
    const font = own.find(({ family }) => family === familyOf(option.value));
    return font ? <OwnSample font={font} /> : mine && <span className={styles.gone}>{FONT_TEXTS.gone}</span>;
  };
  const row = (option: FontOption) => (
    <FontRow
      key={option.key}
      label={option.label}
      sample={sampleOf(option)}
      isChosen={option.value === value}
      onClick={() => {
        if (option !== extra) pick(option.value as FontValue);
        close();
      }}
    />
  );
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.button}
        aria-label={`${label}: ${current.label}`}
        aria-haspopup="dialog"
        aria-expanded={shown !== null}
        onClick={() => (shown ? close() : setShown('choices'))}
      >
        {sampleOf(current)}
        <span className={styles.note}>{current.label}</span>
        <ChevronDown size={14} />
      </button>
      {shown && (
        <Popover anchor={button} label={label} place={overPanel} onClose={close}>
          {shown === 'list' ? (
            <FontsPanel value={value} onPick={pick} onInstall={install} onBack={() => setShown('choices')} />
          ) : (
            <div className={styles.choices}>
              {own.length > FIND_FROM && (
                <TextField
                  label={FONT_TEXTS.find}
                  placeholder={FONT_TEXTS.find}
                  icon={<Search size={14} />}
                  value={typed}
                  onChange={setTyped}
                />
              )}
              <div className={styles.rows}>
                {extra && row(extra)}
                {(typed.trim() ? (['mine'] as const) : (['recent', 'presets', 'mine'] as const)).map(
                  (group) =>
                    groups[group].length > 0 && (
                      <Fragment key={group}>
                        <h3>{FONT_TEXTS.groups[group]}</h3>
                        {groups[group].map(row)}
                      </Fragment>
                    ),
                )}
                {typed.trim() && groups.mine.length === 0 && <p>{FONT_TEXTS.nothingFound}</p>}
              </div>
              <footer>
                <Button onClick={() => setShown('list')}>
                  {FONT_TEXTS.more}
                  <ChevronRight size={14} />
                </Button>
              </footer>
            </div>
          )}
        </Popover>
      )}
    </>
  );
}
