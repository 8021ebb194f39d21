import { useEditor } from '#ui/editor/project/editor-store.ts';
import { Button, type ButtonProps } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { NARRATION_TEXTS } from './ko-narration.ts';
import { type JobPlace, narrating } from './narration-store.ts';

/** Shows that it is busy while its own job runs, and is disabled during others. */
export function JobButton({ job, off, ...button }: ButtonProps & { job: string }) {
  const busy = useStore(narrating, (state) => state.busy);
  return <Button {...button} busy={busy === job} off={busy && busy !== job ? NARRATION_TEXTS.busy : off} />;
}

export function JobOutcome({ place }: { place: JobPlace }) {
  const clipId = useEditor(({ clip }) => clip?.id);
  const told = useStore(narrating, (state) => state.told);
  const stopper = useStore(narrating, (state) => state.stopper);
  return (
    <>
      <OutcomeLine outcome={told?.clipId === clipId && told?.place === place ? told.outcome : null} />
      {stopper?.place === place && (
        <Button kind="quiet" onClick={stopper.stop}>
          {NARRATION_TEXTS.stop}
        </Button>
      )}
    </>
  );
}
