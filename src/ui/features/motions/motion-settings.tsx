import { type KeyboardEvent, type Ref, useId, useState } from 'react';
import { hiddenParts, isCommentCard, PART_LINES } from '#editing/layers/comment-cards.ts';
import { isOfPrice } from '#editing/scratch/made/template-motion.ts';
import { MAX_SET_KICKER, motionLineLimit, normalizeSetKicker, parseSetTemplate } from '#motion/catalogue.ts';
import { secondsWithLines } from '#motion/entrance.ts';
import { type MotionRow, storedLines } from '#motion/row.ts';
import { motionRow } from '#motion/rows.ts';
import { LOOKS } from '#motion/sets/looks.ts';
import { patched, same } from '#shared/project/checks/fields.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import { type MotionLayer, roundSeconds } from '#shared/project/project-types.ts';
import { useWritingField } from '#ui/editor/controls/writing-field.ts';
import { useEditSteps } from '#ui/editor/looks/edit-look.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { asWanted, besideAgain, spotOf } from '#ui/features/elements/beside-others.ts';
import shared from '#ui/features/elements/elements.module.css';
import { layerCommand, updateLayer } from '#ui/features/elements/insert-layers.ts';
import { FlagRow, SelectRow } from '#ui/features/elements/settings/layer-fields.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { FieldRow, Switch } from '#ui/kit/controls/fields.tsx';
import { motionMeasures } from './insert-motion.ts';
import { COMMENT_LOOK_NAMES, SETTINGS_TEXTS, TAIL_NAMES } from './ko-motions.ts';
import styles from './motions.module.css';
import { ThemeRow } from './theme-row.tsx';

interface LineFieldProps {
  label: string;
  value: string;
  limit: number;
  placeholder: string;
  hint?: string;
  onChange: (text: string) => void;
  ref?: Ref<HTMLTextAreaElement>;
}

/** A single line of text that wraps in its field, so that all of it is visible. */
function LineField({ label, value, limit, placeholder, hint, onChange, ref }: LineFieldProps) {
  const id = useId();
  const toNextField = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.currentTarget.parentElement?.nextElementSibling?.querySelector('textarea')?.select();
  };
  return (
    <div className={styles.field}>
      <label htmlFor={id}>{label}</label>
      <textarea
        ref={ref}
        id={id}
        className={classes(shared.lines, styles.words)}
        aria-label={label}
        placeholder={placeholder}
        spellCheck={false}
        rows={1}
        value={value}
        onChange={({ target }) => onChange([...target.value.replaceAll('\n', ' ')].slice(0, limit).join(''))}
        onKeyDown={toNextField}
      />
      <output>{`${[...value].length}/${limit}`}</output>
      {hint && <p className={shared.hint}>{hint}</p>}
    </div>
  );
}

/** The fields keep exactly what the user types, including spaces that aren't stored, until the focus leaves them. */
function MotionWords({ layer, row }: { layer: MotionLayer; row: MotionRow }) {
  const steps = useEditSteps();
  const first = useWritingField<HTMLTextAreaElement>('layer', layer.id);
  const set = parseSetTemplate(layer.template);
  const usual = set ? LOOKS[set.themeId].kicker[set.kind] : '';
  const own = { lines: layer.lines, kicker: layer.kicker ?? usual };
  const storedOf = ({ lines, kicker }: typeof own) => ({
    lines: storedLines(row, lines),
    kicker: normalizeSetKicker(kicker),
  });
  const [draft, setDraft] = useState<typeof own | null>(null);
  const shown = draft && same(storedOf(draft), own) ? draft : own;
  const write = (typed: typeof own, name: string | number) => {
    const { lines, kicker } = storedOf(typed);
    setDraft(typed);
    const hide = isCommentCard(layer) && {
      hide: hiddenParts(typed.lines, { lines: shown.lines, hide: layer.hide }),
    };
    const clip = editor.get().clip!;
    const end = layer.from + secondsWithLines(layer, lines);
    const to = roundSeconds(Math.min(end, joinedLength(clip)));
    const words = { lines, to, kicker: kicker === usual ? null : kicker, ...hide };
    const written = patched(layer, words);
    // A film's own price stays with its name, which it would avoid.
    const placed = isOfPrice(layer)
      ? written
      : besideAgain(written, clip, motionMeasures(asWanted(written), clip.design.aspect));
    steps.send(layerCommand(layer, { ...words, ...spotOf(placed) }), `layer:${layer.id}:words:${name}`);
  };
  const lines = row.fields.map((_, index) => shown.lines[index] ?? '');
  const isEmpty = lines.every((line) => !line.trim());
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears the focus leave its fields
    <div
      className={styles.fields}
      onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || setDraft(null)}
    >
      {set && (
        <LineField
          label={SETTINGS_TEXTS.kicker}
          value={shown.kicker}
          limit={MAX_SET_KICKER}
          placeholder=""
          onChange={(kicker) => write({ lines, kicker }, 'kicker')}
        />
      )}
      {row.fields.map(({ label, sample, hint }, index) => (
        <LineField
          ref={index === 0 ? first : undefined}
          key={label}
          label={label}
          value={lines[index]!}
          limit={motionLineLimit(row.id)}
          placeholder={isEmpty ? sample : ''}
          hint={hint === row.fields[index - 1]?.hint ? undefined : hint}
          onChange={(text) => write({ lines: lines.with(index, text), kicker: shown.kicker }, index)}
        />
      ))}
    </div>
  );
}

function CommentSwitches({ layer, row }: { layer: MotionLayer; row: MotionRow }) {
  const { hide = [] } = layer;
  const show = (part: (typeof hide)[number], on: boolean) => {
    const hidden = on ? hide.filter((other) => other !== part) : [...hide, part];
    // A part without text gets its sample, so that the fields say what the film shows.
    const lines = row.fields.map(({ sample }, index) => {
      const isShown = on && index === PART_LINES[part];
      return layer.lines[index] || (isShown ? sample : '');
    });
    updateLayer(layer, { hide: hidden.length > 0 ? hidden : null, lines: storedLines(row, lines) });
  };
  return (
    <>
      <SelectRow
        label={SETTINGS_TEXTS.look}
        names={COMMENT_LOOK_NAMES}
        value={layer.look}
        onPick={(look) => updateLayer(layer, { look })}
      />
      <FlagRow layer={layer} field="masked" label={SETTINGS_TEXTS.masked} />
      {(['likes', 'date'] as const).map((part) => (
        <FieldRow key={part} label={SETTINGS_TEXTS.shown[part]}>
          <Switch
            label={SETTINGS_TEXTS.shown[part]}
            on={!hide.includes(part)}
            onToggle={(on) => show(part, on)}
          />
        </FieldRow>
      ))}
    </>
  );
}

export function MotionSettings({ layer }: { layer: MotionLayer }) {
  const { template } = layer;
  const row = motionRow(template);
  if (!row) return null;
  return (
    <div className={shared.block}>
      {row.fields.length > 0 ? (
        <MotionWords layer={layer} row={row} />
      ) : (
        <p className={shared.hint}>{SETTINGS_TEXTS.noWords}</p>
      )}
      <ThemeRow value={layer.theme} onPick={(theme) => updateLayer(layer, { theme })} />
      {template === 'comment' && <CommentSwitches layer={layer} row={row} />}
      {template === 'nt-tail' && (
        <SelectRow
          label={SETTINGS_TEXTS.tail}
          names={TAIL_NAMES}
          value={layer.tail}
          onPick={(tail) => updateLayer(layer, { tail })}
        />
      )}
      {template === 'price-tag' && (
        <>
          <FlagRow layer={layer} field="still" label={SETTINGS_TEXTS.still} />
          <p className={shared.hint}>{SETTINGS_TEXTS.stillHint}</p>
        </>
      )}
    </div>
  );
}
