import { Film, ImagePlus, Undo2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Switch } from '#ui/kit/controls/fields.tsx';
import { FileField } from '#ui/kit/controls/file-field.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { EDITOR } from '../ko-thumbs.ts';
import { PictureView } from '../picture-view.tsx';
import { modelBytesDue } from '../pictures.ts';
import { withBackground, withEarlierBackground, withPhoto } from '../thumb-doc.ts';
import styles from './editor.module.css';
import { cutPerson, takeFile, withNewPhoto } from './photo-work.ts';
import type { Session } from './session.ts';
import { StillDialog } from './still-dialog.tsx';

const PICTURE_ENDINGS = ['.jpg', '.jpeg', '.png', '.webp', '.gif', '.avif', '.bmp'];

function FileButton({ label, onFile }: { label: string; onFile: (file: File) => Promise<void> }) {
  const input = useRef<HTMLInputElement>(null);
  const [isBusy, setBusy] = useState(false);
  return (
    <>
      <Button icon={<ImagePlus size={15} />} busy={isBusy} onClick={() => input.current!.click()}>
        {label}
      </Button>
      <FileField
        ref={input}
        title={label}
        endings={PICTURE_ENDINGS}
        onFiles={([file]) => {
          setBusy(true);
          void onFile(file!).finally(() => setBusy(false));
        }}
      />
    </>
  );
}

function CutoutRows({ session, photo }: { session: Session; photo: string }) {
  const { store, edit } = session;
  const cutout = useStore(store, ({ doc }) => doc.photos.cutout);
  const outline = useStore(store, ({ doc }) => doc.outline);
  const cutting = useStore(store, (state) => state.cutting);
  const [bytesDue, setBytesDue] = useAnswer(modelBytesDue);
  const toggle = async (on: boolean) => {
    if (!on) return edit((doc) => withPhoto(doc, photo));
    await cutPerson(session, photo);
    setBytesDue(await modelBytesDue());
  };
  const step = cutting && EDITOR.steps[cutting.phase];
  return (
    <>
      <FieldRow label={EDITOR.cutOut}>
        <Switch
          label={EDITOR.cutOut}
          on={Boolean(cutout || cutting)}
          disabled={Boolean(cutting)}
          onToggle={toggle}
        />
      </FieldRow>
      {step && <StatusRow text={step} progress={{ percent: cutting.percent, label: step }} />}
      {!step && !cutout && bytesDue ? <p>{EDITOR.modelDue(bytesDue)}</p> : null}
      {cutout && (
        <FieldRow label={EDITOR.outline}>
          <Switch
            label={EDITOR.outline}
            on={outline}
            onToggle={(on) => edit((doc) => ({ ...doc, outline: on }))}
          />
        </FieldRow>
      )}
    </>
  );
}

export function PhotoTab({ session }: { session: Session }) {
  const { store, edit } = session;
  const { photo, cutout, background, earlier } = useStore(store, ({ doc }) => doc.photos);
  const [isChoosingStill, setChoosingStill] = useState(false);
  return (
    <div>
      <PanelSection title={EDITOR.person}>
        <div className={styles.buttons}>
          <FileButton label={EDITOR.pickPhoto} onFile={(file) => takeFile(session, file, 'photo')} />
          <Button icon={<Film size={15} />} onClick={() => setChoosingStill(true)}>
            {EDITOR.fromProject}
          </Button>
        </div>
        {photo ? (
          <>
            <div className={styles.photo}>
              <span>
                <PictureView id={cutout ?? photo} />
              </span>
              <Button
                kind="quiet"
                onClick={() => edit((doc) => withBackground(withNewPhoto(doc, null), photo))}
              >
                {EDITOR.asBackground}
              </Button>
              <Button kind="quiet" onClick={() => edit((doc) => withNewPhoto(doc, null))}>
                {EDITOR.takeOut}
              </Button>
            </div>
            <CutoutRows session={session} photo={photo} />
          </>
        ) : (
          <p>{EDITOR.dropHint}</p>
        )}
      </PanelSection>
      <PanelSection title={EDITOR.background}>
        <div className={styles.buttons}>
          <FileButton label={EDITOR.pickBackground} onFile={(file) => takeFile(session, file, 'bg')} />
          {earlier.length > 0 && (
            <Button kind="quiet" icon={<Undo2 size={15} />} onClick={() => edit(withEarlierBackground)}>
              {EDITOR.earlierBackground}
            </Button>
          )}
        </div>
        {background ? (
          <div className={styles.photo}>
            <span>
              <PictureView id={background} />
            </span>
            <Button kind="quiet" onClick={() => edit((doc) => withBackground(doc, null))}>
              {EDITOR.takeOut}
            </Button>
          </div>
        ) : (
          <p>{EDITOR.backgroundHint}</p>
        )}
      </PanelSection>
      {isChoosingStill && (
        <StillDialog
          onStill={(id) => edit((doc) => withNewPhoto(doc, id))}
          onClose={() => setChoosingStill(false)}
        />
      )}
    </div>
  );
}
