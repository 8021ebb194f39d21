import { type CSSProperties, useState } from 'react';
import { BRAND_ROW_PX } from '#render/picture/brand-row.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { MAX_BRAND_CHARS } from '#shared/project/editor-limits.ts';
import {
  BRAND_MARK_PX,
  BRAND_NAME_PX,
  type Brand,
  type BrandPlacement,
  type HexColor,
} from '#shared/project/project-types.ts';
import { ColorButton } from '#ui/editor/looks/color-button.tsx';
import { openClipId, useDesign, useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { editor } from '#ui/editor/project/editor-store.ts';
import { FontPick } from '#ui/features/fonts/font-pick.tsx';
import { nameFontPatch, nameFontValueOf } from '#ui/features/fonts/font-use.ts';
import { LogoRow } from '#ui/features/library/pickers.tsx';
import { ColorPickButton } from '#ui/kit/colours/colour.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Slider } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import styles from './clip.module.css';
import { BRAND_TEXTS, PLACEMENT_NAMES, SPOT_TEXTS } from './ko-clip.ts';
import { LookText } from './look-text.tsx';

const brandCommand = (brand: Patch<Brand>): EditCommand => ({
  type: 'set-brand',
  clipId: openClipId(),
  brand,
});
const setBrand = (brand: Patch<Brand>) => editor.dispatch(brandCommand(brand));

export function BrandSection() {
  const design = useDesign();
  const { brand = {}, layout } = design;
  const { name, cta, markPath, placement = 'auto', nameColor = 'white' } = brand;
  const isSmall = brand.size === 'small';
  return (
    <PanelSection title={BRAND_TEXTS.title}>
      <LookText
        label={BRAND_TEXTS.name}
        value={name}
        maxLength={MAX_BRAND_CHARS}
        commandFor={(text) => brandCommand({ name: text })}
      />
      <LogoRow />
      <BrandColor color={brand.color} />
      {(name || markPath) && (
        <>
          <LookText
            label={BRAND_TEXTS.cta}
            value={cta}
            maxLength={MAX_BRAND_CHARS}
            commandFor={(text) => brandCommand({ cta: text })}
          />
          <div className={styles.placing}>
            <BrandSpots
              placement={placement}
              label={name ?? BRAND_TEXTS.title}
              onPick={(picked) => setBrand({ placement: picked })}
            />
            <div className={styles.others}>
              {(['auto', 'off'] as const).map((each) => (
                <Button key={each} pressed={each === placement} onClick={() => setBrand({ placement: each })}>
                  {PLACEMENT_NAMES[each]}
                </Button>
              ))}
              <LookRow label={BRAND_TEXTS.nameColor}>
                <ColorButton
                  label={BRAND_TEXTS.nameColor}
                  value={nameColor}
                  name="brand-name-color"
                  commandFor={(color) => brandCommand({ nameColor: color })}
                />
              </LookRow>
            </div>
          </div>
          {layout === 'bottom-info' && placement.startsWith('bottom-') && (
            <p className={styles.hint}>{BRAND_TEXTS.bandTaken}</p>
          )}
          {name && (
            <LookRow label={BRAND_TEXTS.nameFont}>
              <FontPick
                label={BRAND_TEXTS.nameFont}
                value={nameFontValueOf(design)}
                onPick={(font) => setBrand(nameFontPatch(font, design))}
              />
            </LookRow>
          )}
          <BrandPxSlider
            label={BRAND_TEXTS.nameSize}
            value={brand.namePx ?? BRAND_ROW_PX[isSmall ? 'smallName' : 'name']}
            range={{ min: BRAND_NAME_PX[0], max: BRAND_NAME_PX[1] }}
            disabled={!name || placement === 'off'}
            onCommit={(namePx) => setBrand({ namePx })}
          />
          {markPath && (
            <BrandPxSlider
              label={BRAND_TEXTS.markSize}
              value={brand.markPx ?? BRAND_ROW_PX[isSmall ? 'smallMark' : 'mark']}
              range={{ min: BRAND_MARK_PX[0], max: BRAND_MARK_PX[1] }}
              disabled={placement === 'off'}
              onCommit={(markPx) => setBrand({ markPx })}
            />
          )}
        </>
      )}
    </PanelSection>
  );
}

function BrandColor({ color }: Pick<Brand, 'color'>) {
  const steps = useEditSteps();
  return (
    <LookRow label={BRAND_TEXTS.color}>
      <div className={styles.color} onPointerDownCapture={steps.begin} onPointerUpCapture={steps.begin}>
        <ColorPickButton
          label={BRAND_TEXTS.color}
          title={BRAND_TEXTS.colorHint}
          value={color ?? null}
          onPick={(picked) => steps.send(brandCommand({ color: picked as HexColor }), 'brand-color')}
        />
        {color && (
          <Button kind="quiet" onClick={() => setBrand({ color: null })}>
            {BRAND_TEXTS.noColor}
          </Button>
        )}
      </div>
    </LookRow>
  );
}

/** `x` and `y` are fractions of the frame. */
const BRAND_SPOTS = [
  { placement: 'top-left', x: 0.18, y: 0 },
  { placement: 'top-center', x: 0.5, y: 0 },
  { placement: 'top-right', x: 0.82, y: 0 },
  { placement: 'bottom-left', x: 0.18, y: 1 },
  { placement: 'bottom-center', x: 0.5, y: 1 },
] as const;

const SPOT_EDGE_PX = 6;

interface BrandSpotsProps {
  placement: BrandPlacement;
  label: string;
  onPick: (placement: BrandPlacement) => void;
}

function BrandSpots({ placement, label, onPick }: BrandSpotsProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot hold placed buttons in every engine
    <div className={styles.spots} role="group" aria-label={BRAND_TEXTS.spots}>
      {BRAND_SPOTS.map((spot) => {
        const edge = spot.y < 0.5 ? 'top' : 'bottom';
        const name = PLACEMENT_NAMES[spot.placement];
        const isChosen = spot.placement === placement;
        return (
          <button
            key={spot.placement}
            type="button"
            style={{ left: `${spot.x * 100}%`, [edge]: SPOT_EDGE_PX } as CSSProperties}
            aria-label={SPOT_TEXTS[edge](name)}
            aria-pressed={isChosen}
            onClick={() => onPick(spot.placement)}
          >
            {isChosen ? label : name}
          </button>
        );
      })}
    </div>
  );
}

interface BrandPxSliderProps {
  label: string;
  value: number;
  range: { min: number; max: number };
  disabled: boolean;
  onCommit: (value: number) => void;
}

function BrandPxSlider({ label, value, range, disabled, onCommit }: BrandPxSliderProps) {
  const [pending, setPending] = useState<number | null>(null);
  const commit = () => {
    if (pending !== null && pending !== value) onCommit(pending);
    setPending(null);
  };
  const shown = pending ?? value;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears that the slider inside is left
    <div className={styles.px} onBlur={commit}>
      <span className="figures">{`${label} ${shown} px`}</span>
      <Slider
        {...range}
        label={label}
        value={shown}
        disabled={disabled}
        onChange={setPending}
        onRelease={commit}
      />
    </div>
  );
}
