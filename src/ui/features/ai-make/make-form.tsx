import { WandSparkles } from 'lucide-react';
import { useEffect } from 'react';
import type { AiFeatures } from '#ai/create/ai-features.ts';
import { AI_PROMPT_MAX, SFX_SECONDS } from '#shared/ai-kinds.ts';
import { COMMENT_TONES } from '#shared/copy-types.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { NumberInput, Segmented, Select, Slider, Switch } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine, TextArea } from '#ui/kit/controls/form.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './ai-make.module.css';
import {
  type AiDraft,
  aiMakeOptions,
  aspectChoices,
  type ForClip,
  musicSecondsOf,
  offeredKinds,
  settledOption,
  typedPrompt,
  videoModelChoices,
  videoModelOf,
} from './ai-request.ts';
import { aiMake, editDraft, readAiFeatures } from './ai-store.ts';
import { AI_TEXTS, ASPECT_NAMES, KINDS, LOOK_NAMES, OPTION_NAMES, TONE_NAMES } from './ko-ai-make.ts';
import { makeFromForm, stopWaiting } from './make-runner.ts';

interface ChoiceRowProps<Value extends string> {
  label: string;
  value: Value;
  values: readonly Value[];
  names: Record<Value, string>;
  onChange(value: Value): void;
}

function ChoiceRow<Value extends string>({ label, value, values, names, onChange }: ChoiceRowProps<Value>) {
  if (values.length < 2) return null;
  const choices = values.map((each) => ({ value: each, label: names[each] }));
  return (
    <LookRow label={label}>
      <Segmented label={label} value={value} choices={choices} onChange={onChange} />
    </LookRow>
  );
}

function Settings({ draft, features, clip }: { draft: AiDraft; features: AiFeatures; clip?: ForClip }) {
  const { kind } = draft;
  const option = settledOption(draft, features);
  return (
    <>
      {kind === 'video' && (
        <ChoiceRow
          label={AI_TEXTS.look}
          value={videoModelOf(features, draft.look)?.look ?? draft.look}
          values={videoModelChoices(features).map(({ look }) => look)}
          names={LOOK_NAMES}
          onChange={(look) => editDraft({ look })}
        />
      )}
      <ChoiceRow
        label={kind === 'image' ? AI_TEXTS.grade : AI_TEXTS.length}
        value={option}
        values={aiMakeOptions(kind, features, draft.look)}
        names={OPTION_NAMES}
        onChange={(chosen) => editDraft({ options: { ...draft.options, [kind]: chosen } })}
      />
      {kind === 'image' && (
        <ChoiceRow
          label={AI_TEXTS.aspect}
          value={draft.aspect}
          values={aspectChoices(option, features)}
          names={ASPECT_NAMES}
          onChange={(aspect) => editDraft({ aspect })}
        />
      )}
      {option === 'fit' && (
        <LookRow label={AI_TEXTS.length}>
          <NumberInput
            label={AI_TEXTS.length}
            value={musicSecondsOf(draft, clip?.seconds)}
            unit={AI_TEXTS.seconds}
            step={1}
            onSend={(musicSeconds) => editDraft({ musicSeconds })}
          />
        </LookRow>
      )}
      {option === 'custom' && (
        <LookRow label={`${draft.sfxSeconds}${AI_TEXTS.seconds}`}>
          <Slider
            label={AI_TEXTS.length}
            value={draft.sfxSeconds}
            {...SFX_SECONDS}
            step={0.5}
            onChange={(sfxSeconds) => editDraft({ sfxSeconds })}
          />
        </LookRow>
      )}
      {kind === 'music' && (
        <LookRow label={AI_TEXTS.vocals}>
          <Switch label={AI_TEXTS.vocals} on={draft.vocals} onToggle={(vocals) => editDraft({ vocals })} />
        </LookRow>
      )}
      {kind === 'comments' && (
        <LookRow label={AI_TEXTS.tone}>
          <Select
            label={AI_TEXTS.tone}
            value={draft.tone}
            choices={COMMENT_TONES.map((value) => ({ value, label: TONE_NAMES[value] }))}
            onChange={(tone) => editDraft({ tone })}
          />
        </LookRow>
      )}
    </>
  );
}

function Waiting() {
  const { run, features } = useStore(aiMake, (state) => state);
  const others = features?.pending.filter(({ jobId }) => jobId !== run?.jobId) ?? [];
  const jobId = run?.jobId;
  return (
    <>
      {run && (
        <p className={styles.waiting} role="status">
          <span>
            {run.status === 'queued' ? AI_TEXTS.queued : AI_TEXTS.making}
            {jobId && <small>{AI_TEXTS.takesLong}</small>}
          </span>
          {jobId && <Button onClick={() => stopWaiting(jobId)}>{AI_TEXTS.stopWaiting}</Button>}
        </p>
      )}
      {others.length > 0 && (
        <p className={styles.waiting} role="status">
          <Spinner />
          <span>{AI_TEXTS.coming(others.length)}</span>
        </p>
      )}
    </>
  );
}

export function MakeForm({ clip }: { clip?: ForClip }) {
  const { features, run, outcome, ...state } = useStore(aiMake, (each) => each);
  useEffect(() => void readAiFeatures(), []);
  if (!features) return <PanelState kind="loading" title={AI_TEXTS.loading} />;
  // Comments are added to a clip and aren't files, so they are offered only with an open clip.
  const kinds = offeredKinds(features).filter((each) => clip || each !== 'comments');
  const kind = kinds.find((each) => each === state.draft.kind) ?? kinds[0];
  if (!kind) {
    const action = { label: AI_TEXTS.retry, onClick: readAiFeatures };
    return <PanelState kind="off" title={AI_TEXTS.off} text={AI_TEXTS.offNext} action={action} />;
  }

  const chosen = { ...state.draft, kind };
  const draft = { ...chosen, prompt: typedPrompt(chosen, clip?.clipId) };
  const suggested = clip?.suggestions[kind] ?? '';
  return (
    <div className={styles.form}>
      <Segmented
        label={AI_TEXTS.kind}
        value={kind}
        choices={kinds.map((value) => ({ value, label: KINDS[value].name }))}
        onChange={(next) => editDraft({ kind: next })}
      />
      <TextArea
        label={AI_TEXTS.prompt}
        rows={3}
        maxLength={AI_PROMPT_MAX}
        placeholder={suggested ? AI_TEXTS.suggested(suggested) : `예: ${KINDS[kind].example}`}
        value={draft.prompt}
        onChange={(prompt) =>
          editDraft(kind === 'comments' ? { about: { clipId: clip!.clipId, prompt } } : { prompt })
        }
      />
      <Settings draft={draft} features={features} clip={clip} />
      <Button
        kind={clip ? 'plain' : 'main'}
        icon={<WandSparkles size={15} />}
        off={!draft.prompt.trim() && !suggested && AI_TEXTS.needsPrompt}
        busy={run !== null}
        onClick={() => makeFromForm(draft, features, clip)}
      >
        {AI_TEXTS.make(kind)}
      </Button>
      <Waiting />
      <OutcomeLine outcome={outcome} />
      <p className={styles.hint}>{AI_TEXTS.labelled}</p>
    </div>
  );
}
