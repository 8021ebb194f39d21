import { ChevronDown, Lightbulb } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { type ChannelPlan, isPlanId, PLAN_NOTE_MAX } from '#channel/plans/plan-records.ts';
import { PLAN_EVIDENCE_MAX, PLAN_SEED_MAX } from '#channel/plans/plan-request.ts';
import { videoFacts } from '#ui/features/discover/video-cards.tsx';
import { dateText } from '#ui/features/home/home-lines.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { CopyButton } from '#ui/kit/controls/copy-button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { Check, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Chip, PanelState } from '#ui/kit/controls/panel.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { go } from '#ui/places/place.ts';
import { listItems } from './analysis-view.tsx';
import styles from './channel.module.css';
import {
  type ChannelState,
  channel,
  isPlanComing,
  makePlans,
  markMade,
  readPlans,
  referencesOf,
  removePlan,
  savePlanNote,
  setDraft,
} from './channel-store.ts';
import { PLANS } from './ko-my-channel.ts';

const LOOK_MS = 5000;

export function PlansTab({ state }: { state: ChannelState }) {
  useEffect(() => void readPlans(), []);
  const isComing = isPlanComing(state);
  useEffect(() => {
    const timer = isComing && setInterval(readPlans, LOOK_MS);
    return () => clearInterval(timer || undefined);
  }, [isComing]);
  return (
    <div className={styles.plans}>
      <PlanForm state={state} />
      <PlanList state={state} />
      {state.problem && (
        <Toast text={state.problem} tone="fail" onClose={() => channel.set({ problem: null })} />
      )}
    </div>
  );
}

function PlanForm({ state }: { state: ChannelState }) {
  const references = referencesOf(state);
  const picked = state.picked.filter((id) => references.some((video) => video.id === id));
  const pick = (id: string, isOn: boolean) =>
    channel.set({ picked: isOn ? [...picked, id] : picked.filter((other) => other !== id) });
  return (
    <section className={styles.form}>
      <h3>
        {PLANS.references}{' '}
        <small className="figures">{PLANS.pickedCount(picked.length, PLAN_EVIDENCE_MAX)}</small>
      </h3>
      {references.length === 0 ? (
        <>
          <p>{PLANS.noReferences}</p>
          <Button onClick={() => go({ screen: 'discover' })}>{PLANS.toDiscover}</Button>
        </>
      ) : (
        <ul className={styles.references}>
          {references.map((video) => (
            <li key={video.id} title={video.title}>
              <Check
                checked={picked.includes(video.id)}
                disabled={!picked.includes(video.id) && picked.length >= PLAN_EVIDENCE_MAX}
                onChange={(isOn) => pick(video.id, isOn)}
              >
                {video.title}
                <small>{videoFacts({ ...video, channelTitle: PLANS.sources[video.source] })}</small>
              </Check>
            </li>
          ))}
        </ul>
      )}
      <TextField
        label={PLANS.seed}
        placeholder={PLANS.seedHint}
        maxLength={PLAN_SEED_MAX}
        value={state.seed}
        onChange={(seed) => channel.set({ seed })}
      />
      <Check checked={state.withScript} onChange={(withScript) => channel.set({ withScript })}>
        {PLANS.withScript}
      </Check>
      <Button
        kind="main"
        busy={state.isMaking}
        off={picked.length === 0 && PLANS.needPick}
        onClick={makePlans}
      >
        {PLANS.make}
      </Button>
      <OutcomeLine outcome={state.planNote} />
    </section>
  );
}

function PlanList({ state: { list, unsaved, open, drafts } }: { state: ChannelState }) {
  const head = useRef<HTMLHeadingElement>(null);
  const plans = [...unsaved, ...(list?.ok ? list.items : [])];

  const remove = async (index: number) => {
    const neighbour = plans[index + 1] ?? plans[index - 1];
    if (!(await removePlan(plans[index]!.id))) return;
    const row = neighbour && document.querySelector<HTMLElement>(`[data-plan="${neighbour.id}"]`);
    (row ?? head.current)?.focus({ preventScroll: true });
  };

  const listState = () => {
    if (!list) return <PanelState kind="loading" title={PLANS.loading} />;
    if (!list.ok)
      return (
        <PanelState
          kind="failed"
          title={PLANS.unreadable}
          action={{ label: PLANS.retry, onClick: readPlans }}
        />
      );
    if (list.corrupt) return <PanelState kind="failed" title={PLANS.broken} />;
    const icon = <Lightbulb size={22} />;
    return (
      plans.length === 0 && <PanelState kind="empty" icon={icon} title={PLANS.empty} text={PLANS.emptyNext} />
    );
  };

  return (
    <section className={styles.list}>
      <h3 ref={head} tabIndex={-1}>
        {PLANS.list}
      </h3>
      {plans.map((plan, index) => (
        <article key={plan.id}>
          <button
            type="button"
            aria-expanded={open === plan.id}
            data-plan={plan.id}
            onClick={() => channel.set({ open: open === plan.id ? null : plan.id })}
          >
            <strong>{plan.topic}</strong>
            {!isPlanId(plan.id) && <Chip tone="warn">{PLANS.unsaved}</Chip>}
            {plan.madeAt && <Chip tone="ok">{PLANS.made}</Chip>}
            {dateText(plan.createdAt, new Date())}
            <ChevronDown size={16} />
          </button>
          {open === plan.id && (
            <PlanBrief plan={plan} draft={drafts[plan.id]} onRemove={() => remove(index)} />
          )}
        </article>
      ))}
      {listState()}
    </section>
  );
}

function briefRows({ titles, hook, outline, script }: ChannelPlan) {
  const rows = [
    { name: PLANS.titles, lines: titles },
    { name: PLANS.hook, lines: hook },
    { name: PLANS.outline, lines: outline.map((line, index) => `${index + 1}. ${line}`) },
  ];
  return script ? [...rows, { name: PLANS.script, lines: script }] : rows;
}

function PlanBrief({ plan, draft, onRemove }: { plan: ChannelPlan; draft?: string; onRemove(): void }) {
  const [armed, setArmed] = useArmed('[data-plan-remove]');
  const rows = briefRows(plan);
  const text = [plan.topic, ...rows.map(({ name, lines }) => [`[${name}]`, ...lines].join('\n'))].join(
    '\n\n',
  );
  const evidence = plan.evidence.map((video) =>
    video.expired ? PLANS.expired : [video.title, videoFacts(video)].filter(Boolean).join(' · '),
  );
  const isStored = isPlanId(plan.id);
  const pressRemove = () => {
    setArmed(armed ? null : plan.id);
    if (armed) onRemove();
  };
  return (
    <div className={styles.brief}>
      <p>{plan.angle}</p>
      <dl>
        {[...rows, { name: PLANS.evidence, lines: evidence }].map(({ name, lines }) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>
              <ul>{listItems(lines, (line) => line)}</ul>
            </dd>
          </div>
        ))}
      </dl>
      {isStored && (
        <TextField
          label={PLANS.note}
          placeholder={PLANS.note}
          maxLength={PLAN_NOTE_MAX}
          value={draft ?? plan.note}
          onChange={(typed) => setDraft(plan.id, typed)}
          onBlur={() => savePlanNote(plan)}
          onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && savePlanNote(plan)}
        />
      )}
      <footer>
        <CopyButton text={text}>{PLANS.copy}</CopyButton>
        {isStored && (
          <>
            <Check checked={plan.madeAt !== null} onChange={(on) => markMade(plan.id, on)}>
              {PLANS.made}
            </Check>
            <Button kind={armed ? 'danger' : 'quiet'} data-plan-remove onClick={pressRemove}>
              {armed ? PLANS.sure : PLANS.remove}
            </Button>
          </>
        )}
      </footer>
    </div>
  );
}
