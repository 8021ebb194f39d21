import { Pipette, Star } from 'lucide-react';
import { type CSSProperties, type PointerEvent, useEffect, useMemo, useRef, useState } from 'react';
import { MAX_FAVORITE_COLORS } from '#projects/keep-rules.ts';
import { clamp } from '#shared/numbers.ts';
import { IconButton } from '../controls/button.tsx';
import { TextField } from '../controls/fields.tsx';
import { COLOUR_NAMES, KIT } from '../controls/ko-kit.ts';
import { Popover } from '../popups/popup.tsx';
import { useStore } from '../state/store.ts';
import styles from './colour.module.css';
import { hexFromHsv, hsvFromHex, normalHex } from './colours.ts';
import { createEyeDropper } from './eye-dropper.ts';
import { favouriteColours, readFavouriteColours, toggleFavouriteColour } from './favourite-colours.ts';

const FIRST_COLOUR = '#ff3b30';

declare global {
  interface Window {
    EyeDropper?: new () => { open(options: { signal: AbortSignal }): Promise<{ sRGBHex: string }> };
  }
}

function Favourites({ colour, onPick }: { colour: string; onPick: (colour: string) => void }) {
  const colours = useStore(favouriteColours, (kept) => kept.colours);
  useEffect(() => void readFavouriteColours(), []);
  const isKept = colours.includes(colour);
  return (
    <div className={styles.favourites}>
      {colours.map((kept) => (
        <button
          key={kept}
          type="button"
          className={styles.swatch}
          style={{ '--face': kept } as CSSProperties}
          title={kept}
          aria-label={kept}
          aria-pressed={kept === colour}
          onClick={() => onPick(kept)}
        />
      ))}
      <IconButton
        icon={<Star size={16} fill={isKept ? 'currentColor' : 'none'} />}
        label={isKept ? KIT.dropColour : KIT.keepColour}
        pressed={isKept}
        off={!isKept && colours.length >= MAX_FAVORITE_COLORS && KIT.coloursFull(MAX_FAVORITE_COLORS)}
        onClick={() => void toggleFavouriteColour(colour)}
      />
    </div>
  );
}

function ColourPicker({ start, onPick }: { start: string; onPick: (colour: string) => void }) {
  const [hsv, setHsv] = useState(() => hsvFromHex(start));
  const [text, setText] = useState(start);
  const [failed, setFailed] = useState(false);
  const latest = useRef(onPick);
  latest.current = onPick;

  const show = (next: typeof hsv) => {
    setHsv(next);
    setText(hexFromHsv(next));
    latest.current(hexFromHsv(next));
  };
  /** Keeps the typed text: three digits are a complete colour, but may also be the first half of a six-digit one. */
  const showHex = useRef((colour: string, typed = colour) => {
    setHsv(hsvFromHex(colour));
    setText(typed);
    latest.current(colour);
  }).current;
  const dropper = useMemo(
    () =>
      createEyeDropper({
        open: async (signal) => (await new window.EyeDropper!().open({ signal })).sRGBHex,
        onPick: (colour) => showHex(colour),
        onFail: () => setFailed(true),
      }),
    [showHex],
  );
  useEffect(() => dropper.cancel, [dropper]);

  const aim = (event: PointerEvent<HTMLDivElement>) => {
    if (event.buttons === 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    const box = event.currentTarget.getBoundingClientRect();
    show({
      h: hsv.h,
      s: clamp((event.clientX - box.left) / box.width, 0, 1),
      v: clamp(1 - (event.clientY - box.top) / box.height, 0, 1),
    });
  };
  return (
    <div className={styles.picker} style={{ '--hue': hsv.h } as CSSProperties}>
      <div className={styles.area} title={KIT.colourArea} onPointerDown={aim} onPointerMove={aim}>
        <span className={styles.dot} style={{ left: `${hsv.s * 100}%`, top: `${(1 - hsv.v) * 100}%` }} />
      </div>
      <input
        type="range"
        className={styles.hue}
        aria-label={KIT.hue}
        min={0}
        max={359}
        value={hsv.h}
        onChange={(event) => show({ ...hsv, h: event.target.valueAsNumber })}
      />
      <div className={styles.line}>
        <TextField
          label={KIT.hex}
          value={text}
          wrong={!normalHex(text)}
          onChange={(typed) => {
            const colour = normalHex(typed);
            if (colour) showHex(colour, typed);
            else setText(typed);
          }}
        />
        {window.EyeDropper && (
          <IconButton
            icon={<Pipette size={16} />}
            label={KIT.eyeDropper}
            off={failed && KIT.eyeDropperFailed}
            onClick={dropper.start}
          />
        )}
      </div>
      <Favourites colour={hexFromHsv(hsv)} onPick={showHex} />
    </div>
  );
}

interface ColorPickButtonProps {
  value: string | null;
  initial?: string;
  onPick: (colour: string) => void;
  title?: string;
  label?: string;
}

export function ColorPickButton({ value, initial, onPick, title, label }: ColorPickButtonProps) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const face = value?.startsWith('#') ? value : undefined;
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.swatch}
        style={{ '--face': face } as CSSProperties}
        title={title}
        aria-label={label ?? KIT.colourPick}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popover anchor={button} label={label ?? KIT.colourPick} onClose={() => setOpen(false)}>
          <ColourPicker start={normalHex(value) ?? normalHex(initial) ?? FIRST_COLOUR} onPick={onPick} />
        </Popover>
      )}
    </>
  );
}

interface SwatchesProps {
  value: string;
  colors: readonly string[];
  /** The CSS colour that shows a palette name. Values that begin with "#" are shown as they are. */
  faceOf?: (color: string) => string;
  fallback?: string;
  onlyListed?: boolean;
  onPick: (color: string) => void;
}

export function Swatches({
  value,
  colors,
  faceOf = (color) => color,
  fallback,
  onlyListed,
  onPick,
}: SwatchesProps) {
  const custom = value.startsWith('#') && !colors.includes(value);
  return (
    <div className={styles.swatches}>
      {colors.map((color) => {
        const name = COLOUR_NAMES[color] ?? color;
        return (
          <button
            key={color}
            type="button"
            className={styles.swatch}
            style={{ '--face': faceOf(color) } as CSSProperties}
            title={name}
            aria-label={name}
            aria-pressed={color === value}
            onClick={() => onPick(color)}
          />
        );
      })}
      {!onlyListed && <ColorPickButton value={custom ? value : null} initial={fallback} onPick={onPick} />}
    </div>
  );
}
