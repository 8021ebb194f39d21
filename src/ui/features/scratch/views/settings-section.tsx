import {
  ArrowLeftRight,
  BookHeart,
  ChefHat,
  ListChecks,
  ListOrdered,
  type LucideIcon,
  MessageCircleQuestionMark,
  Newspaper,
  PackageOpen,
  Palette,
  PenLine,
  Plane,
  Shapes,
  ShoppingBag,
  Smartphone,
  Sparkles,
  Store,
  Trophy,
} from 'lucide-react';
import { missingNeeds } from '#editing/scratch/asking/input.ts';
import { SCRATCH_TEMPLATES } from '#editing/scratch/ko-templates.ts';
import { isChurch } from '#shared/edition.ts';
import { cardColorOf } from '#shared/scratch/cards.ts';
import { isVoiceId } from '#shared/scratch/ids.ts';
import { FIT_SECONDS, type FitSeconds } from '#shared/scratch/plan.ts';
import { GENDER_NAMES } from '#ui/features/narration/ko-narration.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Select } from '#ui/kit/controls/fields.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { askPlan, askQuestions, pickAnswer, shownQuestions, whyNoPlan } from '../flow/ask-plan.ts';
import { changeInput, page, wholeInput } from '../flow/page-state.ts';
import { runs } from '../flow/run-state.ts';
import { MESSAGES, SETTINGS } from '../ko-scratch.ts';
import { ItemFields, ProductFields } from './input-section.tsx';
import { MessageLine, Section, useScrollTo } from './parts.tsx';
import styles from './scratch.module.css';

const ICONS: Record<string, LucideIcon> = {
  summary: ListChecks,
  product: ShoppingBag,
  unboxing: PackageOpen,
  beauty: Sparkles,
  store: Store,
  app: Smartphone,
  'before-after': ArrowLeftRight,
  cooking: ChefHat,
  howto: ListOrdered,
  top5: Trophy,
  news: Newspaper,
  travel: Plane,
  story: BookHeart,
  cartoon: Palette,
  clay: Shapes,
};
const LENGTHS = FIT_SECONDS.map((seconds) => ({ value: String(seconds), label: SETTINGS.seconds(seconds) }));

const readVoices = () => qxDesktop!.shorts.tts.voices({ lang: 'ko' });

function Templates() {
  const chosen = useStore(page, (state) => state.template);
  return (
    <div className={styles.templates} role="radiogroup" aria-label={SETTINGS.template}>
      {SCRATCH_TEMPLATES.map((template) => {
        const { id, label, hint } = template;
        const Icon = ICONS[id] ?? Sparkles;
        return (
          // biome-ignore lint/a11y/useSemanticElements: a tile with a picture and two lines
          <button
            key={id}
            type="button"
            role="radio"
            aria-label={label}
            aria-checked={template === chosen}
            onClick={() => changeInput({ template })}
          >
            <i style={{ background: cardColorOf(id) }}>
              <Icon size={18} />
            </i>
            <strong>{label}</strong>
            <small>{hint}</small>
          </button>
        );
      })}
    </div>
  );
}

function VoicePick() {
  const voiceId = useStore(page, (state) => state.voiceId);
  const [list] = useAnswer(readVoices);
  const voices = (list?.voices ?? [])
    .filter(({ key }) => isVoiceId(key))
    .map(({ key, label, gender }) => ({
      value: key,
      label: [label, GENDER_NAMES[`${gender}`]].filter(Boolean).join(' · '),
    }));
  return (
    <Select
      label={SETTINGS.voice}
      value={voiceId ?? ''}
      choices={[{ value: '', label: SETTINGS.plainVoice }, ...voices]}
      onChange={(chosen) => page.set({ voiceId: chosen || undefined })}
    />
  );
}

/** `whyOff`: why no script can be written at all. */
export function SettingsSection({ whyOff }: { whyOff: string | false }) {
  const state = useStore(page, (each) => each);
  const isRunning = useStore(runs, ({ progress }) => progress !== null);
  const hasNextStep = useStore(runs, ({ paused, feels }) => paused?.hasRecord === true || feels !== null);
  const { template, seconds, asking, script, lostPlans } = state;
  const why = whyOff || whyNoPlan(state, isRunning);
  const whyNot = (own: typeof asking) => why || (asking && asking !== own && reasonText('busy'));
  const helpful = missingNeeds(template, wholeInput(state), 'helpful');
  const questions = shownQuestions(state);
  const ref = useScrollTo(state.questions.length, 'nearest');
  return (
    <Section ref={ref} title={SETTINGS.title}>
      <Templates />
      <ProductFields />
      {template.hasItems && <ItemFields />}
      {questions?.map(({ q, options, pick }, card) => (
        <div key={q} className={styles.question}>
          <span>{q}</span>
          <Segmented
            label={q}
            value={options[pick]!}
            choices={options.map((value) => ({ value, label: value }))}
            onChange={(option) => pickAnswer(card, options.indexOf(option))}
          />
        </div>
      ))}
      <div className={styles.actions}>
        <Segmented
          label={SETTINGS.length}
          value={String(seconds)}
          choices={LENGTHS}
          onChange={(chosen) => page.set({ seconds: Number(chosen) as FitSeconds })}
        />
        <VoicePick />
        <p className={styles.note}>{why ?? (helpful.length > 0 && SETTINGS.helpful(helpful))}</p>
        {!isChurch() && !questions && (
          <Button
            kind="quiet"
            size="large"
            icon={<MessageCircleQuestionMark size={16} />}
            title={SETTINGS.askHelp}
            off={whyNot('questions')}
            busy={asking === 'questions'}
            onClick={askQuestions}
          >
            {SETTINGS.ask}
          </Button>
        )}
        <Button
          kind={script || hasNextStep ? 'plain' : 'main'}
          size="large"
          icon={<PenLine size={16} />}
          off={whyNot('plan')}
          busy={asking === 'plan'}
          onClick={askPlan}
        >
          {script ? SETTINGS.planAgain : SETTINGS.plan}
        </Button>
      </div>
      <MessageLine at="settings" coming={!asking && lostPlans.length > 0 && MESSAGES.comingPlan} />
    </Section>
  );
}
