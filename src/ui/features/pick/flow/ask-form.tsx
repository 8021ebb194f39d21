import { Plus } from 'lucide-react';
import { useMemo, useState } from 'react';
import { type RecommendAsk, secondsOfLength, wholeRange } from '#editing/proposals/asking/ask.ts';
import { keyTopics } from '#editing/proposals/search/key-topics.ts';
import { addFocusLine } from '#editing/proposals/suggestion-text.ts';
import { isChurch } from '#shared/edition.ts';
import { MAX_RECOMMEND_LENGTHS, offeredLengths } from '#shared/project/checks/recommendation.ts';
import type { Project } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { readChoices } from '#ui/editor/films/remembered-choices.ts';
import { ChoiceChip, FormRow } from '#ui/kit/controls/choice-rows.tsx';
import { OutcomeLine, TextArea } from '#ui/kit/controls/form.tsx';
import { RangeSlider } from '#ui/kit/controls/range-slider.tsx';
import { ASK, GENRE_NAMES } from '../ko-pick.ts';
import { cutOffNote, type Offers } from './ask-choices.ts';
import styles from './flow.module.css';

const MIN_RANGE_SECONDS = 10;
const SHOWN_NOTES = 2;

interface AskFormProps {
  project: Project;
  ask: RecommendAsk;
  offers: Offers;
  onChange: (ask: RecommendAsk) => void;
}

export function AskForm({ project, ask, offers, onChange }: AskFormProps) {
  const { genre, lengths, instructions, range } = ask;
  const transcript = project.transcript!;
  const whole = wholeRange(project);
  const span = Math.ceil(whole.to - whole.from);
  const topics = useMemo(() => keyTopics(transcript.sentences, transcript.language), [transcript]);
  const [notes] = useState(() => readChoices().lastAskNote?.slice(0, SHOWN_NOTES) ?? []);
  const cutOff = cutOffNote(project, ask);
  const change = (fields: Partial<RecommendAsk>) => onChange({ ...ask, ...fields });
  /** At least one length stays selected. A third selection replaces the oldest. */
  const toggleLength = (length: string) => {
    const others = lengths.filter((other) => other !== length);
    if (others.length > 0)
      change({
        lengths: others.length < lengths.length ? others : [...others, length].slice(-MAX_RECOMMEND_LENGTHS),
      });
  };
  return (
    <>
      {!isChurch() && (
        <FormRow name={ASK.genre}>
          {offers.genres.map((one) => (
            <ChoiceChip key={one} on={one === genre} onClick={() => change({ genre: one })}>
              {GENRE_NAMES[one]}
            </ChoiceChip>
          ))}
        </FormRow>
      )}
      <FormRow name={ASK.length} note={ASK.lengthNote}>
        {offeredLengths().map((one) => (
          <ChoiceChip key={one} on={lengths.includes(one)} onClick={() => toggleLength(one)}>
            {ASK.seconds(secondsOfLength(one))}
          </ChoiceChip>
        ))}
      </FormRow>
      <FormRow name={ASK.wish} note={`${instructions.length} / ${offers.instructionsLimit}`}>
        <TextArea
          label={ASK.wish}
          rows={2}
          placeholder={isChurch() ? ASK.sermonWishHint : ASK.wishHint}
          maxLength={offers.instructionsLimit}
          value={instructions}
          onChange={(text) => change({ instructions: text })}
        />
        {[...new Set([...topics, ...notes])].map((topic) => (
          <ChoiceChip
            key={topic}
            onClick={() =>
              change({ instructions: addFocusLine(instructions, topic, offers.instructionsLimit) })
            }
          >
            <Plus size={12} />
            <span>{topic}</span>
          </ChoiceChip>
        ))}
      </FormRow>
      <FormRow name={ASK.range} note={`${clockText(range.from)} ~ ${clockText(range.to)}`}>
        <div className={styles.range}>
          <RangeSlider
            labels={ASK.rangeEnds}
            from={Math.round(range.from - whole.from)}
            to={Math.ceil(range.to - whole.from)}
            max={span}
            gap={Math.min(MIN_RANGE_SECONDS, span)}
            textOf={(seconds) => clockText(whole.from + seconds)}
            onChange={({ from, to }) =>
              change({ range: { from: whole.from + from, to: Math.min(whole.to, whole.from + to) } })
            }
          />
          <OutcomeLine outcome={cutOff ? { text: cutOff } : null} />
        </div>
      </FormRow>
    </>
  );
}
