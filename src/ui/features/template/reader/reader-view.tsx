import { Images, Link } from 'lucide-react';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { same } from '#shared/project/checks/fields.ts';
import type { Template } from '#shared/project/looks/templates.ts';
import { dataUrlOf, isReferenceImages, MAX_REFERENCE_IMAGES } from '#templates/reference/reference-images.ts';
import type { ReferenceAnswer, ReferenceRequest } from '#templates/requests.ts';
import { REFUSALS } from '#ui/account/ko-sign-in.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { FileField } from '#ui/kit/controls/file-field.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { READER } from '../ko-templates.ts';
import { reloadTemplates } from '../template-store.ts';
import { createTemplateLinkReader } from './link-reader.ts';
import styles from './reader.module.css';
import { referencePicture } from './reference-picture.ts';

const reader = createTemplateLinkReader();

async function read(request: ReferenceRequest): Promise<ReferenceAnswer> {
  const answer = await qxDesktop!.shorts.design.fromReference(request);
  if (answer.ok) await reloadTemplates();
  else if ((await answerRefusal(answer.reason)).next === 'retry') return read(request);
  return answer;
}

async function readPictures(files: readonly File[]): Promise<void> {
  const images = files.length <= MAX_REFERENCE_IMAGES && (await Promise.all(files.map(referencePicture)));
  if (!isReferenceImages(images)) return reader.fail('pictures');
  await reader.start(() => read({ kind: 'image', images }), dataUrlOf(images[0]!));
}

/** Whether the server can read looks from links. */
export function useCanRead(): boolean {
  const [canRead, setCanRead] = useState(false);
  useEffect(() => void qxDesktop!.shorts.design.supported().then(setCanRead, () => {}), []);
  return canRead;
}

interface ReaderViewProps {
  /** Identifies the screen or clip that receives the template. */
  place: string;
  takesPictures?: boolean;
  /** The look that the template would replace. If the user has changed it meanwhile, the template is only stored. */
  look?: unknown;
  onTemplate(template: Template): void;
}

export function ReaderView({ place, takesPictures, look, onTemplate }: ReaderViewProps) {
  const latest = useRef({ look, onTemplate });
  latest.current = { look, onTemplate };
  useEffect(
    () =>
      reader.enter(place, (template, before) => {
        if (same(before, latest.current.look)) latest.current.onTemplate(template);
      }),
    [place],
  );
  const link = useSyncExternalStore(reader.subscribe, reader.link);
  const isReading = useSyncExternalStore(reader.subscribe, reader.reading);
  const box = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: at the foot of a panel, each new line would stand below its edge
  useEffect(() => {
    if (box.current!.matches(':focus-within')) box.current!.scrollIntoView({ block: 'nearest' });
  }, [isReading]);
  const readLink = () =>
    link.trim() && reader.start(() => read({ kind: 'youtube', url: link }), undefined, look);
  return (
    <div ref={box} className={styles.reader}>
      <div className={styles.line}>
        <TextField
          label={READER.link}
          placeholder={READER.linkHint}
          icon={<Link size={15} />}
          value={link}
          onChange={reader.setLink}
          onKeyDown={(event) => event.key === 'Enter' && readLink()}
        />
        <Button off={isReading ? READER.reading : !link.trim() && READER.noLink} onClick={readLink}>
          {READER.read}
        </Button>
        {takesPictures && <PicturesButton isReading={isReading} />}
      </div>
      <Phase />
    </div>
  );
}

function PicturesButton({ isReading }: { isReading: boolean }) {
  const input = useRef<HTMLInputElement>(null);
  const isHeld = useFileDrop(readPictures);
  return (
    <>
      <Button
        icon={<Images size={15} />}
        title={READER.picturesHint}
        off={isReading && READER.reading}
        data-held={isHeld || undefined}
        onClick={() => input.current!.click()}
      >
        {READER.pictures}
      </Button>
      <FileField
        ref={input}
        title={READER.pickPictures}
        endings={['.jpg', '.jpeg', '.png', '.webp']}
        several
        onFiles={(files) => void readPictures(files)}
      />
    </>
  );
}

function Phase() {
  const phase = useSyncExternalStore(reader.subscribe, reader.phase);
  if (phase.kind === 'idle') return null;
  if (phase.kind === 'failed') {
    return (
      <p className={styles.failed} role="alert">
        {READER.failures[phase.reason] ?? REFUSALS[phase.reason] ?? READER.failures.unavailable}
      </p>
    );
  }
  return (
    <div className={styles.phase} role="status">
      {phase.preview && <img src={phase.preview} alt="" draggable={false} />}
      {phase.kind === 'reading' && <Spinner />}
      <div>
        <strong>{phase.kind === 'done' ? READER.done(phase.template.name) : READER.reading}</strong>
        {phase.kind === 'done' && [...new Set(phase.notes)].map((note) => <p key={note}>{note}</p>)}
      </div>
    </div>
  );
}
