import { Square, Trash2, Undo2, Video, Volume2, WandSparkles } from 'lucide-react';
import { useState } from 'react';
import { showsCards } from '#editing/scratch/made/template-motion.ts';
import { hasProductPhotos } from '#editing/scratch/plan/moving-scenes.ts';
import { factsOf } from '#editing/scratch/plan/picks.ts';
import { dropScene, setProductScene, setSceneLine } from '#editing/scratch/plan/plan-edits.ts';
import { LIMITS, MOVING_BY_LENGTH, SCENES_MIN, type ScenePreview } from '#editing/scratch/plan/planned.ts';
import { isChurch } from '#shared/edition.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import type { ScenePick } from '#shared/scratch/plan.ts';
import type { RunScene, ScratchRunRequest } from '#shared/scratch/run.ts';
import { listening } from '#ui/features/sound/listening.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { TextArea } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { filmPictures } from '../flow/as-filmed.ts';
import { backToEarlierPicture, cutPlan, editPlan, page, type Script } from '../flow/page-state.ts';
import { isPictureComing, listenScene, previewScene } from '../flow/scene-previews.ts';
import { PICK_NAMES, PLAN, ROLE_NAMES, SETTINGS } from '../ko-scratch.ts';
import { jpegUrl, MessageLine } from './parts.tsx';
import styles from './plan.module.css';
import { ScenePicture } from './scene-picture.tsx';

const NOTE_MAX = 100;

interface SceneProps {
  script: Script;
  run: ScratchRunRequest;
  index: number;
}

function pictureOf({ script: { planned, input }, run, index }: SceneProps): string | undefined {
  const { photo, clip, imageFrom, productScene } = run.scenes[index]!;
  const { preview } = run.scenes[imageFrom ?? index]!;
  // A video that was made from a picture is none that was drawn ahead.
  const shows = ({ scene, file }: ScenePreview) =>
    file === preview || (run.picks[index] === 'i2v' && scene === index && isMovie(file));
  const drawn = planned.previews?.find(shows)?.thumb;
  const frame = input.videos
    .find(({ path }) => path === clip?.path)
    ?.clips.find(({ start }) => start === clip?.start)?.frame;
  const shown = productScene ? run.productRefs?.[0] : photo;
  return jpegUrl(drawn ?? frame ?? input.photos.find(({ path }) => path === shown)?.base64);
}

function materialNote({ imageFrom, place, productScene }: RunScene, pick: ScenePick, index: number) {
  if (pick === 'i2v') return productScene ? PLAN.fromProduct : PLAN.fromPhoto;
  if (place) return PLAN.placed;
  return imageFrom !== undefined && imageFrom !== index && PLAN.reuses(imageFrom + 1);
}

function DrawAhead({ index, drawn, isDrawing }: { index: number; drawn: number; isDrawing: boolean }) {
  const [note, setNote] = useState('');
  const areComing = useStore(filmPictures, (state) => state.areComing);
  const draw = async () => (await previewScene(index, note)) && setNote('');
  return (
    <>
      <Button
        kind="quiet"
        icon={<WandSparkles size={15} />}
        busy={isDrawing}
        off={areComing && PLAN.picturesComing}
        onClick={draw}
      >
        {drawn > 0 ? PLAN.drawAgain : PLAN.draw}
      </Button>
      {drawn > 1 && (
        <Button kind="quiet" icon={<Undo2 size={15} />} onClick={() => backToEarlierPicture(index)}>
          {PLAN.backToPicture}
        </Button>
      )}
      {drawn > 0 && (
        <TextField
          label={PLAN.note(index + 1)}
          placeholder={PLAN.noteHint}
          maxLength={NOTE_MAX}
          disabled={isDrawing}
          value={note}
          onChange={setNote}
          onKeyDown={({ key, nativeEvent }) => key === 'Enter' && !nativeEvent.isComposing && void draw()}
        />
      )}
    </>
  );
}

function Listen({ run, index }: SceneProps) {
  const fetching = useStore(page, (state) => state.listening);
  const file = run.scenes[index]!.voicePreview?.file;
  const isPlaying = useStore(listening, ({ id }) => id === file);
  return (
    <Button
      kind="quiet"
      icon={isPlaying ? <Square size={15} /> : <Volume2 size={15} />}
      busy={fetching === index}
      off={fetching !== null && fetching !== index && SETTINGS.previewing}
      onClick={() => void listenScene(index)}
    >
      {isPlaying ? PLAN.stopListening : PLAN.listen}
    </Button>
  );
}

function ProductVideo({
  script: { planned, request, input, settings },
  run,
  index,
  busy,
}: SceneProps & { busy: string | false }) {
  const isOn = run.scenes[index]!.productScene === true;
  const isOffered =
    settings.i2vModel &&
    run.look === 'photo' &&
    hasProductPhotos(planned.plan, factsOf(request, input.photos));
  if (!isOffered || !(isOn || run.picks[index] === 'image')) return null;
  const most = MOVING_BY_LENGTH[request.seconds];
  const isFull = !isOn && run.picks.filter((pick) => pick === 'i2v' || pick === 'video').length >= most;
  return (
    <Button
      kind="quiet"
      icon={<Video size={15} />}
      pressed={isOn}
      off={busy || (isFull && PLAN.movingFull(most))}
      onClick={() => editPlan((before) => setProductScene(before, index, !isOn))}
    >
      {PLAN.productVideo}
    </Button>
  );
}

export function SceneCard(props: SceneProps & { busy: string | false }) {
  const { script, run, index, busy } = props;
  const { scenes } = script.planned.plan;
  const { text, role, card } = scenes[index]!;
  const [pick, entry] = [run.picks[index]!, run.scenes[index]!];
  const isDrawing = useStore(page, ({ drawing }) => drawing.includes(index));
  const isCardSeen = card && (pick === 'card' || showsCards(run.plan, card.kind));
  return (
    <li className={styles.scene}>
      <ScenePicture pick={pick} src={pictureOf(props)}>
        {isDrawing && <Spinner />}
      </ScenePicture>
      <div className={styles.about}>
        <b className="figures">{index + 1}</b>
        {role && <span>{ROLE_NAMES[role]}</span>}
        <Chip>{PICK_NAMES[pick]}</Chip>
        {isCardSeen && card.label && PLAN.cards[card.kind] && (
          <Chip tone="accent">{`${PLAN.cards[card.kind]} · ${card.label}`}</Chip>
        )}
        <small>{materialNote(entry, pick, index)}</small>
        <IconButton
          icon={<Trash2 size={15} />}
          label={PLAN.remove(index + 1)}
          off={busy || (scenes.length <= SCENES_MIN && PLAN.fewest)}
          onClick={() => cutPlan((before) => dropScene(before, index))}
        />
      </div>
      <TextArea
        label={PLAN.line(index + 1)}
        rows={1}
        maxLength={LIMITS.line}
        value={text}
        onChange={(typed) => editPlan((before) => setSceneLine(before, index, typed.replaceAll('\n', ' ')))}
      />
      {!isChurch() && (
        <div className={styles.tools}>
          <Listen {...props} />
          <ProductVideo {...props} />
          {entry.imageFrom === index && !entry.place && (
            <DrawAhead
              index={index}
              drawn={script.planned.previews?.filter(({ scene }) => scene === index).length ?? 0}
              isDrawing={isDrawing}
            />
          )}
          <MessageLine
            at={index}
            coming={!isDrawing && isPictureComing(script, index) && PLAN.comingPicture}
          />
        </div>
      )}
    </li>
  );
}
