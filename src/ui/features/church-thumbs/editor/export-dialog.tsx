import { useEffect, useRef, useState } from 'react';
import { SIZE_LABELS, SIZES, type ThumbSize } from '#church/thumbs/thumb-limits.ts';
import { failed } from '#shared/answer.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { choicesOf, FieldRow, Segmented } from '#ui/kit/controls/fields.tsx';
import { Check, type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { answered, church } from '../core-calls.ts';
import { EDITOR, failureOf } from '../ko-thumbs.ts';
import { PIXELS } from '../paint/layout.ts';
import { createComposer, paintedCanvas, paintScene } from '../paint/painter.ts';
import { encoded } from '../paint/sprites.ts';
import type { ThumbDoc } from '../thumb-doc.ts';
import styles from './editor.module.css';
import type { Session } from './session.ts';

const FORMATS = { png: 'PNG', jpg: 'JPG' };
const JPEG_QUALITY = 0.92;
const SAMPLE_SCALE = 0.3;

async function saveFiles(doc: ThumbDoc, sizes: ThumbSize[], format: keyof typeof FORMATS) {
  const files = [];
  for (const size of sizes) {
    const scene = await createComposer()(doc, size);
    if (scene.lacksPicture) return failed('lacks-picture');
    const type = format === 'png' ? 'image/png' : 'image/jpeg';
    files.push({ size, bytes: await encoded(paintedCanvas(scene, doc, size), type, JPEG_QUALITY) });
  }
  return church().thumbSave({ title: doc.text.title.replaceAll('\n', ' '), format, files });
}

function Sample({ doc, size }: { doc: ThumbDoc; size: ThumbSize }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const { width, height } = PIXELS[size];
  useEffect(() => {
    const pen = canvas.current!.getContext('2d')!;
    pen.imageSmoothingQuality = 'high';
    void createComposer()(doc, size).then((scene) => paintScene(pen, scene, doc, size));
  }, [doc, size]);
  return <canvas ref={canvas} width={width * SAMPLE_SCALE} height={height * SAMPLE_SCALE} />;
}

export function ExportDialog({ session, onClose }: { session: Session; onClose: () => void }) {
  const [{ doc, size: shownSize }] = useState(session.store.get);
  const [sizes, setSizes] = useState([shownSize]);
  const [format, setFormat] = useState<keyof typeof FORMATS>('png');
  const [isBusy, setBusy] = useState(false);
  const [end, setEnd] = useState<(Outcome & { path?: string }) | null>(null);

  async function save() {
    setEnd(null);
    setBusy(true);
    const answer = await answered(saveFiles(doc, sizes, format));
    setBusy(false);
    setEnd(
      answer.ok ? { text: EDITOR.exported(answer.paths.length), path: answer.paths[0] } : failureOf(answer),
    );
    if (answer.ok) session.noteExport();
  }

  return (
    <Dialog
      title={EDITOR.export}
      wide
      onClose={onClose}
      actions={
        <>
          {end?.path && (
            <Button onClick={() => pressed(church().thumbReveal({ path: end.path! }), 'file')}>
              {EDITOR.reveal}
            </Button>
          )}
          {/* Placed last, so that it doesn't move when the other button appears. */}
          <Button kind="main" busy={isBusy} off={sizes.length === 0 && EDITOR.needsSize} onClick={save}>
            {EDITOR.save}
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <p>{EDITOR.exportHint}</p>
        <div className={styles.samples}>
          {SIZES.map((size) => (
            <div key={size}>
              <Sample doc={doc} size={size} />
              <Check
                checked={sizes.includes(size)}
                onChange={(on) =>
                  setSizes(SIZES.filter((each) => (each === size ? on : sizes.includes(each))))
                }
              >
                {SIZE_LABELS[size]}
              </Check>
              <small className="figures">{`${PIXELS[size].width}×${PIXELS[size].height}`}</small>
            </div>
          ))}
        </div>
        <FieldRow label={EDITOR.format}>
          <Segmented label={EDITOR.format} value={format} choices={choicesOf(FORMATS)} onChange={setFormat} />
        </FieldRow>
        <OutcomeLine outcome={end} />
      </div>
    </Dialog>
  );
}
