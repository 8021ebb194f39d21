import { CircleCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import { LEFT_OUT_LINES } from '#exports/timelines/left-out.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { useTimingWait } from '#ui/editor/timing/use-timing-wait.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './capcut.module.css';
import { type CapcutFlow, type CapcutState, capcutLine, createCapcutFlow } from './capcut-flow.ts';
import { CAPCUT_REASONS, CAPCUT_STEPS, type CapcutStep, CAPCUT_TEXTS as TEXTS } from './ko-capcut.ts';

interface Shown {
  state: CapcutState;
  flow: CapcutFlow;
}

export function CapcutDialog({ onClose }: { onClose(): void }) {
  const [flow] = useState(() =>
    createCapcutFlow({
      shorts: qxDesktop!.shorts,
      payload: makeJobs.readyPayload,
      sourceName: () => editor.get().project.source?.name,
      isScratchAi: () => editor.get().project.source?.scratch?.ai === true,
    }),
  );
  useEffect(() => flow.close, [flow]);
  const state = useStore(flow, (shown) => shown.state);
  return (
    <Dialog
      title={TEXTS.title}
      wide
      onClose={onClose}
      actions={<Actions state={state} flow={flow} onClose={onClose} />}
    >
      <div className={styles.body}>
        <Body state={state} flow={flow} />
      </div>
    </Dialog>
  );
}

function Body({ state, flow }: Shown) {
  const waitsFor = useTimingWait();
  // The first sentence of a message describes the state, the second says what to do.
  const [title = '', next] = (capcutLine(state) ?? '').split(/(?<=요)\. /);
  const done = <CircleCheck size={24} className={styles.done} />;
  switch (state.kind) {
    case 'guide':
      return (
        <>
          <p>{TEXTS.lead}</p>
          <ol className={styles.guide}>
            {TEXTS.guide.map((step) => (
              <li key={step}>{step}</li>
            ))}
          </ol>
          <small>{TEXTS.otherWay}</small>
        </>
      );
    case 'list':
      return (
        <>
          <p>{TEXTS.list}</p>
          <div className={styles.projects} role="radiogroup" aria-label={TEXTS.list}>
            {state.projects.map(({ folder, name, modifiedAt }) => (
              <label key={folder}>
                <input
                  type="radio"
                  name="project"
                  checked={folder === state.picked}
                  onChange={() => flow.pick(folder)}
                />
                <strong>{name}</strong>
                <time>
                  {new Date(modifiedAt).toLocaleString('ko', { dateStyle: 'long', timeStyle: 'short' })}
                </time>
              </label>
            ))}
          </div>
        </>
      );
    case 'finding':
      return <PanelState kind="loading" title={title} />;
    case 'filling':
      return <PanelState kind="loading" title={title} text={waitsFor} />;
    case 'video':
      return <PanelState kind="busy" title={title} text={waitsFor} percent={state.percent} />;
    case 'blocked':
    case 'failed':
      return (
        <>
          <PanelState kind={state.kind === 'failed' ? 'failed' : 'off'} title={title} text={next} />
          {state.version && <small>{TEXTS.version(state.version)}</small>}
        </>
      );
    case 'done':
      return (
        <>
          <PanelState
            kind="empty"
            icon={done}
            title={title}
            text={`${TEXTS.counts(state.result.counts)} — ${next}`}
          />
          <small>
            {TEXTS.leftOut}:{' '}
            {state.result.leftOut
              .filter((key) => key !== 'mosaic')
              .map((key) => LEFT_OUT_LINES[key])
              .join(', ')}
          </small>
          {state.result.leftOut.includes('mosaic') && <p>{LEFT_OUT_LINES.mosaic}</p>}
        </>
      );
    case 'videoDone':
      return (
        <>
          <PanelState kind="empty" icon={done} title={title} text={next} />
          {state.result.captionsPath && <small>{TEXTS.importCaptions}</small>}
        </>
      );
  }
}

function Actions({ state, flow, onClose }: Shown & { onClose(): void }) {
  const steps = { pickRoot: () => flow.find(true), retry: () => flow.find(), video: flow.makeCapcutVideo };
  const capcutNextButton = (step: CapcutStep, kind: 'main' | 'plain') => (
    <Button
      key={step}
      kind={kind}
      autoFocus={kind === 'main'}
      data-capcut-act={CAPCUT_STEPS[step].act}
      onClick={() => void steps[step]()}
    >
      {CAPCUT_STEPS[step].label}
    </Button>
  );
  const showButton = (label: string, path?: string) =>
    path && <Button onClick={() => pressed(qxDesktop!.shorts.capcutShow(path), 'file')}>{label}</Button>;
  const main = (label: string, onClick: () => unknown) => (
    <Button kind="main" data-start autoFocus onClick={onClick}>
      {label}
    </Button>
  );
  const videoWay = capcutNextButton('video', 'plain');

  switch (state.kind) {
    case 'guide':
      return (
        <>
          {videoWay}
          {main(TEXTS.find, () => flow.find())}
        </>
      );
    case 'list':
      return (
        <>
          {videoWay}
          {main(TEXTS.fill, () => flow.fillCapcutDraft(state.projects, state.picked))}
        </>
      );
    case 'blocked':
    case 'failed': {
      const usual = CAPCUT_REASONS[state.reason].next;
      if (!usual) return null;
      const next = state.next ?? usual;
      return (
        <>
          {/* The user may have picked the wrong folder, so another one can be chosen. */}
          {state.reason === 'no-empty' && capcutNextButton('pickRoot', 'plain')}
          {next !== 'video' && videoWay}
          {capcutNextButton(next, 'main')}
        </>
      );
    }
    case 'done':
      return (
        <>
          {showButton(TEXTS.showReadme, state.result.readmePath)}
          {videoWay}
          {main(TEXTS.close, onClose)}
        </>
      );
    case 'videoDone':
      return (
        <>
          {showButton(TEXTS.showFolder, state.result.videoPath)}
          {main(TEXTS.close, onClose)}
        </>
      );
    default:
      return <span className={styles.noActions} />;
  }
}
