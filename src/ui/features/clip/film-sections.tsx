import { RotateCcw, RotateCw } from 'lucide-react';
import { segmentMirrored, turnedRight } from '#shared/orientation.ts';
import { openClipId, setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { editor, pickedIn, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Segmented, Switch } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import styles from './clip.module.css';
import { FILM_TEXTS, TURN_TEXTS } from './ko-clip.ts';

export function TurnSection() {
  const design = useDesign();
  const { rotate = 0, mirror } = design;
  const cut = useEditor((state) => state.clip?.segments.find(({ id }) => id === pickedIn(state, 'cut')));
  const turn = (degrees: number) =>
    editor.dispatch({ type: 'set-rotate', clipId: openClipId(), rotate: turnedRight(design, degrees) });
  const flip = (on: boolean, segmentId?: string) =>
    editor.dispatch({ type: 'set-mirror', clipId: openClipId(), segmentId, mirror: on });
  return (
    <PanelSection title={TURN_TEXTS.title} aside={rotate !== 0 && TURN_TEXTS.degrees(rotate)}>
      <div className={styles.pair}>
        <Button icon={<RotateCcw size={15} />} onClick={() => turn(270)}>
          {TURN_TEXTS.left}
        </Button>
        <Button icon={<RotateCw size={15} />} onClick={() => turn(90)}>
          {TURN_TEXTS.right}
        </Button>
      </div>
      <FieldRow label={TURN_TEXTS.mirror}>
        <Switch label={TURN_TEXTS.mirror} on={mirror === true} onToggle={(on) => flip(on)} />
      </FieldRow>
      {cut && (
        <FieldRow label={TURN_TEXTS.mirrorCut}>
          <Switch
            label={TURN_TEXTS.mirrorCut}
            on={segmentMirrored(cut.mirror, mirror)}
            onToggle={(on) => flip(on, cut.id)}
          />
        </FieldRow>
      )}
    </PanelSection>
  );
}

export function EndFadeSection() {
  const { endFade } = useDesign();
  return (
    <PanelSection
      title={FILM_TEXTS.endFade}
      on={endFade !== false}
      onToggle={(on) => setDesign({ endFade: on ? null : false })}
    />
  );
}

export function FilmQuality() {
  const { renderQuality = 'fhd', videoFidelity = 'standard' } = useDesign();
  return (
    <div className={styles.quality}>
      <LookRow label={FILM_TEXTS.size}>
        <Segmented
          label={FILM_TEXTS.size}
          value={renderQuality}
          choices={FILM_TEXTS.sizes}
          onChange={(value) => setDesign({ renderQuality: value })}
        />
      </LookRow>
      <LookRow label={FILM_TEXTS.fidelity}>
        <Segmented
          label={FILM_TEXTS.fidelity}
          value={videoFidelity}
          choices={FILM_TEXTS.fidelities}
          onChange={(value) => setDesign({ videoFidelity: value })}
        />
      </LookRow>
    </div>
  );
}
