import { ChevronDown, ChevronUp, Minus, Plus } from 'lucide-react';
import type { CSSProperties } from 'react';
import { ADJUST_TEXTS } from '#editing/say/ko-say.ts';
import {
  BRAND_CELLS,
  CELLS,
  type Cell,
  type SayAdjust,
  sayAdjustChip,
  sayAdjustValue,
} from '#editing/say/say-adjust.ts';
import { nextSizeChange, type SayFacts } from '#editing/say/say-facts.ts';
import { nudgedCaptions, sizeCommand, speedBeside } from '#editing/say/say-runners.ts';
import { roundTo } from '#shared/numbers.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { BrandPlacement, Clip, Color } from '#shared/project/project-types.ts';
import { OFF_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { layerFrameRect } from '#ui/editor/layers/layer-boxes.ts';
import { designCommand, titleCommand } from '#ui/editor/looks/edit-look.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { CHIP_TEXTS } from './ko-say.ts';
import styles from './say.module.css';
import { sayTurns } from './say-turns.ts';
import { latestStep, sayFacts } from './typed-requests.ts';

/** Minimum distance between a layer and the frame's edge, as a share of the frame. */
const MARGIN = 0.06;

function stepCommand(adjust: SayAdjust, clip: Clip, facts: SayFacts, isUp: boolean): EditCommand | null {
  if (adjust.kind === 'size') {
    const change = nextSizeChange(adjust.target, facts, isUp ? 'up' : 'down', 'number');
    return change && sizeCommand(clip, change);
  }
  if (adjust.kind === 'position') return nudgedCaptions(clip, editor.get().project.source, isUp ? -0.5 : 0.5);
  const speed = speedBeside(facts.speed, isUp);
  return speed ? designCommand({ speed }) : null;
}

function cellCommand(
  { id: clipId, design }: Clip,
  layerId: string | undefined,
  cell: Cell,
): EditCommand | null {
  if (!layerId) return { type: 'set-brand', clipId, brand: { placement: cell as BrandPlacement } };
  const layer = design.layers?.find(({ id }) => id === layerId);
  if (!layer) return null;
  const box = layerFrameRect(layer, design.aspect ?? '9:16');
  const along = (size: number, third: number) => [MARGIN, (1 - size) / 2, 1 - MARGIN - size][third]!;
  const at = CELLS.indexOf(cell);
  const x = roundTo(layer.x - box.x + along(box.w, at % 3), 3);
  const y = roundTo(layer.y - box.y + along(box.h, Math.floor(at / 3)), 3);
  return { type: 'update-layer', clipId, layerId, patch: { x, y } };
}

const colorCommand = (target: 'title' | 'caption', color: Color) =>
  target === 'title'
    ? titleCommand({ line1Color: color, line2Color: color, line3Color: null })
    : designCommand({ captionColor: color });

/** Buttons that adjust the result of the last request. All adjustments belong to that request's undo step. */
export function AdjustChip() {
  const turns = useStore(sayTurns, (state) => state.turns);
  const clip = useEditor((state) => state.clip);
  const layersLocked = useEditor((state) => state.layersLocked);
  const chip = useEditor(() => sayAdjustChip(turns, clip?.id, latestStep())?.key);
  const adjust = turns.at(-1)?.adjust;
  if (!chip || !adjust || !clip) return null;
  const facts = sayFacts();
  const { value, label } = sayAdjustValue(adjust, facts);
  const send = (command: EditCommand | null) =>
    command && editor.dispatchCoalesced(command, chip, { goesOn: true });
  const name = `${CHIP_TEXTS.targets[adjust.target]} ${CHIP_TEXTS.kinds[adjust.kind]}`.trim();

  const controls = () => {
    if (adjust.kind === 'color') {
      return Object.entries(ADJUST_TEXTS.colors).map(([color, colorName]) => (
        <button
          key={color}
          type="button"
          className={styles.color}
          style={{ '--face': faceOf(color) } as CSSProperties}
          title={colorName}
          aria-label={colorName}
          aria-pressed={color === value}
          data-wanted={color === adjust.want || undefined}
          onClick={() => send(colorCommand(adjust.target, color as Color))}
        />
      ));
    }
    if (adjust.kind === 'position' && adjust.target !== 'caption') {
      const isLocked = adjust.target === 'element' && layersLocked;
      return (
        <>
          <span className={styles.cells} title={isLocked ? OFF_TEXTS.layersLocked : undefined}>
            {CELLS.map((cell) => (
              <button
                key={cell}
                type="button"
                aria-label={ADJUST_TEXTS.cells[cell]}
                aria-pressed={cell === value}
                data-wanted={cell === adjust.want || undefined}
                disabled={isLocked || (adjust.target === 'brand' && !BRAND_CELLS.includes(cell))}
                onClick={() => send(cellCommand(clip, adjust.id, cell))}
              />
            ))}
          </span>
          <output>{label}</output>
        </>
      );
    }
    const [less, more] = (adjust.kind === 'position' ? [ChevronDown, ChevronUp] : [Minus, Plus]).map(
      (Icon, isUp) => {
        const command = stepCommand(adjust, clip, facts, Boolean(isUp));
        const stepName = CHIP_TEXTS.steps[adjust.kind][isUp]!;
        return (
          <IconButton
            key={stepName}
            label={stepName}
            icon={<Icon size={14} />}
            off={!command && CHIP_TEXTS.limit}
            onClick={() => send(command)}
          />
        );
      },
    );
    return (
      <>
        {less}
        <output className="figures">{label}</output>
        {more}
      </>
    );
  };
  return (
    <fieldset className={styles.chip} aria-label={name}>
      <span className={styles.chipName}>{name}</span>
      {controls()}
    </fieldset>
  );
}
