import { Sparkles } from 'lucide-react';
import { copyTextOf } from '#editing/copy/copy-requests.ts';
import { isSameTitle, type ThumbnailProposal, type TitleProposal } from '#editing/copy/copy-results.ts';
import { playedFromJoined } from '#shared/clocks.ts';
import {
  MAX_COPY_INSTRUCTION,
  TEXT_FREQUENCIES,
  TEXT_TONES,
  type TextFrequency,
  type TextTone,
  TITLE_CONCEPTS,
  type TitleConcept,
} from '#shared/copy-types.ts';
import { withLatest } from '#shared/earlier.ts';
import { cutSpans, outputTimeAt } from '#shared/project/cuts/cut-times.ts';
import { clipSpeed } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { useDesign } from '#ui/editor/looks/edit-look.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { PRESET_NAMES } from '#ui/features/elements/ko-elements.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Select, TextField } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore, type Store, useStore } from '#ui/kit/state/store.ts';
import type { Written } from './ask-copy.ts';
import styles from './copy.module.css';
import {
  putHook,
  suggestHook,
  suggestThumbnailTexts,
  suggestTitles,
  takeTitle,
  writeTexts,
} from './copy-actions.ts';
import { CONCEPT_NAMES, FREQUENCY_NAMES, COPY_TEXTS as TEXTS } from './ko-copy.ts';

const SPARK = <Sparkles size={15} />;
const CONCEPTS = [
  { value: 'any' as const, label: TEXTS.any },
  ...TITLE_CONCEPTS.map((value) => ({ value, label: CONCEPT_NAMES[value] })),
];
const TONES = TEXT_TONES.map((value) => ({
  value,
  label: value === 'auto' ? TEXTS.any : PRESET_NAMES[value],
}));
const FREQUENCIES = TEXT_FREQUENCIES.map((value) => ({ value, label: FREQUENCY_NAMES[value] }));

interface Asking<Item> {
  isBusy?: boolean;
  /** What all presses for this script have brought, the latest first. */
  items?: readonly Item[];
  script?: string;
  failure?: string;
}

interface Answers<Item> extends Store<Record<string, Asking<Item>>> {
  /** Where the answers are kept for the next start. */
  key?: string;
}

/** Responses by clip id. They outlive the panel, so that switching tabs doesn't lose them. */
function newAnswers<Item>(key?: string): Answers<Item> {
  return { ...createStore(key ? readAnswers<Asking<Item>>(key) : {}), key };
}
const ANSWERS = {
  titles: newAnswers<TitleProposal>('copy-titles'),
  hook: newAnswers<string>('copy-hook'),
  thumbnails: newAnswers<ThumbnailProposal>('copy-thumbnails'),
  texts: newAnswers<number>(),
};

const WISHES_KEY = 'copy-wishes';
/**
 * What the user has asked for. It outlives the panel and the application as the answers do, since one that was lost comes
 * only to the same wish.
 */
const wishes = createStore({
  concept: 'any' as TitleConcept | 'any',
  titles: '',
  tone: 'auto' as TextTone,
  frequency: 'some' as TextFrequency,
  texts: '',
  ...asRecord(readKept(WISHES_KEY)),
});
wishes.subscribe(() => writeKept(WISHES_KEY, wishes.get()));

/**
 * The request for the open clip. Another press only adds to its earlier answers, because they are paid for. Those to another
 * script may tell an old price, so they go.
 */
function useAsking<Item>(answers: Answers<Item>) {
  const clip = useClip();
  const { id } = clip;
  const { isBusy, items = [], failure } = useStore(answers, (byClip) => byClip[id]) ?? {};
  const change = (next: Asking<Item>) => {
    const { items: last, script } = answers.get()[id] ?? {};
    answers.set({ [id]: { items: last, script, ...next } });
  };
  return {
    isBusy,
    items,
    outcome: failure ? { text: failure, failed: true } : null,
    async follow(asked: Promise<Written<Item | Item[]>>) {
      change({ isBusy: true });
      const written = await asked;
      if ('failure' in written) return change({ failure: written.failure });
      const script = copyTextOf(clip);
      const last = answers.get()[id];
      const latest = [written.value].flat() as Item[];
      const now = { items: withLatest(latest, last?.script === script ? last.items : []), script };
      change(now);
      if (!answers.key) return;
      keepAnswer(answers.key, id, now);
      written.noteSaved?.();
    },
  };
}

function WishField({ value, onChange }: { value: string; onChange: (text: string) => void }) {
  return (
    <TextField
      label={TEXTS.wish}
      placeholder={TEXTS.wish}
      maxLength={MAX_COPY_INSTRUCTION}
      value={value}
      onChange={onChange}
    />
  );
}

interface ProposalsProps<Proposal> {
  label: string;
  proposals: readonly Proposal[];
  onPick: (proposal: Proposal) => void;
}

function Proposals<Proposal extends TitleProposal>({ label, proposals, onPick }: ProposalsProps<Proposal>) {
  const { title = {} } = useDesign();
  return (
    <ul className={styles.proposals} aria-label={label}>
      {proposals.map((proposal) => (
        <li key={JSON.stringify(proposal)}>
          <button type="button" aria-pressed={isSameTitle(title, proposal)} onClick={() => onPick(proposal)}>
            {proposal.line1} <strong>{proposal.line2}</strong>
          </button>
        </li>
      ))}
    </ul>
  );
}

export function TitleCopy() {
  const clip = useClip();
  const noLayer = useEditor(whyNoLayer);
  const { concept, titles: wish } = useStore(wishes, (state) => state);
  const titles = useAsking(ANSWERS.titles);
  const hook = useAsking(ANSWERS.hook);
  const instruction = wish.trim();
  const titleConcept = concept === 'any' ? undefined : concept;
  return (
    <PanelSection title={TEXTS.titles}>
      <LookRow label={TEXTS.concept}>
        <Select
          label={TEXTS.concept}
          value={concept}
          choices={CONCEPTS}
          onChange={(chosen) => wishes.set({ concept: chosen })}
        />
      </LookRow>
      <WishField value={wish} onChange={(text) => wishes.set({ titles: text })} />
      <div className={styles.pair}>
        <Button
          icon={SPARK}
          busy={titles.isBusy}
          onClick={({ currentTarget }) => {
            // In a low window, the titles would come below the visible part.
            currentTarget.closest('section')!.scrollIntoView({ behavior: 'smooth' });
            void titles.follow(suggestTitles(clip, { titleConcept, instruction }));
          }}
        >
          {TEXTS.askTitles}
        </Button>
        <Button
          icon={SPARK}
          title={TEXTS.hookHelp}
          busy={hook.isBusy}
          onClick={() => hook.follow(suggestHook(clip, instruction))}
        >
          {TEXTS.askHook}
        </Button>
      </div>
      <OutcomeLine outcome={titles.outcome ?? hook.outcome} />
      {hook.items.map((text) => (
        <div key={text} className={styles.hook}>
          <q>{text}</q>
          <Button off={noLayer} onClick={() => putHook(clip, text)}>
            {TEXTS.putHook}
          </Button>
        </div>
      ))}
      {titles.items.length > 0 && (
        <Proposals label={TEXTS.titleList} proposals={titles.items} onPick={takeTitle} />
      )}
    </PanelSection>
  );
}

export function ThumbnailCopy() {
  const clip = useClip();
  const { isBusy, items, outcome, follow } = useAsking(ANSWERS.thumbnails);
  const pick = (proposal: ThumbnailProposal) => {
    takeTitle(proposal);
    playhead.seek(playedFromJoined(outputTimeAt(proposal.at, cutSpans(clip)), clipSpeed(clip)));
  };
  return (
    <PanelSection title={TEXTS.thumbnails}>
      <Button icon={SPARK} busy={isBusy} onClick={() => follow(suggestThumbnailTexts(clip))}>
        {TEXTS.askThumbnails}
      </Button>
      <OutcomeLine outcome={outcome} />
      {items.length > 0 && (
        <>
          <Proposals label={TEXTS.thumbnails} proposals={items} onPick={pick} />
          <p className={styles.hint}>{TEXTS.thumbnailHint}</p>
        </>
      )}
    </PanelSection>
  );
}

export function TextsCopy() {
  const clip = useClip();
  const noLayer = useEditor(whyNoLayer);
  const { tone, frequency, texts: wish } = useStore(wishes, (state) => state);
  const { isBusy, outcome, follow } = useAsking(ANSWERS.texts);
  return (
    <PanelSection title={TEXTS.textsHelp}>
      <LookRow label={TEXTS.tone}>
        <Select
          label={TEXTS.tone}
          value={tone}
          choices={TONES}
          onChange={(chosen) => wishes.set({ tone: chosen })}
        />
      </LookRow>
      <LookRow label={TEXTS.frequency}>
        <Segmented
          label={TEXTS.frequency}
          value={frequency}
          choices={FREQUENCIES}
          onChange={(chosen) => wishes.set({ frequency: chosen })}
        />
      </LookRow>
      <WishField value={wish} onChange={(text) => wishes.set({ texts: text })} />
      <Button
        icon={SPARK}
        busy={isBusy}
        off={noLayer}
        onClick={() => follow(writeTexts(clip, { tone, frequency, instruction: wish.trim() }))}
      >
        {TEXTS.askTexts}
      </Button>
      <OutcomeLine outcome={outcome} />
    </PanelSection>
  );
}
