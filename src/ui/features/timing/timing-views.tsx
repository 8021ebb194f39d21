import { timing } from '#ui/editor/timing/timing.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { CONFIRM, TIMING } from './ko-timing.ts';

type Progress = Parameters<typeof StatusRow>[0]['progress'];

export function TimingLine() {
  const { pass, percent, isStopped, failure } = useStore(timing, (state) => state);
  const row = (text: string, action: string, onClick: () => void, progress?: Progress) => (
    <StatusRow text={text} progress={progress}>
      <Button kind="quiet" onClick={onClick}>
        {action}
      </Button>
    </StatusRow>
  );
  if (isStopped) return row(TIMING.stopped, TIMING.resume, timing.resume);
  if (pass) {
    const label = TIMING.passes[pass];
    // After 100 percent, unclear parts are transcribed again, whose progress is unknown.
    const known = percent && percent < 100 ? percent : null;
    return row(known ? `${label} · ${known}%` : label, TIMING.stop, timing.stop, { label, percent: known });
  }
  return (
    failure &&
    row(TIMING.failed(failure.reason), failure.isFinal ? TIMING.close : TIMING.again, timing.resume)
  );
}

export function TimingConfirm() {
  const answer = (goesOn: boolean) => () => timing.get().question?.(goesOn);
  return (
    <Dialog
      title={CONFIRM.title}
      onClose={answer(false)}
      actions={
        <>
          <Button onClick={answer(false)}>{CONFIRM.cancel}</Button>
          <Button kind="main" onClick={answer(true)}>
            {CONFIRM.proceed}
          </Button>
        </>
      }
    >
      <p>{CONFIRM.body}</p>
    </Dialog>
  );
}
