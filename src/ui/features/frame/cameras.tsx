// Additional cameras of the same scene, and the camera that a cut shows. The sound always comes from the source.
import { Plus, X } from 'lucide-react';
import { showsCut } from '#render/cameras/angle-cover.ts';
import { clamp } from '#shared/numbers.ts';
import { MAX_ANGLE_OFFSET_SECONDS, MIN_CONFIDENCE } from '#shared/project/editor-limits.ts';
import type { CameraAngle, Segment } from '#shared/project/project-types.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { FieldRow, NumberInput } from '#ui/kit/controls/fields.tsx';
import { Chip, PanelSection } from '#ui/kit/controls/panel.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { rejectionText } from '#ui/kit/words/ko-reasons.ts';
import { actions } from './faces/open-actions.ts';
import styles from './frame.module.css';
import { ANGLE_FAILURES, ANGLE_TEXTS as TEXTS } from './ko-frame.ts';

/** The source is camera 1, so these begin with 2. */
const nameAt = (index: number) => TEXTS.camera(index + 2);
const anglesNow = () => editor.get().project.angles ?? [];

/** Copying a long video takes a while and continues when the tab is closed. */
const adding = createStore({ isBusy: false });

async function addCamera(): Promise<void> {
  const projectId = editor.get().project.id;
  const fail = (text: string | null | undefined) => editor.say(text ?? TEXTS.failed, { tone: 'fail' });
  adding.set({ isBusy: true });
  try {
    const answer = await qxDesktop!.shorts.angles.add({ projectId });
    if ('canceled' in answer) return;
    if (!answer.ok) return fail(ANGLE_FAILURES[answer.reason]);
    const placed = await changeProject(projectId, ({ angles = [] }) => [
      { type: 'set-camera-angles', angles: [...angles, answer.angle] },
    ]);
    const isOpen = editor.get().project.id === projectId;
    if (placed !== 'placed' || (isOpen && !anglesNow().some(({ id }) => id === answer.angle.id)))
      return fail(null);
    if (isOpen) editor.say(answer.synced ? TEXTS.added : answer.unsure ? TEXTS.unsure : TEXTS.notSynced);
  } catch (error) {
    fail(rejectionText(error, TEXTS.failed));
  } finally {
    adding.set({ isBusy: false });
  }
}

/** Sets an offset by hand. It has no confidence value. */
function setOffset(id: string, seconds: number): void {
  const offset = clamp(seconds, -MAX_ANGLE_OFFSET_SECONDS, MAX_ANGLE_OFFSET_SECONDS);
  const angles = anglesNow().map((angle) => {
    const { confidence, ...byHand } = angle;
    return angle.id === id ? { ...byHand, offset } : angle;
  });
  editor.dispatchCoalesced({ type: 'set-camera-angles', angles }, `camera-offset:${id}`);
}

function removeCamera(id: string): void {
  editor.dispatch({ type: 'set-camera-angles', angles: anglesNow().filter((angle) => angle.id !== id) });
  editor.say(TEXTS.removed, { undo: true });
}

/** A clip that follows faces then needs those of the new picture. */
function showCamera(cut: Segment, angle: string | null): void {
  const { id: clipId, design } = editor.get().clip!;
  editor.dispatch({ type: 'set-segment-angles', clipId, angles: { [cut.id]: angle } });
  const hidden = (design.layers ?? [])
    .flatMap((layer) => (layer.kind === 'blur' && layer.hides) || [])
    .filter(({ start, end }) => start < cut.sourceEnd && end > cut.sourceStart);
  if (hidden.length > 0 && !hidden.some((place) => (place.angle ?? null) === angle))
    editor.say(TEXTS.uncovered);
  if (design.faceFollow) void actions.setFaceFollow(design.faceFollow);
}

export function Cameras({ cut }: { cut: Segment }) {
  const angles = useEditor(({ project }) => project.angles) ?? [];
  const isBusy = useStore(adding, (state) => state.isBusy);
  return (
    <>
      <PanelSection title={TEXTS.cameras}>
        {angles.length === 0 && <p className={styles.cameraNote}>{TEXTS.about}</p>}
        {angles.map((angle, index) => (
          <CameraRow key={angle.id} angle={angle} name={nameAt(index)} />
        ))}
        <Button icon={<Plus size={15} />} busy={isBusy} onClick={addCamera}>
          {TEXTS.add}
        </Button>
      </PanelSection>
      {angles.length > 0 && <CutAnglePicker cut={cut} angles={angles} />}
    </>
  );
}

function CameraRow({
  angle: { id, name: file, offset, confidence },
  name,
}: {
  angle: CameraAngle;
  name: string;
}) {
  const isOff = confidence !== undefined && confidence < MIN_CONFIDENCE;
  return (
    <div className={styles.camera}>
      <div>
        <strong>{name}</strong>
        <span title={file}>{file}</span>
        <Chip tone={isOff ? 'warn' : 'ok'}>
          {isOff ? TEXTS.outOfStep : confidence === undefined ? TEXTS.byHand : TEXTS.inStep}
        </Chip>
        <IconButton label={TEXTS.remove(name)} icon={<X size={14} />} onClick={() => removeCamera(id)} />
      </div>
      <FieldRow label={TEXTS.offset}>
        <NumberInput
          label={`${name} ${TEXTS.offset}`}
          value={offset}
          unit="초"
          step={0.01}
          onSend={(seconds) => setOffset(id, seconds)}
        />
      </FieldRow>
      {isOff && <p className={styles.cameraNote}>{TEXTS.offsetHelp}</p>}
    </div>
  );
}

function CutAnglePicker({ cut, angles }: { cut: Segment; angles: readonly CameraAngle[] }) {
  const misses = (angle: CameraAngle) => !showsCut(angle, cut);
  const chip = (angle: CameraAngle | null, label: string) => (
    <Button
      key={label}
      title={angle?.name}
      pressed={cut.angle === angle?.id}
      off={angle && misses(angle) && TEXTS.misses}
      onClick={() => showCamera(cut, angle?.id ?? null)}
    >
      {label}
    </Button>
  );
  return (
    <PanelSection title={TEXTS.title}>
      <div className={styles.chips}>
        {chip(null, TEXTS.source)}
        {angles.map((angle, index) => chip(angle, nameAt(index)))}
      </div>
      {angles.some((angle) => angle.id === cut.angle && misses(angle)) && (
        <p className={styles.cameraNote}>{TEXTS.showsSource}</p>
      )}
    </PanelSection>
  );
}
