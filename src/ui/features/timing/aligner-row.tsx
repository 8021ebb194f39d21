// The model for exact word times, in the tab 자막. It is large, so it is downloaded only on request.
import { Download, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { AlignState } from '#captions/align/requests.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { ALIGNER } from './ko-timing.ts';

const aligner = () => qxDesktop!.shorts.precisionAlign;

function usePrecisionAlignState(): AlignState | null {
  const [state, setState] = useState<AlignState | null>(null);
  useEffect(() => {
    aligner()
      .getState()
      .then((first) => setState((pushed) => pushed ?? first))
      .catch(() => {});
    return aligner().onState(setState);
  }, []);
  return state;
}

export function AlignerRow() {
  const state = usePrecisionAlignState();
  if (!state) return null;
  return (
    <PanelSection title={ALIGNER.title} aside={!state.lacks && state.manifest.displaySize}>
      {state.lacks ? <p>{ALIGNER.lacks[state.lacks]}</p> : <Model {...state} />}
    </PanelSection>
  );
}

function Model({ model, download, lastError }: AlignState) {
  if (download) {
    const percent = Math.min(100, Math.floor((download.receivedBytes / download.totalBytes) * 100));
    return (
      <>
        <p className="figures" role="status">
          {percent < 100 ? `${ALIGNER.downloading} · ${percent}%` : ALIGNER.checking}
        </p>
        <ProgressBar percent={percent} label={ALIGNER.downloading} />
        <Button onClick={() => void aligner().cancelDownload()}>{ALIGNER.stop}</Button>
      </>
    );
  }
  if (model.status === 'ready') {
    return (
      <>
        <p>{ALIGNER.ready}</p>
        <Remove />
      </>
    );
  }
  // A failed alignment is shown below the stage instead.
  const failure = lastError && lastError !== 'align-failed' ? ALIGNER.failed(lastError) : null;
  return (
    <>
      <p>{ALIGNER.offer}</p>
      <Button icon={<Download size={15} />} onClick={() => void aligner().download()}>
        {model.partBytes > 0 ? ALIGNER.goOn(sizeText(model.partBytes)) : ALIGNER.download}
      </Button>
      {model.partBytes > 0 && <Remove />}
      <OutcomeLine outcome={failure ? { text: failure, failed: true } : null} />
    </>
  );
}

function Remove() {
  const [armed, setArmed] = useArmed('[data-remove-aligner]');
  const [hasFailed, setFailed] = useState(false);
  const press = async () => {
    setArmed(armed ? null : 'model');
    if (armed)
      setFailed(
        !(await aligner()
          .deleteModel()
          .catch(() => false)),
      );
  };
  return (
    <>
      <Button
        data-remove-aligner
        kind={armed ? 'danger' : 'quiet'}
        icon={<Trash2 size={15} />}
        onClick={press}
      >
        {armed ? ALIGNER.reallyRemove : ALIGNER.remove}
      </Button>
      <OutcomeLine outcome={hasFailed ? { text: ALIGNER.notRemoved, failed: true } : null} />
    </>
  );
}
