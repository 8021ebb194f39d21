import { Plus } from 'lucide-react';
import { useState } from 'react';
import { MAX_STYLES, type MyStyle, type StyleKind } from '#projects/keep-rules.ts';
import type { Color } from '#shared/project/project-types.ts';
import { setDesign, setTitle, useDesign } from '#ui/editor/looks/edit-look.ts';
import { faceOf } from '#ui/editor/looks/look-colours.ts';
import looks from '#ui/editor/looks/looks.module.css';
import { editor } from '#ui/editor/project/editor-store.ts';
import { stageThumb } from '#ui/features/stage/texts/text-thumb.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { MY_STYLE_TEXTS as TEXTS } from './ko-my-styles.ts';
import css from './my-styles.module.css';
import { activeStyleId, lookOf, stylePatch } from './style-looks.ts';
import { useMyStyles } from './use-my-styles.ts';

export function MyStyles({ kind }: { kind: StyleKind }) {
  const { styles, ready, add, remove } = useMyStyles(kind);
  const [isKeeping, setKeeping] = useState(false);
  const look = lookOf(kind, useDesign());
  if (!ready) return null;
  const activeId = activeStyleId(styles, look);
  const keepLook = async () => {
    if (isKeeping) return;
    setKeeping(true);
    if (!(await add(look, stageThumb(kind)))) editor.say(TEXTS.addFailed, { tone: 'fail' });
    setKeeping(false);
  };
  return (
    <PanelSection title={TEXTS.title} aside={<KeepStyleRow saved={activeId !== null} onSave={keepLook} />}>
      {styles.length > 0 && (
        <MyStylesGrid
          styles={styles}
          activeId={activeId}
          onAdd={keepLook}
          onPick={(style) => (kind === 'title' ? setTitle : setDesign)(stylePatch(kind, style.look))}
          onRemove={async (id) => (await remove(id)) || editor.say(TEXTS.removeFailed, { tone: 'fail' })}
        />
      )}
    </PanelSection>
  );
}

function KeepStyleRow({ saved, onSave }: { saved: boolean; onSave: () => void }) {
  return (
    <Button kind="quiet" title={TEXTS.addHint} off={saved && TEXTS.kept} onClick={onSave}>
      {saved ? TEXTS.isKept : TEXTS.keep}
    </Button>
  );
}

interface MyStylesGridProps {
  styles: readonly MyStyle[];
  activeId: string | null;
  onAdd: () => void;
  onPick: (style: MyStyle) => void;
  onRemove: (id: string) => void;
}

function MyStylesGrid({ styles, activeId, onAdd, onPick, onRemove }: MyStylesGridProps) {
  const [armedId, setArmedId] = useState<string | null>(null);
  const hints = [
    activeId ? TEXTS.kept : TEXTS.addHint,
    styles.length >= MAX_STYLES && TEXTS.full(MAX_STYLES),
  ];
  return (
    <ul className={classes(looks.grid, css.grid)}>
      <li>
        <button
          type="button"
          className={looks.card}
          disabled={activeId !== null}
          title={hints.filter(Boolean).join(' · ')}
          onClick={onAdd}
        >
          <span className={looks.picture}>
            <span className={css.plus}>
              <Plus size={18} />
            </span>
          </span>
          <span className={looks.name}>{TEXTS.add}</span>
        </button>
      </li>
      {styles.map((style) => (
        <li key={style.id} onPointerLeave={() => setArmedId(null)}>
          <button
            type="button"
            className={looks.card}
            aria-pressed={style.id === activeId}
            onClick={() => onPick(style)}
          >
            <span className={looks.picture}>
              <StyleShot {...style} />
            </span>
            <span className={looks.name}>{style.name}</span>
          </button>
          <button
            type="button"
            className={css.remove}
            aria-label={`${style.name} ${TEXTS.remove}`}
            aria-pressed={style.id === armedId}
            onClick={() => (style.id === armedId ? onRemove(style.id) : setArmedId(style.id))}
          >
            {style.id === armedId ? TEXTS.sure : TEXTS.remove}
          </button>
        </li>
      ))}
    </ul>
  );
}

/** A style that was saved while its text wasn't visible has no picture, so only its colour is shown. */
function StyleShot({ thumb, look }: MyStyle) {
  const color = faceOf((look.line1Color ?? look.captionColor ?? 'white') as Color);
  return (
    <span className={css.shot} style={{ color }} aria-hidden>
      {thumb ? <img src={thumb} alt="" draggable={false} /> : TEXTS.sample}
    </span>
  );
}
